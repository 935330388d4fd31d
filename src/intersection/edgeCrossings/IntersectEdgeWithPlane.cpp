#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/BracketedRoot.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeSurfaceHit.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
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

// A place of the edge, and how high it lies above the plane.
struct Stop {
  double param = 0, height = 0;
  int storedPnt = -1;  // none: between two of them

  int getSide() const { return std::abs(height) <= DOUBLE_EPS ? 0 : height < 0 ? -1 : 1; }
  bool isNearerThan(Stop const& other) const {
    return getSide() * other.getSide() >= 0 && std::abs(height) < std::abs(other.height) - DOUBLE_EPS;
  }
};

// Goes along the edge from stop to stop: its stored points, and the places between them where it turns back from the plane or
// towards it. Between two stops the edge crosses the plane once, when they lie on different sides, or not at all.
class EdgePlaneScanner {
 public:
  EdgePlaneScanner(Edge const& edge, Plane const& plane, double vertexEps, bool needsUVs, Arr<EdgeSurfaceHit>* hits)
      : m_edge(edge),
        m_plane(plane),
        m_origin(plane.getOrigin()),
        m_normal(plane.getNorm()),
        m_vertexEps(vertexEps),
        m_needsUVs(needsUVs),
        m_hits(hits) {}

  CompareSetResult scan(bool isStraight, double coplanarTol) {
    if (m_edge.numPnts() < 2) return CSR_WHOLE_A;  // nothing leaves the plane
    Arr<Stop> stops;
    bool areAllZero = true, areAllWithin = true;
    for (int i = 0; i < m_edge.numPnts(); ++i) {
      double const height = stops.append(getStoredStop(i)).height;
      areAllZero = areAllZero && std::abs(height) <= DOUBLE_EPS;
      areAllWithin = areAllWithin && std::abs(height) < coplanarTol;
    }
    if (isStraight) {
      scanChords(stops);
    } else {
      addTurns(&stops);
      for (int i = 0; i < stops.size(); ++i) {
        if (i > 0) addHitBetween(stops[i - 1], stops[i]);
        addHitAt(stops[i], i > 0 ? &stops[i - 1] : nullptr, i + 1 < stops.size() ? &stops[i + 1] : nullptr);
      }
    }
    return areAllZero || areAllWithin ? CSR_WHOLE_A : m_hits->empty() ? CSR_DISJOINT : CSR_POINTS;
  }

 private:
  Stop getStoredStop(int i) const {
    XYZ xyz;
    (void)m_edge.getEdgePntXyz(i, 0, xyz);
    return {getParam(i), getHeight(xyz), i};
  }
  double getParam(int i) const { return i / (m_edge.numPnts() - 1.0); }
  double getHeight(XYZ const& xyz) const { return vecDot(xyz - m_origin, m_normal); }

  // Straight edges are known by their stored points. An end within the tolerance counts unless the edge comes nearer to the
  // plane after it.
  void scanChords(Arr<Stop> const& stops) {
    int const last = stops.size() - 1;
    for (int i = 1; i <= last; ++i) {
      double const before = stops[i - 1].height, after = stops[i].height;
      bool const isCrossing = (before < 0) != (after < 0);
      bool const isEndNear = (i == 1 && std::abs(before) <= m_vertexEps && stops[0].isNearerThan(stops[1])) ||
                             (i == last && std::abs(after) <= m_vertexEps && stops[last].isNearerThan(stops[last - 1]));
      if (!isCrossing && !isEndNear) continue;
      EdgeSurfaceHit hit = EdgeSurfaceHit::onChord(m_edge, i, std::clamp(before / (before - after), 0.0, 1.0));
      if (m_needsUVs) projectToPlane(&hit);
      m_hits->append(hit);
    }
  }

  // --- Curved edges

  void addTurns(Arr<Stop>* stops) const {
    constexpr double MAX_BULGE = 0.25;  // of what the heights turn; an eighth where the stored points lie evenly
    int const last = stops->size() - 1;
    Arr<Stop> all;
    double bendBefore = 0;
    if (last == 1) {  // which can be anything
      XYZ start, end;
      (void)m_edge.getEdgePntXyz(0, 0, start);
      (void)m_edge.getEdgePntXyz(1, 0, end);
      bendBefore = vecDist(start, end);
    }
    for (int i = 0; i < last; ++i) {
      Stop const &stop = (*stops)[i], &next = (*stops)[i + 1];
      all.append(stop);
      double const bendAfter = i + 2 <= last ? std::abs(stop.height - 2 * next.height + (*stops)[i + 2].height) : 0;
      Stop turn;
      if (std::min(std::abs(stop.height), std::abs(next.height)) < MAX_BULGE * std::max(bendBefore, bendAfter) &&
          findTurn(stop, next, &turn))
        all.append(turn);
      bendBefore = bendAfter;
    }
    all.append(stops->back());
    *stops = std::move(all);
  }

  bool findTurn(Stop const& before, Stop const& after, Stop* turn) const {
    if (refineEdgeTanDirPoint(&m_edge, before.param, after.param, m_normal, &turn->param) ||
        !isBetween(turn->param, before.param + DOUBLE_EPS, after.param - DOUBLE_EPS) ||
        evalHeight(turn->param, &turn->height))
      return false;
    // Right beside a stored point it is no place of its own.
    return std::min(std::abs(turn->height - before.height), std::abs(turn->height - after.height)) > DOUBLE_EPS;
  }

