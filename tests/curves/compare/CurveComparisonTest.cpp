/*
 * Checks the functions that tell whether two curves coincide, are congruent, are parallel or are
 * the same. The parameterized tests take each sample curve, flip, move, mirror, trim or
 * reparametrize a copy by known amounts, and expect the comparison to find that change again.
 * Returned parameter maps lead from the second curve to the first and are verified by evaluating
 * both curves at matching parameters. The plain tests use pairs whose answers, maps or reports can
 * be worked out by hand.
 */
#include "curves/compare/CurveComparison.h"

#include <gtest/gtest.h>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSamples.h"
#include "pictor/curves/CurveFunctions.h"

namespace {

// A rotation followed by a shift, without any mirroring, so a moved copy stays congruent to its
// source. The result of the concatenation is written over one of its operands.
Trf makeMotion() {
  Trf motion, shift;
  EXPECT_EQ(motion.setToRotation(0.7, XYZ(1, 2, -2)), ERR_SUCCESS);
  shift.setToTranslation(XYZ(5, -3, 2));
  Trf::concatTrf(shift, motion, &motion);
  return motion;
}

// Compares points directly, so curve1 must already lie where curve2 is; callers pass a copy that
// has been moved there. The place 0.3 is off the middle on purpose of the check: a map that ran
// the wrong way would land at 0.7 instead.
void expectMapCarriesPoints(GCurve const& curve1, GCurve const& curve2, TrfParam const& t2ToT1) {
  for (double const place : {0.0, 0.3, 1.0}) {
    XYZ onCurve1, onCurve2;
    double const t2 = curve2.rawParam(place);
    curve2.evaluate(false, t2, onCurve2);
    curve1.evaluate(false, t2ToT1.transformPoint(t2), onCurve1);
    EXPECT_LT((onCurve1 - onCurve2).length(), 1e-8) << place;
  }
}

// Twice the range and shifted. The other kinds have no choice of parameter.
void reparametrize(Owner<GCurve>* curve) {
  // Takes its array by value, so the curve's own parameters stay unchanged until the result is
  // assigned. A range of 0 to 1 becomes 3 to 5.
  auto const shifted = [](Arr<double> params) {
    for (double& param : params) param = 2 * param + 3;
    return params;
  };
  // Read before the curve is changed: one branch below replaces it by a new spline whose
  // constructor isn't given these bounds.
  double const start = (*curve)->getEndParam(0), end = (*curve)->getEndParam(1);
  if (auto* hermite = dynamic_cast<GHermiteSpline*>(curve->get())) {
    hermite->getParamsFW() = shifted(hermite->getParams());
    // Tangents are derivatives by the parameter. Over twice the range they must be half as long,
    // or the spline would bulge further and no longer be the same curve.
    for (auto& tangent : hermite->getTangentsFW()) vecScale(tangent, 0.5, tangent);
  } else if (auto const* nurbs = dynamic_cast<GNurbSpline const*>(curve->get())) {
    // The new spline is built from the old one before reset lets go of it. After this line nurbs
    // must not be used.
    curve->reset(new GNurbSpline(nurbs->getDegree(), /*rational=*/true, /*periodic=*/false, nurbs->getCtrlPnts(),
                                 shifted(nurbs->getKnots())));
  } else {
    return;
  }
  (*curve)->boundCurve(2 * start + 3, 2 * end + 3);
}

class CurveKindsTest : public testing::TestWithParam<CurveSample> {};

// Runs through the four combinations of flipping and moving. The motion is handed to the
// comparison, which then has to find only the sense and the parameter map by itself.
TEST_P(CurveKindsTest, CoincidentHoweverTheyRunAndAreMoved) {
  Owner<GCurve> const curve = GetParam().make();
  Trf const motion = makeMotion();
  for (bool const flipped : {false, true}) {
    for (bool const moved : {false, true}) {
      Owner<GCurve> other = curve->copy();
      if (flipped) other->flip();
      if (moved) {
        EXPECT_EQ(other->transform(motion), ERR_SUCCESS);
      }
      reparametrize(&other);
      TrfParam map;
      bool mapValid = false, tight = false;
      ASSERT_TRUE(
          curvesAreCoincident(curve.get(), other.get(), moved ? &motion : nullptr, &mapValid, &map, nullptr, &tight));
      EXPECT_TRUE(mapValid && tight);
      // Reparametrizing multiplies by a positive 2, so only the flip can turn the sign of the
      // scale.
      EXPECT_EQ(map.m_scale < 0, flipped);
      // The map holds for the first curve after the motion, so the points are taken from a copy
      // that has been moved as well.
      Owner<GCurve> const inPlace = curve->copy();
      if (moved) {
        EXPECT_EQ(inPlace->transform(motion), ERR_SUCCESS);
      }
      expectMapCarriesPoints(*inPlace, *other, map);
    }
  }
}

TEST_P(CurveKindsTest, CoincidentWithinTheToleranceOnly) {
  Owner<GCurve> const curve = GetParam().make(), other = curve->copy();
  // An offset of 2e-5 passes only with the tolerances given, and then isn't tight. Without them
  // the comparison is stricter and refuses it.
  EXPECT_EQ(other->move(XYZ(0, 0, 2e-5)), ERR_SUCCESS);
  TessEpsCntrl const tols;
  bool tight = true;
  EXPECT_TRUE(curvesAreCoincident(curve.get(), other.get(), nullptr, nullptr, nullptr, &tols, &tight));
  EXPECT_FALSE(tight);
  EXPECT_FALSE(curvesAreCoincident(curve.get(), other.get()));
  // Together with the first move the offset is now (1e-4, 1e-4, 1.2e-4), about 1.9e-4 long. It has
  // a part along each axis, so a line along one of them can't hide it by sliding along itself.
  EXPECT_EQ(other->move(XYZ(1e-4, 1e-4, 1e-4)), ERR_SUCCESS);
  EXPECT_FALSE(curvesAreCoincident(curve.get(), other.get(), nullptr, nullptr, nullptr, &tols));
}

TEST_P(CurveKindsTest, CongruentToItsMovedCopy) {
  Owner<GCurve> const curve = GetParam().make();
  Trf const motion = makeMotion();
  TessEpsCntrl const tols;
  for (bool const flipped : {false, true}) {
    Owner<GCurve> const other = curve->copy();
    if (flipped) other->flip();
    EXPECT_EQ(other->transform(motion), ERR_SUCCESS);
    bool congruent = false;
    Arr<CurveCongruenceInfo> infos;
    ASSERT_EQ(curvesAreCongruent(curve.get(), other.get(), false, tols, &congruent, &infos), ERR_SUCCESS);
    EXPECT_TRUE(congruent);
    ASSERT_FALSE(infos.empty());
    // A curve may fit its copy in more than one way, so each transform is tried out together with
    // its own map, not just the first.
    for (CurveCongruenceInfo const& info : infos) {
      EXPECT_TRUE(info.m_mapValid);
      Owner<GCurve> const moved = curve->copy();
      EXPECT_EQ(moved->transform(info.m_trf), ERR_SUCCESS);
      expectMapCarriesPoints(*moved, *other, info.m_paramMap);
    }
    other->flip();
    // Cutting off the first tenth leaves a piece of another length, which no motion can lay on the
    // whole curve, not even with reflections allowed.
    other->setEndParam(0, other->rawParam(0.1));
    EXPECT_EQ(curvesAreCongruent(curve.get(), other.get(), true, tols, &congruent), ERR_SUCCESS);
    EXPECT_FALSE(congruent);
  }
}

TEST_P(CurveKindsTest, CongruentToItsMirrorImageOnlyIfPlanarOrAllowed) {
  Owner<GCurve> const curve = GetParam().make(), image = curve->copy();
  AffineSpan span;
  EXPECT_EQ(curve->findAffineSpan(&span), ERR_SUCCESS);
  Trf mirror;
  mirror.setMirrorTrf(XYZ(1, 0, 0), XYZ(1, 2, 3));
  ASSERT_EQ(image->transform(mirror), ERR_SUCCESS);
  for (bool const allowReflection : {false, true}) {
    bool congruent = false;
    EXPECT_EQ(curvesAreCongruent(curve.get(), image.get(), allowReflection, TessEpsCntrl(), &congruent), ERR_SUCCESS);
    // The mirror image of a planar curve can also be reached by a rotation and a shift, since
    // reflecting it in its own plane changes nothing. Only a curve that spans three dimensions
    // needs the reflection to be allowed.
    EXPECT_EQ(congruent, allowReflection || span.dimension() < 3);
  }
}

TEST_P(CurveKindsTest, ParallelToItsTranslate) {
  Owner<GCurve> const curve = GetParam().make(), other = curve->copy();
  XYZ const way(1, 2, -3);
  EXPECT_EQ(other->move(way), ERR_SUCCESS);
  bool parallel = false;
  XYZ offset;
  for (bool const bounded : {false, true}) {
    EXPECT_EQ(curvesAreParallel(curve.get(), other.get(), &parallel, offset, bounded), ERR_SUCCESS);
    EXPECT_TRUE(parallel);
    EXPECT_LT((offset - way).length(), 1e-9);
  }
  other->setEndParam(0, other->rawParam(0.1));
  EXPECT_EQ(curvesAreParallel(curve.get(), other.get(), &parallel, offset, true), ERR_SUCCESS);
  EXPECT_FALSE(parallel);
  // The offset still holds the translation from the loop above, so this shows that a negative
  // answer clears it.
  EXPECT_TRUE(offset.isZero());
  other->flip();
  EXPECT_EQ(curvesAreParallel(curve.get(), other.get(), &parallel, offset, false), ERR_SUCCESS);
  EXPECT_FALSE(parallel);
}

// The names of the samples become parts of test names, so they must be unique and consist of
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, CurveKindsTest, testing::ValuesIn(CURVE_SAMPLES),
                         [](auto const& info) { return info.param.name; });

