// Crossings of lines and arcs are found millions of times, and must not allocate beyond their results.
#include "curves/IntersectCurves.h"

#include <benchmark/benchmark.h>

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <new>

#include "pictor/curves/GArc.h"
#include "pictor/curves/GEllipse.h"
#include "pictor/curves/GHermiteSpline.h"
#include "pictor/curves/GLine.h"

// Counts each call of the replaced operator new below, so a difference between two readings tells
// whether the code in between went to the heap.
static std::atomic<int64_t> s_allocations{0};

// Replaces the global operator new for the whole program, so allocations inside the curve code are
// counted too. Relaxed order is enough because the counter guards no other data.
void* operator new(size_t size) {
  s_allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* p = std::malloc(size)) return p;
  throw std::bad_alloc();
}
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, size_t) noexcept { std::free(p); }

namespace {

using Curve = std::shared_ptr<GCurve const>;

Curve makeLine() { return Curve(new GLine(XYZ(-5, 1, 0), XYZ(30, 2, 0))); }
Curve makeCrossingLine() { return Curve(new GLine(XYZ(1, -5, 0), XYZ(2, 5, 0))); }
Curve makeEllipse() { return Curve(new GEllipse(XYZ(0, 0, 0), 4, 2, XYZ(1, 0, 0), XYZ(0, 1, 0))); }

// Runs one pair of curves; the curves are built once, before the timing, so their own allocations
// stay out of the count.
template <class MakeA, class MakeB>
void intersect(benchmark::State& state, MakeA const& makeA, MakeB const& makeB, bool mayAllocate) {
  Curve const a = makeA(), b = makeB();
  Arr<double> params[2];
  Arr<double[3]> points;
  auto const run = [&] {
    return intersectCurves(a.get(), b.get(), true, false, false, false, &params[0], &params[1], &points);
  };
  // This first call proves that the curves cross and lets the result arrays grow before the
  // counter is read.
  if (run() != CSR_POINTS) state.SkipWithError("no crossing");
  int64_t const before = s_allocations;
  for (auto _ : state) benchmark::DoNotOptimize(run());
  if (s_allocations != before && !mayAllocate) state.SkipWithError("allocates");
}

// The centre is a template argument because the capture macro needs a maker without parameters.
// Arcs at 0 and 2 with radius 3 meet at x = 1, y = ±2.83, well inside the range from -3 to 3.
template <int X>
Curve makeArc() {
  double const range[2] = {-3, 3};
  return Curve(new GArc(XYZ(X, 0, 0), 3, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
}
// Waves of phase 0 and 1 cross where sin(x) = sin(x + 1), first near x = 1.07.
template <int NUM_POINTS, int PHASE>
Curve makeSpline() {
  Arr<XYZ> pnts;
  for (int i = 0; i < NUM_POINTS; ++i) pnts.append(XYZ(i, 3 * std::sin(i + PHASE), 0));
  auto* const spline = new GHermiteSpline(pnts, nullptr, nullptr, false);
  spline->boundCurve(spline->getParams().front(), spline->getParams().back());
  return Curve(spline);
}

BENCHMARK_CAPTURE(intersect, lineLine, makeLine, makeCrossingLine, false);
BENCHMARK_CAPTURE(intersect, lineArc, makeLine, makeArc<0>, false);
BENCHMARK_CAPTURE(intersect, arcArc, makeArc<0>, makeArc<2>, false);
BENCHMARK_CAPTURE(intersect, arcEllipse, makeArc<0>, makeEllipse, false);
// The extra parentheses keep the comma between the template arguments from splitting the macro's
// arguments.
BENCHMARK_CAPTURE(intersect, lineSpline, makeLine, (makeSpline<10, 0>), true);
BENCHMARK_CAPTURE(intersect, splineSpline, (makeSpline<10, 0>), (makeSpline<10, 1>), true);
BENCHMARK_CAPTURE(intersect, longSplines, (makeSpline<1000, 0>), (makeSpline<1000, 1>), true);

}
