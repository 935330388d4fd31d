// What holds for every kind of curve. A new kind is one line in the table.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "basalt/Vectors.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/LooseLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

A_CLASS(LooseLoop, ADDTable{alignof(LooseLoop), 0, {A_FIELD(LooseLoop, m_trf), A_FIELD(LooseLoop, m_sense)}})

namespace {

// X_DIR and Y_DIR are perpendicular unit vectors, as the circles and ellipses need. SIDEWAYS is
// perpendicular to X_DIR and leans by 0.1 towards Y_DIR, so it leaves their plane at a slant; its
// length is not 1.
XYZ const CENTRE(3, -2, 1), X_DIR(0.6, 0.8, 0), Y_DIR(0, 0, 1), SIDEWAYS(0.8, -0.6, 0.1);
double const RANGE[2] = {0.4, 5.1};

Owner<GCurve> makeHermiteSpline(bool periodic) {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 2, 0), XYZ(3, 1, 1), XYZ(4, -2, 0), XYZ(1, -3, 2), XYZ(-1, -1, 1)})
    pnts.append(CENTRE + pnt);
  // The closed spline gets its first point again as its last.
  if (periodic) pnts.append(pnts[0]);
  Owner<GCurve> spline(new GHermiteSpline(pnts, nullptr, nullptr, periodic));
  // Also beyond the joint.
  double const length = spline->getEndParam(1);
  // The closed spline is bound to 0.9 of its length, across the joint, so that no place of it is
  // covered twice and a point has one parameter.
  spline->boundCurve(periodic ? 0.4 * length : 0.1 * length, periodic ? 1.3 * length : 0.9 * length);
  return spline;
}

Owner<GCurve> makeNurbSpline(bool periodic) {
  // Clamped with a double knot, or closed with uniform knots.
  Arr<WPoint> pnts;
  Arr<double> knots;
  for (WPoint const& pnt : {WPoint{0, 0, 0, 1}, WPoint{1, 2, 0, 1.1}, WPoint{3, 1, 1, 1.2}, WPoint{4, -2, 0, 0.8},
                            WPoint{1, -3, 2, 1}, WPoint{-1, -1, 1, 0.9}})
    pnts.append({CENTRE.x + pnt.x, CENTRE.y + pnt.y, CENTRE.z + pnt.z, pnt.w});
  // A cubic span depends on four control points. Repeating the first three lets the last spans run
  // smoothly into the first.
  for (int i = 0; i < 3 && periodic; ++i) pnts.append(WPoint(pnts[i]));
  // Six points give the ten knots 0 0 0 0 1 1 3 3 3 3. The closed spline has nine points and the
  // thirteen knots 0 to 12. A cubic needs four knots more than points.
  for (int i = 0; i < pnts.size() + 4; ++i) knots.append(periodic ? i : i < 4 ? 0 : i < 6 ? 1 : 3);
  Owner<GCurve> spline(new GNurbSpline(3, true, periodic, pnts, knots));
  double range[2];
  spline->getNaturalRange(range);
  spline->boundCurve(std::lerp(range[0], range[1], 0.4), std::lerp(range[0], range[1], periodic ? 1.3 : 0.9));
  return spline;
}

Owner<GCurve> makeLooseLoop() {
  Owner<GCurve> loop(new LooseLoop);
  loop->boundCurve(RANGE);
  return loop;
}

// The function makes a fresh curve at each call, so tests can change theirs freely. It has to be
// bound, as the variants remove the bounds themselves.
struct Kind {
  char const* name;
  Owner<GCurve> (*make)();  // bound
  // GoogleTest finds this by argument lookup and prints the name instead of the bytes of the
  // struct.
  friend void PrintTo(Kind const& kind, std::ostream* out) { *out << kind.name; }
};

Kind const KINDS[] = {
    {"Line", [] { return Owner<GCurve>(new GLine(CENTRE, XYZ(7, 1, 2))); }},
    {"Arc", [] { return Owner<GCurve>(new GArc(CENTRE, 2.5, X_DIR, Y_DIR, RANGE)); }},
    {"Ellipse", [] { return Owner<GCurve>(new GEllipse(CENTRE, 4, 1.5, X_DIR, Y_DIR, RANGE)); }},
    {"Helix", [] { return Owner<GCurve>(GCylindricalHelix::create(CENTRE, X_DIR, Y_DIR, 2, 0.3, 0.4, 9)); }},
    {"HermiteSpline", [] { return makeHermiteSpline(false); }},
    {"PeriodicHermiteSpline", [] { return makeHermiteSpline(true); }},
    {"NurbSpline", [] { return makeNurbSpline(false); }},
    {"PeriodicNurbSpline", [] { return makeNurbSpline(true); }},
    {"Other", [] { return makeLooseLoop(); }},
};

