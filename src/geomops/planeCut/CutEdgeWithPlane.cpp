#include "geomops/planeCut/CutEdgeWithPlane.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/FindEdgesAtPnt.h"
#include "curves/CompareSetResult.h"
#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeSides.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomXSec";

namespace {

class EdgeCutter {
 public:
  EdgeCutter(Edge const& edge, PlaneCutContext& ctx, bool useVertexTol)
      : m_edge(edge), m_ctx(ctx), m_useVertexTol(useVertexTol) {}

  void cut(EdgeRec& rec) {
    double const tol = m_useVertexTol ? m_ctx.m_newGeom->getVertexTol() : DOUBLE_EPS;
    bool const usesVertex[2] = {isSectionBoundTo(0, tol), isSectionBoundTo(1, tol)};
    EdgeSides const sides = findEdgeSides(m_edge, *m_ctx.m_plane, m_ctx.m_newGeom->getTessEpsCntrl(), tol, usesVertex,
                                          /*keepsBelow=*/true);
    if (sides.liesInSurface) {
      addEdgeInCutPlane(&m_ctx, &m_edge);
      rec.m_inCutPlane = true;
      return;
    }
    for (SurfaceContact const& contact : sides.contacts) {
      if (contact.isCrossing()) {
        addCrossing(contact);
      } else if (contact.isTouch()) {
        examineTouch(contact, tol, rec);
      }
    }
    if (mayTouchSection(sides, tol)) {
      m_ctx.m_isDoubtful = true;
      if (!leavesFromVertex(sides, tol))
        for (int side : {0, 1}) m_ctx.m_doubtfulFaces.insert(m_edge.getFace(side));
    }
    bool const startsBelow = sides.afterStart() < 0;
    if (m_params.empty() && !startsBelow) return;
    m_startsOnPlane = sides.atStart == 0;
    m_endsOnPlane = sides.atEnd == 0;
    makePieces(startsBelow, rec);
  }

 private:
  // Where a vertex lies above the plane within the tolerance: whether the section has to come to it nevertheless, at an apex or
  // a pole and where another edge lies in the plane.
  bool isSectionBoundTo(int end, double tol) const {
    XYZ vertex;
    (void)m_edge.evalxyz(end, vertex, nullptr, nullptr);
    double const height = m_ctx.height(vertex);
    if (height <= DOUBLE_EPS || height >= tol) return false;
    PntOnEdge const place(const_cast<Edge*>(&m_edge), end, end == 0 ? m_edge.m_first : m_edge.m_last);  // is only read
    Arr<PntOnEdge> pnts;
    if (findEdgesAtPnt(place, /*tol=*/0, /*twoSided=*/false, &pnts)) return false;
    for (PntOnEdge const& pnt : pnts) {
      if (pnt.m_pEdge != &m_edge && liesInPlane(*pnt.m_pEdge)) return true;
      for (int side : {0, 1}) {
        Face const* const face = pnt.m_pEdge->getFace(side);
        if (face && face->getSurface()->isSingularPoint(pnt.m_edgePnt[side])) return true;
      }
    }
    return false;
  }

  bool liesInPlane(Edge const& edge) const {
    return intersectEdgeWithSurface(&edge, m_ctx.m_plane.get(), &m_ctx.m_newGeom->getTessEpsCntrl(),
                                    /*edgeParams=*/nullptr, /*edgePnts=*/nullptr, /*surfUVs=*/nullptr,
                                    /*append=*/false, /*dropTouching=*/false) == CSR_WHOLE_A;
  }

  // Whether a section may touch the edge elsewhere than in its ends: not where it crosses the plane and leaves it clearly.
  bool mayTouchSection(EdgeSides const& sides, double tol) const {
    for (int i = 0; i < sides.contacts.size(); ++i) {
      if (!sides.contacts[i].isCrossing()) return true;
      double const next = i + 1 < sides.contacts.size() ? sides.contacts[i + 1].param : 1;
      XYZ between;
      (void)m_edge.evalxyz((sides.contacts[i].param + next) / 2, between, nullptr, nullptr);
      if (std::abs(m_ctx.height(between)) < tol) return true;
    }
    return false;
  }

  // Whether the edge is straight and clearly leaves the plane from a vertex exactly on it: there, too, sections meet it only in
  // its end.
  bool leavesFromVertex(EdgeSides const& sides, double tol) const {
    Face const *const face0 = m_edge.getFace(0), *const face1 = m_edge.getFace(1);
    bool const isStraight =
        m_edge.numPnts() == 2 && !m_edge.is3DArc() && face0 && face0->isPlanar() && face1 && face1->isPlanar();
    if (!isStraight || sides.contacts.size() != 1 || sides.contacts[0].isCrossing()) return false;
    XYZ vertex, middle;
    (void)m_edge.evalxyz(sides.contacts[0].param, vertex, nullptr, nullptr);
    (void)m_edge.evalxyz(0.5, middle, nullptr, nullptr);
    return std::abs(m_ctx.height(vertex)) <= DOUBLE_EPS && std::abs(m_ctx.height(middle)) >= tol;
  }

