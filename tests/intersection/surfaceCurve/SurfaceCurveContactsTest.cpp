// Every kind of surface with every kind of curve.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSamples.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "surfaces/SurfaceKinds.h"

namespace {

double const TOL = TessDefaults::VertexEps;

// Runs one query on construction and keeps everything it returns. The result must stay the last
// member: its initialiser hands out pointers to the others, which have to be constructed by then.
// The error starts as ERR_CANCELLED, so a query that never writes it cannot pass for a success.
struct Hits {
  Err err = ERR_CANCELLED;
  Arr<double[2]> uvs;
  Arr<double> params;
  Arr<double[3]> pnts;
  CompareSetResult result;

  Hits(Surface const& surface, GCurve const& curve, bool bounded, bool normalized = false)
      : result(intersectSurfWithCurve(&surface, &curve, bounded, normalized, &uvs, &params, &pnts, &err)) {}
};

// Extends the shared list of surfaces with revolved ones whose profiles are awkward in some way:
// flat, parallel to the axis, unevenly parametrised, or arcs centred close to the axis.
std::vector<SurfaceKind> getKinds() {
  std::vector<SurfaceKind> kinds = getSurfaceKinds();
  auto const add = [&kinds](char const* name, auto const& profile) {
    // The profile is captured by value because make runs long after the temporary passed to add
    // has gone. The two pairs are the corners lo and hi, between which the tests pick their
    // parameters.
    kinds.push_back({name, [profile] { return revolve(getObliqueFrame(false), profile); }, {0, 0}, {1, 1}, true, true});
  };
  double const range[2] = {-1, 1.2};
  add("Disc", GLine(XYZ(1, 0, 1), XYZ(3, 0, 1)));
  add("Tube", GLine(XYZ(2, 0, -1), XYZ(2, 0, 3)));
  // Both tangents point along (1, 0, 1), as does the step from (1, 0, -1) to (3, 0, 1). The
  // profile is therefore straight, but its parameter does not advance evenly along it.
  add("UnevenCone", GHermiteSpline(makeArr<XYZ>({{1, 0, -1}, {3, 0, 1}}), makeArr<XYZ>({{1, 0, 1}, {4, 0, 4}}),
                                   makeArr<double>({0, 1}), /*periodic=*/false));
  add("SpindleTorus", getProfileArc(1, -1, 1));
  add("Lemon", getProfileArc(-1, -1, 1));
  add("RevolvedEllipse", GEllipse(XYZ(1, 0, 1), 2, 3, XYZ(1, 0, 0), XYZ(0, 0, 1), range));
  return kinds;
}

class SurfaceCurveContactsTest : public testing::TestWithParam<SurfaceKind> {
 protected:
  void SetUp() override { m_surface = GetParam().make(); }

  // From a grid of nodes.
  bool isSearchedNumerically() const {
    return m_surface->surfaceType() == SURF_TYPE_OFFSETSURF || m_surface->surfaceType() == SURF_TYPE_HERMITESURF;
  }
  // How far is open.
  bool goesOnBeyondDomain() const { return m_surface->surfaceType() == SURF_TYPE_RULEDSURF || isSearchedNumerically(); }

  // Where the surface counts: on one side of its axis, and a free profile between its ends.
  bool isOnSurface(double const* uv) const {
    // Negative v lies behind the apex. The tolerance keeps the apex itself, at v = 0, from being
    // lost to rounding.
    if (m_surface->surfaceType() == SURF_TYPE_CONESURF) return uv[1] > -TOL;
    if (goesOnBeyondDomain()) {
      double domain[2][2];
      EXPECT_EQ(m_surface->getWorkingCorners(domain), ERR_SUCCESS);
      return Envelope(domain).pntInside(uv, TOL);
    }
    if (m_surface->surfaceType() != SURF_TYPE_SURFREV) return true;
    GCurve const& profile = *static_cast<SurfRev const&>(*m_surface).getProfile();
    XYZ pnt;
    // v is the profile's own parameter and x its distance from the axis, so a negative x means the
    // point has crossed to the other side.
    profile.evaluate(false, uv[1], pnt);
    return pnt.x > -TOL && (profile.curveType() <= 2 || profile.isParamWithin(uv[1]));
  }

