/*
 * Checks evaluation, projection, derivative bounds, the search for breaks and the archive round
 * trip of imported NURBS surfaces. The surfaces are mostly profiles extruded along y, so that
 * points, slopes and normals can be worked out by hand. Several tests share one profile with a
 * crease at u = 0.5, where the answers depend on the side or the usual iteration fails. The last
 * test stores such a surface and expects the object read back to refuse its work.
 */
#include "surfaces/nurbs/TempImportNurbsSurf.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Exceptions.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/nurbs/NurbsSamples.h"
#include "surfaces/nurbs/NurbsSurfControlCurveDataAccessor.h"
#include "surfaces/parameters/SurfParamTrf.h"

namespace {

// The profile in u, moved by 2 along y in v.
Owner<TempImportNurbsSurf> extrude(NurbsProfile const& profile) {
  // Each profile point gives two neighbours in the net, at y = 0 and y = 2, so v is fastest and y
  // = 2v. The weights of the profile are not passed on.
  std::vector<XYZ> pnts;
  for (XYZ const& pnt : profile.pnts)
    for (double const y : {0, 2}) pnts.push_back(pnt + XYZ(0, y, 0));
  return makeNurbsSurf(profile.degree, 1, profile.knots, {0, 0, 1, 1}, pnts);
}

// Straight up to a ridge and straight down after it.
NurbsProfile const ridge = {
    3,
    {0, 0, 0, 0, 0.5, 0.5, 0.5, 1, 1, 1, 1},
    {XYZ(0, 0, 0), XYZ(1, 0, 1), XYZ(2, 0, 2), XYZ(3, 0, 3), XYZ(4, 0, 2), XYZ(5, 0, 1), XYZ(6, 0, 0)}};

TEST(TempImportNurbsSurfTest, KnotsHaveTwoSides) {
  Owner<TempImportNurbsSurf> const surface = extrude(ridge);
  UV const top(0.5, 0.25);
  for (bool const fromLeft : {true, false}) {
    // Only the side in u matters, as v = 0.25 is no knot.
    bool const sides[2] = {fromLeft, false};
    double P[3], D1[2][3], N[3];
    surface->eval(top, sides, P, D1, nullptr, N);
    EXPECT_LT(vecDist(P, XYZ(3, 0.5, 3)), 1e-12);
    // Three times the step (1, 0, 1) over a span of 0.5 gives (6, 0, 6) before the ridge; after it
    // z falls at the same rate.
    EXPECT_LT(vecDist(D1[0], XYZ(6, 0, fromLeft ? 6 : -6)), 1e-12);
    EXPECT_LT(vecDist(N, XYZ(fromLeft ? -1 : 1, 0, 1) * std::sqrt(0.5)), 1e-12);
  }
  // The end spans go on, also where end knots are repeated too seldom to reach the last control point.
  double P[3];
  // One unit past the ridge along its second half: x = 3 + 6 and z = 3 - 6, while v = -1 gives y =
  // -2.
  surface->evaluate(UV(1.5, -1), P);
  EXPECT_LT(vecDist(P, XYZ(9, -2, -3)), 1e-12);
  double D1[2][3];
  // The domain is 1 to 2, and at its end the curve is at the third control point. The span before
  // it has the slope 2 * (2 - 1) = 2; the knots beyond would give 2 * (5 - 2) = 6.
  extrude({2, {0, 1, 1, 2, 2, 3, 4}, {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(2, 0, 0), XYZ(5, 0, 0)}})
      ->evaluate(UV(2, 0), P, D1);
  EXPECT_LT(vecDist(D1[0], XYZ(2, 0, 0)), 1e-12);
}

TEST(TempImportNurbsSurfTest, SingularPointsHaveTheNormalsAroundThem) {
  // A sphere has poles, the last has its final control points in one place.
  Owner<TempImportNurbsSurf> const surfaces[] = {
      makeRevolvedNurbsSurf(getNurbsHalfCircle(0), 1), makeRevolvedNurbsSurf(getNurbsHalfCircle(0), 1, true),
      extrude({2, {0, 0, 0, 1, 1, 1}, {XYZ(0, 0, 0), XYZ(1, 0, 1), XYZ(1, 0, 1)}})};
  for (auto const& surface : surfaces) {
    double domain[2][2];
    ASSERT_EQ(surface->getKnotDomain(domain), ERR_SUCCESS);
    for (int const i : {0, 1})
      for (int const j : {0, 1}) {
        // Half of the upper end is the middle only because these domains begin at 0.
        UV const corner(domain[i][0], domain[j][1]), middle(domain[1][0] / 2, domain[1][1] / 2);
        XYZ atCorner, inside;
        surface->evaluate(corner, nullptr, nullptr, nullptr, atCorner);
        // A millionth of the way inwards both derivatives are nonzero again, so the normal there
        // serves as the reference for the corner.
        surface->evaluate(corner + (middle - corner) * 1e-6, nullptr, nullptr, nullptr, inside);
        EXPECT_LT((atCorner - inside).length(), 1e-5) << corner.u << ' ' << corner.v;
      }
  }
}

// Fixing index 1 leaves the derivative in u, of length sqrt(36 + 36) on both halves; fixing index
// 0 leaves the one in v, of length 2.
TEST(TempImportNurbsSurfTest, BoundsHoldForIsolineDerivatives) {
  Owner<TempImportNurbsSurf> const surface = extrude(ridge);
  struct {
    int fixedIndex, order;
    Err err;
    double bound;
  } const cases[] = {{1, 1, ERR_SUCCESS, std::sqrt(72)},
                     {1, 2, ERR_SUCCESS, 0},
                     {0, 1, ERR_SUCCESS, 2},
                     {0, 2, ERR_SUCCESS, 0},
                     {0, -1, ERR_BAD_ARGUMENTS, 0}};
  for (auto const& c : cases) {
    // Starts at -1, so the refused order must also set the bound to 0.
    double bound = -1;
    EXPECT_EQ(surface->getIsoLineDerivBound(c.fixedIndex, 0.3, c.order, &bound), c.err);
    if (c.order == 2 && c.fixedIndex == 1)
      EXPECT_GT(bound, 0);  // the derivative turns over at the ridge
    else
      EXPECT_NEAR(bound, c.bound, 1e-12);
  }
}

// Newton's method has nowhere to go from there.
TEST(TempImportNurbsSurfTest, PointsAboveARidgeProjectOntoIt) {
  // The foot of the point on the line of the first half would be at x = 3.5, past the ridge. The
  // distance therefore still falls on reaching the ridge from either side, and no derivative
  // vanishes there.
  Owner<TempImportNurbsSurf> const surface = extrude(ridge);
  UV uv;
  double dist = 0;
  ASSERT_EQ(surface->projectPntToSurf(XYZ(3, 0.5, 4), uv, &dist), ERR_SUCCESS);
  EXPECT_NEAR(dist, 1, 1e-9);
  EXPECT_NEAR(uv.u, 0.5, 1e-9);
  EXPECT_NEAR(uv.v, 0.25, 1e-5);
}

TEST(TempImportNurbsSurfTest, PointsOnTheSurfaceProjectOntoThemselves) {
  // Compares parameters and not just places, so landing on another part of the surface fails.
  auto const check = [](TempImportNurbsSurf const& surface, UV const& uv) {
    UV found;
    XYZ P;
    surface.evaluate(uv, P);
    ASSERT_EQ(surface.projectPntToSurf(P, found), ERR_SUCCESS);
    EXPECT_LT(vecDist2d(found, uv), 1e-9) << uv.u;
  };
  // With such weights Newton's method runs far out beyond the knots.
  Owner<TempImportNurbsSurf> const uneven = makeNurbsSurf(
      2, 1, {0, 0, 0, 1, 1, 1}, {0, 0, 1, 1},
      {XYZ(0, 0, 0), XYZ(0, 6, 0), XYZ(3, 0, 1), XYZ(3, 6, 1), XYZ(6, 0, 0), XYZ(6, 6, 0)}, {1, 1, 1, 1, 4, 4});
  // The weights of 4 at the far end crowd the points towards it, so the whole range of u is tried.
  for (int i = 0; i <= 20; ++i) check(*uneven, UV(0.05 * i, 0.5));
  // On a slender cone it ends at the far side.
  check(*makeRevolvedNurbsSurf(getNurbsLine(XYZ(0.5, 0, 0), XYZ(3, 0, 10)), 4), UV(3.7, 0.5));
  // The tip of a cone is the nearest sample, but no place to begin.
  check(*makeRevolvedNurbsSurf(getNurbsLine(XYZ(0, 0, 0), XYZ(3, 0, 3)), 4), UV(1.3, 0.1));
  // The nearest sample lies on the edge of a sharp fold.
  Owner<TempImportNurbsSurf> const fold = extrude({1, {0, 0, 1, 2, 2}, {XYZ(0, 0, 0), XYZ(4, 0, 1), XYZ(0, 0, 2)}});
  // Both points have x = 2.8, but z = 0.7 and z = 1.3, one on each side of the fold.
  for (double const u : {0.7, 1.3}) check(*fold, UV(u, 0.5));
  // So close to each other the knots count as one.
  check(*makeNurbsSurf(1, 1, {0, 0, 1e-10, 1e-10}, {0, 0, 1, 1},
                       {XYZ(0, 0, 0), XYZ(0, 2, 0), XYZ(1, 0, 0), XYZ(1, 2, 0)}),
        UV(0, 0.25));
}

// The expected number is the highest order that still agrees at the break, and 2 stands for no
// break found. A quadratic with a single inner knot counts as unbroken.
TEST(TempImportNurbsSurfTest, BreaksAreFoundAtKnots) {
  NurbsProfile const folded = {1, {0, 0, 0.5, 1, 1}, {XYZ(0, 0, 0), XYZ(1, 0, 1), XYZ(2, 0, 0)}};
  NurbsProfile const quadratic = {2, {0, 0, 0, 0.5, 1, 1, 1}, {XYZ(0, 0, 0), XYZ(1, 0, 1), XYZ(2, 0, 0), XYZ(3, 0, 0)}};
  NurbsProfile smooth = ridge, bent = ridge, torn = ridge;
  smooth.knots = {0, 0, 0, 0, 0.2, 0.4, 0.7, 1, 1, 1, 1};
  bent.pnts = {XYZ(0, 0, 3), XYZ(1, 0, 3), XYZ(2, 0, 3), XYZ(3, 0, 3), XYZ(4, 0, 3), XYZ(5, 0, 2), XYZ(6, 0, 0)};
  // The same curve, but the second half is passed at another speed.
  NurbsProfile fast = {3, ridge.knots, {}};
  // Steps of 1 before the knot and 2 after it double the speed on a straight line. That is a break
  // for the parameters but none for the shape, so the result depends on checkG2.
  for (double const x : {0, 1, 2, 3, 5, 7, 9}) fast.pnts.push_back(XYZ(x, 0, 0));
  struct {
    char const* name;
    // A reference, so the profiles have to outlive the cases.
    NurbsProfile const& profile;
    bool checkG2;
    int expected;
  } const cases[] = {{"ridge", ridge, false, 0},   {"ridge", ridge, true, 0},         {"folded", folded, false, 0},
                     {"smooth", smooth, false, 2}, {"bent", bent, true, 1},           {"fast", fast, false, 0},
                     {"fast", fast, true, 2},      {"quadratic", quadratic, false, 2}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<TempImportNurbsSurf> const surface = extrude(c.profile);
    Arr<ContinuityInfo> infos[2];
    // No valid order, so a value that was never written shows.
    int lowest = -9;
    EXPECT_EQ(surface->findC2Discontinuities(infos, &lowest, c.checkG2),
              c.expected == 2 ? ERR_NONE_FOUND : ERR_SUCCESS);
    EXPECT_EQ(lowest, c.expected);
    EXPECT_TRUE(infos[1].empty());
    ASSERT_EQ(infos[0].size(), c.expected == 2 ? 0 : 1);
    for (ContinuityInfo const& info : infos[0]) EXPECT_EQ(info.param, 0.5);

    // The break now lies on the border of the envelope, where it no longer counts.
    surface->setEnvelope(Envelope(UV(0, 0), UV(0.5, 1)));
    EXPECT_EQ(surface->findC2Discontinuities(infos), ERR_NONE_FOUND);
  }
}

TEST(TempImportNurbsSurfTest, StoredSurfacesComeBackEmptyAndSayNo) {
  ARuntimeClass const* const cls = TempImportNurbsSurf::s_GetARunTimeClass();
  std::vector<uint8_t> bytes;
  void* read = nullptr;
  ASSERT_EQ(storeObject(extrude(ridge).get(), cls, &bytes), ERR_SUCCESS);
  ASSERT_EQ(loadObject(bytes, cls, &read), ERR_SUCCESS);
  // Takes over the object that loading created.
  Owner<TempImportNurbsSurf> const surface(static_cast<TempImportNurbsSurf*>(read));

  DbgReportCapture const reports;
  // Nonzero at the start, so the zeros below prove that evaluate wrote them.
  XYZ P(1, 1, 1), N(1, 1, 1);
  surface->evaluate(UV(0.5, 0.5), P, nullptr, nullptr, N);
  EXPECT_EQ(P, XYZ());
  EXPECT_EQ(N, XYZ());
  double uv[2], corners[2][2], bound;
  Arr<ContinuityInfo> infos[2];
  Envelope env;
  bool usedEnvelope;
  EXPECT_NE(surface->projectPntToSurf(XYZ(), uv), ERR_SUCCESS);
  EXPECT_NE(surface->projectPntToSurfwGuess(XYZ(), uv, nullptr, UV()), ERR_SUCCESS);
  EXPECT_NE(surface->getIsoLineDerivBound(0, 0.5, 1, &bound), ERR_SUCCESS);
  EXPECT_NE(surface->getWorkingCorners(corners), ERR_SUCCESS);
  EXPECT_NE(surface->getEnvelopeOrKnotDomain(&env, &usedEnvelope), ERR_SUCCESS);
  // Must differ from ERR_NONE_FOUND, which would pass the empty surface off as a smooth one.
  EXPECT_EQ(surface->findC2Discontinuities(infos), ERR_FAILURE);
  EXPECT_FALSE(surface->createControlCurveAccessor(0, 0));
  EXPECT_FALSE(surface->getSimplifiedSurface(true));
  EXPECT_FALSE(surface->convertToHermiteSurf(nullptr, true));
  EXPECT_THROW(surface->obtainNurbsSurfaceData(), ArgumentException);
}

}
