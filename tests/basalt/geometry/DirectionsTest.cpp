/*
 * Checks the basic vector operations: unit vectors, tests for parallel and orthogonal directions,
 * angles and components. The tolerances are tried just below and just above their limits, and at
 * several lengths, since only directions may count. Null and dependent vectors appear throughout,
 * because each function has its own agreed answer for them.
 */
#include "basalt/geometry/Directions.h"

#include <gtest/gtest.h>

namespace {

XYZ turnedFromX(double angle) { return {std::cos(angle), std::sin(angle), 0}; }

TEST(Directions, unitFailsOnlyBelowTheZeroLength) {
  // The sevens show that a failed call leaves both outputs untouched. A length of exactly 1e-9 is
  // still accepted, while 1e-12 and infinity are not.
  double out[3] = {7, 7, 7}, length = 7;
  double const tiny[3] = {1e-12, 0, 0}, smallest[3] = {0, 1e-9, 0}, infinite[3] = {INFINITY, 0, 0};
  EXPECT_EQ(vecUnit(tiny, out, &length), ERR_SINGULAR);
  EXPECT_EQ(vecUnit(infinite, out, &length), ERR_SINGULAR);
  EXPECT_EQ(XYZ(out), XYZ(7, 7, 7));
  EXPECT_EQ(length, 7);
  EXPECT_EQ(vecUnit(smallest, out, &length), ERR_SUCCESS);
  EXPECT_EQ(XYZ(out), XYZ(0, 1, 0));
  EXPECT_EQ(length, 1e-9);
}

// The tests of one pair of directions, at the tilt between them.
TEST(Directions, tolerancesOfTheParallelAndOrthogonalTests) {
  struct Case {
    double tilt;
    // Integers rather than flags, so that multiplying by the sense gives the expected -1 for
    // opposite directions.
    int parallel, exact, approx;
  };
  // The tilts lie on both sides of three limits: 1e-9 for exact, 1e-6 for the normal test and a
  // tenth of a degree for approx. At 1.1e-9, for instance, a pair is parallel but no longer
  // exactly so.
  for (auto const& [tilt, parallel, exact, approx] :
       {Case{0, 1, 1, 1}, Case{0.9e-9, 1, 1, 1}, Case{1.1e-9, 1, 0, 1}, Case{0.9e-6, 1, 0, 1}, Case{1.1e-6, 0, 0, 1},
        Case{0.99 * TENTH_DEGREE, 0, 0, 1}, Case{1.01 * TENTH_DEGREE, 0, 0, 0}, Case{HALF_PI, 0, 0, 0}}) {
    SCOPED_TRACE(tilt);
    // Lengths don't matter.
    XYZ const a(2000, 0, 0), b = turnedFromX(tilt) * 1e-4, across = turnedFromX(HALF_PI + tilt) * 1e-4;
    for (int const sense : {1, -1}) {
      bool isExact = !exact;
      EXPECT_EQ(vecsAreParallel(a, b * sense, &isExact), sense * parallel);
      EXPECT_EQ(isExact, exact != 0);
      EXPECT_EQ(vecsAreParallelExact(a, b * sense), sense * exact);
      EXPECT_EQ(vecsAreParallelApprox(a, b * sense), sense * approx);
      EXPECT_EQ(vecsAreDependent(a, b * sense), parallel != 0);
      EXPECT_EQ(vecsAreOrthogonal(a, across * sense), parallel != 0);
      EXPECT_EQ(vecsAreOrthogonalExact(a, across * sense), exact != 0);
    }
    // A unit normal exists just where the directions are not exactly parallel.
    EXPECT_EQ(vecCrossUnit(a, b, nullptr) == ERR_SUCCESS, !exact);
  }
}

TEST(Directions, nullVectorsAreOrthogonalAndDependentButNotParallel) {
  XYZ const null, any(1, 2, 3);
  bool exact = true;
  // A null vector has no direction, so the answer is 0, and isExact has to be overwritten with
  // false.
  EXPECT_EQ(vecsAreParallel(null, any, &exact), 0);
  EXPECT_FALSE(exact);
  EXPECT_EQ(vecsAreParallelExact(any, null), 0);
  EXPECT_TRUE(vecsAreOrthogonal(any, null));
  EXPECT_TRUE(vecsAreDependent(null, any));
  EXPECT_EQ(vecAngle(null, any), 0);
}

TEST(Directions, orientedOrthogonalVectorNeverChanges) {
  double const r = std::sqrt(0.5);
  struct Case {
    XYZ from, expected;
  };
  // Except for the null case, the result is the axis of the smallest component crossed with the
  // vector, made unit. For (1, 2, 3) that is x, and x cross (1, 2, 3) is (0, -3, 2). On a tie y
  // goes before z, and z before x.
  for (auto const& [from, expected] : {
           Case{{0, 0, 1}, {1, 0, 0}}, Case{{1, 0, 0}, {0, 0, -1}}, Case{{0, 1, 0}, {-1, 0, 0}},
           Case{{0, 0, -5}, {-1, 0, 0}}, Case{{1, 1, 1}, {r, 0, -r}},          // all equal: y
           Case{{2, 1, 1 + 1e-10}, {1 / std::sqrt(5), 0, -2 / std::sqrt(5)}},  // y and z equal but for noise: y
           Case{{1, 2, 1}, {-2 / std::sqrt(5), 1 / std::sqrt(5), 0}},          // x and z equal: z
           Case{{1, 2, 3}, {0, -3 / std::sqrt(13), 2 / std::sqrt(13)}},        // x alone
           Case{{1e-12, 0, 0}, {1, 0, 0}},                                     // null
       }) {
    XYZ const ortho = getOrientedOrthoVecFrom(from);
    EXPECT_LT(vecDist(ortho, expected), 1e-9) << from.x << ' ' << from.y << ' ' << from.z;
  }
}

TEST(Directions, anglesAboutAnAxisRunCounterClockwise) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  EXPECT_NEAR(vecAngle(x, -x), PI, 1e-14);
  EXPECT_NEAR(vecAngle(x, y * 3, z), HALF_PI, 1e-14);
  // Seen from the opposite axis, the quarter turn runs the other way round and becomes three
  // quarters.
  EXPECT_NEAR(vecAngle(x, y, z * -2), 3 * HALF_PI, 1e-14);
  EXPECT_NEAR(vecAngle(x + z * 5, y - z * 7, z), HALF_PI, 1e-14);  // projected across the axis
  EXPECT_EQ(vecAngle(x, XYZ(1, -1e-17, 0), z), 0);                 // rounds to the full turn
  // Nothing of z remains once it is projected across itself, and the angle falls back to 0.
  EXPECT_EQ(vecAngle(z, x, z), 0);
}

