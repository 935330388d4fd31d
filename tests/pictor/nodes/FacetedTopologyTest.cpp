// Triangle meshes.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/nodes/brep/FacetedTopology.h"

namespace {
using Mesh = FacetedTopology;

void addFacet(Mesh* mesh, int a, int b, int c, int edgeFlags = Mesh::ALL_EDGES_DRAWN) {
  int const idx[3] = {a, b, c};
  mesh->addFacet(idx, nullptr, edgeFlags);
}

// A unit square of two triangles with a hidden diagonal; (u, v) = (x, y), point normals along z.
Mesh makeSquare(double x0 = 0) {
  Mesh mesh;
  for (UV const& uv : {UV(0, 0), UV(1, 0), UV(1, 1), UV(0, 1)})
    mesh.addPoint(XYZ(x0 + uv.u, uv.v, 0), XYZ(0, 0, 1), UV(x0 + uv.u, uv.v));
  // Bit k of the flags draws the edge from corner k to the next. 3 draws 0-1 and 1-2 and hides
  // 2-0; in the second triangle 6 hides 0-2, the same diagonal, and draws the other two.
  addFacet(&mesh, 0, 1, 2, 3);
  addFacet(&mesh, 0, 2, 3, 6);
  return mesh;
}

XYZ normalOf(Mesh const& mesh, int facet) {
  int idx[3];
  XYZ normal;
  mesh.getFacet(facet, idx);
  EXPECT_EQ(mesh.getTriangleNormal(idx[0], idx[1], idx[2], normal), ERR_SUCCESS);
  return normal;
}
}

TEST(FacetedTopology, FirstPointDecidesWhatPointsCarry) {
  Mesh mesh = makeSquare();
  EXPECT_EQ(mesh.getFlags() & Mesh::FT_UVS, Mesh::FT_UVS);
  // Index 6 lies beyond the four points, so the mesh grows to seven and the normals grow with it.
  EXPECT_EQ(mesh.setPoint(6, XYZ(5, 5, 5), nullptr, false, nullptr), ERR_SUCCESS);
  EXPECT_EQ(mesh.numPoints(), 7);
  EXPECT_EQ(mesh.getNormals().size(), 7);
  EXPECT_EQ(mesh.setPoint(mesh.getMaxNumPoints(), XYZ(), nullptr, false, nullptr), ERR_FAILURE);
  EXPECT_EQ(mesh.validate(), 0);

  Owner<Mesh> plain = Mesh::createFacetedTopology(Mesh::FT_UVS);
  // This first point brings no normal and no (u, v), and that outweighs the flag given at
  // creation: what the second point brings is dropped.
  plain->addPoint(XYZ(1, 2, 3));
  plain->addPoint(XYZ(1, 2, 3), XYZ(0, 0, 1), UV(1, 1));
  EXPECT_FALSE(plain->hasUVs() || plain->hasNormals());
  ASSERT_EQ(Mesh::upgradeFacetedTopology(plain, Mesh::FT_UVS), ERR_SUCCESS);
  plain->setUV(1, UV(4, 5));
  EXPECT_EQ(UV(plain->getInternalUVsDouble()[1]), UV(4, 5));
}

TEST(FacetedTopology, KeepsFacetDataTogetherWhenFacetsGo) {
  Mesh mesh = makeSquare();
  mesh.setDistributionOfNormals(Mesh::OnEachFacet);
  int const idx[3] = {3, 2, 1};
  mesh.addFacet(idx, XYZ(1, 0, 0), 5);
  mesh.removeFacet(0);  // the last facet moves here
  double normals[3][3];
  ASSERT_TRUE(mesh.getFacetNormals(0, normals));
  EXPECT_EQ(XYZ(normals[2]), XYZ(1, 0, 0));
  EXPECT_EQ(mesh.getEdgeFlags(0), 5);
  ASSERT_TRUE(mesh.getFacetNormals(1, normals));
  EXPECT_EQ(XYZ(normals[0]), XYZ(0, 0, 1));

  // Facet (3, 2, 1) is left and point 0 is unused, so compact() drops it. The facet's corners are
  // renumbered but keep their places and their (u, v).
  mesh.removeFacet(1);
  mesh.compact();
  EXPECT_EQ(mesh.numPoints(), 3);
  double pnts[3][3], uvs[3][2];
  mesh.getFacetPnts(0, pnts);
  ASSERT_TRUE(mesh.getFacetUVs(0, uvs));
  EXPECT_EQ(XYZ(pnts[0]), XYZ(0, 1, 0));
  EXPECT_EQ(UV(uvs[0]), UV(0, 1));
  EXPECT_EQ(mesh.validate(), 0);
}

