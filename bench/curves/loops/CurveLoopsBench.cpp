// Chaining must grow no faster than n log n, also where thousands of curves meet in one point.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopsFromCurves.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

using Sides = std::vector<std::pair<XYZ, XYZ>>;

// Squares in a grid, a side or two of each on every grid line.
Sides makeSquares(int count) {
  Sides sides;
  // Four sides make a square, so a count of 1000 gives 250 squares in 5 rows of 50.
  for (int i = 0; i < count / 4; ++i) {
    XYZ const low(i % 50, i / 50, 0);
    // Squares are 0.5 wide but start 1 apart, so neighbours share no corner and each square is a
    // loop of its own.
    XYZ const corners[] = {low, low + XYZ(0.5, 0, 0), low + XYZ(0.5, 0.5, 0), low + XYZ(0, 0.5, 0)};
    for (int k = 0; k < 4; ++k) sides.emplace_back(corners[k], corners[(k + 1) % 4]);
  }
  return sides;
}

// Each line starts in the same point and ends at its own x, so the start is the one place where
// ends meet, and all of them meet there.
Sides makeStar(int count) {
  Sides sides;
  for (int i = 0; i < count; ++i) sides.emplace_back(XYZ(), XYZ(1 + i, i % 100, 0));
  return sides;
}

void chainCurves(benchmark::State& state, Sides (*makeSides)(int), bool old) {
  Sides sides = makeSides(static_cast<int>(state.range(0)));
  // The fixed seed gives the same order on every run, while neighbouring sides of a square end up
  // far apart in the input.
  std::shuffle(sides.begin(), sides.end(), std::mt19937(1));
  // Owns the lines; curves holds plain pointers to them, so the owner has to outlive the chaining.
  OwnerArr<GCurve> owner;
  Arr<GCurve const*> curves;
  for (auto const& [start, end] : sides) {
    owner.append(new GLine(start, end));
    curves.append(owner[owner.size() - 1]);
  }
  for (auto _ : state) {
    OwnerArr<CurveLoop> loops;
    if (old ? getCurveLoopsFromCurvesOLD(curves, &loops) : getCurveLoopsFromCurves(curves, &loops))
      state.SkipWithError("no loops");
    benchmark::DoNotOptimize(loops);
  }
  state.SetComplexityN(state.range(0));
}

// Range steps by the library's default factor of 8: 1000, 4096, 32768 and 100000. All are
// multiples of 4, so makeSquares drops no side.
BENCHMARK_CAPTURE(chainCurves, squares, makeSquares, false)->Range(1000, 100000)->Complexity(benchmark::oNLogN);
BENCHMARK_CAPTURE(chainCurves, star, makeStar, false)->Range(1000, 100000)->Complexity(benchmark::oNLogN);
BENCHMARK_CAPTURE(chainCurves, oldSquares, makeSquares, true)->Range(1000, 100000)->Complexity(benchmark::oNLogN);
BENCHMARK_CAPTURE(chainCurves, oldStar, makeStar, true)->Range(1000, 100000)->Complexity(benchmark::oNLogN);

}
