/*
 * Checks spline curves against facts that can be worked out by hand: circles with exact
 * derivatives, pieces that jump or bend at a known knot, lines with a known nearest point. Two
 * builders supply many of the curves, and an accessor class hands the same data to routines that
 * read a curve through virtual getters. The cases evaluate, split, tessellate, project, convert
 * and compare these curves. Several expected numbers rest on the builders' knots, with joints at
 * 2, 4 and 6 on a circle and at 2 between two pieces, so a change to a builder shifts them.
 */
#include "MakeArr.h"
#include "pictor/curves/splines/GNurbSpline.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineFunctions.h"

namespace {
double const V = TessDefaults::VertexEps;

// Quarters of a circle as rational parabolas, from the x axis to the y axis and on.
GNurbSpline makeCircle(XYZ const& centre, double radius, int numQuarters = 4) {
  // The middle weight of a rational quadratic arc is the cosine of half its sweep, here cos 45°.
  // With any other weight the piece would not be part of a circle.
  double const corner = std::sqrt(0.5);
  // Even entries lie on the circle, odd ones on the corners of the square around it, where the
  // tangents at the two neighbouring even entries meet.
  int const steps[8][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  Arr<WPoint> pnts;
  Arr<double> knots = makeArr<double>({0});
  for (int i = 0; i <= 2 * numQuarters; ++i) {
    int const* step = steps[i % 8];
    pnts.append({centre.x + radius * step[0], centre.y + radius * step[1], centre.z, i % 2 ? corner : 1});
    // A quarter takes two units of parameter and the joints are double knots. With the single 0
    // before the loop and one more copy after it, four quarters give 0 0 0 2 2 4 4 6 6 8 8 8:
    // twelve knots for nine points of degree 2.
    if (i % 2 == 0) knots.append(i), knots.append(i);
  }
  knots.append(knots.back());
  return GNurbSpline(2, /*rational=*/true, /*periodic=*/false, pnts, knots);
}

// Two cubic pieces that meet at parameter 2.
GNurbSpline makeTwoPieces(std::initializer_list<WPoint> first, std::initializer_list<WPoint> second) {
  Arr<WPoint> pnts = makeArr(first);
  pnts.appendAll(makeArr(second));
  Arr<double> knots;
  // Four copies of a knot are degree + 1, so the pieces share no control point and may lie apart
  // at 2. The first piece is two units long and the second one unit, so the speeds at the joint
  // are 3/2 times the last leg of the first and 3 times the first leg of the second.
  for (double const knot : {0, 2, 3})
    for (int i = 0; i < 4; ++i) knots.append(knot);
  return GNurbSpline(3, /*rational=*/false, /*periodic=*/false, pnts, knots);
}

// Shows a curve to the accessor's routines through the getters alone. It holds a spline object of
// its own and not a reference, so it can be built from a temporary.
class Data : public NurbsCurveDataAccessor {
 public:
  explicit Data(GNurbSpline const& curve) : m_curve(curve) {}
  bool isRational() const override { return m_curve.isRational(); }
  int getDegree() const override { return m_curve.getDegree(); }
  int getNumKnots() const override { return m_curve.getKnots().size(); }
  int getNumControlPoints() const override { return m_curve.getCtrlPnts().size(); }
  WPoint const& getCtrlPoint(int i) const override { return m_curve.getCtrlPnts()[i]; }
  double getKnot(int i) const override { return m_curve.getKnots()[i]; }

 private:
  GNurbSpline m_curve;
};
}  // namespace

TEST(GNurbSpline, derivativesOfARationalCircleAreExact) {
  // The far centre lies about 21,000 units out, where neighbouring doubles are some 4e-12 apart.
  // The rounding allowance therefore grows with that distance, from 1e-15 at the origin to about
  // 2e-11.
  for (XYZ const& centre : {XYZ(0, 0, 0), XYZ(20000, -7000, 300)}) {
    double const radius = 2;
    GNurbSpline const circle = makeCircle(centre, radius);
    // Steps of 0.1 from 0 to 8 also land on the joints at 2, 4 and 6 and on both ends.
    for (int i = 0; i <= 80; ++i) {
      double const t = i / 10.0;
      XYZ pnt, d1, d2, d3;
      circle.evaluate(false, t, pnt, d1, d2);
      ASSERT_EQ(circle.evaluateThirdDerivative(false, t, d3), ERR_SUCCESS);
      XYZ const arm = pnt - centre;
      // The derivatives of arm . arm = radius².
      double const rounding = 1e-15 * (1 + vecLength(centre));
      EXPECT_NEAR(vecLength(arm), radius, 4 * rounding);
      EXPECT_NEAR(vecDot(arm, d1), 0, 50 * rounding);
      EXPECT_NEAR(vecDot(d1, d1) + vecDot(arm, d2), 0, 50 * rounding);
      EXPECT_NEAR(3 * vecDot(d1, d2) + vecDot(arm, d3), 0, 50 * rounding);
    }
  }
}

TEST(GNurbSpline, centreOfARationalCircleIsEquallyFarFromAllOfIt) {
  GNurbSpline circle = makeCircle(XYZ(1, 2, 3), 5);
  // The range begins inside the first quarter, so the expected parameter 1 is the start of the
  // bound range, not the 0 of the full circle. The tie is reported as ERR_SINGULAR, yet parameter,
  // distance and side must still be filled in.
  circle.boundCurve(1, 4);
  double t = -1, dist = -1;
  bool inside = false;
  EXPECT_EQ(circle.projectPoint(XYZ(1, 2, 3), nullptr, &t, false, &dist, &inside), ERR_SINGULAR);
  EXPECT_EQ(t, 1);
  EXPECT_NEAR(dist, 5, 1e-12);
  EXPECT_TRUE(inside);
  // A thousandth off the centre settles the tie: the nearest point is the top of the circle at
  // parameter 2, inside the range.
  EXPECT_EQ(circle.projectPoint(XYZ(1, 2.001, 3), nullptr, &t), ERR_SUCCESS);
}

TEST(GNurbSpline, unusableDataIsRefused) {
  Arr<WPoint> const good = makeArr<WPoint>({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}),
                    bad = makeArr<WPoint>({{0, 0, 0}, {1, 0, 0, 0}, {1, 1, 0}});
  Arr<double> const knots = makeArr<double>({0, 0, 0, 1, 1, 1}), falling = makeArr<double>({0, 0, 1, 0, 1, 1}),
                    empty = makeArr<double>({1, 1, 1, 1, 1, 1});
  EXPECT_TRUE(GNurbSpline(2, true, false, good, knots).isConstructed());
  // The entries have, in turn, a zero weight, falling knots, a range of no length, three degrees
  // that break the rule knots = points + degree + 1 (degree 1 would need five knots, not six), no
  // points, and nothing at all.
  GNurbSpline const refused[] = {{2, true, false, bad, knots},        {2, true, false, good, falling},
                                 {2, true, false, good, empty},       {1, true, false, good, knots},
                                 {0, true, false, good, knots},       {26, true, false, good, knots},
                                 {2, true, false, Arr<WPoint>(), {}}, GNurbSpline()};
  for (GNurbSpline const& spline : refused) {
    // Starting from ones shows that evaluate writes zeros for a refused spline and doesn't just
    // leave the output alone.
    XYZ pnt(1, 1, 1);
    EXPECT_FALSE(spline.isConstructed());
    spline.evaluate(false, 0.5, pnt);
    EXPECT_TRUE(pnt.isZero());
    EXPECT_FALSE(convertGNurbSplineToHermiteSpline(&spline));
  }
}

TEST(GNurbSpline, splitPartsKeepPointsAndParameters) {
  GNurbSpline const circle = makeCircle(XYZ(1, 2, 3), 5);
  GNurbSpline const gap =
      makeTwoPieces({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 1, 0}, {4, 1, 0}, {5, 0, 0}, {6, 0, 0}});
  // The cuts lie inside a span, on a joint, a hair beside a joint, and on the jump of the gap.
  struct {
    GNurbSpline spline;
    double t;
  } cases[] = {{circle, 3.3}, {circle, 4}, {circle, 4 + 1e-10}, {gap, 0.7}, {gap, 2}};
  for (auto& [spline, t] : cases) {
    for (bool const bound : {false, true}) {
      double range[2];
      // The knots of gap end at 3, so its second part must also agree with the whole curve beyond
      // the last knot, up to 5.5.
      if (bound) spline.boundCurve(0.5, 5.5);
      EXPECT_EQ(spline.getGeomParamRange(range), ERR_SUCCESS);
      Owner<GCurve> parts[2];
      ASSERT_EQ(spline.split(t, &parts[0], &parts[1]), ERR_SUCCESS);
      for (int i = 0; i < 2; ++i) {
        double const from = i ? t : range[0], to = i ? range[1] : t;
        EXPECT_NEAR(parts[i]->getEndParam(0), from, 1e-9);
        EXPECT_NEAR(parts[i]->getEndParam(1), to, 1e-9);
        EXPECT_EQ(parts[i]->isBound(), bound);
        // The shares stay clear of the cut itself, where the two sides of a jump differ. For gap
        // cut at 2 the nearest samples are 1.98 and, when unbound, 2.01.
        for (double const share : {0.01, 0.3, 0.99}) {
          XYZ pnt, expected;
          spline.evaluate(false, std::lerp(from, to, share), expected);
          parts[i]->evaluate(false, std::lerp(from, to, share), pnt);
          EXPECT_LT(vecDist(pnt, expected), 1e-13);
        }
      }
    }
    spline.unBoundCurve();
  }

