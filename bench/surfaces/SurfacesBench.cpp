// Evaluation and projection, called millions of times, must not allocate.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "../../tests/surfaces/SurfaceKinds.h"

static std::atomic<int64_t> s_allocations{0};

void* operator new(size_t size) {
  s_allocations.fetch_add(1, std::memory_order_relaxed);
  if (void* p = std::malloc(size)) return p;
  throw std::bad_alloc();
}
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, size_t) noexcept { std::free(p); }

namespace {

// Calls back with points spread over the regular part of the domain.
template <class Call>
void run(benchmark::State& state, SurfaceKind const& kind, Call const& call) {
  double s = 0, t = 0;
  // What threads and surfaces keep is made by the first calls.
  for (double const share : {0.3, 0.7}) call(UV(std::lerp(kind.lo[0], kind.hi[0], share), kind.lo[1]));
  int64_t const before = s_allocations;
  for (auto _ : state) {
    s = s < 1 ? s + 0.0137 : 0;
    t = t < 1 ? t + 0.0731 : 0;
    call(UV(std::lerp(kind.lo[0], kind.hi[0], s), std::lerp(kind.lo[1], kind.hi[1], t)));
  }
  if (s_allocations != before) state.SkipWithError("allocates");
}

void evaluate(benchmark::State& state, SurfaceKind const& kind) {
  Owner<Surface> const surface = kind.make();
  run(state, kind, [&](UV const& uv) {
    double P[3], D1[2][3], N[3];
    surface->evaluate(uv, P, D1, nullptr, N);
    benchmark::DoNotOptimize(P);
    benchmark::DoNotOptimize(D1);
    benchmark::DoNotOptimize(N);
  });
}

void project(benchmark::State& state, SurfaceKind const& kind) {
  Owner<Surface> const surface = kind.make();
  run(state, kind, [&](UV const& uv) {
    XYZ P, N;
    UV found;
    surface->evaluate(uv, P, nullptr, nullptr, N);
    benchmark::DoNotOptimize(surface->projectPntToSurf(P + N * 0.1, found));
    benchmark::DoNotOptimize(found);
  });
}

int const registered = [] {
  for (SurfaceKind const& kind : getSurfaceKinds(/*withImported=*/true)) {
    if (kind.name.ends_with("LeftHanded") || kind.name.ends_with("Reversed")) continue;
    benchmark::RegisterBenchmark((kind.name + "/evaluate").c_str(), evaluate, kind);
    // The search for the last resort on imported surfaces may allocate.
    if (!kind.isImported) benchmark::RegisterBenchmark((kind.name + "/project").c_str(), project, kind);
  }
  return 0;
}();

}
