// Crossings of every pair of curve kinds, in both orders of the curves.
#include "curves/crossings/IntersectCurves.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

namespace {

// Serves both to match found points with expected ones and to check that the parameters lead to
// them.
double const VERTEX_EPS = TessEpsCntrl().getVertexEps();
XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

using Curve = std::shared_ptr<GCurve const>;

Curve segment(XYZ const& start, XYZ const& end) { return Curve(new GLine(start, end)); }
// Has no bounds, unlike segment, so it can't be asked for crossings within its bounds or for
// normalized parameters.
Curve line(XYZ const& pnt, XYZ const& dir) { return Curve(new GLine(false, pnt, dir)); }
// Is given no range and counts as unbound, whereas arc from 0 to TWO_PI is a bound curve that
// covers the same points.
Curve circle(XYZ const& centre, double radius, XYZ const& x = X, XYZ const& y = Y) {
  return Curve(new GArc(centre, radius, x, y));
}
Curve arc(double radius, double start, double end, XYZ const& x = X, XYZ const& y = Y) {
  double const range[2] = {start, end};
  return Curve(new GArc(ORIGIN, radius, x, y, range));
}
Curve ellipse(XYZ const& centre, double rx, double ry, XYZ const& x = X, XYZ const& y = Y) {
  return Curve(new GEllipse(centre, rx, ry, x, y));
}

// Entry i of the three arrays belongs to one crossing. params[0] belongs to the curve passed
// first, so it changes its meaning when a test swaps the curves.
struct Found {
  CompareSetResult result;
  Arr<double> params[2];
  Arr<double[3]> points;
};

// Asks for normalized parameters only from curves that have bounds. Without them there is no range
// to normalize by, and intersectCurves refuses the call.
Found intersect(GCurve const& a, GCurve const& b, bool withinA, bool withinB, bool normalized = false,
                bool findLineOverlaps = false) {
  Found found;
  found.result = intersectCurves(&a, &b, withinA, withinB, normalized && a.isBound(), normalized && b.isBound(),
                                 &found.params[0], &found.params[1], &found.points, findLineOverlaps);
  return found;
}

// For example, the line at y = 0.5 meets the circle of an arc from -1 to 1 on both sides, so
// unbound has two points. Only the right one lies on the arc itself, so within has one.
struct PairCase {
  std::string name;
  Curve a, b;
  std::vector<XYZ> unbound;  // the crossings when the curves go on beyond their ends
  std::vector<XYZ> within;   // those within the bounds of both
};

// Found by googletest through the namespace of PairCase, so it has to stay in the same one.
// Failures then show the name of the pair rather than its bytes.
void PrintTo(PairCase const& pair, std::ostream* out) { *out << pair.name; }

class CurvePairsTest : public testing::TestWithParam<PairCase> {
 protected:
  // Leaves the order of the crossings open. The counts must agree and each expected point must
  // have exactly one found point near it, so a crossing reported twice fails just like a missing
  // one. Then both curves are evaluated at their parameters, which shows that each point lies on
  // both and that the parameters are in the right arrays.
  static void check(GCurve const& a, GCurve const& b, bool within, bool normalized, std::vector<XYZ> const& expected) {
    Found const found = intersect(a, b, within, within, normalized);
    EXPECT_EQ(found.result, expected.empty() ? CSR_DISJOINT : CSR_POINTS);
    int const count = int(expected.size());
    ASSERT_EQ(found.points.size(), count);
    ASSERT_EQ(found.params[0].size(), count);
    ASSERT_EQ(found.params[1].size(), count);
    for (XYZ const& pnt : expected) {
      int numNear = 0;
      for (int i = 0; i < count; ++i) numNear += vecDist(found.points[i], pnt) < VERTEX_EPS;
      EXPECT_EQ(numNear, 1) << pnt.x << ' ' << pnt.y << ' ' << pnt.z;
    }
    GCurve const* const curves[2] = {&a, &b};
    for (int side = 0; side < 2; ++side)
      for (int i = 0; i < count; ++i) {
        XYZ place;
        // Must use the same rule as intersect: parameters of an unbound curve are raw even when
        // normalized ones were asked for.
        curves[side]->evaluate(normalized && curves[side]->isBound(), found.params[side][i], place);
        EXPECT_LT(vecDist(place, found.points[i]), VERTEX_EPS) << "curve " << side;
      }
  }
};

// Each pair is tried in both orders, with and without bounds, and with raw and normalized
// parameters, eight calls in all. The expected points are the same in either order because check
// ignores which curve came first.
TEST_P(CurvePairsTest, FindsEachCrossingOnceOnBothCurves) {
  Curve const &a = GetParam().a, &b = GetParam().b;
  for (bool const normalized : {false, true}) {
    check(*a, *b, false, normalized, GetParam().unbound);
    check(*b, *a, false, normalized, GetParam().unbound);
    check(*a, *b, true, normalized, GetParam().within);
    check(*b, *a, true, normalized, GetParam().within);
  }
}

// The ellipses x² + y² / 4 = 1 and x² / 4 + y² = 1 meet where x² = y² = 4 / 5, so both coordinates
// are 2 * S5 in size.
double const S5 = std::sqrt(0.2);

std::vector<PairCase> getLinePairs() {
  Curve const crossing = segment(XYZ(-2, 0.5, 0), XYZ(2, 0.5, 0));
  // On the unit circle y = 0.5 gives x² = 1 - 0.25. The ellipse used below is twice as wide along
  // x, so its crossings lie at twice that.
  double const half = std::sqrt(0.75);
  // The arc from 6 to 7 contains TWO_PI, about 6.28, so the crossing at angle 0 lies within it
  // although 0 itself isn't in the range. Lines that pass each other at a distance of 1e-6 already
  // count as apart.
  return {
      {"LineLine", crossing, segment(XYZ(1, 0, 0), XYZ(1, 2, 0)), {{1, 0.5, 0}}, {{1, 0.5, 0}}},
      {"LineLineBeyondEnd", crossing, segment(XYZ(1, 1, 0), XYZ(1, 2, 0)), {{1, 0.5, 0}}, {}},
      {"LineLineSkew", crossing, segment(XYZ(1, 0, 1e-6), XYZ(1, 2, 1e-6)), {}, {}},
      {"LineLineParallel", crossing, segment(XYZ(-2, 0.6, 0), XYZ(2, 0.6, 0)), {}, {}},
      {"LineCircle", crossing, arc(1, 0, TWO_PI), {{-half, 0.5, 0}, {half, 0.5, 0}}, {{-half, 0.5, 0}, {half, 0.5, 0}}},
      {"LineArc", crossing, arc(1, -1, 1), {{-half, 0.5, 0}, {half, 0.5, 0}}, {{half, 0.5, 0}}},
      {"LineArcAcrossSeam", segment(XYZ(-2, 0, 0), XYZ(2, 0, 0)), arc(1, 6, 7), {{-1, 0, 0}, {1, 0, 0}}, {{1, 0, 0}}},
      {"LineTangentToArc", segment(XYZ(-1, 1, 0), XYZ(1, 1, 0)), arc(1, 0, 2), {{0, 1, 0}}, {{0, 1, 0}}},
      {"LineThroughPlaneOfArc", segment(XYZ(1, 0, -1), XYZ(1, 0, 1)), arc(1, -1, 1), {{1, 0, 0}}, {{1, 0, 0}}},
      {"LineThroughPlaneBesideArc", segment(XYZ(1.000001, 0, -1), XYZ(1.000001, 0, 1)), arc(1, -1, 1), {}, {}},
      {"LineAboveArc", segment(XYZ(-2, 0, 0.1), XYZ(2, 0, 0.1)), arc(1, -1, 1), {}, {}},
      // The origin lies so far away that the least tilt lifts it off the plane.
      {"DistantLineCircle",
       segment(XYZ(-3e4, 0.5, 1e-5), XYZ(3e4, 0.5, -1e-5)),
       arc(1, 0, TWO_PI),
       {{-half, 0.5, 0}, {half, 0.5, 0}},
       {{-half, 0.5, 0}, {half, 0.5, 0}}},
      {"LineEllipse",
       crossing,
       ellipse(ORIGIN, 1, 2, Y, X),
       {{-half * 2, 0.5, 0}, {half * 2, 0.5, 0}},
       {{-half * 2, 0.5, 0}, {half * 2, 0.5, 0}}},
      {"LineThroughPlaneOfEllipse",
       segment(XYZ(2, 0, -1), XYZ(2, 0, 1)),
       ellipse(ORIGIN, 1, 2, Y, X),
       {{2, 0, 0}},
       {{2, 0, 0}}},
  };
}

std::vector<PairCase> getConicPairs() {
  Curve const unit = arc(1, 0, TWO_PI);
  // The circle x² + y² = 2 and the ellipse x² / 4 + y² = 1 give x² = 4 / 3 and y² = 2 / 3. s
  // belongs to the shifted ellipse: at x = -0.2 it has y² = 1 - 0.3 * 0.3 / 2.25 = 0.96, and so
  // does the unit circle.
  double const half = std::sqrt(0.75), x = std::sqrt(4.0 / 3), y = std::sqrt(2.0 / 3), s = std::sqrt(0.96);
  std::vector<XYZ> const fourPlaces = {{-x, y, 0}, {-x, -y, 0}, {x, y, 0}, {x, -y, 0}};
  // The linked circles cross each other's planes without meeting: the second comes through the
  // plane of the first at x = 0 and x = 2. The large circle bends away from the y axis by only 0.2
  // * 0.2 / 2e4 = 2e-6 at the crossings, so the points expected on that axis are within the
  // tolerance but not exact.
  return {
      {"TwoCircles", unit, circle(X, 1), {{0.5, half, 0}, {0.5, -half, 0}}, {{0.5, half, 0}, {0.5, -half, 0}}},
      {"CirclesTouchOutside", unit, circle(X * 2, 1), {X}, {X}},
      {"CirclesTouchInside", unit, circle(X * 0.5, 0.5, Y, X), {X}, {X}},
      {"CirclesApart", unit, circle(X * 2.1, 1), {}, {}},
      {"CircleInsideCircle", unit, circle(X * 0.1, 0.5), {}, {}},
      {"CirclesOfParallelPlanes", unit, circle(XYZ(1, 0, 1e-6), 1), {}, {}},
      {"TwoArcs", arc(1, -1, 2), circle(X, 1, Y, X), {{0.5, half, 0}, {0.5, -half, 0}}, {{0.5, half, 0}}},
      {"CirclesOfTwoPlanes", unit, arc(1, -1, 1, X, Z), {X, -X}, {X}},
      {"CirclesOfTwoPlanesTouch", unit, circle(Y + Z, 1, Y, Z), {Y}, {Y}},
      {"LinkedCircles", unit, circle(X, 1, X, Z), {}, {}},
      {"CircleEllipse", arc(std::sqrt(2.0), 0, TWO_PI), ellipse(ORIGIN, 2, 1), fourPlaces, fourPlaces},
      {"CircleTouchesEllipseInside", unit, ellipse(ORIGIN, 2, 1), {Y, -Y}, {Y, -Y}},
      {"CircleTouchesAndCrossesEllipse",
       arc(1, -1, 1),
       ellipse(XYZ(-0.5, 0, 0), 1.5, 1),
       {X, {-0.2, s, 0}, {-0.2, -s, 0}},
       {X}},
      {"TwoEllipses",
       ellipse(ORIGIN, 1, 2),
       ellipse(ORIGIN, 2, 1),
       {{-2 * S5, 2 * S5, 0}, {-2 * S5, -2 * S5, 0}, {2 * S5, 2 * S5, 0}, {2 * S5, -2 * S5, 0}},
       {{-2 * S5, 2 * S5, 0}, {-2 * S5, -2 * S5, 0}, {2 * S5, 2 * S5, 0}, {2 * S5, -2 * S5, 0}}},
      {"EllipseCircleOfTwoPlanes", ellipse(ORIGIN, 2, 1), circle(X, 1, X, Z), {X * 2}, {X * 2}},
      {"EllipsesOfTwoPlanesTouch", ellipse(ORIGIN, 2, 1), ellipse(XYZ(0, 1, 3), 1, 3, X, Z), {Y}, {Y}},
      {"LargeCircleSmallEllipse",
       circle(-X * 1e4, 1e4),
       ellipse(ORIGIN, 0.1, 0.2),
       {{0, 0.2, 0}, {0, -0.2, 0}},
       {{0, 0.2, 0}, {0, -0.2, 0}}},
  };
}

// The whole circle as four rational quarters, or one of them.
Curve nurbsCircle(double radius, int numQuarters = 4) {
  // Even entries lie on the circle and odd ones are corners of the square around it. With the
  // weight sqrt(0.5) at the corners, each three points make an exact quarter.
  XYZ const corners[9] = {X, X + Y, Y, Y - X, -X, -X - Y, -Y, X - Y, X};
  Arr<WPoint> pnts;
  Arr<double> knots;
  // A spline of degree 2 needs three more knots than points. For one quarter they come out as 0,
  // 0, 0, 1, 1, 1; for four, each inner whole number stands twice, and each quarter takes one unit
  // of the parameter.
  knots.append(0);
  for (int i = 0; i <= 2 * numQuarters; ++i) {
    XYZ const pnt = corners[i] * radius;
    pnts.append(WPoint{pnt.x, pnt.y, pnt.z, i % 2 ? std::sqrt(0.5) : 1});
    if (i % 2 == 0) knots.append(i / 2);
    if (i % 2 == 0) knots.append(i / 2);
  }
  knots.append(numQuarters);
  auto* const spline = new GNurbSpline(2, /*rational=*/true, /*periodic=*/false, pnts, knots);
  spline->boundCurve(0, numQuarters);
  return Curve(spline);
}

// Straight from point to point, each with its parameter. Two at one parameter leave a gap.
Curve polyline(std::vector<XYZ> const& corners, std::vector<double> const& params) {
  Arr<WPoint> pnts;
  Arr<double> knots;
  for (XYZ const& pnt : corners) pnts.append(WPoint{pnt.x, pnt.y, pnt.z, 1});
  // Degree 1 needs two more knots than corners, so the first and the last parameter are doubled:
  // 0, 1, 2 becomes 0, 0, 1, 2, 2. There must be as many parameters as corners.
  knots.append(params.front());
  for (double const param : params) knots.append(param);
  knots.append(params.back());
  auto* const spline = new GNurbSpline(1, /*rational=*/false, /*periodic=*/false, pnts, knots);
  spline->boundCurve(params.front(), params.back());
  return Curve(spline);
}

// Through the points, with a free start and end.
Curve hermite(std::vector<XYZ> const& pnts) {
  Arr<XYZ> given;
  for (XYZ const& pnt : pnts) given.append(pnt);
  auto* const spline = new GHermiteSpline(given, nullptr, nullptr, /*periodic=*/false);
  // The spline chooses its own parameters, so the bounds have to be read back from it.
  spline->boundCurve(spline->getParams().front(), spline->getParams().back());
  return Curve(spline);
}

// Closed, with a straight last span. Half a period before its middle, rounding leads into that span, not to the first node.
Curve drop() {
  Arr<XYZ> pnts, tangents;
  Arr<double> nodes;
  for (XYZ const& pnt : {ORIGIN, Y * 8, -X, ORIGIN}) pnts.append(pnt);
  // Speeds along x only, so the heights come from the points alone. Halfway through the first span
  // y is 4 and x is (1 + 7) / 8 = 1. Halfway through the second, y is 4 again and x is -0.5 - 7 /
  // 8 - 1 / 8 = -1.5. These are the crossings expected of LineDrop. In the last span both speeds
  // equal the step from -1 to 0, which makes it straight.
  for (double const speed : {1, -7, 1, 1}) tangents.append(X * speed);
  for (double const node : {0.8, 1.8, 2.8, 3.8}) nodes.append(node);
  auto* const spline = new GHermiteSpline(pnts, tangents, nodes, /*periodic=*/true);
  spline->boundCurve(nodes.front(), nodes.back());
  return Curve(spline);
}

std::vector<PairCase> getSplinePairs() {
  double const x = std::sqrt(4.0 / 3), y = std::sqrt(2.0 / 3), half = std::sqrt(0.75), root = std::sqrt(2.0);
  std::vector<XYZ> const fourPlaces = {{-x, y, 0}, {-x, -y, 0}, {x, y, 0}, {x, -y, 0}};
  // Two waves of one period about the x axis.
  Curve const wave = hermite({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, -1, 0}, {4, 0, 0}});
  // Runs steeply through the wave, so the two share only the middle point at x = 2.
  Curve const upright = hermite({{2, -3, 0}, {2.5, -1, 0}, {2, 0, 0}, {1.5, 1, 0}, {2, 3, 0}});
  // Up to the tip and down again: its ends don't tell how far it reaches.
  Curve const spike = polyline({ORIGIN, XYZ(2, 8, 0), X * 4}, {0, 1, 2});
  // The sides of the spike have slope 4, so height 7.9 is reached 0.1 / 4 = 0.025 before and after
  // its tip. At the osculating pairs, the ellipse has the radius of curvature 1 * 1 / 2 = 0.5 at
  // its right end, just that of the circle. The curves cling together there but must give a single
  // point.
  return {
      {"LineNurbs",
       segment(XYZ(-2, 0.5, 0), XYZ(0, 0.5, 0)),
       nurbsCircle(1),
       {{-half, 0.5, 0}, {half, 0.5, 0}},
       {{-half, 0.5, 0}}},
      {"LineNurbsAtSeam", segment(-X * 2, X * 2), nurbsCircle(1), {X, -X}, {X, -X}},
      {"LineTouchesNurbs", segment(XYZ(-1, 1, 0), XYZ(1, 1, 0)), nurbsCircle(1), {Y}, {Y}},
      {"LineBesideNurbs", segment(XYZ(-1, 1.0001, 0), XYZ(1, 1.0001, 0)), nurbsCircle(1), {}, {}},
      {"LineThroughPlaneOfNurbs", segment(X - Z, X + Z), nurbsCircle(1), {X}, {X}},
      {"LineHermite", segment(-X, X * 5), wave, {ORIGIN, X * 2, X * 4}, {ORIGIN, X * 2, X * 4}},
      {"ArcNurbs", arc(1, 0, 2), hermite({{0, -2, 0}, {0, 2, 0}}), {Y, -Y}, {Y}},
      {"ArcNurbsOfTwoPlanes", arc(1, -1, 1, X, Z), nurbsCircle(1), {X, -X}, {X}},
      {"EllipseNurbs", ellipse(ORIGIN, 2, 1), nurbsCircle(root), fourPlaces, fourPlaces},
      {"EllipseTouchesNurbs", ellipse(ORIGIN, 2, 1), nurbsCircle(1), {Y, -Y}, {Y, -Y}},
      {"EllipseOsculatesNurbs", ellipse(X * -1.5, 2, 1), nurbsCircle(0.5), {X * 0.5}, {X * 0.5}},
      {"EllipseOsculatesCircle", ellipse(X * -1.5, 2, 1), arc(0.5, -1, 1), {X * 0.5}, {X * 0.5}},
      {"NurbsHermite", nurbsCircle(2), wave, {X * 2}, {X * 2}},
      {"TwoHermites", wave, upright, {X * 2}, {X * 2}},
      {"HermitesEndToEnd",
       hermite({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}}),
       hermite({{2, 0, 0}, {3, 1, 0}, {4, 0, 0}}),
       {X * 2},
       {X * 2}},
      {"LineSpike", segment(XYZ(0, 4, 0), XYZ(4, 4, 0)), spike, {{1, 4, 0}, {3, 4, 0}}, {{1, 4, 0}, {3, 4, 0}}},
      {"TwoSpikes",
       polyline({Y * 7, XYZ(9, 7, 0), XYZ(9, 6, 0)}, {0, 1, 2}),
       spike,
       {{1.75, 7, 0}, {2.25, 7, 0}},
       {{1.75, 7, 0}, {2.25, 7, 0}}},
      {"LineNearCorner",
       segment(XYZ(0, 7.9, 0), XYZ(4, 7.9, 0)),
       polyline({ORIGIN, XYZ(2, 8, 0), X * 4, X * 9}, {0, 1, 2, 5}),
       {{1.975, 7.9, 0}, {2.025, 7.9, 0}},
       {{1.975, 7.9, 0}, {2.025, 7.9, 0}}},
      {"LineNearGap",
       segment(XYZ(1.5, 6.5, 0), XYZ(1.5, 7.5, 0)),
       polyline({XYZ(-3, 7, 0), XYZ(2, 7, 0), XYZ(2, 6, 0), XYZ(7, 6, 0)}, {0, 1, 1, 4}),
       {{1.5, 7, 0}},
       {{1.5, 7, 0}}},
      // The corners lie on one line, but the parameter stops between them.
      {"LineBeforeStop",
       segment(XYZ(8, -1, 0), XYZ(8, 1, 0)),
       polyline({ORIGIN, X * 10, X * 10, X * 20}, {0, 1, 2, 3}),
       {X * 8},
       {X * 8}},
      {"LineDrop", segment(XYZ(-4, 4, 0), XYZ(4, 4, 0)), drop(), {{1, 4, 0}, {-1.5, 4, 0}}, {{1, 4, 0}, {-1.5, 4, 0}}},
      {"NurbsApart", nurbsCircle(1), nurbsCircle(1.001), {}, {}},
  };
}

