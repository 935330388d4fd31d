/*
 * Checks three questions about curves and surfaces: whether a curve lies on a surface, how far it
 * strays from one, and whether two surfaces meet in a circular arc. The first and last are driven
 * by tables in which each row pairs its geometry with the expected answer, and a loop puts the
 * rows to the function under test. Analytic shapes are used throughout, so the answers follow from
 * plain geometry. Error paths are checked too, including what they leave in the output arguments.
 */
#include "intersection/projection/CurveOnSurface.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceKinds.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
Frame const WORLD(ORIGIN, X, Y, Z);

TEST(CurveOnSurfaceTest, LiesOn) {
  Plane const plane(Z, Z);
  CylSurf const cyl(X, Y, Z, ORIGIN, 2);
  ConeSurf cone(X, Y, Z, ORIGIN, 0.5), lowerCone(cone);
  // The envelopes part the two nappes: cone keeps v from 0 up, lowerCone v from -9 to -1. The copy
  // was made before either was set, so the same infinite ruling can lie on one and not on the
  // other.
  cone.setEnvelope(Envelope(UV(0, 0), UV(TWO_PI, 9)));
  lowerCone.setEnvelope(Envelope(UV(0, -9), UV(TWO_PI, -1)));
  XYZ const ruling(std::sin(0.5), 0, std::cos(0.5));
  Owner<SurfRev> const torus = revolve(WORLD, getProfileArc(5, -1, 4));
  double const range[2] = {0, TWO_PI};
  // Its points are (2 cos t, 2 sin t, 1 + cos t), so x² + y² stays 4 and the tilted ellipse runs
  // on the cylinder of radius 2.
  GEllipse const section(Z, XYZ(2, 0, 1), XYZ(0, 2, 0), range);

  // Rows refer to the surfaces above but own their curves. Near misses show how strict the answer
  // is: 2.000025 against a radius of 2 already fails, and at height 3 the cone's circle has radius
  // 3 tan 0.5, about 1.639, so 1.6 fails.
  struct {
    char const* name;
    Surface const& surface;
    Owner<GCurve> curve;
    bool liesOn;
  } const cases[] = {
      {"line in plane", plane, GLine(XYZ(1, 2, 1), XYZ(3, 3, 1)).GCurve::copy(), true},
      {"line beside plane", plane, GLine(XYZ(1, 2, 1.001), XYZ(3, 3, 1.001)).GCurve::copy(), false},
      {"line through plane", plane, GLine(XYZ(1, 2, 1), XYZ(3, 3, 2)).GCurve::copy(), false},
      {"arc in plane", plane, GArc(XYZ(4, 4, 1), Z, X, 3).GCurve::copy(), true},
      {"upright arc", plane, GArc(XYZ(4, 4, 1), Y, X, 3).GCurve::copy(), false},
      {"ruling", cyl, GLine(XYZ(0, 2, 1), XYZ(0, 2, -4)).GCurve::copy(), true},
      {"line a hair outside cylinder", cyl, GLine(XYZ(0, 2.000025, 1), XYZ(0, 2.000025, -4)).GCurve::copy(), false},
      {"line within cylinder", cyl, GLine(XYZ(0, 1, 1), XYZ(0, 1, -4)).GCurve::copy(), false},
      {"circle on cylinder", cyl, GArc(XYZ(0, 0, 7), -Z, Y, 2).GCurve::copy(), true},
      {"wider circle", cyl, GArc(XYZ(0, 0, 7), Z, Y, 2.001).GCurve::copy(), false},
      {"shifted circle", cyl, GArc(XYZ(0.001, 0, 7), Z, Y, 2).GCurve::copy(), false},
      {"ellipse on cylinder", cyl, section.GCurve::copy(), true},
      {"ellipse off torus", *torus, section.GCurve::copy(), false},
      {"ruling from apex", cone, GLine(ORIGIN, ruling * 4).GCurve::copy(), true},
      {"ruling to apex", cone, GLine(ruling * 4, ORIGIN).GCurve::copy(), true},
      {"ruling through apex", cone, GLine(ruling * 4, ruling * -4).GCurve::copy(), false},
      {"ruling of the other nappe", lowerCone, GLine(ruling * 4, ruling).GCurve::copy(), false},
      {"flatter line", cone, GLine(ORIGIN, XYZ(1, 0, 1)).GCurve::copy(), false},
      {"circle on cone", cone, GArc(XYZ(0, 0, 3), Z, X, 3 * std::tan(0.5)).GCurve::copy(), true},
      {"circle behind cone", cone, GArc(XYZ(0, 0, -3), Z, X, 3 * std::tan(0.5)).GCurve::copy(), false},
      {"circle on lower cone", lowerCone, GArc(XYZ(0, 0, -3), Z, X, 3 * std::tan(0.5)).GCurve::copy(), true},
      {"narrower circle", cone, GArc(XYZ(0, 0, 3), Z, X, 1.6).GCurve::copy(), false},
      {"tilted circle", cone, GArc(XYZ(0, 0, 3), XYZ(0, 0.01, 1), X, 3 * std::tan(0.5)).GCurve::copy(), false},
  };
  for (auto const& c : cases) {
    // Starts as the wrong answer, so a call that leaves it untouched fails the row.
    bool liesOn = !c.liesOn;
    EXPECT_EQ(curveLiesOnSurface(c.curve.get(), &c.surface, TessEpsCntrl(), &liesOn), ERR_SUCCESS) << c.name;
    EXPECT_EQ(liesOn, c.liesOn) << c.name;
  }
  // Starts as true to prove that a refused call still clears the flag.
  bool liesOn = true;
  DbgReportCapture const reports;
  EXPECT_EQ(curveLiesOnSurface(Owner<GCurve>(new GEllipse).get(), &cyl, TessEpsCntrl(), &liesOn), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("A bounded curve is required."), 1);
  EXPECT_FALSE(liesOn);
}

