// Arr<double[2]> must stay within a fifth of std::vector<std::array<double, 2>>.
#include <benchmark/benchmark.h>

#include <array>
#include <vector>

#include "basalt/containers/Arr.h"

namespace {

using Points = Arr<double[2]>;
using StdPoints = std::vector<std::array<double, 2>>;

// These overloads give both containers the same call, so that the templates below run the same
// code for either.
void append(Points& points, double const* p) { points.append(p); }
void append(StdPoints& points, double const* p) { points.push_back({p[0], p[1]}); }

// Nothing is reserved, so appendPoints measures the cost of growing as well as that of writing.
template <class Array>
Array makePoints(int count) {
  Array points;
  for (int i = 0; i < count; ++i) {
    double const p[2] = {i * 0.5, i * 0.25};
    append(points, p);
  }
  return points;
}

template <class Array>
void appendPoints(benchmark::State& state) {
  for (auto _ : state) {
    Array points = makePoints<Array>(state.range(0));
    benchmark::DoNotOptimize(points.data());
  }
}

template <class Array>
void readPoints(benchmark::State& state) {
  Array const points = makePoints<Array>(state.range(0));
  for (auto _ : state) {
    double sum = 0;
    // The cast gives both containers the same int comparison, although std::vector returns an
    // unsigned size. The sum is handed to DoNotOptimize so that the reads cannot be dropped.
    for (int i = 0; i < static_cast<int>(points.size()); ++i) sum += points[i][0] * points[i][1];
    benchmark::DoNotOptimize(sum);
  }
}

BENCHMARK(appendPoints<Points>)->Arg(100)->Arg(100000);
BENCHMARK(appendPoints<StdPoints>)->Arg(100)->Arg(100000);
BENCHMARK(readPoints<Points>)->Arg(100)->Arg(100000);
BENCHMARK(readPoints<StdPoints>)->Arg(100)->Arg(100000);

}
