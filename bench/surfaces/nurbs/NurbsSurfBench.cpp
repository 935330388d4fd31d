// Imported NURBS surfaces by degree and size. The table of all kinds checks that their evaluation doesn't allocate.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "../../../tests/surfaces/nurbs/NurbsSamples.h"

namespace {

// Waves over a square of 10 by 10, with simple knots at equal steps.
Owner<TempImportNurbsSurf> makeWaves(int degree, int numPnts) {
  std::vector<double> knots;
  // The end knots are repeated degree + 1 times, so the surface reaches its border points. Degree
  // 3 with 10 points gives 0 0 0 0 1 2 3 4 5 6 7 7 7 7. There must be more points than the degree,
  // or the bounds of the clamp would be swapped.
  for (int i = 0; i < numPnts + degree + 1; ++i) knots.push_back(std::clamp(i - degree, 0, numPnts - degree));
  std::vector<XYZ> pnts;
  for (int i = 0; i < numPnts; ++i)
    for (int j = 0; j < numPnts; ++j) {
      double const x = 10.0 * i / (numPnts - 1), y = 10.0 * j / (numPnts - 1);
      pnts.push_back(XYZ(x, y, 0.3 * std::sin(x) * std::cos(y)));
    }
  return makeNurbsSurf(degree, degree, knots, knots, pnts);
}

void evaluateNurbs(benchmark::State& state) {
  int const degree = int(state.range(0)), numPnts = int(state.range(1));
  Owner<TempImportNurbsSurf> const surface = makeWaves(degree, numPnts);
  double s = 0, t = 0;
  for (auto _ : state) {
    // The two steps repeat after 74 and 15 passes, which share no factor, so 1110 different pairs
    // come up before the first returns.
    s = s < 1 ? s + 0.0137 : 0;
    t = t < 1 ? t + 0.0731 : 0;
    double P[3], D1[2][3], D2[2][2][3], N[3];
    // The knots run from 0 to numPnts - degree, so the shares are scaled to that range.
    surface->evaluate(UV(s, t) * (numPnts - degree), P, D1, D2, N);
    benchmark::DoNotOptimize(P);
    benchmark::DoNotOptimize(N);
  }
}

void projectOntoNurbs(benchmark::State& state) {
  Owner<TempImportNurbsSurf> const surface = makeWaves(3, int(state.range(0)));
  double s = 0, t = 0;
  for (auto _ : state) {
    s = s < 1 ? s + 0.0137 : 0;
    t = t < 1 ? t + 0.0731 : 0;
    UV found;
    // The control points stay within 0.3 of the ground plane, so a point at height 0.5 is always
    // off the surface.
    benchmark::DoNotOptimize(surface->projectPntToSurf(XYZ(10 * s, 10 * t, 0.5), found));
  }
}

// Neighbouring runs differ in one thing at a time: first the degree, then the number of points,
// then the degree again.
BENCHMARK(evaluateNurbs)->Args({1, 10})->Args({3, 10})->Args({3, 100})->Args({7, 100});
BENCHMARK(projectOntoNurbs)->Arg(10)->Arg(100);

}
