/*
 * Merges neighbouring faces that lie on one surface and counts what is left. One body is a box
 * with a divided top; the others are rows of four squares, made anew by the fixture for each test.
 * The rows show how two optional sets steer the merging: candidates limit which faces take part,
 * while targets also take in neighbours outside their set.
 */
#include <gtest/gtest.h>

#include "topology/SampleSolids.h"

namespace {

// A row of unit squares on z = 0.
Owner<Geometry> makeRow(int numSquares) {
  std::vector<XYZ> corners;
  for (int i = 0; i <= numSquares; ++i) {
    for (double y : {0.0, 1.0}) corners.emplace_back(i, y, 0);
  }
  std::vector<CornerLoops> faces;
  // Corners come in pairs, 2i at y = 0 and 2i + 1 at y = 1. Square 1 is 2, 4, 5, 3,
  // counter-clockwise as seen from above.
  for (int i = 0; i < numSquares; ++i) faces.push_back({{2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1}});
  return makePolyhedron(corners, faces);
}

struct MergeCoincFacesTest : testing::Test {
  Owner<Geometry> const row = makeRow(4);
  crs::Set<Face*> pick(std::initializer_list<int> indices) const {
    crs::Set<Face*> faces;
    for (int i : indices) faces.insert(getFace(*row, i));
    return faces;
  }
};

TEST(MergeCoincFacesOfBodyTest, NeighboursOnOneSurfaceBecomeOneFace) {
  // A box with its top in two halves, and the edges beside them.
  Owner<Geometry> const box = makePolyhedron(
      {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}, {0, 0, 1}, {2, 0, 1}, {2, 1, 1}, {0, 1, 1}, {1, 0, 1}, {1, 1, 1}},
      {{{0, 3, 2, 1}},
       {{4, 8, 9, 7}},
       {{8, 5, 6, 9}},
       {{0, 1, 5, 8, 4}},
       {{1, 2, 6, 5}},
       {{2, 3, 7, 9, 6}},
       {{3, 0, 4, 7}}});
  EXPECT_EQ(box->mergeCoincFaces(/*mergeEdges=*/true), ERR_SUCCESS);
  EXPECT_EQ(box->getNumActiveFaces(), 6);
  Arr<Edge*> edges;
  box->getEdges(edges, /*activeOnly=*/true);
  // Of 15 edges, the one between the halves goes, and the two edges cut at x = 1 become whole
  // again: 15 - 1 - 2 = 12.
  EXPECT_EQ(edges.size(), 12);
}

TEST_F(MergeCoincFacesTest, OnlyCandidatesMerge) {
  crs::Set<Face*> const one = pick({1}), two = pick({1, 2});
  // A single candidate finds no partner, though its neighbours lie on the same plane.
  EXPECT_EQ(row->mergeCoincFaces(/*mergeEdges=*/false, &one), ERR_SUCCESS);
  EXPECT_EQ(row->getNumActiveFaces(), 4);
  EXPECT_EQ(row->mergeCoincFaces(/*mergeEdges=*/false, &two), ERR_SUCCESS);
  EXPECT_EQ(row->getNumActiveFaces(), 3);
}

TEST_F(MergeCoincFacesTest, TargetsAbsorbTheOthers) {
  crs::Set<Face*> targets = pick({1, 2});
  EXPECT_EQ(row->mergeCoincFaces(/*mergeEdges=*/false, /*candidates=*/nullptr, &targets), ERR_SUCCESS);
  EXPECT_EQ(row->getNumActiveFaces(), 1);
  // The set is updated during the merge: it ends up with the surviving face and no pointer to the
  // absorbed one.
  ASSERT_EQ(targets.size(), 1u);
  EXPECT_TRUE((*targets.begin())->isActive());
}

}
