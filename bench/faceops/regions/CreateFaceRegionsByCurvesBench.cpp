// A square cut into strips by parallel lines, and into a grid by lines both ways.
#include <benchmark/benchmark.h>

#include "faceops/construction/EnvelopeFace.h"
#include "faceops/regions/CreateFaceRegionsByCurves.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// The lines are built once and reused; the geometry and its square face are made anew in each
// iteration, so every division starts from an undivided face. Their construction is part of the
// measured time.
static void createFaceRegions(benchmark::State& state, bool isGrid) {
  int const numLines = static_cast<int>(state.range(0));
  OwnerArr<GCurve> lines;
  for (int i = 1; i <= numLines; ++i) {
    // Spaces the lines evenly and keeps them off the border: 3 lines lie at 25, 50 and 75. Each
    // runs from one side of the square to the other.
    double const at = 100.0 * i / (numLines + 1);
    lines.append(new GLine(XYZ(at, 0, 0), XYZ(at, 100, 0)));
    if (isGrid) lines.append(new GLine(XYZ(0, at, 0), XYZ(100, at, 0)));
  }
  Envelope const square(UV(0, 0), UV(100, 100));
  for (auto _ : state) {
    Geometry geom{TessEpsCntrl()};
    LocalGeomGenerator generator;
    geom.setCurGeomGenerator(&generator);
    Owner<Surface> plane(new Plane);
    Face* const face = makeFaceForEnvelope(plane, &geom, &square);
    Arr<Face*> faces;
    if (createFaceRegionsbyCurves(lines, &geom, face, &faces, /*asFaceRegions=*/false, nullptr, nullptr,
                                  /*useCurveIndexAsId=*/true, nullptr))
      return state.SkipWithError("not divided");
    // Lines that cross multiply the faces: 3 each way give 4 * 4 = 16, and 21 each way give 484,
    // while 10 parallel lines give 11 strips.
    int const numFaces = isGrid ? (numLines + 1) * (numLines + 1) : numLines + 1;
    if (faces.size() != numFaces) return state.SkipWithError("wrong number of faces");
  }
}
BENCHMARK_CAPTURE(createFaceRegions, strips, false)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(createFaceRegions, grid, true)->Arg(3)->Arg(21)->Unit(benchmark::kMillisecond);
