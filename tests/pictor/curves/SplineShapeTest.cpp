/*
 * Checks the shape analysis of Hermite and NURBS curves: cusps and self-intersections, the split
 * into straight, planar and spatial pieces, and offsets. The helpers in the anonymous namespace
 * build curves from bare point lists, and the tests compare the answers with values that follow
 * from the chosen points. Where parameters are given by hand they are 0, 1, 2 and so on, so the
 * bounds of a segment can be read as point indices.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

namespace {
Arr<XYZ> makePoints(std::initializer_list<XYZ> pnts) {
  Arr<XYZ> arr;
  for (XYZ const& pnt : pnts) arr.append(pnt);
  return arr;
}

// The two null arguments leave derivatives and parameters to the spline, so callers can't count on
// particular parameter values. The periodic curves below repeat their first point at the end.
Owner<GCurve> interpolate(std::initializer_list<XYZ> pnts, bool periodic = false) {
  return Owner<GCurve>(new GHermiteSpline(makePoints(pnts), nullptr, nullptr, periodic));
}

// One Bezier curve, or a polyline.
Owner<GCurve> makeNurbs(std::initializer_list<XYZ> pnts, bool polyline = false) {
  // A single Bezier piece has a degree one less than its point count, so four points give a cubic.
  int const count = int(pnts.size()), degree = polyline ? 1 : count - 1;
  Arr<WPoint> ctrlPnts;
  Arr<double> knots;
  for (XYZ const& pnt : pnts) ctrlPnts.append({pnt.x, pnt.y, pnt.z});
  // Each end knot is repeated degree + 1 times, which makes the curve start and end on its outer
  // control points. Four points of degree 3 give 0 0 0 0 1 1 1 1, and a polyline of three points
  // gives 0 0 1 2 2.
  for (int i = 0; i < count + degree + 1; ++i) knots.append(std::clamp(i - degree, 0, count - degree));
  return Owner<GCurve>(new GNurbSpline(degree, /*rational=*/false, /*periodic=*/false, ctrlPnts, knots));
}

// Returns the very segment it was given, so that a caller can go on to read its span.
EquidimensionalCurveSegment const& expectSegment(EquidimensionalCurveSegment const& segment, double start, double end,
                                                 int dimension) {
  EXPECT_NEAR(segment.start, start, 1e-12);
  EXPECT_NEAR(segment.end, end, 1e-12);
  EXPECT_EQ(segment.span.dimension(), dimension);
  EXPECT_TRUE(segment.span.m_frame.isOrthonormal());
  return segment;
}
}  // namespace

