#include "Triangulation/faces/UnfoldFacets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "pictor/nodes/brep/FacetedTopology.h"

namespace {

// Facets that reach half around a cylinder stand upright on its normals, and rounding decides which way they look. The search
// for better ones must end all the same.
TEST(UnfoldFacetsTest, FacetsAcrossACylinderSettle) {
  constexpr int NUM_STEPS = 3, NUM_PNTS = NUM_STEPS + 1;
  double const heights[NUM_PNTS][NUM_PNTS] = {
      {0.82, 0, 0, 0.68}, {1.67, 1.63, 1, 1.74}, {2, 2, 2.81, 2.67}, {3, 3.32, 3.07, 3}};
  Arr<double[3]> pnts, normals;
  Arr<double[2]> uvs;
  Arr<int[3]> facets;
  for (int j = 0; j < NUM_PNTS; ++j)
    for (int i = 0; i < NUM_PNTS; ++i) {
      double const angle = 10.029 + i * PI, height = heights[j][i];
      double const pnt[3] = {std::cos(angle), std::sin(angle), height}, normal[3] = {pnt[0], pnt[1], 0};
      double const uv[2] = {double(i), height};
      pnts.append(pnt);
      normals.append(normal);
      uvs.append(uv);
      if (i == NUM_STEPS || j == NUM_STEPS) continue;
      int const corner = j * NUM_PNTS + i, opposite = corner + NUM_PNTS + 1;
      int const lower[3] = {corner, corner + 1, opposite}, upper[3] = {corner, opposite, opposite - 1};
      facets.append(lower);
      facets.append(upper);
    }
  Owner<FacetedTopology> const topology = FacetedTopology::createFacetedTopology();
  topology->setPoints(pnts, &normals, nullptr, &uvs);
  topology->setFacets(facets);
  unfoldFacets(topology.get(), /*isClockwise=*/false);
  EXPECT_EQ(topology->numFacets(), facets.size());
}

// A low triangle whose long side reaches around a cylinder stands upright there, though it doesn't lie upside down.
TEST(UnfoldFacetsTest, UprightFacetsLieDown) {
  Owner<FacetedTopology> const topology = FacetedTopology::createFacetedTopology();
  for (UV const& uv : {UV(-0.8, 0), UV(0.8, 0), UV(0, 0.15), UV(0, -1)}) {
    XYZ const normal(std::cos(uv.u), std::sin(uv.u), 0);
    topology->addPoint(normal + XYZ(0, 0, uv.v), normal, uv);
  }
  int const upright[3] = {0, 1, 2}, below[3] = {1, 0, 3};
  topology->addFacet(upright);
  topology->addFacet(below);
  unfoldFacets(topology.get(), /*isClockwise=*/false);
  for (int const(&facet)[3] : topology->getFacets()) {
    EXPECT_EQ(std::count(facet, facet + 3, 2), 1);
    EXPECT_EQ(std::count(facet, facet + 3, 3), 1);
  }
}

// The chords on both sides of a thin face may pass each other. Then all facets between them lie upside down, and the search
// leaves them alone: among thousands it would take minutes.
TEST(UnfoldFacetsTest, AWholeFaceUpsideDownStays) {
  constexpr int NUM_STEPS = 10;
  Owner<FacetedTopology> const topology = FacetedTopology::createFacetedTopology();
  for (int i = 0; i <= NUM_STEPS; ++i)
    for (int const side : {-1, 1}) {
      double const x = double(i) / NUM_STEPS, width = 0.01 + x * (1 - x);
      topology->addPoint(XYZ(x, -0.1 * side * width, 0), XYZ(0, 0, 1), UV(x, side * width));
    }
  for (int i = 0; i < 2 * NUM_STEPS; i += 2) {
    int const lower[3] = {i, i + 2, i + 3}, upper[3] = {i, i + 3, i + 1};
    topology->addFacet(lower);
    topology->addFacet(upper);
  }
  Arr<int[3]> const before = topology->getFacets();
  unfoldFacets(topology.get(), /*isClockwise=*/false);
  for (int i = 0; i < before.size(); ++i)
    for (int k = 0; k < 3; ++k) EXPECT_EQ(topology->getFacets()[i][k], before[i][k]) << i;
}

}
