/*
 * Checks how overlapsFaceInProjection classifies a rectangle against a face, with the quick and
 * the exact comparison. The rectangle is passed as two opposite corners, and the answer says
 * whether it lies apart from the face, wholly on it, or partly on it. The quick answers show that
 * holes are left out of account there, so the two modes are expected to differ around a hole.
 */
#include "booleans/faceBooleans/FaceOverlapInProjection.h"

#include <gtest/gtest.h>

#include "topology/SampleSolids.h"

namespace {

TEST(FaceOverlapInProjectionTest, RectanglesAreComparedWithAFrame) {
  struct {
    char const* name;
    UV low, high;
    // The hole spans 3 to 7 both ways. From 4 to 6 a rectangle is inside the outline, which is all
    // the quick mode looks at, but exactly it touches nothing. A hole that lies wholly within the
    // rectangle doesn't turn CSR_WHOLE_A into CSR_POINTS.
    CompareSetResult quick, exact;
  } const cases[] = {
      {"apart", {20, 0}, {21, 1}, CSR_DISJOINT, CSR_DISJOINT},
      {"inside", {1, 1}, {2, 2}, CSR_WHOLE_A, CSR_WHOLE_A},
      {"over the outline", {8, 8}, {12, 12}, CSR_POINTS, CSR_POINTS},
      {"over the hole's outline", {2, 4}, {5, 5}, CSR_WHOLE_A, CSR_POINTS},
      {"in the hole", {4, 4}, {6, 6}, CSR_WHOLE_A, CSR_DISJOINT},
      {"around the hole", {2, 2}, {8, 8}, CSR_WHOLE_A, CSR_WHOLE_A},
      {"around all", {-1, -1}, {11, 11}, CSR_POINTS, CSR_POINTS},
      {"inside, at a side", {1, 0}, {2, 1}, CSR_WHOLE_A, CSR_WHOLE_A},
      {"without width", {1, 1}, {1, 2}, CSR_WHOLE_A, CSR_WHOLE_A},
  };
  // Which way the face looks must make no difference to the answers.
  for (bool const looksDown : {false, true}) {
    Owner<Geometry> const frame = makeSheet({makeRectangle({0, 0}, {10, 10}), makeHole({3, 3}, {7, 7})});
    if (looksDown) Geometry::flipFaceAndEdgeLoops(getFace(*frame, 0));
    for (auto const& c : cases) {
      for (bool const quick : {false, true}) {
        SCOPED_TRACE(AString::format("%s %d %d", c.name, quick, looksDown).c_str());
        double const rectangle[2][3] = {{c.low.u, c.low.v, 5}, {c.high.u, c.high.v, 5}};
        CompareSetResult result;
        EXPECT_EQ(overlapsFaceInProjection(rectangle, getFace(*frame, 0), quick, 1e-3, &result, nullptr), ERR_SUCCESS);
        EXPECT_EQ(result, quick ? c.quick : c.exact);
      }
    }
  }
}

// All corners and middles of the rectangle lie on the boundary.
TEST(FaceOverlapInProjectionTest, RectanglesReachBeyondWhatTheyFrame) {
  // The four corners of the rectangle are corners of this outline too, but the notch from u = 2 to
  // 4 above v = 2 is missing from the face. Looking at corners alone would give CSR_WHOLE_A.
  std::vector<UV> const notched = {{0, 0}, {6, 0}, {6, 6}, {4, 6}, {4, 2}, {2, 2}, {2, 6}, {0, 6}};
  for (std::vector<UV> const& polygon : {notched, makeCircle(4, 3, {3, 3})}) {
    Owner<Geometry> const sheet = makeSheet({polygon});
    double const rectangle[2][3] = {{0, 0, 0}, {6, 6, 0}};
    CompareSetResult result;
    EXPECT_EQ(overlapsFaceInProjection(rectangle, getFace(*sheet, 0), /*quick=*/false, 1e-3, &result, nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(result, CSR_POINTS);
  }
}

TEST(FaceOverlapInProjectionTest, OnlyHorizontalFacesAreComparedExactly) {
  Owner<Geometry> const box = makeBox();
  double const rectangle[2][3] = {{0.2, 0, 0}, {0.4, 0, 0}};
  Face const* const side = getFace(*box, 2);
  CompareSetResult result;
  EXPECT_EQ(overlapsFaceInProjection(rectangle, side, /*quick=*/true, 1e-3, &result, nullptr), ERR_SUCCESS);
  // The exact comparison refuses a face that isn't horizontal, and the result then reads
  // CSR_DISJOINT.
  EXPECT_EQ(overlapsFaceInProjection(rectangle, side, /*quick=*/false, 1e-3, &result, nullptr), ERR_FAILURE);
  EXPECT_EQ(result, CSR_DISJOINT);
  EXPECT_EQ(overlapsFaceInProjection(nullptr, side, false, 1e-3, &result, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(overlapsFaceInProjection(rectangle, nullptr, false, 1e-3, &result, nullptr), ERR_BAD_ARGUMENTS);
}

}
