/*
 * Times SeidelTriangulation on single closed polygons: rings with uneven radii and a folded band.
 * Each set-up function makes its corners once; triangulate then takes them all as one loop,
 * repeats the triangulation and reports the time per corner.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "Triangulation/trapezoids/SeidelTriangulation.h"

namespace {

void triangulate(benchmark::State& state, Arr<double[2]>& points) {
  Arr<int> loopSizes(1);
  loopSizes[0] = points.size();
  Arr<int[3]> triangles;
  for (auto _ : state) {
    SeidelTriangulation triangulation(1, loopSizes, points, true, nullptr);
    if (triangulation.makeTriangulation(triangles, false, nullptr, nullptr, nullptr, nullptr, nullptr)) {
      state.SkipWithError("no triangles");
      break;
    }
  }
  state.counters["per corner"] =
      benchmark::Counter(points.size(), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void triangulateJaggedRing(benchmark::State& state) {
  int const count = static_cast<int>(state.range(0));
  std::mt19937 random(1);
  std::uniform_real_distribution<> radius(0.9, 1);
  Arr<double[2]> points;
  for (int i = 0; i < count; ++i) {
    double const angle = TWO_PI * i / count, r = radius(random);
    points.append(UV(r * std::cos(angle), r * std::sin(angle)));
  }
  triangulate(state, points);
}
BENCHMARK(triangulateJaggedRing)->Arg(8)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMicrosecond);

// A narrow band that runs to and fro: the sweep meets all of it at once.
void triangulateFoldedBand(benchmark::State& state) {
  int const half = static_cast<int>(state.range(0)) / 2;
  Arr<double[2]> points;
  // The first loop goes up one side of the band and the second comes back down the other, 1 to the
  // left. With half = 3 the corners are (0, 0), (100, 1), (0, 2), then (-1, 2), (99, 1), (-1, 0).
  for (int i = 0; i < half; ++i) points.append(UV(i % 2 ? 100 : 0, i));
  for (int i = half; i-- > 0;) points.append(UV(i % 2 ? 99 : -1, i));
  triangulate(state, points);
}
BENCHMARK(triangulateFoldedBand)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMicrosecond);

}
