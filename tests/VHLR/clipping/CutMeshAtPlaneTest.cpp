/*
 * Cuts triangle meshes at planes and checks the part that remains, the cap that closes it and the
 * section faces handed out beside it. Most cases start from a unit cube, alone or stretched and
 * combined into larger bodies, so that areas and volumes can be worked out by hand. Measures then
 * judges a mesh by its area, signed volume and unmatched edges, while Section collects the nodes
 * and faces of the cut. The last test replaces fixed cases by a repeatable random series in which
 * the two halves of a body must add up to the whole.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>

#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/clipping/SampleClipPlanes.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

namespace {

// A closed unit cube, from the origin.
FacetedTopology makeCube() {
  FacetedTopology mesh(*FacetedTopology::createFacetedTopology(FacetedTopology::FT_EDGE_FLAGS));
  // The bits of the index are the coordinates: point 5 is (1, 0, 1). makeBlocks reads them back
  // from the facets, so the order must stay.
  for (int i = 0; i < 8; ++i) mesh.addPoint(XYZ(i & 1, i >> 1 & 1, i >> 2));
  // Corners run counterclockwise seen from outside, which makes the volume in Measures positive.
  int const facets[12][3] = {{0, 2, 1}, {1, 2, 3}, {4, 5, 6}, {5, 7, 6}, {0, 1, 4}, {1, 5, 4},
                             {2, 6, 3}, {3, 6, 7}, {0, 4, 2}, {2, 4, 6}, {1, 3, 5}, {3, 7, 5}};
  for (auto const& facet : facets) mesh.addFacet(facet);
  return mesh;
}

// Sums up a mesh. The volume adds signed tetrahedra between the origin and the facets, so it means
// something only if no edge is open.
struct Measures {
  double area = 0, volume = 0;
  int numOpenEdges = 0;

  explicit Measures(FacetedTopology const& mesh) {
    std::map<std::pair<int, int>, int> edges;
    for (int i = 0; i < mesh.numFacets(); ++i) {
      int idx[3];
      double p[3][3];
      mesh.getFacet(i, idx);
      mesh.getFacetPnts(i, p);
      XYZ cross;
      vecCross(XYZ(p[1]) - XYZ(p[0]), XYZ(p[2]) - XYZ(p[0]), cross);
      area += cross.length() / 2;
      volume += vecVolume(p[0], p[1], p[2]) / 6;
      for (int k = 0; k < 3; ++k) {
        int const a = idx[k], b = idx[(k + 1) % 3];
        // In a closed mesh an edge is run through as often one way as the other, and the count
        // returns to 0, even where four facets share it. Edges are matched by point index, so a
        // cap with points of its own would leave open edges although the places agree.
        edges[{std::min(a, b), std::max(a, b)}] += a < b ? 1 : -1;
      }
    }
    for (auto const& edge : edges) numOpenEdges += edge.second != 0;
  }
};

// Deletes the nodes but not the faces, which are only pointed to. getArea expects a Geometry in
// each node and throws for a mesh among them.
struct Section {
  Arr<GNode*> nodes;
  Arr<Face*> faces;
  ~Section() {
    for (GNode* node : nodes) delete node;
  }
  double getArea() const {
    double area = 0;
    for (GNode* node : nodes) area += dynamic_cast<Geometry&>(*node).computeTotalArea();
    return area;
  }
};

TEST(CutMeshAtPlaneTest, CappedCutsOfAClosedMeshAreClosed) {
  double const s = std::sqrt(0.5);
  struct Case {
    XYZ pnt, normal;
    double volume, sectionArea;
  };
  // The last case keeps y + z >= 1 + 2x, nearly. That is a pyramid of volume 1 / 12 at the corner
  // (0, 0, 1), which lies 3.25e-5 from the plane, just too far to count as on it.
  XYZ const oblique = XYZ(-2, 1, 1) * (1 / std::sqrt(6));
  double const tol = 1e-4;  // points closer than 3e-5 to the plane are on it
  int number = 0;
  for (Case const& c :
       {Case{{0, 0, 0.5}, {0, 0, 1}, 0.5, 1}, Case{{0, 0, 0.5}, {0, 0, -1}, 0.5, 1},
        Case{{0.5, 0.5, 0.5}, {0.6, 0, 0.8}, 0.5, 1.25},
        Case{{0, 0, 0}, {s, -s, 0}, 0.5, std::sqrt(2)},  // through edges
        Case{{1, 0, 0}, {0.8, 0, 0.6}, 0.375, 1.25},     // through an edge and a side
        Case{{1, 0, 0}, {-0.8, 0, -0.6}, 0.625, 1.25}, Case{{0, 0, 1e-5}, {0, 0, 1}, 1, 1},  // at the bottom, nearly
        Case{XYZ(0, 0, 1) - oblique * 3.25e-5, oblique, 1.0 / 12, 0.25 * std::sqrt(6)}}) {   // near a corner
    SCOPED_TRACE(number++);
    for (bool const hideCutEdges : {false, true}) {
      FacetedTopology mesh = makeCube();
      Section section;
      EXPECT_EQ(GNodeClipper::clipPolyMesh(&mesh, c.pnt, c.normal, &section.nodes, &section.faces, /*cap=*/true,
                                           hideCutEdges),
                NodeClipClipped);
      Measures const measures(mesh);
      EXPECT_EQ(measures.numOpenEdges, 0);
      EXPECT_NEAR(measures.volume, c.volume, tol);
      EXPECT_EQ(section.faces.size(), 1);
      EXPECT_NEAR(section.getArea(), c.sectionArea, tol);
    }
  }
}

