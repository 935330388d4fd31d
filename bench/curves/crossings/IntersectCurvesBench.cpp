// Crossings of lines and arcs are found millions of times, and must not allocate beyond their results.
#include "curves/crossings/IntersectCurves.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <new>

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Read before and after the timed loop in intersect(); equal readings mean that no call of
// operator new happened in between.
static std::atomic<int64_t> s_allocations{0};

// Without inlining, callers keep plain calls to operator new and delete, and the malloc and free
// inside stay hidden from them. Both forms of delete must match this new, since its memory comes
// from malloc.
__attribute__((noinline)) void* operator new(size_t size) {
  s_allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* p = std::malloc(size)) return p;
  throw std::bad_alloc();
}
__attribute__((noinline)) void operator delete(void* p) noexcept { std::free(p); }
__attribute__((noinline)) void operator delete(void* p, size_t) noexcept { std::free(p); }

namespace {

using Curve = std::shared_ptr<GCurve const>;

Curve makeLine() { return Curve(new GLine(XYZ(-5, 1, 0), XYZ(30, 2, 0))); }
Curve makeCrossingLine() { return Curve(new GLine(XYZ(1, -5, 0), XYZ(2, 5, 0))); }
Curve makeEllipse() { return Curve(new GEllipse(XYZ(0, 0, 0), 4, 2, XYZ(1, 0, 0), XYZ(0, 1, 0))); }

// The range of 6 radians leaves a gap of about 0.28 opposite the x axis, so this is an open arc
// and not a circle.
Curve makeArc(double x) {
  double const range[2] = {-3, 3};
  return Curve(new GArc(XYZ(x, 0, 0), 3, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
}
// Nodes lie on a sine of amplitude 3 around the given height, one unit apart in x. The spline is
// then bounded to its full parameter range.
Curve makeWave(int numPoints, double phase, double height = 0) {
  Arr<XYZ> pnts;
  for (int i = 0; i < numPoints; ++i) pnts.append(XYZ(i, height + 3 * std::sin(i + phase), 0));
  auto* const spline = new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false);
  spline->boundCurve(spline->getParams().front(), spline->getParams().back());
  return Curve(spline);
}
// Control points follow the same sine with weight 1. With degree 1 the curve is a polyline whose
// corners are the control points.
Curve makeNurbsWave(int numPoints, int degree = 3) {
  Arr<WPoint> pnts;
  Arr<double> knots;
  for (int i = 0; i < numPoints; ++i) pnts.append({double(i), 3 * std::sin(i), 0, 1});
  int const numSpans = numPoints - degree;
  // Clamping repeats each end knot degree + 1 times, so the curve starts and ends at its outer
  // control points. Ten points of degree 3 give 7 spans and 14 knots: 0 0 0 0 1 2 3 4 5 6 7 7 7 7.
  for (int i = 0; i <= numPoints + degree; ++i) knots.append(std::clamp(i - degree, 0, numSpans));
  auto* const spline = new GNurbSpline(degree, /*rational=*/false, /*periodic=*/false, pnts, knots);
  spline->boundCurve(0, numSpans);
  return Curve(spline);
}

// The makers are plain function pointers, so a lambda in the table may not capture anything; its
// numbers have to be written into its body.
struct Pair {
  char const* name;
  Curve (*makeFirst)();
  Curve (*makeSecond)();
  // When false, a single allocation during the timed loop turns the benchmark into an error.
  bool mayAllocate;
};

// The splines of splinesApart have nodes with y from -3 to 3 and from 6 to 12, so that pair
// measures how fast a miss is found.
Pair const PAIRS[] = {
    {"lineLine", makeLine, makeCrossingLine, false},
    {"lineArc", makeLine, [] { return makeArc(0); }, false},
    {"arcArc", [] { return makeArc(0); }, [] { return makeArc(2); }, false},
    {"arcEllipse", [] { return makeArc(0); }, makeEllipse, false},
    {"lineSpline", makeLine, [] { return makeWave(10, 0); }, true},
    {"lineNurbs", makeLine, [] { return makeNurbsWave(10); }, true},
    {"arcSpline", [] { return makeArc(3); }, [] { return makeWave(10, 0); }, true},
    {"ellipseSpline", makeEllipse, [] { return makeWave(10, 0); }, true},
    {"splineSpline", [] { return makeWave(10, 0); }, [] { return makeWave(10, 1); }, true},
    {"splinesApart", [] { return makeWave(10, 0); }, [] { return makeWave(10, 1, 9); }, true},
    {"longSplines", [] { return makeWave(1000, 0); }, [] { return makeWave(1000, 1); }, true},
    {"splinePolyline", [] { return makeWave(1000, 1); }, [] { return makeNurbsWave(1000, 1); }, true},
};

void intersect(benchmark::State& state, Pair const& pair) {
  Curve const a = pair.makeFirst(), b = pair.makeSecond();
  Arr<double> params[2];
  Arr<double[3]> points;
  auto const run = [&] {
    return intersectCurves(a.get(), b.get(), /*withinBounds1=*/true, b->isBound(), /*normalized1=*/false,
                           /*normalized2=*/false, &params[0], &params[1], &points);
  };
  // Lets the result arrays grow before the counter is read. The result is not checked, because a
  // pair in the table may have no crossing.
  run();
  int64_t const before = s_allocations;
  for (auto _ : state) benchmark::DoNotOptimize(run());
  if (s_allocations != before && !pair.mayAllocate) state.SkipWithError("allocates");
}

// The initializer runs before main and registers one benchmark for each row. It has to stay below
// PAIRS, since objects of one source file are initialized in the order of their definitions.
int const registered = [] {
  for (Pair const& pair : PAIRS) benchmark::RegisterBenchmark(pair.name, intersect, pair);
  return 0;
}();

}
