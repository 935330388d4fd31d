/*
 * Checks the functions that work on pairs and chains of curves, the helix with its spline
 * approximation, and the predicates that validate input. Lines are measured by the distance from
 * their first point, so expected parameters can be read off the coordinates. A place on a chain is
 * a PolycurveParam, the index of a curve and a parameter on it, and the polycurve tests share one
 * triangle of lines for it.
 */
#include "pictor/curves/CurveFunctions.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/CurveValidation.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"

namespace {

TEST(CurveFunctions, linesCrossPassOrRunSideBySide) {
  GLine const along(XYZ(1, 0, 0), XYZ(3, 0, 0));
  // In the last row the lines run in opposite directions. The error still comes with usable
  // values: parameter 0 of the first is (1, 0, 0), parameter 4 of the second is (1, 4, 3), and
  // they are 5 apart.
  struct {
    GLine other;
    Err err;
    double s1, s2, dist;
  } const cases[] = {
      {GLine(XYZ(6, -2, 0), XYZ(6, -1, 0)), ERR_SUCCESS, 5, 2, 0},  // beyond the bounds of both
      {GLine(XYZ(0, 0, 3), XYZ(0, 1, 3)), ERR_SUCCESS, -1, 0, 3},
      {GLine(XYZ(5, 4, 3), XYZ(0, 4, 3)), ERR_PARALLEL, 0, 4, 5},
  };
  for (auto const& c : cases) {
    double s1 = -9, s2 = -9, dist = -9;
    XYZ middle, p1, p2;
    EXPECT_EQ(lineXline(&along, &c.other, &s1, &s2, &dist, middle), c.err);
    EXPECT_NEAR(s1, c.s1, 1e-12);
    EXPECT_NEAR(s2, c.s2, 1e-12);
    EXPECT_NEAR(dist, c.dist, 1e-12);
    along.evaluate(false, s1, p1);
    c.other.evaluate(false, s2, p2);
    EXPECT_LT(vecDist(middle, (p1 + p2) * 0.5), 1e-12);
  }
}

// The lines form a closed loop, each starting where the one before ends. The tests take it as a
// loop or as an open chain, as a flag or the length of the chain decides.
OwnerArr<GCurve> makeTriangle() {
  XYZ const corners[] = {XYZ(), XYZ(4, 0, 0), XYZ(4, 3, 0)};
  OwnerArr<GCurve> curves;
  for (int i = 0; i < 3; ++i) curves.append(new GLine(corners[i], corners[(i + 1) % 3]));
  return curves;  // lengths 4, 3, 5
}

TEST(Polycurve, intervalsLosePiecesWithoutLength) {
  OwnerArr<GCurve> const curves = makeTriangle();
  using P = PolycurveParam;
  // In the second row 5e-10 is left of curve 0 and nothing of curve 2, so the interval shrinks to
  // the whole of curve 1, from 0 to 3. An interval without any length is called collapsed and
  // keeps its ends. On a loop a start behind the end means the way around through the joint; on an
  // open chain that is an error.
  struct {
    bool open;
    P start, end;
    Err err;
    bool collapsed;
    P newStart, newEnd;
  } const cases[] = {
      {true, P(0, 1), P(2, 2), ERR_SUCCESS, false, P(0, 1), P(2, 2)},
      {true, P(0, 4 - 5e-10), P(2, 0), ERR_SUCCESS, false, P(1, 0), P(1, 3)},
      {true, P(0, 4), P(1, 5e-10), ERR_SUCCESS, true, P(0, 4), P(1, 5e-10)},
      {true, P(1, 2), P(1, 2 - 5e-10), ERR_SUCCESS, true, P(1, 2), P(1, 2 - 5e-10)},
      {true, P(1, 2), P(1, 1), ERR_BAD_ARGUMENTS, false, {}, {}},
      {true, P(2, 0), P(0, 1), ERR_BAD_ARGUMENTS, false, {}, {}},
      {false, P(1, 2), P(1, 1), ERR_SUCCESS, false, P(1, 2), P(1, 1)},  // all around
      {false, P(2, 5), P(0, 0), ERR_SUCCESS, true, P(2, 5), P(0, 0)},
      {false, P(2, 5), P(0, 2), ERR_SUCCESS, false, P(0, 0), P(0, 2)},
      {false, P(1, 1), P(0, 0), ERR_SUCCESS, false, P(1, 1), P(2, 5)},
      {false, P(0, 0), P(2, 5), ERR_SUCCESS, false, P(0, 0), P(2, 5)},  // the whole loop
      {false, P(0, 5), P(1, 1), ERR_BAD_ARGUMENTS, false, {}, {}},
      {false, P(-1, 0), P(1, 1), ERR_BAD_ARGUMENTS, false, {}, {}},
      {false, P(0, 0), P(3, 1), ERR_BAD_ARGUMENTS, false, {}, {}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    P start = c.start, end = c.end;
    bool collapsed = false, moved = false;
    ASSERT_EQ(tightenPolycurveInterval(curves, c.open, false, start, end, &collapsed, &moved), c.err);
    EXPECT_EQ(collapsed, c.collapsed);
    // A refused interval must come back unchanged.
    EXPECT_TRUE(start == (c.err ? c.start : c.newStart));
    EXPECT_TRUE(end == (c.err ? c.end : c.newEnd));
    // A move means that an end went to another curve, not merely that its parameter changed.
    EXPECT_EQ(moved, start.curve != c.start.curve || end.curve != c.end.curve);
  }
  // With the third argument set, the start goes on to the next curve although a length of 3
  // remains on its own. The first row of the table, without it, leaves such a start where it is.
  P start(0, 1), end(1, 0.5);
  EXPECT_EQ(tightenPolycurveInterval(curves, true, true, start, end, nullptr), ERR_SUCCESS);
  EXPECT_TRUE(start == P(1, 0));
}

TEST(Polycurve, pointsAtAJointBelongToTheLaterCurve) {
  OwnerArr<GCurve> curves = makeTriangle();
  Arr<GCurve const*> chain;
  ASSERT_EQ(makePolycurve(curves, chain), ERR_SUCCESS);
  PolycurveParam place;
  EXPECT_EQ(invertPointOnPolycurve(chain, XYZ(4, 0, 0), place), ERR_SUCCESS);
  EXPECT_TRUE(place == PolycurveParam(1, 0));
  // A point 4e-5 off the chain is still accepted. One that is 1 away gives an error, yet the
  // nearest place is filled in all the same.
  EXPECT_EQ(invertPointOnPolycurve(chain, XYZ(4, 2, 4e-5), place), ERR_SUCCESS);
  EXPECT_TRUE(place == PolycurveParam(1, 2));
  EXPECT_EQ(invertPointOnPolycurve(chain, XYZ(5, 1, 0), place), ERR_FAR_POINT);
  EXPECT_TRUE(place == PolycurveParam(1, 1));
  EXPECT_EQ(invertPointOnPolycurve({}, XYZ(), place), ERR_BAD_ARGUMENTS);

  // Without the third line the chain is open, and its last point has no later curve to belong to.
  chain.resize(2);
  EXPECT_EQ(invertPointOnPolycurve(chain, XYZ(4, 3, 0), place), ERR_SUCCESS);
  EXPECT_TRUE(place == PolycurveParam(1, 3));

  // This stands last because it takes a curve out of the array that the chain was made from.
  curves.set(1, nullptr);
  EXPECT_EQ(makePolycurve(curves, chain), ERR_FAILURE);
}

TEST(Helix, coincidenceMapsTheSecondOntoTheFirst) {
  XYZ const base(1, 2, 3), x(0, 1, 0), axis(0, 0, 1);
  Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(base, x, axis, 2, 0.3, 0, 20);
  // The same winding, described from a place further up and turned to match; then run backwards.
  Owner<GCylindricalHelix> other =
      GCylindricalHelix::create(base + axis * 0.3, XYZ(-sin(1), cos(1), 0), axis, 2, 0.3, 1, 5);
  Trf away, back;
  away.setToTranslation(XYZ(5, 5, 5));
  back.setToTranslation(XYZ(-5, -5, -5));
  // The second helix starts one radian further on and 0.3 higher, so its parameter 1.5 is 2.5 on
  // the first. After the flip at the end of the first pass the map has to run backwards as well.
  for (int pass = 0; pass < 2; ++pass) {
    bool valid = false, tight = false;
    TrfParam map;
    // The first helix is handed over displaced, and the transform passed along has to bring it
    // back before the comparison. The points are then checked against the helix that was not
    // displaced.
    Owner<GCylindricalHelix> const shifted = helix->copy();
    EXPECT_EQ(shifted->transform(away), ERR_SUCCESS);
    ASSERT_TRUE(cylindricalHelixesAreCoincident(shifted.get(), other.get(), &back, &valid, &map, nullptr, &tight));
    EXPECT_TRUE(valid && tight);
    for (double const t : {1.5, 4.0}) {
      XYZ p, q;
      other->evaluate(false, t, p);
      helix->evaluate(false, map.transformPoint(t), q);
      EXPECT_LT(vecDist(p, q), 1e-12);
    }
    other->flip();
  }

  // A shift of 3e-5 is within these tolerances but not tight, and without tolerances it is a
  // mismatch.
  TessEpsCntrl const tols;
  EXPECT_EQ(other->move(XYZ(3e-5, 0, 0)), ERR_SUCCESS);
  bool tight = true;
  EXPECT_TRUE(cylindricalHelixesAreCoincident(helix.get(), other.get(), nullptr, nullptr, nullptr, &tols, &tight));
  EXPECT_FALSE(tight);
  EXPECT_FALSE(cylindricalHelixesAreCoincident(helix.get(), other.get(), nullptr, nullptr, nullptr, nullptr));
  // The climb differs by just 1e-5 per radian, but over 20 radians that adds up to 2e-4.
  Owner<GCylindricalHelix> const steeper = GCylindricalHelix::create(base, x, axis, 2, 0.30001, 0, 20);
  EXPECT_FALSE(cylindricalHelixesAreCoincident(helix.get(), steeper.get(), nullptr, nullptr, nullptr, &tols));
}

TEST(Helix, parallelMeansAPureTranslation) {
  Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(XYZ(), XYZ(1, 0, 0), XYZ(0, 0, 1), 2, 0.3, 0, 7);
  Owner<GCylindricalHelix> moved = helix->copy();
  EXPECT_EQ(moved->move(XYZ(1, 2, 3)), ERR_SUCCESS);
  moved->boundCurve(0, 5);
  bool parallel = false;
  XYZ offset;
  // The last argument decides whether the ends count. One helix ends at 7 and the other at 5, so
  // they are parallel without it and not with it.
  EXPECT_EQ(cylindricalHelixesAreParallel(helix.get(), moved.get(), &parallel, offset, false), ERR_SUCCESS);
  EXPECT_TRUE(parallel);
  EXPECT_EQ(offset, XYZ(1, 2, 3));
  EXPECT_EQ(cylindricalHelixesAreParallel(helix.get(), moved.get(), &parallel, nullptr, true), ERR_SUCCESS);
  EXPECT_FALSE(parallel);

  Owner<GArc> arc = projectCylindricalHelixOntoBasePlane(moved.get());
  XYZ p, q;
  arc->evaluate(false, 4, p);
  moved->evaluate(false, 4, q);
  // The axis is Z, so the arc must agree in x and y while the height is borrowed from the helix.
  EXPECT_LT(vecDist(XYZ(p.x, p.y, q.z), q), 1e-12);
  EXPECT_EQ(arc->getEndParam(1), 5);
  // A helix of 7 radians covers more than a turn, so its projection is the full circle, without
  // bounds.
  EXPECT_FALSE(projectCylindricalHelixOntoBasePlane(helix.get())->isBound());
}

TEST(Helix, splineFollowsItAngleByAngle) {
  TessEpsCntrl const tols;
  // The ends are given in descending order. The spline must have the same ones as the helix, and
  // at each share of the range both must be at the same place, which is stricter than having the
  // same shape.
  Owner<GCylindricalHelix> const helix =
      GCylindricalHelix::create(XYZ(1, 2, 3), XYZ(0, 1, 0), XYZ(1, 0, 1), 20, 0.3, 11, -2);
  Owner<GHermiteSpline> const spline = helix->approximateByHermite(tols);
  ASSERT_TRUE(spline);
  for (int end = 0; end < 2; ++end) EXPECT_EQ(spline->getEndParam(end), helix->getEndParam(end));
  for (int i = 0; i <= 1000; ++i) {
    XYZ p, q;
    helix->evaluate(true, i / 1000.0, p);
    spline->evaluate(true, i / 1000.0, q);
    EXPECT_LE(vecDist(p, q), tols.getVertexEps());
  }
  EXPECT_FALSE(GCylindricalHelix().approximateByHermite(tols));
}

TEST(CurveValidation, predicates) {
  using namespace GNodeInputValidation;
  // The point is a bound line without length. The speck is a closed circle, but at 2π * 1e-4
  // around it is short enough to pass where the ordinary circle fails.
  GLine const line(XYZ(), XYZ(1, 0, 0)), unbound, point(line.getOrigin(), line.getOrigin());
  GArc const circle, speck(XYZ(), 1e-4, XYZ(1, 0, 0), XYZ(0, 1, 0));
  GCylindricalHelix const helix;
  EXPECT_TRUE(isBoundCurve_(&line));
  EXPECT_FALSE(isBoundCurve_(&unbound) || isBoundCurve_(nullptr));
  EXPECT_TRUE(isCurveNotDegenerate_(&line));
  EXPECT_FALSE(isCurveNotDegenerate_(&point) || isCurveNotDegenerate_(nullptr));
  EXPECT_TRUE(isCurveOpenOrShort_(&line) && isCurveOpenOrShort_(&speck));
  EXPECT_FALSE(isCurveOpenOrShort_(&circle) || isCurveOpenOrShort_(nullptr));
  Arr<GCurve const*> curves(2);
  curves[0] = &line;
  EXPECT_TRUE(hasNoHelicalCurves_(curves));
  curves[1] = &helix;
  EXPECT_FALSE(hasNoHelicalCurves_(curves));

  using GNodeCreationValidation::areStartEndAnglesValidForArc_;
  EXPECT_TRUE(areStartEndAnglesValidForArc_(1, 1 + 2 * M_PI));
  // 6.2832 exceeds a full turn by about 1.5e-5, which is too much, while 2π itself is accepted
  // from any start such as 1.
  EXPECT_FALSE(areStartEndAnglesValidForArc_(1, 1) || areStartEndAnglesValidForArc_(0, 6.2832) ||
               areStartEndAnglesValidForArc_(0, NAN));
}

}