// About the z axis, one foot up in every turn.
Curve helix(double start, double end, XYZ const& x = X, double rise = 1 / TWO_PI) {
  // The rise is per radian, so 1 / TWO_PI gives one foot in a full turn. A negative rise gives the
  // left-handed helix.
  return Curve(GCylindricalHelix::create(ORIGIN, x, Z, 1, rise, start, end).release());
}

std::vector<PairCase> getHelixPairs() {
  Curve const threeTurns = helix(0, 3 * TWO_PI);
  // Points of the helix: at angle PI it has risen by half a foot, at HALF_PI by a quarter.
  XYZ const halfTurn(-1, 0, 0.5), quarter(0, 1, 0.25);
  // The line of HelixLineTwice goes through the cylinder twice. It leaves at x = 1 at height 0.5 +
  // 1 / 6, while the helix passes x = 1 only at whole heights, so one crossing is left.
  // HelixAboveLine starts a full turn up, so its crossing exists only when the bounds are ignored.
  return {
      {"HelixLine", threeTurns, segment(quarter - X, quarter + X), {quarter}, {quarter}},
      {"HelixLineTwice", threeTurns, segment(halfTurn, X * 3 - halfTurn * 2 + Z * 2), {halfTurn}, {halfTurn}},
      {"HelixLineBetweenTurns", threeTurns, segment(quarter - X + Z * 0.1, quarter + X + Z * 0.1), {}, {}},
      {"HelixAboveLine", helix(TWO_PI, 9), segment(quarter - X, quarter + X), {quarter}, {}},
      {"HelixCrossSection", threeTurns, circle(Z * 1.5, 1), {{-1, 0, 1.5}}, {{-1, 0, 1.5}}},
      {"HelixWiderCircle", threeTurns, circle(Z * 1.5, 1.1), {}, {}},
      {"HelixCircle", threeTurns, circle(halfTurn - X, 1, X, Z), {halfTurn}, {halfTurn}},
      {"HelixEllipse", threeTurns, ellipse(halfTurn - X, 1, 3, X, Z), {halfTurn}, {halfTurn}},
      {"HelixNurbs", threeTurns, nurbsCircle(1), {X}, {X}},
      {"HelixHermite", threeTurns, hermite({quarter - X, quarter, quarter + X + Z}), {quarter}, {quarter}},
      {"HelixHermiteAlmostAlongCylinder",
       helix(-2, 2, X, 0.3),
       hermite({{0.999, -1, 0.8}, {1, 0, 0}, {1.0015, 1.5, -1.2}}),
       {X},
       {X}},
      {"HelixHelixLeftHanded", helix(1, 4), helix(2, 5, X, -1 / TWO_PI), {}, {}},
      {"HelixHelixOfAnotherRise", helix(1, 10), helix(-3, 4, X, -0.5 / TWO_PI), {}, {}},
  };
}