  void addHitBetween(Stop const& before, Stop const& after) {
    if (before.getSide() * after.getSide() >= 0) return;
    double const fraction = before.height / (before.height - after.height);
    EdgeSurfaceHit hit;
    if (before.storedPnt >= 0 && after.storedPnt >= 0)
      hit = EdgeSurfaceHit::onChord(m_edge, after.storedPnt, fraction);
    else if (evalHit(before.param + fraction * (after.param - before.param), &hit))
      return;
    projectToPlane(&hit);
    // Close to another crossing the refinement may end there.
    if (refine(&hit) || !isBetween(hit.param, before.param, after.param)) {
      double param = 0;
      if (HeightOfEdge(*this).solve(before.param, after.param, &param) || evalHit(param, &hit)) return;
      projectToPlane(&hit);
      EdgeSurfaceHit refined = hit;
      if (!refine(&refined) && isBetween(refined.param, before.param, after.param)) hit = refined;
    }
    addHit(hit);
  }

  // On the plane, or where the edge comes within the tolerance of it and then turns back or ends.
  void addHitAt(Stop const& stop, Stop const* before, Stop const* after) {
    int const sideBefore = (before ? before : after)->getSide(), sideAfter = (after ? after : before)->getSide();
    bool const isEnd = !before || !after;
    if (stop.getSide() == 0) {
      // Of a stretch in the plane, the places count to which the edge comes from below or from which it goes there.
      if (sideBefore >= 0 && sideAfter >= 0 && sideBefore * sideAfter == 0) return;
    } else if (std::abs(stop.height) > m_vertexEps || (before && !stop.isNearerThan(*before)) ||
               (after && !stop.isNearerThan(*after))) {
      return;
    }
    EdgeSurfaceHit hit{stop.param, EdgePnt(), UV()};
    if (stop.storedPnt >= 0)
      hit.pnt = m_edge.getPnt(stop.storedPnt);
    else if (evalHit(stop.param, &hit))
      return;
    projectToPlane(&hit);
    // Led on, the edge may meet the plane right behind its end, or too far away to count.
    EdgeSurfaceHit beyond = hit;
    if (isEnd && !refine(&beyond) && !isBetween(beyond.param, 0, 1)) hit = beyond;
    addHit(hit);
  }

  // A hit doesn't count again where the last one was.
  void addHit(EdgeSurfaceHit const& hit) {
    if (hit.isBeyondEnds(m_edge, TessEpsCntrl().getVertexEps())) return;
    XYZ pnt, lastPnt;
    m_plane.evaluate(hit.surfUV, pnt);
    if (!m_hits->empty()) m_plane.evaluate(m_hits->back().surfUV, lastPnt);
    if (m_hits->empty() || vecDist(pnt, lastPnt) > m_vertexEps) m_hits->append(hit);
  }

  static bool isBetween(double param, double start, double end) {
    return param >= start - DOUBLE_EPS && param <= end + DOUBLE_EPS;
  }

  // The accurate edge.
  Err evalHit(double param, EdgeSurfaceHit* hit) const {
    hit->param = param;
    return evalRefinedEdgePoint(&m_edge, param, &hit->pnt, /*refinementCurve=*/nullptr, /*refineParam=*/false);
  }
  Err evalHeight(double param, double* height) const {
    EdgeSurfaceHit hit;
    if (Err const err = evalHit(param, &hit)) return err;
    *height = getHeight(getXyz(hit.pnt));
    return ERR_SUCCESS;
  }
  class HeightOfEdge : public BracketedRoot {
   public:
    explicit HeightOfEdge(EdgePlaneScanner const& scanner) : m_scanner(scanner) {}
    Err f(double t, double* value) override { return m_scanner.evalHeight(t, value); }

   private:
    EdgePlaneScanner const& m_scanner;
  };

  XYZ getXyz(EdgePnt const& pnt) const {
    int const side = m_edge.getFace(0) ? 0 : 1;
    XYZ xyz;
    m_edge.getFace(side)->evaluate(pnt[side], xyz);
    return xyz;
  }
  void projectToPlane(EdgeSurfaceHit* hit) const { (void)m_plane.projectPntToSurf(getXyz(hit->pnt), hit->surfUV); }
  Err refine(EdgeSurfaceHit* hit) const {
    return refineEdgeSurfaceIntersection(&m_edge, &m_plane, &hit->pnt, hit->surfUV, &hit->param);
  }

  Edge const& m_edge;
  Plane const& m_plane;
  XYZ const m_origin, m_normal;
  double const m_vertexEps;
  bool const m_needsUVs;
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
  CompareSetResult result =
      EdgePlaneScanner(*edge, *plane, vertexEps, surfUVs != nullptr, &hits).scan(isStraight, coplanarTol);
  if (result != CSR_WHOLE_A && dropTouching) {
    if (removeTouchingEnds(*edge, *plane, vertexEps, &hits))
      result = CSR_FAILURE;
    else
      result = hits.empty() ? CSR_DISJOINT : CSR_POINTS;
  }
  appendHits(hits, edgeParams, edgePnts, surfUVs);
  return result;
}
