// The vertices and intersection edges of two solids.
#include <gtest/gtest.h>

#include <numbers>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleIntersectionGraph.h"
#include "booleans/solid/SampleTextSolids.h"
#include "topology/SampleRevolutions.h"

namespace {

constexpr double PI_EXACT = std::numbers::pi;

// About the z axis, and along x at a distance from it. The seams of each look along the axis of the other.
Owner<Geometry> makeUprightCylinder() { return place(makeCylinder(1, 6), {0, 0, -3}); }
// The cylinder's own axis becomes x and starts at x = -3, so with its length of 6 it reaches
// equally far to both sides of the z axis.
Owner<Geometry> makeCylinderAcross(double radius, double y) {
  return place(makeCylinder(radius, 6), {-3, y, 0}, {0, 0, 1}, {0, -1, 0}, {1, 0, 0});
}

// Adds up 200 chords at even steps of the parameter, so a curved edge comes out a little short: a
// half circle of radius 1 by about 3e-5, well below the 1e-3 that the sum of the lengths may be
// off.
double getLength(Edge const& edge) {
  constexpr int NUM_STEPS = 200;
  double length = 0;
  XYZ last, next;
  for (int i = 0; i <= NUM_STEPS; ++i, last = next) {
    EXPECT_EQ(edge.evalxyz(double(i) / NUM_STEPS, next, nullptr, nullptr), ERR_SUCCESS);
    if (i > 0) length += vecDist(last, next);
  }
  return length;
}

// Where faces of both solids touch, each pair of faces that meets there has an edge of its own, but for faces that look at
// each other.
TEST(IntersectionGraphTest, FacesMeetAlongEdgesBetweenVertices) {
  struct {
    char const* name;
    Owner<Geometry> first, second;
    int numVertices, numTangencies, numEdges;
    // Boxes that overlap in a unit cube give six edges of length 1. A shared unit face gives 4
    // sides times 3 pairs of faces, so 12. Two cylinders of radius 1 cross in ellipses with half
    // axes 1 and sqrt(2), each 7.6404 long, so 15.2808 together.
    double length;
  } cases[] = {
      {"boxes that overlap at a corner", makeBoxBetween({0, 0, 0}, {2, 2, 2}), makeBoxBetween({1, 1, 1}, {3, 3, 3}), 6,
       0, 6, 6},
      {"a cylinder through a block", makeBoxBetween({-2, -2, 0}, {2, 2, 4}), place(makeCylinder(1, 6), {0, 0, -1}), 4,
       0, 4, 4 * PI_EXACT},
      {"boxes that share a face", makeBox(), makeBoxBetween({1, 0, 0}, {2, 1, 1}), 4, 0, 12, 12},
      {"boxes that share a part of a face", makeBox(), makeBoxBetween({1, -1, -1}, {2, 0.75, 0.75}), 4, 0, 4, 3},
      {"a cylinder on another, up to its rim", makeCylinder(), place(makeCylinder(0.5), {0, 0.5, 1}), 3, 0, 3,
       PI_EXACT},
      {"cylinders that touch from inside", makeCylinder(), place(makeCylinder(0.5), {0, 0.5, 0.5}), 4, 0, 4,
       PI_EXACT + 0.5},
      {"cylinders that cross in two ellipses", makeUprightCylinder(), makeCylinderAcross(1, 0), 4, 2, 8, 15.2808},
      {"cylinders that cross in a figure of eight", makeUprightCylinder(), makeCylinderAcross(0.5, 0.5), 6, 1, 8,
       7.9428},
      {"apart, though the boxes overlap", makeSphere(1), makeBoxBetween({0.7, 0.7, 0.7}, {2, 2, 2}), 0, 0, 0, 0},
  };
  // Not const, because the solids are moved out of the case into the graph.
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    IntersectionGraph graph(std::move(c.first), std::move(c.second));
    ASSERT_EQ(graph.build(), ERR_SUCCESS);
    EXPECT_EQ(graph.controller.m_numVertices, c.numVertices);
    // Tangencies are stored along with the vertices but left out of m_numVertices: the two
    // ellipses give 4 there and 4 + 2 = 6 here.
    EXPECT_EQ(graph.controller.m_vertices.size(), c.numVertices + c.numTangencies);
    std::vector<Edge*> const edges = graph.getIntEdges();
    EXPECT_EQ(int(edges.size()), c.numEdges);
    double length = 0;
    for (Edge const* edge : edges) length += getLength(*edge);
    EXPECT_NEAR(length, c.length, 1e-3);
  }
}

