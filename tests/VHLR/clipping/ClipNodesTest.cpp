/*
 * Sends curves, loops, texts, point clouds and solids through a GNodeClipper and checks the
 * returned status together with the nodes that come out. Planes are passed as pairs of a point and
 * a normal, and the side the normal points to is kept. What a status means for the output list
 * depends on the kind of node: a curve that lies inside is put into the list itself, while a text
 * or solid that lies inside adds nothing. This decides who may delete the contents of a list.
 */
#include <gtest/gtest.h>

#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/clipping/SampleClipPlanes.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GText.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

// Owns the nodes in it, so it may receive new pieces but not a node that somebody else deletes.
// Hidden closing lines count towards the length unless the caller asks for the visible ones alone.
struct Nodes : Arr<GNode*> {
  ~Nodes() {
    for (GNode* node : *this) delete node;
  }
  double getLength(bool hiddenToo = true) const {
    double length = 0;
    for (GNode const* node : *this)
      if (hiddenToo || node->getVisibleType() == VT_VISIBLE)
        length += dynamic_cast<GCurve const&>(*node).approxLength();
    return length;
  }
};

TEST(ClipNodesTest, CurvesAreCutAtEachPlane) {
  GArc const circle(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0));
  struct Case {
    double low, high;
    NodeClipStatus status;
    int count;
    double angle;  // of the arcs that are left
  };
  // With radius 2, x = 1 is met at 60 degrees either way. Between -1 and 1 this leaves two arcs of
  // 60 degrees each, together TWO_PI / 3, and their length is twice that angle.
  for (Case const& c : {Case{-1, 1, NodeClipClipped, 2, TWO_PI / 3}, Case{-3, 1, NodeClipClipped, 1, TWO_PI * 2 / 3},
                        Case{1, 9, NodeClipClipped, 2, TWO_PI / 3},  // the circle begins in the middle of it
                        Case{3, 4, NodeClipOutside, 0, 0}}) {
    SCOPED_TRACE(c.low);
    Nodes out;
    Owner<GCurve> const curve = circle.copy();
    EXPECT_EQ(GNodeClipper(makeSlab(c.low, c.high)).clipGNode(curve.get(), &out), c.status);
    EXPECT_EQ(out.size(), c.count);
    EXPECT_NEAR(out.getLength(), 2 * c.angle, 1e-9);
  }
  // Half of it crosses a plane once, or touches it.
  double const upperHalf[2] = {0, PI};
  GArc half(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), upperHalf);
  for (double const sense : {1., -1.}) {
    Nodes pieces;
    // For x >= 1 the half circle is kept from 0 to PI / 3, for x <= 1 over the remaining 2 * PI /
    // 3.
    EXPECT_EQ(GNodeClipper(makePnts({{1, 0, 0}, {sense, 0, 0}})).clipGNode(&half, &pieces), NodeClipClipped);
    EXPECT_NEAR(pieces.getLength(), 2 * (sense > 0 ? PI / 3 : 2 * PI / 3), 1e-9);
    Nodes whole;
    // The plane y = 2 only touches the top. If the arc lies on the kept side, it survives in full
    // length but still counts as clipped.
    EXPECT_EQ(GNodeClipper(makePnts({{0, 2, 0}, {0, -sense, 0}})).clipGNode(&half, &whole),
              sense > 0 ? NodeClipClipped : NodeClipOutside);
    EXPECT_NEAR(whole.getLength(), sense > 0 ? 2 * PI : 0, 1e-9);
  }

  // Not a Nodes list, because the curve comes back as the same object and its Owner deletes it
  // already.
  Arr<GNode*> out;
  Owner<GCurve> const curve = circle.copy();
  EXPECT_EQ(GNodeClipper(makeSlab(-3, 3)).clipGNode(curve.get(), &out), NodeClipInside);
  ASSERT_EQ(out.size(), 1);
  EXPECT_EQ(out[0], curve.get());
}

