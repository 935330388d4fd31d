// Closed meshes become solids, and large ones meshes, in time proportional to their triangles.
#include <benchmark/benchmark.h>

#include <cmath>

#include "builders/tessellated/TessellatedShapeBuilder.h"

// A torus of numSides by numSides / 2 squares, each cut into two triangles. The size keeps them large enough for edges.
static void addTorus(TessellatedShapeBuilder& builder, int numTriangles) {
  // Gives 2 * numRound * numAcross triangles: 40000 yields 200 by 100 squares and exactly 40000,
  // while 1000 yields 31 by 15 and only 930.
  int const numRound = static_cast<int>(std::sqrt(numTriangles)), numAcross = numRound / 2;
  // Growing with numRound keeps the squares from shrinking: a side across the tube is about TWO_PI
  // * size / numAcross, roughly 1.26 for any count.
  double const size = numRound / 10.0;
  auto const getPoint = [&](int i, int k) {
    // The remainders make the last row use the very same coordinates as the first. An angle of
    // TWO_PI would differ from 0 by rounding and could leave the mesh open at the seam.
    double const u = TWO_PI * (i % numRound) / numRound, v = TWO_PI * (k % numAcross) / numAcross;
    double const radius = size * (3 + std::cos(v));
    return XYZ(radius * std::cos(u), radius * std::sin(u), size * std::sin(v));
  };
  auto const addTriangle = [&](XYZ const& a, XYZ const& b, XYZ const& c) {
    Arr<XYZ> loop;
    for (XYZ const& pnt : {a, b, c}) loop.append(pnt);
    TessellatedFace face(loop, ElementId());
    builder.addFace(face);
  };
  builder.openConnectedFaceSet(true);
  for (int i = 0; i < numRound; ++i) {
    for (int k = 0; k < numAcross; ++k) {
      // Both triangles run the same way round, with their normals outwards, and pass their shared
      // diagonal in opposite directions, as a consistently oriented closed surface needs.
      addTriangle(getPoint(i, k), getPoint(i + 1, k), getPoint(i + 1, k + 1));
      addTriangle(getPoint(i, k), getPoint(i + 1, k + 1), getPoint(i, k + 1));
    }
  }
  builder.closeConnectedFaceSet();
}

static void buildTorus(benchmark::State& state, TessellatedShapeBuilderTarget::Enum target,
                       TessellatedShapeBuilderFallback::Enum fallback, TessellatedShapeBuilderOutcome::Enum outcome) {
  TessellatedShapeBuilder builder;
  // The faces are added once, outside the timed loop; each pass calls build() again on the same
  // builder.
  addTorus(builder, static_cast<int>(state.range(0)));
  builder.setTarget(target);
  builder.setFallback(fallback);
  for (auto _ : state) {
    builder.build();
    // Checks the kind of result as well, so that a fallback to another kind is not timed as a
    // success.
    if (builder.getBuildResult()->getOutcome() != outcome) state.SkipWithError("something else came out");
  }
  state.SetComplexityN(state.range(0));
}

BENCHMARK_CAPTURE(buildTorus, Solid, TessellatedShapeBuilderTarget::Solid, TessellatedShapeBuilderFallback::Abort,
                  TessellatedShapeBuilderOutcome::Solid)
    ->Arg(1000)
    ->Arg(10000)
    ->Arg(20000)
    ->Arg(40000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
BENCHMARK_CAPTURE(buildTorus, Mesh, TessellatedShapeBuilderTarget::Mesh, TessellatedShapeBuilderFallback::Salvage,
                  TessellatedShapeBuilderOutcome::Mesh)
    ->Arg(1000)
    ->Arg(40000)
    ->Arg(150000)
    ->Arg(300000)
    ->Arg(600000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
