/*
 * Feeds simplifyCurve splines sampled from known functions, plus a few analytic curves, and checks
 * the kind of curve it returns, an empty result meaning that the curve stays as it is. Where it
 * returns one, points of the given curve are projected onto it and the ends of both are compared.
 * Deviations are written as multiples of the vertex tolerance, so the table follows that value.
 * Closed splines have a test of their own, since they give no result and one report each.
 */
#include "curves/SimplifyCurve.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"

namespace {

// X has length 1, as 0.36 + 0.64 = 1, and is square to Y, so onCircle gives true circles of the
// radius asked for.
XYZ const CENTRE(30, -20, 5), X(0.6, 0.8, 0), Y(0, 0, 1);

// Through points of a function over [0, 1], close enough together to follow it.
Owner<GCurve> makeSpline(std::function<XYZ(double)> const& at) {
  constexpr int STEPS = 60;
  Arr<XYZ> pnts;
  for (int i = 0; i <= STEPS; ++i) pnts.append(at(double(i) / STEPS));
  Owner<GCurve> spline(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
  spline->boundCurve(0, spline->getEndParam(1));
  return spline;
}

XYZ onCircle(double angle, double radius) {
  return CENTRE + X * (radius * std::cos(angle)) + Y * (radius * std::sin(angle));
}

// A wave along x of the given height; higher than the vertex tolerance it leaves the line.
XYZ onWave(double t, double height) { return CENTRE + X * (3 * t) + Y * (height * std::sin(9 * t)); }

TEST(SimplifyCurve, BecomesWhatItIsAndElseStays) {
  double const eps = TessDefaults::VertexEps, range[2] = {1, 5};
  struct Case {
    std::string name;
    Owner<GCurve> curve;
    int type;  // 0: stays
  };
  std::vector<Case> cases;
  auto const add = [&](char const* name, Owner<GCurve> curve, int type) {
    cases.push_back({name, std::move(curve), type});
  };
  add("straight", makeSpline([](double t) { return onWave(t * t, 0); }), 1);
  add("nearly straight", makeSpline([=](double t) { return onWave(t, 0.3 * eps); }), 1);
  // t * (1.5 - t) climbs to 0.5625 at t = 0.75 and falls back to 0.5, so the end retraces part of
  // the line.
  add("straight and back", makeSpline([](double t) { return onWave(t * (1.5 - t), 0); }), 0);
  add("quarter circle", makeSpline([](double t) { return onCircle(1 + HALF_PI * t, 2); }), 2);
  add("against the normal", makeSpline([](double t) { return onCircle(1 - 2 * t, 2); }), 2);
  add("starts aslant", makeSpline([](double t) { return onCircle(1 - 5 * t, 2); }), 0);
  // Over 0.02 radians a circle of radius 10 rises about 10 * 0.01 * 0.01 / 2 = 5e-4 above its
  // chord.
  add("flat arc", makeSpline([](double t) { return onCircle(0.02 * t, 10); }), 2);
  add("flat S", makeSpline([=](double t) { return onWave(t, 2 * eps); }), 0);
  add("not quite a circle", makeSpline([=](double t) { return onCircle(3 * t, 2 + 0.3 * eps * std::sin(9 * t)); }), 0);
  add("circle and back", makeSpline([](double t) { return onCircle(5 * t * (1.5 - t), 2); }), 0);
  add("helix", makeSpline([](double t) { return onCircle(3 * t, 2) + XYZ(0, 0.1 * t, 0); }), 0);
  add("round ellipse", Owner<GCurve>(new GEllipse(CENTRE, 2, 2, X, Y, range)), 2);
  add("ellipse", Owner<GCurve>(new GEllipse(CENTRE, 2, 2.0001, X, Y, range)), 0);
  add("line", Owner<GCurve>(new GLine(CENTRE, X)), 0);
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<GCurve> const simple = simplifyCurve(*c.curve);
    // An empty result counts as type 0, and both loops below are then skipped.
    ASSERT_EQ(simple ? simple->curveType() : 0, c.type);
    for (int i = 0; i <= 100 && simple; ++i) {
      double pnt[3], t, dist = 1;
      c.curve->evaluate(true, i / 100.0, pnt);
      ASSERT_EQ(simple->invertPoint(pnt, &t, &dist), ERR_SUCCESS);
      // A line may stray by the whole tolerance, an arc by a tenth of it. That is why a wobble of
      // 0.3 * eps passes for a line above but not for a circle.
      EXPECT_LE(dist, (c.type == 1 ? eps : 0.1 * eps) + 1e-9);
    }
    for (int end = 0; end < 2 && simple; ++end) {
      XYZ before, after;
      c.curve->getEnd(end, before);
      simple->getEnd(end, after);
      EXPECT_LE((before - after).length(), 0.1 * eps + 1e-9);
    }
  }
}

TEST(SimplifyCurve, ClosedSplinesStay) {
  DbgReportCapture reports;
  EXPECT_FALSE(simplifyCurve(*makeSpline([](double t) { return onWave(t * (1 - t), 0); })));
  EXPECT_EQ(reports.count("A curve is linear and doubles back on itself."), 1);
  EXPECT_FALSE(simplifyCurve(*makeSpline([](double t) { return onCircle(TWO_PI * t, 2); })));
  EXPECT_EQ(reports.count("invalid bounds for the approximating arc."), 1);
}

}
