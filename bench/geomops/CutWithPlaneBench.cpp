// Plane cuts take time in proportion to the faces of the body.
#include <benchmark/benchmark.h>

#include <cmath>

#include "curves/loops/CurveLoop.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

// A star with so many sides that none gets short.
static Owner<Geometry> makePrism(int numSides, GeomGenerator* generator) {
  double const size = numSides;
  auto const getCorner = [&](int i) {
    double const angle = TWO_PI * (i % numSides) / numSides, radius = i % 2 == 0 ? size : 0.8 * size;
    return XYZ(radius * std::cos(angle), radius * std::sin(angle), 0);
  };
  OwnerArr<CurveLoop> loops;
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (int i = 0; i < numSides; ++i) loop->append(new GLine(getCorner(i), getCorner(i + 1), i + 1));
  loops.append(loop.release());
  Owner<Geometry> prism(new Geometry(TessEpsCntrl()));
  prism->setCurGeomGenerator(generator);
  if (prism->extrudeCurveLoops(loops, XYZ(0, 0, 1), 1, -1, -1, 1, 1, ElementId(), ElementId())) return nullptr;
  return prism;
}

// Across all sides, or along, where the top and the bottom are cut and half the sides are kept.
static void cutPrism(benchmark::State& state, XYZ const& normal) {
  LocalGeomGenerator generator;
  Owner<Geometry> const prism = makePrism(static_cast<int>(state.range(0)) - 2, &generator);
  for (auto _ : state) {
    GeometryOwner const half(
        prism ? prism->cutWithPlane(Plane(normal, XYZ(0, 0, 0.5)), CutWithPlaneOptions()) : nullptr, nullptr);
    if (!half.ptr()) state.SkipWithError("nothing is left");
  }
  state.SetComplexityN(state.range(0));
}

BENCHMARK_CAPTURE(cutPrism, Across, XYZ(0, 0, 1))
    ->RangeMultiplier(10)
    ->Range(10, 10000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
BENCHMARK_CAPTURE(cutPrism, Along, XYZ(0.3, 1, 0))
    ->RangeMultiplier(10)
    ->Range(10, 10000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
