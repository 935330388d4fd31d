/*
 * Joins flat neighbouring triangles into quads and checks what becomes of each triangle, then
 * checks the numbering the conversion builds on. makeMesh turns plain lists of points and corners
 * into a mesh, the conversion fills an array of facets, and getCorners turns that back into lists
 * to compare with a table. The later tests look at the sources that feed triangles to the
 * conversion and at the facet that comes out of it. Corner numbers count from 0 throughout.
 */
#include "Triangulation/quads/FacetingUtils.h"

#include <gtest/gtest.h>

#include <set>

#include "Triangulation/quads/TriangulationInterface.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "solids/SolidUtils.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "topology/SampleSolids.h"

namespace {

using Corners = std::vector<std::vector<int>>;

// addFacet gets a bare pointer, so each inner list needs at least three numbers. The points may be
// left out where just the facets are wanted, as in makeComponent.
FacetedTopology makeMesh(std::vector<XYZ> const& pnts, Corners const& triangles) {
  FacetedTopology mesh;
  for (XYZ const& pnt : pnts) mesh.addPoint(pnt);
  for (std::vector<int> const& triangle : triangles) mesh.addFacet(triangle.data());
  return mesh;
}

// A facet whose triangle went into its neighbour has no corners and gives an empty list, the {} of
// the table below.
std::vector<int> getCorners(TriOrQuadFacet const& facet) {
  std::vector<int> corners;
  for (int k = 0; k < facet.getNumVerts(); ++k) corners.push_back(facet.getVertexIndex(k));
  return corners;
}

Corners getCorners(Arr<TriOrQuadFacet> const& facets) {
  Corners corners;
  for (TriOrQuadFacet const& facet : facets) corners.push_back(getCorners(facet));
  return corners;
}

// A quad takes the place of the first of its two triangles, and the other place stays, emptied. In
// the strip, triangles 0 and 2 share the side between 1 and 2 and give {2, 0, 1, 3} at 0 and {} at
// 2. The dart stays apart because its corner (1, 1) lies inside the line from (4, 0) to (0, 4). A
// straight corner will do, such as the centre (1, 1) between (0, 0) and (2, 2).
TEST(FacetingUtilsTest, NeighboursInOnePlaneBecomeConvexQuads) {
  struct {
    char const* name;
    std::vector<XYZ> pnts;
    // Both triangles of the fourth case run from 1 to 2 along their common side, so they face
    // opposite ways and are not joined. Triangles without an area get no place at all, not even an
    // empty one.
    Corners triangles, facets;
  } const cases[] = {
      {"square", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {2, 1, 3}}, {{2, 0, 1, 3}, {}}},
      {"folded", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 1}}, {{0, 1, 2}, {2, 1, 3}}, {{0, 1, 2}, {2, 1, 3}}},
      {"dart", {{0, 0, 0}, {4, 0, 0}, {1, 1, 0}, {0, 4, 0}}, {{0, 1, 2}, {0, 2, 3}}, {{0, 1, 2}, {0, 2, 3}}},
      {"one side in one direction",
       {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}},
       {{0, 1, 2}, {1, 2, 3}},
       {{0, 1, 2}, {1, 2, 3}}},
      {"square around its centre",
       {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 1, 0}},
       {{4, 0, 1}, {4, 1, 2}, {4, 2, 3}, {4, 3, 0}},
       {{4, 0, 1, 2}, {}, {4, 2, 3, 0}, {}}},
      // The middle triangle could join either neighbour.
      {"strip",
       {{0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {3, 1, 0}, {4, 0, 0}},
       {{0, 1, 2}, {1, 4, 3}, {2, 1, 3}},
       {{2, 0, 1, 3}, {1, 4, 3}, {}}},
      {"without an area", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 0, 1}, {0, 1, 3}}, {{0, 1, 3}}},
      {"empty", {}, {}, {}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    DbgReportCapture reports;
    Arr<TriOrQuadFacet> facets;
    // An entry from before the call has to go: the empty mesh expects no facets.
    facets.extend();
    EXPECT_EQ(faceTriToQuad(makeMesh(c.pnts, c.triangles), &facets), ERR_SUCCESS);
    EXPECT_EQ(getCorners(facets), c.facets);
    // The case without an area drops two triangles, one with its corners in line and one with a
    // repeated corner, yet there is one report for the whole mesh.
    EXPECT_EQ(reports.count("facet with zero length edge is ignored"), c.triangles.size() > c.facets.size() ? 1 : 0);
  }
  // An empty mesh succeeds in the table above, so it is the null output that is refused.
  EXPECT_EQ(faceTriToQuad(FacetedTopology(), nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_THROW((void)FacetingUtils::convertTrianglesToQuads(
                   TriangulationInterfaceForFacetedTopology(GPolyMesh::s_defaultFacetedTopol), nullptr),
               ArgumentNullException);
}

TEST(FacetingUtilsTest, ATessellatedBoxGetsItsSidesBack) {
  Owner<TriangulatedSolidOrShell> const mesh =
      SolidUtils::tessellateSolidOrShell(*makeBox({2, 3, 4}), SolidOrShellTessellationControls());
  Arr<TriOrQuadFacet> facets;
  ASSERT_EQ(FacetingUtils::convertTrianglesToQuads(TriangulationInterfaceForTriangulatedSolidOrShell(*mesh), &facets),
            ERR_SUCCESS);
  // Six sides of two triangles each: six quads and six emptied places.
  ASSERT_EQ(facets.size(), 12);
  std::set<std::tuple<double, double, double>> normals;
  for (TriOrQuadFacet const& facet : facets) {
    if (facet.getNumVerts() == 0) continue;
    EXPECT_EQ(facet.getNumVerts(), 4);
    XYZ const n = facet.getNormal();
    // Rounding keeps tiny errors from making two entries of one direction. For a unit vector the
    // sum below is 1 just when it lies along an axis.
    normals.emplace(std::round(n.x), std::round(n.y), std::round(n.z));
    EXPECT_NEAR(std::fabs(n.x) + std::fabs(n.y) + std::fabs(n.z), 1, 1e-9);
  }
  EXPECT_EQ(normals.size(), 6u);
}

// The corner numbers count from 0 within this component, whatever comes before it in the solid.
TriangulatedShellComponent makeComponent(std::vector<XYZ> const& pnts, Corners const& triangles) {
  Arr<XYZ> vertices;
  for (XYZ const& pnt : pnts) vertices.append(pnt);
  return TriangulatedShellComponent(vertices, makeMesh({}, triangles).getFacets());
}

TEST(TriangulationInterfaceTest, ComponentsAreNumberedOneAfterTheOther) {
  std::vector<XYZ> pnts;
  // No two points are equal, so a wrong number cannot find the right point by chance.
  for (int i = 0; i < 10; ++i) pnts.emplace_back(i, i * i, 1);
  TriangulatedSolidOrShell solid;
  solid.reserve(2);
  solid.addShellComponent() = makeComponent({pnts.begin(), pnts.begin() + 4}, {{0, 1, 2}, {0, 2, 3}});
  solid.addShellComponent() = makeComponent({pnts.begin() + 4, pnts.end()}, {{0, 1, 2}, {3, 5, 4}});

  TriangulationInterfaceForTriangulatedSolidOrShell const whole(solid);
  TriangulationInterfaceForTriangulatedShellComponent const second(solid.getTriangulation()[1]);
  EXPECT_EQ(whole.getVertexCount(), 10);
  EXPECT_EQ(whole.getTriangleCount(), 4);
  for (int i = 0; i < 10; ++i) EXPECT_EQ(whole.getVertex(i), pnts[i]);
  EXPECT_THROW(whole.getVertex(10), ArgumentException);
  EXPECT_EQ(second.getVertex(5), pnts[9]);
  // firstPnt is a place in pnts, not in the source. The first component has 4 points and 2
  // triangles, so triangle 3 of the whole is triangle 1 of the second, and its corners {3, 5, 4}
  // become {7, 9, 8}.
  struct {
    TriangulationInterface const* source;
    int triangle;
    std::vector<int> corners;
    int firstPnt;
  } const cases[] = {{&whole, 1, {0, 2, 3}, 0}, {&whole, 3, {7, 9, 8}, 7}, {&second, 1, {3, 5, 4}, 7}};
  for (auto const& c : cases) {
    int corners[3];
    XYZ corner[3];
    // Either output may be null, so each is asked for alone.
    EXPECT_EQ(c.source->getTriangleData(c.triangle, corners, nullptr), ERR_SUCCESS);
    EXPECT_EQ(std::vector<int>(corners, corners + 3), c.corners);
    EXPECT_EQ(c.source->getTriangleData(c.triangle, nullptr, corner), ERR_SUCCESS);
    EXPECT_EQ(corner[0], pnts[c.firstPnt]);
  }
  FacetedTopology const mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
  TriangulationInterfaceForFacetedTopology const facets(mesh);
  for (TriangulationInterface const* source :
       std::initializer_list<TriangulationInterface const*>{&whole, &second, &facets}) {
    for (int i : {-1, source->getTriangleCount()})
      EXPECT_EQ(source->getTriangleData(i, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  }
}

TEST(TriOrQuadFacetTest, CornersAreSetAndTurnedRound) {
  TriOrQuadFacet facet;
  EXPECT_THROW(facet.getVertexIndexForAPI(0), ArgumentException);
  int const triangle[3] = {4, 5, 6}, bad[3] = {7, -1, 8};
  EXPECT_EQ(facet.setToTriangle(triangle), ERR_SUCCESS);
  facet.reverseOrientation();
  // Turning round made {6, 5, 4} of {4, 5, 6}, so this gives {6, 9, 4}. Place 4 is beyond the
  // facet, and setting it does nothing.
  facet.setVertexIndex(1, 9);
  facet.setVertexIndex(4, 9);
  EXPECT_EQ(getCorners(facet), std::vector<int>({6, 9, 4}));
  EXPECT_EQ(facet.getVertexIndex(3), 0);
  EXPECT_THROW(facet.getVertexIndexForAPI(3), ArgumentException);
  // A negative corner empties the facet; the triangle it held before is gone too.
  EXPECT_EQ(facet.setToTriangle(bad), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(facet.getNumVerts(), 0);

  Arr<TriOrQuadFacet> quads;
  ASSERT_EQ(faceTriToQuad(makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {2, 1, 3}}), &quads),
            ERR_SUCCESS);
  quads[0].reverseOrientation();
  EXPECT_EQ(getCorners(quads[0]), std::vector<int>({3, 1, 0, 2}));
}

TEST(TriOrQuadFacetTest, AStoredNumberOfCornersStaysWithinTheFacet) {
  TriOrQuadFacet facet;
  ADDEntry const& field = TriOrQuadFacet::_DDTable[1];
  // Stops the test before it writes to a wrong offset, should the fields change their order.
  ASSERT_STREQ(field.m_name, "m_validNum");
  int const stored = 9;
  std::memcpy(reinterpret_cast<char*>(&facet) + field.m_offset, &stored, sizeof stored);
  EXPECT_EQ(facet.getNumVerts(), 4);
  EXPECT_THROW(facet.getVertexIndexForAPI(4), ArgumentException);
  facet.setVertexIndex(0, 1);
  // With such a number corner 0 stays where it is, whereas turning a proper quad swaps it with
  // corner 3.
  facet.reverseOrientation();
  EXPECT_EQ(facet.getVertexIndex(0), 1);
}

}