TEST(IntersectionGraphTest, ClosedCurvesThatNoEdgeCrossesAreRefused) {
  struct {
    char const* name;
    Owner<Geometry> first, second;
    // True where two faces meet in a loop that has no vertex to start from. A sphere of radius 1
    // cut at y = 0.8 gives a circle of radius 0.6, at 0.9998 one of just 0.02. It is false where
    // the solids only touch or stay apart: the corners of the bar are 0.922 from the axis of the
    // torus, whose hole has radius 1.
    bool isRefused;
  } cases[] = {
      {"a sphere dents a plate", makeSphere(1), makeBoxBetween({-2, 0.8, -2}, {2, 2, 2}), true},
      {"a plate is dented", makeBoxBetween({-2, 0.8, -2}, {2, 2, 2}), makeSphere(1), true},
      {"a dent between the points of a grid", makeSphere(1), makeBoxBetween({-2, 0.9998, -2}, {2, 2, 2}), true},
      {"a sphere touches a plate", makeSphere(1), makeBoxBetween({-2, 1, -2}, {2, 2, 2}), false},
      {"a torus misses a bar in its hole", makeTorus(2, 1), makeBoxBetween({-0.2, -0.9, -3}, {0.2, 0.9, 3}), false},
      {"cylinders graze", makeUprightCylinder(), makeCylinderAcross(1, 1.95), true},
      {"cylinders touch", makeUprightCylinder(), makeCylinderAcross(1, 2), false},
      {"a pipe in a pipe", makeUprightCylinder(), place(makeCylinder(0.5, 2), {0, 0, -1}), false},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    // A capture for each case keeps a report from being counted again in the next one.
    DbgReportCapture const reports;
    IntersectionGraph graph(std::move(c.first), std::move(c.second));
    EXPECT_EQ(graph.build(), c.isRefused ? ERR_FAILURE : ERR_SUCCESS);
    EXPECT_EQ(reports.count("meet in a closed curve"), c.isRefused ? 1 : 0);
    // This holds for refused cases as well: a failed build must not leave edges behind.
    EXPECT_TRUE(graph.getIntEdges().empty());
  }
}

// A pipe and its bend all but touch, so that traces end at one tangency after the other.
TEST(IntersectionGraphTest, TracesThatGetNowhereAreGivenUp) {
  TaggedSolid pipe = makeSolid(
      "cylinder 3.77787 56.31786 3.89973 -0.98857269550506277 0.15074490273921132 0 -0.15074490273921134 "
      "-0.98857269550506288 0 0.0833333 6.0000038712070856");
  TaggedSolid bend = makeSolid(
      "revolution -2.15357 57.22233 3.64973 -0.15074439817842564 -0.98857277244410502 0 45 2 "
      "arc -2.15357 57.22233 3.9830633 -2.141007971843278 57.304711031417924 3.89973 "
      "arc -2.15357 57.22233 3.8163967 -2.1661320281567225 57.13994896858209 3.89973");
  IntersectionGraph graph(std::move(pipe.m_geom), std::move(bend.m_geom));
  EXPECT_EQ(graph.build(), ERR_FAILURE);
  // The error alone wouldn't tell a trace that was given up early from one that piled up vertices
  // before it failed.
  EXPECT_LT(graph.controller.m_vertices.size(), 100);
}

TEST(IntersectionGraphTest, QueriesStopAtATransverseCrossing) {
  struct {
    char const* name;
    Owner<Geometry> first, second;
    bool isTransverse;
  } cases[] = {
      {"an edge pierces a face", makeBoxBetween({0, 0, 0}, {2, 2, 2}), makeBoxBetween({1, 1, 1}, {3, 3, 3}), true},
      {"faces touch", makeBox(), makeBoxBetween({1, 0.25, 0.25}, {2, 0.75, 0.75}), false},
      {"an edge touches a cylinder", makeUprightCylinder(), makeBoxBetween({-1, 1, -1}, {1, 2, 1}), false},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    IntersectionGraph graph(std::move(c.first), std::move(c.second));
    // Starts as the wrong answer, so that a call which leaves it untouched fails the test.
    bool isTransverse = !c.isTransverse;
    EXPECT_EQ(graph.controller.findVertices(/*transverseTest=*/true, &isTransverse), ERR_SUCCESS);
    EXPECT_EQ(isTransverse, c.isTransverse);
  }
}

TEST(IntersectionGraphTest, NodesWithoutABoxFailTheSearch) {
  // The boxes overlap, so the search has faces and edges to compare and can't end early for lack
  // of candidates.
  IntersectionGraph graph(makeBox(), makeBoxBetween({0.5, 0.5, 0.5}, {2, 2, 2}));
  DbgReportCapture const reports;
  // Just the boxes of the faces are gone at first. Those of the edges are still there, so the
  // complaint has to be about a face.
  graph.controller.m_faceOutlines.clear();
  EXPECT_EQ(graph.controller.findVertices(/*transverseTest=*/false, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("Face has uncomputed Bbox"), 1);
  // Now both kinds are gone, and the missing box of an edge must be reported. The count of 1 also
  // shows that the search stops at the first one instead of complaining about each edge.
  graph.controller.m_edgeOutlines.clear();
  EXPECT_EQ(graph.controller.findVertices(/*transverseTest=*/false, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("Edge has uncomputed Bbox"), 1);
}

}
