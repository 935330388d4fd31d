/*
 * Tests the lines drawn for a set of faces, with and without merging the sides that faces share.
 * The sets go through the factory, and the resulting group is checked for its number of lines,
 * their tags and their ends.
 */
#include <gtest/gtest.h>

#include "builders/SampleFaceSets.h"
#include "builders/tessellated/TessShapeFactory.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GGroup.h"

namespace {

XYZ const A(0, 0, 0), B(1, 0, 0), C(0, 1, 0), D(1, 1, 0);

TEST(FaceSetWireframeTest, SharedEdgesAreDrawnOnce) {
  double const nan = std::nan("");
  struct {
    char const* name;
    std::vector<std::vector<Polygon3d>> faces;
    // Two triangles have 3 + 3 sides, and merging saves the common one: 5. A side of 0.001 is left
    // out in both modes. A point that is not a number costs its two sides, 3 + 2 = 5, and the
    // common side is then drawn twice even when merging is asked for.
    int lineCount, sharedLineCount;
  } const cases[] = {
      {"two triangles", {{{A, B, C}}, {{B, D, C}}}, 6, 5},
      {"short side", {{{A, B, {1, 0.001, 0}, C}}}, 3, 3},
      {"two points", {{{A, B}}}, 2, 2},
      {"two points, twice", {{{A, B}}, {{B, A}}}, 4, 1},
      {"a point that is none, which can't be merged", {{{A, B, C}}, {{B, D, {nan, 0, 0}, C}}}, 5, 5},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    for (bool const withSharedEdges : {false, true}) {
      Owner<GGroup> lines;
      ASSERT_EQ(TessShapeFactory::constructWireFrameForFaceSet(makeFaceSet(c.faces), lines, withSharedEdges),
                ERR_SUCCESS);
      int const count = withSharedEdges ? c.sharedLineCount : c.lineCount;
      ASSERT_EQ(lines->numSubNodes(), count);
      // Tags count from 1 in the order of the lines.
      EXPECT_EQ(lines->getSubNode(count - 1)->getTag(), count);
    }
  }
}

TEST(FaceSetWireframeTest, MergedPointsMeetInTheirAverage) {
  // The two points are 2e-5 apart, close enough to merge, and so meet 1e-5 from each.
  XYZ const nearB = B + XYZ(2e-5, 0, 0), meeting = B + XYZ(1e-5, 0, 0);
  Owner<GGroup> lines;
  ASSERT_EQ(TessShapeFactory::constructWireFrameForFaceSet(makeFaceSet({{{A, B, C}}, {{nearB, D, {2, 0, 0}}}}), lines,
                                                           /*withSharedEdges=*/true),
            ERR_SUCCESS);
  ASSERT_EQ(lines->numSubNodes(), 6);
  int meetingCount = 0;
  for (int i = 0; i < 6; ++i) {
    XYZ from, to;
    static_cast<GCurve const*>(lines->getSubNode(i))->getEnds(from, to);
    meetingCount += (vecDist(from, meeting) < 1e-12) + (vecDist(to, meeting) < 1e-12);
  }
  // Two sides of each triangle end at the merged point.
  EXPECT_EQ(meetingCount, 4);
}

TEST(FaceSetWireframeTest, SetsWithoutEdgesAreRefused) {
  Owner<GGroup> lines;
  // No faces, faces without loops, and a loop of a single point.
  for (auto const& faces : {std::vector<std::vector<Polygon3d>>{}, {{}, {}}, {{{A}}}}) {
    EXPECT_EQ(TessShapeFactory::constructWireFrameForFaceSet(makeFaceSet(faces), lines, /*withSharedEdges=*/false),
              ERR_BAD_ARGUMENTS);
    // The caller gets an empty group even when the call fails.
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->numSubNodes(), 0);
  }
}

}
