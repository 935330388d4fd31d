// Sweeps take time in proportion to the curves of their path.
#include <benchmark/benchmark.h>

#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweptSolid.h"
#include "topology/geometry/Geometry.h"

static Owner<CurveLoop> makeZigzag(int numLines) {
  Owner<CurveLoop> path(new CurveLoop(/*open=*/true));
  // Each line is 5 long, from steps of 4 and 3, and the path has a sharp corner at every join: (0,
  // 0) to (4, 3) to (8, 0).
  for (int i = 0; i < numLines; ++i)
    path->append(new GLine(XYZ(4 * i, 3 * (i % 2), 0), XYZ(4 * (i + 1), 3 * ((i + 1) % 2), 0), 101 + i));
  return path;
}

// Quarter circles that lead up and down in turn, with a line after each.
static Owner<CurveLoop> makeWaves(int numCurves) {
  double const range[2] = {0, HALF_PI};
  Owner<CurveLoop> path(new CurveLoop(/*open=*/true));
  XYZ pnt;
  for (int i = 0; i < numCurves; ++i) {
    // The directions repeat after four curves: an arc from x to y, a line along y, an arc from y
    // to x, a line along x. Each curve starts in the direction in which the last one ended, so the
    // joins are smooth.
    bool const isUpright = i % 4 == 1 || i % 4 == 2;
    XYZ const ahead = isUpright ? XYZ(0, 1, 0) : XYZ(1, 0, 0), turned = isUpright ? XYZ(1, 0, 0) : XYZ(0, 1, 0);
    if (i % 2 == 1) {
      path->append(new GLine(pnt, pnt + ahead * 2, 101 + i));
      pnt = pnt + ahead * 2;
    } else {
      // The centre lies 3 to the side of the current point. From (0, 0) the first arc has its
      // centre at (0, 3) and ends at (3, 3); the line after it ends at (3, 5).
      path->append(new GArc(pnt + turned * 3, 3, -turned, ahead, range, 101 + i));
      pnt = pnt + (turned + ahead) * 3;
    }
  }
  return path;
}

static void sweep(benchmark::State& state, Owner<CurveLoop> (*makePath)(int)) {
  Owner<CurveLoop> const path = makePath(static_cast<int>(state.range(0)));
  XYZ start, y;
  path->first()->evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, y);
  // The tangent turned by a right angle in the plane of the path: along (4, 3) it gives (3, -4).
  // With z it spans the plane across the path's start.
  XYZ const x(y.y, -y.x, 0), z(0, 0, 1);
  // A square centred on the start of the path. Its corners run counter-clockwise for an eye that
  // looks along the path.
  XYZ const corners[4] = {start - x * 0.5 - z * 0.5, start + x * 0.5 - z * 0.5, start + x * 0.5 + z * 0.5,
                          start - x * 0.5 + z * 0.5};
  OwnerArr<CurveLoop> loops;
  loops.append(new CurveLoop(/*open=*/false));
  for (int i = 0; i < 4; ++i) loops[0]->append(new GLine(corners[i], corners[(i + 1) % 4], 11 + i));
  for (auto _ : state) {
    // A new generator and geometry for each pass keep solids from piling up, and their making
    // counts in the time. The generator comes first because the geometry is given its address and
    // must be destroyed before it.
    LocalGeomGenerator generator;
    Geometry geom{TessEpsCntrl()};
    geom.setCurGeomGenerator(&generator);
    if (createSweptSolid(&geom, *path, /*pTransportersLoc=*/nullptr, 0, path->first()->getEndParam(0), loops,
                         /*pStartMiterSurf=*/nullptr, /*pEndMiterSurf=*/nullptr, /*mergeCoincidentFaces=*/false,
                         /*keepEndCapIds=*/false, ElementId(), ElementId(), /*options=*/nullptr,
                         /*pFailedCurveId=*/nullptr))
      state.SkipWithError("not swept");
  }
  // The fit is against the number of curves in the path, so the sweep should come out as linear.
  state.SetComplexityN(state.range(0));
}

BENCHMARK_CAPTURE(sweep, Corners, makeZigzag)
    ->RangeMultiplier(10)
    ->Range(10, 1000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
BENCHMARK_CAPTURE(sweep, Waves, makeWaves)
    ->RangeMultiplier(10)
    ->Range(10, 1000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
