// The stored points of an edge as a curve.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "pictor/nodes/TestBRep.h"

namespace {
constexpr double DEGREE = PI / 180;
using Curve = std::function<UV(double)>;

// An edge along the curve, on side 0, with points at these parameters.
void setPoints(GEdge* edge, Arr<double> const& params, Curve const& curve) {
  // The ends are kept apart from the inner points, so they are taken off the list once copied. At
  // least two parameters are needed.
  Arr<EdgePnt> pnts;
  for (double t : params) pnts.append(EdgePnt(curve(t), nullptr));
  edge->m_first = pnts.front();
  edge->m_last = pnts.back();
  pnts.remove(0);
  pnts.remove(pnts.size() - 1);
  edge->m_pnts = pnts;
  // Added to the flags already there, so a caller can set EF_ARC beforehand.
  edge->m_edgeFlags |= EF_FIRST | EF_LAST;
}

Arr<double> evenParams(int n) {
  Arr<double> params;
  // The last value is exactly 1. With n = 1 this would divide by zero.
  for (int i = 0; i < n; ++i) params.append(double(i) / (n - 1));
  return params;
}

double cross(UV const& a, UV const& b) { return a.u * b.v - a.v * b.u; }
double length(UV const& a) { return std::hypot(a.u, a.v); }
// Does not depend on how fast the parameter runs: at speed s on a unit circle it is s * s^2 / s^3
// = 1. Left turns are positive.
double curvature(UV const& d1, UV const& d2) { return cross(d1, d2) / std::pow(length(d1), 3); }

// The worst distance, the worst sine of the angle between the tangents, and the worst relative
// error of the curvature.
struct Deviation {
  double position = 0, tangent = 0, curvature = 0;
};

Deviation compare(GEdge const& edge, Curve const& curve) {
  Deviation worst;
  double const h = 1e-4;
  // 1 / 512 is exact in binary, so the sum hits 1 exactly and the end is tested too.
  for (double t = 0; t <= 1; t += 1.0 / 512) {
    EdgePnt pnt, d1, d2;
    EXPECT_EQ(edge.evalUV(t, &pnt, &d1, &d2), ERR_SUCCESS);
    // At the ends this asks for the curve slightly outside 0..1, so each curve must be defined
    // there as well.
    UV const before = curve(t - h), at = curve(t), behind = curve(t + h);
    // Central differences stand for the true derivatives, which spares each curve formulas of its
    // own.
    UV const slope = (behind - before) * (0.5 / h), bend = (before + behind - at * 2) * (1 / (h * h));
    double const trueCurvature = curvature(slope, bend);
    worst.position = std::max(worst.position, length(UV(pnt[0]) - at));
    worst.tangent = std::max(worst.tangent, std::fabs(cross(slope, d1[0])) / length(slope) / length(d1[0]));
    // Divides by the true curvature, so a curve with a straight place cannot be compared this way.
    worst.curvature = std::max(worst.curvature, std::fabs(curvature(d1[0], d2[0]) / trueCurvature - 1));
  }
  return worst;
}
}

TEST(EdgeCurve, FollowsTheCurveBehindItsPoints) {
  // Neighbouring points are always one step apart, so more points make a longer arc and not a
  // denser one. With 10 degrees and 47 points it goes round more than once.
  auto circle = [](double step) {
    return [=](int n) -> Curve {
      return [=](double t) { return UV(std::cos(step * (n - 1) * t), std::sin(step * (n - 1) * t)); };
    };
  };
  auto ellipse = [](int n) -> Curve {
    return [=](double t) { return UV(3 * std::cos(0.1 * (n - 1) * t), std::sin(0.1 * (n - 1) * t)); };
  };
  auto spiral = [](int n) -> Curve {
    return [=](double t) {
      double const a = 0.1 * (n - 1) * t;
      return UV((1 + a) * std::cos(a), (1 + a) * std::sin(a));
    };
  };
  auto tip = [](int n) -> Curve {  // which it rounds right at its start
    // The tip lies where (n - 1) * t = 0.1, a tenth of the way from the first point to the second.
    return [=](double t) { return UV(0.2 * (n - 1) * t, -std::pow((n - 1) * t - 0.1, 2)); };
  };
  struct Row {
    char const* name;
    std::function<Curve(int)> curve;  // for a number of points
    int flags, minPnts, maxPnts;
    Deviation allowed;
  };
  TestPlaneFace face;
  // EF_ARC buys accuracy: at 10 degrees a step the position may be off by 1e-9 with it and by 1e-5
  // without. Three or four points say less about the shape, hence their wider limits.
  for (Row const& row :
       {Row{"arc, 10 degrees", circle(10 * DEGREE), EF_ARC, 3, 50, {1e-9, 1e-6, 1e-5}},
        Row{"arc, 15 degrees, clockwise", circle(-15 * DEGREE), EF_ARC, 3, 24, {1e-8, 1e-6, 1e-5}},
        Row{"circle, 4 degrees", circle(4 * DEGREE), 0, 5, 50, {1e-7, 1e-6, 1e-4}},
        Row{"circle, 10 degrees", circle(10 * DEGREE), 0, 5, 50, {1e-5, 1e-4, 2e-3}},
        Row{"circle, few points", circle(4 * DEGREE), 0, 3, 4, {3e-5, 1e-4, 1e-2}},
        Row{"ellipse", ellipse, 0, 5, 50, {1e-6, 1e-5, 2e-4}}, Row{"spiral", spiral, 0, 5, 50, {3e-6, 1e-4, 2e-3}},
        Row{"tip of a parabola", tip, 0, 5, 50, {1e-9, 1e-6, 1e-4}}}) {
    // Tries small numbers closely and large ones sparsely: 5, 7, 9, 11, 14 and so on up to 47.
    for (int n = row.minPnts; n <= row.maxPnts; n += 1 + n / 5) {
      SCOPED_TRACE(testing::Message() << row.name << ", " << n << " points");
      GEdge edge;
      edge.setFace(0, &face);
      edge.m_edgeFlags = row.flags;
      setPoints(&edge, evenParams(n), row.curve(n));
      Deviation const worst = compare(edge, row.curve(n));
      EXPECT_LT(worst.position, row.allowed.position);
      EXPECT_LT(worst.tangent, row.allowed.tangent);
      EXPECT_LT(worst.curvature, row.allowed.curvature);
    }
  }
}

