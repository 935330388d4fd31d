// Floor plans take time nearly in proportion to their walls.
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "pictor/curves/analytic/GArc.h"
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

static void addOutline(RegionMaker& maker, std::vector<XYZ> const& corners, int element, GCurve* first = nullptr) {
  OwnerArr<CurveLoop> loops;
  loops.append(new CurveLoop(/*open=*/false));
  if (first) loops[0]->append(first);
  for (size_t i = first ? 1 : 0; i < corners.size(); ++i)
    loops[0]->append(new GLine(corners[i], corners[(i + 1) % corners.size()]));
  int counter = 0;
  (void)maker.addRegion(loops, HostOrLinkElementId(ElementId(-1), ElementId(element)), /*keepCurveTypes=*/false,
                        counter);
}

// Niches whose round and straight walls touch within the tolerance: of two pieces on top of each other one has to stay.
static void uniteNiches(benchmark::State& state) {
  for (auto _ : state) {
    RegionMaker maker(0, /*validateRegions=*/true);
    for (int i = 0; i < state.range(0); ++i) {
      XYZ const origin(10 * (i % 40), 10 * (i / 40), 0), centre = origin + XYZ(4.0000008, 4.0000002, 0);
      double const radius = 2.9999995, range[2] = {PI, 2 * PI};
      GArc* const arc = new GArc(centre, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
      arc->flip();
      addOutline(maker, {centre + XYZ(radius, 0, 0), centre - XYZ(radius, 0, 0)}, 1, arc);
      auto const addRectangle = [&](XYZ const& low, XYZ const& high, int element) {
        addOutline(maker, {origin + low, origin + XYZ(low.x, high.y, 0), origin + high, origin + XYZ(high.x, low.y, 0)},
                   element);
      };
      addRectangle(XYZ(4.000001, 2.0000002, 0), XYZ(6.9999993, 5.9999992, 0), 1);
      addRectangle(XYZ(5.9999995, 3.0000005, 0), XYZ(7.0000006, 3.9999994, 0), 2);
    }
    if (maker.resolveRegions() || maker.numRegions() != state.range(0)) state.SkipWithError("niches are missing");
  }
  state.SetComplexityN(state.range(0));
}

BENCHMARK(uniteNiches)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->Complexity();
