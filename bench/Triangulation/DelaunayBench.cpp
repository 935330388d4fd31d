/*
 * Times runVoraltTriangle on uniformly random points in a square of side 100. The input is built
 * once, outside the timed loop, and each pass fills a fresh output.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "Triangulation/VoraltTriangle.h"
#include "basalt/UV.h"

namespace {

void triangulateRandomPoints(benchmark::State& state) {
  int const count = static_cast<int>(state.range(0));
  std::mt19937 random(1);
  std::uniform_real_distribution<> coordinate(0, 100);
  MeshGenInput input;
  for (int i = 0; i < count; ++i) {
    // Drawn in a statement of its own, because the evaluation order of function arguments is
    // unspecified and u and v could otherwise swap between compilers.
    double const u = coordinate(random);
    input.points.append(UV(u, coordinate(random)));
  }
  for (auto _ : state) {
    MeshGenOutput output;
    runVoraltTriangle({}, input, output, nullptr);
    benchmark::DoNotOptimize(output.triangles.data());
  }
  // The two flags together give elapsed time / (count * iterations).
  state.counters["time per point"] = benchmark::Counter(
      static_cast<double>(count), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(triangulateRandomPoints)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);

}