  // A closed curve may be bound across its joint.
  Arr<WPoint> pnts = makeArr<WPoint>({{0, 0, 0}, {1, 2, 0, 2}, {3, 1, 1}, {4, -2, 0}, {1, -3, 2}});
  // Repeating the first three points, as many as the degree, closes the curve smoothly: eight
  // points, twelve knots and a period of 5. The explicit copy keeps append from being handed a
  // reference into the array it is growing.
  for (int i = 0; i < 3; ++i) pnts.append(WPoint(pnts[i]));
  Arr<double> knots;
  for (int i = 0; i < pnts.size() + 4; ++i) knots.append(i);
  GNurbSpline closed(3, /*rational=*/true, /*periodic=*/true, pnts, knots);  // from 3 to 8
  // The range is 5.5 long, more than the period of 5. It crosses the joint at 8 and then runs over
  // its own beginning: 11.5 to 12 repeats 6.5 to 7.
  double const range[2] = {6.5, 12};
  closed.boundCurve(range);
  Owner<GCurve> before, after;
  for (double const t : {7.2, 8.0 - 1e-10, 8.0, 8.0 + 1e-10, 8.5, 9.0, 11.3}) {
    ASSERT_EQ(closed.split(t, &before, &after), ERR_SUCCESS);
    for (int i = 0; i <= 50; ++i) {
      double const at = std::lerp(range[0], range[1], i / 50.0);
      XYZ pnt, expected;
      closed.evaluate(false, at, expected);
      (at < t ? before : after)->evaluate(false, at, pnt);
      EXPECT_LT(vecDist(pnt, expected), 1e-12) << t << ' ' << at;
    }
    EXPECT_FALSE(before->isParamCyclic() || after->isParamCyclic());
    EXPECT_NEAR(before->getEndParam(1), t, 1e-9);
    EXPECT_EQ(after->getEndParam(1), range[1]);
  }
  // Both parts are emptied here so that the last check can tell whether a refused split has set
  // either of them.
  before.reset();
  after.reset();

