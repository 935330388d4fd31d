// The border, the sections, the flat parts and the clean-up of triangle meshes.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <random>

#include <cmath>
#include <vector>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/MeshGraph.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GPolyMesh.h"
#include "surfaces/analytic/Plane.h"

namespace {

using Indices = std::vector<int>;
struct Triangle {
  int a, b, c;
};

// Each temporary list lives to the end of its statement, long enough for append to take the three
// numbers.
Arr<int[3]> makeTriangles(std::vector<Triangle> const& triangles) {
  Arr<int[3]> result;
  for (Triangle const& t : triangles) result.append(Indices{t.a, t.b, t.c}.data());
  return result;
}

FacetedTopology makeMesh(std::vector<XYZ> const& pnts, std::vector<Triangle> const& triangles) {
  FacetedTopology mesh;
  for (XYZ const& pnt : pnts) mesh.addPoint(pnt);
  mesh.setFacets(makeTriangles(triangles));
  return mesh;
}

// The unit cube. The last two triangles are its top.
FacetedTopology makeCube() {
  // Corners 0 to 3 lie at z = 0 and 4 to 7 above them. The triangles run counter-clockwise seen
  // from outside, so {0, 2, 1} at the bottom has the normal (0, 0, -1).
  return makeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}},
                  {{0, 2, 1},
                   {0, 3, 2},
                   {0, 1, 5},
                   {0, 5, 4},
                   {1, 2, 6},
                   {1, 6, 5},
                   {2, 3, 7},
                   {2, 7, 6},
                   {3, 0, 4},
                   {3, 4, 7},
                   {4, 5, 6},
                   {4, 6, 7}});
}

// An empty edgeFlags means no flags at all: the call then gets a null pointer.
std::vector<Indices> getBoundaries(Arr<int[3]> const& triangles, std::vector<char> const& edgeFlags = {}) {
  Arr<char> flags;
  for (char const f : edgeFlags) flags.append(f);
  Arr<Arr<int>> boundaries;
  GPolyMeshUtil::getBoundaries(triangles, boundaries, edgeFlags.empty() ? nullptr : &flags);
  std::vector<Indices> result;
  for (Arr<int> const& boundary : boundaries) result.emplace_back(boundary.begin(), boundary.end());
  return result;
}

TEST(MeshBoundariesTest, EdgesOfOneTriangleFormPolylines) {
  struct Case {
    std::vector<Triangle> triangles;
    std::vector<char> edgeFlags;
    std::vector<Indices> boundaries;
  };
  // The edge between 1 and 2 belongs to two triangles and is left out, unless a flag asks for it:
  // bit 0 of the second triangle stands for its first edge, 2 to 1. Three lines then meet at 1 and
  // at 2, which gives a closed and an open polyline. In {0, 0, 1} the edge 0 to 1 occurs twice and
  // only 0 to 0 is left. In the last case the loop with the lowest vertex comes first, and runs
  // against its triangle.
  for (Case const& c : {Case{{{0, 1, 2}}, {}, {{0, 1, 2, 0}}},
                        {{{0, 1, 2}, {2, 1, 3}}, {}, {{0, 1, 3, 2, 0}}},
                        {{{0, 1, 2}, {2, 1, 3}}, {0, 1}, {{0, 1, 2, 0}, {1, 3, 2}}},  // with the inner edge
                        {{{0, 0, 1}}, {}, {{0, 0}}},
                        {{{4, 5, 6}, {1, 3, 2}}, {}, {{1, 2, 3, 1}, {4, 5, 6, 4}}}})
    EXPECT_EQ(getBoundaries(makeTriangles(c.triangles), c.edgeFlags), c.boundaries);

  Arr<int[3]> cube = makeCube().getFacets();
  EXPECT_TRUE(getBoundaries(cube).empty());
  // Without the top the box is open, and its rim is the border.
  cube.resize(10);
  EXPECT_EQ(getBoundaries(cube), std::vector<Indices>{(Indices{4, 5, 6, 7, 4})});
}

