/*
 * Tests the curve that one point traces when a transport carries it along a path, and the curve
 * blended through several points given along one. Tables of cases build a path, call the creating
 * function and compare the result with positions worked out separately: from the transport's own
 * transformation for a swept point, from the given sections for a blend. The kind of curve that
 * comes back is fixed as well, since simple input must yield lines, arcs or helices and not
 * splines.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendCurve.h"
#include "solids/sweptSurfaces/CreateSweptCurve.h"
#include "solids/transports/SampleTransport.h"
#include "solids/transports/TransportFactory.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

Owner<GCurve> makeArc(double end) {
  double const range[2] = {0, end};
  return Owner<GCurve>(new GArc(O, 5, X, Y, range));
}
Owner<GCurve> makeEllipse(double end) {
  Owner<GCurve> ellipse(new GEllipse(O, 5, 3, X, Y));
  ellipse->boundCurve(0, end);
  return ellipse;
}

void expectHolds(GCurve const& curve, XYZ const& pnt) {
  // dist starts far above the limit, so a call that leaves it unset can't pass.
  double t = 0, dist = 1;
  EXPECT_EQ(curve.invertPoint(pnt, &t, &dist), ERR_SUCCESS);
  EXPECT_LT(dist, 1e-4);
}

TEST(SweptCurvesTest, PointsTravelWithTheFrame) {
  struct {
    char const* name;
    Owner<GCurve> path;
    TransportType transport;
    // The arc starts at (5, 0, 0), so the offset (2, 0, 1) gives the point (7, 0, 1), which runs
    // on a circle of radius 7 at height 1.
    XYZ offset;  // at the path's start
    int type;
  } const cases[] = {
      {"line", Owner<GCurve>(new GLine(O, XYZ(0, 3, 0))), TRANSPORT_FRENET, XYZ(1, 0.5, 2), GCT_LINE},
      {"arc", makeArc(HALF_PI), TRANSPORT_FRENET, XYZ(2, 0, 1), GCT_ARC},
      {"on the path", makeEllipse(2), TRANSPORT_CLOSEST_FRAME, O, GCT_ELLIPSE},
      {"ellipse", makeEllipse(2), TRANSPORT_FRENET, XYZ(1, 0, 2), GCT_HERMITE},
      {"helix", GCylindricalHelix::create(O, X, Z, 3, 1, 0, 4), TRANSPORT_FRENET, XYZ(0.5, 0, 0), GCT_HELIX},
      {"helix, least turn", GCylindricalHelix::create(O, X, Z, 3, 1, 0, 4), TRANSPORT_CLOSEST_FRAME, XYZ(0.5, 0, 0),
       GCT_HERMITE},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Transport> const transport = makeTransport(c.transport);
    double range[2];
    c.path->getEndParams(range);
    XYZ start;
    c.path->getEnd(0, start);
    XYZ const pnt = start + c.offset;
    TessEpsCntrl const tols;
    Owner<GCurve> curve;
    ASSERT_EQ(createSweptCurve(c.path.get(), pnt, range[0], /*sweepParams=*/nullptr, transport.get(), &tols, &curve),
              ERR_SUCCESS);
    EXPECT_EQ(curve->curveType(), c.type);
    ASSERT_TRUE(curve->isBound());
    // Share i / 4 of the curve must match the same share of the path's parameter range, so the
    // parametrization is tested along with the shape.
    for (int i = 0; i <= 4; ++i) {
      Trf trf;
      XYZ carried, found;
      ASSERT_EQ(transport->getCurveTransportTrf(c.path.get(), range[0], range[0] + i * (range[1] - range[0]) / 4, &trf,
                                                nullptr),
                ERR_SUCCESS);
      trf.transformPoint(pnt, carried);
      curve->evaluate(true, i / 4.0, found);
      EXPECT_LT((found - carried).length(), 1e-4) << i;
    }
  }
}