  // The ends 0 and 8 are refused as well, since a cut there would leave one part without length.
  for (double const outside : {0.0, 8.0, -1.0, 9.0, double(NAN)})
    EXPECT_EQ(circle.split(outside, &before, &after), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(before || after);
}

// Cuts at a knot come out a trace beside it.
TEST(GNurbSpline, traceOfANeighbouringSpanNeedsNoPoints) {
  GNurbSpline const cubic(3, /*rational=*/false, /*periodic=*/false,
                          makeArr<WPoint>({{0, 0, 0}, {1, 2, 0}, {3, 1, 1}, {4, -2, 0}, {1, -3, 2}}),
                          makeArr<double>({0, 0, 0, 0, 2, 4, 4, 4, 4}));
  for (GNurbSpline const& spline : {makeCircle(XYZ(20000, 3, 0), 5), cubic}) {
    // These are the doubles next to 2, which is a knot of both curves. A range that ends one step
    // past it touches the neighbouring span by about 4e-16, and must get as many points as the
    // range that ends at 2.
    double const traceBefore = std::nextafter(2, 0), traceBehind = std::nextafter(2, 3);
    double const ranges[][2] = {{0, traceBehind}, {traceBefore, 4}, {0, 2}, {2, 4}};
    int counts[4] = {};
    for (int i = 0; i < 4; ++i)
      EXPECT_EQ(spline.getNumTessPnts(TessellationTols(), &counts[i], ranges[i]), ERR_SUCCESS);
    EXPECT_EQ(counts[0], counts[2]);
    EXPECT_EQ(counts[1], counts[3]);
  }
}

TEST(GNurbSpline, breaksAreFoundWithTheirContinuity) {
  // The derivatives at 2 give the expected values. For "change of speed" they are 3 and 6 along
  // the same line, so only the geometric check passes. For "bend" both are 3, but the second
  // derivative jumps from 0 to (0, 6, 0). For "smooth" both second derivatives vanish.
  struct {
    char const* name;
    std::initializer_list<WPoint> first, second;
    int continuity, geometricContinuity;
  } const cases[] = {
      {"gap", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 1, 0}, {4, 1, 0}, {5, 1, 0}, {6, 1, 0}}, -1, -1},
      {"corner", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 0, 0}, {3, 1, 0}, {3, 2, 0}, {3, 3, 0}}, 0, 0},
      {"change of speed",
       {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {6, 0, 0}},
       {{6, 0, 0}, {8, 0, 0}, {10, 0, 0}, {12, 0, 0}},
       0,
       2},
      {"bend", {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {6, 0, 0}}, {{6, 0, 0}, {7, 0, 0}, {8, 1, 0}, {8, 2, 0}}, 1, 1},
      {"smooth", {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {6, 0, 0}}, {{6, 0, 0}, {7, 0, 0}, {8, 0, 0}, {9, 1, 0}}, 2, 2},
  };
  for (auto const& [name, first, second, continuity, geometricContinuity] : cases) {
    for (bool const checkG2 : {false, true}) {
      SCOPED_TRACE(name);
      int const expected = checkG2 ? geometricContinuity : continuity;
      Arr<ContinuityInfo> infos;
      // No continuity here is 7, so a value that was never written would show.
      int lowest = 7;
      ASSERT_EQ(makeTwoPieces(first, second).findC2Discontinuities(&infos, &lowest, nullptr, nullptr, checkG2),
                ERR_SUCCESS);
      EXPECT_EQ(lowest, expected);
      // A joint that reaches 2 isn't listed, so the array holds one entry or none, while the
      // lowest continuity is reported either way.
      ASSERT_EQ(infos.size(), expected < 2);
      if (infos.empty()) continue;
      EXPECT_EQ(infos[0].param, 2);
      EXPECT_EQ(infos[0].continuity, expected);
    }
  }

  // Only strictly inside the range.
  Arr<ContinuityInfo> infos;
  // The corner at 2 is the end of the first range, the start of the second, and lies before the
  // third, which also reaches past the last knot.
  double const ranges[][2] = {{0, 2}, {2, 3}, {2.5, 9}};
  for (auto const& range : ranges) {
    EXPECT_EQ(makeTwoPieces(cases[1].first, cases[1].second).findC2Discontinuities(&infos, nullptr, range),
              ERR_SUCCESS);
    EXPECT_TRUE(infos.empty());
  }
  // The quarters of a circle meet at double knots with equal curvature; the parameter runs evenly enough for C1 alone.
  ASSERT_EQ(makeCircle(XYZ(), 1).findC2Discontinuities(&infos), ERR_SUCCESS);
  EXPECT_EQ(infos.size(), 3);
  // The array still holds the three joints found above, so it must also be emptied by the call.
  ASSERT_EQ(makeCircle(XYZ(), 1).findC2Discontinuities(&infos, nullptr, nullptr, nullptr, true), ERR_SUCCESS);
  EXPECT_TRUE(infos.empty());
}