TEST(Directions, componentsOfAVector) {
  XYZ along, across;
  double length;
  // The length is signed along the given direction: 5 upwards against a direction that points down
  // gives -5. The direction needn't be unit.
  vecDecompose(XYZ(3, 4, 5), XYZ(0, 0, -2), along, across, &length);
  EXPECT_EQ(along, XYZ(0, 0, 5));
  EXPECT_EQ(across, XYZ(3, 4, 0));
  EXPECT_EQ(length, -5);
  // Without a direction nothing lies along it, and the whole vector ends up across.
  vecDecompose(XYZ(3, 4, 5), XYZ(), along, across);
  EXPECT_EQ(along, XYZ());
  EXPECT_EQ(across, XYZ(3, 4, 5));

  double c[2] = {9, 9};
  EXPECT_EQ(findVecComponents2(XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(2, 2, 0), c), ERR_SINGULAR);
  EXPECT_EQ(c[0], 9);
  // 2 a - 3 b and a part off their plane.
  XYZ const a(1, 0, 0), b(1, 1, 0);
  // The 8 along z is orthogonal to both a and b, so it must not change the two components.
  EXPECT_EQ(findVecComponents2(a * 2 - b * 3 + XYZ(0, 0, 8), a, b, c), ERR_SUCCESS);
  EXPECT_NEAR(c[0], 2, 1e-14);
  EXPECT_NEAR(c[1], -3, 1e-14);
}

}
