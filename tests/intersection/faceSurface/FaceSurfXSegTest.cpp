/*
 * Builds a piece of an intersection by hand, as a quarter circle with parameters on a plane and on
 * a cylinder, and checks what can be done with it. One test turns the piece round and then dumps
 * it, so the text has to show the turned state. The other makes curves from pieces and passes the
 * same Owner to successive calls, so each call has to replace or clear what the previous one left
 * there.
 */
#include "intersection/faceSurface/FaceSurfXSeg.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/SampleFaceWithEdges.h"
#include "intersection/faceSurface/FaceSurfXSegToCurve.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

// A quarter of the circle in which the plane z = 0 cuts a cylinder of radius 2.
FaceSurfXSeg makeQuarter(int numPnts) {
  FaceSurfXSeg xSeg;
  for (int i = 0; i < numPnts; ++i) {
    // Three points give the angles 0, HALF_PI / 2 and HALF_PI. At least two are needed, since the
    // divisor is zero for one.
    double const angle = HALF_PI * i / (numPnts - 1);
    xSeg.m_edgePnts.append(EdgePnt(UV(2 * std::cos(angle), 2 * std::sin(angle)), UV(angle, 0)));
  }
  xSeg.m_is3DArc = true;
  return xSeg;
}

TEST(FaceSurfXSegTest, PiecesAreTurnedRoundAndShown) {
  SampleFaceWithEdges sample;
  FaceSurfXSeg xSeg = makeQuarter(3);
  xSeg.m_pntsOnEdge[0] = PntOnEdge(sample.addEdge({{0, 0}, {1, 0}}), 0.5, EdgePnt());
  xSeg.flip();
  EXPECT_FALSE(xSeg.getPntOnEdge(0).m_pEdge);
  EXPECT_TRUE(xSeg.getPntOnEdge(1).m_pEdge);
  // The former last point now comes first: 2 * sin(HALF_PI) = 2 on the face, and HALF_PI on the
  // cylinder.
  EXPECT_NEAR(xSeg.m_edgePnts[0][0][1], 2, 1e-9);
  EXPECT_EQ(xSeg.m_edgePnts[0][1][0], HALF_PI);

  AString text;
  ADumpContext context(&text);
  xSeg.dump(context);
  char const expected[] = "FaceSurfXSeg with 3 EdgePnts, tag=-1, is3DArc=1\n   [0] =PntOnEdge: edgeIsSet=0, ";
  EXPECT_TRUE(std::string(text.c_str()).starts_with(expected)) << text.c_str();
}

TEST(FaceSurfXSegTest, CurvesAreBuiltOnEitherSurfaceOrBetweenThem) {
  SampleFaceWithEdges const sample;
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2);
  for (int const mode : {0, 1, -1}) {
    SCOPED_TRACE(mode);
    Owner<GCurve> curve;
    ASSERT_EQ(faceSurfXSegToCurve(makeQuarter(7), sample.get(), &cylinder, curve, mode), ERR_SUCCESS);
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->curveType(), GCT_ARC);
    // A quarter of a circle of radius 2 is 2 * HALF_PI = PI long. The chord checked below, from
    // (2, 0) to (0, 2), is sqrt(8) long.
    EXPECT_NEAR(curve->lengthSlowlyComputed(), PI, 1e-9);
    XYZ start;
    curve->getEnd(0, start);
    EXPECT_LT(vecDist(start, XYZ(2, 0, 0)), 1e-9);

    // Two points are a line, whatever the surfaces.
    ASSERT_EQ(faceSurfXSegToCurve(makeQuarter(2), sample.get(), &cylinder, curve, mode), ERR_SUCCESS);
    EXPECT_EQ(curve->curveType(), GCT_LINE);
    EXPECT_NEAR(curve->lengthSlowlyComputed(), std::sqrt(8), 1e-9);

    FaceSurfXSeg const empty;
    EXPECT_EQ(faceSurfXSegToCurve(empty, sample.get(), &cylinder, curve, mode), ERR_FAILURE);
    EXPECT_FALSE(curve);
  }
}

}
