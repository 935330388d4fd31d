#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeHeights.h"
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// Whether the edge is known to be the chord between its stored points: where two planes meet, or a plane and a cylinder
// along its axis.
Err testStraightness(Edge const& edge, double vertexEps, bool* isStraight) {
  *isStraight = false;
  Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
  if (!face0 || !face1) return ERR_SUCCESS;
  Surface const *const surf0 = face0->getSurface(), *const surf1 = face1->getSurface();
  if (face0->isPlanar() && face1->isPlanar()) {
    if (!surf0 || !surf1) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
    *isStraight = !surfacesAreCoincident(surf0, surf1);
    return ERR_SUCCESS;
  }
  CylSurf const* const cylinder = surfaceCast<CylSurf>(surfaceCast<CylSurf>(surf0) ? surf0 : surf1);
  Plane const* const plane = surfaceCast<Plane>(surfaceCast<Plane>(surf0) ? surf0 : surf1);
  if (!cylinder || !plane || !plane->isParallelToVec(cylinder->getAxis()) || edge.numPnts() < 1) return ERR_SUCCESS;
  for (int const i : {0, edge.numPnts() - 1}) {
    XYZ pnt0, pnt1;
    face0->evaluate(edge.getPnt(i)[0], pnt0);
    face1->evaluate(edge.getPnt(i)[1], pnt1);
    if (!(vecDist(pnt0, pnt1) < 0.1 * vertexEps)) return ERR_SUCCESS;
  }
  *isStraight = true;
  return ERR_SUCCESS;
}

using Stop = EdgeHeights::Stop;

// Goes along the edge from stop to stop: its stored points, and the places between them where it turns back from the plane or
// towards it. Between two stops the edge crosses the plane once, when they lie on different sides, or not at all.
class EdgePlaneScanner {
 public:
  EdgePlaneScanner(Edge const& edge, Plane const& plane, double vertexEps, bool isStraight, Arr<EdgeSurfaceHit>* hits)
      : m_edge(edge),
        m_plane(plane),
        m_heights(edge, plane),
        m_vertexEps(vertexEps),
        m_isStraight(isStraight),
        m_hits(hits) {}

  CompareSetResult scan(double coplanarTol) {
    if (m_edge.numPnts() < 2) return CSR_WHOLE_A;  // nothing leaves the plane
    bool isCoplanar = true;
    m_stops.reserve(m_edge.numPnts());
    for (int i = 0; i < m_edge.numPnts(); ++i) {
      double& height = m_stops.append(m_heights.getStoredStop(i)).height;
      isCoplanar = isCoplanar && (std::abs(height) <= DOUBLE_EPS || std::abs(height) < coplanarTol);
      // By rounding alone a curved edge doesn't cross the plane beside its stored point, which may be an apex or a pole.
      if (!m_isStraight && std::abs(height) <= DOUBLE_EPS) height = 0;
    }
    if (!isCoplanar && !m_isStraight) addTurns();
    for (int i = 0; i < m_stops.size(); ++i) {
      if (i > 0 && isCrossing(m_stops[i - 1], m_stops[i])) addCrossing(m_stops[i - 1], m_stops[i]);
      if (isNearest(i)) addNearest(m_stops[i]);
    }
    return isCoplanar ? CSR_WHOLE_A : m_hits->empty() ? CSR_DISJOINT : CSR_POINTS;
  }

 private:
  void addTurns() {
    Arr<Stop> const stored = m_stops;
    m_stops.clear();
    for (Stop const& stop : stored) {
      Stop turn;
      if (!m_stops.empty() && m_heights.findTurn(m_stops.back(), stop, &turn)) m_stops.append(turn);
      m_stops.append(stop);
    }
  }

  // Not within a stretch in the plane. Broken points have no height and fail each comparison.
  static bool isCrossing(Stop const& before, Stop const& after) {
    return (before.height < 0) != (after.height < 0) && std::abs(before.height - after.height) > DOUBLE_EPS;
  }

  // Whether the edge comes within the tolerance of the plane there, and then turns back or ends.
  bool isNearest(int i) const {
    double const height = std::abs(m_stops[i].height);
    if (!(height <= m_vertexEps)) return false;
    for (int const next : {i - 1, i + 1}) {
      if (next < 0 || next >= m_stops.size()) continue;
      if (isCrossing(m_stops[i], m_stops[next]) || !(height < std::abs(m_stops[next].height) - DOUBLE_EPS))
        return false;
    }
    return true;
  }

