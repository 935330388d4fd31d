/*
 * Tests splines made in two ways: through given points, and by fitting to a function that is
 * evaluated on demand. For a fit, Function hands a plain function and its starting parameters to
 * approximateFcn, and an error comes back through the result, the optional error argument and the
 * helper's m_err. The point tests look at smoothness, end tangents and refused input, while the
 * fitting tests sample the finished spline against the function, with V as the unit of tolerance.
 * The rest covers projection beyond the bounds, conversion to a line and thinning of starting
 * parameters.
 */
#include "MakeArr.h"
#include "pictor/curves/splines/GHermiteSpline.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

namespace {
double const V = TessDefaults::VertexEps;

// A function of one parameter with its derivative; it may fail.
class Function : public SplineApproximatorHelper {
 public:
  using Body = Err (*)(double t, XYZ* pnt, XYZ* deriv);
  // The parameters are stored unsorted and unchecked, so that a test can also pass an unusable set
  // such as {0, 2, 1}.
  Function(Body body, std::initializer_list<double> params) : m_body(body) { m_InitParamSet = makeArr(params); }

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    EXPECT_GE(t, m_InitParamSet.front());
    EXPECT_LE(t, m_InitParamSet.back());
    XYZ p, d;
    Err const err = m_body(t, &p, &d);
    for (int k = 0; k < 3 && !err; ++k) {
      if (pnt) pnt[k] = p[k];
      if (deriv) deriv[k] = d[k];
    }
    return err;
  }
  // Says yes even for the helix, whose ends don't meet, so the flags expected of the fit hold only
  // if it doesn't rely on this answer alone.
  Err periodicityCheckFcn(bool* periodic) override {
    *periodic = true;
    return ERR_SUCCESS;
  }

 private:
  Body m_body;
};

Err helix(double t, XYZ* pnt, XYZ* deriv) {
  *pnt = XYZ(3 * std::cos(t), 3 * std::sin(t), 0.5 * t);
  *deriv = XYZ(-3 * std::sin(t), 3 * std::cos(t), 0.5);
  return ERR_SUCCESS;
}
Err circle(double t, XYZ* pnt, XYZ* deriv) {
  *pnt = XYZ(10 * std::cos(t), 10 * std::sin(t), 2);
  *deriv = XYZ(-10 * std::sin(t), 10 * std::cos(t), 0);
  return ERR_SUCCESS;
}
// The position is continuous but the direction jumps at 1/3, which repeated halving of [0, 1]
// never hits exactly, so the spans around it have to become very short.
Err corner(double t, XYZ* pnt, XYZ* deriv) {
  *pnt = t < 1 / 3. ? XYZ(t, 0, 0) : XYZ(1 / 3., t - 1 / 3., 0);
  *deriv = t < 1 / 3. ? XYZ(1, 0, 0) : XYZ(0, 1, 0);
  return ERR_SUCCESS;
}
Err straight(double t, XYZ* pnt, XYZ* deriv) {
  *pnt = XYZ(t, 2 * t, -t);
  *deriv = XYZ(1, 2, -1);
  return ERR_SUCCESS;
}
// The position jumps by 0.01 at 0.4, so a continuous curve can't follow it however short its spans
// are.
Err gap(double t, XYZ* pnt, XYZ* deriv) {
  *pnt = XYZ(t, t < 0.4 ? 0 : 0.01, 0);
  *deriv = XYZ(1, 0, 0);
  return ERR_SUCCESS;
}
template <Err CODE>
Err failingInside(double t, XYZ* pnt, XYZ* deriv) {
  EXPECT_EQ(circle(t, pnt, deriv), ERR_SUCCESS);
  // Both ends of [0, 1] succeed, so the error first turns up inside the range.
  return t > 0.2 && t < 0.5 ? CODE : ERR_SUCCESS;
}
}  // namespace

