// Where points of a face lie relative to one of its loops.

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceContainmentCurveCacheInfo.h"
#include "topology/loops/EdgeLoopChainIter.h"

static char const A_SOURCE[] = "Edge";

namespace {

// Cuts the box back to where it keeps clear of an envelope that the point lies outside of. Faces widen the box by the
// tolerance and then answer from it alone: twice the tolerance keeps it off the boundary still.
void keepClearOfEnvelope(Envelope const& env, double const* uv, double tol, double const (*metric)[2],
                         double (*box)[2]) {
  for (int i : {0, 1}) {
    double const margin = 2 * tol / (metric ? std::sqrt(std::max(metric[i][i], 0.0)) + DOUBLE_EPS : 1);
    double const low = std::max(env[0][i] - margin, uv[i]), high = std::min(env[1][i] + margin, uv[i]);
    if (env[0][i] > uv[i] + DOUBLE_EPS && box[1][i] - DOUBLE_EPS > low) box[1][i] = low;
    if (uv[i] + DOUBLE_EPS > env[1][i] && high > box[0][i] + DOUBLE_EPS) box[0][i] = high;
  }
}

double getDistFromSegment(XYZ const& pnt, XYZ const& start, XYZ const& end) {
  XYZ const along = end - start, offset = pnt - start;
  double const t = vecDot(along, offset) / std::max(vecDot(along, along), DOUBLE_EPS * DOUBLE_EPS);
  return (offset - along * std::clamp(t, 0.0, 1.0)).length();
}

// What a search along the boundary finds near a point.
class NearbyEdges {
 public:
  // An edge within the tolerance, the first one of the loop.
  GEdge const* m_boundary = nullptr;
  // Else the nearest curved edge that comes so close that the point may lie between it and its polygon.
  Edge const* m_curved = nullptr;
  double m_curvedParam = 0;

  NearbyEdges(Face const* face, double const* uv, double tol, FaceContainmentCurveCacheInfo* cache)
      : m_face(face), m_uv(uv), m_tol(tol), m_cache(cache) {
    face->evaluate(uv, m_pnt);
  }

  Err search(EdgeLoop const* loop, double const (*metric)[2]) {
    ConstEdgeLoopChainIter chain;
    for (chain.init(loop, /*query=*/nullptr); !chain.isDone(); chain.increment(/*query=*/nullptr)) {
      EdgeChainWithEnvelope const* const data = chain.data();
      if (data && !data->m_envelope.pntInside(m_uv, std::max(m_tol, m_tessTol), metric)) continue;
      for (ConstEdgeChainIter edge(chain); !edge.isDone(); edge.increment()) {
        if (Err const err = visit(edge.data())) return err;
        if (m_boundary) return ERR_SUCCESS;
      }
    }
    return ERR_SUCCESS;
  }

 private:
  Err visit(Edge const* edge) {
    double t = 0, dist = 0;
    bool const isStraight = edge->numPnts() == 2;
    if (isStraight) {
      // Most edges are. Measured here they need no projection, which would evaluate the point anew for each of them.
      XYZ start, end;
      if (Err const err = edge->getEndsXyz(start, end)) return err;
      dist = getDistFromSegment(m_pnt, start, end);
    } else if (Err const err =
                   edge->projectUVPnt(m_face, m_uv, &t, &dist, m_cache ? &m_cache->getRecord(edge) : nullptr)) {
      return err;
    }
    if (dist <= m_tol) {
      m_boundary = edge;
    } else if (!isStraight && dist <= m_tessTol && dist < m_curvedDist) {
      m_curved = edge;
      m_curvedDist = dist;
      m_curvedParam = t;
    }
    return ERR_SUCCESS;
  }

  Face const* m_face;
  double const* m_uv;
  XYZ m_pnt;
  double m_tol;
  double const m_tessTol = TessEpsCntrl().getTessTol();
  FaceContainmentCurveCacheInfo* m_cache;
  double m_curvedDist = UNSET_DOUBLE;
};

// Counts the sides of a polygon that cross the ray from a point towards lower u.
class RayCrossings {
 public:
  explicit RayCrossings(double const* uv) : m_uv(uv) {}
  void moveTo(double const* p) { m_last = p; }
  void lineTo(double const* p) {
    double const *const q = m_last, u = m_uv[0], v = m_uv[1];
    if ((q[1] >= v) == (p[1] < v) && (v - q[1]) * (q[0] - p[0]) / (q[1] - p[1]) + q[0] < u) m_isOdd = !m_isOdd;
    m_last = p;
  }
  bool isOdd() const { return m_isOdd; }

