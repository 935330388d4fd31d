/*
 * Checks distributeOffsetLoops, which assigns loops to the pieces of a face, here with one open
 * line at a time on a square of 2 by 2. An open loop has to cross the face from boundary to
 * boundary. What sticks out is cut off, and a line that ends inside or misses the face is an
 * error.
 */
#include "faceops/offsets/DistributeOffsetLoops.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

TEST(DistributeOffsetLoopsTest, OpenLoopsEndOnTheBoundary) {
  struct {
    char const* name;
    XYZ start, end;
    Err err;
    // The line from x = -1 to 4 is cut to the square between 0 and 2, which leaves 2 of its 5.
    double length;
  } const cases[] = {
      {"from side to side", {0, 1, 0}, {2, 1, 0}, ERR_SUCCESS, 2},
      {"beyond both sides", {-1, 1, 0}, {4, 1, 0}, ERR_SUCCESS, 2},
      {"beyond one side", {0, 1, 0}, {4, 1, 0}, ERR_SUCCESS, 2},
      {"ends inside", {0, 1, 0}, {1, 1, 0}, ERR_FAILURE, 0},
      {"outside", {3, 1, 0}, {4, 1, 0}, ERR_FAILURE, 0},
  };
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})});
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    OwnerArr<CurveLoop> loops;
    loops.append(new CurveLoop(/*open=*/true));
    loops[0]->append(new GLine(test.start, test.end));
    Arr<FacePieceOffsetLoops> groups;
    EXPECT_EQ(distributeOffsetLoops(getFace(*sheet, 0), sheet.get(), loops, &groups), test.err);
    // The face gets its group even on failure, just without loops. Without this ASSERT the
    // accesses below could run past the end.
    ASSERT_EQ(groups.size(), 1);
    EXPECT_EQ(groups[0].m_face, getFace(*sheet, 0));
    ASSERT_EQ(groups[0].m_loops.size(), test.err ? 0 : 1);
    EXPECT_EQ(groups[0].m_hasOpenLoop, test.err == ERR_SUCCESS);
    if (!test.err) EXPECT_NEAR(groups[0].m_loops[0]->exactLengthSlowlyComputed(), test.length, 1e-9);
  }
}

}
