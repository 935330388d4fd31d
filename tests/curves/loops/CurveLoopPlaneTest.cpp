/*
 * Checks what a curve loop reports as a flat figure: its sense about a normal, its plane, centroid
 * and rectangular sides, then its box, length, polyline and degeneracy. The plane tests place
 * their points through at(), in a shifted and rotated frame, so a result that only holds along the
 * world's axes would fail. The measures are checked in world coordinates, where the expected
 * numbers can be read off the points. makeCircle adds the case of a single curve that closes on
 * itself.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoopMeasures.h"
#include "curves/loops/LoopSamples.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/Plane.h"

namespace {

// In a plane that is none of the world's.
XYZ const ORIGIN(3, -2, 1), X(0.6, 0.8, 0), Y(0, 0, 1), NORMAL(0.8, -0.6, 0);

// X, Y and NORMAL have unit length and NORMAL is X cross Y. Distances in u and v are therefore
// true lengths, and a counterclockwise order in (u, v) is counterclockwise about NORMAL. For
// example, at(5, 0) is (6, 2, 1).
XYZ at(double u, double v, double w = 0) { return ORIGIN + u * X + v * Y + w * NORMAL; }

Owner<CurveLoop> makeCircle() {
  Owner<CurveLoop> loop(new CurveLoop(false));
  double const turn[2] = {0, TWO_PI};
  loop->append(new GArc(ORIGIN, 2, X, Y, turn));
  return loop;
}

TEST(CurveLoopPlaneTest, SenseAboutANormal) {
  // The polygon turns the other way at (1, 1), so a single corner can't settle the sense, but the
  // signed area of 4.5 can.
  for (Owner<CurveLoop> const& loop : {makePolygon({at(0, 0), at(5, 0), at(1, 1), at(0, 4)}), makeCircle()}) {
    EXPECT_TRUE(loop->isCounterclockwise(NORMAL));
    EXPECT_FALSE(loop->isCounterclockwise(-NORMAL));
    loop->flip();
    EXPECT_FALSE(loop->isCounterclockwise(NORMAL));
    EXPECT_TRUE(loop->isCounterclockwise(-NORMAL));
  }
  Owner<CurveLoop> const unbound = makeCircle();
  unbound->first()->unBoundCurve();
  EXPECT_THROW(unbound->isCounterclockwise(NORMAL), InvalidOperationException);
  EXPECT_THROW(makeChain({at(0, 0), at(1, 0)})->isCounterclockwise(NORMAL), InvalidOperationException);
}

struct PlaneCase {
  char const* name;
  std::vector<XYZ> pnts;
  Err result;
  bool degenerate;
};

TEST(CurveLoopPlaneTest, PlaneOfALoop) {
  double const eps = TessEpsCntrl().getVertexEps();
  PlaneCase const cases[] = {
      {"planar", {at(0, 0), at(5, 0), at(5, 2), at(0, 2)}, ERR_SUCCESS, false},
      {"lifted corner", {at(0, 0), at(5, 0), at(5, 2, 0.1), at(0, 2)}, ERR_NOT_APPLICABLE, false},
      {"barely lifted", {at(0, 0), at(5, 0), at(5, 2, eps / 4), at(0, 2)}, ERR_SUCCESS, false},
      {"to and fro", {at(0, 0), at(5, 0)}, ERR_SUCCESS, true}};
  for (PlaneCase const& test : cases)
    for (bool useStrata : {false, true}) {
      Owner<CurveLoop> const loop = makePolygon(test.pnts);
      Plane plane;
      bool degenerate;
      EXPECT_EQ(loop->getPlane(&plane, nullptr, &degenerate, useStrata), test.result) << test.name;
      // For a line run there and back getPlane succeeds and sets its flag, yet hasPlane() denies a
      // plane, since many planes contain that line.
      bool const hasPlane = !test.result && !test.degenerate;
      EXPECT_EQ(loop->hasPlane(), hasPlane) << test.name;
      // After an error neither output is read; degenerate has no initial value here.
      if (test.result) continue;
      EXPECT_EQ(degenerate, test.degenerate) << test.name;
      for (XYZ const& pnt : test.pnts) EXPECT_LT(vecDist(plane.projectPntToPlane(pnt), pnt), eps) << test.name;
    }
  EXPECT_NE(vecsAreParallel(makeCircle()->getCurveLoopPlane()->getNorm(), NORMAL), 0);
  EXPECT_THROW(makePolygon({at(0, 0), at(5, 0)})->getCurveLoopPlane(), InvalidOperationException);
}

TEST(CurveLoopPlaneTest, CentroidIsTheAverageOfTheVertices) {
  std::vector<XYZ> const pnts = {at(0, 0), at(4, 0), at(4, 2), at(0, 2)};
  XYZ centroid;
  for (Owner<CurveLoop> const& loop : {makePolygon(pnts), makeChain(pnts)}) {
    // The closed polygon mustn't count its start twice, which would give (1.6, 0.8), and the open
    // chain must count its last end as well as its three starts.
    ASSERT_EQ(loop->getCentroid(centroid), ERR_SUCCESS);
    EXPECT_TRUE(almostEqual(centroid, at(2, 1)));
  }
  Owner<CurveLoop> const circle = makeCircle();
  circle->first()->unBoundCurve();
  ASSERT_EQ(circle->getCentroid(centroid), ERR_SUCCESS);
  EXPECT_TRUE(almostEqual(centroid, ORIGIN));
}

TEST(CurveLoopPlaneTest, RectanglesMayHaveSplitSides) {
  Plane const plane(X, Y, ORIGIN);
  Owner<CurveLoop> const rectangle = makePolygon({at(1, 1), at(3, 1), at(6, 1), at(6, 3), at(1, 3)});
  EXPECT_TRUE(rectangle->isCurveLoopRectangular(plane));
  EXPECT_NEAR(rectangle->getRectangularWidth(plane), 5, 1e-9);
  EXPECT_NEAR(rectangle->getRectangularHeight(plane), 2, 1e-9);
  Owner<CurveLoop> const angular = makePolygon({at(0, 0), at(4, 0), at(4, 1), at(1, 1), at(1, 4), at(0, 4)});
  EXPECT_FALSE(angular->isCurveLoopRectangular(plane));
  EXPECT_THROW(angular->getRectangularWidth(plane), InvalidOperationException);
  EXPECT_FALSE(makePolygon({at(0, 0), at(4, 0), at(0, 4)})->isCurveLoopRectangular(plane));
  // Four sides with right angles between them, but the turns alternate and the chain doesn't
  // close.
  Owner<CurveLoop> const steps = makeChain({at(0, 0), at(0, 1), at(2, 1), at(2, 2), at(4, 2)});
  EXPECT_FALSE(steps->isCurveLoopRectangular(plane));
}

TEST(CurveLoopMeasuresTest, BoxesLengthsAndPolylines) {
  Owner<CurveLoop> const loop = makeChain({XYZ(0, 2, 0), XYZ(0, 0, 0), XYZ(2, 0, 0)});
  double const quarter[2] = {0, HALF_PI};
  loop->append(new GArc(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter));
  EXPECT_NEAR(loop->exactLengthSlowlyComputed(), 4 + PI, 1e-9);

  // The axes are turned by a quarter, so the same range now leads from (0, 2, 0), where the last
  // arc ended, to (-2, 0, 0). The extremes of the loop all lie at ends of curves, so the box of
  // the ends equals the full one.
  loop->append(new GArc(XYZ(0, 0, 0), 2, XYZ(0, 1, 0), XYZ(-1, 0, 0), quarter));
  double box[2][3], ends[2][3], whole[2][3];
  ASSERT_TRUE(computeCurveLoopBBox(loop.get(), box));
  ASSERT_EQ(estimateCurveLoopBBox(loop.get(), whole[0], whole[1], false), ERR_SUCCESS);
  ASSERT_EQ(estimateCurveLoopBBox(loop.get(), ends[0], ends[1], true), ERR_SUCCESS);
  for (auto const& corners : {box, whole, ends}) {
    EXPECT_TRUE(almostEqual(XYZ(corners[0]), XYZ(-2, 0, 0)));
    EXPECT_TRUE(almostEqual(XYZ(corners[1]), XYZ(2, 2, 0)));
  }
  // The circle starts and ends at one point, so the box of its ends shrinks to that point although
  // the curve is 4 across.
  EXPECT_EQ(estimateCurveLoopBBox(makeCircle().get(), ends[0], ends[1], true), ERR_SUCCESS);
  EXPECT_NEAR(vecDist(ends[0], ends[1]), 0, 1e-9);
  EXPECT_EQ(estimateCurveLoopBBox(Owner<CurveLoop>(new CurveLoop).get(), ends[0], ends[1], true), ERR_FAILURE);

  Owner<GPolyLine> polyline;
  ASSERT_EQ(polyLineFromCurveLoop(loop.get(), TessellationTols(), &polyline), ERR_SUCCESS);
  EXPECT_TRUE(almostEqual(XYZ(polyline->getCoord(0)), XYZ(0, 2, 0)));
  EXPECT_TRUE(almostEqual(XYZ(polyline->getCoord(polyline->getNumCoords() - 1)), XYZ(-2, 0, 0)));
}

TEST(CurveLoopMeasuresTest, LoopsThatEncloseNothing) {
  Owner<CurveLoop> const square = makeRectangle(4, 4), flat = makePolygon({XYZ(0, 0, 0), XYZ(4, 0, 0)});
  EXPECT_FALSE(isCurveLoopDegenerate(*square, Z_AXIS, TessEpsCntrl()));
  // Seen along a direction in its own plane, the square is a mere line.
  EXPECT_TRUE(isCurveLoopDegenerate(*square, XYZ(1, 0, 0), TessEpsCntrl()));
  EXPECT_TRUE(isCurveLoopDegenerate(*flat, Z_AXIS, TessEpsCntrl()));
  EXPECT_FALSE(isCurveLoopDegenerateHack(*square));
  EXPECT_TRUE(isCurveLoopDegenerateHack(*flat));
  EXPECT_TRUE(isCurveLoopDegenerateHack(CurveLoop()));
}

}