TEST(CoincidentCurvesTest, CarriersCountAndMapsStayNearTheBounds) {
  XYZ const x(1, 0, 0), y(0, 1, 0), origin(0, 0, 0);
  double const first[2] = {0, 1}, nextTurn[2] = {TWO_PI + 2, TWO_PI + 3};
  // Both arcs lie on one circle, but further starts a full turn and 2 radians on. The shift of
  // -TWO_PI expected below brings its range to 2 to 3, near the 0 to 1 of arc.
  GArc const arc(origin, 2, x, y, first), further(origin, 2, x, y, nextTurn);
  GArc const justBefore(origin, 2, XYZ(1, -5e-10, 0), y);
  GEllipse const flat(origin, 3, 1, x, y), sameFlat(origin, 1, 3, y, x), round(origin, 3, 3, x, y);
  GLine const segment(origin, x), apart(XYZ(9, 0, 0), XYZ(5, 0, 0)), beside(XYZ(5, 1, 0), XYZ(9, 1, 0));
  // The map reads t1 = scale * t2 + shift. For segment and apart, t2 = 0 lies at x = 9 and t2
  // grows towards smaller x, so t1 = 9 - t2. The ellipses swap their axes, so cos(t1) = sin(t2)
  // and t1 = HALF_PI - t2. Pairs that don't coincide must leave the identity, scale 1 and shift 0.
  struct {
    GCurve const *curve1, *curve2;
    bool coincide;
    double scale, shift;
  } const cases[] = {{&segment, &apart, true, -1, 9},       {&segment, &beside, false, 1, 0},
                     {&arc, &further, true, 1, -TWO_PI},    {&arc, &justBefore, true, 1, -5e-10},
                     {&flat, &sameFlat, true, -1, HALF_PI}, {&flat, &round, false, 1, 0},
                     {&round, &arc, false, 1, 0},           {&segment, &arc, false, 1, 0}};
  for (auto const& c : cases) {
    TrfParam map;
    EXPECT_EQ(curvesAreCoincident(c.curve1, c.curve2, nullptr, nullptr, &map), c.coincide) << &c - cases;
    EXPECT_EQ(map.m_scale, c.scale);
    EXPECT_NEAR(map.m_shift, c.shift, 1e-12);
  }
}

