// Comparisons of curves run for every pair of neighbours in a loop; closest points are searched among whole curves.
#include "curves/distance/ClosestPoints.h"

#include <benchmark/benchmark.h>

#include "curves/compare/CurveComparison.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"

namespace {

// The nodes zigzag in y and z: node 5 with z = 5 is (5, 2, 6). Waves made with z = 0 and z = 5
// therefore have their nodes at heights 0 to 1 and 5 to 6, one above the other.
GHermiteSpline makeWave(int numNodes, double z) {
  Arr<XYZ> pnts;
  for (int i = 0; i < numNodes; ++i) pnts.append(XYZ(i, i % 3, z + i % 2));
  GHermiteSpline spline(pnts, nullptr, nullptr, /*periodic=*/false);
  spline.boundCurve(spline.getParams().front(), spline.getParams().back());
  return spline;
}

GLine const s_line(XYZ(0, 0, 4), XYZ(9, 2, 5));
// The second axis has length 1, as 0.36 + 0.64 = 1, and is perpendicular to the first; the
// circle's plane is tilted against all three coordinate planes except along x.
GArc const s_arc(XYZ(4, 3, 7), 2, XYZ(1, 0, 0), XYZ(0, 0.6, 0.8));

void findClosestPoints(benchmark::State& state, GCurve const& curve1, GCurve const& curve2) {
  Arr<double> params1, params2;
  for (auto _ : state)
    benchmark::DoNotOptimize(closestPointsOnCurves(&curve1, &curve2, curve1.isBound(), curve2.isBound(),
                                                   /*normalized1=*/false, /*normalized2=*/false, &params1, &params2));
}
BENCHMARK_CAPTURE(findClosestPoints, lineArc, s_line, s_arc);
// The macro puts these arguments into the call itself, so the spline is built before the timed
// loop and lives until the benchmark function returns.
BENCHMARK_CAPTURE(findClosestPoints, lineSpline, s_line, makeWave(10, 0));
BENCHMARK_CAPTURE(findClosestPoints, splineSpline, makeWave(10, 0), makeWave(12, 5));
BENCHMARK_CAPTURE(findClosestPoints, longSplines, makeWave(300, 0), makeWave(310, 5));

void compareCurves(benchmark::State& state, GCurve const& curve) {
  // An equal curve in a separate object: the comparison can't stop at a first difference, nor
  // settle the matter by comparing addresses.
  Owner<GCurve> const other = curve.copy();
  for (auto _ : state) benchmark::DoNotOptimize(curvesAreCoincident(&curve, other.get()));
}
BENCHMARK_CAPTURE(compareCurves, lines, s_line);
BENCHMARK_CAPTURE(compareCurves, arcs, s_arc);
BENCHMARK_CAPTURE(compareCurves, splines, makeWave(10, 0));

}