// These become parts of test names, so each must be unique within its group and hold only letters,
// digits and underscores.
std::string getName(testing::TestParamInfo<PairCase> const& info) { return info.param.name; }

INSTANTIATE_TEST_SUITE_P(Lines, CurvePairsTest, testing::ValuesIn(getLinePairs()), getName);
INSTANTIATE_TEST_SUITE_P(Conics, CurvePairsTest, testing::ValuesIn(getConicPairs()), getName);
INSTANTIATE_TEST_SUITE_P(Splines, CurvePairsTest, testing::ValuesIn(getSplinePairs()), getName);
INSTANTIATE_TEST_SUITE_P(Helices, CurvePairsTest, testing::ValuesIn(getHelixPairs()), getName);

TEST(IntersectCurvesTest, CollinearLinesTellHowTheyOverlap) {
  // Covers x from 0 to 1; the cases give the range of the other segment. A common end is answered
  // with CSR_WHOLE_A and one point, a common stretch with CSR_OVERLAP and no point.
  Curve const a = segment(XYZ(0, 0, 0), XYZ(1, 0, 0));
  struct Case {
    double start, end;
    CompareSetResult result;
    int numPoints;
  };
  for (Case const& c : {Case{1, 2, CSR_WHOLE_A, 1}, Case{-1, 0, CSR_WHOLE_A, 1}, Case{0.5, 2, CSR_OVERLAP, 0},
                        Case{-1, 3, CSR_OVERLAP, 0}, Case{0.2, 0.5, CSR_OVERLAP, 0}, Case{2, 3, CSR_DISJOINT, 0}}) {
    for (bool const reversed : {false, true}) {
      Curve const b = reversed ? segment(X * c.end, X * c.start) : segment(X * c.start, X * c.end);
      for (bool const swapped : {false, true}) {
        Found const found = swapped ? intersect(*b, *a, /*withinA=*/true, /*withinB=*/true, /*normalized=*/false,
                                                /*findLineOverlaps=*/true)
                                    : intersect(*a, *b, /*withinA=*/true, /*withinB=*/true, /*normalized=*/false,
                                                /*findLineOverlaps=*/true);
        EXPECT_EQ(found.result, c.result) << c.start << " to " << c.end;
        ASSERT_EQ(found.points.size(), c.numPoints);
        if (!c.numPoints) continue;
        XYZ onA, onB;
        // The flag serves as an index: once the curves are swapped, the parameters of a are in the
        // second array.
        a->evaluate(false, found.params[swapped][0], onA);
        b->evaluate(false, found.params[!swapped][0], onB);
        EXPECT_TRUE(almostEqual(onA, onB) && vecAlmostEqual(onA, found.points[0]));
      }
    }
  }
  // An endless line covers the segment, and the answer names the side that is covered. Without the
  // bounds of either, both are the same endless line and only overlap. With findLineOverlaps off,
  // collinear lines come out as disjoint.
  Curve const whole = line(XYZ(3, 0, 0), X);
  EXPECT_EQ(intersect(*a, *whole, true, false, false, true).result, CSR_WHOLE_A);
  EXPECT_EQ(intersect(*whole, *a, false, true, false, true).result, CSR_WHOLE_B);
  EXPECT_EQ(intersect(*a, *whole, false, false, false, true).result, CSR_OVERLAP);
  EXPECT_EQ(intersect(*a, *whole, false, false, false, false).result, CSR_DISJOINT);
}

