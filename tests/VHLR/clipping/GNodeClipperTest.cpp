/*
 * Checks how a clipper cuts points, lines, polylines and boxes against planes, and how it moves,
 * flips and reads the ends of drawing nodes. Most tests start from a slab that keeps x from 0 to
 * 10, given as pairs of a point on a plane and a normal towards the kept side. Boxes and
 * transformed planes are pushed and popped like a stack, and the tests look at the state in force
 * after each change. The last test needs no planes, only a tree of nodes.
 */
#include "VHLR/clipping/GNodeClipper.h"

#include <gtest/gtest.h>

#include "VHLR/clipping/SampleClipPlanes.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/visitors/SampleInstance.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

namespace {

TEST(GNodeClipperTest, SegmentsAreCutWithTheirParameters) {
  GNodeClipper clipper(makeSlab(0, 10));
  struct Case {
    double from, to;
    NodeClipStatus status;
    double start, end, params[2];
  };
  // Parameters are cut along with the line: from -5 to 15 it is 20 long, enters after 5 and leaves
  // after 15, hence 0.25 and 0.75. A line that only touches a plane with its end shrinks to that
  // point, with both parameters 1. One that lies outside keeps its ends and parameters and adds no
  // range.
  for (Case const& c :
       {Case{-5, 15, NodeClipClipped, 0, 10, {0.25, 0.75}}, Case{15, -5, NodeClipClipped, 10, 0, {0.25, 0.75}},
        Case{2, 2, NodeClipInside, 2, 2, {0, 0}},  // without a length
        Case{-5, 0, NodeClipClipped, 0, 0, {1, 1}}, Case{-5, -1, NodeClipOutside, -5, -1, {0, 1}}}) {
    SCOPED_TRACE(c.from);
    XYZ p0(c.from, 5, 0), p1(c.to, 5, 0);
    double params[2] = {0, 1};
    Arr<double[3]> starts, ends;
    Arr<double[2]> ranges;
    EXPECT_EQ(clipper.clipLine(p0, p1, params, &starts, &ends, &ranges), c.status);
    EXPECT_DOUBLE_EQ(p0.x, c.start);
    EXPECT_DOUBLE_EQ(p1.x, c.end);
    for (int i : {0, 1}) EXPECT_DOUBLE_EQ(params[i], c.params[i]);
    EXPECT_EQ(ranges.size(), c.status == NodeClipOutside ? 0 : 1);
  }
  // Planes have a tolerance of about 1e-9, so the first point still counts as inside although it
  // lies just beyond the plane.
  EXPECT_EQ(clipper.clipPoint(XYZ(-0.9e-9, 0, 0)), NodeClipInside);
  EXPECT_EQ(clipper.clipPoint(XYZ(-1.1e-9, 0, 0)), NodeClipOutside);
}

TEST(GNodeClipperTest, PolylinesFallIntoPiecesWithTheirParameters) {
  GNodeClipper clipper(makeSlab(0, 10));
  Arr<double[3]> const pnts = makePnts({{5, 0, 0}, {5, 1, 0}, {-5, 1, 0}, {5, 1, 0}, {5, 5, 0}});  // leaves and returns
  double const params[2] = {0, 4};
  Arr<Arr<double[3]>> pieces;
  Arr<double[2]> ranges, fractions;
  // The polyline leaves halfway through its second segment and returns halfway through the third.
  // With parameters 0 to 4 over four segments, the pieces run from 0 to 1.5 and from 2.5 to 4.
  ASSERT_EQ(clipper.clipPolyLine(pnts, nullptr, &pieces, params, &ranges, nullptr), NodeClipClipped);
  ASSERT_EQ(pieces.size(), 2);
  EXPECT_EQ(pieces[0].size() + pieces[1].size(), 6);
  // The pieces may come in either order; the one that starts at y = 0 is the first along the
  // polyline.
  int const first = pieces[0][0][1] == 0 ? 0 : 1;
  EXPECT_DOUBLE_EQ(ranges[first][0], 0);
  EXPECT_DOUBLE_EQ(ranges[first][1], 1.5);
  EXPECT_DOUBLE_EQ(ranges[1 - first][1], 4);
  // When fractions are asked for, the range ends with a whole segment and the fraction tells how
  // much of that segment is used: 1 + 0.5 instead of the 1.5 above.
  ASSERT_EQ(clipper.clipPolyLine(pnts, nullptr, &pieces, params, &ranges, &fractions), NodeClipClipped);
  EXPECT_DOUBLE_EQ(ranges[first][1], 2);  // the end of the segment
  EXPECT_DOUBLE_EQ(fractions[first][1], 0.5);

  Arr<double[3]> polygon;
  // A polygon is closed, so losing the corner at x = 15 leaves four: (5, 0), (10, 0), (10, 4.5)
  // and (5, 9).
  EXPECT_EQ(
      clipper.clipPolyLine(makePnts({{5, 0, 0}, {15, 0, 0}, {5, 9, 0}}), &polygon, nullptr, nullptr, nullptr, nullptr),
      NodeClipClipped);
  EXPECT_EQ(polygon.size(), 4);
  // A single point makes no segment and counts as outside, though it lies between the planes.
  EXPECT_EQ(clipper.clipPolyLine(makePnts({{5, 0, 0}}), nullptr, &pieces, nullptr, nullptr, nullptr), NodeClipOutside);
}

TEST(GNodeClipperTest, BoxesSwitchPlanesOffAndOn) {
  GNodeClipper clipper(makeSlab(0, 10));
  auto makeBox = [](double low, double high) { return Outline(XYZ(low, 0, 0), XYZ(high, 1, 1)); };
  XYZ const outside(20, 0, 0);
  EXPECT_EQ(clipper.pushNodeBox(makeBox(-1, 5)), NodeClipClipped);
  EXPECT_EQ(clipper.clipPoint(outside), NodeClipInside);  // the far plane can't matter in there
  // A box found to be outside is pushed all the same and needs its own pop, after which the state
  // of the first box is back.
  EXPECT_EQ(clipper.pushNodeBox(makeBox(11, 12)), NodeClipOutside);
  clipper.popNodeBox();
  EXPECT_EQ(clipper.clipPoint(outside), NodeClipInside);
  clipper.popNodeBox();
  EXPECT_EQ(clipper.clipPoint(outside), NodeClipOutside);

  Outline kept;
  EXPECT_EQ(clipper.clipOutline(makeBox(-1, 12), &kept), NodeClipClipped);
  EXPECT_TRUE(almostEqual(kept.getMinimumPoint(), XYZ(0, 0, 0)));
  EXPECT_TRUE(almostEqual(kept.getMaximumPoint(), XYZ(10, 1, 1)));
}

TEST(GNodeClipperTest, PlanesGoIntoOtherCoordinatesAndBack) {
  GNodeClipper clipper(makeSlab(0, 10));
  Trf shift, scale;
  shift.setToTranslation(XYZ(1, 0, 0));
  scale.scaleLeft(2);
  clipper.pushClipPlanes(shift, /*fromFirst=*/false);
  clipper.pushClipPlanes(scale, /*fromFirst=*/false);
  // Without fromFirst, a transform builds on the planes pushed last: (10 + 1) * 2 = 22. With it,
  // the first planes are taken: 10 * 2 = 20. Normals keep their length of 1 under the scale.
  EXPECT_DOUBLE_EQ(clipper.getClipPlanes()[2][0], 22);
  EXPECT_DOUBLE_EQ(clipper.getClipPlanes()[3][0], -1);
  clipper.popClipPlanes();
  clipper.pushClipPlanes(scale, /*fromFirst=*/true);
  EXPECT_DOUBLE_EQ(clipper.getClipPlanes()[2][0], 20);
  clipper.popClipPlanes();
  clipper.popClipPlanes();
  EXPECT_DOUBLE_EQ(clipper.getClipPlanes()[2][0], 10);
}

TEST(GNodeClipperTest, NodesOfAllKindsMoveTogether) {
  GPoint symbol(1, 0, 0);
  Trf turn;
  ASSERT_EQ(turn.setToRotation(HALF_PI, XYZ(0, 0, 1)), ERR_SUCCESS);
  auto* const filter = new GFilter;
  auto* const line = new GLine(XYZ(1, 0, 0), XYZ(2, 0, 0));
  auto* const polyLine = new GPolyLine;
  polyLine->setCoord(makePnts({{1, 0, 0}, {2, 0, 0}, {2, 0, 1}}));
  auto* const mesh = new GPolyMesh;
  mesh->getFacetedTopologyForWrite()->addPoint(XYZ(1, 0, 0));
  auto* const instance = new GInstance(new SampleInstanceInfo(&symbol, makeTranslation({1, 0, 0})));
  Geometry* const box = makeBox({1, 2, 3}).release();
  for (GNode* const node : std::initializer_list<GNode*>{line, polyLine, mesh, instance, box})
    filter->attachSubNode(node);
  filter->addDirectionCondition(/*type=*/4, /*comparison=*/8, XYZ(1, 0, 0));
  GGroup group;
  group.attachSubNode(filter);

  GNodeClipper clipper;
  // Only the group is handed over, so the turn has to reach the nodes below the filter. A quarter
  // turn about z takes (x, y) to (-y, x): the box of 1 by 2 then spans x from -2 to 0 and y from 0
  // to 1.
  clipper.transformGNode(&group, turn);
  for (GNode const* const node : std::initializer_list<GNode const*>{line, polyLine}) {
    XYZ start, end;
    clipper.getGNodeEnds(node, start, end);
    EXPECT_TRUE(almostEqual(start, XYZ(0, 1, 0)));
    EXPECT_DOUBLE_EQ(end.y, 2);
  }
  EXPECT_TRUE(vecAlmostEqual(mesh->getTopology()->getPoints()[0], XYZ(0, 1, 0)));
  EXPECT_TRUE(vecAlmostEqual(instance->getTrf().t, XYZ(0, 1, 0)));
  // The condition asked for the direction x when it was added; it has turned with the nodes and
  // now accepts y.
  EXPECT_TRUE(filter->isGoodView({ViewTypePlain, 2, XYZ(0, 1, 0), nullptr, nullptr, nullptr}));
  Outline bounds;
  for (int i = 0; i < box->getEdgeList().size(); ++i) {
    XYZ pnt;
    ASSERT_EQ(box->getEdgeList()[i]->getEdgePntXyz(0, /*side=*/0, pnt), ERR_SUCCESS);
    bounds.addPoint(pnt);
  }
  EXPECT_TRUE(almostEqual(bounds.getMinimumPoint(), XYZ(-2, 0, 0)));
  EXPECT_TRUE(almostEqual(bounds.getMaximumPoint(), XYZ(0, 1, 3)));

  for (GNode* const node : std::initializer_list<GNode*>{line, polyLine}) {
    XYZ start, end, newStart, newEnd;
    clipper.getGNodeEnds(node, start, end);
    clipper.flipGNode(node);
    clipper.getGNodeEnds(node, newStart, newEnd);
    EXPECT_EQ(newStart, end);
    EXPECT_EQ(newEnd, start);
  }
  DbgReportCapture const reports;
  XYZ unused;
  clipper.getGNodeEnds(&group, unused, unused);
  EXPECT_EQ(reports.count("Unsupported GNode type"), 1);
}

}
