/*
 * Finds and closes jumps of whole periods between consecutive edges of a face on a cylinder. The
 * tests shift edges in the parameter plane, then expect the gap to be measured or the loop to be
 * put back where it was.
 */
#include "faceops/repair/PeriodicityGaps.h"

#include <gtest/gtest.h>

#include "topology/SampleSolids.h"

namespace {

struct HalfCylinder {
  Owner<Geometry> geom = makeCylinder(2, 3);
  Face* face = getFace(*geom, 0);
  Edge* first = face->getFirstLoop()->first();
  Edge* second = first->next(face);

  // The shift applies to the coordinates on this face's side, not to those for the face beyond the
  // edge.
  void move(Edge* edge, double shift) {
    int const side = edge->getSide(face);
    for (int i = 0; i < edge->numPnts(); ++i) edge->getPnt(i)[side][0] += shift;
  }
};

TEST(PeriodicityGapsTest, OnlyWholePeriodsAreGaps) {
  struct {
    double shift;  // of the second edge, in periods
    Err err;
    bool exists;
    // The gap undoes the shift, so its sign is the opposite: a shift of 1 gives -1. Half a period
    // is still no gap, 0.6 is a failure that sets exists nevertheless, and an excess of 1e-10 is
    // tolerated.
    double gap;
  } const cases[] = {
      {0, ERR_SUCCESS, false, 0},         {1, ERR_SUCCESS, true, -1},         {-1, ERR_SUCCESS, true, 1},
      {-2, ERR_SUCCESS, true, 2},         {0.5, ERR_SUCCESS, false, 0},       {0.6, ERR_FAILURE, true, 0},
      {1 + 1e-10, ERR_SUCCESS, true, -1}, {1 - 1e-10, ERR_SUCCESS, true, -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.shift);
    HalfCylinder sample;
    sample.move(sample.second, test.shift * TWO_PI);
    bool exists;
    double gap;
    EXPECT_EQ(existsPeriodicityGap(sample.first, sample.second, sample.face, 0, TWO_PI, &exists, &gap), test.err);
    EXPECT_EQ(exists, test.exists);
    EXPECT_NEAR(gap, test.gap * TWO_PI, 1e-8);
  }
}

TEST(PeriodicityGapsTest, LoopsAreClosedAgain) {
  HalfCylinder sample;
  Envelope before, after;
  EXPECT_EQ(sample.face->getEnvelope(&before), ERR_SUCCESS);
  sample.move(sample.second, TWO_PI);
  // The second edge is now a period too far on and the third a period too far back. The first
  // stays in place, so the corrected loop should fill the old envelope.
  sample.move(sample.second->next(sample.face), -TWO_PI);
  EXPECT_EQ(correctEdgesForPeriodicity(sample.face, /*updateFaceEnvelope=*/true), ERR_SUCCESS);
  EXPECT_EQ(sample.face->getEnvelope(&after), ERR_SUCCESS);
  EXPECT_TRUE(vecAlmostEqual2d(before[0], after[0]) && vecAlmostEqual2d(before[1], after[1]));
}

}