TEST(SplineFunctions, multipleKnotsAndTheirDerivativeTolerances) {
  // For degree 3 the interior knots with several copies are 2, twice from index 5, and 4, three
  // times from index 7. The single knot 1 and the fourfold ends don't count.
  Arr<double> const knots = makeArr<double>({0, 0, 0, 0, 1, 2, 2, 4, 4, 4, 5, 5, 5, 5});
  Arr<double> values;
  Arr<int> mults, idxs;
  ASSERT_EQ(findMultipleInteriorKnots(knots, 3, nullptr, &values, &mults, &idxs), ERR_SUCCESS);
  ASSERT_EQ(values.size(), 2);
  EXPECT_EQ(values[1], 4);
  EXPECT_EQ(mults[1], 3);
  EXPECT_EQ(idxs[1], 7);
  // The range ends on the knot 4, which drops out, so that only 2 is left.
  double const upToKnot[2] = {1, 4};
  ASSERT_EQ(findMultipleInteriorKnots(knots, 3, upToKnot, &values, &mults, &idxs), ERR_SUCCESS);
  ASSERT_EQ(values.size(), 1);

  SplineContinuityToleranceInfo const tols;
  double d1Tol = 0, d2Tol = 0;
  // Either copy of the knot 2 may be asked for. Its neighbours are 1 and 4, and the shorter span
  // has length 1, so the tolerance is plain V.
  for (int const copy : {5, 6}) {
    ASSERT_EQ(computeNurbsDerivTolerances(knots, 3, copy, tols, &d1Tol, &d2Tol), ERR_SUCCESS);
    EXPECT_DOUBLE_EQ(d1Tol, V);
  }
  // The spans beside 0.5 are 0.5 and 2.5 long. The expected tolerances divide V by the shorter
  // one, and by its square for the second derivative.
  ASSERT_EQ(computeNurbsDerivTolerances(makeArr<double>({0, 0, 0.5, 3, 3}), 1, 2, tols, &d1Tol, &d2Tol), ERR_SUCCESS);
  EXPECT_DOUBLE_EQ(d1Tol, V / 0.5);
  EXPECT_DOUBLE_EQ(d2Tol, V / 0.25);
  // Indices 0 and 3 are copies of the first knot, 10 and 13 of the last, and 20 and -1 lie outside
  // the fourteen knots.
  for (int const end : {0, 3, 10, 13, 20, -1})
    EXPECT_EQ(computeNurbsDerivTolerances(knots, 3, end, tols, &d1Tol, &d2Tol), ERR_BAD_ARGUMENTS);
}

