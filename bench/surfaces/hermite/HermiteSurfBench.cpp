// Projection onto small and large Hermite surfaces, and lines that meet them. The table of all kinds times their evaluation.
#include <benchmark/benchmark.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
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

// The chords of an edge that crosses the surface on a tenth of its way.
void intersectLongEdge(benchmark::State& state) {
  Owner<HermiteSurf> const surface = makeWaves(100);
  for (auto _ : state)
    for (int x = -50; x < 50; ++x) {
      GLine const chord(XYZ(x, 4, 0.1), XYZ(x + 1, 4, 0.1));
      bool isHit = false;
      benchmark::DoNotOptimize(surface->intersectWithLine(&chord, /*withinLine=*/true, /*normalize=*/false, &isHit));
    }
}
BENCHMARK(intersectLongEdge)->Unit(benchmark::kMillisecond);

}
