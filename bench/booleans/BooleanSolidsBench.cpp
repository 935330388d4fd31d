// Booleans as buildings need them: openings cut one by one, and slabs joined.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "booleans/solid/BooleanSolids.h"
#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/Geometry.h"

namespace {

// A body together with the generator it was made with. The generator is declared first, so that it
// is built before geom, which is given its address, and destroyed after it. That address also
// means a Solid must not move: makeBox and makeCylinder return the constructor call itself, which
// is built in place.
struct Solid {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};

  Solid(CurveLoop& profile, double height) {
    geom.setCurGeomGenerator(&generator);
    double const up[3] = {0, 0, 1};
    if (geom.extrudeCurveLoop(&profile, up, height, /*bottomType=*/-1, /*topType=*/-1, /*capKey=*/1, /*edgeKey=*/1,
                              ElementId(), ElementId()))
      std::abort();
  }
  // Changes geom in place and leaves the other solid as it is. The callers pass their loop counter
  // as the index, so that each cut or join on one body gets a different one.
  void combine(Solid const& other, BooleanType type, int copyHistoryIndex) {
    BooleanOptionsCopy options;
    options.m_copyHistoryIndex = copyHistoryIndex;
    if (booleanSolidsCopySecondOperand(&geom, &other.geom, type, options, /*bGeom0Inverted=*/false,
                                       /*bGeom1Inverted=*/false))
      std::abort();
  }
};

Solid makeBox(XYZ const& low, XYZ const& high) {
  XYZ const corners[] = {low, {high.x, low.y, low.z}, {high.x, high.y, low.z}, {low.x, high.y, low.z}};
  CurveLoop profile(/*open=*/false);
  for (int i = 0; i < 4; ++i) profile.append(new GLine(corners[i], corners[(i + 1) % 4], 11 + i));
  return Solid(profile, high.z - low.z);
}

Solid makeCylinder(XYZ const& base, double radius, double height) {
  CurveLoop profile(/*open=*/false);
  // Two half circles, from 0 to PI and from PI to TWO_PI, make a closed loop of two edges.
  for (int half : {0, 1}) {
    double const angles[2] = {half * PI, (half + 1) * PI};
    profile.append(new GArc(base, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), angles, 11 + half));
  }
  return Solid(profile, height);
}

// Round holes through a plate, as many in each row as there are rows.
void drillPlate(benchmark::State& state) {
  int const numRows = static_cast<int>(state.range(0));
  for (auto _ : state) {
    // Built again in each pass, since the cuts change it.
    Solid plate = makeBox({0, 0, 0}, {double(numRows), double(numRows), 0.5});
    for (int i = 0; i < numRows * numRows; ++i) {
      // With 10 rows, hole 37 is centred at (7.5, 3.5). A radius of 0.3 leaves 0.4 between
      // neighbours. The cylinder reaches from z = -1 to 1, beyond both sides of the plate, so that
      // no cap lies flush with it.
      plate.combine(makeCylinder({i % numRows + 0.5, i / numRows + 0.5, -1}, 0.3, 2), BtDifference, i);
    }
  }
}
BENCHMARK(drillPlate)->Arg(10)->Arg(20)->Unit(benchmark::kMillisecond);

// Their tops and bottoms are flush.
void joinSlabs(benchmark::State& state) {
  for (auto _ : state) {
    Solid slabs = makeBox({0, 0, 0}, {2, 3, 1});
    // Each slab overlaps the one before by 0.5 in x, and odd ones are shifted by 0.5 in y: slab 1
    // covers x from 1.5 to 3.5, slab 2 from 3 to 5.
    for (int i = 1; i < 10; ++i)
      slabs.combine(makeBox({i * 1.5, i % 2 * 0.5, 0}, {i * 1.5 + 2, 3 + i % 2 * 0.5, 1}), BtUnion, i);
  }
}
BENCHMARK(joinSlabs)->Unit(benchmark::kMillisecond);

void cutWindows(benchmark::State& state) {
  for (auto _ : state) {
    Solid wall = makeBox({0, 0, 0}, {100, 1, 20});
    for (int i = 0; i < 50; ++i) {
      // Two rows of 25 windows: window 30 starts at x = 21, z = 13. In y each cutter goes from -1
      // to 2, right through the wall.
      double const x = i % 25 * 4 + 1, z = i / 25 * 10 + 3;
      wall.combine(makeBox({x, -1, z}, {x + 2, 2, z + 4}), BtDifference, i);
    }
  }
}
BENCHMARK(cutWindows)->Unit(benchmark::kMillisecond);

}
