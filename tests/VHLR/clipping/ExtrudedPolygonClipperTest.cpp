/*
 * Clips segments, polylines, loops, circles and texts with a polygon that is extruded along z, and
 * with extra planes that bound it in that direction. The helpers build the clipper and closed
 * loops, and measure what comes back by signed area and visible length. The area shows that loops
 * stay closed and keep their direction, the length that pieces added along the walls are hidden.
 * The clipper may hand nodes back in the list it was given or in a new list of loops, so the tests
 * empty both.
 */
#include "VHLR/clipping/ExtrudedPolygonClipper.h"

#include <gtest/gtest.h>

#include "VHLR/clipping/SampleClipPlanes.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GText.h"
#include "pictor/nodes/GPoint.h"

namespace {

// Without planes the extrusion has no end in z. The result is empty if the polygon is refused.
Owner<ExtrudedPolygonClipper> makeClipper(std::vector<XYZ> const& corners, Arr<double[3]> const& planes = {}) {
  Arr<XYZ> polygon;
  for (XYZ const& corner : corners) polygon.append(corner);
  return ExtrudedPolygonClipper::create(XYZ(0, 0, 1), polygon, planes);
}
std::vector<XYZ> const SQUARE = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
std::vector<XYZ> const ELL = {{0, 0, 0}, {10, 0, 0}, {10, 4, 0}, {4, 4, 0}, {4, 10, 0}, {0, 10, 0}};

// Also empties the list, so that it can be filled again without keeping stale pointers.
void deleteNodes(Arr<GNode*>& nodes) {
  for (GNode* node : nodes) delete node;
  nodes.clear();
}

Arr<GNode*> makeLoop(std::vector<XYZ> const& corners, bool asPolyLine) {
  Arr<GNode*> loop;
  if (asPolyLine) {
    auto* const polyLine = new GPolyLine;
    Arr<double[3]> pnts = makePnts(corners);
    // A polyline is closed only by repeating its first corner, whereas the lines below get back
    // there through the modulo.
    pnts.append(corners[0]);
    polyLine->setCoord(pnts);
    loop.append(polyLine);
  } else {
    for (size_t i = 0; i < corners.size(); ++i) loop.append(new GLine(corners[i], corners[(i + 1) % corners.size()]));
  }
  return loop;
}

// Adds up the shoelace formula over the pieces, so the result is positive for a counterclockwise
// loop. It is right only if the pieces join up, and hidden ones must therefore be included. Curves
// are taken as 1000 chords, which is exact for lines up to rounding.
double getArea(Arr<GNode*> const& loop) {
  double area = 0;
  auto add = [&](double const* p, double const* q) { area += (p[0] * q[1] - p[1] * q[0]) / 2; };
  for (GNode const* node : loop) {
    if (auto const* polyLine = dynamic_cast<GPolyLine const*>(node)) {
      for (int i = 1; i < polyLine->getNumCoords(); ++i) add(polyLine->getCoord(i - 1), polyLine->getCoord(i));
      continue;
    }
    auto const& curve = dynamic_cast<GCurve const&>(*node);
    XYZ before, pnt;
    curve.evaluate(true, 0, before);
    for (int i = 1; i <= 1000; ++i, before = pnt) {
      curve.evaluate(true, i / 1000.0, pnt);
      add(before, pnt);
    }
  }
  return area;
}

double getVisibleLength(Arr<GNode*> const& loop) {
  double length = 0;
  for (GNode const* node : loop) {
    if (node->getVisibleType() == VT_HIDDEN) continue;
    if (auto const* polyLine = dynamic_cast<GPolyLine const*>(node)) {
      Arr<double> lengths;
      GNodeClipper::findProjData(polyLine->getCoords(), lengths);
      // The lengths run on from point to point, so the last one is that of the whole polyline.
      length += lengths.back();
    } else {
      length += dynamic_cast<GCurve const&>(*node).approxLength();
    }
  }
  return length;
}

TEST(ExtrudedPolygonClipperTest, SegmentsAndPolylinesAreCutAtTheWalls) {
  Owner<ExtrudedPolygonClipper> const clipper = makeClipper(SQUARE);
  XYZ p0(-5, 5, 0), p1(15, 5, 0);
  double params[2] = {0, 1};
  EXPECT_EQ(clipper->clipLine(p0, p1, params, nullptr, nullptr, nullptr), NodeClipClipped);
  EXPECT_TRUE(almostEqual(p0, XYZ(0, 5, 0)) && almostEqual(p1, XYZ(10, 5, 0)));
  // The segment is 20 long and enters after 5 and leaves after 15, hence 0.25 and 0.75. The end
  // points are moved in place along with the parameters.
  EXPECT_DOUBLE_EQ(params[0], 0.25);
  EXPECT_DOUBLE_EQ(params[1], 0.75);

  struct Case {
    std::vector<XYZ> pnts;
    NodeClipStatus status;
    int count;
  };
  for (Case const& c : {Case{{{1, 1, 0}, {9, 1, 0}, {9, 2, 0}}, NodeClipInside, 0},
                        Case{{{1, 1, 7}, {15, 1, 7}, {15, 2, 7}, {1, 2, 7}}, NodeClipClipped, 2},
                        Case{{{15, -5, 0}, {15, 20, 0}}, NodeClipOutside, 0}}) {
    Arr<Arr<double[3]>> pieces;
    EXPECT_EQ(clipper->clipPolyLine(makePnts(c.pnts), nullptr, &pieces, nullptr, nullptr, nullptr), c.status);
    EXPECT_EQ(pieces.size(), c.count);
  }
  // A polygon needs three corners, and the next one is refused for a corner in the middle of a
  // straight side.
  EXPECT_FALSE(makeClipper({{0, 0, 0}, {1, 0, 0}}));
  EXPECT_FALSE(makeClipper({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 3, 0}}));
}