TEST(IntersectCurvesTest, CurvesOfOneCarrierTellHowTheyOverlap) {
  auto const makeEllipse = [](double start, double end, bool turned) {
    double const range[2] = {start, end};
    // Both axes turned round shift the parameter by half a turn. The range PI to PI + 1 of the
    // turned ellipse thus covers the angles 0 to 1 of the plain one, and 0 to 1 covers those from
    // PI on.
    return Curve(new GEllipse(ORIGIN, 1, 2, turned ? -X : X, turned ? -Y : Y, range));
  };
  struct Case {
    char const* name;
    Curve a, b;
    CompareSetResult bothWithin;
    std::vector<XYZ> points;
  };
  // Curves that share only their ends are answered by kind: two halves of a circle are disjoint,
  // while two halves of an ellipse give both common ends as points.
  for (Case const& c : {
           Case{"overlap", arc(1, 0, 2), arc(1, 1, 3), CSR_OVERLAP, {}},
           Case{"full circles of other seams", arc(1, 0, TWO_PI), arc(1, 1, 1 + TWO_PI), CSR_OVERLAP, {}},
           Case{"apart", arc(1, 0, 1), arc(1, 2, 3), CSR_DISJOINT, {}},
           Case{"touching", arc(1, 0, HALF_PI), arc(1, HALF_PI, 2), CSR_DISJOINT, {}},
           Case{"two halves", arc(1, 0, PI), arc(1, 0, PI, X, -Y), CSR_DISJOINT, {}},
           Case{"ellipses overlap", makeEllipse(0, 2, false), makeEllipse(PI, PI + 1, true), CSR_OVERLAP, {}},
           Case{"ellipses apart", makeEllipse(0, 2, false), makeEllipse(0, 1, true), CSR_DISJOINT, {}},
           Case{"two halves of an ellipse", makeEllipse(0, PI, false), makeEllipse(0, PI, true), CSR_POINTS, {X, -X}},
       }) {
    SCOPED_TRACE(c.name);
    for (bool const swapped : {false, true}) {
      GCurve const &a = swapped ? *c.b : *c.a, &b = swapped ? *c.a : *c.b;
      Found const found = intersect(a, b, /*withinA=*/true, /*withinB=*/true);
      EXPECT_EQ(found.result, c.bothWithin);
      ASSERT_EQ(found.points.size(), int(c.points.size()));
      for (XYZ const& pnt : c.points)
        EXPECT_EQ(std::count_if(found.points.begin(), found.points.end(),
                                [&](double const(&p)[3]) { return vecAlmostEqual(p, pnt); }),
                  1);
      // Only circles tell which of the two is covered.
      bool const isCircle = a.curveType() == GCT_ARC;
      // The curve whose bounds are ignored runs the full turn and so covers the other one.
      EXPECT_EQ(intersect(a, b, true, false).result, isCircle ? CSR_WHOLE_A : CSR_OVERLAP);
      EXPECT_EQ(intersect(a, b, false, true).result, isCircle ? CSR_WHOLE_B : CSR_OVERLAP);
      EXPECT_EQ(intersect(a, b, false, false).result, CSR_OVERLAP);
    }
  }
}