  // The points of a bounded curve where its distance from the surface falls to nothing, found by brute force.
  Arr<XYZ> findContacts(GCurve const& curve) const {
    int const numSteps = m_surface->surfaceType() == SURF_TYPE_HERMITESURF ? 400 : 2000;  // a slow projection
    DbgReportCapture const behindApex;  // projections onto a cone complain there
    double range[2], uv[2];
    curve.getEndParams(range);
    // Leaves the projected parameters in uv as a side effect. Whoever reads uv afterwards gets
    // those of the latest call, so the order of calls matters.
    auto const distAt = [&](double t) {
      double pnt[3], dist;
      curve.evaluate(false, t, pnt);
      (void)m_surface->projectPntToSurf(pnt, uv, &dist);
      return dist;
    };
    Arr<double> dists;
    for (int i = 0; i <= numSteps; ++i) dists.append(distAt(std::lerp(range[0], range[1], double(i) / numSteps)));
    Arr<XYZ> contacts;
    for (int i = 0; i <= numSteps; ++i) {
      int const before = std::max(i - 1, 0), after = std::min(i + 1, numSteps);
      // Keeps samples no higher than their neighbours. At either end the clamped index compares
      // the sample with itself, so a contact at the curve's end is kept too. The 0.1 only discards
      // hopeless minima before the costly refinement.
      if (dists[before] < dists[i] || dists[after] < dists[i] || dists[i] > 0.1) continue;
      double a = std::lerp(range[0], range[1], double(before) / numSteps);
      double b = std::lerp(range[0], range[1], double(after) / numSteps);
      // A ternary search: each round drops the outer third on the side with the larger distance.
      // After 50 rounds the bracket has shrunk by (2/3)^50, to about 1.6e-9 of its width.
      for (int k = 0; k < 50; ++k) {
        double const third = (b - a) / 3;
        (distAt(a + third) < distAt(b - third) ? b : a) += distAt(a + third) < distAt(b - third) ? -third : third;
      }
      // The distance has to be taken first, as it fills uv for isOnSurface with the parameters at
      // the final point.
      if (distAt((a + b) / 2) <= TOL && isOnSurface(uv)) curve.evaluate(false, (a + b) / 2, contacts.extend());
    }
    return contacts;
  }

