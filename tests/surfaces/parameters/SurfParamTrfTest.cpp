/*
 * Checks maps between the parameters of surfaces, from a single coordinate up to whole curves. A
 * coordinate map is either affine or follows two curves that run through the same points with
 * different parameters. Two coordinate maps, or one affine map of the plane, make a parameter map,
 * and such maps can be chained. The tests send points, vectors and curves through them and compare
 * the results with positions worked out separately.
 */
#include "surfaces/parameters/SurfParamTrf.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Host.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/parameters/SurfCoordinateTrf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), O;

GArc makeArc(double from, double to, double shift = 0) {
  // The same circle for every shift, with its parameter shifted.
  XYZ x, y;
  // Turning the axes by the shift and taking it off the range cancel out. With shift 0.3 the point
  // at angle 0.5 has parameter 0.2 on axes turned by 0.3.
  vecLinCom(std::cos(shift), X, std::sin(shift), Y, x);
  vecLinCom(-std::sin(shift), X, std::cos(shift), Y, y);
  double const range[2] = {from - shift, to - shift};
  return GArc(O, 2, x, y, range);
}

TEST(SurfCoordinateTrfTest, FollowsCoincidentCurves) {
  GArc const source = makeArc(0.5, 2), shifted = makeArc(0.5, 2, 0.3);
  GArc against = shifted;
  against.flip();
  struct {
    char const* name;
    GArc const* target;
    double sense;
  } const cases[] = {{"shifted", &shifted, 1}, {"against", &against, -1}};
  for (auto const& c : cases) {
    Owner<SurfCoordinateTrf> const trf = SurfCoordinateTrf::create(source, /*sourceNormalized=*/false, *c.target,
                                                                   /*targetNormalized=*/false, TessEpsCntrl());
    ASSERT_TRUE(trf) << c.name;
    // Both ends are among the samples, since a search along the target could run past its bounds
    // there.
    for (double const s : {0.5, 0.8, 1.9, 2.0}) {
      double t = 0, dt = 0;
      ASSERT_EQ(trf->transformSurfVec(s, 3, &t, &dt), ERR_SUCCESS) << c.name;
      XYZ P, Q;
      source.evaluate(false, s, P);
      c.target->evaluate(false, t, Q);
      EXPECT_LT((P - Q).length(), 1e-9) << c.name;
      // Both arcs have radius 2 and hence equal speed, so the vector keeps its length 3 and
      // changes its sign with the direction of the target.
      EXPECT_NEAR(dt, 3 * c.sense, 1e-9) << c.name;
    }
    double atStart = 0;
    EXPECT_EQ(trf->transformSurfCoord(0.5, &atStart), ERR_SUCCESS);
    // Compared exactly: the start must land on the end parameter itself, not merely close to it.
    // For the flipped arc that is the other end.
    EXPECT_EQ(atStart, c.target->getEndParam(c.sense > 0 ? 0 : 1)) << c.name;
  }
  DbgReportCapture reports;
  GArc apart = source;
  // With the same centre and radius 2.1 instead of 2, the curves are 0.1 apart all along.
  apart.setRadius(2.1);
  EXPECT_FALSE(SurfCoordinateTrf::create(source, false, apart, false, TessEpsCntrl()));
  EXPECT_EQ(reports.count("projection distance is unexpectedly large"), 1);
}

// Straight curves whose speed changes are no lines to their parameters.
TEST(SurfCoordinateTrfTest, FollowsStraightCurvesOfAnySpeed) {
  XYZ const end(4, 0, 0);
  Arr<double[3]> pnts, even, uneven;
  Arr<double> params;
  Arr<WPoint> ctrlPnts;
  Arr<double> knots;
  for (XYZ const& pnt : {O, end}) pnts.append(pnt);
  for (double const speed : {4.0, 4.0}) even.append(X * speed);
  // End speeds of 2 and 8 over a length of 4 give x = 2t + 2t^3, still straight but not linear in
  // t. With 4 and 4 it is x = 4t.
  for (double const speed : {2.0, 8.0}) uneven.append(X * speed);
  for (double const t : {0.0, 1.0}) params.append(t);
  for (WPoint const& pnt : {WPoint{0, 0, 0, 1}, WPoint{4, 0, 0, 3}}) ctrlPnts.append(pnt);
  for (double const t : {0.0, 0.0, 1.0, 1.0}) knots.append(t);
  GHermiteSpline steady(pnts, even, params, false), changing(pnts, uneven, params, false);
  GNurbSpline weighted(1, /*rational=*/true, /*periodic=*/false, ctrlPnts, knots);
  GLine const line(O, end);
  struct {
    char const* name;
    GCurve* target;
    // 0 where the map is affine, 1 where it has to follow the curves.
    int type;
  } const cases[] = {{"steady", &steady, 0}, {"changing", &changing, 1}, {"weighted", &weighted, 1}};
  for (auto const& c : cases) {
    c.target->boundCurve(0, 1);
    Owner<SurfCoordinateTrf> const trf = SurfCoordinateTrf::create(line, /*sourceNormalized=*/true, *c.target,
                                                                   /*targetNormalized=*/false, TessEpsCntrl());
    ASSERT_TRUE(trf) << c.name;
    EXPECT_EQ(trf->trfType(), c.type) << c.name;
    double t = 0;
    ASSERT_EQ(trf->transformSurfCoord(0.3, &t), ERR_SUCCESS) << c.name;
    XYZ P;
    c.target->evaluate(false, t, P);
    // A share of 0.3 of the line of length 4 is x = 1.2, whatever parameter the target has there.
    EXPECT_NEAR(P.x, 1.2, 1e-9) << c.name;
  }
}

