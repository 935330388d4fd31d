#include "geomops/planeCut/CutEdgeWithPlane.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CompareSetResult.h"
#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "intersection/faceSplitting/EdgeRunsAlongSurface.h"
#include "intersection/faceSplitting/LeapsRoundPole.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomXSec";

namespace {

constexpr double END_PARAM = 0.999999999;  // beyond it a point is the end of the edge
// Below this rise the derivative at the start doesn't tell on which side the edge leaves the plane.
constexpr double MIN_START_RISE = 3.04617419786708e-06;
constexpr double MAX_PROBE_PARAM = 0.25;

class EdgeCutter {
 public:
  EdgeCutter(Edge const& edge, PlaneCutContext& ctx, bool useVertexTol)
      : m_edge(edge), m_ctx(ctx), m_useVertexTol(useVertexTol), m_vertexTol(ctx.m_newGeom->getVertexTol()) {}

  void cut(EdgeRec& rec) {
    m_relation = intersectEdgeWithSurface(&m_edge, m_ctx.m_plane.get(), &m_ctx.m_newGeom->getTessEpsCntrl(), &m_params,
                                          &m_pnts, /*surfUVs=*/nullptr, /*append=*/false, /*dropTouching=*/false);
    if (m_relation == CSR_WHOLE_A) {
      m_ctx.m_hasTwistAtPlane = m_ctx.m_hasTwistAtPlane || faceTwistsThroughPlane(m_edge, m_ctx.m_normal);
      addEdgeInCutPlane(&m_ctx, &m_edge);
      rec.m_inCutPlane = true;
      return;
    }
    (void)m_edge.evalxyz(0, m_start.pnt, m_start.deriv, nullptr);
    (void)m_edge.evalxyz(1, m_end.pnt, m_end.deriv, nullptr);
    for (EndOfEdge* end : {&m_start, &m_end}) end->height = m_ctx.height(end->pnt);

    m_ctx.m_isDoubtful =
        m_ctx.m_isDoubtful || isBesideVertex() || edgeRunsAlongSurface(m_edge, *m_ctx.m_plane, m_vertexTol);
    keepOnlyCrossings();
    bool const startsBelow = isStartBelow();
    if (m_params.empty() && !startsBelow) return;
    m_start.isOnPlane = m_useVertexTol ? std::abs(m_start.height) < m_vertexTol : isOnPlaneToRounding(m_start);
    m_end.isOnPlane = m_useVertexTol ? std::abs(m_end.height) < m_vertexTol : isOnPlaneToRounding(m_end);
    if (!m_params.empty()) {
      m_relation = CSR_POINTS;
    } else if (!m_start.isOnPlane && !m_end.isOnPlane) {
      m_relation = CSR_DISJOINT;
    } else if (m_relation == CSR_DISJOINT && (meetsPlaneAtEnd(0) || meetsPlaneAtEnd(1))) {
      m_relation = CSR_POINTS;
    }
    makePieces(startsBelow, rec);
  }

 private:
  struct EndOfEdge {
    XYZ pnt, deriv;
    double height = 0;
    bool isOnPlane = false;
  };

  XYZ evalPnt(double t) const {
    XYZ pnt;
    (void)m_edge.evalxyz(t, pnt, nullptr, nullptr);
    return pnt;
  }
  double evalHeight(double t) const { return m_ctx.height(evalPnt(t)); }

  static bool isOnPlaneToRounding(EndOfEdge const& end) {
    return std::abs(end.height) <= DOUBLE_EPS ||
           end.height * end.height <= DOUBLE_EPS * DOUBLE_EPS * vecDot(end.deriv, end.deriv);
  }

  // Whether a section that is led to an end of the edge may miss it by so much that it crosses others there.
  bool isBesideVertex() const {
    constexpr double LEAST_SLOPE = 0.1;  // else it runs along them
    for (EndOfEdge const* end : {&m_start, &m_end}) {
      double const dist = std::abs(end->height);
      if (dist > LEAST_SLOPE * m_vertexTol && dist < m_vertexTol) return true;
    }
    return false;
  }

