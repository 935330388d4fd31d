/*
 * Checks the curves and surfaces at which two neighbouring pieces of a sweep meet, by measuring
 * them: a point of a true mitre has the same signed offset from both path curves. Joint holds the
 * two curves and the normal, calls getMiterCurve and samples the result, with getOffset as the
 * measure. Conics, splines, straight mitres and surfaces have tests of their own. Flags start as
 * the opposite of the expected answer, so an output that a call leaves untouched shows up.
 */
#include <gtest/gtest.h>

#include <array>
#include <memory>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/ConicMiterCurves.h"
#include "solids/sweeps/GetMiterCurve.h"
#include "solids/sweeps/GetMiterSurface.h"
#include "solids/sweeps/ValidateMiterCurve.h"
#include "surfaces/Surface.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
constexpr double INNER = 0.5, OUTER = 1;

// From the point, counter-clockwise about the normal, or up to it.
GArc makeArc(XYZ const& center, XYZ const& pnt, XYZ const& normal, bool endsThere = false) {
  // The direction to pnt is the arc's x axis, which puts parameter 0 at pnt. The range is then one
  // radian before or after it.
  GArc arc(center, normal, pnt - center, vecDist(pnt, center));
  arc.boundCurve(endsThere ? -1 : 0, endsThere ? 0 : 1);
  return arc;
}

// The signed offset from a path curve's carrier to the side of normal x path.
double getOffset(GCurve const& curve, XYZ const& pnt, XYZ const& normal) {
  XYZ foot, tangent, side;
  double t = 0;
  // projectPoint answers in the curve's own parameter, hence the false for "normalized" in the
  // next call.
  EXPECT_EQ(curve.projectPoint(pnt, foot, &t), ERR_SUCCESS);
  curve.evaluate(false, t, nullptr, nullptr, nullptr, tangent);
  // For normal Z and a path along X the side is Y, so points to the left of the path have positive
  // offsets. Turning the normal changes the sign.
  vecCross(normal, tangent, side);
  return vecDot(pnt - foot, side);
}

using CurvePtr = std::shared_ptr<GCurve>;

// Shared copies let several joints of a table use the same line while temporaries can be passed in
// as well.
template <class Curve>
CurvePtr share(Curve const& curve) {
  return CurvePtr(curve.copy().release());
}

CurvePtr makeLine(XYZ const& start, XYZ const& end) { return share(GLine(start, end)); }

// Either curve may be null, at the start or the end of a path, but expectMiter needs both.
struct Joint {
  char const* name;
  CurvePtr before, after;
  XYZ normal;

  // pathParams must have room for two values, the one on the curve before the joint and then the
  // one on the curve after it.
  Err makeMiter(Owner<GCurve>* miter, bool* accurate, double* miterParam, double* pathParams) const {
    TessEpsCntrl const tol;
    return getMiterCurve(before.get(), after.get(), INNER, OUTER, normal, &tol, /*lineOnly=*/false, miter, accurate,
                         /*pPlaneNormal=*/nullptr, miterParam, pathParams, pathParams + 1);
  }

  // Its points lie at one offset from both curves; answers those of its ends.
  std::array<double, 2> expectMiter(GCurve const& miter, double miterParam, double tol) const {
    XYZ pnt, joint;
    // The joint is taken from the start of the second curve, and the mitre has to pass through it
    // at miterParam.
    after->getEnd(0, joint);
    miter.evaluate(false, miterParam, pnt);
    EXPECT_LT(vecDist(pnt, joint), tol);
    for (int i = 0; i <= 10; ++i) {
      miter.evaluate(true, i / 10.0, pnt);
      EXPECT_NEAR(getOffset(*before, pnt, normal), getOffset(*after, pnt, normal), tol) << i;
    }
    // joint is reused for the mitre's start, while pnt still holds the last sample, which is its
    // end.
    miter.getEnd(0, joint);
    return {getOffset(*before, joint, normal), getOffset(*before, pnt, normal)};
  }
};