TEST(MeshBoundariesTest, AGraphKnowsItsBorder) {
  MeshGraph graph;
  Arr<int[3]> mesh = makeCube().getFacets();
  // Dropping the top leaves the edge 4 to 5 with one triangle. The diagonal 4 to 6 belonged to the
  // top alone, so the graph has no such edge.
  mesh.resize(10);
  GPolyMeshUtil::makeGraphFromMesh(mesh, &graph);
  EXPECT_TRUE(GPolyMeshUtil::isEdgeABoundaryEdge(graph, 5, 4));
  EXPECT_FALSE(GPolyMeshUtil::isEdgeABoundaryEdge(graph, 0, 1));
  EXPECT_TRUE(GPolyMeshUtil::isVertexABoundaryVertex(graph, 6));
  EXPECT_FALSE(GPolyMeshUtil::isVertexABoundaryVertex(graph, 2));

  // An unknown edge or vertex gives false like an inner one, and only the report tells them apart.
  DbgReportCapture const reports;
  EXPECT_FALSE(GPolyMeshUtil::isEdgeABoundaryEdge(graph, 4, 6));
  EXPECT_FALSE(GPolyMeshUtil::isVertexABoundaryVertex(graph, 8));
  EXPECT_EQ(reports.count("The edge did not exist in the mesh!"), 1);
  EXPECT_EQ(reports.count("The vertex could not be found in the graph!"), 1);
}

TEST(MeshSectionsTest, APlaneCutsPolylines) {
  FacetedTopology const cube = makeCube();
  // An empty list stands for the whole cube. The origin of the plane lies beside the cube, since
  // only its height matters.
  auto const cut = [&](std::vector<Triangle> const& triangles, double z) {
    Arr<Arr<double[3]>> polylines;
    double const normal[3] = {0, 0, 1}, origin[3] = {3, 3, z};
    GPolyMeshUtil::intersectWithPlane(cube.getPoints().data(),
                                      triangles.empty() ? cube.getFacets() : makeTriangles(triangles),
                                      Plane(normal, origin), polylines);
    return polylines;
  };
  Arr<Arr<double[3]>> const closed = cut({}, 0.5);
  ASSERT_EQ(closed.size(), 1);
  // The plane crosses the 8 triangles of the sides, one segment each. That makes 8 points, and the
  // first is repeated to close the line.
  ASSERT_EQ(closed[0].size(), 9);
  EXPECT_TRUE(vecAlmostEqual(closed[0].front(), closed[0].back()));
  double length = 0;
  for (int i = 1; i < closed[0].size(); ++i) length += vecDist(closed[0][i - 1], closed[0][i]);
  EXPECT_NEAR(length, 4, 1e-9);

  EXPECT_TRUE(cut({{0, 2, 1}}, 0).empty());  // in the plane
  EXPECT_TRUE(cut({{0, 5, 4}}, 0).empty());  // touches it
  // The edge from 0 to 1 lies in the plane with the rest of the triangle above it, and this does
  // count as a section.
  Arr<Arr<double[3]>> const side = cut({{0, 1, 5}}, 0);
  ASSERT_EQ(side.size(), 1);
  ASSERT_EQ(side[0].size(), 2);
  EXPECT_NEAR(vecDist(side[0][0], side[0][1]), 1, 1e-9);
}