TEST(FacetedTopology, LeavesNoNormalOfFormerFacetsBehind) {
  Mesh mesh = makeSquare();
  mesh.setDistributionOfNormals(Mesh::OnEachFacet);
  Arr<int[3]> facets = mesh.getFacets();
  // The first facet collapses to (0, 1, 1) and has no direction; its normal must become zero
  // rather than stay the old (0, 0, 1).
  facets[0][2] = facets[0][1];
  mesh.setFacets(facets);
  EXPECT_EQ(XYZ(mesh.getNormals()[0]), XYZ(0, 0, 0));
  EXPECT_EQ(XYZ(mesh.getNormals()[1]), XYZ(0, 0, 1));
}

TEST(FacetedTopology, AppendsAMeshAlongSharedPoints) {
  Mesh mesh = makeSquare();
  // Points 0 and 3 of the second square coincide with 1 and 2 of the first. Its points 1 and 2 are
  // added as 4 and 5, so its facet (0, 2, 3) becomes (1, 5, 2).
  crs::Map<int, int> const same = {{0, 1}, {3, 2}};
  mesh.append(makeSquare(1), &same);
  EXPECT_EQ(mesh.numPoints(), 6);
  ASSERT_EQ(mesh.numFacets(), 4);
  int idx[3];
  mesh.getFacet(3, idx);
  EXPECT_TRUE(idx[0] == 1 && idx[1] == 5 && idx[2] == 2);
  EXPECT_EQ(mesh.getEdgeFlags(3), 6);
  EXPECT_EQ(UV(mesh.getInternalUVsDouble()[5]), UV(2, 1));
  mesh.append(mesh);
  EXPECT_EQ(mesh.numFacets(), 8);
  EXPECT_EQ(mesh.validate(), 0);
}

TEST(FacetedTopology, KeepsTheNormalsOfBothMeshesWhenItIsAppendedTo) {
  XYZ const up(0, 0, 1), down(0, 0, -1);
  for (auto const distribution : {Mesh::AtEachPoint, Mesh::OnePerFace, Mesh::OnEachFacet}) {
    for (bool const sameNormal : {false, true}) {
      Mesh mesh = makeSquare(), other = makeSquare(1);
      mesh.setSingleNormal(sameNormal ? up : down);
      if (distribution != Mesh::AtEachPoint) other.setDistributionOfNormals(distribution, up);
      mesh.append(other);
      EXPECT_EQ(mesh.validate(), 0);
      // One normal for the whole face cannot hold both up and down, so two such meshes that
      // disagree end with a normal per facet. Otherwise the appended mesh's distribution wins.
      EXPECT_EQ(mesh.getDistributionOfNormals(),
                sameNormal || distribution != Mesh::OnePerFace ? distribution : Mesh::OnEachFacet);
      for (int facet : {0, 1, 2, 3}) {
        double normals[3][3];
        ASSERT_TRUE(mesh.getFacetNormals(facet, normals));
        for (double const* normal : normals) EXPECT_EQ(XYZ(normal), facet > 1 || sameNormal ? up : down);
      }
    }
  }
  Mesh mesh = makeSquare(), byFacet = makeSquare(1);
  byFacet.setDistributionOfNormals(Mesh::OnEachFacet);
  mesh.append(byFacet);
  for (double const* normal : mesh.getNormals()) EXPECT_EQ(XYZ(normal), up);
}

TEST(FacetedTopology, TurnsWithItsNormalsAndStaysOutsideOutInAMirror) {
  Trf mirror, flatten;
  mirror.setMirrorTrf(XYZ(0, 0, 0), XYZ(1, 0, 0));
  // Squeezing x to a tenth tells normals from plain vectors: after the mirror the normal runs
  // along (-1, 1, 1) and must turn to (-10, 1, 1), not (-0.1, 1, 1).
  flatten.m[0][0] = 0.1;
  Mesh mesh;
  for (XYZ const& pnt : {XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1)}) mesh.addPoint(pnt, XYZ(1, 1, 1));
  addFacet(&mesh, 0, 1, 2, 1);  // only the edge between the first two is drawn
  for (Trf const& trf : {mirror, flatten}) {
    mesh.transform(trf);
    XYZ normal(mesh.getNormals()[0]);
    EXPECT_LT(vecDist(normal, normalOf(mesh, 0)), 1e-12);
  }
  int idx[3];
  mesh.getFacet(0, idx);
  // The mirror swaps the last two corners to keep the facet facing outward. The drawn edge now
  // runs from corner 2 to corner 0, which is bit 2, value 4. The squeeze swaps nothing.
  EXPECT_TRUE(idx[0] == 0 && idx[2] == 1);
  EXPECT_EQ(mesh.getEdgeFlags(0), 4);
}