// One coordinate is affine, the other goes through two arcs. A share s of the first arc is the
// angle 1.5 s, to which the second gives the parameter 1.5 s - 0.3; s = 0.4 becomes 0.3.
Owner<SurfParamTrf> makeByCoordinate(bool swap) {
  return SurfParamTrf::create(
      *SurfCoordinateTrf::create(TrfParam(2, 1)),
      *SurfCoordinateTrf::create(makeArc(0, 1.5), /*sourceNormalized=*/true, makeArc(0, 1.5, 0.3),
                                 /*targetNormalized=*/false, TessEpsCntrl()),
      swap);
}

Owner<SurfParamTrf> makeAffine() {
  TrfUV trf;
  // Sends (u, v) to (3 - v, 4 + 2u), so (0.2, 0.4) becomes (2.6, 4.4). Turning, stretching and
  // moving at once makes a chain applied in the wrong order give another result.
  trf.setVectors(UV(0, 2), UV(-1, 0), UV(3, 4));
  return SurfParamTrf::create(trf);
}

TEST(SurfParamTrfTest, ChainsApplyInOrder) {
  struct {
    char const* name;
    Owner<SurfParamTrf> first, second;
    int length;
  } cases[] = {{"two affine maps become one", makeAffine(), makeAffine(), 1},
               {"by coordinate stays apart", makeAffine(), makeByCoordinate(true), 2},
               {"an identity is absorbed", SurfParamTrf::createIdentity(), makeByCoordinate(false), 1},
               {"also behind", makeByCoordinate(false), SurfParamTrf::createIdentity(), 1}};
  UV const pnt(0.2, 0.4), vec(1, -2);
  for (auto const& c : cases) {
    UV expected, expectedVec;
    EXPECT_EQ(c.first->transformSurfParamSpaceVec(pnt, vec, expected, expectedVec), ERR_SUCCESS);
    // Input and output are the same variables here, so the map must finish reading before it
    // writes.
    EXPECT_EQ(c.second->transformSurfParamSpaceVec(expected, expectedVec, expected, expectedVec), ERR_SUCCESS);
    // Appending and prepending change the object they are called on, hence the copies; both
    // originals are still needed for the other chain.
    Owner<SurfParamTrf> const appended = c.first->copy(), prepended = c.second->copy();
    ASSERT_EQ(appended->appendSurfParamTrf(*c.second), ERR_SUCCESS) << c.name;
    ASSERT_EQ(prepended->prependSurfParamTrf(*c.first), ERR_SUCCESS) << c.name;
    for (SurfParamTrf const* chain : {appended.get(), prepended.get()}) {
      EXPECT_EQ(chain->getNumConstituents(), c.length) << c.name;
      UV P, V;
      ASSERT_EQ(chain->transformSurfParamSpaceVec(pnt, vec, P, V), ERR_SUCCESS) << c.name;
      EXPECT_LT(vecDist2d(P, expected), 1e-12) << c.name;
      EXPECT_LT(vecDist2d(V, expectedVec), 1e-12) << c.name;
    }
  }
  Owner<SurfParamTrf> const twice = makeByCoordinate(false);
  // A map appended to itself must give two constituents, though the list read is the one that
  // grows.
  EXPECT_EQ(twice->appendSurfParamTrf(*twice), ERR_SUCCESS);
  EXPECT_EQ(twice->getNumConstituents(), 2);
}