// A line and an arc give a parabola, since distance to the line plus distance to the centre stays
// constant. For arcs about (-1,0) and (2,0) through Y the radii are √2 and √5: turning the same
// way they fix the difference of the distances, a hyperbola, and turning opposite ways their sum
// 3.65, an ellipse. Equal radii and equal turning leave the straight bisector.
TEST(MiterTest, ConicsAreEquallyFarFromBothCurves) {
  // The conics reach a sixth further than asked, to 2/3 and -7/6. VERTEX marks an end whose offset
  // isn't compared.
  constexpr double IN = INNER + 1.0 / 6, OUT = -(OUTER + 1.0 / 6), VERTEX = 0;
  CurvePtr const line = makeLine({-5, 0, 0}, O), lineBack = makeLine(O, {-5, 0, 0});
  CurvePtr const arcToY = share(makeArc({-1, 0, 0}, Y, Z, /*endsThere=*/true));
  struct {
    Joint joint;
    double ends[2];
  } const cases[] = {
      {{"line, arc", line, share(makeArc({2, 1, 0}, O, Z)), -Z}, {OUT, IN}},
      {{"normal turned", line, share(makeArc({2, 1, 0}, O, Z)), Z}, {IN, OUT}},
      {{"clockwise arc", line, share(makeArc({2, 1, 0}, O, -Z)), Z}, {VERTEX, IN}},
      {{"centre behind the joint", line, share(makeArc({-1, 1, 0}, O, Z)), Z}, {IN, OUT}},
      {{"arc, line", share(makeArc({2, 1, 0}, O, -Z, /*endsThere=*/true)), lineBack, Z}, {OUT, IN}},
      {{"hyperbola", arcToY, share(makeArc({2, 0, 0}, Y, Z)), Z}, {VERTEX, OUT}},
      {{"hyperbola on the other side", share(makeArc({-1, 0, 0}, -Y, Z, true)), share(makeArc({2, 0, 0}, -Y, Z)), Z},
       {VERTEX, OUT}},
      {{"ellipse", arcToY, share(makeArc({2, 0, 0}, Y, -Z)), -Z}, {VERTEX, IN}},
      {{"joint nearer to the second centre", share(makeArc({-2, 0, 0}, Y, Z, true)), share(makeArc(X, Y, -Z)), Z},
       {VERTEX, IN}},
      {{"bisector", arcToY, share(makeArc(X, Y, Z)), Z}, {VERTEX, -OUTER}},
  };
  for (auto const& [joint, ends] : cases) {
    SCOPED_TRACE(joint.name);
    Owner<GCurve> miter;
    bool accurate = false;
    double param = 0, pathParams[2];
    ASSERT_EQ(joint.makeMiter(&miter, &accurate, &param, pathParams), ERR_SUCCESS);
    EXPECT_TRUE(accurate);
    auto const found = joint.expectMiter(*miter, param, 1e-9);
    for (int i = 0; i < 2; ++i)
      if (ends[i] != VERTEX) EXPECT_NEAR(found[i], ends[i], 1e-9) << i;

    // The unmoved mitre has to be tested first, because move changes it in place. A shift of about
    // 0.002 must be enough to make it invalid.
    for (bool const isMoved : {false, true}) {
      bool valid = isMoved;
      if (isMoved) EXPECT_EQ(miter->move(XYZ(1e-3, 2e-3, 0)), ERR_SUCCESS);
      EXPECT_EQ(validateMiterCurve(joint.before.get(), joint.after.get(), miter.get(), &valid), ERR_SUCCESS);
      EXPECT_EQ(valid, !isMoved);
    }
  }
}

// Ellipses don't count as arcs, not even round ones.
CurvePtr makeRoundEllipse() {
  // At parameter PI the ellipse is at (2,0,0) - 2X, the origin, where the line before it ends.
  double const range[2] = {PI, PI + 1};
  return share(GEllipse(XYZ(2, 0, 0), 2, 2, X, Y, range));
}

