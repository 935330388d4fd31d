/*
 * Measures how fast an edge is evaluated and how fast a polygon tells whether a point is inside.
 * The edges are closed rings made of points, and for the polygon one ring is linked into a loop by
 * hand. The same random path of points is put to the polygon twice: once with a full test for each
 * point, and once with a box that lets later points reuse the last answer. A counter reports how
 * many full tests were needed per point.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>
#include <random>

#include "basalt/geometry/Envelope.h"
#include "pictor/nodes/brep/GEdge.h"

namespace {
constexpr int CORNERS = 10000;

// Samples a closed ring of radius 10, with 40 waves of the given height. Dividing by numPnts - 1
// puts the last point onto the first.
GEdge makeEdge(int numPnts, double wave) {
  GEdge edge;
  edge.m_edgeFlags = EF_FIRST | EF_LAST;
  for (int i = 0; i < numPnts; ++i) {
    double const angle = TWO_PI * i / (numPnts - 1), radius = 10 + wave * std::sin(40 * angle);
    UV const uv(radius * std::cos(angle), radius * std::sin(angle));
    edge.m_pnts.append(EdgePnt(uv, uv));
  }
  // The ends are kept apart from the points between them, so they are copied before they are
  // removed. The last goes first, while its index is still numPnts - 1; of 50 points 48 remain.
  edge.m_first = edge.m_pnts.front();
  edge.m_last = edge.m_pnts.back();
  edge.m_pnts.removeRange(numPnts - 1, 1);
  edge.m_pnts.remove(0);
  return edge;
}

void evalUV(benchmark::State& state) {
  GEdge const edge = makeEdge(50, 0);
  double t = 0;
  for (auto _ : state) {
    EdgePnt pnt, d1, d2;
    benchmark::DoNotOptimize(edge.evalUV(t, &pnt, &d1, &d2));
    benchmark::DoNotOptimize(pnt);
    // Steps through the edge and starts again before t reaches 1: the largest value stays below
    // 0.9973.
    t = t < 0.99 ? t + 0.0073 : 0;
  }
}
BENCHMARK(evalUV);

// A wavy ring on a face that is only a name: the polygon never looks at it.
struct Ring {
  GFace* const m_face = reinterpret_cast<GFace*>(16);
  GEdge m_edge = makeEdge(CORNERS, 1);
  // Initialized from m_face, which therefore has to be declared before it.
  GEdgeLoop m_loop{m_face};
  Ring() {
    m_edge.m_face[0] = m_face;
    // The loop and its single edge point to each other in both directions and form a circle. The
    // pointers lead into this object, so a copied Ring would still refer to the old one.
    m_edge.m_next[0] = m_edge.m_prev[0] = &m_loop;
    m_loop.m_pNext = m_loop.m_pPrev = &m_edge;
    if (m_edge.calculateEnvelope(0, &m_loop.m_envelope)) std::abort();
  }
};

// Points one after the other along a random path, as callers ask for them.
template <class IsInside>
void askAlongPath(benchmark::State& state, IsInside const& isInside) {
  // The fixed seed gives both benchmarks the same path.
  std::mt19937 random(1);
  std::normal_distribution<double> step(0, 0.05);
  UV pnt(0, 0);
  int walks = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(isInside(pnt, &walks));
    pnt = pnt + UV(step(random), step(random));
    // The ring's smallest radius is 10 - 1 = 9, so going back to the centre beyond 9 keeps the
    // path within its troughs.
    if (std::hypot(pnt.u, pnt.v) > 9) pnt = UV(0, 0);
  }
  // Divided by the number of iterations: 1 when each point needs a full test, less when the box
  // answers some.
  state.counters["walks"] = benchmark::Counter(walks, benchmark::Counter::kAvgIterations);
}

void pntInsidePolygonWalking(benchmark::State& state) {
  Ring const ring;
  askAlongPath(state, [&](UV const& pnt, int* walks) {
    ++*walks;
    return ring.m_loop.pntInsidePolygon(pnt);
  });
}
BENCHMARK(pntInsidePolygonWalking);

void pntInsidePolygonThroughBox(benchmark::State& state) {
  Ring const ring;
  // An empty box: the strict comparisons fail for every point, so the first one gets a full test
  // and sets inside.
  double box[2][2] = {{0, 0}, {0, 0}};
  bool inside = false;
  askAlongPath(state, [&](UV const& pnt, int* walks) {
    if (box[0][0] < pnt.u && pnt.u < box[1][0] && box[0][1] < pnt.v && pnt.v < box[1][1]) return inside;
    ++*walks;
    // Opens the box on both axes before the call that receives it, so no limits of the previous
    // box carry over.
    for (int c = 0; c < 2; ++c) box[0][c] = -UNSET_DOUBLE, box[1][c] = UNSET_DOUBLE;
    return inside = ring.m_loop.pntInsidePolygon(pnt, box, 1e-4);
  });
}
BENCHMARK(pntInsidePolygonThroughBox);
}
