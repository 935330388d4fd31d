// Edges are evaluated in the inner loops of all intersections, and must not allocate there.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static std::atomic<int64_t> s_allocations{0};

[[gnu::noinline]] void* operator new(size_t size) {
  s_allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* p = std::malloc(size)) return p;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* p) noexcept { std::free(p); }
[[gnu::noinline]] void operator delete(void* p, size_t) noexcept { std::free(p); }

// A quarter of a circle between a plane and a cylinder. The argument is the number of derivatives.
static void evalxyz(benchmark::State& state) {
  Geometry geom{TessEpsCntrl()};
  auto* const plane = new Face(nullptr, new Plane, &geom, false);
  auto* const cylinder =
      new Face(nullptr, new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2.0), &geom, false);
  auto* const edge = new Edge(&geom, nullptr, plane, cylinder, /*flip=*/false, /*is3DArc=*/false);
  EdgePnt const start(UV(2, 0), UV(0, 0)), end(UV(0, 2), UV(HALF_PI, 0));
  if (edge->setEdgePntsByIntersectingFaces(TessEpsCntrl(), start, end, nullptr, false)) {
    return state.SkipWithError("no edge");
  }
  int64_t const before = s_allocations, numDerivs = state.range(0);
  double t = 0;
  for (auto _ : state) {
    t = t < 1 ? t + 0.0137 : 0;
    XYZ pnt, d1, d2;
    benchmark::DoNotOptimize(edge->evalxyz(t, pnt, numDerivs > 0 ? &d1.x : nullptr, numDerivs > 1 ? &d2.x : nullptr));
    benchmark::DoNotOptimize(pnt);
  }
  if (s_allocations != before) state.SkipWithError("allocates");
}
BENCHMARK(evalxyz)->DenseRange(0, 2);
