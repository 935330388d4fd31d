// Intersections of two surfaces between two points: in closed form, and followed step by step.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "basalt/Vectors.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Both points must lie on both surfaces. They are first turned into surface parameters, then the
// trace is started along the first direction found at the start point.
void trace(benchmark::State& state, Surface const& s1, Surface const& s2, XYZ const& start, XYZ const& end,
           bool withCurve) {
  EdgePnt ends[2];
  for (int i = 0; i < 2; ++i) {
    XYZ const& pnt = i == 0 ? start : end;
    // Index 0 holds the parameters on s1 and index 1 those on s2; the calls below rely on this
    // order.
    if (s1.projectPntToSurf(pnt, ends[i][0]) || s2.projectPntToSurf(pnt, ends[i][1])) std::abort();
  }
  Arr<EdgePntVec> dirs;
  if (findSurfIntDirs(&s1, ends[0][0], &s2, ends[0][1], &dirs)) std::abort();
  Arr<EdgePnt> pnts;
  Owner<GCurve> curve;
  for (auto _ : state)
    if (intersectSurfacesBetweenPoints(&s1, &s2, ends[0], dirs[0].m_dir.m_uv, ends[1], TessEpsCntrl(), &pnts, nullptr,
                                       withCurve ? &curve : nullptr))
      state.SkipWithError("no trace");
  state.counters["points"] = pnts.size();
}

void planeAndCylinder(benchmark::State& state) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  // Both end points satisfy 0.6x + 0.8z = 0, as 1.2 - 1.2 = 0 for the first, and both are 2 away
  // from the z axis.
  Plane const plane(XYZ(0.6, 0, 0.8), ORIGIN);
  trace(state, cylinder, plane, XYZ(2, 0, -1.5), XYZ(0, 2, 0), state.range(0));
}
BENCHMARK(planeAndCylinder)->ArgName("withCurve")->Arg(0)->Arg(1);

// A pipe through a round column.
void cylinders(benchmark::State& state) {
  CylSurf const column(X, Y, Z, ORIGIN, 2), pipe(Y, Z, X, ORIGIN, 1);
  // The pipe pierces the column in a closed curve around (2, 0, 0), and these are its top and
  // bottom. Either half joins them, so the start direction decides which one is followed.
  trace(state, column, pipe, XYZ(2, 0, 1), XYZ(2, 0, -1), state.range(0));
}
BENCHMARK(cylinders)->ArgName("withCurve")->Arg(0)->Arg(1);

}