TEST(CutMeshAtPlaneTest, WhatDoesNotMeetThePlaneStaysOrGoes) {
  XYZ const up(0, 0, 1);
  FacetedTopology mesh = makeCube();
  EXPECT_EQ(GNodeClipper::clipPolyMesh(&mesh, XYZ(0, 0, -1), up, nullptr, nullptr, true, true), NodeClipInside);
  EXPECT_EQ(mesh.numFacets(), 12);
  // Hidden cut edges were asked for, but without a cut no edge flags may appear.
  EXPECT_FALSE(mesh.hasEdgeFlags());
  FacetedTopology gone = mesh;
  EXPECT_EQ(GNodeClipper::clipPolyMesh(&gone, XYZ(0, 0, 2), up, nullptr, nullptr, true, true), NodeClipOutside);

  mesh.removeFacet(4);  // an open mesh has no section
  Section section;
  EXPECT_EQ(GNodeClipper::clipPolyMesh(&mesh, XYZ(0, 0, 0.5), up, &section.nodes, &section.faces, true, false),
            NodeClipClipped);
  EXPECT_TRUE(section.faces.empty());
  // The top gives 1 and the four sides 0.5 each. The removed facet is half of the side at y = 0,
  // and the part of it above the plane was a triangle with legs of 0.5, so 0.125 is missing. A cap
  // would add to this, but the loop of the section isn't closed.
  EXPECT_NEAR(mesh.numFacets() ? Measures(mesh).area : 0, 1 + 4 * 0.5 - 0.125, 1e-9);
}

// Two cubes on a common edge, one of them hollow: the outer loops of the section touch in a corner.
TEST(CutMeshAtPlaneTest, SectionsMayTouchThemselves) {
  FacetedTopology mesh = makeCube(), other = makeCube();
  Trf shift;
  shift.setToTranslation(XYZ(1, 1, 0));
  other.transform(shift);
  mesh.append(other);
  FacetedTopology const cube = makeCube();
  int const first = mesh.numPoints();
  for (auto const& pnt : cube.getPoints()) mesh.addPoint(XYZ(pnt) * 0.5 + XYZ(1.25, 1.25, 0.25));
  for (auto const& facet : cube.getFacets()) {
    // Two corners are swapped so that the facets of the inner cube look into the hollow and its
    // volume counts as negative.
    int const turned[3] = {first + facet[0], first + facet[2], first + facet[1]};
    mesh.addFacet(turned);
  }
  Section section;
  EXPECT_EQ(GNodeClipper::clipPolyMesh(&mesh, XYZ(0, 0, 0.5), XYZ(0, 0, 1), &section.nodes, &section.faces,
                                       /*cap=*/true, /*hideCutEdges=*/false),
            NodeClipClipped);
  EXPECT_EQ(section.faces.size(), 1);
  EXPECT_NEAR(section.getArea(), 2 - 0.25, 1e-9);
  // The upper halves of both cubes make 1, and the hollow takes 0.5 * 0.5 * 0.25 = 0.0625 from it.
  EXPECT_NEAR(Measures(mesh).volume, 1 - 0.0625, 1e-9);
}