// A pyramid over a grid, with heights in whole steps. A contour line runs along the diagonals on two sides and across them on
// the others.
TEST(MeshSectionsTest, ContourLinesRunThroughVertices) {
  constexpr int TOP = 4, SIZE = 2 * TOP + 1;
  std::vector<XYZ> pnts;
  std::vector<Triangle> triangles;
  for (int i = 0; i < SIZE * SIZE; ++i) {
    int const x = i % SIZE, y = i / SIZE;
    pnts.push_back(XYZ(x, y, -std::abs(x - TOP) - std::abs(y - TOP)));
    // A point makes the two triangles of the square before it, so the first row and column make
    // none. The shared diagonal runs from (x - 1, y - 1) to (x, y).
    if (x == 0 || y == 0) continue;
    triangles.push_back({i - SIZE - 1, i - SIZE, i});
    triangles.push_back({i - SIZE - 1, i, i - 1});
  }
  FacetedTopology const pyramid = makeMesh(pnts, triangles);
  for (int const depth : {1, 2, 3}) {
    SCOPED_TRACE(depth);
    Arr<Arr<double[3]>> lines;
    GPolyMeshUtil::intersectWithPlane(pyramid.getPoints().data(), pyramid.getFacets(),
                                      Plane(XYZ(0, 0, 1), XYZ(0, 0, -depth)), lines);
    ASSERT_EQ(lines.size(), 1);
    // The contour is a diamond with four sides of depth squares each. Two sides follow diagonals
    // with 1 segment per square, and two cross them with 2, so there are 2 * depth + 4 * depth
    // segments and one closing point. Depth 3 gives 19 points. Edges on the contour belong to two
    // triangles but must count once.
    EXPECT_EQ(lines[0].size(), 6 * depth + 1);
    EXPECT_TRUE(vecAlmostEqual(lines[0].front(), lines[0].back()));
  }
}

TEST(MeshSectionsTest, ARayFindsTheFirstTriangle) {
  FacetedTopology const cube = makeCube();
  XYZ pnt, normal;
  // The line goes on behind its start.
  for (double const start : {-5., 7.}) {
    double const end = start + 1;
    GLine const line(XYZ(0.3, 0.2, start), XYZ(0.3, 0.2, end));
    ASSERT_TRUE(GPolyMeshUtil::intersectWithRay(cube.getPoints().data(), cube.getFacets(), &line, pnt, normal));
    EXPECT_TRUE(almostEqual(pnt, {0.3, 0.2, 0}));
    EXPECT_TRUE(almostEqual(normal, {0, 0, -1}));
  }
  GLine const beside(XYZ(1.3, 0.2, 0), XYZ(1.3, 0.2, 1));
  EXPECT_FALSE(GPolyMeshUtil::intersectWithRay(cube.getPoints().data(), cube.getFacets(), &beside, pnt, normal));
}

struct Areas {
  Arr<Arr<Arr<double[3]>>> loops;
  Arr<double[3]> normals;
  // Must stay the last member: its initializer fills loops and normals, which have to be
  // constructed by then.
  bool isComplete;

  explicit Areas(FacetedTopology const& mesh) : isComplete(GPolyMeshUtil::getPlanarAreas(mesh, loops, normals)) {}
};

// The first round has no edge flags, the second those that setEdgeVisFlags makes. Either way the
// two triangles of a side join, and their diagonal drops out, which leaves 4 corners.
TEST(PlanarAreasTest, ACubeHasSixWithOrWithoutEdgeFlags) {
  FacetedTopology cube = makeCube();
  for (bool const hasFlags : {false, true}) {
    if (hasFlags) EXPECT_FALSE(GPolyMeshUtil::setEdgeVisFlags(cube));
    Areas const areas(cube);
    EXPECT_TRUE(areas.isComplete);
    ASSERT_EQ(areas.loops.size(), 6);
    for (int i = 0; i < 6; ++i) {
      ASSERT_EQ(areas.loops[i].size(), 1);
      EXPECT_EQ(areas.loops[i][0].size(), 4);
      // Corners of one area are equally far along its normal.
      for (auto const& pnt : areas.loops[i][0])
        EXPECT_NEAR(vecDot(areas.normals[i], pnt), vecDot(areas.normals[i], areas.loops[i][0][0]), 1e-9);
    }
  }
}

