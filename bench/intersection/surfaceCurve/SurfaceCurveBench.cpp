// Lines and splines that cross surfaces of revolution, and arcs that cross cylinders.
#include <benchmark/benchmark.h>

#include "basalt/Vectors.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// The spline is returned without bounds set here; a caller that intersects within bounds has to
// call boundCurve first.
GHermiteSpline makeSpline(std::initializer_list<XYZ> pnts) {
  Arr<XYZ> all;
  for (XYZ const& pnt : pnts) all.append(pnt);
  return GHermiteSpline(all, nullptr, nullptr, /*periodic=*/false);
}

// The values double as benchmark arguments. DenseRange(CONE, VASE) covers them all, so a new
// profile belongs between these two, and makeSurface needs a branch for it, or it becomes a vase.
enum Profile { CONE, TORUS, VASE };

// Turns a profile in the plane y = 0 around the z axis, so x is the radius and z the height.
SurfRev makeSurface(int profile) {
  // The radius grows from 1 at height 0 to 3 at height 4. The cast names the temporary line as an
  // lvalue, so that its address can be taken; the line lives until the return expression is done.
  if (profile == CONE) return SurfRev(X, Y, Z, ORIGIN, &static_cast<GCurve const&>(GLine(XYZ(1, 0, 0), XYZ(3, 0, 4))));
  if (profile == TORUS) {
    double const range[2] = {0, TWO_PI};
    // A tube of radius 2 around a circle of radius 5, so it spans radii from 3 to 7 at height 1.
    GArc const arc(XYZ(5, 0, 1), 2, X, Z, range);
    return SurfRev(X, Y, Z, ORIGIN, &arc);
  }
  GHermiteSpline const vase = makeSpline({XYZ(2, 0, -1), XYZ(3, 0, 0.5), XYZ(1.5, 0, 2), XYZ(2, 0, 4)});
  return SurfRev(X, Y, Z, ORIGIN, &vase);
}

void line(benchmark::State& state) {
  SurfRev const surface = makeSurface(static_cast<int>(state.range(0)));
  // Passes close to the axis and starts and ends outside each surface. It enters and leaves the
  // tube of the torus on both sides, which makes four points.
  GLine const line(XYZ(-8, 0.3, 0.5), XYZ(9, -0.4, 2.5));
  Arr<double> params;
  for (auto _ : state)
    benchmark::DoNotOptimize(
        intersectSurfWithCurve(&surface, &line, /*bounded=*/true, /*normalized=*/false, nullptr, &params, nullptr));
  state.SetLabel(std::to_string(params.size()) + " points");
}
BENCHMARK(line)->ArgName("profile")->DenseRange(CONE, VASE);

void arcThroughCylinder(benchmark::State& state) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  double const range[2] = {0, 5};
  // The circle's centre is 1.51 from the axis, inside the cylinder. At angle 0 the arc is outside,
  // at x = 2.58, and at angle pi inside, at x = 0.42, so it has to cross in between.
  GArc const arc(XYZ(1.5, 0.2, 1), 1.8, XYZ(0.6, 0, 0.8), Y, range);
  Arr<double> params;
  for (auto _ : state)
    benchmark::DoNotOptimize(
        intersectSurfWithCurve(&cylinder, &arc, /*bounded=*/true, /*normalized=*/false, nullptr, &params, nullptr));
  // The label shows the count from the last call, so a change in the number of points found is
  // seen beside the time.
  state.SetLabel(std::to_string(params.size()) + " points");
}
BENCHMARK(arcThroughCylinder);

void spline(benchmark::State& state) {
  SurfRev const surface = makeSurface(static_cast<int>(state.range(0)));
  GHermiteSpline curve = makeSpline({XYZ(-8, 0, 0), XYZ(-4, 2, 1), XYZ(0, 1, 2), XYZ(4, -2, 1), XYZ(9, 0, 3)});
  // Sets the bounds that the bounded intersection below relies on.
  curve.boundCurve(0, curve.getEndParam(1));
  Arr<double> params;
  for (auto _ : state)
    benchmark::DoNotOptimize(
        intersectSurfWithCurve(&surface, &curve, /*bounded=*/true, /*normalized=*/false, nullptr, &params, nullptr));
  state.SetLabel(std::to_string(params.size()) + " points");
}
BENCHMARK(spline)->ArgName("profile")->DenseRange(CONE, VASE);

}
