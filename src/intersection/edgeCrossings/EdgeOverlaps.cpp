#include "intersection/edgeCrossings/EdgeOverlaps.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

constexpr int NUM_INNER_SAMPLES = 3;

// The points of an edge between its stored ones, as accurate as its faces tell them.
class TrueEdge {
 public:
  explicit TrueEdge(Edge const& edge) : m_edge(edge), m_curve(getRefinementCurveForEdge(&edge)) {
    Face const *const face0 = edge.getFace(0), *const face1 = edge.getFace(1);
    m_side = !face0 || (face1 && face1->surfaceType() < face0->surfaceType()) ? 1 : 0;  // the simpler surface
  }

  Err evaluate(double t, XYZ* pnt) const {
    EdgePnt edgePnt;
    if (evalRefinedEdgePoint(&m_edge, t, &edgePnt, m_curve.get(), /*refineParam=*/true))
      return m_edge.evalxyz(t, *pnt, nullptr, nullptr);
    m_edge.getFace(m_side)->evaluate(edgePnt[m_side], *pnt);
    return ERR_SUCCESS;
  }

 private:
  Edge const& m_edge;
  Owner<GCurve> m_curve;
  int m_side;
};

// One of the two edges that are compared, in its own space.
class ComparedEdge {
 public:
  // The result of a projection onto this edge. Without a hit the other values mean nothing.
  struct Foot {
    bool isHit = false;
    double param = 0;
    EdgePnt pnt;
  };

  ComparedEdge(Edge const& edge, double tol, EdgeDataCache* cache)
      : m_edge(edge), m_tol(tol), m_cache(cache ? &cache->m_projectCache : &m_ownCache) {}

  Err measure() {
    double speeds[2];
    for (int end : {0, 1}) {
      XYZ tangent;
      if (m_edge.evalxyz(end, m_ends[end], tangent, nullptr)) return ERR_FAILURE;
      speeds[end] = std::max(tangent.length(), DOUBLE_EPS);
      m_paramTols[end] = m_tol / speeds[end];
    }
    m_meanSpeed = (speeds[0] + speeds[1]) / 2;
    return ERR_SUCCESS;
  }

  Edge const& get() const { return m_edge; }
  XYZ const& getEnd(int end) const { return m_ends[end]; }
  EdgePnt const& getEndPnt(int end) const { return m_edge.getPnt(end == 0 ? 0 : m_edge.numPnts() - 1); }
  bool isLongerThanTol(double fromParam, double toParam) const {
    return m_meanSpeed * std::abs(toParam - fromParam) > m_tol;
  }

  Err findFoot(XYZ const& pnt, Foot* foot) {
    double dist = 0;
    if (m_edge.projectPntWithCachedCurve(pnt, &foot->param, &foot->pnt, &dist, m_cache)) return ERR_FAILURE;
    foot->isHit = isHit(foot->param, dist);
    if (foot->isHit) clampOverlapParamToEdge(foot);
    return ERR_SUCCESS;
  }

  Err testPoint(XYZ const& pnt, bool* isOnEdge) {
    double param = 0, dist = 0;
    if (m_edge.projectPntWithCachedCurve(pnt, &param, nullptr, &dist, m_cache)) return ERR_FAILURE;
    *isOnEdge = isHit(param, dist);
    return ERR_SUCCESS;
  }

 private:
  bool isHit(double param, double dist) const {
    return dist <= m_tol && param >= -m_paramTols[0] && param <= 1 + m_paramTols[1];
  }
  void clampOverlapParamToEdge(Foot* foot) const {
    if (foot->param >= 0 && foot->param <= 1) return;
    int const end = foot->param < 0 ? 0 : 1;
    foot->param = end;
    foot->pnt = getEndPnt(end);
  }

  Edge const& m_edge;
  double m_tol;
  EdgeProjectPntCurveCacheInfo m_ownCache;
  EdgeProjectPntCurveCacheInfo* m_cache;
  XYZ m_ends[2];
  double m_paramTols[2];
  double m_meanSpeed = 0;
};

