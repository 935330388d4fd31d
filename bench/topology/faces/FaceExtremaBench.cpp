// Boxes and checks of bodies ask each face how far it reaches. The long sides of mouldings have edges of many points.
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>

#include "faceops/construction/EnvelopeFace.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "topology/geometry/Geometry.h"

// The hollow of a cornice that winds along a wall.
static void findExtremaOfMoulding(benchmark::State& state) {
  constexpr int NUM_ACROSS = 4;
  int const numAlong = static_cast<int>(state.range(0));
  Arr<XYZ> pnts;
  for (int k = 0; k < NUM_ACROSS; ++k)
    for (int i = 0; i < numAlong; ++i) {
      double const angle = HALF_PI * k / (NUM_ACROSS - 1), depth = 2 * std::sin(0.5 * i) + std::cos(angle);
      pnts.append(XYZ(4 * i, depth, std::sin(angle)));
    }
  Owner<HermiteSurf> moulding = HermiteSurf::create(numAlong, NUM_ACROSS, pnts);
  double corners[2][2];
  if (moulding->getWorkingCorners(corners)) std::abort();
  Owner<Surface> surface = std::move(moulding);
  Envelope const box(corners);
  Geometry geom{TessEpsCntrl()};
  if (!makeFaceForEnvelope(surface, &geom, &box)) std::abort();
  double range[2];
  for (auto _ : state)
    if (geom.findExtremaInDirection(XYZ(0, 0, 1), range)) return state.SkipWithError("no extrema");
}
BENCHMARK(findExtremaOfMoulding)->Arg(10)->Arg(40)->Unit(benchmark::kMillisecond);