TEST(MiterTest, SplinesServeAnyOtherCurves) {
  CurvePtr const line = makeLine({-3, 4, 0}, O), round = makeRoundEllipse();
  for (XYZ const& normal : {Z, -Z}) {
    Joint const joint = {"", line, round, normal};
    Owner<GCurve> miter;
    bool accurate = false;
    double param = 0, pathParams[2];
    ASSERT_EQ(joint.makeMiter(&miter, &accurate, &param, pathParams), ERR_SUCCESS);
    EXPECT_TRUE(accurate);
    auto const ends = joint.expectMiter(*miter, param, 1e-4);
    EXPECT_NEAR(ends[0], -OUTER, 1e-6);
    EXPECT_NEAR(ends[1], INNER, 1e-6);
    // The outer side needs both curves beyond their ends.
    EXPECT_GT(pathParams[0], line->getEndParam(1) + 0.1);
    EXPECT_LT(pathParams[1], round->getEndParam(0) - 0.1);
  }

  // The offset passes the centre of the ellipse.
  Owner<GCurve> miter;
  // The offset 2.1 exceeds the radius 2. The tolerance and the outputs after the curve are
  // optional and left out here.
  EXPECT_EQ(getMiterCurve(line.get(), round.get(), 2.1, 2.1, Z, nullptr, false, &miter, nullptr, nullptr, nullptr,
                          nullptr, nullptr),
            ERR_SINGULAR);
  EXPECT_FALSE(miter);
}

TEST(MiterTest, StraightOnesHalveTheCorner) {
  CurvePtr const line = makeLine({-5, 0, 0}, O);
  // An arc about this centre leaves the origin 0.01 radians, or 0.57 degrees, off the x axis.
  XYZ const nearlyAcross(std::sin(0.01), std::cos(0.01), 0);
  struct {
    Joint joint;
    bool accurate, isFallback;
  } const cases[] = {
      {{"two lines", line, makeLine(O, Y), Z}, true, false},
      {{"start of the path", nullptr, line, Z}, true, false},
      {{"end of the path", line, nullptr, Z}, true, false},
      {{"tangent arc", line, share(makeArc(Y, O, Z)), Z}, true, false},
      {{"arc at half a degree", line, share(makeArc(nearlyAcross, O, Z)), Z}, false, false},
      {{"helix", line, share(*GCylindricalHelix::create(-X, X, Z, 1, 1, 0, 1)), Z}, false, false},
      {{"arc a little askew", line, share(makeArc({2, 1, 0}, O, {1e-7, -2e-7, 1})), Z}, false, true},
      {{"ellipse, normal too long", line, makeRoundEllipse(), 2 * Z}, false, true},
  };
  for (auto const& [joint, isAccurate, isFallback] : cases) {
    SCOPED_TRACE(joint.name);
    DbgReportCapture const reports;
    Owner<GCurve> miter;
    bool accurate = !isAccurate;
    double param = 1, pathParams[2];
    ASSERT_EQ(joint.makeMiter(&miter, &accurate, &param, pathParams), ERR_SUCCESS);
    EXPECT_EQ(accurate, isAccurate);
    // The count is compared with a bool, so a fallback must be reported exactly once and otherwise
    // not at all.
    EXPECT_EQ(reports.count("Failed to construct a nonlinear miter curve"), isFallback);
    EXPECT_EQ(pathParams[0], joint.before ? joint.before->getEndParam(1) : 0);
    EXPECT_EQ(pathParams[1], joint.after ? joint.after->getEndParam(0) : 0);

    // The tangent of a missing curve stays zero and drops out of the sum below, which leaves the
    // mitre square to the one curve there is.
    XYZ pnt, dir, tangents[2], corner;
    miter->evaluate(false, param, pnt, nullptr, nullptr, dir);
    if (joint.before) joint.before->evaluate(true, 1, corner, nullptr, nullptr, tangents[0]);
    if (joint.after) joint.after->evaluate(true, 0, corner, nullptr, nullptr, tangents[1]);
    EXPECT_LT(vecDist(pnt, corner), 1e-9);
    // A mitre that halves the corner is perpendicular to the sum of the tangents: for X and then Y
    // the sum is (1,1,0) and the mitre runs along (1,-1,0).
    EXPECT_NEAR(vecDot(dir, tangents[0] + tangents[1]), 0, 1e-4);
    EXPECT_EQ(miter->curveType(), GCT_LINE);
  }
}

