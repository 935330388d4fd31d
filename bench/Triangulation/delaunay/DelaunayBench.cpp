/*
 * Times DelaunayTriangulation on random points without edges and on closed rings whose contour is
 * given as edges. The set-up functions build the points and an edge iterator once and pass both to
 * triangulate, which runs the timed loop and reports the time per point. Rings can also be run
 * with a smallest angle, which adds refinement to the measured work.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "Triangulation/delaunay/DelaunayTriangulation.h"
#include "basalt/geometry/UV.h"

namespace {

// A smallest angle of 0 asks for no refinement.
void triangulate(benchmark::State& state, Arr<double[2]> const& given, Owner<DelaunayEdgeIter> const& edges,
                 double minAngle) {
  Arr<double[2]> points;
  Arr<int[3]> triangles;
  for (auto _ : state) {
    // Each pass starts from the given points again, so that nothing an earlier pass left in the
    // array carries over. The copy counts towards the measured time.
    points = given;
    DelaunayTriangulation triangulation(points, edges, {}, edges->numEdges() > 0, false, nullptr);
    if (minAngle > 0) triangulation.setMinimumAngle(minAngle);
    // A nonzero result means failure. SkipWithError only marks the run as failed, so the break is
    // what ends the loop.
    if (triangulation.makeTriangulation(triangles, false, nullptr, nullptr, nullptr, nullptr, nullptr)) {
      state.SkipWithError("no triangles");
      break;
    }
  }
  // Divides by the size that points has after the last pass, not by the size of given.
  state.counters["per point"] =
      benchmark::Counter(points.size(), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void triangulateRandomPoints(benchmark::State& state) {
  std::mt19937 random(1);
  std::uniform_real_distribution<> coordinate(0, 100);
  Arr<double[2]> points;
  for (int i = 0; i < state.range(0); ++i) {
    double const u = coordinate(random);
    points.append(UV(u, coordinate(random)));
  }
  triangulate(state, points, Owner<DelaunayEdgeIter>(new ContourEdgeIter({})), 0);
}
BENCHMARK(triangulateRandomPoints)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);

// A ring, as it is and refined.
void triangulateRing(benchmark::State& state, double depth) {
  int const count = static_cast<int>(state.range(0));
  std::mt19937 random(1);
  // A depth of 0.1 gives radii from 0.9 to 1. A depth of 0 makes both bounds 1, so that each
  // radius is 1.
  std::uniform_real_distribution<> radius(1 - depth, 1);
  Arr<double[2]> points;
  for (int i = 0; i < count; ++i) {
    // The angles rise in even steps, 12 degrees for 30 corners, so the ring cannot cross itself
    // whatever radii are drawn.
    double const angle = TWO_PI * i / count, r = radius(random);
    points.append(UV(r * std::cos(angle), r * std::sin(angle)));
  }
  Arr<int> loopSizes(1);
  loopSizes[0] = count;
  triangulate(state, points, Owner<DelaunayEdgeIter>(new ContourEdgeIter(loopSizes)),
              static_cast<double>(state.range(1)));
}
void triangulateJaggedRing(benchmark::State& state) { triangulateRing(state, 0.1); }
BENCHMARK(triangulateJaggedRing)->ArgNames({"corners", "angle"})->ArgsProduct({{30, 1000, 30000}, {0, 20}});

// All corners lie on a circle, but for rounding.
void triangulateRegularRing(benchmark::State& state) { triangulateRing(state, 0); }
BENCHMARK(triangulateRegularRing)->ArgNames({"corners", "angle"})->ArgsProduct({{40, 1000}, {0}});

}