// Overlaps start and end where one of the edges ends. These places cut edge A into stretches, and each stretch is an
// overlap when samples of it lie on B.
class OverlapFinder {
 public:
  OverlapFinder(Edge const& edgeA, Edge const& edgeB, double tol, Trf const* trf, EdgeDataCache* cacheA,
                EdgeDataCache* cacheB)
      : m_a(edgeA, tol, cacheA), m_b(edgeB, tol, cacheB), m_trf(trf) {}

  Err find(Arr<EdgeOverlap>* overlaps) {
    if (m_a.measure() || m_b.measure() || (m_trf && m_trf->getInverse(&m_inverse))) return ERR_FAILURE;
    Places places;
    if (findPlaces(&places)) return ERR_FAILURE;
    return places.size() < 2 ? ERR_SUCCESS : findStretches(places, overlaps);
  }

 private:
  // Where one edge ends and the other passes or ends too: [0] on A, [1] on B.
  struct Place {
    double params[2] = {0, 0};
    EdgePnt pnts[2];
  };
  using Places = BoundedArr<Place, 4>;

  XYZ toB(XYZ pnt) const {
    if (m_trf) m_trf->transformPoint(pnt);
    return pnt;
  }
  XYZ toA(XYZ pnt) const {
    if (m_trf) m_inverse.transformPoint(pnt);
    return pnt;
  }

  // In their order along A.
  Err findPlaces(Places* places) {
    ComparedEdge::Foot endsOfA[2], endsOfB[2];
    for (int end : {0, 1})
      if (m_b.findFoot(toB(m_a.getEnd(end)), &endsOfA[end])) return ERR_FAILURE;
    for (int end : {0, 1})
      if (m_a.findFoot(toA(m_b.getEnd(end)), &endsOfB[end])) return ERR_FAILURE;

    auto const addEndOfA = [&](int end) {
      ComparedEdge::Foot const& foot = endsOfA[end];
      if (foot.isHit) places->append({{double(end), foot.param}, {m_a.getEndPnt(end), foot.pnt}});
    };
    auto const addEndOfB = [&](int end) {
      ComparedEdge::Foot const& foot = endsOfB[end];
      if (foot.isHit) places->append({{foot.param, double(end)}, {foot.pnt, m_b.getEndPnt(end)}});
    };
    bool const runsAgainstA = endsOfB[0].isHit && endsOfB[1].isHit && endsOfB[1].param < endsOfB[0].param;
    addEndOfA(0);
    addEndOfB(runsAgainstA ? 1 : 0);
    addEndOfB(runsAgainstA ? 0 : 1);
    addEndOfA(1);
    return ERR_SUCCESS;
  }

  Err findStretches(Places const& places, Arr<EdgeOverlap>* overlaps) {
    TrueEdge const trueA(m_a.get());
    bool previousCoincides = false;
    for (int i = 1; i < places.size(); ++i) {
      Place const &start = places[i - 1], &end = places[i];
      if (!m_a.isLongerThanTol(start.params[0], end.params[0]) || !m_b.isLongerThanTol(start.params[1], end.params[1]))
        continue;
      bool coincides = false;
      if (testStretch(trueA, start.params[0], end.params[0], &coincides)) return ERR_FAILURE;
      if (coincides && previousCoincides) {
        overlaps->clear();
        return A_FAIL(ERR_FAILURE, 5, "Two consecutive coincident edge segments found.");
      }
      previousCoincides = coincides;
      if (coincides) overlaps->append(makeOverlap(start, end));
    }
    return ERR_SUCCESS;
  }