TEST(IntersectCurvesTest, SplinesThatShareAStretchOverlap) {
  Curve const spline = hermite({{0, 0, 0}, {1, 1, 0}, {2, 0, 1}, {3, -1, 0}, {4, 0, 0}});
  // Takes its range in normalized parameters, so 0 to 0.5 is the first half whatever parameters
  // the spline chose.
  auto const cut = [&](double start, double end, bool reversed) {
    Owner<GCurve> piece = spline->copy();
    double const range[2] = {start, end};
    EXPECT_EQ(piece->trim(true, range), ERR_SUCCESS);
    if (reversed) piece->flip();
    return Curve(piece.release());
  };
  for (bool const reversed : {false, true}) {
    // first keeps its sense while the others are reversed, so shared stretches must be found
    // running with and against each other. first and middle have the part from 0.3 to 0.5 in
    // common.
    Curve const all = cut(0, 1, reversed), first = cut(0, 0.5, false), middle = cut(0.3, 0.7, reversed);
    EXPECT_EQ(intersect(*spline, *all, true, true).result, CSR_OVERLAP);
    EXPECT_EQ(intersect(*first, *middle, true, true).result, CSR_OVERLAP);
    EXPECT_EQ(intersect(*middle, *spline, true, false).result, CSR_WHOLE_A);

    // Pieces that follow each other meet smoothly at their common end.
    Found const found = intersect(*first, *cut(0.5, 1, reversed), /*withinA=*/true, /*withinB=*/true);
    EXPECT_EQ(found.result, CSR_POINTS);
    EXPECT_EQ(found.points.size(), 1);
  }

  // These share their middle only.
  auto const makeBranching = [](double height) {
    Arr<XYZ> pnts, tangents;
    Arr<double> params;
    for (int i = 0; i < 6; ++i) {
      // i % 5 is 0 for the first and the last point only, so just these move by the height. Points
      // 1 to 4 stay, and with the tangents given outright, the three spans between them are equal
      // for any height.
      pnts.append(XYZ(i, std::sin(i) + (i % 5 ? 0 : height), 0));
      tangents.append(XYZ(1, std::cos(i), 0));
      params.append(i);
    }
    auto* const branching = new GHermiteSpline(pnts, tangents, params, false);
    branching->boundCurve(0, 5);
    return Curve(branching);
  };
  EXPECT_EQ(intersect(*makeBranching(1), *makeBranching(-1), true, true).result, CSR_OVERLAP);

  // A spline that is straight from x = 0 to 3. The first segment covers its last third; the second
  // lies beyond it, but the line through it covers the whole spline once its bounds are ignored.
  Curve const straight = hermite({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}});
  EXPECT_EQ(intersect(*segment(X * 2, X * 5), *straight, true, true).result, CSR_OVERLAP);
  EXPECT_EQ(intersect(*segment(X * 7, X * 8), *straight, false, true).result, CSR_WHOLE_B);
}