  // --- Intersections

  // Takes out those at the ends and where the edge only touches the plane.
  void keepOnlyCrossings() {
    if (m_params.empty()) return;
    bool const isFirstAtStart = m_params.front() < DOUBLE_EPS || isNearEnd(m_start, m_params.front(), 0);
    bool const isLastAtEnd = m_params.back() > END_PARAM || isNearEnd(m_end, m_params.back(), 1);
    for (int i = isFirstAtStart ? 1 : 0; i < m_params.size() - (isLastAtEnd ? 1 : 0);) {
      if (isTouching(i)) {
        removeIntersection(i);
      } else {
        ++i;
      }
    }
    if (isLastAtEnd && !m_params.empty()) removeIntersection(m_params.size() - 1);
    if (isFirstAtStart && !m_params.empty()) {
      m_crossingAtStart = m_params[0];
      removeIntersection(0);
    }
  }

  bool isNearEnd(EndOfEdge const& end, double param, double endParam) const {
    if (m_useVertexTol) {
      // Measured along the plane, as the section to the vertex is that other edges may have there.
      XYZ const foot = end.pnt - m_ctx.m_normal * end.height;
      return (std::abs(end.height) < m_vertexTol && vecDist(evalPnt(param), foot) < m_vertexTol) ||
             (isRunOnPlane(end, param, endParam) && (end.height <= 0 || isSectionBoundTo(endParam == 0 ? 0 : 1)));
    }
    double const distance = param - endParam;
    return vecDot(end.deriv, end.deriv) * distance * distance < DOUBLE_EPS * DOUBLE_EPS;
  }

  // Where the edge leaves the plane slowly, its end may lie on the plane within the tolerance and yet be far from the
  // crossing. A run below the plane then goes with the rest, one above it only where the section needs the end itself.
  bool isRunOnPlane(EndOfEdge const& end, double param, double endParam) const {
    return std::abs(end.height) < m_vertexTol && std::abs(evalHeight(0.5 * (param + endParam))) < m_vertexTol;
  }

  // At an apex or a pole, and where another edge at this vertex lies in the plane.
  bool isSectionBoundTo(int end) const {
    return isSectionBoundFrom(m_edge.getFace(0), end) || isSectionBoundFrom(m_edge.getFace(1), end);
  }

  // Goes round the vertex from edge to edge, over this face first.
  bool isSectionBoundFrom(Face const* face, int end) const {
    crs::Set<Edge const*> seen;
    PntOnConstEdge place;
    place.m_pEdge = &m_edge;
    place.m_edgeParam = end;
    while (face && seen.insert(place.m_pEdge).second) {
      Edge const* const edge = place.m_pEdge;
      bool const isAtStart = place.m_edgeParam < 0.5;
      if (face->getSurface()->isSingularPoint(edge->getPnt(isAtStart ? 0 : edge->numPnts() - 1)[edge->getSide(face)]))
        return true;
      place = getNeighbourAtEnd(edge, isAtStart ? START_OF_EDGE : END_OF_EDGE, face);
      if (!place.m_pEdge) return false;
      if (place.m_pEdge != &m_edge && liesInPlane(*place.m_pEdge)) return true;
      face = place.m_pEdge->getOtherFace(face);
    }
    return false;
  }

  bool liesInPlane(Edge const& edge) const {
    return intersectEdgeWithSurface(&edge, m_ctx.m_plane.get(), &m_ctx.m_newGeom->getTessEpsCntrl(),
                                    /*edgeParams=*/nullptr, /*edgePnts=*/nullptr, /*surfUVs=*/nullptr,
                                    /*append=*/false, /*dropTouching=*/false) == CSR_WHOLE_A;
  }