  Owner<Surface> m_surface;
};

TEST_P(SurfaceCurveContactsTest, FindsWhatDenseSamplingFinds) {
  if (goesOnBeyondDomain() && !m_surface->getOrientFlag()) return;  // slow, the same points
  for (CurveSample const& sample : CURVE_SAMPLES)
    for (XYZ const& move : {XYZ(0, 0, 0), XYZ(-3, 1, 0.5), XYZ(-1, 3, -2)}) {
      // The y of the three moves is 0, 1 and 3, enough to tell them apart in a failure message.
      SCOPED_TRACE(std::string(sample.name) + " by " + std::to_string(move.y));
      Owner<GCurve> const curve = sample.make();
      EXPECT_EQ(curve->move(move), ERR_SUCCESS);
      Arr<XYZ> const expected = findContacts(*curve);
      DbgReportCapture const reports;
      // Parameters come back normalised, which is why the curve is evaluated with true below.
      Hits const hits(*m_surface, *curve, /*bounded=*/true, /*normalized=*/true);
      // Chords of the curve that miss a grid of nodes say so.
      bool const mayComplain = isSearchedNumerically();
      EXPECT_TRUE(reports.get().empty() || mayComplain);
      EXPECT_EQ(hits.err, ERR_SUCCESS);
      EXPECT_EQ(hits.result, hits.pnts.empty() ? CSR_DISJOINT : CSR_POINTS);
      int count = 0;
      for (int i = 0; i < hits.pnts.size(); ++i) {
        // These surfaces may be hit on their continuation past the domain. The sampled contacts
        // leave such points out, so they must not be counted here either.
        if (goesOnBeyondDomain() && !isOnSurface(hits.uvs[i])) continue;
        ++count;
        XYZ onSurface, onCurve;
        m_surface->evaluate(hits.uvs[i], onSurface);
        curve->evaluate(true, hits.params[i], onCurve);
        EXPECT_LT(vecDist(onSurface, hits.pnts[i]), 1e-8);
        EXPECT_LT(vecDist(onCurve, hits.pnts[i]), 1e-8);
        // Looser than the checks above: where a curve merely touches, its distance grows with the
        // square of the step, so sampling finds the place less sharply.
        EXPECT_TRUE(std::any_of(expected.begin(), expected.end(),
                                [&](XYZ const& pnt) { return vecDist(pnt, hits.pnts[i]) < 1e-5; }));
      }
      // The loop shows that each counted hit is genuine; the count catches contacts that the query
      // missed.
      EXPECT_EQ(count, expected.size());
    }
}

// Circles that touch the surface from either side, and some that miss it or dip into it.
TEST_P(SurfaceCurveContactsTest, TouchesOnce) {
  // The gap is measured from the surface to the nearest point of the circle. None gives one
  // contact, a positive gap a miss, and a negative one a dip that goes in and comes out again, so
  // two.
  struct {
    double gap;
    int count;
  } const cases[] = {{0, 1}, {4 * TOL, 0}, {-4 * TOL, 2}};
  UV const uv(std::lerp(GetParam().lo[0], GetParam().hi[0], 0.4), std::lerp(GetParam().lo[1], GetParam().hi[1], 0.6));
  XYZ pnt, normal, along[2];
  // The cast treats two XYZ as a double[2][3], so XYZ must consist of exactly three doubles in a
  // row.
  m_surface->evaluate(uv, pnt, reinterpret_cast<double(*)[3]>(along), nullptr, normal);
  for (XYZ& dir : along) EXPECT_EQ(dir.unit(), ERR_SUCCESS);
  // A circle may meet the same surface again elsewhere. Only hits within REACH of the chosen point
  // are counted; both points of a dip lie about √(2.4 TOL) from it on a flat surface, which has to
  // stay below REACH.
  constexpr double RADIUS = 0.3, REACH = 0.1;
  for (XYZ const& dir : {along[0], along[1], along[0] * 0.6 + along[1] * 0.8})
    for (double const side : {-1, 1})
      for (auto const& c : cases) {
        double const range[2] = {0, TWO_PI};  // the contact is at the seam
        // The first axis points from the centre back to the surface, so angle 0 falls on pnt +
        // normal * (side * gap), which is pnt itself when the gap is 0.
        GArc const circle(pnt + normal * (side * (RADIUS + c.gap)), RADIUS, normal * -side, dir, range);
        Hits const hits(*m_surface, circle, true);
        int count = 0;
        for (auto const& hit : hits.pnts) count += vecDist(hit, pnt) < REACH;
        EXPECT_EQ(count, c.count) << side << " " << c.gap;
      }
}

TEST_P(SurfaceCurveContactsTest, IsolinesLieOnTheSurface) {
  double const *lo = GetParam().lo, *hi = GetParam().hi;
  for (int const varying : {0, 1}) {
    // The index 1 - varying picks the other parameter, held at 30 % of its range.
    double const fixed = std::lerp(lo[1 - varying], hi[1 - varying], 0.3);
    Owner<GCurve> isoline;
    ASSERT_EQ(m_surface->createIsoparametricCurve(varying, lo[varying], hi[varying], fixed, &isoline), ERR_SUCCESS);
    for (bool const bounded : {true, false}) {
      Hits const hits(*m_surface, *isoline, bounded);
      // A curve lying on the surface has no separate contacts, so the answer is the whole curve
      // with an empty point list, bounded or not.
      EXPECT_EQ(hits.result, CSR_WHOLE_A) << varying;
      EXPECT_EQ(hits.err, ERR_SUCCESS);
      EXPECT_TRUE(hits.pnts.empty());
    }
  }
}

// The kinds' names become test names, so they must be unique and hold only letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(All, SurfaceCurveContactsTest, testing::ValuesIn(getKinds()),
                         [](auto const& info) { return info.param.name; });

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Interpolates the points without given tangents or parameters, then bounds the curve to its full
// length, as bounded queries need.
GHermiteSpline makeSpline(std::initializer_list<XYZ> pnts) {
  Arr<XYZ> all;
  for (XYZ const& pnt : pnts) all.append(pnt);
  GHermiteSpline spline(all, nullptr, nullptr, /*periodic=*/false);
  spline.boundCurve(0, spline.getEndParam(1));
  return spline;
}

