// A prism takes time in proportion to its sides.
#include <benchmark/benchmark.h>

#include <cmath>

#include "basalt/Geometry.h"
#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/Geometry.h"

static void extrudePolygon(benchmark::State& state) {
  int const numSides = static_cast<int>(state.range(0));
  auto const getCorner = [&](int i) {
    // The remainder makes the last corner the very same as the first; the cosine and sine of a
    // full turn would differ by rounding and leave the loop open by a hair.
    double const angle = TWO_PI * (i % numSides) / numSides;
    // The radius grows with the number of sides, so a side stays about 6.3 long. On a circle of
    // radius 1, 10000 sides would be just 0.0006 long.
    return XYZ(numSides * std::cos(angle), numSides * std::sin(angle), 0);
  };
  CurveLoop loop(/*open=*/false);
  for (int i = 0; i < numSides; ++i) loop.append(new GLine(getCorner(i), getCorner(i + 1), i));
  XYZ const up(0, 0, 1);
  for (auto _ : state) {
    LocalGeomGenerator generator;
    Geometry geom{TessEpsCntrl()};
    geom.setCurGeomGenerator(&generator);
    if (geom.extrudeCurveLoop(&loop, up, 1, -1, -1, 1, 1, ElementId(), ElementId())) state.SkipWithError("no prism");
  }
  state.SetComplexityN(numSides);
}
BENCHMARK(extrudePolygon)->RangeMultiplier(10)->Range(10, 10000)->Unit(benchmark::kMicrosecond)->Complexity();