using Boxes = std::vector<std::array<XYZ, 2>>;  // a hollow has its corners the other way round

// Stretches the unit cube onto each pair of corners. Swapping low and high mirrors it in three
// axes, which turns the facets round, so a hollow needs no case of its own. looksIn turns the
// whole mesh inside out on top of that.
FacetedTopology makeBoxes(Boxes const& boxes, bool looksIn) {
  FacetedTopology mesh;
  for (auto const& [low, high] : boxes) {
    FacetedTopology const cube = makeCube();
    int const first = mesh.numPoints();
    for (auto const& pnt : cube.getPoints())
      mesh.addPoint(XYZ(pnt[0] ? high.x : low.x, pnt[1] ? high.y : low.y, pnt[2] ? high.z : low.z));
    for (auto const& facet : cube.getFacets()) {
      int const idx[3] = {first + facet[0], first + facet[looksIn ? 2 : 1], first + facet[looksIn ? 1 : 2]};
      mesh.addFacet(idx);
    }
  }
  return mesh;
}

TEST(CutMeshAtPlaneTest, BodiesThatTouchHaveAFaceEach) {
  XYZ const up(0, 0, 1), along(0, 1, 0);
  Boxes const table = {{{{0, 0, 3}, {6, 4, 3.2}}}, {{{0, 0, 0}, {0.5, 0.5, 3}}}, {{{5.5, 0, 0}, {6, 0.5, 3}}}};
  // The column stands 0.5 deep in its base. That overlap belongs to both bodies, so the cut along
  // y counts 6 for the base and the full 3.5 for the column.
  Boxes const column = {{{{0, 0, 0}, {6, 6, 1}}}, {{{2, 2, 0.5}, {3, 3, 4}}}};
  Boxes const steps = {{{{0, 0, 0}, {1, 3, 0.5}}}, {{{1, 0, 0}, {2, 3, 1}}}, {{{2, 0, 0}, {3, 3, 1.5}}}};
  // The frame from 1 to 8 overlaps the rim of the opening from 2 to 7. Both outlines have a hole,
  // which gives 81 - 25 and 49 - 9.
  Boxes const frameInOpening = {
      {{{0, 0, 0}, {9, 9, 9}}}, {{{7, 7, 7}, {2, 2, 2}}}, {{{1, 1, 1}, {8, 8, 8}}}, {{{6, 6, 6}, {3, 3, 3}}}};
  struct {
    Boxes boxes;
    XYZ pnt, normal;
    int numFaces;
    double area;
  } const cases[] = {
      {table, {0, 0.25, 0}, along, 3, 1.2 + 3},
      {column, {0, 2.25, 0}, along, 2, 6 + 3.5},
      {column, {0, 0, 0.75}, up, 2, 36 + 1},
      {steps, {0, 1, 0}, along, 3, 3},
      {{steps[0], steps[2]}, {0, 1, 0}, along, 1, 2},  // apart
      {frameInOpening, {0, 4, 0}, along, 2, 81 - 25 + 49 - 9},
  };
  for (auto const& test : cases)
    for (double const sense : {1., -1.})
      for (bool const looksIn : {false, true}) {
        SCOPED_TRACE(testing::Message() << &test - cases << ' ' << sense << ' ' << looksIn);
        FacetedTopology mesh = makeBoxes(test.boxes, looksIn);
        Section section;
        EXPECT_EQ(GNodeClipper::clipPolyMesh(&mesh, test.pnt, test.normal * sense, &section.nodes, &section.faces,
                                             /*cap=*/false, /*hideCutEdges=*/false),
                  NodeClipClipped);
        EXPECT_EQ(section.faces.size(), test.numFaces);
        EXPECT_NEAR(section.getArea(), test.area, 1e-9);
      }
}

