/*
 * Checks that a mesh of triangles keeps its structure while edges are swapped, unlinked and merged
 * away. The tests build it from the corners of each triangle and the triangles beyond its sides,
 * change it, and then compare edge numbers, face loops and the result of checkValidity(). The last
 * test counts the reports of refused calls instead.
 */
#include "Triangulation/creasing/WingedEdgeDataStructure.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"

namespace {

// Two triangles over the side from 0 to 2, which is edge 2.
WingedEdgeDataStructure makeSquare() {
  // Entry k of beyond is the triangle across the side from corner k to the next corner, or -1 at
  // the border. For triangle 0 the third side, from 2 to 0, leads to triangle 1.
  int const corners[2][3] = {{0, 1, 2}, {0, 2, 3}}, beyond[2][3] = {{-1, -1, 1}, {0, -1, -1}};
  Arr<int[3]> triangles, neighbours;
  for (int t = 0; t < 2; ++t) {
    triangles.append(corners[t]);
    neighbours.append(beyond[t]);
  }
  return {4, triangles, neighbours};
}

TEST(WingedEdgeDataStructure, SwapsAndRemovesDiagonal) {
  WingedEdgeDataStructure square = makeSquare();
  ASSERT_EQ(square.getEdges().size(), 5);
  EXPECT_EQ(square.getEdgeId(0, 2), 2);
  EXPECT_EQ(square.getNumEdgesConnectedToVertex(0), 3);
  EXPECT_EQ(square.getNumEdgesConnectedToVertex(1), 2);

  square.swapEdge(2);
  EXPECT_EQ(square.checkValidity(), ERR_SUCCESS);
  // The edge keeps its number while its ends change from 0 and 2 to 1 and 3.
  EXPECT_EQ(square.getEdgeId(3, 1), 2);
  DbgReportCapture reports;
  EXPECT_EQ(square.getEdgeId(0, 2), -1);
  EXPECT_EQ(reports.count("Could not find edge in WingedEdgeDataStructure::getEdgeId()"), 1);

  int removedFace;
  EXPECT_EQ(square.deLinkEdge(2, &removedFace), ERR_SUCCESS);
  EXPECT_EQ(removedFace, 1);
  EXPECT_EQ(square.getNumLoops(1), 0);
  Arr<Arr<int>> loops;
  EXPECT_EQ(square.getFaceLoops(0, loops), ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 1);
  EXPECT_EQ(loops[0].size(), 4);
  // The edge is unlinked already: the call still succeeds, and -1 says that no face went.
  EXPECT_EQ(square.deLinkEdge(2, &removedFace), ERR_SUCCESS);
  EXPECT_EQ(removedFace, -1);
}

// Of the triangles between an outer and an inner square, the last border to go has the one face left on both sides.
TEST(WingedEdgeDataStructure, MergedRingHasTwoLoops) {
  Arr<int[3]> triangles, neighbours;
  for (int i = 0; i < 4; ++i) {
    int const next = (i + 1) % 4;
    int const corners[2][3] = {{i, next, 4 + next}, {i, 4 + next, 4 + i}};
    // (2 * i + 6) % 8 is triangle 2 * i - 2 with wrap-around: for i = 0 it gives 6 instead of a
    // negative number.
    int const beyond[2][3] = {{-1, 2 * next + 1, 2 * i + 1}, {2 * i, -1, (2 * i + 6) % 8}};
    for (int t : {0, 1}) {
      triangles.append(corners[t]);
      neighbours.append(beyond[t]);
    }
  }
  WingedEdgeDataStructure ring(8, triangles, neighbours);
  ASSERT_EQ(ring.checkValidity(), ERR_SUCCESS);
  ASSERT_EQ(ring.getEdges().size(), 16);
  Arr<int> marks(16), removedFaces, removedEdges;
  for (int i = 0; i < 4; ++i)
    for (int inner : {4 + i, 4 + (i + 1) % 4})
      ASSERT_EQ(ring.mergeTwoFaces(ring.getEdgeId(i, inner), marks, removedFaces, removedEdges), ERR_SUCCESS);
  // Seven merges turn eight triangles into one face. The eighth border takes no face with it but
  // still counts as a removed edge.
  EXPECT_EQ(removedFaces.size(), 7);
  EXPECT_EQ(removedEdges.size(), 8);
  ASSERT_EQ(ring.removeEdgesAndFaces(marks, removedFaces, removedEdges), ERR_SUCCESS);
  EXPECT_EQ(ring.checkValidity(), ERR_SUCCESS);
  Arr<Arr<int>> loops;
  ASSERT_EQ(ring.getFaceLoops(0, loops), ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 2);
  EXPECT_TRUE(loops[0].size() == 4 && loops[1].size() == 4);
}

TEST(WingedEdgeDataStructure, RefusesBadInput) {
  WingedEdgeDataStructure square = makeSquare();
  // The square has five edges and two faces, so four marks and one flag are each one too few.
  Arr<int> marks(4);
  Arr<bool> const discard(1);
  DbgReportCapture reports;
  EXPECT_EQ(square.removeMarkedEdges(marks, 0), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(square.removeDiscardedFaces(marks, discard), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(square.deLinkInternalEdgesAndSplitFaceLoop(2), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(square.getEdgeId(4, 0), -1);
  EXPECT_EQ(square.getNumEdgesConnectedToVertex(-1), 0);
  EXPECT_EQ(reports.get().size(), 5);
}

}