// Squares of a grid, some left out, as triangles in any order. Areas merge in that order, with holes and at corners.
TEST(PlanarAreasTest, FlatPiecesComeTogetherInAnyOrder) {
  constexpr int SIZE = 6;
  // The fixed seed makes a failing round repeatable.
  std::mt19937 random(3);
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    FacetedTopology mesh;
    for (int i = 0; i < (SIZE + 1) * (SIZE + 1); ++i) mesh.addPoint(XYZ(i % (SIZE + 1), i / (SIZE + 1), 0));
    std::vector<std::array<int, 3>> facets;
    for (int i = 0; i < SIZE * SIZE; ++i) {
      if (random() % 4 == 0) continue;
      // The corners of square i, counter-clockwise from the lower left, with 7 points in a row: i
      // = 7 is in row 1 and column 1, so a = 8, b = 9, c = 16 and d = 15.
      int const a = i / SIZE * (SIZE + 1) + i % SIZE, b = a + 1, c = b + SIZE + 1, d = c - 1;
      facets.push_back({a, b, c});
      facets.push_back({a, c, d});
    }
    std::shuffle(facets.begin(), facets.end(), random);
    for (auto& facet : facets) {
      // Turning a triangle changes its first corner but not its direction, so the normals still
      // agree.
      std::rotate(facet.begin(), facet.begin() + random() % 3, facet.end());
      mesh.addFacet(facet.data());
    }
    Areas const areas(mesh);
    EXPECT_TRUE(areas.isComplete);
    double sum = 0;
    for (auto const& loops : areas.loops)
      for (auto const& loop : loops)
        for (int i = 0; i < loop.size(); ++i) {
          double const *const p = loop[i], *const q = loop[(i + 1) % loop.size()];
          // The signed area of the loop: outer loops count as positive and holes, which run the
          // other way, as negative.
          sum += (p[0] * q[1] - p[1] * q[0]) / 2;
        }
    // Two triangles make a square of area 1. A lost, doubled or wrongly turned loop would change
    // the sum.
    EXPECT_DOUBLE_EQ(sum, facets.size() / 2.0);
  }
}

TEST(PlanarAreasTest, LoopsStartAndRunAsTheTrianglesSay) {
  Areas const areas(makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {2, 1, 3}}));
  ASSERT_EQ(areas.loops.size(), 1);
  ASSERT_EQ(areas.loops[0][0].size(), 4);
  // The loop starts at the first corner of the first triangle and goes 0, 1, 3, 2 in the mesh's
  // numbers.
  double const expected[4][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(vecAlmostEqual(areas.loops[0][0][i], expected[i])) << i;
  // Neighbours that run along their common edge in one direction stay apart.
  EXPECT_EQ(Areas(makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {1, 2, 3}})).loops.size(), 2);
}

// A band of quadrangles around the z axis, or around a torus with a second number of steps.
FacetedTopology makeRing(int count, int rows, bool isClosed, XYZ (*getPnt)(double, double)) {
  std::vector<XYZ> pnts;
  std::vector<Triangle> triangles;
  // An open band needs one more ring of points than it has rows. A closed one uses its first ring
  // again after the last row.
  for (int j = 0; j < rows + !isClosed; ++j)
    for (int i = 0; i < count; ++i) pnts.push_back(getPnt(TWO_PI * i / count, double(j) / rows));
  for (int j = 0; j < rows; ++j) {
    for (int i = 0; i < count; ++i) {
      // The ring above row j, wrapped around by the number of rings. With 36 closed rows, row 35
      // gets high = 36 % 36 * 36 = 0. An open band has rows + 1 rings and never wraps.
      int const next = (i + 1) % count, low = j * count, high = (j + 1) % int(pnts.size() / count) * count;
      triangles.push_back({low + i, low + next, high + next});
      triangles.push_back({low + i, high + next, high + i});
    }
  }
  return makeMesh(pnts, triangles);
}