TEST(ClipNodesTest, LoopsAreClosedByHiddenLines) {
  Arr<double[3]> const corners = makePnts({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}, {0, 0, 0}});
  OwnerArr<GCurve> sides;
  for (int i = 0; i < 4; ++i) sides.append(new GLine(corners[i], corners[i + 1]));
  GPolyCurve square(sides);
  Nodes out;
  EXPECT_EQ(GNodeClipper(makeSlab(-1, 3)).clipGNode(&square, &out), NodeClipClipped);
  EXPECT_EQ(out.size(), 4);
  // Bottom and top keep 3 each and the left side 2. The cut at x = 3 adds a hidden line of 2,
  // which makes 10 in all and 8 visible.
  EXPECT_DOUBLE_EQ(out.getLength(), 10);
  EXPECT_DOUBLE_EQ(out.getLength(/*hiddenToo=*/false), 8);

  // A polyline that leaves and returns, and a line back to its start.
  Nodes loop;
  auto* const polyLine = new GPolyLine;
  polyLine->setCoord(makePnts({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}));
  loop.append(polyLine);
  loop.append(new GLine(corners[3], corners[0]));
  EXPECT_EQ(GNodeClipper(makeSlab(-1, 3)).clipGNodeLoop(loop, /*open=*/false), NodeClipClipped);
  // In order: the polyline up to (3, 0, 0), the hidden line along the cut, the polyline from (3,
  // 2, 0) and the line back to the start. Each node has to begin where the one before it ends,
  // also across the end of the list.
  ASSERT_EQ(loop.size(), 4);
  for (int i = 0; i < 4; ++i) {
    XYZ start, end, next, unused;
    GNodeClipper::getGNodeEndPoints(loop[i], start, end);
    GNodeClipper::getGNodeEndPoints(loop[(i + 1) % 4], next, unused);
    EXPECT_TRUE(almostEqual(end, next));
  }
  EXPECT_EQ(loop[1]->getVisibleType(), VT_HIDDEN);

  // A list of loops takes over what was cut, and that alone.
  Arr<Arr<GNode*>> loops;
  EXPECT_EQ(GNodeClipper(makeSlab(-1, 5)).clipGNodeLoop(loop, /*open=*/false, &loops), NodeClipInside);
  EXPECT_TRUE(loops.empty());
  EXPECT_EQ(GNodeClipper(makeSlab(-1, 2)).clipGNodeLoop(loop, /*open=*/false, &loops), NodeClipClipped);
  EXPECT_TRUE(loop.empty());
  ASSERT_EQ(loops.size(), 1);
  EXPECT_EQ(loops[0].size(), 4);
  // The plain lists don't delete their nodes, so the pieces go back to the owning one.
  loop.swap(loops[0]);
}

TEST(ClipNodesTest, TextsAndCloudsAreKeptOrDropped) {
  GText text;
  text.setText("Room");
  GRichText richText;
  richText.addRun(Owner<GText>(new GText));
  const_cast<GText*>(richText.getRuns()[0])->setText("Room");
  double corners[4][3], centre[3];
  text.getTextBoundingPoints(corners);
  text.getCenterPoint(centre);
  GPointCloud cloud;
  cloud.m_pnts = makePnts({{0, 0, 0}, {2, 0, 0}});
  // The slab begins halfway between a corner of the text and its centre. The centre is therefore
  // inside and the corner outside, which is where lenient and strict clipping differ.
  GNodeClipper clipper(makeSlab((corners[0][0] + centre[0]) / 2, 100));
  Arr<GNode*> out;
  for (GNode* const node : std::initializer_list<GNode*>{&text, &richText}) {
    clipper.setStrictTextClipping(false);
    EXPECT_EQ(clipper.clipGNode(node, &out), NodeClipInside);
    clipper.setStrictTextClipping(true);
    EXPECT_EQ(clipper.clipGNode(node, &out), NodeClipOutside);
  }
  for (double const x : {0., 2.}) {
    GBitmap bitmap(XYZ(x, 0, 0));
    EXPECT_EQ(GNodeClipper(makeSlab(1, 5)).clipGNode(&bitmap, &out), x < 1 ? NodeClipOutside : NodeClipInside);
  }
  // The cloud has a point on either side of x = 1. It is dropped as a whole by the slab, reported
  // as clipped for the single plane, and never added to the list.
  EXPECT_EQ(GNodeClipper(makeSlab(1, 5)).clipGNode(&cloud, &out), NodeClipOutside);
  EXPECT_EQ(clipper.clipGNode(&cloud, &out, XYZ(1, 0, 0), XYZ(1, 0, 0)), NodeClipClipped);
  DbgReportCapture const reports;
  EXPECT_EQ(clipper.clipGNode(nullptr, &out), NodeClipInside);
  EXPECT_EQ(reports.count("Invalid type of GNode"), 1);
  EXPECT_TRUE(out.empty());
}