TEST(Spline, cuspsAndSelfIntersectionsAreFound) {
  // Near misses stand beside the real thing. The second loop differs from the first by a height
  // that climbs from 0 to 0.1 and separates its branches. The triangle closes at its ends, which
  // is no crossing, while a polyline that runs back over itself counts as one. The last curve
  // meets itself within a few units, beside a first span of about 2e9.
  struct {
    char const* name;
    Owner<GCurve> curve;
    bool singular, selfIntersects;
  } const cases[] = {
      {"round", interpolate({{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0}}, true), false, false},
      {"loop", makeNurbs({{0, 0, 0}, {4, 3, 0}, {-3, 3, 0}, {1, 0, 0}}), false, true},
      {"loop past itself", makeNurbs({{0, 0, 0}, {4, 3, 0}, {-3, 3, 0.1}, {1, 0, 0.1}}), false, false},
      {"eight that starts at its crossing",
       interpolate(
           {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {1, -1, 0}, {0, 0, 0}, {-1, 1, 0}, {-2, 0, 0}, {-1, -1, 0}, {0, 0, 0}},
           true),
       false, true},
      {"cusp", makeNurbs({{0, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 0}}), true, false},
      {"sharp corner", makeNurbs({{0, 0, 0}, {1, 0, 0}, {0, 0.05, 0}}, true), false, false},
      {"triangle", makeNurbs({{0, 0, 0}, {1, 0, 0}, {0, 0.05, 0}, {0, 0, 0}}, true), false, false},
      {"crossing sides", makeNurbs({{0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {1, -1, 0}}, true), false, true},
      {"there and back", makeNurbs({{0, 0, 0}, {2, 0, 0}, {1, 0, 0}}, true), false, true},
      {"from far away", interpolate({{2e9, 7e8, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, -1, 0}}), false, true},
  };
  for (auto const& [name, curve, isSingular, meetsItself] : cases) {
    SCOPED_TRACE(name);
    for (bool const withParams : {false, true}) {
      // Starting from the opposite of the expected answer makes a call that leaves a flag
      // untouched fail.
      bool singular = !isSingular, selfIntersects = !meetsItself;
      Arr<double> params;
      ASSERT_EQ(
          curve->findSingularitiesAndSelfIntersections(&singular, &selfIntersects, withParams ? &params : nullptr),
          ERR_SUCCESS);
      EXPECT_EQ(singular, isSingular);
      EXPECT_EQ(selfIntersects, meetsItself);
      if (!withParams) continue;
      ASSERT_EQ(params.empty(), !isSingular && !meetsItself);
      // On the cusp y is 3t(1 - t), and the derivative of x is 3(1 - t)² - 6t(1 - t) + 3t². Both
      // derivatives vanish at t = 0.5.
      EXPECT_TRUE(!isSingular || almostEqual(params[0], 0.5));
    }
  }
  // The loop is symmetric and meets itself once.
  Arr<double> params;
  bool selfIntersects;
  ASSERT_EQ(cases[1].curve->findSingularitiesAndSelfIntersections(nullptr, &selfIntersects, &params), ERR_SUCCESS);
  ASSERT_EQ(params.size(), 2);
  // The control points mirror each other about x = 0.5, so the crossing has the parameters t and 1
  // - t, which add up to 1.
  EXPECT_NEAR(params[0] + params[1], 1, 1e-6);
  XYZ p[2];
  for (int i = 0; i < 2; ++i) cases[1].curve->evaluate(false, params[i], p[i]);
  EXPECT_LT(vecDist(p[0], p[1]), 1e-6);

  // A spline without points is refused, yet the flag that came in as true must be cleared all the
  // same.
  bool singular = true;
  EXPECT_EQ(GHermiteSpline().findSingularitiesAndSelfIntersections(&singular, nullptr), ERR_SINGULAR);
  EXPECT_FALSE(singular);
}

// The first two spans run along x, the third turns from x to z and the last runs along z. The
// first two have to be joined, which leaves cuts at 2 and 3.
TEST(Spline, partitionCutsWhereAStraightPieceBends) {
  Arr<XYZ> const pnts = makePoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 1}, {3, 0, 2}});
  Arr<XYZ> const derivs = makePoints({{1, 0, 0}, {1, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 0, 1}});
  Arr<double> params;
  for (int i = 0; i < 5; ++i) params.append(i);
  GHermiteSpline const mixed(pnts, derivs, params, false);
  Arr<EquidimensionalCurveSegment> segments;
  ASSERT_EQ(mixed.findEquidimensionalPartition(TessEpsCntrl(), &segments, nullptr, true, true), ERR_SUCCESS);
  ASSERT_EQ(segments.size(), 3);
  expectSegment(segments[0], 0, 2, 1);
  // Refers into segments, so its checks have to come before the array is filled again below.
  AffineSpan const& bend = expectSegment(segments[1], 2, 3, 2).span;
  expectSegment(segments[2], 3, 4, 1);
  EXPECT_LT(vecDist(bend.origin(), pnts[2]), 1e-12);
  EXPECT_LT(vecDist(bend[0], XYZ(1, 0, 0)), 1e-12);
  EXPECT_LT(vecDist(bend[1], XYZ(0, 0, 1)), 1e-12);

  // The range begins before the curve's first parameter and ends before the bend at 2. The segment
  // must keep the bounds as asked, and it replaces the three found earlier.
  double const beyond[2] = {-1, 1.5};
  ASSERT_EQ(mixed.findEquidimensionalPartition(TessEpsCntrl(), &segments, beyond, true, true), ERR_SUCCESS);
  ASSERT_EQ(segments.size(), 1);
  expectSegment(segments[0], -1, 1.5, 1);
}

