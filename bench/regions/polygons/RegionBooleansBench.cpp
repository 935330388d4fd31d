/*
 * Times the intersection of two polygon regions as the number of corners grows, on shapes that
 * load it in different ways: jagged rings, crossed combs, walls full of windows, and a tiny window
 * on a big ring. The builders make closed rings, whose last point repeats the first. Each
 * benchmark hands a pair of regions to one shared timing loop, which also reports time per corner,
 * so growth faster than linear shows as a rising figure.
 */
#include "regions/polygons/RegionBooleans.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "basalt/geometry/UV.h"

namespace {

using Region = Arr<Arr<double[2]>>;

// A jagged ring. Two of them with as many corners cross about once in each tooth.
Region makeStar(int corners, unsigned seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<> radius(0.9, 1);
  Region region;
  Arr<double[2]>& polygon = region.extend();
  for (int i = 0; i < corners; ++i) {
    // The angles depend on the corner count alone, so two stars of equal size have their corners
    // on the same rays and differ just in the radii, which the seed fixes.
    double const angle = TWO_PI * i / corners, r = radius(random);
    polygon.append(UV(r * std::cos(angle), r * std::sin(angle)));
  }
  polygon.append(UV(polygon.front()));
  return region;
}

// Long teeth side by side, across or upright.
Region makeComb(int corners, bool isUpright) {
  Region region;
  Arr<double[2]>& polygon = region.extend();
  auto const add = [&](double along, double across) {
    polygon.append(isUpright ? UV(across, along) : UV(along, across));
  };
  // A tooth takes four corners, and all teeth with their gaps fill a height of 1: 40 corners give
  // 10 teeth at steps of 0.1, half tooth and half gap.
  double const width = 4.0 / corners;
  add(-0.1, 0);
  for (int i = 0; i < corners / 4; ++i) {
    add(1, i * width);
    add(1, (i + 0.5) * width);
    add(0, (i + 0.5) * width);
    add(0, (i + 1) * width);
  }
  add(-0.1, 1);
  polygon.append(UV(polygon.front()));
  return region;
}

// A wall with windows in a row.
Region makeWall(int corners) {
  Region region;
  auto const addRectangle = [&](double left, double bottom, double right, double top) {
    Arr<double[2]>& polygon = region.extend();
    for (UV const& pnt : {UV(left, bottom), UV(right, bottom), UV(right, top), UV(left, top), UV(left, bottom)})
      polygon.append(pnt);
  };
  int const windows = corners / 4;
  addRectangle(0, 0, windows, 3);
  for (int i = 0; i < windows; ++i) addRectangle(i + 0.2, 1, i + 0.8, 2);
  return region;
}

void intersect(benchmark::State& state, Region const& a, Region const& b) {
  Arr<Region> regions;
  for (auto _ : state) (void)RegionBooleans::getRegionIntersection(a, b, regions);
  // Inverted, the rate becomes seconds per corner. Only the corners set by the argument count, not
  // those of a fixed second region.
  state.counters["per corner"] = benchmark::Counter(
      double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void intersectStars(benchmark::State& state) {
  int const corners = static_cast<int>(state.range(0));
  intersect(state, makeStar(corners, 1), makeStar(corners, 2));
}
// Few long sides cross many.
void intersectCombs(benchmark::State& state) {
  intersect(state, makeComb(static_cast<int>(state.range(0)), false), makeComb(40, true));
}
void intersectWalls(benchmark::State& state) {
  Region const wall = makeWall(static_cast<int>(state.range(0)));
  Region shifted = wall;
  // Half a step moves a window from 0.2 to 0.8 onto 0.7 to 1.3, where it overlaps its old place
  // and the next window by 0.1 each. Heights stay the same, so level sides lie on each other.
  for (Arr<double[2]>& polygon : shifted)
    for (double(&pnt)[2] : polygon) pnt[0] += 0.5;
  intersect(state, wall, shifted);
}

// Nearly all of the polygon lies outside.
void cutByWindow(benchmark::State& state) {
  Region window;
  Arr<double[2]>& polygon = window.extend();
  // The ring passes through here at angle 0. The window is 0.02 high, which holds about one in 300
  // of the ring's corners.
  for (UV const& pnt : {UV(0.9, -0.01), UV(1.01, -0.01), UV(1.01, 0.01), UV(0.9, 0.01), UV(0.9, -0.01)})
    polygon.append(pnt);
  intersect(state, makeStar(static_cast<int>(state.range(0)), 1), window);
}

BENCHMARK(intersectStars)->RangeMultiplier(10)->Range(10, 100000);
BENCHMARK(intersectCombs)->RangeMultiplier(10)->Range(1000, 100000);
BENCHMARK(intersectWalls)->RangeMultiplier(10)->Range(1000, 100000);
BENCHMARK(cutByWindow)->RangeMultiplier(10)->Range(1000, 100000);

}