TEST(SurfaceCurveSearchTest, MeetsApexAndPole) {
  // A half circle joined to the origin makes half a cone whose apex is a collapsed edge of the
  // ruled surface.
  GArc const rim(Z * 2, 1, X, Y, UV(0, PI));
  RuledSurf const ruledCone(&rim, nullptr, nullptr, ORIGIN);
  ConeSurf const cone(X, Y, Z, ORIGIN, 0.5);
  Owner<SurfRev> const sphere = revolve(Frame(ORIGIN, X, Y, Z), getProfileArc(0, -HALF_PI, HALF_PI));
  Owner<SurfRev> const disc = revolve(Frame(ORIGIN, X, Y, Z), GLine(ORIGIN, XYZ(2, 0, 0)));
  Owner<SurfRev> const funnel = revolve(Frame(ORIGIN, X, Y, Z), GLine(ORIGIN, XYZ(2, 0, 1)));
  XYZ const pole(0, 0, 3);
  // At an apex or pole every u gives the same point, so a search could report it several times or
  // not at all. The curves arrive in different ways: the line through the cone's apex runs at
  // about 0.38 to the axis, inside the half angle of 0.5, while the line past it stays outside and
  // touches only the tip.
  struct {
    char const* name;
    Surface const& surface;
    Owner<GCurve> curve;
    XYZ pnt;
  } const cases[] = {
      {"line through the apex", cone, GLine(XYZ(0.3, 0.2, -0.9), XYZ(-0.6, -0.4, 1.8)).GCurve::copy(), ORIGIN},
      {"line through a disc's centre", *disc, GLine(XYZ(0.3, 0.2, -0.9), XYZ(-0.6, -0.4, 1.8)).GCurve::copy(), ORIGIN},
      {"line through a funnel's tip", *funnel, GLine(XYZ(0.1, 0, -0.9), XYZ(-0.2, 0, 1.8)).GCurve::copy(), ORIGIN},
      {"line past the apex", cone, GLine(XYZ(-1, 0.3, -0.1), XYZ(2, -0.6, 0.2)).GCurve::copy(), ORIGIN},
      {"from below into the cone", cone, makeSpline({XYZ(0, 0.1, -2), ORIGIN, XYZ(0, 0, 3)}).GCurve::copy(), ORIGIN},
      {"from below and back", cone, makeSpline({XYZ(-1, 0, -2), ORIGIN, XYZ(1, 0, -2)}).GCurve::copy(), ORIGIN},
      {"past the apex", cone, makeSpline({XYZ(-1, 0, 0), ORIGIN, XYZ(1, 0.1, 0)}).GCurve::copy(), ORIGIN},
      {"from the apex", cone, makeSpline({ORIGIN, XYZ(1, 0, 0.5), XYZ(2, 1, 0)}).GCurve::copy(), ORIGIN},
      {"arc to the apex", cone, GArc(X, 1, X, -Z, UV(0, PI)).GCurve::copy(), ORIGIN},
      {"from the apex of a ruled cone", ruledCone, makeSpline({ORIGIN, XYZ(1, 0, 0.5), XYZ(2, 1, 0)}).GCurve::copy(),
       ORIGIN},
      {"through the pole", *sphere, makeSpline({XYZ(0, 0, 5), pole, XYZ(0.5, 0, 2)}).GCurve::copy(), pole},
      {"along the pole", *sphere, makeSpline({XYZ(-1, 0, 3), pole, XYZ(1, 0, 3)}).GCurve::copy(), pole},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Hits const hits(c.surface, *c.curve, true);
    ASSERT_EQ(hits.pnts.size(), 1);
    EXPECT_LT(vecDist(hits.pnts[0], c.pnt), TOL);
  }
}