TEST(CutMeshAtPlaneTest, NewPointsHaveNormalsBetweenThoseOfTheEdge) {
  FacetedTopology mesh;
  double const slant = 0.6;
  mesh.addPoint(XYZ(0, 0, 0), XYZ(-slant, 0, 0.8));
  mesh.addPoint(XYZ(2, 0, 0), XYZ(slant, 0, 0.8));
  mesh.addPoint(XYZ(0, 2, 0), XYZ(-slant, 0, 0.8));
  int const facet[3] = {0, 1, 2};
  mesh.addFacet(facet);
  EXPECT_EQ(GNodeClipper::clipPolyMesh(&mesh, XYZ(1, 0, 0), XYZ(1, 0, 0), nullptr, nullptr, /*cap=*/false, false),
            NodeClipClipped);
  ASSERT_EQ(mesh.getNormals().size(), mesh.numPoints());
  for (int i = 0; i < mesh.numPoints(); ++i)
    EXPECT_TRUE(vecAlmostEqual(mesh.getNormals()[i], mesh.getPoints()[i][0] == 1 ? XYZ(0, 0, 1) : XYZ(slant, 0, 0.8)));
}

TEST(CutMeshAtPlaneTest, CapsHaveParametersWhereTheMeshHas) {
  FacetedTopology mesh = makeCube();
  Owner<FacetedTopology> const withUVs = FacetedTopology::createFacetedTopology(FacetedTopology::FT_UVS);
  // The parameters are linear in the position, so the same formula must hold for points made by
  // the cut, also on the cap.
  for (auto const& pnt : mesh.getPoints()) withUVs->addPoint(pnt, nullptr, UV(pnt[0] + pnt[2], pnt[1]));
  for (auto const& facet : mesh.getFacets()) withUVs->addFacet(facet);
  EXPECT_EQ(GNodeClipper::clipPolyMesh(withUVs.get(), XYZ(0, 0, 0.5), XYZ(0, 0, 1), nullptr, nullptr, /*cap=*/true,
                                       /*hideCutEdges=*/false),
            NodeClipClipped);
  EXPECT_EQ(Measures(*withUVs).numOpenEdges, 0);
  ASSERT_EQ(withUVs->getInternalUVsDouble().size(), withUVs->numPoints());
  for (int i = 0; i < withUVs->numPoints(); ++i) {
    double const* const pnt = withUVs->getPoints()[i];
    EXPECT_TRUE(vecAlmostEqual2d(withUVs->getInternalUVsDouble()[i], UV(pnt[0] + pnt[2], pnt[1])));
  }
}

TEST(CutMeshAtPlaneTest, NodesKeepTheSectionsWithinAllPlanes) {
  GPolyMesh cube;
  *cube.getFacetedTopologyForWrite() = makeCube();
  GNodeClipper clipper(makePnts({{0.25, 0, 0}, {1, 0, 0}, {0, 0.5, 0}, {0, 1, 0}}));
  Section section;
  ASSERT_EQ(clipper.clipGNode(&cube, &section.nodes, &section.faces), NodeClipClipped);
  ASSERT_EQ(section.nodes.size(), 3);
  ASSERT_EQ(section.faces.size(), 2);
  // The mesh comes after the two sections. It is taken out of the list so that it isn't deleted
  // twice and getArea meets only geometries.
  Owner<GNode> const mesh(section.nodes.back());
  section.nodes.remove(2);
  // The mesh has no caps: top and bottom make 0.75, the sides at x = 1 and y = 1 make 0.5 + 0.75.
  // The first section was 1 by 1 and lost half to the second plane, which leaves 0.5 beside the
  // 0.75 of the second.
  EXPECT_NEAR(Measures(*dynamic_cast<GPolyMesh&>(*mesh).getTopology()).area, 0.75 + 1.25, 1e-9);
  EXPECT_NEAR(section.getArea(), 0.75 + 0.5, 1e-9);

  // Within the cube nothing else is left.
  Arr<double[3]> planes;
  for (double const low : {0.25, 0.75})
    for (int c = 0; c < 3; ++c) {
      planes.append(XYZ(low, low, low));
      // The planes through 0.25 look up the axes and those through 0.75 look down, which leaves a
      // cube with a side of 0.5 inside the mesh.
      planes.append(XYZ(vecGetBasis(c)) * (low < 0.5 ? 1 : -1));
    }
  Section box;
  ASSERT_EQ(GNodeClipper(planes).clipGNode(&cube, &box.nodes, &box.faces), NodeClipClipped);
  EXPECT_EQ(box.faces.size(), 6);
  EXPECT_NEAR(box.getArea(), 6 * 0.25, 1e-9);

  // A plane that comes twice cuts its section twice, and not away.
  Section repeated;
  clipper = GNodeClipper(makePnts({{0.25, 0, 0}, {1, 0, 0}, {0.25, 0, 0}, {1, 0, 0}}));
  ASSERT_EQ(clipper.clipGNode(&cube, &repeated.nodes, &repeated.faces), NodeClipClipped);
  EXPECT_EQ(repeated.faces.size(), 2);
}

