// Projection onto small and large Hermite surfaces. The table of all kinds times their evaluation.
#include <benchmark/benchmark.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "surfaces/hermite/HermiteSurf.h"

namespace {

// Waves over a square of 10 by 10, whatever the number of nodes.
Owner<HermiteSurf> makeWaves(int numNodes) {
  Arr<XYZ> pnts;
  for (int j = 0; j < numNodes; ++j)
    for (int i = 0; i < numNodes; ++i) {
      double const x = 10.0 * i / (numNodes - 1), y = 10.0 * j / (numNodes - 1);
      pnts.append(XYZ(x, y, 0.3 * std::sin(x) * std::cos(y)));
    }
  return HermiteSurf::create(numNodes, numNodes, pnts);
}

// From near the surface, or from beside it.
void project(benchmark::State& state, double shift) {
  Owner<HermiteSurf> const surface = makeWaves(static_cast<int>(state.range(0)));
  double s = 0, t = 0;
  for (auto _ : state) {
    s = s < 1 ? s + 0.0137 : 0;
    t = t < 1 ? t + 0.0731 : 0;
    UV found;
    benchmark::DoNotOptimize(surface->projectPntToSurf(XYZ(10 * s + shift, 10 * t, 0.5), found));
  }
}

BENCHMARK_CAPTURE(project, above, 0)->Arg(10)->Arg(100);
BENCHMARK_CAPTURE(project, beside, 12)->Arg(10)->Arg(100);

}