TEST(SurfaceCurveSearchTest, LinesTouchBallsAndRingsOnce) {
  // A centre of 0 makes a ball, 7 the outer half of a ring. Both bulge outwards everywhere, so a
  // tangent line meets them in just one point.
  for (double const centre : {0.0, 7.0}) {
    Owner<SurfRev> const surface = revolve(Frame(ORIGIN, X, Y, Z), getProfileArc(centre, -HALF_PI, HALF_PI));
    for (double const angle : {0.3, 1.1, 2.0, 4.7}) {
      XYZ pnt;
      double D1[2][3];
      surface->evaluate(UV(angle, 0.2 * angle), pnt, D1);
      // Any mix of the two derivatives lies in the tangent plane; the cosine varies the direction
      // from case to case. The line runs from -1 to 0.5 times this vector, which keeps the contact
      // away from its middle.
      XYZ const along = XYZ(D1[0]) * std::cos(angle) + XYZ(D1[1]);
      Hits const hits(*surface, GLine(pnt - along, pnt + along * 0.5), true);
      ASSERT_EQ(hits.pnts.size(), 1) << centre << ", " << angle;
      XYZ normal;
      surface->evaluate(hits.uvs[0], nullptr, nullptr, nullptr, normal);
      EXPECT_NEAR(vecDot(along, normal), 0, 1e-9);  // else the line would seem to pass through
    }
  }
}

// Where a line enters a wall at a flat angle, it may leave it again before the next sample of the wall's outline.
TEST(SurfaceCurveSearchTest, LinesThatEnterAWavyWallLeaveIt) {
  GHermiteSpline outline = makeSpline({XYZ(0, 0, 0), XYZ(3, 1, 0), XYZ(6, -1, 0), XYZ(9, 0.5, 0), XYZ(12, 0, 0)});
  Owner<Surface> const wall = createExtrudedRuledSurf(&outline, Z, 0, 3);
  double const end = outline.getEndParam(1);
  constexpr int NUM_SAMPLES = 4000;
  for (int i = 1; i < 60; ++i)
    for (double const angle : {-0.06, -0.03, 0.02, 0.05}) {
      XYZ pnt, tangent;
      outline.evaluate(true, (i + 0.3) / 60, pnt, nullptr, nullptr, tangent);
      // The outline's tangent turned by a small angle within the ground plane, so the line crosses
      // the wall at pnt almost along it.
      XYZ const dir = tangent * std::cos(angle) + XYZ(-tangent.y, tangent.x, 0) * std::sin(angle);
      int expected = 0;
      double last = 0;
      for (int k = 0; k < NUM_SAMPLES; ++k) {
        XYZ sample;
        outline.evaluate(false, end * (k + 0.5) / NUM_SAMPLES, sample);
        double const side = (sample.x - pnt.x) * dir.y - (sample.y - pnt.y) * dir.x;
        // The cross product above tells on which side of the line a sample lies, and each change
        // of sign is one crossing. The first product is 0 because last starts at 0, so it does not
        // count.
        expected += side * last < 0;
        last = side;
      }
      // Raised by Z to run at height 1, inside the wall's 0 to 3. The line is unbounded because
      // the samples above count crossings along its whole length.
      Hits const hits(*wall, GLine(false, pnt + Z, dir), /*bounded=*/false);
      EXPECT_EQ(hits.pnts.size(), expected) << i << " " << angle;
    }
}

