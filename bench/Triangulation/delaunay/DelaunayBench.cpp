#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "Triangulation/delaunay/VoraltTriangle.h"
#include "basalt/geometry/UV.h"

namespace {

void countPerPoint(benchmark::State& state, int pointCount) {
  state.counters["per point"] =
      benchmark::Counter(pointCount, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void triangulateRandomPoints(benchmark::State& state) {
  std::mt19937 random(1);
  std::uniform_real_distribution<> coordinate(0, 100);
  MeshGenInput input;
  for (int i = 0; i < state.range(0); ++i) {
    double const u = coordinate(random);
    input.points.append(UV(u, coordinate(random)));
  }
  MeshGenOutput output;
  runVoraltTriangle({}, input, output, nullptr);  // gets the memory that all further runs use again
  for (auto _ : state) runVoraltTriangle({}, input, output, nullptr);
  countPerPoint(state, input.points.size());
}
BENCHMARK(triangulateRandomPoints)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);

// A jagged ring, as it is and refined.
void triangulatePolygon(benchmark::State& state) {
  int const count = static_cast<int>(state.range(0));
  std::mt19937 random(1);
  std::uniform_real_distribution<> radius(0.9, 1);
  MeshGenInput input;
  for (int i = 0; i < count; ++i) {
    double const angle = TWO_PI * i / count, r = radius(random);
    input.points.append(UV(r * std::cos(angle), r * std::sin(angle)));
    int const segment[2] = {i, (i + 1) % count};
    input.segments.append(segment);
  }
  MeshGenSwitches switches;
  switches.usePslg = true;
  switches.conforming = state.range(1) > 0;
  switches.minAngle = static_cast<double>(state.range(1));
  MeshGenOutput output;
  for (auto _ : state) runVoraltTriangle(switches, input, output, nullptr);
  countPerPoint(state, output.points.size());
}
BENCHMARK(triangulatePolygon)->ArgNames({"corners", "angle"})->ArgsProduct({{30, 1000, 30000}, {0, 20}});

}
