// Unions of two stars whose tips cross. Every edge is compared with every other, by its box.
#include "booleans/faceBooleans/FaceBoolean.h"

#include <benchmark/benchmark.h>

#include <cmath>

#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// So large that no side gets short.
static Owner<Geometry> makeStar(int numSides, double turn) {
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  auto* const face = new Face(/*hist=*/nullptr, new Plane(), geom.get(), /*normalFlipped=*/false);
  face->setTag(0);
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  auto const getCorner = [&](int i) {
    double const angle = TWO_PI * (i % numSides + turn) / numSides, radius = numSides * (i % 2 == 0 ? 1 : 0.9);
    return UV(radius * std::cos(angle), radius * std::sin(angle));
  };
  for (int i = 0; i < numSides; ++i) {
    auto* const edge = new Edge(geom.get(), /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    edge->setTag(i + 1);
    loop->append(edge, /*updateEnvelopes=*/false);
    (void)edge->add2EdgePnts(/*side=*/0, getCorner(i), getCorner(i + 1), /*updateEnvelopes=*/false);
  }
  face->updateEnvelope(/*updateLoops=*/true);
  return geom;
}

static void uniteStars(benchmark::State& state) {
  int const numSides = static_cast<int>(state.range(0));
  Owner<Geometry> const first = makeStar(numSides, 0), second = makeStar(numSides, 1);
  Geometry result{TessEpsCntrl()};
  for (auto _ : state) {
    Face* face = nullptr;
    if (faceBoolean(static_cast<Face*>(first->m_faces[0]), static_cast<Face*>(second->m_faces[0]), FbtUnion, &result,
                    &face) ||
        !face)
      state.SkipWithError("no union");
  }
  state.SetComplexityN(numSides);
}
BENCHMARK(uniteStars)->RangeMultiplier(10)->Range(10, 1000)->Unit(benchmark::kMillisecond)->Complexity();
