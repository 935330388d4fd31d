// Rooms between the walls of a floor plan take time nearly in proportion to the walls.
#include <benchmark/benchmark.h>

#include <cmath>

#include "pictor/curves/analytic/GLine.h"
#include "regions/maker/RegionMaker.h"

static void addWall(RegionMaker& maker, XYZ const& from, XYZ const& to, int element) {
  CurveLoop wall;
  wall.append(new GLine(from, to));
  int counter = 0;
  (void)maker.addBubble(wall, 0.1, HostOrLinkElementId(ElementId(-1), ElementId(element)), counter);
}

// A square of rooms, each with a wall on its left and one below, and the outer walls on the other sides.
static void findRooms(benchmark::State& state) {
  int const size = static_cast<int>(std::sqrt(state.range(0) / 2.0));
  for (auto _ : state) {
    RegionMaker maker(0, /*validateRegions=*/true);
    int element = 0;
    for (int i = 0; i <= size; ++i) {
      for (int k = 0; k < size; ++k) {
        addWall(maker, XYZ(4 * i, 4 * k, 0), XYZ(4 * i, 4 * k + 4, 0), ++element);
        addWall(maker, XYZ(4 * k, 4 * i, 0), XYZ(4 * k + 4, 4 * i, 0), ++element);
      }
    }
    if (maker.resolveRegions() || maker.numRegions() != 1 || maker.getLoopRegion(0)->numLoops() != size * size + 1)
      state.SkipWithError("rooms are missing");
  }
  state.SetComplexityN(state.range(0));
}

BENCHMARK(findRooms)->Arg(10)->Arg(100)->Arg(1000)->Arg(5000)->Unit(benchmark::kMillisecond)->Complexity();