TEST(CurveOnSurfaceTest, MeasuresHowFarCurvesStray) {
  CylSurf const cyl(X, Y, Z, ORIGIN, 2);
  GLine const chord(XYZ(2, 0, 0), XYZ(0, 2, 0));
  TessEpsCntrl const tols;
  double dist = 0;
  DbgReportCapture const reports;
  ASSERT_EQ(dbgCheckCurveSurfDist(&chord, nullptr, &cyl, &tols, &dist, nullptr, true), ERR_SUCCESS);
  // The chord's midpoint (1, 1, 0) is √2 from the axis, the deepest it gets, which leaves 2 - √2,
  // about 0.586, to the wall.
  EXPECT_NEAR(dist, 2 - std::sqrt(2), 1e-3);
  // Straying is only reported; the return value above stays a success.
  EXPECT_EQ(reports.count("does not lie on the surface"), 1);
  EXPECT_EQ(dbgCheckCurveSurfDist(nullptr, nullptr, &cyl, &tols, &dist, nullptr, true), ERR_BAD_ARGUMENTS);
  // The distance measured before must not survive a failed call.
  EXPECT_EQ(dist, UNSET_DOUBLE);
}

TEST(CurveOnSurfaceTest, IntersectionsThatAreArcs) {
  Plane const across(Z, Z), beside(Z, XYZ(1, 0, 1)), throughAxis(Y, ORIGIN), parallelToAxis(Y, Y);
  CylSurf const cyl(X, Y, Z, ORIGIN, 2), shifted(X, Y, Z, X, 2);
  ConeSurf const cone(X, Y, Z, ORIGIN, 0.5);
  Owner<SurfRev> const torus = revolve(WORLD, getProfileArc(5, -1, 4));
  // Only the second entry is filled in. Its v is 0 on both surfaces in one array and rises to 0.5
  // on the second surface in the other. For the coaxial cylinder and cone this alone turns the
  // answer from true to false.
  Arr<EdgePnt> alongParallel(2), climbing(2);
  alongParallel[1] = EdgePnt(UV(1, 0), UV(1, 0));
  climbing[1] = EdgePnt(UV(1, 0), UV(1, 0.5));
  struct {
    Surface const &s1, &s2;
    Arr<EdgePnt> const& pnts;
    bool isArc;
  } const cases[] = {
      {across, cyl, climbing, true},          {cyl, beside, climbing, false},
      {across, beside, alongParallel, false}, {cyl, cone, alongParallel, true},
      {cyl, cone, climbing, false},           {shifted, cone, alongParallel, false},
      {throughAxis, *torus, climbing, true},  {*torus, parallelToAxis, climbing, false},
      {*torus, *torus, climbing, true},       {throughAxis, cyl, climbing, false},
  };
  for (auto const& c : cases) EXPECT_EQ(intCrvIs3DArc(&c.s1, &c.s2, c.pnts), c.isArc) << &c - cases;
}

}