enum Change { AS_MADE, FLIPPED, MIRRORED, SCALED };
// Indexed by Change, so the order must follow the enum.
char const* const CHANGES[] = {"as made", "flipped", "mirrored", "scaled"};

Trf makeTrf(Change change) {
  Trf trf;
  if (change == MIRRORED) trf.setMirrorTrf(XYZ(1, 2, 3), XYZ(0.48, 0.6, 0.64));
  if (change == SCALED) {
    EXPECT_EQ(trf.setToRotationAtPoint(0.7, XYZ(1, 1, 0), XYZ(0, 5, 0)), ERR_SUCCESS);
    trf.scaleLeft(3);
  }
  return trf;
}

// Flipping reverses the parameters without moving a point, so it has no transform. The other
// changes, the identity included, go through transform, and the map tells how old parameters
// become new ones.
Err apply(Change change, GCurve* curve, TrfParam* map) {
  if (change != FLIPPED) return curve->transform(makeTrf(change), map);
  curve->flip(map);
  return ERR_SUCCESS;
}

// Every check runs on the curve bound and unbound, each as made, flipped, mirrored and scaled.
class CurveKinds : public testing::TestWithParam<Kind> {
 protected:
  Owner<GCurve> curve;
  double ends[2];  // a stretch to look at: an unbound line has no ends

  // Runs the check eight times, on a new curve each time, with curve and ends set up beforehand.
  // An ASSERT inside the check leaves only that call of the lambda, so the remaining variants
  // still run.
  void forEachVariant(std::function<void()> const& check) {
    for (bool const bound : {true, false}) {
      for (Change const change : {AS_MADE, FLIPPED, MIRRORED, SCALED}) {
        SCOPED_TRACE(std::string(bound ? "bound " : "unbound ") + CHANGES[change]);
        curve = GetParam().make();
        if (!bound) curve->unBoundCurve();
        ASSERT_EQ(apply(change, curve.get(), nullptr), ERR_SUCCESS);
        // An error means that the curve has an open end, and a fixed stretch takes the place of
        // the missing range.
        if (curve->getGeomParamRange(ends)) ends[0] = -4, ends[1] = 5;
        check();
      }
    }
  }

  // Shares below 0 or above 1 reach beyond the ends on purpose. At 0 and 1 std::lerp gives the
  // ends exactly, which some tests rely on.
  double at(double share) const { return std::lerp(ends[0], ends[1], share); }
  XYZ pointAt(double t, bool normalized = false) const {
    XYZ p;
    curve->evaluate(normalized, t, p);
    return p;
  }
};

// The names become part of the test names, so they must be unique and made of letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(Each, CurveKinds, testing::ValuesIn(KINDS),
                         [](auto const& info) { return std::string(info.param.name); });

void expectNear(XYZ const& a, XYZ const& b, double tol) {
  EXPECT_LT(vecDist(a, b), tol) << a.x << ' ' << a.y << ' ' << a.z << " instead of " << b.x << ' ' << b.y << ' ' << b.z;
}

TEST_P(CurveKinds, derivativesMatchDifferences) {
  forEachVariant([&] {
    for (bool const normalized : {false, true}) {
      for (double const share : {-0.05, 0.03, 0.31, 0.77, 1.05}) {
        double const t = normalized ? curve->normalizeParam(at(share)) : at(share), step = 1e-4;
        XYZ p[3], d1[3], d2[3], d3, tangent;
        // Three neighbouring points give central differences. The middle one holds the values
        // under test, and the tangent is asked for just there.
        for (int i = 0; i < 3; ++i)
          curve->evaluate(normalized, t + (i - 1) * step, p[i], d1[i], d2[i], i == 1 ? &tangent[0] : nullptr);
        ASSERT_EQ(curve->evaluateThirdDerivative(normalized, t, d3), ERR_SUCCESS);
        // A central difference is off by about step²/6 times the derivative two orders higher.
        // With normalized parameters derivatives grow with powers of the range's length, so the
        // tolerance follows the cube of the speed.
        double const tol = 1e-6 * (1 + std::pow(vecLength(d1[1]), 3));
        expectNear((p[2] - p[0]) * (0.5 / step), d1[1], tol);
        expectNear((d1[2] - d1[0]) * (0.5 / step), d2[1], tol);
        expectNear((d2[2] - d2[0]) * (0.5 / step), d3, tol * 10);
        expectNear(tangent * vecLength(d1[1]), d1[1], 1e-12 * (1 + vecLength(d1[1])));
        bool const bounded = !normalized && share > 0 && share < 1;  // a spline may grow without limit beyond its ends
        for (int order = 1; order <= 3 && bounded; ++order) {
          double const length = vecLength(order == 1 ? d1[1] : order == 2 ? d2[1] : d3);
          EXPECT_LE(length, curve->getDerivBound(order) * (1 + 1e-12)) << order;
        }
      }
    }
  });
}