TEST(SweptCurvesTest, CurvesBeyondTheAxisAreRefused) {
  Owner<GCurve> const path = makeArc(HALF_PI);
  Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
  TessEpsCntrl const tols;
  double const range[2] = {0, HALF_PI}, inverted[2] = {1, 0};
  Owner<GCurve> curve;
  ASSERT_EQ(createSweptCurve(path.get(), XYZ(7, 0, 1), 0, range, transport.get(), &tols, &curve), ERR_SUCCESS);
  // The point circles the axis at a distance of 7 through a quarter turn: 7 * pi / 2 = 10.99557.
  EXPECT_NEAR(curve->approxLength(), 10.99557, 1e-5);
  DbgReportCapture reports;
  // At x = -1 the point is past the arc's centre and would run against the path. The curve left
  // over from the call before must be cleared.
  EXPECT_EQ(createSweptCurve(path.get(), XYZ(-1, 0, 0), 0, range, transport.get(), &tols, &curve), ERR_SINGULAR);
  EXPECT_FALSE(curve);
  EXPECT_EQ(reports.count("Swept curve would be \"inverted\"."), 1);
  EXPECT_EQ(createSweptCurve(path.get(), XYZ(7, 0, 0), 0, inverted, transport.get(), &tols, &curve), ERR_BAD_ARGUMENTS);

  // Across the ellipse's flat side the point would run backwards.
  EXPECT_EQ(createSweptCurve(makeEllipse(2).get(), XYZ(1, 0, 0), 0, nullptr, transport.get(), &tols, &curve),
            ERR_SINGULAR);
}

// Whatever kind of curve they give, sections lie on it.
TEST(SweptCurvesTest, BlendsLeadThroughAllSections) {
  struct {
    char const* name;
    Owner<GCurve> path;
    std::initializer_list<XYZ> pnts;  // at even steps along the path
    // Equal offsets keep the path's kind: both points of the concentric arc lie 2 outside it and 1
    // above, while the spiral shrinks from 2 to 1.
    int type;
  } const cases[] = {
      {"line", Owner<GCurve>(new GLine(O, 4 * Y)), {X, X + 2 * Y, X + 4 * Y}, GCT_LINE},
      {"bulge above a line", Owner<GCurve>(new GLine(O, 4 * Y)), {X, 2 * X + 2 * Y, X + 4 * Y}, GCT_HERMITE},
      {"concentric arc", makeArc(HALF_PI), {7 * X + Z, 7 * Y + Z}, GCT_ARC},
      {"spiral", makeArc(HALF_PI), {7 * X + Z, 6 * Y + Z}, GCT_HERMITE},
      {"arc that dips to its path", makeArc(PI), {7 * X, 5 * Y, -7 * X}, GCT_HERMITE},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
    double range[2];
    c.path->getEndParams(range);
    Arr<double> params;
    Arr<double[3]> pnts;
    for (XYZ const& pnt : c.pnts) {
      // size() is the number of params so far and thus this section's index: three points over 0
      // to pi get 0, pi / 2 and pi. A case needs at least two points, or the divisor is 0.
      params.append(range[0] + params.size() * (range[1] - range[0]) / (int(c.pnts.size()) - 1));
      pnts.append(pnt);
    }
    Owner<GCurve> curve, interpolated;
    ASSERT_EQ(
        createMultiSectionSweptBlendCurve(c.path.get(), nullptr, params, pnts, *transport, TessEpsCntrl(), &curve),
        ERR_SUCCESS);
    EXPECT_EQ(curve->curveType(), c.type);
    // Interpolated at the given params, the curve must meet the sections too; its kind is left
    // open.
    ASSERT_EQ(createMultiSectionSweptBlendCurve(c.path.get(), nullptr, params, pnts, *transport, TessEpsCntrl(),
                                                &interpolated, /*interpolate=*/true, &params),
              ERR_SUCCESS);
    for (GCurve const* made : {curve.get(), interpolated.get()}) {
      EXPECT_TRUE(made->isBound());
      for (XYZ const& pnt : c.pnts) expectHolds(*made, pnt);
    }
  }
}

}