  bool isTouching(int i) const {
    double const param = m_params[i];
    XYZ pnt, deriv, dir;
    double length = 0;
    (void)m_edge.evalxyz(param, pnt, deriv, nullptr);
    if (vecUnit(deriv, dir, &length) || std::abs(vecDot(dir, m_ctx.m_normal)) > TENTH_DEGREE) return false;
    // Large arcs leave the plane so slowly that only a longer step tells.
    double const room =
        std::min(param - (i > 0 ? m_params[i - 1] : 0), (i + 1 < m_params.size() ? m_params[i + 1] : 1) - param);
    double step = 0.5 * m_vertexTol / length;
    do {
      double const after = evalHeight(param + step), before = evalHeight(param - step);
      if (std::abs(after) >= DOUBLE_EPS && std::abs(before) >= DOUBLE_EPS) return (after > 0) == (before > 0);
      step *= 2;
    } while (step < room);
    return false;
  }

  void removeIntersection(int i) {
    m_params.remove(i);
    m_pnts.remove(i);
  }

  // --- The side on which the edge starts

  bool isStartBelow() const {
    bool const isOnPlane = m_useVertexTol ? std::abs(m_start.height) <= m_vertexTol : isOnPlaneToRounding(m_start);
    if (isOnPlane) {
      double const next = m_params.empty() ? 1 : m_params.front();
      if (m_useVertexTol && m_crossingAtStart < 0 && !m_params.empty() && isRunOnPlane(m_start, next, 0))
        return m_start.height < 0;
      double const probe = std::min(MAX_PROBE_PARAM, m_vertexTol / (m_start.deriv.length() + DOUBLE_EPS));
      // A run on the plane doesn't tell where the edge goes after it.
      if (m_crossingAtStart > probe) return evalHeight(0.5 * (m_crossingAtStart + next)) < 0;
      double const rise = vecDot(m_start.deriv, m_ctx.m_normal);
      if (std::abs(rise) <= MIN_START_RISE) return evalHeight(probe) < 0;
      // An arc that rises this slowly can turn back before it comes to the plane.
      bool const mayTurnBack = std::abs(rise) < TENTH_DEGREE * m_start.deriv.length();
      return (mayTurnBack ? evalHeight(0.5 * next) : rise) < 0;
    }
    bool const isBelow = m_start.height < 0;
    if (m_start.height >= m_vertexTol || !facesDisagreeAboutStart()) return isBelow;

    // The middle of the piece after the first crossing is a better witness.
    double const probe = m_params.empty()       ? 0.5
                         : m_params.size() == 1 ? (m_params[0] + 1) * 0.5
                                                : (m_params[0] + m_params[1]) * 0.5;
    double const height = evalHeight(probe);
    if (std::abs(height) <= m_vertexTol) return isBelow;
    return height >= 0 ? !m_params.empty() : m_params.empty();
  }

  bool facesDisagreeAboutStart() const {
    double heights[2];
    EdgePnt start;
    (void)m_edge.evalUV(0, &start);
    for (int side : {0, 1}) {
      Face const* const face = m_edge.getFace(side);
      if (!face) return false;
      XYZ pnt;
      face->evaluate(start[side], pnt);
      heights[side] = m_ctx.height(pnt);
      if (std::abs(heights[side]) <= DOUBLE_EPS) return false;
    }
    return (heights[0] > 0) != (heights[1] > 0);
  }

  // --- Ends on the plane

  // Whether the section of some face may start or end at this vertex: not where all edges only touch the plane.
  bool meetsPlaneAtEnd(int end) const {
    if (!(end == 0 ? m_start : m_end).isOnPlane) return false;
    EdgePntVec pntVec;
    EdgePnt const& pnt = m_edge.getPnt(end == 0 ? 0 : m_edge.numPnts() - 1);
    if (m_edge.evalRefinedUVDirs(end, pnt, &pntVec, /*keepChordDir=*/true)) return false;
    int const side = m_edge.getFace(0) ? 0 : 1;
    Face const* const face = m_edge.getFace(side);
    if (!face || !face->getSurface()) return A_FAIL(false, 5, "Edge has no faces, or null surface.");
    XYZ dir;
    (void)face->getSurface()->evaluateVec(pnt[side], pntVec.m_dir[side], dir);
    if (!vecsAreOrthogonalExact(dir, m_ctx.m_normal)) return true;
    return neighbourRises(end, 0) || neighbourRises(end, 1);
  }