TEST(IntersectCurvesTest, RulingMeetsTheHelixOnceInEachTurn) {
  Curve const threeTurns = helix(0, 3 * TWO_PI);
  // The ruling runs up and then down, yet the crossings are expected in the order of the helix
  // both times.
  for (XYZ const& dir : {Z, -Z}) {
    Curve const ruling = segment(Y - dir * 5, Y + dir * 5);
    Found const found = intersect(*threeTurns, *ruling, /*withinA=*/true, /*withinB=*/true);
    ASSERT_EQ(found.result, CSR_POINTS);
    ASSERT_EQ(found.points.size(), 3);
    for (int i = 0; i < 3; ++i) {
      // The helix comes to Y at a quarter turn and again after each full turn, at the heights
      // 0.25, 1.25 and 2.25.
      EXPECT_NEAR(found.params[0][i], HALF_PI + i * TWO_PI, 1e-9);
      EXPECT_TRUE(vecAlmostEqual(found.points[i], Y + Z * (i + 0.25)));
    }
    // Without its bounds the helix meets the ruling once per foot between -5 and 5, at -4.75 up to
    // 4.25, which makes ten. With neither bound there would be no end to the crossings, so the
    // call fails.
    EXPECT_EQ(intersect(*ruling, *threeTurns, true, false).points.size(), 10);
    EXPECT_EQ(intersect(*ruling, *threeTurns, false, false).result, CSR_FAILURE);
  }
  EXPECT_EQ(intersect(*threeTurns, *helix(TWO_PI, 10), true, true).result, CSR_OVERLAP);
  EXPECT_EQ(intersect(*threeTurns, *helix(TWO_PI, 10), true, false).result, CSR_WHOLE_B);
  EXPECT_EQ(intersect(*threeTurns, *helix(TWO_PI, 10), false, true).result, CSR_WHOLE_A);
  // Three turns end at 6 * PI, about 18.85, before this helix begins.
  EXPECT_EQ(intersect(*threeTurns, *helix(20, 30), true, true).result, CSR_DISJOINT);
}

