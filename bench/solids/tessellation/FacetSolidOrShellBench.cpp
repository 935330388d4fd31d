// Meshes for export are as fine as the caller likes, and take time in proportion to their triangles.
#include <benchmark/benchmark.h>

#include "curves/loops/CurveLoop.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "solids/tessellation/FacetSolidOrShell.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "topology/geometry/Geometry.h"

static XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Two half circles, counter-clockwise from x to y.
static CurveLoop* makeCircle(XYZ const& centre, double radius, XYZ const& x, XYZ const& y, int firstId) {
  auto* const loop = new CurveLoop(/*open=*/false);
  for (int half : {0, 1}) {
    double const range[2] = {half * PI, (half + 1) * PI};
    // Each circle uses up two ids, firstId and the next, so callers that make several must leave
    // room for both.
    loop->append(new GArc(centre, radius, x, y, range, firstId + half));
  }
  return loop;
}

// The caller builds the solid once, and the loop times the facetting alone. One mesh serves all
// passes, and its triangles are counted after the last.
static void facet(benchmark::State& state, Geometry const& geom, FacetCntrl const& cntrl) {
  TriangulatedSolidOrShell mesh;
  for (auto _ : state)
    if (facetSolidOrShell(&geom, cntrl, mesh)) return state.SkipWithError("no mesh");
  int const numTriangles = mesh.getShellComponent(0)->getTriangleCount();
  state.counters["triangles"] = numTriangles;
  // The fit uses the triangles that were really made, since the tolerance sets their number only
  // roughly.
  state.SetComplexityN(numTriangles);
}

static void facetPlateWithHoles(benchmark::State& state) {
  constexpr int HOLES_A_SIDE = 10;
  OwnerArr<CurveLoop> loops;
  loops.append(new CurveLoop(/*open=*/false));
  XYZ const corners[4] = {{0, 0, 0}, {HOLES_A_SIDE, 0, 0}, {HOLES_A_SIDE, HOLES_A_SIDE, 0}, {0, HOLES_A_SIDE, 0}};
  for (int i = 0; i < 4; ++i) loops[0]->append(new GLine(corners[i], corners[(i + 1) % 4], 11 + i));
  for (int i = 0; i < HOLES_A_SIDE * HOLES_A_SIDE; ++i) {
    // Row and column come from one index: hole 37 has its centre at (7.5, 3.5). A radius of 0.3 in
    // a cell of 1 leaves 0.4 between neighbours, so holes touch neither each other nor the rim.
    XYZ const centre(i % HOLES_A_SIDE + 0.5, i / HOLES_A_SIDE + 0.5, 0);
    // With -Y as second axis the holes run clockwise, against the outer loop. Ids go up by two per
    // hole: 21 and 22, then 23 and 24.
    loops.append(makeCircle(centre, 0.3, X, -Y, 21 + 2 * i));
  }
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  geom.setCurGeomGenerator(&generator);
  // A failed setup ends the whole program, as there would be nothing to measure.
  if (geom.extrudeCurveLoops(loops, Z, 0.5, -1, -1, 1, 1, ElementId(), ElementId())) std::abort();
  facet(state, geom, FacetCntrl());
}
BENCHMARK(facetPlateWithHoles)->Unit(benchmark::kMillisecond);

// The argument is about the number of triangles.
static void facetTorus(benchmark::State& state) {
  OwnerArr<CurveLoop> loops;
  // The circle stands upright in the plane of X and Z. It reaches from x = 1 to x = 3 and so stays
  // clear of the Z axis.
  loops.append(makeCircle(XYZ(2, 0, 0), 1, X, Z, 11));
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  geom.setCurGeomGenerator(&generator);
  if (createRevolvedSolid(XYZ(), X, Y, Z, loops, 0, TWO_PI, &geom, /*auxFaceKey=*/1, /*edgeKey=*/1,
                          /*startCapWithoutKey=*/false, /*endCapWithoutKey=*/false, ElementId(), ElementId(),
                          /*startCap=*/nullptr, /*endCap=*/nullptr, /*options=*/nullptr, ExtrusionOfCurve))
    std::abort();
  FacetCntrl cntrl;
  // A chord strays from its arc by about the square of its length, so a tolerance ten times finer
  // shortens the sides by the root of ten in both directions and gives about ten times the
  // triangles. The arguments lead from 0.02 down to 0.00002.
  cntrl.m_tolerance = 20.0 / static_cast<double>(state.range(0));
  facet(state, geom, cntrl);
}
BENCHMARK(facetTorus)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond)->Complexity();
