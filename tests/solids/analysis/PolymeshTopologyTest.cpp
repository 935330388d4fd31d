/*
 * Checks a view that reads points, facets, UVs and normals out of a mesh it is given by pointer.
 * The mesh is changed after the view is made, and the view must show the change. Bad indices and a
 * null mesh must end in exceptions.
 */
#include "solids/analysis/PolymeshTopology.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"

namespace {

// Two triangles of a unit square.
FacetedTopology makeSquare(bool hasUVs) {
  FacetedTopology mesh;
  XYZ const up(0, 0, 1);
  for (UV const& uv : {UV(0, 0), UV(1, 0), UV(1, 1), UV(0, 1)})
    mesh.addPoint(XYZ(uv.u, uv.v, 0), up, hasUVs ? static_cast<double const*>(uv) : nullptr);
  // Both triangles share the diagonal from point 0 to point 2, so four points serve six corners.
  int const facets[2][3] = {{0, 1, 2}, {0, 2, 3}};
  for (int const(&corners)[3] : facets) mesh.addFacet(corners);
  return mesh;
}

TEST(PolymeshTopologyTest, ShowsTheMesh) {
  FacetedTopology mesh = makeSquare(/*hasUVs=*/true);
  PolymeshTopology const view(&mesh);
  EXPECT_EQ(view.getPoints().size(), 4);
  EXPECT_EQ(view.getPoint(2), XYZ(1, 1, 0));
  EXPECT_EQ(view.getFacets().size(), 2);
  EXPECT_EQ(view.getFacet(1).getV2(), 2);
  EXPECT_EQ(view.getUVs().size(), 4);
  EXPECT_EQ(view.getUV(3).v, 1);
  EXPECT_EQ(view.getNormals().size(), 4);

  struct {
    FacetedTopology::DistributionOfNormals kind;
    int numNormals;
  } const cases[] = {
      {FacetedTopology::AtEachPoint, 4}, {FacetedTopology::OnEachFacet, 2}, {FacetedTopology::OnePerFace, 1}};
  // The number of normals follows their distribution: 4 for the points, 2 for the facets or a
  // single one. That number is also the first index out of range. The last case leaves the mesh
  // with one normal, which the checks after the loop rely on.
  for (auto const& c : cases) {
    mesh.setDistributionOfNormals(c.kind, XYZ(0, 0, 1));
    EXPECT_EQ(static_cast<int>(view.getDistributionOfNormals()), static_cast<int>(c.kind));
    EXPECT_EQ(view.getNumberOfNormals(), c.numNormals);
    EXPECT_THROW(view.getNormal(c.numNormals), ArgumentException);
  }
  EXPECT_EQ(view.getNormal(0), XYZ(0, 0, 1));
  EXPECT_EQ(view.getNormals().size(), 1);
}

TEST(PolymeshTopologyTest, RefusesWhatTheMeshLacks) {
  FacetedTopology const mesh = makeSquare(/*hasUVs=*/false);
  PolymeshTopology view(&mesh);
  EXPECT_EQ(view.getNumberOfUVs(), 0);
  EXPECT_THROW(view.getUV(0), ArgumentException);
  // With two facets, -1 and 2 are the nearest indices outside the range on either side.
  for (int i : {-1, 2}) {
    EXPECT_THROW(view.getFacet(i), ArgumentException);
    EXPECT_THROW(PolymeshFacet(&mesh, i), ArgumentException);
  }
  EXPECT_THROW(PolymeshFacet(nullptr, 0), ArgumentNullException);

  view.setTopology(nullptr);
  // FAIL() leaves the test if getPoint() returns, so a missing exception can't go unnoticed.
  try {
    view.getPoint(0);
    FAIL();
  } catch (InvalidOperationException const& e) {
    EXPECT_STREQ(e.what(), "The topology object is not valid (anymore).");
  }
}

}