// Rounding moves profiles out of their plane. A mast as slim as that is still no cylinder.
TEST(SurfaceCurveSearchTest, LinesCrossTubesWithAnAskewProfile) {
  // The first two profiles are the same slightly skewed line run in both directions, and must
  // still give both hits. The third gains only 0.0002 in radius over a height of 301 and is
  // expected to fail without points.
  struct {
    GLine profile;
    Err err;
  } const cases[] = {{GLine(XYZ(2, 3e-5, -1), XYZ(2, -3e-5, 3)), ERR_SUCCESS},
                     {GLine(XYZ(2, -3e-5, 3), XYZ(2, 3e-5, -1)), ERR_SUCCESS},
                     {GLine(XYZ(2, 0, -1), XYZ(2.0002, 0, 300)), ERR_FAILURE}};
  for (auto const& c : cases) {
    Owner<SurfRev> const tube = revolve(Frame(ORIGIN, X, Y, Z), c.profile);
    Hits const hits(*tube, GLine(XYZ(-5, 1, 1), XYZ(5, 1, 2)), /*bounded=*/true);
    EXPECT_EQ(hits.err, c.err);
    ASSERT_EQ(hits.pnts.size(), c.err ? 0 : 2);
    for (int i = 0; i < hits.pnts.size(); ++i) {
      XYZ onSurface;
      tube->evaluate(hits.uvs[i], onSurface);
      EXPECT_LT(vecDist(onSurface, hits.pnts[i]), 1e-8);
      // The line keeps y = 1, so on radius 2 its x must be √3 or -√3.
      EXPECT_NEAR(std::hypot(hits.pnts[i][0], 1), 2, 1e-8);
    }
  }
}

TEST(SurfaceCurveSearchTest, LineOnStraightPartOfProfile) {
  GHermiteSpline profile = makeSpline({XYZ(2, 0, 0), XYZ(2, 0, 1), XYZ(2, 0, 2), XYZ(1, 0, 4)});
  // Without this the bend towards (1, 0, 4) would give the third point a sideways tangent. With
  // the x parts at 0 the first two spans stay exactly at radius 2.
  for (int i = 0; i < 3; ++i) profile.getTangentsFW()[i][0] = 0;
  Owner<SurfRev> const surface = revolve(Frame(ORIGIN, X, Y, Z), profile);
  Hits const hits(*surface, GLine(XYZ(0, 2, -5), XYZ(0, 2, 5)), true);
  EXPECT_EQ(hits.result, CSR_WHOLE_A);
  EXPECT_EQ(hits.err, ERR_SUCCESS);
}

TEST(SurfaceCurveSearchTest, LineAcrossTheAxisMeetsOneCircleAfterTheOther) {
  // At height 1 the profile passes once while rising between radius 1 and 2 and once while falling
  // between 2 and 4, so the line crosses an inner and an outer circle, twice each.
  Owner<SurfRev> const ring = revolve(Frame(ORIGIN, X, Y, Z), makeSpline({XYZ(1, 0, 0), XYZ(2, 0, 2), XYZ(4, 0, 0)}));
  Hits const hits(*ring, GLine(XYZ(-5, 0.5, 1), XYZ(5, 0.5, 1)), /*bounded=*/true);
  ASSERT_EQ(hits.pnts.size(), 4);
  EXPECT_NEAR(hits.pnts[0][0], -hits.pnts[1][0], 1e-6);
  EXPECT_NEAR(hits.pnts[2][0], -hits.pnts[3][0], 1e-6);
  // Hits come in pairs, circle by circle, and not in order along the line: the outer pair follows
  // the inner one although its first point lies further to the left.
  EXPECT_LT(hits.pnts[2][0], hits.pnts[0][0]);
  EXPECT_LT(hits.pnts[0][0], 0);
}