TEST(ExtrudedPolygonClipperTest, ClosedLoopsComeBackClosed) {
  struct Case {
    std::vector<XYZ> polygon, corners;
    NodeClipStatus status;
    double area, visibleLength;
  };
  auto rectangle = [](double x0, double y0, double x1, double y1) {
    return std::vector<XYZ>{{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}};
  };
  std::vector<Case> const cases = {
      {SQUARE, rectangle(5, 2, 15, 8), NodeClipClipped, 30, 16},
      {SQUARE, rectangle(1, 1, 10, 9), NodeClipInside, 0, 0},
      {SQUARE, rectangle(-5, -5, 15, 15), NodeClipClipped, 100, 0},
      {SQUARE, rectangle(10, 2, 15, 8), NodeClipOutside, 0, 0},
      {SQUARE, rectangle(11, -5, 15, 15), NodeClipClipped, 0, 0},
      {ELL, rectangle(1, 1, 9, 9), NodeClipClipped, 39, 22},
      // From the inner corner on, the walls look outwards. One side lies on a wall that the loop crosses.
      {{{10, 4, 0}, {4, 4, 0}, {4, 10, 0}, {0, 10, 0}, {0, 0, 0}, {10, 0, 0}},
       {{1, -2, 0}, {3, -2, 0}, {3, 0, 0}, {8, 0, 0}, {8, 2, 0}, {1, 2, 0}},
       NodeClipClipped,
       14,
       16},
      // Two teeth, joined along the wall.
      {SQUARE,
       {{-1, 1, 0}, {2, 1, 0}, {-1, 4, 0}, {2, 7, 0}, {-1, 7, 0}, {-5, 4, 0}},
       NodeClipClipped,
       4,
       4 + 4 * std::sqrt(2)}};
  for (Case const& c : cases) {
    for (bool const asPolyLine : {false, true}) {
      for (bool const isTurned : {false, true}) {
        SCOPED_TRACE(testing::Message() << &c - &cases[0] << asPolyLine << isTurned);
        std::vector<XYZ> corners = c.corners;
        if (isTurned) std::reverse(corners.begin(), corners.end());
        Arr<GNode*> loop = makeLoop(corners, asPolyLine);
        Arr<Arr<GNode*>> loops;
        EXPECT_EQ(makeClipper(c.polygon)->clipGNodeLoop(loop, /*open=*/false, &loops), c.status);
        double area = 0, visibleLength = 0;
        for (auto& made : loops) {
          area += getArea(made);
          visibleLength += getVisibleLength(made);
          deleteNodes(made);
        }
        // A loop that runs clockwise must come back clockwise, with a negative area.
        EXPECT_NEAR(area, isTurned ? -c.area : c.area, 1e-9);
        EXPECT_NEAR(visibleLength, c.visibleLength, 1e-9);
        // Still holds the nodes if the loop was inside, and is empty if they were taken over.
        deleteNodes(loop);
      }
    }
  }
}

TEST(ExtrudedPolygonClipperTest, CirclesAreCutByWallsAndRejectedByPlanes) {
  OwnerArr<GCurve> curves;
  // Centred on the wall x = 10 and starting at (10, 7, 0), thus exactly where the wall cuts it.
  curves.append(new GArc(XYZ(10, 5, 0), 2, XYZ(0, 1, 0), XYZ(-1, 0, 0)));
  GPolyCurve circle(curves);
  Owner<ExtrudedPolygonClipper> const clipper = makeClipper(SQUARE, makePnts({{0, 0, 1}, {0, 0, -1}}));
  Arr<GNode*> out;
  ASSERT_EQ(clipper->clipGNode(&circle, &out), NodeClipClipped);
  ASSERT_EQ(out.size(), 1);
  Arr<GNode*> half;
  auto const& kept = dynamic_cast<GPolyCurve&>(*out[0]);
  // These curves still belong to the kept polycurve, so this list must not be deleted.
  for (int i = 0; i < kept.getNumCurves(); ++i) half.append(const_cast<GCurve*>(kept.getCurve(i)));
  // Half a disc of radius 2. The chords in getArea miss about 1e-5 of it, hence the wider
  // tolerance.
  EXPECT_NEAR(getArea(half), 2 * PI, 1e-4);
  deleteNodes(out);

  // Everything twice as large and behind the back plane.
  Trf scale;
  scale.scaleLeft(2);
  clipper->pushClipPlanes(scale, /*fromFirst=*/false);
  // The walls now reach to 20 and the plane has moved from z = 1 to z = 2. The second line fits
  // only as long as this lasts, and is outside again after the pop.
  GLine behind(XYZ(5, 5, 3), XYZ(6, 5, 3)), within(XYZ(19, 15, 1), XYZ(18, 15, 1));
  EXPECT_EQ(clipper->clipGNode(&behind, &out), NodeClipOutside);
  EXPECT_EQ(clipper->clipGNode(&within, &out), NodeClipInside);
  clipper->popClipPlanes();
  EXPECT_EQ(clipper->clipGNode(&within, &out), NodeClipOutside);
}

