// Plates with many holes are common, and are cut into facets anew for each view.
#include <benchmark/benchmark.h>

#include <cmath>

#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

constexpr int HOLES_A_SIDE = 10;

// From angle to angle about a centre in the parameter plane.
void addArc(EdgeLoop* loop, Geometry* geom, UV const& centre, double radius, double start, double end) {
  constexpr int NUM_PIECES = 18;
  auto* const edge = new Edge(geom, nullptr, loop->getFace(), nullptr, false, false);
  // Both ends are included, so 18 pieces take 19 points, and the next arc can start where this one
  // stops. For half a circle a piece spans 10 degrees.
  for (int i = 0; i <= NUM_PIECES; ++i) {
    double const angle = start + (end - start) * i / NUM_PIECES;
    UV const uv = centre + UV(radius * std::cos(angle), radius * std::sin(angle));
    if (edge->addEdgePnt(EdgePnt(uv, nullptr), false, false)) std::abort();
  }
  loop->append(edge, false);
}

// The pitch is the distance between holes.
Face* addPlate(Geometry* geom, Surface* surface, double pitch) {
  double const side = HOLES_A_SIDE * pitch;
  auto* const face = new Face(nullptr, surface, geom, false);
  EdgeLoop* const outer = face->addLoop(false, false);
  // Counter-clockwise in the parameter plane, while the holes below run the other way.
  UV const corners[] = {{0, 0}, {side, 0}, {side, side}, {0, side}};
  for (int i = 0; i < 4; ++i) {
    auto* const edge = new Edge(geom, nullptr, face, nullptr, false, false);
    if (edge->add2EdgePnts(0, corners[i], corners[(i + 1) % 4], false)) std::abort();
    outer->append(edge, false);
  }
  for (int i = 0; i < HOLES_A_SIDE * HOLES_A_SIDE; ++i) {
    EdgeLoop* const hole = face->addLoop(false, false);
    UV const centre = UV(i % HOLES_A_SIDE + 0.5, i / HOLES_A_SIDE + 0.5) * pitch;
    // Falling angles make the hole clockwise. The two halves meet at PI and again at the full
    // turn.
    addArc(hole, geom, centre, 0.3 * pitch, TWO_PI, PI);
    addArc(hole, geom, centre, 0.3 * pitch, PI, 0);
  }
  // One update at the end covers the face and its loops. It has to follow the last hole, or the
  // envelopes would miss edges.
  face->updateEnvelope(true);
  return face;
}

// The plate is built once, outside the timing. Each pass facets the same face into the same
// object, and the count reported is that of the last pass. Unlike the calls that build the plate,
// facet() returns false on failure.
void facet(benchmark::State& state, Surface* surface, double pitch) {
  Geometry geom{TessEpsCntrl()};
  Face const* const face = addPlate(&geom, surface, pitch);
  FacetCntrl cntrl;
  cntrl.m_triangulationType = static_cast<int>(state.range(0));
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  for (auto _ : state)
    if (!face->facet(cntrl, facets)) return state.SkipWithError("no facets");
  state.counters["facets"] = facets->numFacets();
}

}

// Trapezoids, Delaunay and refined Delaunay.
static void facetPlate(benchmark::State& state) { facet(state, new Plane, 1); }
BENCHMARK(facetPlate)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// On a cylinder, by strips and by refined Delaunay.
static void facetBentPlate(benchmark::State& state) {
  // The first parameter is an angle here. A pitch of 0.5 makes the plate 5 radians wide, less than
  // a full turn of about 6.28; a pitch of 1 would wrap it over itself.
  facet(state, new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2), 0.5);
}
BENCHMARK(facetBentPlate)->Arg(0)->Arg(2)->Unit(benchmark::kMillisecond);