TEST_P(CurveKinds, projectionOfAPointOfTheCurveGivesItsParameter) {
  forEachVariant([&] {
    for (int i = 0; i <= 20; ++i) {
      double const raw = at(i / 20.0);
      for (bool const normalized : {false, true}) {
        double const expected = normalized ? curve->normalizeParam(raw) : raw;
        double t = -1, dist = 1;
        bool inside = false;
        XYZ foot;
        // The parameter comes back in the form asked for, so it is compared with the normalized or
        // the raw one accordingly.
        ASSERT_EQ(curve->projectPoint(pointAt(raw), foot, &t, normalized, &dist, &inside), ERR_SUCCESS);
        EXPECT_LT(dist, 1e-12);
        EXPECT_TRUE(inside);
        expectNear(foot, pointAt(raw), 1e-12);
        // The two ends of a full turn are one point.
        if (!curve->isBound() && curve->isParamCyclic() && (i == 0 || i == 20)) continue;
        EXPECT_NEAR(t, expected, 1e-10);
      }
    }
  });
}

TEST_P(CurveKinds, invertedPointIsTheNearestOfTheStretch) {
  forEachVariant([&] {
    std::mt19937 random(7);
    std::uniform_real_distribution<double> coordinate(-8, 8);
    for (int i = 0; i < 50; ++i) {
      XYZ const pnt = CENTRE + XYZ(coordinate(random), coordinate(random), coordinate(random));
      double t, dist, nearest = UNSET_DOUBLE;
      ASSERT_EQ(curve->invertPoint(pnt, &t, &dist), ERR_SUCCESS);
      // The distance has to belong to the parameter returned. Without this a result that is too
      // small would pass the comparison with the samples below.
      EXPECT_NEAR(vecDist(pointAt(t), pnt), dist, 1e-12);
      EXPECT_TRUE(curve->isParamWithin(t));
      // The samples can miss the nearest point but cannot be nearer than it. So the result may be
      // below their minimum, never above it.
      for (int k = 0; k <= 300; ++k) nearest = std::min(nearest, vecDist(pointAt(at(k / 300.0)), pnt));
      EXPECT_LE(dist, nearest + 1e-12);
    }
  });
}

TEST_P(CurveKinds, projectionAlongADirectionComesNearestToTheLine) {
  forEachVariant([&] {
    std::mt19937 random(5);
    std::uniform_real_distribution<double> coordinate(-6, 6);
    for (int i = 0; i < 20; ++i) {
      XYZ const pnt = CENTRE + XYZ(coordinate(random), coordinate(random), coordinate(random));
      XYZ const dir(coordinate(random), coordinate(random), coordinate(random));
      double t = 0, nearest = UNSET_DOUBLE;
      // What counts here is the distance from the line through the point along the direction, not
      // from the point itself.
      ASSERT_EQ(curve->projectPointAlongDir(pnt, dir, &t), ERR_SUCCESS);
      for (int k = 0; k <= 300; ++k) nearest = std::min(nearest, linePntDist(pointAt(at(k / 300.0)), pnt, dir));
      EXPECT_LE(linePntDist(pointAt(t), pnt, dir), nearest + 1e-12);
    }
    if (curve->curveType() < 1 || curve->curveType() > 3) return;
    // For these types the projection is not held back by the ends: on the arc from 0.4 to 5.1 this
    // is 5.335. The point is shifted along the direction, so the line meets the curve exactly
    // there.
    double const beyond = at(1.05);
    double t = 0;
    ASSERT_EQ(curve->projectPointAlongDir(pointAt(beyond) + SIDEWAYS * 5, SIDEWAYS, &t), ERR_SUCCESS);
    // The parameter may come back a whole turn away, so the places are compared, not the
    // parameters.
    curve->adjustParamForPeriodicities(&t);
    EXPECT_LT(vecDist(pointAt(t), pointAt(beyond)), 1e-9);
  });
}