TEST(ExtrudedPolygonClipperTest, OpenLoopsThatLoseNodesAreClipped) {
  Owner<ExtrudedPolygonClipper> const clipper = makeClipper(SQUARE);
  Arr<GNode*> loop;
  loop.append(new GLine(XYZ(5, 5, 0), XYZ(6, 5, 0)));
  EXPECT_EQ(clipper->clipGNodeLoop(loop, /*open=*/true), NodeClipInside);
  loop.append(new GLine(XYZ(15, 5, 0), XYZ(15, 6, 0)));
  // Losing a whole node counts as clipped even if no node was cut. Outside is returned only when
  // nothing remains.
  EXPECT_EQ(clipper->clipGNodeLoop(loop, /*open=*/true), NodeClipClipped);
  EXPECT_EQ(loop.size(), 1);
  deleteNodes(loop);
  loop.append(new GLine(XYZ(15, 5, 0), XYZ(15, 6, 0)));
  EXPECT_EQ(clipper->clipGNodeLoop(loop, /*open=*/true), NodeClipOutside);
  EXPECT_TRUE(loop.empty());
}

TEST(ExtrudedPolygonClipperTest, PolylinesAreCutAndTextsAreNot) {
  // The clipper that is cloned is gone after this statement, so the clone must not depend on it.
  Owner<ExtrudedPolygonClipper> const clipper(makeClipper(SQUARE)->clone());
  GPolyLine polyLine;
  polyLine.setCoord(makePnts({{1, 1, 7}, {15, 1, 7}, {15, 2, 7}, {1, 2, 7}}));
  Arr<GNode*> out;
  EXPECT_EQ(clipper->clipGNode(&polyLine, &out), NodeClipClipped);
  ASSERT_EQ(out.size(), 2);
  // Two stretches from x = 1 to 10. An open polyline gets no hidden line between its pieces.
  EXPECT_DOUBLE_EQ(getVisibleLength(out), 18);
  deleteNodes(out);

  GText text;
  // A text isn't cut, it stays or goes with its position.
  for (double const x : {5., 15.}) {
    text.setCoord(XYZ(x, 5, 0));
    EXPECT_EQ(clipper->clipGNode(&text, &out), x < 10 ? NodeClipInside : NodeClipOutside);
  }
  DbgReportCapture const reports;
  GPoint point;
  EXPECT_EQ(clipper->clipGNode(&point, &out), NodeClipOutside);
  EXPECT_EQ(reports.count("Unsupported GNode type"), 1);
  EXPECT_EQ(clipper->clipPoint(XYZ(15, 5, 0)), NodeClipInside);
  EXPECT_EQ(reports.count("Method clipPoint not yet implemented"), 1);
}

// The planes in front and at the back follow boxes and new settings, the walls don't.
TEST(ExtrudedPolygonClipperTest, ItsPlanesCanBeReplaced) {
  Owner<ExtrudedPolygonClipper> const clipper = makeClipper(SQUARE, makePnts({{0, 0, 1}, {0, 0, -1}}));
  DbgReportCapture const reports;
  GLine line(XYZ(5, 5, 3), XYZ(6, 5, 3));
  Arr<GNode*> out;
  EXPECT_EQ(clipper->clipGNode(&line, &out), NodeClipOutside);
  // The limit in z rises from 1 to 4, which lets the line at z = 3 in.
  clipper->setClipPlanes(makePnts({{0, 0, 4}, {0, 0, -1}}));
  EXPECT_EQ(clipper->clipGNode(&line, &out), NodeClipInside);
  EXPECT_EQ(clipper->pushNodeBox(Outline(XYZ(0, 0, 5), XYZ(1, 1, 6))), NodeClipOutside);
  clipper->popNodeBox();
  EXPECT_EQ(clipper->pushNodeBox(Outline(XYZ(0, 0, 3), XYZ(1, 1, 6))), NodeClipClipped);
  clipper->popNodeBox();
  EXPECT_EQ(reports.count("not yet implemented"), 4);
  // Here the walls move as well. They now span x from 20 to 30 and the plane lies at z = 6, so the
  // old line fails at x = 5 although its height would fit.
  clipper->transformClipPlanes(makeShift({20, 0, 2}));
  EXPECT_EQ(clipper->clipGNode(&line, &out), NodeClipOutside);
  GLine moved(XYZ(25, 5, 5), XYZ(26, 5, 5));
  EXPECT_EQ(clipper->clipGNode(&moved, &out), NodeClipInside);
}

}