 private:
  double const *m_uv, *m_last = nullptr;
  bool m_isOdd = false;
};

bool mayCrossRay(Envelope const& env, double const* uv) {
  return env[1][1] >= uv[1] - DOUBLE_EPS && env[0][1] <= uv[1] + DOUBLE_EPS && env[0][0] <= uv[0] + DOUBLE_EPS;
}

// As GEdgeLoop::pntInsidePolygon, without a look at the points of chains that the ray misses.
bool pntInsideLoopUsingChains(EdgeLoopWithChainEnvelopes const* loop, double const* uv) {
  Face const* const face = loop->getFace();
  auto const getEnd = [face](Edge const* edge, int end) {
    return getPntAlongLoop(edge, edge->getSide(face), end == 0 ? 0 : edge->numPnts() - 1);
  };
  RayCrossings ray(uv);
  Envelope const* envBefore = &loop->getByIndex(loop->numChains() - 1).m_envelope;
  ConstEdgeLoopChainIter chain;
  for (chain.init(loop, /*query=*/nullptr); !chain.isDone(); chain.increment(/*query=*/nullptr)) {
    // Where edges meet at a pole, or not quite, the polygon has a side from chain to chain that is in neither box.
    auto const& [startNode, env] = *chain.data();
    Envelope both = *std::exchange(envBefore, &env);
    both.updateEnvelopeForEnv(env);
    if (!mayCrossRay(both, uv)) continue;
    auto const* const start = static_cast<Edge const*>(startNode);
    Edge const* const before = start->prev(face);
    ray.moveTo(before ? getEnd(before, 1) : getEnd(start, 0));
    ray.lineTo(getEnd(start, 0));
    if (!mayCrossRay(env, uv)) continue;
    for (ConstEdgeChainIter it(chain); !it.isDone(); it.increment()) {
      Edge const* const edge = it.data();
      int const side = edge->getSide(face), n = edge->numPnts();
      for (int i = 0; i < n; ++i) ray.lineTo(getPntAlongLoop(edge, side, i));
    }
  }
  return ray.isOdd();
}

// Whether the point lies between a curved edge and the chord that stands for it in the loop's polygon.
bool isBetweenEdgeAndChord(Edge const* edge, int side, double t, double const* uv) {
  EdgePnt pnt;
  if (edge->evalUV(t, &pnt)) {
    return A_FAIL(false, 5, "GEdge::evalUV failed in EdgeLoop::pntWithin; result may be incorrect.");
  }
  int const last = edge->numPnts() - 1;
  int const before = std::clamp(static_cast<int>(last * t), 0, last), after = std::min(before + 1, last);
  UV const corners[] = {edge->getPnt(before)[side], pnt[side], edge->getPnt(after)[side]};
  return ::pntInsidePolygon(uv, Poly2d(3, reinterpret_cast<double const(*)[2]>(corners)));
}

}

PntWithinState EdgeLoop::pntWithin(double const* uv, double tol, GEdge const** edge, double (*box)[2],
                                   double (*metric)[2], FaceContainmentCurveCacheInfo* cache) const {
  if (edge) *edge = nullptr;
  if (m_isOpen) return A_FAIL(PNT_OUTSIDE, 8, "Checking if point is inside open loop.");
  if (!first()) return A_FAIL(PNT_OUTSIDE, 8, "Checking if point is inside empty loop.");
  Face const* const face = getFace();
  if (!face) return A_FAIL(PNT_OUTSIDE, 5, "EdgeLoop has no face.");

  double formAtPnt[2][2];
  if (!metric && face->getSurface() && !computeFundamentalForms(face->getSurface(), uv, formAtPnt, nullptr)) {
    metric = formAtPnt;
  }
  if (!isEnvelopeSet()) {
    A_WARN(5, "Edgeloop envelope not set.  Performance issue.");
  } else if (!m_envelope.pntInside(uv, std::max(tol, TessEpsCntrl().getTessTol()), metric)) {
    if (box) keepClearOfEnvelope(m_envelope, uv, tol, metric, box);
    return PNT_OUTSIDE;
  }

  NearbyEdges nearby(face, uv, tol, cache);
  if (nearby.search(this, metric)) return A_FAIL(PNT_OUTSIDE, 5, "projectUVPnt failed in GEdgeLoop::pntWithin.");
  if (nearby.m_boundary) {
    if (edge) *edge = nearby.m_boundary;
    return PNT_ON_BOUNDARY;
  }

  auto const* const withChains = getEdgeLoopWithChainEnvelopes(this);
  bool const isInside = !box && withChains && withChains->numChains() > 0
                            ? pntInsideLoopUsingChains(withChains, uv)
                            : pntInsidePolygon(uv, box, TessEpsCntrl().getTessTol(), metric);
  if (isInside) return PNT_INSIDE;
  Edge const* const curved = nearby.m_curved;
  return curved && isBetweenEdgeAndChord(curved, curved->getSide(face), nearby.m_curvedParam, uv) ? PNT_INSIDE
                                                                                                  : PNT_OUTSIDE;
}