TEST(SurfaceCurveSearchTest, ToleranceAndBounds) {
  GHermiteSpline crossesLater = makeSpline({XYZ(0, 0, 2), XYZ(1, 0, 1), XYZ(2, 1, -1)});
  // Cuts the curve off before it reaches the ground, so only the query that ignores bounds finds
  // the crossing.
  crossesLater.boundCurve(0, 1.5);
  GHermiteSpline takesOff = makeSpline({XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(2, 1, 0), XYZ(3, 1, 0), XYZ(4, 1, 2)});
  // With level tangents at the first four points, which all have z = 0, three whole spans lie in
  // the ground before the curve climbs. Such a stretch is neither a point nor the whole curve,
  // hence the failure expected below.
  for (int i = 0; i < 4; ++i) takesOff.getTangentsFW()[i][2] = 0;
  // Comes in at so small an angle that it is long within the tolerance, and leaves at once.
  Arr<WPoint> corners;
  for (WPoint const& pnt : {WPoint{0, 0, 0.002, 1}, WPoint{1, 0, 0, 1}, WPoint{1, 0, 1, 1}}) corners.append(pnt);
  Arr<double> knots;
  // Degree 1 with three corners takes 3 + 1 + 1 = 5 knots; the doubled ends make the curve start
  // and finish at its outer corners.
  for (double const knot : {0, 0, 1, 2, 2}) knots.append(knot);
  GNurbSpline skims(1, /*rational=*/true, /*periodic=*/false, corners, knots);
  skims.boundCurve(0, 2);

  struct {
    char const* name;
    Owner<GCurve> curve;
    CompareSetResult result;
    Err err;
    int numWithin, numExtended;
  } const cases[] = {
      {"within the tolerance", makeSpline({XYZ(0, 0, 1), XYZ(1, 0, TOL / 2), XYZ(2, 0, 1)}).GCurve::copy(), CSR_POINTS,
       ERR_SUCCESS, 1, 1},
      {"outside", makeSpline({XYZ(0, 0, 1), XYZ(1, 0, 2 * TOL), XYZ(2, 0, 1)}).GCurve::copy(), CSR_DISJOINT,
       ERR_SUCCESS, 0, 0},
      {"ends on it", makeSpline({XYZ(0, 0, 2), XYZ(1, 0, 1), XYZ(2, 1, 0)}).GCurve::copy(), CSR_POINTS, ERR_SUCCESS, 1,
       1},
      {"crosses beyond its end", crossesLater.GCurve::copy(), CSR_DISJOINT, ERR_SUCCESS, 0, 1},
      {"skims", skims.GCurve::copy(), CSR_POINTS, ERR_SUCCESS, 1, 1},
      {"lies on it for a while", takesOff.GCurve::copy(), CSR_FAILURE, ERR_FAILURE, 0, 0},
  };
  Plane const ground(Z, ORIGIN);
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    // Each curve is asked about twice, as bounded and as extended past its ends. The expected
    // result and error apply to the bounded query, while the points are counted for both.
    Hits const within(ground, *c.curve, true), extended(ground, *c.curve, false);
    EXPECT_EQ(within.result, c.result);
    EXPECT_EQ(within.err, c.err);
    EXPECT_EQ(within.pnts.size(), c.numWithin);
    EXPECT_EQ(extended.pnts.size(), c.numExtended);
  }
  DbgReportCapture const reports;
  // Normalised parameters are requested together with bounded = false, a pair that must be
  // refused. The temporary surface lives until the end of the full expression, long enough for the
  // query.
  EXPECT_EQ(Hits(*getKinds().back().make(), GArc(ORIGIN, X, Z, 1), false, true).err, ERR_BAD_ARGUMENTS);
}

}