TEST(NurbsCurveDataAccessor, circlesAndEllipsesAreRecognised) {
  Trf tilt, squeeze;
  EXPECT_EQ(tilt.setToRotationAtPoint(0.8, XYZ(1, 2, 0.5), XYZ(3, 1, 1)), ERR_SUCCESS);
  squeeze.m[1][1] = 0.3;
  // The shear turns the axes of the ellipse away from the directions of the control points, so
  // they can't simply be read off.
  squeeze.m[0][1] = 0.2;
  struct {
    int numQuarters;
    bool squeezed, flipped;
  } const cases[] = {{4, false, false}, {1, false, true}, {3, true, false}, {4, true, true}, {1, true, false}};
  for (auto const& [numQuarters, squeezed, flipped] : cases) {
    GNurbSpline curve = makeCircle(XYZ(4, 5, 6), 2, numQuarters);
    if (squeezed) {
      EXPECT_EQ(curve.transform(squeeze), ERR_SUCCESS);
    }
    EXPECT_EQ(curve.transform(tilt), ERR_SUCCESS);
    if (flipped) curve.flip();
    XYZ centre, normal, x, y;
    double ratio, ends[2];
    ASSERT_TRUE(Data(curve).isCircularOrElliptical(centre, normal, x, &ratio, ends));
    EXPECT_EQ(std::fabs(ratio - 1) < 1e-12, !squeezed);
    EXPECT_LT(ends[0], ends[1]);
    // The ellipse that the answer describes runs with the curve.
    vecCross(normal, x, y);
    // The vector x carries the length of one half axis and ratio gives the other. Equal steps of
    // the angle aren't equal steps of the parameter, hence the allowance of 0.1, which still
    // catches an ellipse that runs backwards.
    for (int i = 0; i <= 40; ++i) {
      double const angle = std::lerp(ends[0], ends[1], i / 40.0);
      XYZ const pnt = centre + x * std::cos(angle) + y * (ratio * std::sin(angle));
      double t, dist;
      ASSERT_EQ(curve.invertPoint(pnt, &t, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-8);
      // A full turn starts and ends at the same point, so inverting that point may give either end
      // of the parameter range.
      bool const atJoint = numQuarters == 4 && (i == 0 || i == 40);
      EXPECT_TRUE(atJoint || std::fabs(curve.normalizeParam(t) - i / 40.0) < 0.1);
    }
  }

  // A straight line, a curve of two unlike pieces and a parabola: none is part of a circle or an
  // ellipse.
  GNurbSpline const others[] = {
      makeTwoPieces({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 0, 0}, {4, 0, 0}, {5, 0, 0}, {6, 0, 0}}),
      makeTwoPieces({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 0, 0}, {4, 0, 0}, {5, 0, 0}, {6, 3, 0}}),
      GNurbSpline(2, /*rational=*/false, /*periodic=*/false, makeArr<WPoint>({{-1, 1, 0}, {0, -1, 0}, {1, 1, 0}}),
                  makeArr<double>({0, 0, 0, 1, 1, 1}))};
  for (GNurbSpline const& other : others) {
    XYZ centre, normal, x;
    double ratio, ends[2];
    EXPECT_FALSE(Data(other).isCircularOrElliptical(centre, normal, x, &ratio, ends));
  }
}

