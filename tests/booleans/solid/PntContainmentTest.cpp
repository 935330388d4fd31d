/*
 * Tests how a BooleanController decides whether points lie within a solid, and whether an edge is
 * to be discarded for lying in the other one. Query puts a controller around a box and the solid
 * under test; the tests then call it directly, or set its fields by hand to bring about a certain
 * state. Single rays are also shot to check the signs that the answer for a point is built on.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/BooleanFaceIter.h"
#include "topology/SampleSolids.h"

namespace {

// One operand is tested, as the second one of an intersection.
struct Query {
  Query(Owner<Geometry> geom, bool isInverted = false)
      : first(makeBox()), second(std::move(geom)), controller(first.get(), second.get(), false, isInverted, true) {}

  PntWithinState locate(XYZ const& pnt) {
    PntWithinState state;
    EXPECT_EQ(controller.isPntWithinGeom(&pnt, 1, &state), ERR_SUCCESS);
    return state;
  }

  // Must stay above the controller: members are built in the order of their declaration, and the
  // controller is handed pointers to both solids.
  Owner<Geometry> const first, second;
  BooleanController controller;
};

TEST(PntContainmentTest, PointsAreLocatedByRays) {
  // Has to match the direction of the first ray that the controller tries. Set back from the
  // corner (2, 2, 2) by 0.1 of it, the point is (1.9, 1.79, 1.68), and that ray runs exactly
  // through the corner. With another direction the last two cases would pass without meeting
  // anything difficult.
  XYZ const firstRay(1, 2.1, 3.2), high(2, 2, 2);
  struct {
    XYZ pnt;
    PntWithinState expected;
  } const cases[] = {
      {{1, 1, 1}, PNT_INSIDE},
      {{3, 1, 1}, PNT_OUTSIDE},
      {{-1, 1, 1}, PNT_OUTSIDE},
      {{2, 1, 1}, PNT_ON_BOUNDARY},
      {{2, 2, 1}, PNT_ON_BOUNDARY},
      {high - firstRay * 0.1, PNT_INSIDE},           // the first ray leaves through a corner
      {XYZ(2, 0, 1) - firstRay * 0.1, PNT_OUTSIDE},  // and here it only touches an edge
  };
  for (bool isVoid : {false, true}) {
    Query query(makeBoxBetween({0, 0, 0}, high, /*isInsideOut=*/isVoid), isVoid);
    for (auto const& c : cases) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << " void " << isVoid);
      // Turning the solid inside out exchanges inside and outside but leaves the boundary where it
      // is.
      bool const isSwapped = isVoid && c.expected != PNT_ON_BOUNDARY;
      EXPECT_EQ(query.locate(c.pnt), isSwapped ? (c.expected == PNT_INSIDE ? PNT_OUTSIDE : PNT_INSIDE) : c.expected);
    }
  }
}

TEST(PntContainmentTest, OpenSheetsHaveTheirInsideBehindThem) {
  Query query(makeSheet({makeRectangle({0, 0}, {2, 2})}));
  EXPECT_EQ(query.locate({0.5, 0.5, -1}), PNT_INSIDE);
  EXPECT_EQ(query.locate({0.5, 0.5, 1}), PNT_OUTSIDE);
}

TEST(PntContainmentTest, RaysWithoutAClearAnswerAreRefused) {
  Query query(makeBox());
  XYZ const pnt(-1, 0.5, 0.5);
  int sum, nearestSign;
  struct {
    XYZ dir;
    // Along x the ray enters the box at x = 0 and leaves at x = 1, so the signs add up to 0 while
    // the nearest one is -1. The direction (1, 0.5, 0) strikes the edge at x = 0, y = 1, where no
    // single face gives a sign.
    int err, sum, nearestSign;
  } const cases[] = {{{3, 0, 0}, ERR_SUCCESS, 0, -1},
                     {{-1, 0, 0}, ERR_SUCCESS, 0, 0},
                     {{1, 0.5, 0}, ERR_SINGULAR, 0, 0},
                     {{0, 0, 0}, ERR_BAD_ARGUMENTS, 0, 0}};
  for (auto const& c : cases) {
    EXPECT_EQ(query.controller.intersectRayWithGeom(&pnt, &c.dir, 1, &sum, &nearestSign), c.err);
    // Calls that fail have to set both results to 0 as well.
    EXPECT_TRUE(sum == c.sum && nearestSign == c.nearestSign);
  }
  DbgReportCapture const reports;
  PntWithinState state;
  query.controller.m_faceTopologyChanged = true;
  EXPECT_EQ(query.controller.isPntWithinGeom(&pnt, 1, &state), ERR_FAILURE);
  EXPECT_EQ(reports.count("isPntWithinGeom called after face topology has changed."), 1);
  BooleanFaceIter iter;
  ASSERT_EQ(query.controller.initBooleanFaceIter(0, &iter), ERR_SUCCESS);
  for (int i = 0; i < 6; ++i) EXPECT_EQ(iter.increment(), ERR_SUCCESS);
  EXPECT_EQ(iter.increment(), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("BooleanFaceIter has terminated."), 1);
}

// The middle of the edge may lie on the other body; then places near its ends tell.
TEST(PntContainmentTest, EdgesOnTheBoundaryAreRefused) {
  struct {
    XYZ low, high;  // of the other box
    Err err;
    bool discard;
  } const cases[] = {
      {{0.5, -1, -1}, {3, 1, 1}, ERR_SUCCESS, false},  // its side passes through the middle of the edge
      {{-1, -1, -1}, {0.5, 1, 1}, ERR_SUCCESS, true},
      {{-1, 0, 0}, {3, 1, 1}, ERR_FAILURE, false},
      {{5, 5, 5}, {6, 6, 6}, ERR_SUCCESS, false},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(&c - cases);
    Query query(makeBoxBetween(c.low, c.high));
    query.controller.m_opType = BtUnion;
    query.controller.m_outlines[1] = Outline(c.low, c.high);
    Edge* edge = nullptr;  // from the origin along x
    for (int i = 0; i < query.first->allEdgeCount(); ++i) {
      Edge* const candidate = query.first->getEdgeList()[i];
      XYZ middle;
      EXPECT_EQ(candidate->evalxyz(0.5, middle, nullptr, nullptr), ERR_SUCCESS);
      // Found by its middle, since either end of the edge may be the one at the origin.
      if (vecDist(middle, XYZ(0.5, 0, 0)) < 1e-9) edge = candidate;
    }
    ASSERT_TRUE(edge);
    XYZ start;
    EXPECT_EQ(edge->evalxyz(0, start, nullptr, nullptr), ERR_SUCCESS);
    DbgReportCapture const reports;
    bool discard = false;
    EXPECT_EQ(query.controller.discardContainmentCheck(edge, 0, &discard), c.err);
    EXPECT_EQ(reports.count("Containment check performed on a boundary edge."), c.err ? 1 : 0);
    // The expected value is meant for an edge that starts at the origin. If it starts at x = 1,
    // the place near its start is in the other half, so the answer is reversed, except for the box
    // at 5, which holds neither half.
    if (!c.err) EXPECT_EQ(discard, c.discard != (start.x > 0.5 && c.low.x < 5));
  }
}

}