TEST(IntersectCurvesTest, HelixBeyondAllLimitsIsRefused) {
  auto const makeHelix = [](double radius, double rise) {
    Owner<GCurve> endless = GCylindricalHelix::create(ORIGIN, X, Z, radius, rise, 0, 1);
    endless->unBoundCurve();
    return Curve(endless.release());
  };
  // Stands on the cylinder of radius 1 and reaches 1e4 both up and down. At a rise of 2e-8 a turn
  // climbs only about 1.26e-7, so the ends are some 8e10 turns away, more than an int can count.
  Curve const upright = segment(X - Z * 1e4, X + Z * 1e4);
  struct {
    Curve helix;
    char const* warning;
  } const cases[] = {{makeHelix(0, 1), "Invalid cylinder in intersectCylindricalHelixWithCurve"},
                     {makeHelix(40000, 1), "Invalid cylinder in intersectCylindricalHelixWithCurve"},
                     {makeHelix(1, 2e-8), "Shift count exceeds limits of int type."}};
  for (auto const& c : cases) {
    DbgReportCapture const reports;
    EXPECT_EQ(intersect(*c.helix, *upright, /*withinA=*/false, /*withinB=*/true).result, CSR_FAILURE);
    EXPECT_EQ(reports.count(c.warning), 1) << c.warning;
  }
}

TEST(IntersectCurvesTest, ArcsOfTwoPlanesMeetAtEndsThatAreAlmostThere) {
  // The arc begins 1e-6 beside X, where the upright one passes. That is near enough to count as a
  // crossing, but the 1e-3 of the next check isn't.
  Curve const almostThere = arc(1, 1e-6, 1), upright = arc(1, -1, 1, X, Z);
  EXPECT_EQ(intersect(*almostThere, *upright, /*withinA=*/true, /*withinB=*/true).result, CSR_POINTS);
  EXPECT_EQ(intersect(*arc(1, 1e-3, 1), *upright, /*withinA=*/true, /*withinB=*/true).result, CSR_DISJOINT);
}

TEST(IntersectCurvesTest, KeepsPointsOfCurvesThatLast) {
  std::vector<XYZ> corners;
  std::vector<double> params;
  for (int i = 0; i < 12; ++i) {
    // Each of the 11 spans goes from just below the x axis to well above it or back, so each
    // crosses the line once.
    corners.push_back(XYZ(0.2 * i - 1, i % 2 ? 1 : -0.02, 0));
    // The spans differ in length, 1.3, 1.3 and 0.4 by turns, so the parameter doesn't keep pace
    // with the corners.
    params.push_back(i + 0.3 * (i % 3));
  }
  Curve const line = segment(-X * 2, X * 2);
  struct {
    Curve spline;
    int numCrossings;
  } const cases[] = {{nurbsCircle(1), 2}, {polyline(corners, params), 11}};
  for (auto const& [spline, numCrossings] : cases) {
    CurvePointsMap kept;
    // The first call declares the curve temporary and must leave no entry behind. The second fills
    // the map, the third finds its entry, and the fourth finds one that doesn't fit. The number of
    // crossings must be the same throughout.
    for (int call = 0; call < 4; ++call) {
      bool const isTemporary = call == 0;
      // The map is keyed by address, which a later curve may get again. Points found under the key
      // therefore needn't belong to this curve.
      if (call == 3) kept[spline.get()] = Arr<double[3]>(20);  // as of a curve that stood there before
      Arr<double[3]> points;
      intersectCurves(spline.get(), line.get(), /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/false,
                      /*normalized2=*/false, nullptr, nullptr, &points, /*findLineOverlaps=*/false, &kept,
                      /*reserved=*/false, isTemporary);
      EXPECT_EQ(points.size(), numCrossings) << call;
      EXPECT_EQ(kept.count(spline.get()), isTemporary ? 0u : 1u);
    }
  }
}

// The spline crosses the line where it also runs along it and is straight.
TEST(IntersectCurvesTest, TripleRootIsOneCrossing) {
  for (double const h : {0.01, 0.1, 1.0, 5.0}) {
    Arr<WPoint> pnts;
    Arr<double> knots;
    double const ys[4] = {-h, h, -h, h};
    // With weights 1, 2, 4, 8 and heights of alternating sign, the numerator of y adds up to h *
    // (3 * t - 1) cubed. So the three roots fall together at t = 1 / 3, whatever h is.
    for (int i = 0; i < 4; ++i) pnts.append(WPoint{6.0 * i - 9, ys[i], 0, std::ldexp(1.0, i)});
    for (int i = 0; i < 8; ++i) knots.append(i / 4);
    GNurbSpline spline(3, /*rational=*/true, /*periodic=*/false, pnts, knots);
    spline.boundCurve(0, 1);
    Found const found = intersect(*segment(X * -30, X * 30), spline, /*withinA=*/true, /*withinB=*/true);
    EXPECT_EQ(found.result, CSR_POINTS) << h;
    ASSERT_EQ(found.points.size(), 1) << h;
    // Near the triple root the height grows with the cube of the distance: 1e-3 beside it, the
    // numerator is only 2.7e-8 * h. The parameter can't be pinned down more closely than this from
    // points.
    EXPECT_NEAR(found.params[1][0], 1.0 / 3, 1e-3) << h;
  }
}

