/*
 * Checks how the triangulations of separate faces are joined into one structure, refined and read
 * back. Vertices are numbered through all faces in the order of appending, so merge pairs and
 * insertion segments can name vertices of different faces. Tests hand faces from makeData to
 * initialize, and those with valid faces then merge or insert vertices before getTriangles reads
 * the result. Captured reports tell apart failures that share an error code.
 */
#include "MakeArr.h"
#include "solids/tessellation/TriangulationStructure.h"

#include <gtest/gtest.h>

#include <vector>

#include "basalt/diagnostics/Reports.h"

namespace {

using Triangles = std::vector<std::vector<int>>;

TriangulationData makeData(std::vector<XYZ> const& pnts, Triangles const& triangles) {
  TriangulationData data;
  for (XYZ const& pnt : pnts) data.m_vertexPoints.append(pnt);
  // Only a pointer reaches append, so each inner list must hold three indices, counted from the
  // face's own first vertex.
  for (auto const& corners : triangles) data.m_triangleVertIndices.append(corners.data());
  return data;
}

Triangles getTriangles(TriangulationStructure const& structure) {
  TriangulationData data;
  EXPECT_EQ(structure.getTriangulationData(&data), ERR_SUCCESS);
  Triangles triangles;
  for (int const(&corners)[3] : data.m_triangleVertIndices) triangles.emplace_back(corners, corners + 3);
  return triangles;
}

Arr<int[2]> makePairs(std::vector<std::array<int, 2>> const& pairs) {
  Arr<int[2]> result;
  for (auto const& pair : pairs) result.append(pair.data());
  return result;
}

// One triangle with a right angle at vertex 0 and its longest side from 1 to 2, and one more face that lends its vertices.
TriangulationStructure makeRightAngle() {
  // Numbered through, the second face has vertices 3 to 6: 3 and 4 lie on the side from 0 to 1, 5
  // halves the side from 1 to 2, and 6 the one from 0 to 2.
  Arr<TriangulationData> faces;
  faces.append(makeData({{0, 0, 0}, {3, 0, 0}, {0, 4, 0}}, {{0, 1, 2}}));
  faces.append(makeData({{1, 0, 0}, {2, 0, 0}, {1.5, 2, 0}, {0, 2, 0}}, {{0, 1, 2}, {0, 2, 3}}));
  TriangulationStructure structure;
  EXPECT_EQ(structure.initialize(&faces), ERR_SUCCESS);
  return structure;
}

TEST(TriangulationStructureTest, MergedVerticesAreOne) {
  Arr<TriangulationData> faces;
  faces.append(makeData({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}));
  faces.append(makeData({{0, 1, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}));
  faces.append(makeData({{1, 0, 0}, {2, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}));
  TriangulationStructure structure;
  ASSERT_EQ(structure.initialize(&faces), ERR_SUCCESS);
  // Vertices 2 and 3 become one, as do 1, 4 and 6, and 5 and 8. The output numbers the five that
  // remain in order, so 5 becomes 3 and 7 becomes 4, and the third face's 6, 7, 8 reads 1, 4, 3.
  Arr<int[2]> const pairs = makePairs({{2, 3}, {4, 1}, {6, 4}, {5, 8}});
  ASSERT_EQ(structure.mergeVertices(&pairs), ERR_SUCCESS);
  EXPECT_EQ(getTriangles(structure), (Triangles{{0, 1, 2}, {2, 1, 3}, {1, 4, 3}}));

  // Vertex 1 already stands for others.
  DbgReportCapture const reports;
  // The second pair names one vertex twice and fails while the classes are collected.
  Arr<int[2]> const late = makePairs({{0, 1}}), twice = makePairs({{4, 4}});
  EXPECT_EQ(structure.mergeVertices(&late), ERR_FAILURE);
  EXPECT_EQ(reports.count("Merging a vertex that was a merge target."), 1);
  EXPECT_EQ(structure.mergeVertices(&twice), ERR_FAILURE);
  EXPECT_EQ(reports.count("collectEquivalenceClasses failed in solid faceting."), 1);
}

TEST(TriangulationStructureTest, TrianglesAreSplitAtInsertedVertices) {
  // Inserted vertices are listed from the segment's first end to its second: 3 lies nearer to 0,
  // so the backward segment lists 4 first. leftBackwards runs against the triangle, which passes
  // from 2 to 0.
  InsertionSegment const bottom{0, 1, makeArr({3, 4})}, bottomBackwards{1, 0, makeArr({4, 3})},
      slope{1, 2, makeArr({5})}, leftBackwards{0, 2, makeArr({6})}, elsewhere{1, 3, makeArr({4})};
  struct {
    char const* name;
    std::initializer_list<InsertionSegment> segments;
    Triangles triangles;  // the other face's come second and third
  } const cases[] = {
      {"one side", {bottom}, {{2, 0, 3}, {2, 3, 4}, {2, 4, 1}}},
      {"the other way", {bottomBackwards}, {{2, 0, 3}, {2, 3, 4}, {2, 4, 1}}},
      {"the longest first", {bottom, slope}, {{0, 1, 5}, {0, 5, 2}}},
      {"all sides", {leftBackwards, bottom, slope}, {}},
      {"no side", {elsewhere}, {{0, 1, 2}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    TriangulationStructure structure = makeRightAngle();
    Arr<InsertionSegment> const segments = makeArr(test.segments);
    ASSERT_EQ(structure.insertVertices(&segments), ERR_SUCCESS);
    Triangles triangles = getTriangles(structure);
    // Leaves the pieces of the first triangle: one stays in its place, the others come after the
    // second face's two.
    triangles.erase(triangles.begin() + 1, triangles.begin() + 3);
    if (test.segments.size() > 1) {
      // Each inserted vertex gives one more triangle, and all together still cover the first one.
      int numInserted = 0;
      for (InsertionSegment const& segment : test.segments) numInserted += segment.m_insertionVerts.size();
      EXPECT_EQ(triangles.size(), 1u + numInserted);
      double area = 0;
      for (auto const& corners : triangles) {
        XYZ const a = structure.getOutVertRefPosition(corners[0]);
        XYZ const ab = structure.getOutVertRefPosition(corners[1]) - a;
        XYZ const ac = structure.getOutVertRefPosition(corners[2]) - a;
        // Keeps the counterclockwise winding. With negative areas excluded, a flipped piece cannot
        // cancel out in the sum, which must be 3 * 4 / 2 = 6.
        EXPECT_GT(ab.x * ac.y - ab.y * ac.x, 0);
        area += (ab.x * ac.y - ab.y * ac.x) / 2;
      }
      EXPECT_NEAR(area, 6, 1e-9);
    } else {
      EXPECT_EQ(triangles, test.triangles);
    }
  }

  DbgReportCapture const reports;
  TriangulationStructure structure = makeRightAngle();
  Arr<InsertionSegment> const empty = makeArr({InsertionSegment{0, 1, {}}});
  EXPECT_EQ(structure.insertVertices(&empty), ERR_FAILURE);
  EXPECT_EQ(reports.count("numInsertionVerts is zero."), 1);
}

TEST(TriangulationStructureTest, BadFacesAreRefused) {
  std::vector<XYZ> const corners = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  // Too few vertices or no triangles stop initialize; index 3 with vertices 0 to 2 passes it and
  // comes to light in getTriangulationData.
  struct {
    TriangulationData face;
    char const* report;
    bool isLate;  // found when the triangles are read
  } const cases[] = {
      {makeData({{0, 0, 0}, {1, 0, 0}}, {{0, 1, 0}}), "Expected at least three triangulation vertices for a face.",
       false},
      {makeData(corners, {}), "No triangles.", false},
      {makeData(corners, {{0, 1, 3}}), "Inconsistency in solid faceting: outVertRefIdx is out of range.", true},
  };
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    TriangulationStructure structure;
    Arr<TriangulationData> const faces = makeArr({test.face});
    EXPECT_EQ(structure.initialize(&faces), test.isLate ? ERR_SUCCESS : ERR_FAILURE);
    TriangulationData data;
    if (test.isLate) EXPECT_EQ(structure.getTriangulationData(&data), ERR_FAILURE);
    EXPECT_EQ(reports.count(test.report), 1) << test.report;
  }
}

}
