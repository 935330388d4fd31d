/*
 * Makes faces for printing from small meshes and checks their corners, winding, edges, parameters
 * and depth, and also tests when a mesh counts as closed. SampleMesh holds plain points and corner
 * indices, makeMesh turns them into a topology, and MadeFaces runs makeFacesOfMesh on it and keeps
 * the faces for the checks. The view looks down z: a facet whose corners run counterclockwise in x
 * and y is turned to the viewer.
 */
#include "VHLR/printing/MeshFaces.h"

#include <gtest/gtest.h>

#include "VHLR/bsp/SampleDrawing.h"

namespace {

struct SampleMesh {
  std::vector<XYZ> m_points;
  std::vector<std::array<int, 3>> m_facets;
};

FacetedTopology makeMesh(SampleMesh const& sample) {
  FacetedTopology mesh;
  for (XYZ const& point : sample.m_points) mesh.addPoint(point);
  for (auto const& facet : sample.m_facets) mesh.addFacet(facet.data());
  return mesh;
}

struct MadeFaces {
  RefPtr<GPolymeshAttrVhlr> m_attr = makePolymeshAttr(makeElementAttr().get());
  OwnerArr<GBspTreeObjVhlrBase> m_faces;

  MadeFaces(SampleMesh const& sample, bool twoSided, bool reversed) {
    FacetedTopology const mesh = makeMesh(sample);
    Arr<double[2]> uvs;
    // With x and y as parameters, a test can tell from a corner's place which parameters it must
    // carry, even after corners were reordered or facets joined.
    for (XYZ const& point : sample.m_points) uvs.append(UV(point.x, point.y));
    makeFacesOfMesh(m_attr.get(), mesh, mesh.getPoints(), &uvs, twoSided, reversed, m_faces);
  }
};

// Signed: positive where the corners run counterclockwise. The corners (0, 0), (4, 0), (0, 4) give
// 0 + 16 + 0 = 16, and the reverse order gives -16.
double getTwiceArea(GBspTreeObjVhlr const& face) {
  double area = 0;
  for (int i = 0, n = face.getNumPoints(); i < n; ++i) area += vecCross2d(face.getPoint(i), face.getPoint((i + 1) % n));
  return area;
}

TEST(MeshFacesTest, FacetsBecomeFacesThatAreTurnedToTheViewer) {
  SampleMesh const triangle{{{0, 0, 0}, {4, 0, 0}, {0, 4, 1}}, {{0, 1, 2}}};
  SampleMesh const away{triangle.m_points, {{0, 2, 1}}};
  SampleMesh const small{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}};
  std::vector<std::array<int, 3>> const halves = {{0, 1, 2}, {0, 2, 3}};
  SampleMesh const quad{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, halves};
  SampleMesh const bent{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 1e-8}}, halves};
  // The corner (1, 1) bends inwards, so the halves lie in one plane but would not join to a convex
  // quadrangle.
  SampleMesh const dart{{{0, 0, 0}, {4, 0, 0}, {1, 1, 0}, {0, 4, 0}}, halves};
  // The top is shifted by (1, 1) against the bottom. So besides the top, the sides at the low x
  // and the low y are turned to the viewer: 3 sides of 2 facets, the 6 faces of the one-sided
  // case.
  SampleMesh const box{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {1, 1, 4}, {5, 1, 4}, {5, 5, 4}, {1, 5, 4}},
                       {{0, 2, 1},
                        {0, 3, 2},
                        {4, 5, 6},
                        {4, 6, 7},
                        {0, 1, 5},
                        {0, 5, 4},
                        {3, 7, 6},
                        {3, 6, 2},
                        {0, 4, 7},
                        {0, 7, 3},
                        {1, 2, 6},
                        {1, 6, 5}}};
  // An edge is visible where just one of the faces made uses it. The one-sided box leaves the 6
  // edges of its outline; two-sided, each edge has a face on either side and none is left. A
  // quadrangle has its 4 borders whether or not its halves were joined.
  struct {
    char const* what;
    SampleMesh const& mesh;
    bool twoSided, reversed;
    std::vector<int> numPoints;
    int numVisibleEdges;
  } const cases[] = {
      {"triangle", triangle, false, false, {3}, 3},
      {"reversed", triangle, false, true, {}, 0},
      {"reversed and two-sided", triangle, true, true, {3}, 3},
      {"turned away", away, false, false, {}, 0},
      {"turned away and reversed", away, false, true, {3}, 3},
      {"too small", small, true, false, {}, 0},
      {"two halves of a quadrangle", quad, false, false, {4}, 4},
      {"the same from below", quad, true, true, {4}, 4},
      {"not flat", bent, false, false, {3, 3}, 4},
      {"a quadrangle with a dent", dart, false, false, {3, 3}, 4},
      {"closed", box, false, false, {3, 3, 3, 3, 3, 3}, 6},
      {"closed and two-sided", box, true, false, {3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3}, 0},
  };
  for (auto const& c : cases) {
    MadeFaces const made(c.mesh, c.twoSided, c.reversed);
    std::vector<int> numPoints;
    int numVisibleEdges = 0;
    for (int i = 0; i < made.m_faces.size(); ++i) {
      GBspTreeObjVhlrBase const& face = *made.m_faces[i];
      numPoints.push_back(face.getNumPoints());
      // Holds for two-sided meshes as well: facets that look away have their corners turned round
      // before they become faces.
      EXPECT_GT(getTwiceArea(face), 1) << c.what;
      for (int k = 0; k < face.getNumPoints(); ++k) {
        XYZ const point(face.getPoint(k));
        numVisibleEdges += face.isEdgeVisible(k);
        EXPECT_EQ(UV(face.getUV(k)), UV(point.x, point.y)) << c.what;
        EXPECT_NEAR(face.getDepthAt(point), point.z, 1e-7) << c.what;
      }
    }
    EXPECT_EQ(numPoints, c.numPoints) << c.what;
    EXPECT_EQ(numVisibleEdges, c.numVisibleEdges) << c.what;
  }
}