TEST(EdgeCurve, IsSmoothAcrossStoredPointsAndExactThere) {
  Curve const wave = [](double t) { return UV(5 * t, std::sin(7 * t)); };
  TestPlaneFace face;
  for (int n : {3, 4, 5, 8, 50}) {
    GEdge edge;
    edge.setFace(0, &face);
    setPoints(&edge, evenParams(n), wave);
    for (int i = 0; i < n; ++i) {
      SCOPED_TRACE(testing::Message() << "point " << i << " of " << n);
      // The same quotient as in evenParams, so the parameter meets the stored point without
      // rounding and the comparison can be exact.
      double const t = double(i) / (n - 1);
      EdgePnt at, before, behind, d1[2], d2[2];
      ASSERT_EQ(edge.evalUV(t, &at), ERR_SUCCESS);
      EXPECT_EQ(UV(at[0]), UV(edge.getPnt(i)[0]));
      // The ends have a neighbouring piece on one side only.
      if (i == 0 || i == n - 1) continue;
      EXPECT_EQ(edge.evalUV(t - 1e-8, &before, &d1[0], &d2[0]), ERR_SUCCESS);
      EXPECT_EQ(edge.evalUV(t + 1e-8, &behind, &d1[1], &d2[1]), ERR_SUCCESS);
      // The slope of the wave itself changes by at most 49 * 2e-8, about 1e-6, between the two
      // places, so the limit leaves room for that but not for a kink.
      EXPECT_LT(length(UV(d1[1][0]) - UV(d1[0][0])), 1e-5);
      EXPECT_LT(length(UV(d2[1][0]) - UV(d2[0][0])), 1e-2);  // a corner would leave a jump of about 50
    }
  }
}

TEST(EdgeCurve, IsALineThroughPointsOnALine) {
  // Starts at two points, where the edge has its ends and no inner points.
  for (int n = 2; n <= 50; ++n) {
    GEdge edge;
    setPoints(&edge, evenParams(n), [](double t) { return UV(1000 + 3 * t, -2 * t); });
    EdgePnt pnt, d1, d2;
    EXPECT_EQ(edge.evalUV(0.3, &pnt, &d1, &d2), ERR_SUCCESS);
    // Near 1000 neighbouring doubles are about 1e-13 apart, so this allows just a few roundings.
    EXPECT_LT(length(UV(pnt[0]) - UV(1000.9, -0.6)), 1e-12);
    EXPECT_LT(length(UV(d1[0]) - UV(3, -2)), 1e-9);
    EXPECT_LT(length(d2[0]), 1e-7);
  }
}

TEST(EdgeCurve, FollowsALinearChangeOfOneSide) {
  GEdge edge;
  setPoints(&edge, evenParams(9), [](double t) { return UV(5 * t, std::sin(3 * t)); });
  // Side 1 gets values of its own, to show below that changing side 0 leaves them alone.
  for (int i = 0; i < 9; ++i) edge.getPnt(i).set(1, UV(i, i * i));
  edge.m_edgeFlags |= EF_ARC;
  EdgePnt before, after, dBefore, dAfter;
  EXPECT_EQ(edge.evalUV(0.4, &before, &dBefore), ERR_SUCCESS);
  TrfUV shear;
  shear.setVectors(UV(1, 0), UV(2, 3), UV(7, 8));
  ASSERT_EQ(edge.transformEdgePnts(0, shear), ERR_SUCCESS);
  EXPECT_FALSE(edge.m_edgeFlags & EF_ARC) << "a sheared arc is none";
  EXPECT_EQ(edge.evalUV(0.4, &after, &dAfter), ERR_SUCCESS);
  // Evaluating and then transforming must give the same as transforming the points and then
  // evaluating. Slopes are transformed without the shift by (7, 8).
  EXPECT_EQ(shear.transformPoint(before[0]), ERR_SUCCESS);
  shear.transformVector(dBefore[0]);
  EXPECT_LT(length(UV(after[0]) - UV(before[0])), 1e-12);
  EXPECT_LT(length(UV(dAfter[0]) - UV(dBefore[0])), 1e-12);
  EXPECT_EQ(UV(after[1]), UV(before[1]));

  edge.m_edgeFlags |= EF_ARC;
  // 1e200 * 1e200 overflows, but only at the last point. The points before it could be
  // transformed, so the call must find the failure before it changes any of them, or undo what it
  // did.
  edge.m_last.set(0, UV(1e200, 0));
  shear.setVectors(UV(1e200, 0), UV(0, 1), UV(0, 0));
  UV const first = edge.m_first[0], inner = edge.getPnt(3)[0];
  EXPECT_EQ(edge.transformEdgePnts(0, shear), ERR_FAILURE);
  EXPECT_TRUE(UV(edge.m_first[0]) == first && UV(edge.getPnt(3)[0]) == inner && (edge.m_edgeFlags & EF_ARC));
}