// A panel whose back has facets of its own, between the same corners.
TEST(PlanarAreasTest, BothSidesOfAPanelAreAreas) {
  // Four triangles share the diagonal from 0 to 2, so having an edge in common doesn't yet make
  // two of them neighbours in an area. Front and back must be kept apart.
  FacetedTopology panel =
      makeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}, {0, 2, 1}, {0, 3, 2}});
  for (bool const hasFlags : {false, true}) {
    if (hasFlags) EXPECT_FALSE(GPolyMeshUtil::setEdgeVisFlags(panel));
    Areas const areas(panel);
    EXPECT_TRUE(areas.isComplete);
    ASSERT_EQ(areas.loops.size(), 2);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(areas.loops[i][0].size(), 4);
  }
  for (int i = 0; i < 4; ++i) EXPECT_EQ(std::popcount(unsigned(panel.getEdgeFlags(i))), 2);  // the diagonals are hidden
}

TEST(PlanarAreasTest, TheHoleOfARingComesFirst) {
  // s from 0 to 1 gives radii from 1 to 2, with two rings in between that must vanish from the
  // result.
  auto const flat = [](double angle, double s) { return (1 + s) * XYZ(std::cos(angle), std::sin(angle), 0); };
  Areas const areas(makeRing(7, 3, /*isClosed=*/false, flat));
  EXPECT_TRUE(areas.isComplete);
  ASSERT_EQ(areas.loops.size(), 1);
  ASSERT_EQ(areas.loops[0].size(), 2);
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(areas.loops[0][i].size(), 7);
    // Loop 0 has radius 1, the hole, and loop 1 has radius 2.
    for (auto const& pnt : areas.loops[0][i]) EXPECT_NEAR(vecLength(pnt), i + 1, 1e-9);
  }
}

TEST(PlanarAreasTest, AcrossHiddenEdgesAnAreaMayBend) {
  auto const tube = [](double angle, double s) { return XYZ(std::cos(angle), std::sin(angle), s); };
  FacetedTopology mesh = makeRing(36, 1, /*isClosed=*/false, tube);
  // With every flag 0 all edges are hidden, and the sides join although each is turned by 10
  // degrees against the next.
  mesh.createEdgeFlags(0);
  EXPECT_EQ(Areas(mesh).loops.size(), 1);
  // Facet 0 is {0, 1, 37}, and bit 1 is its edge from 1 to 37. Facet 20 has the upright edge from
  // 11 to 47 there. Two such cuts are needed to part a closed tube into two pieces.
  mesh.setEdgeFlags(0, 2);  // two upright edges are drawn
  mesh.setEdgeFlags(20, 2);
  EXPECT_EQ(Areas(mesh).loops.size(), 2);
  // Without flags the angle of 30 degrees between the sides keeps them apart.
  EXPECT_EQ(Areas(makeRing(12, 1, /*isClosed=*/false, tube)).loops.size(), 12);
}

TEST(PlanarAreasTest, AnAreaThatClosesOnItselfBothWaysIsRefused) {
  auto const torus = [](double angle, double s) {
    double const r = 5 + std::cos(TWO_PI * s);
    return XYZ(r * std::cos(angle), r * std::sin(angle), std::sin(TWO_PI * s));
  };
  // With all edges hidden, the torus has neither a border nor a drawn edge at which a loop could
  // run.
  FacetedTopology mesh = makeRing(36, 36, /*isClosed=*/true, torus);
  mesh.createEdgeFlags(0);
  EXPECT_FALSE(Areas(mesh).isComplete);
}

