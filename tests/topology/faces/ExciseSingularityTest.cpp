/*
 * Cuts the pole of a cone sector out of its face and checks that unsuitable requests are refused
 * with their own report. Both tests update the envelope with its loops before they call the
 * excision.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

TEST(ExciseSingularityTest, OnlyCornersAtPolesAreCutOff) {
  Owner<Geometry> const cone = makeConeSector();
  Face* const face = getFace(*cone, 0);
  face->updateEnvelope(/*updateLoops=*/true);
  struct {
    UV pnt;
    double neighborhood;
    Err err;
    char const* warning;
  } const cases[] = {
      {{0, 0}, 0, ERR_BAD_ARGUMENTS, "Invalid input for Face::exciseSingularity."},
      {{0, 0.5}, 0.1, ERR_BAD_ARGUMENTS, "Input point is not singular!"},
      {{0, 0}, cone->getVertexTol(), ERR_BAD_ARGUMENTS, "Input neighborhood is too small."},
      {{0, 0}, 50, ERR_FAILURE, "Excision neighborhood is too large."},
  };
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    EXPECT_EQ(face->exciseSingularity(cone.get(), test.pnt, test.neighborhood), test.err);
    EXPECT_EQ(reports.count(test.warning), 1) << test.warning;
  }
  // After four refusals there are three edges, while a successful cut leaves four in the loop.
  EXPECT_EQ(cone->allEdgeCount(), 3);
}

TEST(ExciseSingularityTest, TheBoundaryPassesThePole) {
  Owner<Geometry> const cone = makeConeSector();
  Face* const face = getFace(*cone, 0);
  face->updateEnvelope(/*updateLoops=*/true);
  double const area = std::abs(face->computeArea(/*allowNegative=*/true));
  ASSERT_EQ(face->exciseSingularity(cone.get(), UV(0, 0), 0.25), ERR_SUCCESS);
  EXPECT_EQ(getLoopTags(*cone)[0].size(), 5);  // the tag of the face and four edges
  double const cutOff = area - std::abs(face->computeArea(/*allowNegative=*/true));
  // Area grows with the square of the distance from the pole, so a cut at 0.25 takes 0.0625 of
  // this sector.
  EXPECT_NEAR(cutOff, area * 0.25 * 0.25, 1e-6);
  // The pole is at the origin, so the length of a point is its distance from it.
  for (BoundaryPnt const& pnt : getBoundary(face)) EXPECT_GE(pnt.pnt.length(), 0.25 - 1e-6);
}

}