TEST(EdgeCurve, GoesStraightOnBeyondItsEnds) {
  GEdge edge;
  EdgePnt pnt, d1, d2, end, endSlope;
  // Without its ends an edge has no curve.
  EXPECT_EQ(edge.evalUV(0, &pnt), ERR_FAILURE);

  setPoints(&edge, evenParams(6), [](double t) { return UV(t, t * t); });
  EXPECT_EQ(edge.evalUV(1, &end, &endSlope), ERR_SUCCESS);
  EXPECT_EQ(edge.evalUV(1 + 1e-10, &pnt), ERR_SUCCESS);
  // An overshoot as small as rounding gives the end point itself, not a point beyond it.
  EXPECT_EQ(UV(pnt[0]), UV(1, 1));
  ASSERT_EQ(edge.evalUV(1.1, &pnt, &d1, &d2), ERR_SUCCESS);
  // Further out the curve is its end tangent: the end plus 0.1 times the slope there, with no bend
  // left.
  EXPECT_LT(length(UV(pnt[0]) - (UV(end[0]) + UV(endSlope[0]) * 0.1)), 1e-12);
  EXPECT_EQ(UV(d1[0]), UV(endSlope[0]));
  EXPECT_EQ(UV(d2[0]), UV(0, 0));
  EXPECT_EQ(edge.evalUV(-0.5, &pnt), ERR_SUCCESS);
  // At the start t * t has slope 0, so only u goes on.
  EXPECT_LT(length(UV(pnt[0]) - UV(-0.5, 0)), 1e-12);
}

// Past a pole the longitude changes fast, but it never goes back.
TEST(EdgeCurve, LeavesItsEndForwardsBesideAPole) {
  GEdge edge;
  UV const pnts[] = {{0, 0.0117}, {0.230, 0.0064}, {1.264, 0.0031}, {2.369, 0.0063}, {2.611, 0.0115}, {2.753, 0.0171}};
  // Works only at the stored parameters. Rounding is needed because 5 * t may come out just below
  // a whole number.
  setPoints(&edge, evenParams(6), [&](double t) { return pnts[std::lround(5 * t)]; });
  EdgePnt pnt, d1;
  EXPECT_EQ(edge.evalUV(0, &pnt, &d1), ERR_SUCCESS);
  // A parabola through the first three points would start backwards: (4 * 0.230 - 1.264) / 2 is
  // about -0.17 a step.
  EXPECT_GT(d1[0][0], 0);
}

// A shorter last step, as it is left where an edge was cut.
TEST(EdgeCurve, KeepsItsShapeWhereStepsDiffer) {
  Curve const circle = [](double t) { return UV(std::cos(t), std::sin(t)); };
  Curve const line = [](double t) { return UV(t, 2 * t); };
  Arr<double> params;
  // The last step is 0.03 after steps of 0.1.
  for (double t : {0.0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.53}) params.append(t);
  TestPlaneFace face;
  for (int flags : {0, int(EF_ARC)}) {
    GEdge arc, straight;
    arc.setFace(0, &face);
    straight.setFace(0, &face);
    arc.m_edgeFlags = flags;
    setPoints(&arc, params, circle);
    setPoints(&straight, params, line);
    for (double t = 0; t <= 1; t += 1.0 / 512) {
      EdgePnt pnt, d1, d2;
      EXPECT_EQ(arc.evalUV(t, &pnt, &d1, &d2), ERR_SUCCESS);
      // Only the shape is checked, by radius and curvature, not which point of the circle belongs
      // to t.
      EXPECT_NEAR(length(pnt[0]), 1, flags ? 1e-9 : 1e-6);
      EXPECT_NEAR(curvature(d1[0], d2[0]), 1, flags ? 1e-5 : 1e-2);
      EXPECT_EQ(straight.evalUV(t, &pnt, &d1, &d2), ERR_SUCCESS);
      EXPECT_NEAR(pnt[0][1], 2 * pnt[0][0], 1e-12);
      // The short step must not make the curve turn back.
      EXPECT_GT(d1[0][0], 0);
      EXPECT_NEAR(curvature(d1[0], d2[0]), 0, 1e-9);
    }
  }
}
