// What marchers and projections ask at every point, and whole projections.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "basalt/Vectors.h"
#include "curves/projection/CurveProjection.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// The nodes lie in the plane x = 2.5, half a unit outside the cylinder of radius 2 used below,
// with y from 0 to 1.9 and z cycling through 0, 0.1 and 0.2.
GHermiteSpline makeSpline() {
  Arr<XYZ> pnts;
  for (int i = 0; i < 20; ++i) pnts.append(XYZ(2.5, 0.1 * i, 0.1 * (i % 3)));
  GHermiteSpline spline(pnts, nullptr, nullptr, /*periodic=*/false);
  spline.boundCurve(0, spline.getEndParam(1));
  return spline;
}

void directions(benchmark::State& state) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  // With the normal X the plane x = 2 touches the cylinder along a line, and the two normals are
  // parallel, so their cross product gives no direction. The tilted normal gives a plain crossing
  // at the same point.
  Plane const plane(state.range(0) ? X : XYZ(0.6, 0, 0.8), XYZ(2, 0, 0));
  // Both pairs of parameters have to name the same point, (2, 0, 0): these on the cylinder, and
  // onPlane through the projection below.
  double const onCylinder[2] = {0, 0};
  double onPlane[2];
  // A failed projection would leave onPlane without usable values, so the program stops.
  if (plane.projectPntToSurf(XYZ(2, 0, 0), onPlane)) std::abort();
  Arr<EdgePntVec> pntVecs;
  Arr<double[3]> dirs;
  for (auto _ : state)
    benchmark::DoNotOptimize(findSurfIntDirs(&cylinder, onCylinder, &plane, onPlane, &pntVecs, &dirs));
}
BENCHMARK(directions)->ArgName("touching")->Arg(0)->Arg(1);

// Measures the direction at the start of the spline, with a given projection direction X or, for
// 0, with none.
void projectedDirection(benchmark::State& state) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  GHermiteSpline const spline = makeSpline();
  double const* const dir = state.range(0) ? static_cast<double const*>(X) : nullptr;
  TessEpsCntrl const tols;
  XYZ pnt, tangent;
  spline.evaluate(false, 0, pnt);
  // The spline starts at y = 0, in the direction of the cylinder's first axis, so its angle is 0
  // and its height is z. Another first node or curve parameter would need other values here.
  double uv[2] = {0, pnt.z};
  for (auto _ : state)
    benchmark::DoNotOptimize(findDirOfProjectedCurve(&cylinder, uv, &spline, 0, dir, &tols, false, nullptr, tangent));
}
BENCHMARK(projectedDirection)->ArgName("alongDir")->Arg(0)->Arg(1);

void splineOntoPlane(benchmark::State& state) {
  GHermiteSpline const spline = makeSpline();
  Plane const plane(Z, ORIGIN);
  Arr<double[2]> uvs;
  Owner<GCurve> image;
  for (auto _ : state)
    benchmark::DoNotOptimize(plane.projectCurve(&spline, nullptr, nullptr, TessEpsCntrl(), &uvs, nullptr, nullptr,
                                                state.range(0) ? &image : nullptr));
}
BENCHMARK(splineOntoPlane)->ArgName("withCurve")->Arg(0)->Arg(1);

void splineOntoLine(benchmark::State& state) {
  GHermiteSpline const spline = makeSpline();
  // The line runs along z from the origin, so the extent to be found is that of the spline's
  // heights.
  GLine const line(false, ORIGIN, Z);
  double tMin, tMax;
  for (auto _ : state) benchmark::DoNotOptimize(projectCurveOnLine(&spline, &line, &tMin, &tMax));
}
BENCHMARK(splineOntoLine);

}
