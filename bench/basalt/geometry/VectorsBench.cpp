/*
 * Times single geometry functions on seeded, repeatable input. Most benchmarks pass a lambda to
 * runOverPoints, which slides a window over one array of random points and reports the number of
 * calls as items. Those that work on a whole polygon or point set run their own loop and count its
 * corners or points instead.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <random>

#include "basalt/Planar.h"
#include "basalt/geometry/Directions.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "basalt/geometry/Outline.h"
#include "basalt/geometry/Periods.h"
#include "basalt/geometry/Trf.h"

namespace {

constexpr int COUNT = 1024;

std::vector<XYZ> makePoints(int count) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> coordinate(-100, 100);
  std::vector<XYZ> points;
  for (int i = 0; i < count; ++i) points.emplace_back(coordinate(random), coordinate(random), coordinate(random));
  return points;
}

// Calls f(i) for all but the last of COUNT points, so that it may look at the next one.
template <class F>
void runOverPoints(benchmark::State& state, F const& f) {
  std::vector<XYZ> const points = makePoints(COUNT);
  for (auto _ : state) {
    // The function gets a pointer and may read p[0] to p[3]. The last i is 1020, so p[3] is then
    // point 1023, the last one. That makes 1021 calls a pass, the COUNT - 3 used for the items
    // below.
    for (int i = 0; i + 3 < COUNT; ++i) f(points.data() + i);
  }
  state.SetItemsProcessed(state.iterations() * (COUNT - 3));
}

void crossUnit(benchmark::State& state) {
  runOverPoints(state, [](XYZ const* p) {
    XYZ out;
    benchmark::DoNotOptimize(vecCrossUnit(p[0], p[1], out));
    benchmark::DoNotOptimize(out);
  });
}
BENCHMARK(crossUnit);

void parallel(benchmark::State& state) {
  runOverPoints(state, [](XYZ const* p) { benchmark::DoNotOptimize(vecsAreParallel(p[0], p[1])); });
}
BENCHMARK(parallel);

void transformIntoBox(benchmark::State& state) {
  Trf trf;
  if (trf.setToRotation(1, XYZ(1, 2, 3))) std::abort();
  Outline box;
  runOverPoints(state, [&](XYZ const* p) {
    XYZ image;
    trf.transformPoint(*p, image);
    // The box is not reset between passes. After the first pass it already holds all the images,
    // so later calls find nothing to enlarge.
    box.addPoint(image);
  });
  benchmark::DoNotOptimize(box);
}
BENCHMARK(transformIntoBox);

void lineAgainstBox(benchmark::State& state) {
  XYZ const lo(-10, -10, -10), hi(10, 10, 10);
  runOverPoints(state, [&](XYZ const* p) {
    double t;
    benchmark::DoNotOptimize(lineIntersectBox(p[0], p[1], 0, lo, hi, &t));
  });
}
BENCHMARK(lineAgainstBox);

void intoPeriod(benchmark::State& state) {
  // The values reach from -100 to 100, up to about 16 periods away from zero, so most need a real
  // shift.
  runOverPoints(state, [](XYZ const* p) { benchmark::DoNotOptimize(putInRange(p->x, PI, TWO_PI)); });
}
BENCHMARK(intoPeriod);

void segments(benchmark::State& state) {
  runOverPoints(state, [](XYZ const* p) {
    double ta, tb;
    benchmark::DoNotOptimize(boundLinesIntersect2d(p[0], p[1], p[2], p[3], 1e-9, nullptr, &ta, &tb));
  });
}
BENCHMARK(segments);

// Long teeth, slanted so that all their boxes overlap.
Arr<UV> makeComb(int teeth) {
  Arr<UV> corners;
  for (int i = 0; i < teeth; ++i) {
    // Each tooth goes up, across and down, and the step to the next tooth runs along v = 1. The
    // map below turns and scales the comb, which makes the boxes of the long edges overlap without
    // letting the edges cross.
    for (UV const& p : {UV(i, 1), UV(i, teeth), UV(i + 0.5, teeth), UV(i + 0.5, 1)}) {
      corners.append(UV(p.u + 0.7 * p.v, p.v - 0.7 * p.u));
    }
  }
  // The images of (teeth, 0) and (0, 0), which close the back of the comb. With 25 teeth there are
  // 4 * 25 + 2 = 102 corners.
  corners.append(UV(teeth, -0.7 * teeth));
  corners.append(UV(0, 0));
  return corners;
}

void pointInPolygon(benchmark::State& state) {
  Arr<UV> const comb = makeComb(25);
  runOverPoints(state, [&](XYZ const* p) { benchmark::DoNotOptimize(pntInsidePolygon(*p, comb)); });
}
BENCHMARK(pointInPolygon);

void selfIntersections(benchmark::State& state) {
  Arr<UV> const comb = makeComb(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    if (polygonSelfIntersects(comb)) state.SkipWithError("the comb is simple");
  }
  state.SetItemsProcessed(state.iterations() * comb.size());
}
BENCHMARK(selfIntersections)->Arg(100)->Arg(10000);

void duplicates(benchmark::State& state) {
  Arr<XYZ> points;
  // Each point is put in twice, so that there are pairs to find: an argument of 1000 gives 500
  // random points and their twins.
  for (XYZ const& p : makePoints(static_cast<int>(state.range(0)) / 2)) {
    points.append(p);
    points.append(p);
  }
  Arr<Arr<int>> groups;
  for (auto _ : state)
    if (findDuplicate3DPoints(points, &groups, 5e-5)) state.SkipWithError("no groups");
  state.SetItemsProcessed(state.iterations() * points.size());
}
BENCHMARK(duplicates)->Arg(1000)->Arg(100000);

}