// Of unit cubes in a block of three a side. Where two only share an edge or a corner, so do their loops in a section.
FacetedTopology makeBlocks(std::vector<bool> const& isFilled) {
  auto const has = [&](int x, int y, int z) {
    // The range is checked first, so neighbours beyond the block count as empty and are never
    // looked up.
    return std::min({x, y, z}) >= 0 && std::max({x, y, z}) < 3 && isFilled[x + 3 * y + 9 * z];
  };
  FacetedTopology mesh(*FacetedTopology::createFacetedTopology(FacetedTopology::FT_EDGE_FLAGS));
  // The cubes share one grid of 4 by 4 by 4 points, numbered x + 4 * y + 16 * z. Facets of
  // neighbours therefore meet in the same indices, as Measures needs.
  for (int i = 0; i < 64; ++i) mesh.addPoint(XYZ(i & 3, i >> 2 & 3, i >> 4));
  int const sides[6][3] = {{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}};
  FacetedTopology const cube = makeCube();
  for (int i = 0; i < 27; ++i) {
    int const x = i % 3, y = i / 3 % 3, z = i / 9;
    if (!has(x, y, z)) continue;
    for (auto const& facet : cube.getFacets())
      for (auto const& side : sides) {
        int idx[3];
        bool isOnSide = true;
        for (int k = 0; k < 3; ++k) {
          int const at[3] = {facet[k] & 1, facet[k] >> 1 & 1, facet[k] >> 2};
          // A facet lies on a side if all its corners do. It is added only if the cube beyond that
          // side is missing, so no walls arise between filled cubes.
          for (int c = 0; c < 3; ++c) isOnSide = isOnSide && (side[c] == 0 || at[c] == (side[c] > 0));
          idx[k] = x + at[0] + 4 * (y + at[1]) + 16 * (z + at[2]);
        }
        if (isOnSide && !has(x + side[0], y + side[1], z + side[2])) mesh.addFacet(idx);
      }
  }
  mesh.compact();
  return mesh;
}

TEST(CutMeshAtPlaneTest, BlocksAreClosedWhereverTheyAreCut) {
  std::mt19937 random(3);
  for (int i = 0; i < 300; ++i) {
    SCOPED_TRACE(i);
    std::vector<bool> isFilled(27);
    // By turns half, three quarters and all of the cubes are filled on average. The fixed seed
    // makes a failing number repeatable.
    for (int k = 0; k < 27; ++k) isFilled[k] = random() % 4 < unsigned(2 + i % 3);
    XYZ pnt(1.5, 1.5, 1.5), normal(0, 0, 1);
    // Odd rounds go through a grid point, and whole-numbered normals then often lead through
    // further corners and edges. The small fractions in every fifth round tilt the plane away from
    // them.
    if (i % 2) pnt = XYZ(random() % 4, random() % 4, random() % 4);
    if (i % 5)
      for (int c = 0; c < 3; ++c) normal[c] = int(random() % 7) - 3 + (i % 5 == 4 ? 0.1234 * c + 0.05 : 0);
    // Whole-numbered components can all be 0, which gives no direction to cut along.
    if (normal.unit()) continue;
    double volume = 0;
    for (double const sense : {1., -1.}) {
      FacetedTopology half = makeBlocks(isFilled);
      (void)GNodeClipper::clipPolyMesh(&half, pnt, normal * sense, nullptr, nullptr, /*cap=*/true, false);
      Measures const measures(half);
      EXPECT_EQ(measures.numOpenEdges, 0);
      volume += measures.volume;
    }
    // Each cube has a volume of 1, so both halves together must give the number of filled cubes.
    EXPECT_NEAR(volume, std::count(isFilled.begin(), isFilled.end(), true), 1e-6);
  }
}

}