TEST(ClipNodesTest, BodiesKeepTheirSectionsThroughLaterCuts) {
  Owner<Geometry> const box = makeBox({4, 1, 1});
  // Keeps x from 1 to 3 and y from 0.5, so 2 by 0.5 by 1 of the box is left, with a volume of 1.
  GNodeClipper clipper(makePnts({{1, 0, 0}, {1, 0, 0}, {3, 0, 0}, {-1, 0, 0}, {0, 0.5, 0}, {0, 1, 0}}));
  Nodes out;
  Arr<Face*> sections;
  ASSERT_EQ(clipper.clipGNode(box.get(), &out, &sections), NodeClipClipped);
  ASSERT_EQ(out.size(), 1);
  expectSolid(dynamic_cast<Geometry&>(*out[0]), 1);
  ASSERT_EQ(sections.size(), 3);
  double area = 0;
  for (Face* section : sections) {
    bool isInBody = false;
    for (int i = 0; i < out[0]->numSubNodes(); ++i) isInBody |= out[0]->getSubNode(i) == section;
    // The sections are faces of the body that was made, not copies. A later cut that replaced a
    // face without updating the list would leave a stale pointer here, hence the check before the
    // face is used.
    ASSERT_TRUE(isInBody);
    area += section->computeArea(/*allowNegative=*/false);
  }
  // Both sections across x were 1 by 1 at first and were halved by the plane in y. The last
  // section is 2 by 1.
  EXPECT_NEAR(area, 2 * 0.5 + 2, 1e-9);
  EXPECT_EQ(GNodeClipper(makeSlab(-1, 5)).clipGNode(box.get(), &out, &sections), NodeClipInside);
  EXPECT_EQ(GNodeClipper(makeSlab(5, 6)).clipGNode(box.get(), &out, &sections), NodeClipOutside);
  EXPECT_EQ(out.size(), 1);
}

// Two sides of a hill. Their section at one plane is open, and the next plane crosses it.
TEST(ClipNodesTest, GroundsStayWithinTheSectionBox) {
  Owner<Geometry> const ground = makePolyhedron({{0, 0, 0}, {3, 0, 1}, {6, 0, 0}, {0, 4, 0}, {3, 4, 1}, {6, 4, 0}},
                                                {{{0, 1, 4, 3}}, {{1, 2, 5, 4}}});
  Arr<double[3]> const planes =
      makePnts({{1, 0, 0}, {1, 0, 0}, {5, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, 1, 0}, {0, 3, 0}, {0, -1, 0}});
  Nodes out;
  ASSERT_EQ(GNodeClipper(planes).clipGNode(ground.get(), &out), NodeClipClipped);
  for (int i = 0; i < planes.size(); i += 2) {
    double range[2];
    // Distances are measured from the plane along its normal. A minimum of 0 means that the ground
    // reaches the plane and does not pass it.
    ASSERT_EQ(dynamic_cast<Geometry&>(*out[0]).findExtremaInDirection(planes[i + 1], range, planes[i]), ERR_SUCCESS);
    EXPECT_NEAR(range[0], 0, 1e-9);
  }
}

// Hosts clip the same body for one view after the other.
TEST(ClipNodesTest, BodiesKeepTheirTagsThroughEachClip) {
  TaggedSolid const box = makeSolid("box 0 0 0 4 3 2");
  GNodeClipper clipper(makePnts({{1, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 1}}));
  // Both rounds must give 3 * 2 * 1 = 6. Were the source body changed by the first clip, the
  // second round or the tag lookup below would show it.
  for (int view = 0; view < 2; ++view) {
    Nodes out;
    ASSERT_EQ(clipper.clipGNode(box.m_geom.get(), &out), NodeClipClipped);
    expectSolid(dynamic_cast<Geometry&>(*out[0]), 6);
  }
  for (ConstActiveFaceIter it(box.m_geom.get()); !it.isDone(); it.increment())
    EXPECT_EQ(box.m_generator->getGeomFromId(it.data()->getTag()), it.data());
}

}
