/*
 * Checks the callbacks that tell on which side of a split a point of a face lies, given its
 * parameters. One compares the point with a surface in space, the other with an isoline of the
 * face's own surface, and both swap inside and outside when flipped. A callback that can't decide
 * returns an error instead of a state.
 */
#include "intersection/faceSplitting/SplitFaceCallback.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

TEST(SplitFaceCallbackTest, SurfacesHaveSides) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  // The normal comes first, then a point, so this is y = 2. With v = 3 the point is on the side
  // the normal points to, which counts as outside.
  Plane const plane(XYZ(0, 1, 0), XYZ(0, 2, 0));
  struct {
    double v;
    PntWithinState state, flippedState;
  } const cases[] = {{3, PNT_OUTSIDE, PNT_INSIDE}, {1, PNT_INSIDE, PNT_OUTSIDE}, {2, PNT_ON_BOUNDARY, PNT_ON_BOUNDARY}};
  for (auto const& test : cases) {
    for (bool const flip : {false, true}) {
      PntWithinState state;
      SplitFaceWithSurfaceCallback const callback(getFace(*sheet, 0), &plane, flip);
      ASSERT_EQ(callback.getPointPositionWithRespectToSplit(UV(1, test.v), &state), ERR_SUCCESS);
      EXPECT_EQ(state, flip ? test.flippedState : test.state);
    }
  }
  PntWithinState state;
  ConeSurf const cone({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, XYZ(), 0.5);  // can't tell
  EXPECT_EQ(SplitFaceWithSurfaceCallback(getFace(*sheet, 0), &cone, false)
                .getPointPositionWithRespectToSplit(UV(1, 1), &state),
            ERR_FAILURE);
  // Without a face and a surface there is nothing to compare with.
  EXPECT_EQ(SplitFaceWithSurfaceCallback(false).getPointPositionWithRespectToSplit(UV(1, 1), &state), ERR_FAILURE);
}

TEST(SplitFaceCallbackTest, IsolinesHaveSides) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Face const* const face = getFace(*sheet, 0);
  for (bool const flip : {false, true}) {
    SplitFaceWithIsoSurfaceCallback const callback(face, face->getSurface(), 1, 0.5, flip);
    ASSERT_TRUE(callback.constructedOk());
    // The offsets bracket the tolerance: 5e-10 still counts as on the line, 2e-9 doesn't. The u of
    // 7 is far off the face and has no influence.
    for (auto const& [v, expected] :
         {std::pair(0.5 + 2e-9, PNT_OUTSIDE), {0.5 - 2e-9, PNT_INSIDE}, {0.5 + 5e-10, PNT_ON_BOUNDARY}}) {
      PntWithinState state;
      ASSERT_EQ(callback.getPointPositionWithRespectToSplit(UV(7, v), &state), ERR_SUCCESS);
      EXPECT_EQ(state, expected);
    }
  }
  // The direction must be 0 or 1. Capturing has to start before the constructor runs, as the two
  // reports are counted over construction and query together.
  DbgReportCapture const reports;
  SplitFaceWithIsoSurfaceCallback const invalid(face, face->getSurface(), 2, 0.5, false);
  EXPECT_FALSE(invalid.constructedOk());
  PntWithinState state;
  EXPECT_EQ(invalid.getPointPositionWithRespectToSplit(UV(0, 0), &state), ERR_FAILURE);
  EXPECT_EQ(reports.get().size(), 2);
}

}