TEST(NurbsCurveDataAccessor, dataCollapsedToAPointIsDegenerate) {
  XYZ pnt;
  EXPECT_FALSE(Data(makeCircle(XYZ(1, 2, 3), 2 * V)).isDegenerate(pnt));
  // The outermost control points are 0.6 √2 V = 0.85 V from the centre but 1.7 V from each other,
  // and this must still count as a point. In the line above they are 2.8 V from the centre.
  EXPECT_TRUE(Data(makeCircle(XYZ(1, 2, 3), 0.6 * V)).isDegenerate(pnt));
  EXPECT_LT(vecDist(pnt, XYZ(1, 2, 3)), 1e-12);
  EXPECT_FALSE(Data(GNurbSpline()).constructCurve());
}

// Behind a sharp corner the curve comes back towards the point.
TEST(GNurbSpline, projectsOntoThePieceBeforeASharpCorner) {
  GNurbSpline const zigzag(1, /*rational=*/false, /*periodic=*/false,
                           makeArr<WPoint>({{0, 0, 0}, {4, 0, 0}, {0, 1, 0}}), makeArr<double>({0, 0, 1, 2, 2}));
  // At x = 3.9 the first leg is 0.1 away and the returning leg only 0.12, so a search that settles
  // on the wrong side of the corner gives a parameter above 1 instead of 0.975.
  for (double const x : {3.0, 3.6, 3.9}) {
    double t, dist;
    EXPECT_EQ(zigzag.projectPoint(XYZ(x, -0.1, 0), nullptr, &t, false, &dist), ERR_SUCCESS);
    EXPECT_NEAR(t, x / 4, 1e-12);
    EXPECT_NEAR(dist, 0.1, 1e-12);
  }
}

