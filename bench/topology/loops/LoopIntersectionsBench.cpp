// Every change of a face checks its loops for crossings.
#include <benchmark/benchmark.h>

#include <cmath>

#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

namespace {

void addCircle(Geometry& geom, Face* face, double radius, int numEdges) {
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  auto const getCorner = [&](int i) {
    // The remainder takes the last edge back to exactly the first corner, so the ring closes
    // without a gap from rounding.
    double const angle = TWO_PI * (i % numEdges) / numEdges;
    return UV(radius * std::cos(angle), radius * std::sin(angle));
  };
  for (int i = 0; i < numEdges; ++i) {
    auto* const edge = new Edge(&geom, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    // Envelopes are left alone while the ring grows, so a caller that needs them must update the
    // face once all rings are in.
    if (edge->add2EdgePnts(0, getCorner(i), getCorner(i + 1), /*updateEnvelopes=*/false)) std::abort();
    loop->append(edge, /*updateEnvelopes=*/false);
  }
}

// One ring around another. Arguments: the edges of each, and whether they have chains.
void intersectsLoop(benchmark::State& state) {
  Geometry geom{TessEpsCntrl()};
  auto* const face = new Face(/*hist=*/nullptr, new Plane, &geom, /*normalFlipped=*/false);
  int const numEdges = static_cast<int>(state.range(0));
  // The outer ring goes in first, since the loops are told apart below by their order. Even with
  // 10 edges its sides stay about 95 from the centre, so they clear the ring of 90.
  addCircle(geom, face, 100, numEdges);
  addCircle(geom, face, 90, numEdges);
  // Either branch brings the envelopes up to date before the timing starts; they differ in whether
  // the loops also get chains.
  if (state.range(1)) {
    face->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
  } else {
    face->updateEnvelope(/*updateLoops=*/true);
  }
  EdgeLoop const *const outer = face->getFirstLoop(), *const inner = outer->nextLoop();
  for (auto _ : state) {
    // The rings never cross, so no early hit can cut the search short, and a reported crossing is
    // an error.
    if (inner->intersectsLoop(outer, TessEpsCntrl(), {}, nullptr, nullptr)) return state.SkipWithError("crosses");
  }
}
// Every number of edges runs both without and with chains, which makes eight runs.
BENCHMARK(intersectsLoop)->ArgsProduct({{10, 100, 1000, 10000}, {0, 1}})->Unit(benchmark::kMicrosecond);

void intersectsSelf(benchmark::State& state) {
  Geometry geom{TessEpsCntrl()};
  auto* const face = new Face(/*hist=*/nullptr, new Plane, &geom, /*normalFlipped=*/false);
  addCircle(geom, face, 100, static_cast<int>(state.range(0)));
  for (auto _ : state) {
    // Neighbouring edges share a corner, and that touch must not count as a crossing, or the
    // benchmark stops with an error.
    if (face->getFirstLoop()->intersectsSelf({}, TessEpsCntrl(), nullptr, nullptr, /*version=*/nullptr)) {
      return state.SkipWithError("crosses");
    }
  }
}
BENCHMARK(intersectsSelf)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

}