TEST(SurfParamTrfTest, SingularMapsAreToldFromSmallOnes) {
  TrfUV small, flat;
  // Both maps have determinant 1e-10, so a limit on the determinant alone couldn't tell them
  // apart. The first has short vectors at right angles, the second long ones that are nearly
  // parallel.
  small.setVectors(UV(1e-5, 0), UV(0, 1e-5));
  flat.setVectors(UV(1, 1), UV(1, 1 + 1e-10));
  EXPECT_TRUE(SurfParamTrf::create(small));
  EXPECT_FALSE(SurfParamTrf::create(flat));
}

TEST(SurfParamTrfTest, CarriesCurves) {
  // The mode is global, so it is turned off again at the end for the sake of later tests. While it
  // is on, the count of failed checks below has something to find.
  DebugModes::ZQPBRepBuilderValidateAll.set(true);
  DbgReportCapture reports;
  TrfUV stretch;
  // Sends (u, v) to (2u + 1, v). The diagonal from (0, 0) to (1, 1) becomes the line from (1, 0)
  // to (3, 1), longer by sqrt(5) to sqrt(2), while an arc becomes part of an ellipse.
  stretch.setVectors(UV(2, 0), UV(0, 1), UV(1, 0));
  struct {
    char const* name;
    Owner<SurfParamTrf> trf;
    Owner<GCurve> curve;
  } cases[] = {
      {"a line stays a line", SurfParamTrf::create(stretch), Owner<GCurve>(new GLine(O, XYZ(1, 1, 0)))},
      {"a stretched arc is fitted", SurfParamTrf::create(stretch), makeArc(0, 2).copy()},
      {"an isoline stays straight", makeByCoordinate(true), Owner<GCurve>(new GLine(XYZ(0.5, 0, 0), XYZ(0.5, 1, 0)))},
      {"a diagonal is fitted", makeByCoordinate(true), Owner<GCurve>(new GLine(XYZ(0, 0, 0), XYZ(1, 1, 0)))}};
  for (auto const& c : cases) {
    Owner<SurfParamSpaceCurve> const curve = SurfParamSpaceCurve::createFrom3DCurve(*c.curve);
    ASSERT_TRUE(curve) << c.name;
    Owner<SurfParamSpaceCurve> const mapped = c.trf->transformSurfParamSpaceCurve(curve.get());
    ASSERT_TRUE(mapped) << c.name;
    for (double const s : {0.0, 0.35, 1.0}) {
      UV pnt, foot;
      double dist = 1;
      curve->evaluate(true, s, &pnt);
      EXPECT_EQ(c.trf->transformSurfParamSpacePoint(pnt, pnt), ERR_SUCCESS);
      // The mapped curve may run at another speed, so the point is projected to it rather than
      // compared with the point at the same s.
      ASSERT_EQ(mapped->projectPoint(pnt, &foot, nullptr, true, &dist), ERR_SUCCESS) << c.name;
      EXPECT_LT(dist, 1e-5) << c.name;
    }
  }
  EXPECT_EQ(reports.count("Debugging check"), 0);
  EXPECT_EQ(reports.count("to preserve the curve parameterization"), 1);  // the longer line
  DebugModes::ZQPBRepBuilderValidateAll.set(false);
}

TEST(SurfParamSpaceCurveTest, OnlyPlanarCurvesAndTheirIsolines) {
  DbgReportCapture reports;
  // An unbounded line is refused, and so is one that leaves the plane z = 0 by as little as 1e-6.
  EXPECT_FALSE(SurfParamSpaceCurve::createFrom3DCurve(GLine(false, O, X)));
  EXPECT_FALSE(SurfParamSpaceCurve::createFrom3DCurve(GLine(O, XYZ(1, 1, 1e-6))));
  int which = -1;
  double value = 0;
  // The line runs along v at u = 1, which gives index 0 for the constant coordinate and 1 for its
  // value.
  EXPECT_TRUE(SurfParamSpaceCurve::createFrom3DCurve(GLine(X, XYZ(1, 5, 0)))->isIsoparametric(&which, &value, 1e-9));
  EXPECT_EQ(which, 0);
  EXPECT_EQ(value, 1);
  EXPECT_FALSE(SurfParamSpaceCurve::createFrom3DCurve(GLine(O, XYZ(1, 1, 0)))->isIsoparametric(&which, &value, 1e-9));
  EXPECT_EQ(SurfParamSpaceCurve::createFrom3DCurve(GLine(O, X))->debugDraw(nullptr), ERR_BAD_ARGUMENTS);
}

}