TEST(MiterTest, SurfaceOfLineAndArc) {
  CurvePtr const line = makeLine({-5, 0, 0}, O), arc = share(makeArc({2, 1, 0}, O, Z));
  Owner<Surface> miter;
  bool accurate = false;
  ASSERT_EQ(getMiterSurface(line.get(), arc.get(), &miter, /*planeOnly=*/false, 0.5, 1, -Z, /*halfHeight=*/1, nullptr,
                            &accurate, nullptr, nullptr),
            ERR_SUCCESS);
  EXPECT_TRUE(accurate);
  Envelope envelope;
  ASSERT_EQ(miter->getEnvelope(&envelope), ERR_SUCCESS);
  UV const low = envelope[0], size = UV(envelope[1]) - low;
  Outline box;
  for (int i = 0; i <= 10; ++i)
    for (int j = 0; j <= 2; ++j) {
      XYZ pnt, normal;
      miter->evaluate(low + UV(size.u * i / 10, size.v * j / 2), pnt, nullptr, nullptr, normal);
      // At the joint the distance to the centre (2,1) is √5 and y is 0, so the sum must be √5 all
      // over the surface.
      EXPECT_NEAR(std::hypot(pnt.x - 2, pnt.y - 1) + pnt.y, std::sqrt(5), 1e-9);
      EXPECT_GT(normal.x, 0);
      box.addPoint(pnt);
    }
  // x is left out of the comparison. The y limits are the conic's ends, -(1/2 + 1/6) and 1 + 1/6,
  // and z covers the half height either way.
  EXPECT_LT(vecDist(XYZ(0, box.m_min[1], box.m_min[2]), XYZ(0, -2.0 / 3, -1)), 1e-9);
  EXPECT_LT(vecDist(XYZ(0, box.m_max[1], box.m_max[2]), XYZ(0, 7.0 / 6, 1)), 1e-9);
}

TEST(MiterTest, SurfacesFindTheNormalOfThePath) {
  // No normal is passed in this test, so it has to come from the two lines. unbound is a line
  // without ends.
  GLine const before(-X, O), after(O, Y), unbound;
  struct {
    char const* message;
    GCurve const *before, *after;
    bool planeOnly;
    double radius1, halfHeight;
    Err err;
  } const cases[] = {
      {"", &before, &after, false, 1, 1, ERR_SUCCESS},
      {"", &before, &after, true, 2, 1, ERR_SUCCESS},
      {"Different offset radii", &before, &after, false, 2, 1, ERR_BAD_ARGUMENTS},
      {"are needed", nullptr, &after, false, 1, 1, ERR_BAD_ARGUMENTS},
      {"Invalid radius input", &before, &after, false, 1, 0, ERR_BAD_ARGUMENTS},
      {"Invalid input", &before, &unbound, false, 1, 1, ERR_BAD_ARGUMENTS},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.message);
    DbgReportCapture const reports;
    Owner<Surface> miter;
    ASSERT_EQ(getMiterSurface(c.before, c.after, &miter, c.planeOnly, c.radius1, 1, nullptr, c.halfHeight, nullptr,
                              nullptr, nullptr, nullptr),
              c.err);
    // Success is zero. A refusal must be reported once and must leave the surface unset.
    if (c.err) {
      EXPECT_EQ(reports.count(c.message), 1);
      EXPECT_FALSE(miter);
      continue;
    }
    XYZ pnt, normal;
    // On a plane any parameters will do. Its normal halves the directions X and Y, and it passes
    // through the joint at the origin.
    miter->evaluate(UV(0.3, 0.2), pnt, nullptr, nullptr, normal);
    EXPECT_LT(vecDist(normal, (X + Y) * std::sqrt(0.5)), 1e-9);
    EXPECT_NEAR(vecDot(normal, pnt), 0, 1e-9);
  }
}

}