TEST(CoincidentCurvesTest, SplinesOfBothKindsAndOfOtherShape) {
  Owner<GCurve> const nurbs = makeNurbsSample(3), hermite = makeHermiteSample();
  Owner<GHermiteSpline> const converted = convertGNurbSplineToHermiteSpline(static_cast<GNurbSpline*>(nurbs.get()));
  TrfParam map;
  EXPECT_TRUE(curvesAreCoincident(nurbs.get(), converted.get(), nullptr, nullptr, &map));
  EXPECT_TRUE(curvesAreCoincident(converted.get(), nurbs.get()));
  // The conversion keeps the parameter of the spline, so equal parameters give equal points.
  EXPECT_TRUE(map.isIdentity());
  EXPECT_FALSE(curvesAreCoincident(nurbs.get(), hermite.get()));

  // Twice the range with the same derivatives bulges twice as far.
  Owner<GCurve> const bulging = hermite->copy();
  for (double& param : static_cast<GHermiteSpline*>(bulging.get())->getParamsFW()) param *= 2;
  EXPECT_FALSE(curvesAreCoincident(hermite.get(), bulging.get()));
}

// Each of these curves fits its translate in two ways, once running along it and once reversed.
// For the helix the second way is a half turn about a line square to its axis, which swaps its
// ends. The checks also fix the order of the answers: the forward one comes first.
TEST(CongruentCurvesTest, FindsBothWaysOfSymmetricCurves) {
  // Turned end for end, the segment runs exactly against itself. The helix ends above its start.
  GLine const segment(XYZ(1, 2, 3), XYZ(4, 2, 3));
  Owner<GCylindricalHelix> const helix =
      GCylindricalHelix::create(XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 0, 1), 2, 0.3, 0, 2 * TWO_PI);
  // At rest at both ends.
  GHermiteSpline resting(makeArr<XYZ>({{1, 2, 3}, {4, 2, 3}}), makeArr<XYZ>({{}, {}}), makeArr<double>({0, 1}), false);
  resting.boundCurve(0, 1);
  // The list type is spelled out because the elements are pointers to different classes, from
  // which it can't be deduced.
  for (GCurve const* curve : std::initializer_list<GCurve const*>{&segment, helix.get(), &resting}) {
    Owner<GCurve> const translate = curve->copy();
    EXPECT_EQ(translate->move(XYZ(0, 5, 0)), ERR_SUCCESS);
    bool congruent = false;
    Arr<CurveCongruenceInfo> infos;
    EXPECT_EQ(curvesAreCongruent(curve, translate.get(), true, TessEpsCntrl(), &congruent, &infos), ERR_SUCCESS);
    ASSERT_EQ(infos.size(), 2);
    EXPECT_EQ(infos[0].m_paramMap.m_scale, 1);
    EXPECT_EQ(infos[1].m_paramMap.m_scale, -1);
  }
}