  // Two straight edges that meet at both ends of a stretch coincide there.
  Err testStretch(TrueEdge const& trueA, double start, double end, bool* coincides) {
    *coincides = true;
    if (m_a.get().numPnts() <= 2 && m_b.get().numPnts() <= 2) return ERR_SUCCESS;
    for (int k = 1; k <= NUM_INNER_SAMPLES && *coincides; ++k) {
      XYZ pnt;
      if (trueA.evaluate(start + k * (end - start) / (NUM_INNER_SAMPLES + 1), &pnt)) return ERR_FAILURE;
      if (m_b.testPoint(toB(pnt), coincides)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  static EdgeOverlap makeOverlap(Place const& start, Place const& end) {
    EdgeOverlap overlap;
    for (int edge : {0, 1}) {
      overlap.m_edgeParams[edge][0] = start.params[edge];
      overlap.m_edgeParams[edge][1] = end.params[edge];
      overlap.m_edgePnts[edge][0] = start.pnts[edge];
      overlap.m_edgePnts[edge][1] = end.pnts[edge];
    }
    return overlap;
  }

  ComparedEdge m_a, m_b;
  Trf const* m_trf;
  Trf m_inverse;
};

}

Err findEdgeOverlaps(Edge const* edgeA, Edge const* edgeB, double tol, Arr<EdgeOverlap>* overlaps, Trf const* trf,
                     EdgeDataCache* cacheA, EdgeDataCache* cacheB) {
  if (overlaps) overlaps->clear();
  if (!edgeA || !edgeB || !(tol >= 0) || !overlaps)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findEdgeOverlaps.");
  return OverlapFinder(*edgeA, *edgeB, tol, trf, cacheA, cacheB).find(overlaps);
}

namespace {

// Whether places inside a closed edge lie on another one, and whether that one passes them in the same order.
bool closedEdgeLiesOn(Edge const& edge, Edge const& other, double tol, bool* sameOrder) {
  TrueEdge const trueEdge(edge);
  EdgeProjectPntCurveCacheInfo cache;
  double params[NUM_INNER_SAMPLES];
  for (int k = 0; k < NUM_INNER_SAMPLES; ++k) {
    XYZ pnt;
    double dist = 0;
    if (trueEdge.evaluate((k + 1.0) / (NUM_INNER_SAMPLES + 1), &pnt) ||
        other.projectPntWithCachedCurve(pnt, &params[k], nullptr, &dist, &cache) || dist > tol) {
      return false;
    }
  }
  *sameOrder = params[0] < params[NUM_INNER_SAMPLES - 1];
  return true;
}

bool openEdgesCoincide(Edge const* edgeA, Edge const* edgeB, double tol, bool* sameDirection) {
  Arr<EdgeOverlap> overlaps;
  if (findEdgeOverlaps(edgeA, edgeB, tol, &overlaps) || overlaps.size() != 1) return false;
  Edge const* const edges[2] = {edgeA, edgeB};
  WhichEnd ends[2][2];
  for (int edge : {0, 1}) {
    for (int end : {0, 1}) {
      ends[edge][end] = isEndpointOfEdge(overlaps[0].m_edgeParams[edge][end], edges[edge], tol);
      if (ends[edge][end] == NOT_AN_ENDPOINT) return false;
    }
  }
  *sameDirection = ends[0][0] == ends[1][0];
  return true;
}

}

bool areEdgesCoincident(Edge const* edgeA, Edge const* edgeB, double tol, bool* sameDirection) {
  bool unused = false;
  if (!sameDirection) sameDirection = &unused;
  *sameDirection = false;
  if (!edgeA || !edgeB || !(tol >= 0)) return A_FAIL(false, 5, "Bad input to areEdgesCoincident.");

  XYZ endsOfA[2], endsOfB[2];
  for (int end : {0, 1})
    if (edgeA->evalxyz(end, endsOfA[end], nullptr, nullptr)) return false;
  if (vecDist(endsOfA[0], endsOfA[1]) < DOUBLE_EPS) {
    for (int end : {0, 1})
      if (edgeB->evalxyz(end, endsOfB[end], nullptr, nullptr) || vecDist(endsOfA[0], endsOfB[end]) > DOUBLE_EPS)
        return false;
    bool reverseOrder = false;
    return closedEdgeLiesOn(*edgeB, *edgeA, tol, &reverseOrder) && closedEdgeLiesOn(*edgeA, *edgeB, tol, sameDirection);
  }
  for (XYZ const& end : endsOfA)
    if (isEndpointOfEdge(end, edgeB, tol) == NOT_AN_ENDPOINT) return false;
  return openEdgesCoincide(edgeA, edgeB, tol, sameDirection);
}