TEST(GHermiteSpline, collinearPointsGiveAnExactLine) {
  XYZ const origin(1, 2, 3), dir(2, -1, 2);
  for (bool const withParams : {false, true}) {
    for (int const count : {2, 3, 6}) {
      Arr<XYZ> pnts;
      Arr<double> params;
      for (int i = 0; i < count; ++i) {
        // Gives 0, 1, 3, 6, 10, 15: uneven steps, for which the line must still come out exact.
        params.append(i * (i + 1) / 2);
        pnts.append(origin + dir * params[i]);
      }
      GHermiteSpline const spline(pnts, nullptr, nullptr, /*periodic=*/false, withParams ? &params : nullptr);
      ASSERT_TRUE(spline.isConstructed());
      // Without parameters the spline is parametrised by chord length, and dir has length sqrt(4 +
      // 1 + 4) = 3. Three points then end at 9 instead of 3.
      double const unit = withParams ? 1 : 3;
      EXPECT_NEAR(spline.getEndParam(1), params.back() * unit, 1e-12);
      for (double const share : {0.1, 0.45, 0.8}) {
        XYZ pnt, deriv;
        double const t = share * params.back();
        spline.evaluate(false, t * unit, pnt, deriv);
        EXPECT_LT(vecDist(pnt, origin + dir * t), 1e-12);
        EXPECT_LT(vecDist(deriv, dir * (1 / unit)), 1e-12);
      }
    }
  }
}