// In the first span x is t and y is 3t² - 2t³ + 3(t³ - t²) = t³, so the second derivative is zero
// at the start and gives no direction for the frame. The second axis has to come from where the
// curve bends further on, which is towards y before the last span leaves for z.
TEST(Spline, frameStandsUprightWhereATwistedSplineStartsStraight) {
  Arr<XYZ> const pnts = makePoints({{0, 0, 0}, {1, 1, 0}, {2, 1, 3}});
  Arr<double> params;
  for (int i = 0; i < 3; ++i) params.append(i);
  XYZ const towards(0, 1, 0);  // with the start derivative (1, 0, 0) the curve bends this way at first
  Arr<XYZ> const derivs = makePoints({{1, 0, 0}, {1, 3, 0}, {0, 0, 3}});
  GHermiteSpline const spline(pnts, derivs, params, false);
  Arr<EquidimensionalCurveSegment> segments;
  ASSERT_EQ(spline.findEquidimensionalPartition(TessEpsCntrl(), &segments, nullptr, true, true), ERR_SUCCESS);
  ASSERT_EQ(segments.size(), 1);
  AffineSpan const& span = expectSegment(segments[0], 0, 2, 3).span;
  EXPECT_LT(vecDist(span[0], XYZ(1, 0, 0)), 1e-12);
  EXPECT_LT(vecDist(span[1], towards), 1e-12);
}

TEST(Spline, finePlanarOrTwistedSplineIsOneSegment) {
  // Each span of such a wide arc is straight within the vertex tolerance.
  for (double const rise : {0.0, 5.0}) {
    Arr<XYZ> pnts;
    // 601 points make 600 spans over one radian. Each is about 100 / 600 = 0.167 long and bulges
    // by about 0.167² / 800 = 3.5e-5, less than the vertex tolerance of 5e-5. Taken one by one
    // they would pass as straight, so the dimension has to come from the whole run.
    for (int i = 0; i <= 600; ++i) {
      double const angle = i / 600.0;
      pnts.append(XYZ(100 * std::cos(angle), 100 * std::sin(angle), rise * angle * angle));
    }
    GHermiteSpline const arc(pnts, nullptr, nullptr, /*periodic=*/false);
    int const dimension = rise == 0 ? 2 : 3;
    Arr<EquidimensionalCurveSegment> segments;
    ASSERT_EQ(arc.findEquidimensionalPartition(TessEpsCntrl(), &segments, nullptr, true, true), ERR_SUCCESS);
    ASSERT_EQ(segments.size(), 1);
    expectSegment(segments[0], 0, arc.getEndParam(1), dimension);
    AffineSpan span;
    ASSERT_EQ(arc.findAffineSpan(&span), ERR_SUCCESS);
    EXPECT_EQ(span.dimension(), dimension);
    EXPECT_LT(vecDist(span.origin(), pnts[0]), 1e-12);
  }
}

// Drawing programs put a control point on an end.
TEST(Spline, curvesThatRestAtAnEndAreOffset) {
  for (bool const restsAtStart : {true, false}) {
    // Doubling the control point at an end makes the first derivative there zero, so the direction
    // of the offset can't be taken from it.
    XYZ const start(0, 0, 0), end(3, 0, 0), normal(0, 0, 1);
    Owner<GCurve> const curve =
        restsAtStart ? makeNurbs({start, start, {2, 2, 0}, end}) : makeNurbs({start, {1, 2, 0}, end, end});
    Owner<GCurve> const moved = curve->offset(0.5, normal);
    ASSERT_TRUE(moved);
    for (int i = 0; i <= 100; ++i) {
      XYZ pnt, tangent, movedPnt;
      curve->evaluate(true, i / 100.0, pnt, nullptr, nullptr, tangent);
      moved->evaluate(true, i / 100.0, movedPnt);
      // A tangent along x crossed with the normal along z gives -y, so a positive distance moves
      // the curve to the right of its run, seen from the tip of the normal. Comparing at equal
      // normalized parameters also demands that the offset curve keeps pace with the first one.
      EXPECT_LT(vecDist(movedPnt, pnt + vecCross(tangent, normal) * 0.5), TessDefaults::VertexEps);
    }
  }
}