TEST_P(CurveKinds, changesCarryThePointsAndTellTheNewParameters) {
  forEachVariant([&] {
    for (Change const change : {FLIPPED, MIRRORED, SCALED}) {
      SCOPED_TRACE(CHANGES[change]);
      Owner<GCurve> const changed = curve->copy();
      // Starts with values that fit no change, so a map that is not filled in shows up as a wrong
      // point.
      TrfParam map(7, 7);
      ASSERT_EQ(apply(change, changed.get(), &map), ERR_SUCCESS);
      EXPECT_EQ(changed->isBound(), curve->isBound());
      for (double const share : {0.0, 0.3, 1.0}) {
        XYZ expected = pointAt(at(share)), p;
        if (change != FLIPPED) makeTrf(change).transformPoint(expected);
        changed->evaluate(false, map.transformPoint(at(share)), p);
        expectNear(p, expected, 1e-11);
        if (!curve->isBound()) continue;
        // Normalized parameters keep their meaning under a transform, while flipping turns 0.3
        // into 0.7.
        changed->evaluate(true, change == FLIPPED ? 1 - share : share, p);
        expectNear(p, expected, 1e-11);
      }
    }
  });
}

TEST_P(CurveKinds, trimmedCurveRunsBetweenTheSamePoints) {
  forEachVariant([&] {
    XYZ const start = pointAt(at(0.2)), end = pointAt(at(0.9));
    // The shares are turned into normalized parameters first, because trim is called with its flag
    // for these set.
    double const range[2] = {curve->normalizeParam(at(0.2)), curve->normalizeParam(at(0.9))};
    Owner<GCurve> const trimmed = curve->copy();
    ASSERT_EQ(trimmed->trim(true, range), ERR_SUCCESS);
    XYZ p[2];
    trimmed->getEnds(p[0], p[1]);
    expectNear(p[0], start, 1e-12);
    expectNear(p[1], end, 1e-12);

    // Inverted, empty, infinite and NaN ranges must be refused. A range within 1e-10 of the
    // present one is accepted but must leave the ends exactly as they were, and comparing them
    // last also shows that the refused ones changed nothing.
    double const kept[2] = {trimmed->getEndParam(0), trimmed->getEndParam(1)};
    double const inf = INFINITY, refused[][2] = {{1, 0}, {0.5, 0.5}, {0, inf}, {NAN, 1}},
                 same[2] = {kept[0] + 1e-10, kept[1]};
    for (auto const& bad : refused) EXPECT_EQ(trimmed->trim(false, bad), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(trimmed->trim(false, same), ERR_SUCCESS);
    EXPECT_EQ(trimmed->getEndParam(0), kept[0]);
    EXPECT_EQ(trimmed->getEndParam(1), kept[1]);
  });
}

TEST_P(CurveKinds, boxIsTheSmallest) {
  forEachVariant([&] {
    for (double const from : {0.0, 0.35}) {
      XYZ min, max;
      // The ends are passed in descending order, which has to give the same box.
      ASSERT_EQ(curve->computeSegmentBBox(at(1), at(from), min, max), ERR_SUCCESS);
      Outline samples;
      for (int i = 0; i <= 2000; ++i) samples.addPoint(pointAt(at(std::lerp(from, 1, i / 2000.0))));
      // The two checks hold the box from both sides: it contains the samples, and it reaches
      // beyond them no further than a curve can between two of them.
      EXPECT_TRUE(Outline(min, max).containsOtherOutline(samples, 1e-12));
      // Between two samples a curve leaves their box by at most an eighth of its second derivative.
      double const step = (ends[1] - ends[0]) / 2000, slack = curve->getDerivBound(2) * step * step / 8 + 1e-12;
      EXPECT_TRUE(samples.containsOtherOutline(Outline(min, max), slack));
    }
  });
}

TEST_P(CurveKinds, nodeHasABoxUnlessItIsOpen) {
  forEachVariant([&] {
    Outline box, same;
    double range[2];
    // An open curve has no finite box, so the outline must stay empty. For the others the box must
    // equal that of the whole range to the last bit.
    bool const open = curve->getGeomParamRange(range) != ERR_SUCCESS;
    EXPECT_EQ(curve->getBoundingBoxDirectly(&box), !open);
    EXPECT_EQ(box.isEmpty(), open);
    if (open) return;
    EXPECT_EQ(curve->computeSegmentBBox(range[0], range[1], same.m_min, same.m_max), ERR_SUCCESS);
    EXPECT_TRUE(box.getMinimumPoint() == same.getMinimumPoint() && box.getMaximumPoint() == same.getMaximumPoint());
  });
}

TEST_P(CurveKinds, lengthsAgree) {
  forEachVariant([&] {
    double const range[2] = {at(0.1), at(0.8)};
    double chords = 0;
    // A chord over an angle h is shorter than its arc by h²/24 of it. At a thousandth of a radian
    // that is 4e-8, well inside the tolerance of 1e-6.
    for (int i = 0; i < 5000; ++i) {
      chords += vecDist(pointAt(std::lerp(range[0], range[1], i / 5000.0)),
                        pointAt(std::lerp(range[0], range[1], (i + 1) / 5000.0)));
    }
    EXPECT_NEAR(curve->approxLength(range), chords, 1e-6 * chords);
    // The qualified name calls the method of the base class even if a kind overrides it, so the
    // result is held against the general way.
    EXPECT_NEAR(curve->exactLengthSlowlyComputed(range), curve->GCurve::lengthSlowlyComputed(range, 1e-10),
                1e-9 * chords);

    double next = 0;
    ASSERT_EQ(curve->findNextParamGivenDist(range[0], chords, true, 1e-6, &next), ERR_SUCCESS);
    EXPECT_NEAR(next, range[1], 1e-5);
    // A negative distance walks back, so the same length has to lead from the end of the stretch
    // to its start.
    ASSERT_EQ(curve->findNextParamGivenDist(range[1], -chords, false, 1e-6, &next), ERR_SUCCESS);
    EXPECT_NEAR(next, range[0], 1e-5);
    if (curve->isBound()) {
      // Twice the whole length does not fit, so the walk stops at the end of the curve and says
      // so.
      EXPECT_EQ(curve->findNextParamGivenDist(range[0], 2 * curve->approxLength(), true, 1e-6, &next), ERR_LEFT_WINDOW);
      EXPECT_EQ(next, ends[1]);
    }
  });
}

TEST_P(CurveKinds, pointCountsAgreeAndKeepTheChordTolerance) {
  forEachVariant([&] {
    std::mt19937 random(11);
    std::uniform_real_distribution<double> share(-0.2, 1.2), exponent(-4.5, 0);
    for (int i = 0; i < 100; ++i) {
      // The two shares are drawn independently, so the range can run backwards or beyond the ends,
      // and the points must follow it in the order given.
      double const range[2] = {at(share(random)), at(share(random))};
      // The chord tolerance runs from about 3e-5 to 1.
      TessellationTols const tols(std::pow(10, exponent(random)), i % 3, i % 4 ? 0.3 * (i % 4) : 0);
      int count = 0;
      Arr<double> params;
      Arr<double[3]> pnts;
      // The count alone and the actual points come from two calls, which must agree for callers
      // that reserve space first.
      ASSERT_EQ(curve->getNumTessPnts(tols, &count, range), ERR_SUCCESS);
      ASSERT_EQ(tessellateCurve(curve.get(), tols, &params, &pnts, range), ERR_SUCCESS);
      ASSERT_EQ(params.size(), count);
      ASSERT_EQ(pnts.size(), count);
      EXPECT_EQ(params.front(), range[0]);
      EXPECT_EQ(params.back(), range[1]);
      EXPECT_TRUE(curve->curveType() == GCT_LINE ? count == 2 : count > 2);
      for (int k = 0; k + 1 < count; ++k) {
        EXPECT_NEAR(params[k + 1] - params[k], (range[1] - range[0]) / (count - 1), 1e-12);
        XYZ const chord = XYZ(pnts[k + 1]) - XYZ(pnts[k]);
        for (double const part : {0.3, 0.5}) {
          XYZ const between = pointAt(std::lerp(params[k], params[k + 1], part));
          // Measured from the endless line through the chord, at two places, as the largest
          // deviation need not be in the middle.
          EXPECT_LE(linePntDist(between, pnts[k], chord), tols.getChordTol());
        }
      }
    }
  });
}

// Frenet's formulas, with k and tau for curvature and torsion: dT/ds = k N, dB/ds = -tau N.
TEST_P(CurveKinds, curvatureAndTorsionFollowTheFrame) {
  forEachVariant([&] {
    double const step = 1e-4;
    for (double const share : {0.2, 0.55, 0.9}) {
      XYZ tangent[3], turn[3], binormal[3], d1[3];
      double curvature[3];
      for (int i = 0; i < 3; ++i) {
        double const t = at(share) + (i - 1) * step;
        curve->evaluate(false, t, nullptr, d1[i], nullptr, tangent[i]);
        ASSERT_EQ(curve->curvature(false, t, nullptr, &curvature[i], turn[i]), ERR_SUCCESS);
        // For a straight line the product is zero and cannot be made a unit vector. That result is
        // ignored, since the torsion is then reported as singular and the binormal is not used.
        vecCross(tangent[i], turn[i], binormal[i]);
        (void)vecUnit(binormal[i]);
      }
      // Differences are taken over the parameter; dividing by the speed as well turns them into
      // changes per length of curve.
      double const k = curvature[1], perLength = 0.5 / step / vecLength(d1[1]);
      expectNear((tangent[2] - tangent[0]) * perLength, turn[1], 1e-6);
      EXPECT_NEAR(k, vecLength(turn[1]), 1e-12);
      XYZ normal;
      vecCross(tangent[1], turn[1], normal);
      double signedK = 0;
      // Seen from the opposite normal the same bend counts as negative.
      EXPECT_EQ(curve->curvature(true, curve->normalizeParam(at(share)), -normal, &signedK), ERR_SUCCESS);
      EXPECT_NEAR(signedK, -k, 1e-12);

      Err err = ERR_SUCCESS;
      double const tau = curve->torsion(at(share), nullptr, nullptr, 0, /*normalized=*/false, &err);
      EXPECT_EQ(err, k < 1e-9 ? ERR_SINGULAR : ERR_SUCCESS);
      // The vector in turn is k N, so dividing it by k gives the N of the formula.
      if (!err) expectNear((binormal[2] - binormal[0]) * perLength, turn[1] * (-tau / k), 1e-6);
    }
  });
}

TEST_P(CurveKinds, partitionCarriesTheFrameOfItsStart) {
  forEachVariant([&] {
    // The range is given backwards, yet the segments must come in ascending order, without gaps,
    // and cover exactly this range.
    double const range[2] = {at(0.9), at(-0.1)};
    Arr<EquidimensionalCurveSegment> segments;
    ASSERT_EQ(curve->findEquidimensionalPartition(TessEpsCntrl(), &segments, range, true, true), ERR_SUCCESS);
    EXPECT_EQ(segments.back().end, range[0]);
    for (int i = 0; i < segments.size(); ++i) {
      EXPECT_EQ(segments[i].start, i > 0 ? segments[i - 1].end : range[1]);
      AffineSpan const& span = segments[i].span;
      XYZ p, d2, tangent;
      curve->evaluate(false, segments[i].start, p, nullptr, d2, tangent);
      expectNear(span.origin(), p, 1e-12);
      expectNear(span[0], tangent, 1e-12);
      EXPECT_TRUE(span.m_frame.isOrthonormal() && span.m_frame.isRightHanded());
      // The second axis lies on the side to which the curve bends, and the third has no part of
      // the second derivative.
      EXPECT_GE(vecDot(d2, span[1]), 0);
      EXPECT_NEAR(vecDot(d2, span[2]), 0, 1e-9);
      // The stretch stays in its space.
      for (double const share : {0.3, 1.0}) {
        XYZ const way = pointAt(std::lerp(segments[i].start, segments[i].end, share)) - span.origin();
        // The axes from the span's dimension on are those the stretch must not use: two for a
        // straight piece, one for a plane one and none for a piece in space.
        for (int axis = span.dimension(); axis < 3; ++axis) EXPECT_NEAR(vecDot(way, span[axis]), 0, 5e-5);
      }
    }
  });
}

TEST_P(CurveKinds, offsetMovesEachPointSideways) {
  forEachVariant([&] {
    AffineSpan span;
    ASSERT_EQ(curve->findAffineSpan(&span), ERR_SUCCESS);
    curve->setTag(42);
    for (double const dist : {0.3, -0.3, 0.0}) {
      // Reversing the normal swaps the side, as the offset goes along tangent × normal.
      for (XYZ const& normal : {XYZ(span[2]), -XYZ(span[2])}) {
        Err err = ERR_FAILURE;
        Owner<GCurve> const moved = curve->offset(dist, normal, &err);
        if (!curve->isBound() && curve->curveType() == GCT_HELIX && dist != 0) {
          EXPECT_EQ(err, ERR_FAILURE);  // no spline is long enough for an endless helix
          continue;
        }
        ASSERT_EQ(err, ERR_SUCCESS);
        EXPECT_EQ(moved->getTag(), 42);
        EXPECT_EQ(moved->isBound(), curve->isBound());
        // A closed curve is followed to 1.6 times its range, past the joint, to see that the
        // offset curve closes too.
        bool const closed = !curve->isBound() && curve->isParamCyclic();
        for (int i = 0; i <= (closed ? 80 : 50); ++i) {
          XYZ p, tangent, side, q;
          curve->evaluate(false, at(i / 50.0), p, nullptr, nullptr, tangent);
          vecCross(tangent, normal, side);
          ASSERT_EQ(side.unit(), ERR_SUCCESS);
          moved->evaluate(false, at(i / 50.0), q);
          // The offset curve must keep the parametrization: its point at t lies beside the point
          // of the old curve at the same t.
          expectNear(q, p + side * dist, 5e-5);
        }
      }
    }
  });
}

TEST_P(CurveKinds, refusedInputLeavesAllAsItWas) {
  forEachVariant([&] {
    Owner<GCurve> const before = curve->copy();
    XYZ const bad(0, NAN, 0);
    Trf broken;
    broken.m[0][0] = NAN;
    // The sevens mark results that a refused call must not touch.
    double t = 7, min[3] = {7, 7, 7}, max[3];
    int count = 7;
    EXPECT_EQ(curve->move(bad), ERR_BAD_ARGUMENTS);
    EXPECT_NE(curve->transform(broken), ERR_SUCCESS);
    EXPECT_EQ(curve->projectPoint(bad, nullptr, &t), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(curve->projectPoint(nullptr, nullptr, &t), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(curve->invertPoint(bad, &t), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(curve->evaluateThirdDerivative(false, NAN, min), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(curve->computeSegmentBBox(0, INFINITY, min, max), ERR_BAD_ARGUMENTS);
    EXPECT_NE(curve->getNumTessPnts(TessellationTols(0.0), &count, ends), ERR_SUCCESS);
    EXPECT_TRUE(t == 7 && min[0] == 7 && count == 7);
    // Compared with a tolerance of zero, so even a tiny change left behind by a failed call would
    // show.
    EXPECT_TRUE(areObjectsSame(*curve, *before, curve->getRuntimeClass(), 0));
  });
}

TEST_P(CurveKinds, copiesAndStoredCurvesAreTheSame) {
  forEachVariant([&] {
    curve->setTag(42);
    curve->setGStyleId(ElementId(5));
    std::vector<uint8_t> file;
    void* loaded = nullptr;
    ASSERT_EQ(storeObject(curve.get(), curve->getRuntimeClass(), &file), ERR_SUCCESS);
    // Stored by its own class but loaded as a GCurve, so the file has to tell which kind it holds.
    // The pointer comes back untyped and goes to an owner in the next statement.
    ASSERT_EQ(loadObject(file, GCurve::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
    Owner<GCurve> const copy = curve->copy(), restored(static_cast<GCurve*>(loaded));
    for (GCurve const* twin : {copy.get(), restored.get()}) {
      EXPECT_EQ(twin->getTag(), 42);
      EXPECT_EQ(twin->getGStyleId(), 5);
      EXPECT_TRUE(areObjectsSame(*curve, *twin, curve->getRuntimeClass(), 0));
      for (double const share : {-0.1, 0.0, 0.4, 1.0}) {
        XYZ p;
        twin->evaluate(false, at(share), p);
        // Equality is exact here, also at a share before the start.
        EXPECT_EQ(p, pointAt(at(share)));
      }
    }
    // A move of 1e-3 has to be noticed at a tolerance of 1e-4; otherwise the agreement above would
    // prove little.
    EXPECT_EQ(copy->move(XYZ(0, 0, 1e-3)), ERR_SUCCESS);
    EXPECT_FALSE(areObjectsSame(*curve, *copy, curve->getRuntimeClass(), 1e-4));
  });
}

}
