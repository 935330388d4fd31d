/*
 * Projects loops and chains of curves onto a plane, a cylinder and a cone, and checks the
 * projected loop, the polyline in surface parameters and the flag that tells whether that polyline
 * closes. The fixture keeps these three results as members, and every call through its helper
 * writes to the same ones. Tests with several calls therefore also show that old results are
 * replaced, or left alone on failure.
 */
#include "intersection/projection/CurveLoopOnSurface.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"

namespace {

struct CurveLoopOnSurfaceTest : testing::Test {
  TessEpsCntrl const tols;
  Plane const ground;
  Owner<CurveLoop> projected;
  Arr<double[2]> polyline;
  bool closed = false;

  Err project(Surface const& surface, CurveLoop const& loop, double const* dir, ProjectTagType tagType = PTT_COPY) {
    return projectCurveLoopOntoSurface(&surface, &loop, dir, tols, &projected, tagType, &polyline, &closed);
  }
};

TEST_F(CurveLoopOnSurfaceTest, SquaresFallOnPlanes) {
  Owner<CurveLoop> const square = makePolygonLoop({{0, 0, 4}, {2, 0, 4}, {2, 2, 5}, {0, 2, 5}});
  // Along the slanted direction x grows by as much as z falls. The corner (2, 0, 4) therefore
  // lands at (6, 0), while without a direction it lands at (2, 0).
  XYZ const down(0, 0, -1), slanted(1, 0, -1);
  struct {
    double const* dir;
    double shift;  // of what lies at height 4
    ProjectTagType tagType;
    int lastTag;
  } const cases[] = {{nullptr, 0, PTT_COPY, 14}, {down, 0, PTT_COPY, 14}, {slanted, 4, PTT_NUMBER, 4}};
  for (auto const& [dir, shift, tagType, lastTag] : cases) {
    ASSERT_EQ(project(ground, *square, dir, tagType), ERR_SUCCESS);
    EXPECT_TRUE(closed);
    // Four curves give four points: the closing point of a closed loop isn't repeated. The open
    // chain in the next test keeps its start as well and gives three points for two curves.
    ASSERT_EQ(polyline.size(), 4);
    EXPECT_TRUE(vecAlmostEqual2d(polyline[0], UV(2 + shift, 0)));  // the end of the first curve
    EXPECT_TRUE(vecAlmostEqual2d(polyline[3], UV(shift, 0)));
    EXPECT_FALSE(projected->isOpen());
    EXPECT_EQ(projected->last()->getTag(), lastTag);
  }
}

TEST_F(CurveLoopOnSurfaceTest, OpenChainsKeepTheirStart) {
  CurveLoop chain(/*open=*/true);
  chain.append(new GLine(XYZ(0, 0, 1), XYZ(1, 0, 1)));
  chain.append(new GLine(XYZ(1, 0, 1), XYZ(1, 1, 1)));
  ASSERT_EQ(project(ground, chain, nullptr), ERR_SUCCESS);
  EXPECT_FALSE(closed);
  EXPECT_EQ(polyline.size(), 3);
  EXPECT_TRUE(projected->isOpen());

  CurveLoop const empty(/*open=*/false);
  EXPECT_EQ(project(ground, empty, nullptr), ERR_SUCCESS);
  // The polyline still held the chain's three points, so success with an empty loop includes
  // clearing it.
  EXPECT_TRUE(polyline.empty());
}

TEST_F(CurveLoopOnSurfaceTest, ThePolylineGoesOnAcrossASeam) {
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1);
  // Around the cylinder in three arcs, which start away from the seam.
  CurveLoop ring(/*open=*/false);
  for (int i = 0; i < 3; ++i) {
    // The arcs start at 1, about 3.09 and about 5.19, and the last one ends at 1 + TWO_PI, so it
    // passes the seam at TWO_PI on its way.
    double const range[2] = {1 + i * TWO_PI / 3, 1 + (i + 1) * TWO_PI / 3};
    ring.append(new GArc(XYZ(0, 0, 2), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range, i));
  }
  ASSERT_EQ(project(cylinder, ring, nullptr), ERR_SUCCESS);
  EXPECT_FALSE(closed);  // a period lies between its ends
  EXPECT_NEAR(std::abs(polyline.back()[0] - polyline.front()[0]), TWO_PI, 1e-6);
  // A jump back at the seam would show up as a step of nearly TWO_PI. The limit is also below the
  // 2.09 that one arc spans, so the arcs need points between their ends.
  for (int i = 1; i < polyline.size(); ++i) EXPECT_LT(std::abs(polyline[i][0] - polyline[i - 1][0]), 1);
}

TEST_F(CurveLoopOnSurfaceTest, LoopsThroughAPoleAreRefused) {
  ConeSurf const cone(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), PI / 4);
  // A marker that has to survive the failing call. The line starts at the cone's apex.
  polyline.append(UV(7, 7));
  CurveLoop chain(/*open=*/true);
  chain.append(new GLine(XYZ(), XYZ(1, 0, 1)));
  EXPECT_EQ(project(cone, chain, nullptr), ERR_FAILURE);
  EXPECT_EQ(polyline.size(), 1);  // as it was
  EXPECT_EQ(projectCurveLoopOntoSurface(&cone, &chain, nullptr, tols, nullptr, PTT_COPY, nullptr, nullptr),
            ERR_BAD_ARGUMENTS);
}

}
