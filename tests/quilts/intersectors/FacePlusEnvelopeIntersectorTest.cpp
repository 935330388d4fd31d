/*
 * Cuts a flat face, limited by an envelope, at several heights and checks how the resulting chain
 * is divided into stretches on and off the face. Each cut is made twice on the same intersector,
 * once with a plane and once with an extruded line, and both must match the same table row. A
 * second test covers construction without a face.
 */
#include "quilts/intersectors/FacePlusEnvelopeIntersector.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/loops/PolycurveOnSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

constexpr auto OFF = PolycurveOnSurf::Outside, ON = PolycurveOnSurf::OuterBoundary;

// A U with a hole in its left arm, cut at different heights.
TEST(FacePlusEnvelopeIntersectorTest, CutsAreMarkedWhereTheyLieOnTheFace) {
  Owner<Geometry> const sheet =
      makeSheet({{{0, 0}, {5, 0}, {5, 4}, {4, 4}, {4, 1}, {3, 1}, {3, 4}, {0, 4}}, {{1, 2}, {1, 3}, {2, 3}, {2, 2}}});
  // Locations name the stretches between neighbouring x values, so there is one x more than there
  // are locations. At y = 2.5 the cut crosses the left arm from 0 to 3 and the right arm from 4 to
  // 5; the hole from 1 to 2 does not split the left stretch. At y = 4.5 it passes above the face,
  // which ends at 4, and no chain comes back although the envelope reaches 5.
  struct {
    double y, left;  // of the envelope
    std::initializer_list<PolycurveOnSurf::IntervalLocation> locations;
    std::initializer_list<double> x;  // where they change
  } const cases[] = {
      {0.5, -1, {OFF, ON, OFF}, {-1, 0, 5, 6}},
      {0.5, 0, {ON, OFF}, {0, 5, 6}},
      {2.5, -1, {OFF, ON, OFF, ON, OFF}, {-1, 0, 3, 4, 5, 6}},
      {4.5, -1, {}, {}},
  };
  for (auto const& test : cases) {
    FacePlusEnvelopeIntersector const intersector(getFace(*sheet, 0), TessEpsCntrl(),
                                                  Envelope(UV(test.left, -1), UV(6, 5)));
    ASSERT_TRUE(intersector.isConstructedOK());
    EXPECT_TRUE(intersector.hasInnerLoops());
    Plane const plane(XYZ(1, 0, 0), XYZ(0, 0, -1), XYZ(0, 1, 0), XYZ(0, test.y, 0));
    // The line runs past the envelope on both sides, so the ends of the chain come from the
    // envelope.
    GLine const line(XYZ(-9, test.y, 0), XYZ(9, test.y, 0));
    Arr<GCurve const*> curves;
    curves.append(&line);
    for (bool const isExtrusion : {false, true}) {
      SCOPED_TRACE(testing::Message() << &test - cases << (isExtrusion ? " with an extruded line" : ""));
      OwnerArr<PolycurveOnSurf> found;
      EXPECT_EQ(isExtrusion ? intersector.computeIntersectionWithPolyCurveExtrusion(curves, Plane(), found, true, true)
                            : intersector.computeIntersection(plane, found, true, true),
                ERR_SUCCESS);
      ASSERT_EQ(found.size(), test.locations.size() == 0 ? 0 : 1);
      if (found.empty()) continue;
      PolycurveOnSurf const& chain = *found[0];
      EXPECT_EQ(chain.getType(), PolycurveOnSurf::OpenLoop);
      ASSERT_EQ(chain.getDivParams().size(), static_cast<int>(test.x.size()));
      auto const getX = [&](int i) {
        PolycurveParam const& p = chain.getDivParams()[i];
        XYZ pnt;
        chain.getCurves()[p.curve]->evaluate(/*normalized=*/false, p.param, pnt);
        return pnt.x;
      };
      int const last = chain.getDivParams().size() - 1;
      // The direction of the chain is left open. With four division points, a reversed chain has
      // its point 3 compared with x 0 and its location 2 with location 0.
      bool const isReversed = getX(0) > getX(last);
      for (int i = 0; i <= last; ++i) {
        EXPECT_NEAR(getX(isReversed ? last - i : i), test.x.begin()[i], 1e-6);
        if (i < last) EXPECT_EQ(chain.getLocations()[isReversed ? last - 1 - i : i], test.locations.begin()[i]);
      }
    }
  }
}

TEST(FacePlusEnvelopeIntersectorTest, WithoutFaceThereIsNothingToIntersect) {
  // Taken before the constructor runs, so that its lifetime covers construction as well as the
  // call.
  DbgReportCapture const reports;
  FacePlusEnvelopeIntersector const intersector(nullptr, TessEpsCntrl(), Envelope(UV(0, 0), UV(1, 1)));
  EXPECT_FALSE(intersector.isConstructedOK());
  OwnerArr<PolycurveOnSurf> found;
  EXPECT_EQ(intersector.computeIntersection(Plane(), found, true, true), ERR_FAILURE);
}

}