TEST(IntersectCurvesTest, NearestCrossingToAPoint) {
  // The line at y = -0.1 meets the full circle at x = -0.995 and 0.995. Only the right crossing
  // lies on both curves.
  Curve const unit = arc(1, -1, 1), across = segment(-Y * 0.1, -Y * 0.1 + X * 3);
  // Returns the crossing and checks on the way that the parameter for the second curve leads to
  // it.
  auto const find = [&](GCurve const& a, GCurve const& b, XYZ const& pnt, bool preferInside) {
    IntersectCurvesNearPntOptions options;
    options.preferWithinBounds = preferInside;
    XYZ nearest;
    double params[2];
    EXPECT_TRUE(intersectCurvesNearPnt(&a, &b, pnt, nearest, &params[0], &params[1], false, false, &options));
    XYZ place;
    b.evaluate(false, params[1], place);
    EXPECT_TRUE(almostEqual(place, nearest));
    return nearest;
  };
  // From -X the left crossing is nearer, though it lies outside both curves. Preferring the inside
  // must outweigh the distance.
  EXPECT_LT(find(*unit, *across, -X, false).x, 0);
  EXPECT_GT(find(*unit, *across, -X, true).x, 0);
  // Parallel lines have no crossing to offer. The outputs may be null when only the answer
  // matters.
  EXPECT_FALSE(intersectCurvesNearPnt(segment(ORIGIN, X).get(), segment(Y, X + Y).get(), X, nullptr, nullptr, nullptr,
                                      false, false));

  // Two straight splines whose continuations meet half a foot beyond their ends.
  Curve const a = hermite({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}), b = hermite({{2.5, 0.5, 0}, {2.5, 1, 0}, {2.5, 2, 0}});
  // Both splines must grow by 0.5 to meet at x = 2.5, so 0.25 is too short and 1 is enough. A
  // negative maximum doesn't hold them back either.
  for (double const maxExtension : {0.25, 1.0, -1.0}) {
    IntersectCurvesNearPntOptions options;
    options.extendAtEnds = true;
    options.maxExtension = maxExtension;
    XYZ nearest;
    bool const found = intersectCurvesNearPnt(a.get(), b.get(), X * 2.4, nearest, nullptr, nullptr,
                                              /*withinBounds1=*/false, /*withinBounds2=*/false, &options);
    EXPECT_EQ(found, maxExtension != 0.25);
    if (found) {
      EXPECT_TRUE(almostEqual(nearest, X * 2.5));
    }
  }
}

TEST(IntersectCurvesTest, CoarseToleranceFindsNearMisses) {
  IntersectCurvesOptionsForDividedSurfaces options;
  options.useCoarseTolerance = true;
  double const gap = 1e-5;
  Curve const unit = arc(1, 0, TWO_PI), flat = ellipse(ORIGIN, 2, 1);
  // Passes over the flat line at a height of 1e-5, while the upright line passes the top of the
  // circle and of the ellipse at the same distance outside.
  Curve const across = segment(XYZ(0, -2, gap), XYZ(0, 2, gap));
  Curve const upright = segment(XYZ(0, 1 + gap, -2), XYZ(0, 1 + gap, 2));
  Curve const flatLine = segment(XYZ(-2, 0, 0), XYZ(2, 0, 0));
  struct Case {
    GCurve const *a, *b;
    int count;
  };
  for (Case const& c : {Case{across.get(), flatLine.get(), 1}, Case{upright.get(), unit.get(), 1},
                        Case{upright.get(), flat.get(), 1}}) {
    Arr<double[3]> points;
    // Only the options differ between the runs, so they alone turn a miss into a point.
    auto const run = [&](IntersectCurvesOptionsForDividedSurfaces const* given) {
      return intersectCurves(c.a, c.b, /*withinBounds1=*/true, /*withinBounds2=*/false, /*normalized1=*/false,
                             /*normalized2=*/false, nullptr, nullptr, &points, /*findLineOverlaps=*/false, nullptr,
                             /*reserved=*/false,
                             /*dontCacheCurve1=*/false, given);
    };
    EXPECT_EQ(run(nullptr), CSR_DISJOINT);
    EXPECT_EQ(run(&options), CSR_POINTS);
    EXPECT_EQ(points.size(), c.count);
    // A mode shared by the whole process: it overrides the options given. It has to be switched
    // off again, or later cases and tests would run with it. The checks between are EXPECTs, which
    // don't leave the test early.
    DebugModes::DebugMode const* const suppress = DebugModes::find("SuppressCoarseToleranceForIntersectCurves");
    suppress->set(true);
    EXPECT_EQ(run(&options), CSR_DISJOINT);
    suppress->set(false);
  }
}

TEST(IntersectCurvesTest, RefusesWhatItCantAnswer) {
  Curve const endless = line(ORIGIN, X), bound = segment(XYZ(1, -1, 0), XYZ(1, 1, 0)), full = circle(ORIGIN, 1);
  Arr<double> params;
  // An entry from before, which shows what becomes of the array: refused calls leave it alone,
  // while a successful one replaces it.
  params.append(7);
  auto const run = [&](GCurve const* a, GCurve const* b, bool within, bool normalized) {
    return intersectCurves(a, b, within, /*withinBounds2=*/false, normalized, /*normalized2=*/false, &params, nullptr,
                           nullptr);
  };
  DbgReportCapture const reports;
  EXPECT_EQ(run(nullptr, bound.get(), false, false), CSR_FAILURE);
  EXPECT_EQ(run(nullptr, nullptr, false, false), CSR_FAILURE);
  // Bounds and normalized parameters can't be asked of a curve that has none. For a full circle
  // the request for normalized parameters is what fails, as the later call without it succeeds.
  EXPECT_EQ(run(endless.get(), bound.get(), true, false), CSR_FAILURE);
  EXPECT_EQ(run(endless.get(), bound.get(), false, true), CSR_FAILURE);
  EXPECT_EQ(run(full.get(), bound.get(), true, true), CSR_FAILURE);
  // A curve against itself gets a usable answer but is reported too, which makes six reports for
  // the six calls.
  EXPECT_EQ(run(bound.get(), bound.get(), true, false), CSR_OVERLAP);
  EXPECT_EQ(reports.count("Invalid input for intersectCurves."), 6);
  EXPECT_EQ(params.size(), 1);
  EXPECT_EQ(run(full.get(), endless.get(), true, false), CSR_POINTS);  // a full circle has no bounds to be outside of
  // The two crossings at x = -1 and 1; the entry from before is gone.
  EXPECT_EQ(params.size(), 2);

  // With a radius of zero there is no proper ellipse or circle to intersect, so both calls fail.
  EXPECT_EQ(run(ellipse(ORIGIN, 1, 0).get(), bound.get(), false, false), CSR_FAILURE);
  EXPECT_EQ(run(circle(ORIGIN, 0).get(), endless.get(), false, false), CSR_FAILURE);
}

}
