// Points are looked up in loops for every question of what a face holds. Chains keep that cheap on long loops.
#include <benchmark/benchmark.h>

#include <cmath>

#include "surfaces/analytic/Plane.h"
#include "topology/PntWithinState.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// A circle of radius 1 in straight edges.
static Face* addDisc(Geometry& geom, int numEdges) {
  auto* const face = new Face(nullptr, new Plane, &geom, false);
  EdgeLoop* const loop = face->addLoop(false, false);
  auto const getCorner = [=](int i) {
    double const angle = TWO_PI * (i % numEdges) / numEdges;
    return UV(std::cos(angle), std::sin(angle));
  };
  for (int i = 0; i < numEdges; ++i) {
    auto* const edge = new Edge(&geom, nullptr, face, nullptr, false, false);
    if (!edge->add2EdgePnts(0, getCorner(i), getCorner(i + 1), false)) loop->append(edge, false);
  }
  return face;
}

// Number of edges; with chains or without.
static void pntWithin(benchmark::State& state) {
  Geometry geom{TessEpsCntrl()};
  Face* const face = addDisc(geom, state.range(0));
  face->updateEnvelope(true);
  if (state.range(1)) face->updateEnvelopeOptimizeLoopChains(nullptr);
  EdgeLoop const* const loop = face->getFirstLoop();
  int numInside = 0, count = 0;
  double angle = 0;
  for (auto _ : state) {
    angle += 2.4;  // spreads over the square around the circle
    double const radius = 0.95 * std::fmod(angle, 1.0);
    UV const uv(radius * std::cos(angle), radius * std::sin(angle));
    numInside += loop->pntWithin(uv, 1e-6, nullptr, nullptr, nullptr, nullptr) == PNT_INSIDE;
    ++count;
  }
  if (numInside != count) state.SkipWithError("a point inside was lost");
}
BENCHMARK(pntWithin)->ArgsProduct({{10, 100, 1000, 10000}, {0, 1}});
