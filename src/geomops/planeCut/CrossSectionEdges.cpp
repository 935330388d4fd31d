#include "geomops/planeCut/CrossSectionEdges.h"

#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/planeCut/EdgesOnCutPlane.h"
#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/LeapsRoundPole.h"
#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomXSec";

bool UVCutPointLess::operator()(UVCutPoint const& a, UVCutPoint const& b) const {
  double const difference = a.m_key - b.m_key;
  return std::abs(difference) > m_tol ? difference < 0 : a.m_key2 < b.m_key2;
}

Err findCoincidentEndPnt(Arr<EdgePntVec> const& ends, EdgePntVec const& start, Surface const* surface,
                         TessEpsCntrl const& tolerances, int* index) {
  if (index) *index = -1;
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad argument for findCoincidentEndPnt");
  XYZ startPnt, endPnt;
  surface->evaluate(start.m_pnt[0], startPnt);
  for (int i = 0; i < ends.size(); ++i) {
    surface->evaluate(ends[i].m_pnt[0], endPnt);
    if (vecDist(startPnt, endPnt) >= tolerances.getVertexEps()) continue;
    if (index) *index = i;
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

namespace {

// How the plane meets the face.
enum class SectionKind { Lines, Rulings, Circles, Traced };

SectionKind findSectionKind(Face const* face, XYZ const& planeNormal) {
  if (face->isPlanar()) return SectionKind::Lines;
  auto const* const cylinder = surfaceCast<CylSurf>(face->getSurface());
  if (!cylinder) return SectionKind::Traced;
  XYZ const axis = cylinder->getAxis();
  if (vecsAreParallel(axis, planeNormal)) return SectionKind::Circles;
  return std::abs(vecDot(axis, planeNormal)) <= DOUBLE_EPS ? SectionKind::Rulings : SectionKind::Traced;
}

class SectionMaker {
 public:
  SectionMaker(Face* face, PlaneCutContext& ctx, Arr<Edge*>& newEdges, CutWithPlaneOptions const& options)
      : m_face(face),
        m_ctx(ctx),
        m_newEdges(newEdges),
        m_options(options),
        m_isTwoSided(face->isFlagSet(GF_TWO_SIDED)),
        m_kind(findSectionKind(face, ctx.m_normal)) {}

  Err makeEdges(Arr<UVCutPoint>& points) {
    if (m_kind == SectionKind::Traced) {
      Err const err = makeCrossSectionEdgesByMarching(points);
      return err ? reportFailure(err) : ERR_SUCCESS;
    }
    if (points.size() > 2) sort(points);
    for (int k = 0; k + 1 < points.size(); k += 2) {
      bool const startsFirst = points[k].m_segEnd == 0;
      if (startsFirst == (points[k + 1].m_segEnd == 0)) return reportFailure(ERR_FAILURE);
      if (makeEdge(points[startsFirst ? k : k + 1], points[startsFirst ? k + 1 : k])) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  // The failures of two-sided faces are expected.
  Err reportFailure(Err err) const {
    if (!m_isTwoSided) A_WARN(5, "Failure during cross-section");
    return err;
  }

  // --- The order along the section line

  void sort(Arr<UVCutPoint>& points) const {
    UV const lineDir = points[0].m_uvDir;
    for (UVCutPoint& point : points) {
      if (!vecsAreParallel2d(point.m_uvDir, lineDir))
        A_WARN(5, "Non-parallel dirs at intersection of a plane with a cylinder");
      bool const isOnLine = m_kind == SectionKind::Lines;
      point.m_key = isOnLine ? vecDot2d(lineDir, point.m_uv) : point.m_uv.u;
      point.m_key2 = isOnLine ? vecCross2d(lineDir, point.m_uv) : point.m_uv.v;
    }
    // The points of one ruling share their u but for noise.
    double const tol = m_kind == SectionKind::Rulings ? m_ctx.m_newGeom->getVertexTol() : 0;
    stableInsertionSort(points.begin(), points.end(), UVCutPointLess(tol));
    separateTouchingSections(points);
  }

  // Where sections meet in a vertex, the order of its points is chance. Every other one must close a section.
  static void separateTouchingSections(Arr<UVCutPoint>& points) {
    for (int i = 0; i + 4 <= points.size(); i += 2) {
      UVCutPoint& second = points[i + 1];
      if (points[i].m_segEnd != second.m_segEnd) continue;
      for (int j = i + 2; j < points.size() && vecDist2d(second.m_uv, points[j].m_uv) < DOUBLE_EPS; ++j) {
        if (points[j].m_segEnd == second.m_segEnd) continue;
        std::swap(second, points[j]);
        break;
      }
    }
  }

  // --- Edges

  Edge* newEdge() {
    Geometry* const geom = m_ctx.m_newGeom;
    GeomGenerator const* const generator = geom->getCurGeomGenerator();
    bool const isOldKey = generator && generator->oldCutWithPlaneHistoryKeys();
    EdgeHist const hist(PlaneCutEdge, (isOldKey ? m_ctx.m_cutFace : m_face)->getTag(),
                        m_ctx.takeEdgeNumber(m_face->getTag()), m_ctx.m_extraKey);
    auto* const edge =
        new Edge(geom, generator ? &hist : nullptr, m_ctx.m_cutFace, m_face, /*flip=*/false, /*is3DArc=*/false);
    edge->setVisibleType(m_face->getVisibleType());
    edge->setFlag(GF_CUT_MARK, true);
    return edge;
  }

  void keep(Edge* edge) {
    if (m_isTwoSided && !m_options.getCutPlaneEdgesForTwoSidedFace()) edge->setFace(0, nullptr);
    m_newEdges.append(edge);
  }

  Err makeEdge(UVCutPoint const& start, UVCutPoint const& end) {
    Edge* const edge = newEdge();
    if (m_kind == SectionKind::Lines ? setLine(edge, start, end) : setCurveOnCylinder(edge, start.m_uv, end.m_uv)) {
      m_ctx.m_newGeom->removeEdge(edge);
      return ERR_FAILURE;
    }
    keep(edge);
    return ERR_SUCCESS;
  }

  // The points are given on the cut face.
  static Err setLine(Edge* edge, UVCutPoint const& start, UVCutPoint const& end) {
    Err const err = edge->add2EdgePnts(0, start.m_uv, end.m_uv, /*updateEnvelopes=*/false);
    if (err && err != ERR_SINGULAR) return err;
    // A line that ends beside the vertex could cross the edge that goes on from there.
    EdgePnt startPnt = edge->getPnt(0), endPnt = edge->getPnt(edge->numPnts() - 1);
    bool const startMoves = moveToVertex(start, &startPnt), endMoves = moveToVertex(end, &endPnt);
    if (startMoves || endMoves) {
      Arr<EdgePnt> pnts;
      pnts.append(startPnt);
      pnts.append(endPnt);
      edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    }
    return ERR_SUCCESS;
  }

  static bool moveToVertex(UVCutPoint const& point, EdgePnt* pnt) {
    if (!point.m_vertexOnFace || vecDist2d((*pnt)[1], *point.m_vertexOnFace) <= DOUBLE_EPS) return false;
    pnt->set(1, *point.m_vertexOnFace);
    return true;
  }

  Err setCurveOnCylinder(Edge* edge, UV const& start, UV const& end) const {
    EdgePnt startPnt, endPnt;
    if (findEdgePnt(start, &startPnt) || findEdgePnt(end, &endPnt) ||
        edge->setEdgePntsByIntersectingFaces(m_ctx.m_newGeom->getTessEpsCntrl(), startPnt, endPnt, /*hints=*/nullptr,
                                             /*updateEnvelopes=*/false)) {
      return ERR_FAILURE;
    }
    if (m_kind == SectionKind::Circles) edge->set3DArc(true);
    return ERR_SUCCESS;
  }

  Err findEdgePnt(UV const& uv, EdgePnt* pnt) const {
    XYZ xyz;
    m_face->evaluate(uv, xyz);
    pnt->set(1, uv);
    return m_ctx.m_cutFace->projectPntToSurf(xyz, (*pnt)[0]);
  }

  // --- Sections that have to be followed from their starts

  Err makeCrossSectionEdgesByMarching(Arr<UVCutPoint> const& points) {
    Arr<EdgePntVec> starts, ends;
    for (UVCutPoint const& point : points)
      if (findPntVec(point, &(point.m_segEnd == 0 ? starts : ends).extend())) return ERR_FAILURE;
    if (starts.size() != ends.size()) return ERR_FAILURE;
    for (EdgePntVec const& start : starts)
      if (traceEdge(start, ends)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  // Some curves can only be followed from the other end: an apex that isn't quite on the plane tells no way out.
  Err traceBack(EdgePntVec const& start, Arr<EdgePntVec> const& ends, Arr<EdgePnt>* pnts, int* endIdx,
                bool* isArc) const {
    Arr<EdgePntVec> starts;
    starts.append(start);
    for (int i = 0; i < ends.size(); ++i) {
      EdgePntVec end = ends[i];
      XYZ normal, dir;
      UV dirs[2];
      m_face->evaluate(end.m_pnt[1], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
      if (vecCrossUnit(normal, m_ctx.m_normal, dir) ||
          m_ctx.m_cutFace->getSurface()->projectVec(end.m_pnt[0], dir, dirs[0]) ||
          m_face->getSurface()->projectVec(end.m_pnt[1], dir, dirs[1])) {
        continue;
      }
      end.m_dir = EdgePnt(dirs[0], dirs[1]);
      int startIdx = -1;
      if (trace(end, starts, pnts, &startIdx, isArc) || startIdx < 0) continue;
      std::reverse(pnts->begin(), pnts->end());
      *endIdx = i;
      return ERR_SUCCESS;
    }
    return ERR_FAILURE;
  }

  // Where a face only touches the plane, nothing shows the way along the edge in which it does.
  Err takeEdgeInPlane(EdgePntVec const& start, Arr<EdgePntVec> const& ends, Arr<EdgePnt>* pnts, int* endIdx,
                      bool* isArc) const {
    Surface const* const cutSurface = m_ctx.m_cutFace->getSurface();
    TessEpsCntrl const& tols = m_ctx.m_newGeom->getTessEpsCntrl();
    Arr<EdgePntVec> first(1);
    EdgePntVec last;
    for (Edge const* edge : m_ctx.m_edgesInCutPlane) {
      if (!getSectionAlong(*edge, pnts)) continue;
      first[0].m_pnt = pnts->front();
      last.m_pnt = pnts->back();
      if (findCoincidentEndPnt(first, start, cutSurface, tols, /*index=*/nullptr) ||
          findCoincidentEndPnt(ends, last, cutSurface, tols, endIdx)) {
        continue;
      }
      *isArc = edge->is3DArc();
      return ERR_SUCCESS;
    }
    return ERR_FAILURE;
  }

  // The points of an edge in the plane, in the direction of the section: against the loop. False: the section isn't there.
  bool getSectionAlong(Edge const& edge, Arr<EdgePnt>* pnts) const {
    int const side = findNewFace(&m_ctx, edge.getFace(0)) == m_face ? 0 : 1;
    Face const* const oldFace = edge.getFace(side);
    EdgeInPlane kind = EdgeInPlane::NotOfFace;
    if (findNewFace(&m_ctx, oldFace) != m_face || classifyEdgeInPlane(&edge, oldFace, m_ctx.m_normal, &kind) ||
        kind != EdgeInPlane::Section) {
      return false;
    }
    pnts->clear();
    for (int i = edge.numPnts() - 1; i >= 0; --i)
      if (findEdgePnt(UV(getPntAlongLoop(&edge, side, i)), &pnts->extend())) return false;
    return true;
  }

  // Ends need no direction.
  Err findPntVec(UVCutPoint const& point, EdgePntVec* pntVec) const {
    Surface const* const cutSurface = m_ctx.m_cutFace->getSurface();
    XYZ xyz, dir;
    pntVec->m_pnt.set(1, point.m_uv);
    if (point.m_segEnd != 0) {
      m_face->getSurface()->evaluate(point.m_uv, xyz);
      return cutSurface->projectPntToSurf(xyz, pntVec->m_pnt[0]);
    }
    (void)m_face->getSurface()->evaluateVec(point.m_uv, point.m_uvDir, dir, xyz);
    if (cutSurface->projectPntToSurf(xyz, pntVec->m_pnt[0])) return ERR_FAILURE;
    pntVec->m_dir.set(1, point.m_uvDir);
    return cutSurface->projectVec(pntVec->m_pnt[0], dir, pntVec->m_dir[0]);
  }

  Err trace(EdgePntVec const& start, Arr<EdgePntVec> const& ends, Arr<EdgePnt>* pnts, int* endIdx, bool* isArc) const {
    return intersectSurfacesGivenStartPnt(
        m_ctx.m_cutFace->getSurface(), m_face->getSurface(), start, ends, /*pActiveEndPnts=*/nullptr,
        /*bIgnoreEndPntDirs=*/true, /*bCheckEnvelope1=*/false, /*bCheckEnvelope2=*/false,
        m_ctx.m_newGeom->getTessEpsCntrl(), pnts, endIdx, isArc);
  }

  // Fails where the trace has gone over to another section that comes close to its own: from there on it runs against N x n.
  // Where the plane nearly touches the face, the section may also touch an edge, so that the half has to be validated.
  Err checkTrace(Arr<EdgePnt> const& pnts) const {
    constexpr double LEAST_SINE = 0.1;  // the place itself may lie between two points
    XYZ last, lastDir;
    for (int i = 0; i < pnts.size(); ++i) {
      XYZ pnt, normal, dir;
      m_face->evaluate(pnts[i][1], pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
      vecCross(m_ctx.m_normal, normal, dir);
      if (dir.length() < LEAST_SINE) noteDoubt();
      XYZ const step = pnt - last;
      if (i > 0 && std::max(vecDot(step, dir), vecDot(step, lastDir)) < -m_ctx.m_newGeom->getVertexTol())
        return ERR_FAILURE;
      last = pnt;
      lastDir = dir;
    }
    return ERR_SUCCESS;
  }

  void noteDoubt() const {
    m_ctx.m_isDoubtful = true;
    m_ctx.m_doubtfulFaces.insert(m_face);
  }

  // The end that is reached leaves the list.
  Err traceEdge(EdgePntVec const& start, Arr<EdgePntVec>& ends) {
    Surface const* const cutSurface = m_ctx.m_cutFace->getSurface();
    TessEpsCntrl const& tols = m_ctx.m_newGeom->getTessEpsCntrl();
    Arr<EdgePnt> pnts;
    int endIdx = -1;
    bool isArc = false;
    Err const err = trace(start, ends, &pnts, &endIdx, &isArc);
    if (err || endIdx < 0) {
      if (m_options.getTryToFindCoincidentEndPntForStartPnt() &&
          !findCoincidentEndPnt(ends, start, cutSurface, tols, &endIdx)) {
        ends.remove(endIdx);
        return ERR_SUCCESS;
      }
      if (traceBack(start, ends, &pnts, &endIdx, &isArc) && takeEdgeInPlane(start, ends, &pnts, &endIdx, &isArc))
        return ERR_FAILURE;
    }
    ends.remove(endIdx);
    if (checkTrace(pnts)) return ERR_FAILURE;
    if (leapsRoundPole(pnts, /*side=*/1, *m_face->getSurface())) noteDoubt();
    Edge* const edge = newEdge();
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(isArc);
    keep(edge);
    return ERR_SUCCESS;
  }

  Face* m_face;
  PlaneCutContext& m_ctx;
  Arr<Edge*>& m_newEdges;
  CutWithPlaneOptions const& m_options;
  bool m_isTwoSided;
  SectionKind m_kind;
};

}

bool isSectionTraced(Face const* face, XYZ const& planeNormal) {
  return findSectionKind(face, planeNormal) == SectionKind::Traced;
}

Err makeCrossSectionEdges(Face* face, Arr<UVCutPoint>* points, PlaneCutContext* ctx, Arr<Edge*>* newEdges,
                          CutWithPlaneOptions const* options) {
  if (!points || points->empty()) return ERR_SUCCESS;
  if (points->size() % 2 != 0) return A_FAIL(ERR_FAILURE, 5, "Odd number of cut points during cross-section");
  return SectionMaker(face, *ctx, *newEdges, *options).makeEdges(*points);
}