  // Of the edge that follows or precedes this one on a face, at the vertex between them.
  bool neighbourRises(int end, int side) const {
    Face const* const face = m_edge.getFace(side);
    if (!face || !face->getSurface()) return false;
    bool const isPrevious = (end == 0) == edgeRunsWithLoop(&m_edge, side);
    Edge const* const neighbour = isPrevious ? m_edge.prev(face) : m_edge.next(face);
    if (!neighbour) return false;
    int const sideOfNeighbour = neighbour->getSide(face);
    bool const isAtEnd = isPrevious == edgeRunsWithLoop(neighbour, sideOfNeighbour);
    double const param = isAtEnd ? 1 : 0;
    EdgePnt const& pnt = neighbour->getPnt(isAtEnd ? neighbour->numPnts() - 1 : 0);

    EdgePntVec pntVec;
    XYZ dir;
    double length = 0;
    if (neighbour->evalRefinedUVDirs(param, pnt, &pntVec, /*keepChordDir=*/true) ||
        face->getSurface()->evaluateVec(pnt[sideOfNeighbour], pntVec.m_dir[sideOfNeighbour], dir) ||
        vecUnit(dir, dir, &length)) {
      return false;
    }
    if (vecDot(dir, m_ctx.m_normal) > TENTH_DEGREE) return true;
    double const step = 0.5 * m_vertexTol / length;
    XYZ probe;
    (void)neighbour->evalxyz(isAtEnd ? 1 - step : step, probe, nullptr, nullptr);
    return m_ctx.height(probe) > DOUBLE_EPS;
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
      if (m_relation == CSR_DISJOINT) {
        rec.m_pNewEdge = piece;
        continue;
      }
      m_ctx.m_isDoubtful = m_ctx.m_isDoubtful || leapsRoundPole(*piece);
      bool const isFirst = j == 0, isLast = j == numParams - 2;
      if (!isFirst || m_start.isOnPlane) rec.addCutPoint(piece, 0);
      if (!isLast || m_end.isOnPlane) rec.addCutPoint(piece, 1);
      if (isFirst) rec.m_startOnCutPlane = m_start.isOnPlane;
      if (isLast) rec.m_endOnCutPlane = m_end.isOnPlane;
    }
  }

  // A piece has other points than the edge.
  static bool leapsRoundPole(Edge const& piece) {
    Arr<EdgePnt> pnts;
    piece.getEdgePnts(&pnts);
    for (int side : {0, 1}) {
      Face const* const face = piece.getFace(side);
      if (face && ::leapsRoundPole(pnts, side, *face->getSurface())) return true;
    }
    return false;
  }

  Edge const& m_edge;
  PlaneCutContext& m_ctx;
  bool m_useVertexTol;
  double m_vertexTol;
  CompareSetResult m_relation = CSR_FAILURE;  // CSR_DISJOINT: no cut points
  Arr<double> m_params;
  Arr<EdgePnt> m_pnts;
  EndOfEdge m_start, m_end;
  double m_crossingAtStart = -1;  // which is no longer among the intersections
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

bool faceTwistsThroughPlane(Edge const& edge, XYZ const& normal) {
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    if (!face || face->isPlanar()) continue;
    double sines[2];
    for (int end : {0, 1}) {
      XYZ tangent, faceNormal, across;
      (void)edge.evalxyz(end, nullptr, tangent, nullptr);
      (void)tangent.unit();
      face->evaluate(edge.getPnt(end == 0 ? 0 : edge.numPnts() - 1)[side], nullptr, nullptr, nullptr, faceNormal);
      vecCross(normal, faceNormal, across);
      sines[end] = vecDot(across, tangent);
    }
    if (std::min(sines[0], sines[1]) < -TENTH_DEGREE && std::max(sines[0], sines[1]) > TENTH_DEGREE) return true;
  }
  return false;
}

void addEdgeInCutPlane(PlaneCutContext* ctx, Edge const* edge) {
  if (!edge) return A_WARN(5, "Invalid input.");
  ctx->m_edgesInCutPlane.insert(edge);
}