  void addCrossing(Stop const& before, Stop const& after) {
    double const share = before.height / (before.height - after.height);
    EdgeSurfaceHit hit{before.param + share * (after.param - before.param),
                       EdgePnt::linCom(before.pnt, 1 - share, after.pnt, share), UV()};
    (void)m_plane.projectPntToSurf(before.xyz * (1 - share) + after.xyz * share, hit.surfUV);
    // Beside a turn the edge may be far from its chord, and the refinement would end on one face only.
    bool const isNearChord = before.isStored && after.isStored;
    if (!m_isStraight && !(isNearChord && m_heights.refineCrossing(before, after, &hit)))
      (void)m_heights.findCrossing(before, after, &hit);
    addHit(hit);
  }

  void addNearest(Stop const& stop) {
    EdgeSurfaceHit hit{stop.param, stop.pnt, UV()};
    (void)m_plane.projectPntToSurf(stop.xyz, hit.surfUV);
    // Led on, an edge may meet the plane right behind its end, or too far away to count.
    if (!m_isStraight) (void)refineEdgeSurfaceIntersection(&m_edge, &m_plane, &hit.pnt, hit.surfUV, &hit.param);
    addHit(hit);
  }

  void addHit(EdgeSurfaceHit const& hit) {
    if (m_isStraight || (!hit.isBeyondEnds(m_edge, TessEpsCntrl().getVertexEps()) && !isAtLastHit(hit)))
      m_hits->append(hit);
  }

  bool isAtLastHit(EdgeSurfaceHit const& hit) const {
    if (m_hits->empty()) return false;
    XYZ pnt, lastPnt;
    m_plane.evaluate(hit.surfUV, pnt);
    m_plane.evaluate(m_hits->back().surfUV, lastPnt);
    return vecDist(pnt, lastPnt) <= m_vertexEps;
  }

  Edge const& m_edge;
  Plane const& m_plane;
  EdgeHeights const m_heights;
  double const m_vertexEps;
  bool const m_isStraight;
  Arr<Stop> m_stops;
  Arr<EdgeSurfaceHit>* m_hits;
};

// Whether the edge only touches the plane with its end.
Err testTouchingEnd(Edge const& edge, WhichEnd end, Plane const& plane, bool* isTouching) {
  *isTouching = false;
  EdgePntVec pntVec;
  EdgePnt const& pnt = edge.getPnt(end == START_OF_EDGE ? 0 : edge.numPnts() - 1);
  if (edge.evalRefinedUVDirs(end, pnt, &pntVec, /*keepChordDir=*/true)) return ERR_SUCCESS;
  int const side = edge.getFace(0) ? 0 : 1;
  Surface const* const surface = edge.getFace(side) ? edge.getFace(side)->getSurface() : nullptr;
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Edge has no faces, or null surface.");
  XYZ tangent;
  if (surface->evaluateVec(pnt[side], pntVec.m_dir[side], tangent)) return ERR_FAILURE;
  *isTouching = vecsAreOrthogonal(tangent, plane.getNorm());
  return ERR_SUCCESS;
}

Err removeTouchingEnds(Edge const& edge, Plane const& plane, double vertexEps, Arr<EdgeSurfaceHit>* hits) {
  for (int i = 0; i < hits->size();) {
    WhichEnd const end = isEndpointOfEdge((*hits)[i].param, &edge, vertexEps);
    bool isTouching = false;
    if (end != NOT_AN_ENDPOINT && testTouchingEnd(edge, end, plane, &isTouching)) return ERR_FAILURE;
    if (isTouching)
      hits->remove(i);
    else
      ++i;
  }
  return ERR_SUCCESS;
}

}

CompareSetResult intersectEdgeWithPlane(Edge const* edge, Plane const* plane, TessEpsCntrl const* tols,
                                        bool dropTouching, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                        Arr<double[2]>* surfUVs, double coplanarTol) {
  if (!edge->getFace(0) && !edge->getFace(1))
    return A_FAIL(CSR_FAILURE, 5, "intersectEdgeWithPlane expects a 2-sided edge");
  double const vertexEps = tols->getVertexEps();
  bool isStraight = false;
  if (testStraightness(*edge, vertexEps, &isStraight)) return CSR_FAILURE;

  Arr<EdgeSurfaceHit> hits;
  CompareSetResult result = EdgePlaneScanner(*edge, *plane, vertexEps, isStraight, &hits).scan(coplanarTol);
  if (result != CSR_WHOLE_A && dropTouching) {
    if (removeTouchingEnds(*edge, *plane, vertexEps, &hits))
      result = CSR_FAILURE;
    else
      result = hits.empty() ? CSR_DISJOINT : CSR_POINTS;
  }
  appendHits(hits, edgeParams, edgePnts, surfUVs);
  return result;
}