TEST(SplineFunctions, hermiteFormOfANurbsCurveKeepsParametersAndPoints) {
  GNurbSpline const cubic(3, /*rational=*/false, /*periodic=*/false,
                          makeArr<WPoint>({{0, 0, 0}, {1, 2, 0}, {3, 1, 1}, {4, -2, 0}, {1, -3, 2}, {0, 0, 5}}),
                          makeArr<double>({0, 0, 0, 0, 1, 3, 4, 4, 4, 4}));
  GNurbSpline bound = cubic;
  bound.boundCurve(0.5, 4.5);
  GNurbSpline const corner =
      makeTwoPieces({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 0, 0}, {3, 1, 0}, {3, 2, 0}, {3, 3, 0}});
  GNurbSpline const gap =
      makeTwoPieces({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{3, 1, 0}, {3, 2, 0}, {3, 3, 0}, {3, 4, 0}});
  GNurbSpline drop(2, /*rational=*/false, /*periodic=*/true,
                   makeArr<WPoint>({{0, 0, 0}, {1, 1, 0}, {-1, 1, 0}, {0, 0, 0}}),
                   makeArr<double>({0, 0, 0, 1, 2, 2, 2}));
  // The curve starts and ends in a tip at the origin. With a period of 2 the range from 1 to 3 has
  // that tip in its middle, at 2.
  drop.boundCurve(1, 3);
  struct {
    char const* name;
    // The circle below is a temporary. Brace initialisation of this reference member keeps it
    // alive as long as the array; a constructor in the struct would end that and leave the
    // reference dangling.
    GNurbSpline const& spline;
    int numNodes;  // 0: any
  } const cases[] = {{"cubic", cubic, 4},
                     {"beyond its ends", bound, 5},
                     {"circle", makeCircle(XYZ(1, 1, 1), 30), 0},
                     {"corner", corner, 0},
                     {"closed, past its tip", drop, 0}};
  for (auto const& [name, spline, numNodes] : cases) {
    SCOPED_TRACE(name);
    Owner<GHermiteSpline> const converted = convertGNurbSplineToHermiteSpline(&spline);
    ASSERT_TRUE(converted);
    // The cubic needs a node at each of its distinct knots 0, 1, 3 and 4, and one more when it is
    // bound past its end. The circle isn't polynomial, so its form is an approximation and the
    // number of nodes is left open.
    EXPECT_TRUE(numNodes == 0 || converted->getNumParams() == numNodes);
    EXPECT_EQ(converted->isBound(), spline.isBound());
    EXPECT_EQ(converted->getEndParam(0), spline.getEndParam(0));
    EXPECT_EQ(converted->getEndParam(1), spline.getEndParam(1));
    for (int i = 0; i <= 1000; ++i) {
      XYZ pnt, expected;
      converted->evaluate(true, i / 1000.0, pnt);
      spline.evaluate(true, i / 1000.0, expected);
      ASSERT_LT(vecDist(pnt, expected), 0.1 * V);
    }
  }
  // At 2 this curve jumps from (3, 0, 0) to (3, 1, 0), which nodes shared by neighbouring pieces
  // can't express, so there is no result.
  EXPECT_FALSE(convertGNurbSplineToHermiteSpline(&gap));
}