TEST(MeshCleanUpTest, EdgesBetweenParallelTrianglesAreHidden) {
  FacetedTopology mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {2, 1, 3}});
  // False means that the mesh had no flags and got them now. With flags already there the call
  // returns true and leaves them alone, as the 7 below shows.
  EXPECT_FALSE(GPolyMeshUtil::setEdgeVisFlags(mesh));
  // Bit i is the edge from corner i to the next. In {0, 1, 2} the shared edge is bit 1, which
  // leaves 1 + 4 = 5; in {2, 1, 3} it is bit 0, which leaves 2 + 4 = 6.
  EXPECT_EQ(mesh.getEdgeFlags(0), 5);
  EXPECT_EQ(mesh.getEdgeFlags(1), 6);
  mesh.setEdgeFlags(0, 7);
  EXPECT_TRUE(GPolyMeshUtil::setEdgeVisFlags(mesh));
  EXPECT_EQ(mesh.getEdgeFlags(0), 7);
}

TEST(MeshCleanUpTest, FlatTrianglesArePeeledOffTheBorder) {
  // Below the triangle on top hang two slivers, and one that is upright.
  double const pnts[][3] = {{0, 0, 0}, {4, 0, 0}, {2, 3, 0}, {2, -1e-6, 0}, {1, -2e-6, 0}, {3, 1.5, 5}};
  // Flat means flat in plan: {1, 5, 2} rises to z = 5, but (3, 1.5) is the middle of the side from
  // 1 to 2, so it has no area seen from above.
  Arr<int[3]> triangles = makeTriangles({{3, 0, 4}, {0, 3, 1}, {0, 1, 2}, {1, 5, 2}});
  GPolyMeshUtil::discardDegenerateBoundaryTriangles(pnts, triangles);
  ASSERT_EQ(triangles.size(), 1);
  EXPECT_EQ(Indices(triangles[0], triangles[0] + 3), (Indices{0, 1, 2}));
  // All sides of the last triangle are now on the border, but it has an area and stays.
  GPolyMeshUtil::discardDegenerateBoundaryTriangles(pnts, triangles);
  EXPECT_EQ(triangles.size(), 1);
}

TEST(MeshCleanUpTest, VerticesInThePlaneOfTheirNeighboursCanGo) {
  // A grid of 4 x 3 points with two inner ones, 5 and 6, next to each other.
  GPolyMesh mesh;
  FacetedTopology& topology = *mesh.getFacetedTopologyForWrite();
  for (int i = 0; i < 12; ++i) topology.addPoint(XYZ(i % 4, i / 4, 0));
  for (int j = 0; j < 2; ++j) {
    // i is the lower left point of a square, and i + 5 the one diagonally across, as rows have 4
    // points.
    for (int i = 4 * j; i < 4 * j + 3; ++i) {
      int const lower[3] = {i, i + 1, i + 5}, upper[3] = {i, i + 5, i + 4};
      topology.addFacet(lower);
      topology.addFacet(upper);
    }
  }
  Arr<bool> flags;
  // Both inner points lie in the plane of their neighbours, but only one of two adjacent ones is
  // marked, as taking out 5 changes the surroundings of 6.
  EXPECT_EQ(GPolyMeshUtil::findInsignificantMeshVerts(&mesh, 0.01, flags), 1);
  ASSERT_EQ(flags.size(), 12);
  EXPECT_TRUE(flags[5]);
  (void)topology.setPoint(5, XYZ(1, 1, 0.1), nullptr, false, nullptr);
  // Point 5 now stands out by 0.1, more than the tolerance of 0.01. It is also a neighbour of 6,
  // whose surroundings are no longer flat either.
  EXPECT_EQ(GPolyMeshUtil::findInsignificantMeshVerts(&mesh, 0.01, flags), 0);
}

TEST(MeshCleanUpTest, NeighboursOnOneLineHaveNoPlane) {
  // Both sides of a triangle.
  GPolyMesh mesh;
  *mesh.getFacetedTopologyForWrite() = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 1}});
  Arr<bool> flags;
  // No vertex is on a border here, but each has just two neighbours, and two points don't fix a
  // plane.
  EXPECT_EQ(GPolyMeshUtil::findInsignificantMeshVerts(&mesh, 0.01, flags), 0);
}

}