TEST(GHermiteSpline, interpolationIsSmoothAtNodesAndAcrossTheJoint) {
  Arr<XYZ> const open = makeArr<XYZ>({{0, 0, 0}, {1, 2, 0}, {3, 1, 1}, {4, -2, 0}, {1, -3, 2}, {-1, -1, 1}});
  Arr<XYZ> closed = open;
  closed.append(open[0]);
  Arr<XYZ> const triangle = makeArr<XYZ>({{0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {0, 0, 0}});
  Arr<XYZ> const thereAndBack = makeArr<XYZ>({{0, 0, 0}, {2, 0, 0}, {0, 0, 0}});
  struct {
    Arr<XYZ> const& pnts;
    bool periodic;
  } const cases[] = {{open, false}, {closed, false}, {closed, true}, {triangle, true}, {thereAndBack, true}};
  for (auto const& [pnts, periodic] : cases) {
    GHermiteSpline const spline(pnts, nullptr, nullptr, periodic);
    ASSERT_TRUE(spline.isConstructed());
    EXPECT_EQ(spline.isParamCyclic(), periodic);
    // A periodic spline is also checked at node 0, where the side below is the end of the last
    // span. The last node is that same joint, and an open spline has just one side at each end.
    for (int i = periodic ? 0 : 1; i + 1 < spline.getNumParams(); ++i) {
      double before[4][3], after[4][3];
      spline.evaluateSide(spline.getParams()[i], PS_BELOW, 2, before);
      spline.evaluateSide(spline.getParams()[i], PS_ABOVE, 2, after);
      EXPECT_LT(vecDist(before[0], pnts[i]), 1e-12);
      for (int order = 0; order < 3; ++order) EXPECT_LT(vecDist(before[order], after[order]), 1e-12) << i;
    }
  }
}

TEST(GHermiteSpline, endTangentsAreDirectionsWithoutParamsAndDerivativesWithThem) {
  Arr<XYZ> const pnts = makeArr<XYZ>({{0, 0, 0}, {1, 2, 0}, {3, 1, 1}});
  Arr<double> const params = makeArr<double>({0, 1, 4});
  // Both vectors are 5 long. Under chord length parameters just their directions count, so 0.2
  // scales the expected derivatives to length 1; with given parameters they are taken as they are.
  XYZ const start(0, 5, 0), end(3, 0, 4);
  for (bool const withParams : {false, true}) {
    GHermiteSpline const spline(pnts, start, end, false, withParams ? &params : nullptr);
    XYZ deriv[2];
    for (int i = 0; i < 2; ++i) spline.evaluate(false, spline.getEndParam(i), nullptr, deriv[i]);
    EXPECT_LT(vecDist(deriv[0], withParams ? start : start * 0.2), 1e-12);
    EXPECT_LT(vecDist(deriv[1], withParams ? end : end * 0.2), 1e-12);
  }
}

TEST(GHermiteSpline, unusableInputIsRefused) {
  Arr<XYZ> const one = makeArr<XYZ>({{1, 1, 1}, {1, 1, 1}}), three = makeArr<XYZ>({{0, 0, 0}, {1, 2, 0}, {3, 1, 1}}),
                 bad = makeArr<XYZ>({{0, 0, 0}, {NAN, 0, 0}});
  Arr<double> const tooFew = makeArr<double>({0, 1}), falling = makeArr<double>({0, 2, 1}),
                    equal = makeArr<double>({0, 1, 1}), good = makeArr<double>({0, 1, 2});
  // The first row has two equal points and so no length. The last two rows pass a list of
  // tangents: one has two tangents for three points, the other repeats a parameter.
  GHermiteSpline const refused[] = {{one, nullptr, nullptr, false},
                                    {Arr<XYZ>(), nullptr, nullptr, false},
                                    {bad, nullptr, nullptr, false},
                                    {three, nullptr, nullptr, true},  // doesn't close
                                    {three, nullptr, nullptr, false, &tooFew},
                                    {three, nullptr, nullptr, false, &falling},
                                    {three, nullptr, nullptr, false, &equal},
                                    {three, one, good, false},
                                    {three, three, equal, false}};
  for (GHermiteSpline const& spline : refused) {
    EXPECT_FALSE(spline.isConstructed());
    EXPECT_EQ(spline.getNumParams(), 0);
  }

  // Two parameters fit only two points, so compute can succeed here only if the refusal has
  // dropped the original points.
  GHermiteSpline mended = refused[0];
  mended.getPntsFW().append(XYZ(0, 0, 0));
  mended.getPntsFW().append(XYZ(1, 0, 0));
  mended.getParamsFW() = tooFew;
  EXPECT_EQ(mended.compute(nullptr, nullptr), ERR_SUCCESS);
  EXPECT_TRUE(mended.isConstructed());

  GHermiteSpline empty;
  empty.boundCurve(0, 1);
  XYZ pnt(1, 1, 1);
  empty.evaluate(true, 0.5, pnt);
  EXPECT_TRUE(empty.isConstructed());
  EXPECT_TRUE(pnt.isZero());
  EXPECT_TRUE(empty.isDegenerate(1e-9));
}

TEST(GHermiteSpline, followsAFunctionWithinATenthOfTheVertexTolerance) {
  struct {
    char const* name;
    Function function;
    int maxNodes;
    bool periodic;
  } cases[] = {
      {"helix", {helix, {0, 1, TWO_PI}}, 200, false},
      {"circle from one span", {circle, {0, TWO_PI}}, 200, true},
      {"corner", {corner, {0, 1}}, 60, false},
      {"straight", {straight, {0, 7}}, 2, false},
  };
  for (auto& [name, function, maxNodes, periodic] : cases) {
    SCOPED_TRACE(name);
    GHermiteSpline spline;
    spline.boundCurve(0, 1);
    Err evalErr = ERR_FAILURE;
    ASSERT_EQ(spline.approximateFcn(function, &evalErr), ERR_SUCCESS);
    EXPECT_EQ(evalErr, ERR_SUCCESS);
    EXPECT_LE(spline.getNumParams(), maxNodes);
    EXPECT_EQ(spline.isPeriodic(), periodic);
    EXPECT_EQ(spline.getEndParam(0), function.m_InitParamSet.front());
    EXPECT_EQ(spline.getEndParam(1), function.m_InitParamSet.back());
    // Refinement may add nodes but not move or drop the starting ones; find gives a negative index
    // for a missing one.
    for (double const t : function.m_InitParamSet) EXPECT_GE(spline.getParams().find(t), 0);
    double largest = 0;
    for (int i = 0; i + 1 < spline.getNumParams(); ++i) {
      for (int k = 0; k <= 20; ++k) {
        double const t = std::lerp(spline.getParams()[i], spline.getParams()[i + 1], k / 20.0);
        XYZ expected, pnt;
        EXPECT_EQ(function.evaluateFcn(t, expected, nullptr), ERR_SUCCESS);
        spline.evaluate(false, t, pnt);
        largest = std::max(largest, vecDist(expected, pnt));
      }
    }
    EXPECT_LE(largest, 0.1 * V);
  }
}

TEST(GHermiteSpline, failedFitTellsTheFunctionsErrorAndLeavesTheSplineEmpty) {
  // The caller gets ERR_SINGULAR as it is but ERR_LEFT_WINDOW as ERR_FAILURE; evalErr holds the
  // function's own code in both cases. For gap it's ERR_SUCCESS, because the function never
  // failed, just the fit.
  struct {
    Function function;
    Err expected, evalErr;
  } cases[] = {{{failingInside<ERR_SINGULAR>, {0, 1}}, ERR_SINGULAR, ERR_SINGULAR},
               {{failingInside<ERR_LEFT_WINDOW>, {0, 1}}, ERR_FAILURE, ERR_LEFT_WINDOW},
               {{failingInside<ERR_LEFT_WINDOW>, {0, 0.3, 1}}, ERR_FAILURE, ERR_LEFT_WINDOW},
               {{gap, {0, 1}}, ERR_FAILURE, ERR_SUCCESS}};
  for (auto& [function, expected, evalErr] : cases) {
    GHermiteSpline spline(makeArr<XYZ>({{0, 0, 0}, {1, 0, 0}}), nullptr, nullptr, /*periodic=*/false);
    Err told = ERR_FAILURE;
    EXPECT_EQ(spline.approximateFcn(function, &told), expected);
    EXPECT_EQ(told, evalErr);
    EXPECT_EQ(function.m_err, evalErr);
    EXPECT_EQ(spline.getNumParams(), 0);
    EXPECT_FALSE(spline.isBound());
  }
  GHermiteSpline spline(makeArr<XYZ>({{0, 0, 0}, {1, 0, 0}}), nullptr, nullptr, /*periodic=*/false);
  // Unusable parameters are refused before the spline is touched, so the old nodes stay, in
  // contrast to the failed fits above, which drop them.
  for (Function unusable : {Function(circle, {0}), Function(circle, {0, 2, 1})}) {
    EXPECT_EQ(spline.approximateFcn(unusable), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(spline.getNumParams(), 2);
  }
}

// The last spans that there is no room to halve are worse than wanted, but within the vertex tolerance. Longer ones aren't.
TEST(GHermiteSpline, longHelixMayBeLessAccurate) {
  for (double const end : {4000., 6000.}) {
    GHermiteSpline spline;
    Function function(helix, {0, end});
    // Has to exist before the fit to catch its report. The count is compared with a bool: one
    // report for 4000, none for 6000.
    DbgReportCapture const reports;
    bool const isAccepted = end < 5000;
    ASSERT_EQ(spline.approximateFcn(function), isAccepted ? ERR_SUCCESS : ERR_FAILURE);
    EXPECT_EQ(reports.count("accepted with a lower accuracy because it has too many nodes"), isAccepted);
    for (int i = 0; isAccepted && i < 10000; ++i) {
      double const t = end * i / 10000;
      XYZ expected, deriv, pnt;
      ASSERT_EQ(helix(t, &expected, &deriv), ERR_SUCCESS);
      spline.evaluate(/*normalized=*/false, t, pnt);
      EXPECT_LT(vecDist(pnt, expected), V);
    }
  }
}

TEST(GHermiteSpline, helixHasNoMoreNodesThanItNeeds) {
  double const radius = 2, rise = -0.3, end = 4, tol = V / 2;
  auto const getError = [&](GHermiteSpline const& spline) {
    double largest = 0;
    for (int i = 0; i <= 1000; ++i) {
      XYZ p;
      spline.evaluate(true, i / 1000.0, p);
      // Compares at the point's own angle round the axis, not at equal parameters, as the spline
      // may run along the helix at a different pace. The range of 4 is more than half a turn, so
      // the angle has to be counted up to TWO_PI.
      double const angle = vecAngle(XYZ(1, 0, 0), p, XYZ(0, 0, 1));
      largest = std::max(largest, vecDist(p, XYZ(radius * std::cos(angle), radius * std::sin(angle), rise * angle)));
    }
    return largest;
  };
  GHermiteSpline spline;
  ASSERT_EQ(spline.approximateHelix(radius, rise, 0, end, tol), ERR_SUCCESS);
  EXPECT_LE(getError(spline), tol * 1.01);

  // One node fewer, spread evenly and with the exact end tangents, must miss the tolerance, which
  // shows that the fit wastes none.
  int const fewer = spline.getNumParams() - 1;
  Arr<XYZ> pnts;
  for (int i = 0; i < fewer; ++i) {
    double const angle = end * i / (fewer - 1);
    pnts.append(XYZ(radius * std::cos(angle), radius * std::sin(angle), rise * angle));
  }
  XYZ const last = pnts.back();
  EXPECT_GT(getError(GHermiteSpline(pnts, XYZ(0, radius, rise), XYZ(-last.y, last.x, rise), false)), tol);
  // An empty range is refused and leaves the earlier fit in place.
  EXPECT_EQ(spline.approximateHelix(radius, rise, 1, 1, tol), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(spline.getNumParams(), fewer + 1);
}

TEST(GHermiteSpline, extendedProjectionLeavesTheBoundsOnlyForANearerFoot) {
  // Straight on both sides of a hump.
  GHermiteSpline const spline(makeArr<XYZ>({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {3, 0, 0}, {4, 0, 0}}), XYZ(1, 0, 0),
                              XYZ(1, 0, 0), false);
  // The first two points lie beyond the ends, where carrying the curve on brings a nearer foot.
  // The third is above the hump, whose top is nearest already, so extending changes nothing.
  struct {
    XYZ pnt;
    bool leaves;
  } const cases[] = {{{-1, 1, 0}, true}, {{5, -1, 0}, true}, {{2, 3, 0}, false}};
  for (auto const& [pnt, leaves] : cases) {
    double t[2], dist[2];
    bool inside[2];
    for (int extended = 0; extended < 2; ++extended)
      ASSERT_EQ(spline.projectPoint(pnt, nullptr, &t[extended], true, &dist[extended], &inside[extended], extended),
                ERR_SUCCESS);
    EXPECT_TRUE(inside[0]);
    EXPECT_EQ(inside[1], !leaves);
    EXPECT_EQ(dist[1] < dist[0], leaves);
    EXPECT_EQ(t[1] < 0 || t[1] > 1, leaves);
  }
}

// Round a closed spline the way beyond one end is the way beyond the other.
TEST(GHermiteSpline, extendedProjectionOntoAClosedSplineStaysWithinATurn) {
  GHermiteSpline ring(makeArr<XYZ>({{2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, {0, -2, 0}, {2, 0, 0}}), nullptr, nullptr,
                      /*periodic=*/true);
  double const turn = ring.getEndParam(1);
  // Leaves out the stretch from 0.1 to 0.4 turns, in which the tested places lie.
  ring.boundCurve(0.4 * turn, 1.1 * turn);
  for (double const place : {0.12, 0.2, 0.3, 0.38}) {
    XYZ pnt;
    double t, dist;
    bool inside = true;
    ring.evaluate(false, place * turn, pnt);
    ASSERT_EQ(ring.projectPoint(pnt, nullptr, &t, false, &dist, &inside, true), ERR_SUCCESS);
    EXPECT_LT(dist, 1e-12);
    EXPECT_FALSE(inside);
    // The middle of the gap is 0.25. Place 0.12 is 0.02 past the upper bound 1.1 and so is given
    // as 1.12, while 0.3 is 0.1 before the lower bound 0.4 and stays 0.3.
    EXPECT_NEAR(t, (place < 0.25 ? place + 1 : place) * turn, 1e-9);
  }
}

TEST(GHermiteSpline, becomesALineOnlyWhenStraight) {
  // A bump of V / 3 is within the tolerance and one of 3 * V isn't. The third row is collinear but
  // goes to 3 and back to 2, which a line from end to end can't show.
  struct {
    Arr<XYZ> pnts;
    bool straight;
  } const cases[] = {{makeArr<XYZ>({{0, 0, 0}, {1, V / 3, 0}, {2, 0, 0}}), true},
                     {makeArr<XYZ>({{0, 0, 0}, {1, 3 * V, 0}, {2, 0, 0}}), false},
                     {makeArr<XYZ>({{0, 0, 0}, {3, 0, 0}, {2, 0, 0}}), false}};
  for (auto const& [pnts, straight] : cases) {
    Owner<GLine> const line = GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false, nullptr, 7).convertToLine();
    ASSERT_EQ(bool(line), straight);
    if (!straight) continue;
    XYZ start, end;
    line->getEnds(start, end);
    EXPECT_LT(vecDist(start, pnts.front()), 1e-12);
    EXPECT_LT(vecDist(end, pnts.back()), 1e-12);
    EXPECT_EQ(line->getTag(), 7);
  }
}

TEST(SplineApproximatorHelper, dropsInitialParamsWhereNothingChanges) {
  Function function(straight, {0, 1, 2, 3, 4, 5, 6});
  Arr<XYZ> tangents;
  for (double const angle : {0., 0., 0., 0.5, 0.55, 0.6, 0.65})
    tangents.append(XYZ(std::cos(angle), std::sin(angle), 0));
  EXPECT_EQ(function.reduceInitParamSet(tangents, makeArr<double>({0, 0})), ERR_BAD_ARGUMENTS);
  // Parameter 1 goes because its tangent and value equal those on both sides, while 2 stays as the
  // tangent turns by 0.5 right after it. 5 goes in spite of its huge value, and both ends stay.
  ASSERT_EQ(function.reduceInitParamSet(tangents, makeArr<double>({0, 0, 0, 1, -1.1, 9e30, 1})), ERR_SUCCESS);
  Arr<double> const expected = makeArr<double>({0, 2, 3, 4, 6});
  ASSERT_EQ(function.m_InitParamSet.size(), expected.size());
  for (int i = 0; i < expected.size(); ++i) EXPECT_EQ(function.m_InitParamSet[i], expected[i]);
}