TEST(SplineFunctions, parallelSplinesAreTranslatesOfEachOther) {
  XYZ const shift(3, -4, 5);
  Arr<XYZ> const pnts = makeArr<XYZ>({{0, 0, 0}, {1, 2, 0}, {3, 1, 1}, {4, -2, 0}});
  GHermiteSpline const hermite(pnts, nullptr, nullptr, /*periodic=*/false);
  GNurbSpline const nurb = makeCircle(XYZ(), 2);
  auto const check = [&](auto const& spline, auto const& areParallel) {
    auto const other = spline.copy();
    EXPECT_EQ(other->move(shift), ERR_SUCCESS);
    XYZ offset;
    bool parallel = false;
    EXPECT_EQ(areParallel(&spline, other.get(), &parallel, offset, false), ERR_SUCCESS);
    EXPECT_TRUE(parallel);
    EXPECT_LT(vecDist(offset, shift), 1e-12);
    // The last argument asks for the bounds to be compared too, which is refused while the curves
    // are unbound. Below, the ranges 0.5 to 1 and 0.5 to 1.5 differ, so the answer depends on that
    // argument alone.
    EXPECT_EQ(areParallel(&spline, other.get(), &parallel, offset, true), ERR_BAD_ARGUMENTS);

    auto const bound = spline.copy();
    bound->boundCurve(0.5, 1);
    other->boundCurve(0.5, 1.5);
    EXPECT_EQ(areParallel(bound.get(), other.get(), &parallel, nullptr, true), ERR_SUCCESS);
    EXPECT_FALSE(parallel);
    EXPECT_EQ(areParallel(bound.get(), other.get(), &parallel, nullptr, false), ERR_SUCCESS);
    EXPECT_TRUE(parallel);
    Trf turn;
    EXPECT_EQ(turn.setToRotation(0.01, XYZ(0, 0, 1)), ERR_SUCCESS);
    // Turned about the z axis, the circle keeps its shape and is still a translate as a set of
    // points. Its control points have turned, though, and that must be enough for a no.
    EXPECT_EQ(other->transform(turn), ERR_SUCCESS);
    EXPECT_EQ(areParallel(&spline, other.get(), &parallel, offset, false), ERR_SUCCESS);
    EXPECT_FALSE(parallel);
  };
  check(hermite, hermiteSplinesAreParallel);
  check(nurb, nurbSplinesAreParallel);
}

TEST(SplineFunctions, rationalQuadraticRunsByItsOwnParameter) {
  XYZ const c0(1, 0, 2), c1(0, 2, 0.5), c2(-1, 0, 1);
  // These are the coefficients of the denominator: 1 + t² never vanishes, while 1 - t is zero at
  // the end of the range from 0 to 1 used below. Without weights the curve is the plain
  // polynomial.
  double const circle[3] = {1, 0, 1}, vanishing[3] = {1, -1, 0};
  for (double const* weights : {static_cast<double const*>(nullptr), circle}) {
    Owner<GCurve> curve;
    ASSERT_EQ(constructRationalQuadraticSplineCurve(c0, c1, c2, weights, -0.4, 0.9, &curve), ERR_SUCCESS);
    EXPECT_EQ(curve->getEndParam(0), -0.4);
    EXPECT_EQ(curve->getEndParam(1), 0.9);
    for (double const t : {-0.4, 0.1, 0.9}) {
      XYZ pnt;
      curve->evaluate(false, t, pnt);
      EXPECT_LT(vecDist(pnt, (c0 + c1 * t + c2 * (t * t)) * (weights ? 1 / (1 + t * t) : 1)), 1e-14);
    }
  }
  Owner<GCurve> none;
  EXPECT_EQ(constructRationalQuadraticSplineCurve(c0, c1, c2, vanishing, 0, 1, &none), ERR_FAILURE);
  EXPECT_EQ(constructRationalQuadraticSplineCurve(c0, c1, c2, circle, 1, 1, &none), ERR_FAILURE);
  EXPECT_EQ(constructRationalQuadraticSplineCurve(c0, c1, nullptr, circle, 0, 1, &none), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(none);
}