// The diagonal of an open mesh isn't drawn, also where the facets are turned round.
TEST(MeshFacesTest, OnlyTheBorderOfAMeshIsDrawn) {
  // The last corner is lifted by 1, so the halves are not in one plane and stay two triangles.
  // That is why three corners per face are enough below.
  SampleMesh const bent{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 1}}, {{0, 1, 2}, {0, 2, 3}}};
  for (bool const reversed : {false, true}) {
    MadeFaces const made(bent, /*twoSided=*/true, reversed);
    for (int i = 0; i < made.m_faces.size(); ++i) {
      GBspTreeObjVhlrBase const& face = *made.m_faces[i];
      for (int k = 0; k < 3; ++k) {
        XYZ const a(face.getPoint(k)), b(face.getPoint((k + 1) % 3));
        // The borders run along x or y. The diagonal from (0, 0) to (4, 4) is the one edge that
        // changes in both, and its flag must stay with it when the corners change their order.
        EXPECT_EQ(face.isEdgeVisible(k), a.x == b.x || a.y == b.y);
      }
    }
  }
}

// Two pyramids that stand on each other's tip.
TEST(MeshFacesTest, ClosedBodiesLookOutwards) {
  // The two bodies share point 0 but no edge, so each has to be closed and turned outwards by
  // itself.
  SampleMesh const both{{{0, 0, 0}, {3, 0, -4}, {0, 3, -4}, {-3, -3, -4}, {3, 0, 9}, {-3, -3, 9}, {0, 3, 9}},
                        {{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {3, 2, 1}, {0, 4, 5}, {0, 5, 6}, {0, 6, 4}, {6, 5, 4}}};
  EXPECT_TRUE(closesOffBodies(makeMesh(both)));
  // Changes a copy, so that each case starts from the intact bodies.
  auto const isClosedAfter = [&](auto const& change) {
    SampleMesh mesh = both;
    change(mesh.m_facets);
    return closesOffBodies(makeMesh(mesh));
  };
  using Facets = std::vector<std::array<int, 3>>;
  // Without its base the upper pyramid has three edges with a facet on one side only.
  EXPECT_FALSE(isClosedAfter([](Facets& facets) { facets.pop_back(); }));
  // One facet turned round runs along its edges in the same direction as its neighbours do.
  EXPECT_FALSE(isClosedAfter([](Facets& facets) { std::swap(facets[2][0], facets[2][1]); }));
  // With the lower pyramid there twice, its edges have four facets each instead of two.
  EXPECT_FALSE(isClosedAfter([](Facets& facets) { facets.insert(facets.end(), facets.begin(), facets.begin() + 4); }));
  // The edges still pair up here, as all four facets are turned together. What fails is that this
  // body now looks inwards.
  EXPECT_FALSE(isClosedAfter([](Facets& facets) {
    for (int i = 0; i < 4; ++i) std::swap(facets[i][0], facets[i][1]);  // only the lower one
  }));
}

}
