#include "geomops/shells/GeomOrientation.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

TEST(GeomOrientationTest, NormalsPointOutOfSolids) {
  for (Owner<Geometry> const& geom : {makeBox(), makeBox({0.1, 0.2, 0.1}), makeCylinder(2, 5)}) {
    bool pointsOut = false;
    EXPECT_EQ(computeGeomOrientation(geom.get(), &pointsOut), ERR_SUCCESS);
    EXPECT_TRUE(pointsOut);
    geom->flipOrientation();
    EXPECT_EQ(computeGeomOrientation(geom.get(), &pointsOut), ERR_SUCCESS);
    EXPECT_FALSE(pointsOut);
  }
}

TEST(GeomOrientationTest, GeometriesWithoutFacesHaveNone) {
  Geometry const empty{TessEpsCntrl()};
  bool pointsOut = true;
  DbgReportCapture const reports;
  EXPECT_EQ(computeGeomOrientation(&empty, &pointsOut), ERR_FAILURE);
  EXPECT_FALSE(pointsOut);
  EXPECT_EQ(computeGeomOrientation(&empty, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Geometry has no active faces."), 1);
  EXPECT_EQ(reports.count("Invalid input for computeGeomOrientation."), 1);
}

}
