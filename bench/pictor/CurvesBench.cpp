// Evaluation and projection, called millions of times, must not allocate.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <new>

#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Compared before and after the timed loop in run(), which accepts no allocation at all.
static std::atomic<int64_t> s_allocations{0};

// Takes the place of the global operator new, so that allocations made inside the curve classes
// are seen as well.
void* operator new(size_t size) {
  s_allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* p = std::malloc(size)) return p;
  throw std::bad_alloc();
}
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, size_t) noexcept { std::free(p); }

namespace {

XYZ const CENTRE(3, -2, 1), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
double const RANGE[2] = {0.4, 5.1};

Owner<GCurve> makeHermiteSpline() {
  Arr<XYZ> pnts;
  for (int i = 0; i < 20; ++i) pnts.append(CENTRE + XYZ(i, i % 3, i % 5));
  return Owner<GCurve>(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
}

// A coil of radius 4 whose angle runs from 0 to 9.95, about 1.6 turns, while it rises by 3.3. Its
// turns lie above each other, so a point can have near candidates on distant parts of the curve.
Owner<GCurve> makeLongHermiteSpline() {
  Arr<XYZ> pnts;
  for (int i = 0; i < 200; ++i) {
    double const angle = i / 20.0;
    pnts.append(CENTRE + XYZ(4 * std::cos(angle), 4 * std::sin(angle), angle / 3));
  }
  return Owner<GCurve>(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
}

Owner<GCurve> makeNurbSpline() {
  Arr<WPoint> pnts;
  Arr<double> knots;
  // The weights alternate between 1 and 1.1, so the curve is truly rational and the division by
  // the weight can't drop out.
  for (int i = 0; i < 20; ++i) pnts.append({CENTRE.x + i, CENTRE.y + i % 3, CENTRE.z + i % 5, 1 + 0.1 * (i % 2)});
  // Degree 3 and 20 points need 20 + 3 + 1 = 24 knots: four times 0, then 1 to 16, then four times
  // 17. The repeated ends make the curve start and end at its outer control points.
  for (int i = 0; i < 24; ++i) knots.append(std::clamp(i - 3, 0, 17));
  return Owner<GCurve>(new GNurbSpline(3, /*rational=*/true, /*periodic=*/false, pnts, knots));
}

// A name and a plain function pointer, so the lambdas in the table below may not capture anything.
struct Kind {
  char const* name;
  Owner<GCurve> (*make)();
};

Kind const KINDS[] = {
    {"line", [] { return Owner<GCurve>(new GLine(CENTRE, XYZ(7, 1, 2))); }},
    {"arc", [] { return Owner<GCurve>(new GArc(CENTRE, 2.5, X, Y, RANGE)); }},
    {"ellipse", [] { return Owner<GCurve>(new GEllipse(CENTRE, 4, 1.5, X, Y, RANGE)); }},
    {"helix", [] { return Owner<GCurve>(GCylindricalHelix::create(CENTRE, X, Z, 2, 0.3, 0.4, 9)); }},
    {"hermiteSpline", makeHermiteSpline},
    {"longHermiteSpline", makeLongHermiteSpline},
    {"nurbSpline", makeNurbSpline},
};

// The shared loop of the three benchmarks below. The caller builds its curve first, so the counter
// covers the calls alone, and one allocation in any of them is reported as an error.
template <class Call>
void run(benchmark::State& state, Call const& call) {
  double share = 0;
  int64_t const before = s_allocations;
  for (auto _ : state) {
    // Walks along in small steps so that the calls don't repeat one input: 0.0137, 0.0274 and so
    // on up to about 1.0001, then 0 again, a cycle of 74 values.
    share = share < 1 ? share + 0.0137 : 0;
    call(share);
  }
  if (s_allocations != before) state.SkipWithError("allocates");
}

void evaluate(benchmark::State& state, Kind const& kind) {
  Owner<GCurve> const curve = kind.make();
  run(state, [&](double share) {
    double p[3], d1[3];
    // Asks for the point and the first derivative, written into arrays on the stack, so the
    // results need no heap.
    curve->evaluate(true, share, p, d1);
    benchmark::DoNotOptimize(p);
    benchmark::DoNotOptimize(d1);
  });
}

void project(benchmark::State& state, Kind const& kind) {
  Owner<GCurve> const curve = kind.make();
  run(state, [&](double share) {
    double t;
    // The point moves on a straight path from (0, 3, 1) to about (5, 2, 2), the same for each kind
    // of curve, and is in general not on the curve.
    benchmark::DoNotOptimize(curve->projectPoint(XYZ(5 * share, 3 - share, 1 + share), nullptr, &t));
    benchmark::DoNotOptimize(t);
  });
}

void invert(benchmark::State& state, Kind const& kind) {
  Owner<GCurve> const curve = kind.make();
  run(state, [&](double share) {
    double t;
    // Uses the same path of points as project(), so the times of the two can be compared.
    benchmark::DoNotOptimize(curve->invertPoint(XYZ(5 * share, 3 - share, 1 + share), &t));
    benchmark::DoNotOptimize(t);
  });
}

// Runs before main and registers three benchmarks for each kind, with names such as line/evaluate.
// It must stay below KINDS, which has to be initialized first.
int const registered = [] {
  for (Kind const& kind : KINDS) {
    std::string const name = kind.name;
    benchmark::RegisterBenchmark((name + "/evaluate").c_str(), evaluate, kind);
    benchmark::RegisterBenchmark((name + "/project").c_str(), project, kind);
    benchmark::RegisterBenchmark((name + "/invert").c_str(), invert, kind);
  }
  return 0;
}();

}
