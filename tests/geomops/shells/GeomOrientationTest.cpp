/*
 * Checks what computeGeomOrientation says about the direction of the face normals, on sample
 * solids, on a cut tube and on a geometry without faces. Before the first call of each test the
 * bool holds the opposite of the expected answer, so a call that leaves it alone doesn't pass.
 */
#include "geomops/shells/GeomOrientation.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

TEST(GeomOrientationTest, NormalsPointOutOfSolids) {
  for (Owner<Geometry> const& geom : {makeBox(), makeBox({0.1, 0.2, 0.1}), makeCylinder(2, 5)}) {
    bool pointsOut = false;
    EXPECT_EQ(computeGeomOrientation(geom.get(), &pointsOut), ERR_SUCCESS);
    EXPECT_TRUE(pointsOut);
    // pointsOut is still true here, so the second call has to write false itself.
    geom->flipOrientation();
    EXPECT_EQ(computeGeomOrientation(geom.get(), &pointsOut), ERR_SUCCESS);
    EXPECT_FALSE(pointsOut);
  }
}

// The bore reaches beyond the cut face by less than the tolerance, where the first ray comes in at a small angle.
TEST(GeomOrientationTest, FacesThatTouchDontTurnItRound) {
  Owner<Geometry> const tube = makeRevolvedSolid(makeProfile({{2, 0}, {3, 0}, {3, 6}, {2, 6}}), 0, TWO_PI);
  XYZ const normal(12.0 / 13, -5.0 / 13, 0);
  // The unit normal (12, -5, 0) / 13 puts the plane 2 - 1e-5 from the axis, just inside the bore's
  // radius of 2.
  Owner<Geometry> const half(tube->cutWithPlane(Plane(-normal, normal * (2 - 1e-5)), CutWithPlaneOptions()));
  ASSERT_TRUE(half);
  bool pointsOut = false;
  EXPECT_EQ(computeGeomOrientation(half.get(), &pointsOut), ERR_SUCCESS);
  EXPECT_TRUE(pointsOut);
}

TEST(GeomOrientationTest, GeometriesWithoutFacesHaveNone) {
  Geometry const empty{TessEpsCntrl()};
  bool pointsOut = true;
  DbgReportCapture const reports;
  // The failure also sets the result to false.
  EXPECT_EQ(computeGeomOrientation(&empty, &pointsOut), ERR_FAILURE);
  EXPECT_FALSE(pointsOut);
  EXPECT_EQ(computeGeomOrientation(&empty, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Geometry has no active faces."), 1);
  EXPECT_EQ(reports.count("Invalid input for computeGeomOrientation."), 1);
}

}