// The middle lies in the direction of the start: it doesn't tell how the curve is turned.
TEST(CongruentCurvesTest, CurveWithoutASamplePointIsRefused) {
  Arr<WPoint> pnts;
  Arr<double> knots;
  // With the knots below this is one cubic Bézier span. Its middle is at x = (3 * 1 + 3 * 2 + 3) /
  // 8 = 1.5 and y = (3 * 1 - 3) / 8 = 0, on the x axis, along which the curve also starts.
  for (WPoint const& pnt : {WPoint{0, 0}, WPoint{1, 0}, WPoint{2, 1}, WPoint{3, -3}}) pnts.append(pnt);
  // Integer division: four knots at 0, then four at 1.
  for (int i = 0; i < 8; ++i) knots.append(i / 4);
  GNurbSpline curve(3, /*rational=*/false, /*periodic=*/false, pnts, knots);
  curve.boundCurve(0, 1);
  Owner<GCurve> const translate = curve.copy();
  EXPECT_EQ(translate->move(XYZ(0, 5, 0)), ERR_SUCCESS);
  bool congruent = true;
  DbgReportCapture const reports;
  // This is an error, not just a negative answer. The flag starts as true, so the call has to
  // clear it all the same.
  EXPECT_EQ(curvesAreCongruent(&curve, translate.get(), false, TessEpsCntrl(), &congruent), ERR_FAILURE);
  EXPECT_FALSE(congruent);
  EXPECT_EQ(reports.count("Cannot find a good sample point."), 1);
}

TEST(SameCurvesTest, LinesAndArcsWithTheirEnds) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), origin(0, 0, 0);
  double const range[2] = {0, 1};
  GLine const segment(origin, x), longer(origin, x * 2), reversed(x, origin);
  GArc const arc(origin, 1, x, y, range), wider(origin, 1.1, x, y, range), upright(origin, 1, x, z, range);
  double const tol = 1e-4;
  EXPECT_TRUE(linesAreTheSame(&segment, &longer, false, tol));
  EXPECT_FALSE(linesAreTheSame(&segment, &longer, true, tol));
  EXPECT_FALSE(linesAreTheSame(&segment, &reversed, true, tol));

  // Within the tolerance beside the segment, wherever its parameters start.
  for (double const start : {0.0, -10.0, 1000.0}) {
    // The origin of the line moves with start and the bounds move against it, so the segment
    // covers x from 0 to 1 each time. For start = 1000 its parameters run from -1000 to -999.
    GLine beside(false, XYZ(start, 0.5 * tol, 0), x);
    beside.boundCurve(-start, 1 - start);
    EXPECT_TRUE(linesAreTheSame(&segment, &beside, true, tol)) << start;
    EXPECT_TRUE(linesAreTheSame(&segment, &beside, false, tol)) << start;
    // Now 1.5 times the tolerance away.
    EXPECT_EQ(beside.move(y * tol), ERR_SUCCESS);
    EXPECT_FALSE(linesAreTheSame(&segment, &beside, false, tol)) << start;
  }
  // With false passed, equal centre and radius are enough, even for arcs in planes at right
  // angles. curvesAreEqual below does tell these two apart.
  EXPECT_TRUE(arcsAreTheSame(&arc, &upright, false, tol));
  EXPECT_FALSE(arcsAreTheSame(&arc, &wider, false, tol));
  EXPECT_TRUE(arcsOrLinesAreTheSame(&arc, arc.copy().get(), tol));
  EXPECT_FALSE(arcsOrLinesAreTheSame(&arc, &segment, tol));
  double const half[2] = {0, PI};
  // Both halves share their ends, centre and radius; only the points between differ.
  GArc const upper(origin, 1, x, y, half), lower(origin, 1, x, -y, half);
  EXPECT_FALSE(arcsOrLinesAreTheSame(&upper, &lower, tol));
  EXPECT_TRUE(curvesAreEqual(&arc, arc.copy().get()));
  EXPECT_FALSE(curvesAreEqual(&arc, &upright));
}

}