  // An edge that is kept is divided there for a single section, as if it left the plane's side for a moment.
  void examineTouch(SurfaceContact const& contact, double tol, EdgeRec& rec) {
    XYZ intoFaces[2];
    if (!m_edge.getFace(0) || !m_edge.getFace(1) ||
        m_edge.computeEdgeNormalsInFaces(contact.param, /*usePnt=*/false, /*pnt=*/nullptr, &intoFaces[0], &intoFaces[1],
                                         /*refined=*/nullptr)) {
      return;
    }
    XYZ pnt;
    (void)m_edge.evalxyz(contact.param, pnt, nullptr, nullptr);
    double const dist = std::abs(m_ctx.height(pnt));
    TouchedPlace place{contact.param, contact.pnt, {}};
    int numPassed = 0;
    for (int side : {0, 1}) {
      // From there the face has to lead back to the plane, and to reach it within the tolerance.
      double const slope = -vecDot(intoFaces[side], m_ctx.m_normal) * contact.before;
      place.isPassed[side] = slope > TENTH_DEGREE && dist <= tol * slope;
      numPassed += place.isPassed[side];
    }
    bool const isKept = contact.before < 0;
    if (numPassed < (isKept ? 1 : 2)) return;
    rec.m_touchedPlaces.append(place);
    if (!isKept) return;
    addCrossing(contact);
    addCrossing(contact);
  }

  void addCrossing(SurfaceContact const& contact) {
    m_params.append(contact.param);
    m_pnts.append(contact.pnt);
  }

  // --- Pieces

  void makePieces(bool startsBelow, EdgeRec& rec) {
    EdgePnt start, end;
    (void)m_edge.evalUV(0, &start);
    (void)m_edge.evalUV(1, &end);
    m_params.insert(0, 0);
    m_pnts.insert(0, start);
    m_params.append(1);
    m_pnts.append(end);
    Face* const face0 = getOrMakeNewFace(&m_ctx, m_edge.getFace(0));
    Face* const face1 = getOrMakeNewFace(&m_ctx, m_edge.getFace(1));

    int const numParams = m_params.size();
    for (int j = startsBelow ? 0 : 1; j < numParams - 1; j += 2) {
      Edge* const piece =
          makeEdgePiece(&m_edge, m_ctx.m_newGeom, face0, face1, m_params[j], &m_pnts[j], m_params[j + 1],
                        &m_pnts[j + 1], m_ctx.takeEdgeNumber(m_edge.getTag()), m_ctx.m_extraKey);
      if (numParams == 2 && !m_startsOnPlane && !m_endsOnPlane) {
        rec.m_pNewEdge = piece;
        continue;
      }
      bool const isFirst = j == 0, isLast = j == numParams - 2;
      if (!isFirst || m_startsOnPlane) rec.addCutPoint(piece, 0);
      for (TouchedPlace& place : rec.m_touchedPlaces)
        if (place.param == m_params[j + 1]) place.cutPoint = rec.m_cutPoints.size();
      if (!isLast || m_endsOnPlane) rec.addCutPoint(piece, 1);
      if (isFirst) rec.m_startOnCutPlane = m_startsOnPlane;
      if (isLast) rec.m_endOnCutPlane = m_endsOnPlane;
    }
  }

  Edge const& m_edge;
  PlaneCutContext& m_ctx;
  bool m_useVertexTol;
  bool m_startsOnPlane = false, m_endsOnPlane = false;
  Arr<double> m_params;  // where the edge crosses the plane, and its ends
  Arr<EdgePnt> m_pnts;
};

}

void cutEdgeWithPlane(Edge const* edge, EdgeRec* rec, PlaneCutContext* ctx, bool useVertexTol) {
  if (!rec || !ctx) return A_WARN(5, "Invalid inputs.");
  EdgeCutter(*edge, *ctx, useVertexTol).cut(*rec);
}

Edge* makeEdgePiece(Edge const* oldEdge, Geometry* newGeom, Face* face0, Face* face1, double t0, EdgePnt const* p0,
                    double t1, EdgePnt const* p1, int edgeNumber, int extraKey) {
  bool const isWhole = almostEqual(t0, 0) && almostEqual(t1, 1);
  bool const hasKey = newGeom->getCurGeomGenerator() != nullptr;
  EdgeHist const hist(isWhole ? CopiedEdge : PlaneCutEdge, oldEdge->getTag(), edgeNumber, extraKey);
  if (isWhole) {
    Edge* const copy = oldEdge->copy(newGeom, hasKey ? &hist : nullptr, /*copyLinks=*/false, /*keepTag=*/!hasKey);
    copy->setFace(0, face0);
    copy->setFace(1, face1);
    return copy;
  }
  auto* const piece =
      new Edge(newGeom, hasKey ? &hist : nullptr, face0, face1, oldEdge->isFlipped(), /*is3DArc=*/false);
  if (!hasKey) piece->setTag(oldEdge->getTag());
  piece->setVisibleType(oldEdge->getVisibleType());
  piece->setGStyleId(oldEdge->getGStyleId());
  Arr<EdgePnt> pnts;
  (void)tessellateEdgeParamRange(oldEdge, t0, *p0, t1, *p1, &pnts);
  piece->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  return piece;
}

void addEdgeInCutPlane(PlaneCutContext* ctx, Edge const* edge) {
  if (!edge) return A_WARN(5, "Invalid input.");
  ctx->m_edgesInCutPlane.insert(edge);
}
