/*
 * Tests volume, area, centroid and boxes of bodies against values worked out by hand. Bodies are
 * extruded from a profile, revolved or taken from the samples; those in the table are measured,
 * flipped into a void and measured again. Other tests take a face away or use a flat sheet to show
 * when a measure is refused.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

Owner<Geometry> extrude(Owner<CurveLoop> profile, double height) {
  Owner<Geometry> body(new Geometry(TessEpsCntrl()));
  EXPECT_EQ(body->extrudeCurveLoop(profile.get(), XYZ(0, 0, 1), height, -1, -1, -1, -1, ElementId(), ElementId()),
            ERR_SUCCESS);
  return body;
}

Owner<Geometry> extrudeSquare() { return extrude(makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 2); }

// On z = 0.
Owner<Geometry> makeHalfBall() {
  Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
  profile->append(new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0), /*tag=*/11));
  profile->append(new GArc(makeProfileArc({0, 0}, 1, 0, HALF_PI, /*id=*/12)));
  // Lies on the axis of revolution and so sweeps no area; it closes the profile.
  profile->append(new GLine(XYZ(0, 0, 1), XYZ(0, 0, 0), /*tag=*/13));
  return makeRevolvedSolid(std::move(profile), 0, TWO_PI);
}

TEST(GeometryMeasuresTest, VolumeAreaAndCentroid) {
  // The thin bar has 2 * PI * 0.01 * 10 = 0.2 * PI of side and 2 * PI * 0.0001 of ends, together
  // 0.2002 * PI. The half ball has a dome of 2 * PI and a disc of PI, and its centroid lies 3/8 of
  // the radius above the disc.
  struct {
    char const* name;
    Owner<Geometry> body;
    double volume, area;
    XYZ centroid;
    double centroidTol;
  } const cases[] = {
      {"prism", extrudeSquare(), 2, 10, {0.5, 0.5, 1}, 1e-9},
      {"box of flipped planes", makeBox({2, 3, 4}), 24, 52, {1, 1.5, 2}, 1e-9},
      {"cylinder", extrude(makeCircleLoop(1), 3), 3 * PI, 8 * PI, {0, 0, 1.5}, 1e-6},
      {"thin bar", extrude(makeCircleLoop(0.01), 10), 1e-3 * PI, 0.2002 * PI, {0, 0, 5}, 1e-3},
      {"half ball", makeHalfBall(), 2 * PI / 3, 3 * PI, {0, 0, 0.375}, 1e-4},
      {"cylinder at the origin", makeCylinder(2, 1), 4 * PI, 12 * PI, {0, 0, 0.5}, 1e-6},
  };
  for (auto const& test : cases) {
    for (double const sign : {1.0, -1.0}) {  // a solid, then a void
      SCOPED_TRACE(testing::Message() << test.name << ", " << sign);
      double volume, centroid[3];
      ASSERT_EQ(test.body->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
      EXPECT_NEAR(volume, sign * test.volume, 1e-6);
      EXPECT_NEAR(test.body->computeTotalArea(), test.area, 1e-6);
      ASSERT_EQ(test.body->computeCentroid(centroid, /*allowOpen=*/false), ERR_SUCCESS);
      EXPECT_LT(vecDist(centroid, test.centroid), test.centroidTol);
      // Must come after the checks: it negates the volume for the second pass, while area and
      // centroid stay as they are.
      test.body->flipOrientation();
    }
  }
}

TEST(GeometryMeasuresTest, OpenBodiesMustBeAllowed) {
  Owner<Geometry> const box = makeBox({1, 1, 2});
  box->removeFace(getFace(*box, 1), /*makeInactive=*/true);
  // The nines show that a refused measure sets its results to 0 rather than leaving them alone.
  double volume = 9, centroid[3] = {9, 9, 9};
  EXPECT_EQ(box->computeVolume(&volume, /*allowOpen=*/false), 7);
  EXPECT_EQ(volume, 0);
  EXPECT_EQ(box->computeCentroid(centroid, /*allowOpen=*/false), 7);
  EXPECT_EQ(XYZ(centroid), XYZ());

  // From the middle of the bottom, the sides enclose two thirds.
  EXPECT_EQ(box->computeVolume(&volume, /*allowOpen=*/true), ERR_SUCCESS);
  // Four pyramids of base 2 and height 0.5 hold 1/3 each; the removed top would have added the
  // other 2/3.
  EXPECT_NEAR(volume, 4.0 / 3, 1e-9);
  EXPECT_NEAR(box->computeTotalArea(), 9, 1e-9);
}

TEST(GeometryMeasuresTest, BodiesWithoutVolumeHaveNoCentroid) {
  DbgReportCapture const reports;
  double centroid[3];
  // Open bodies are allowed here, so the failure comes from the missing volume and not from the
  // open boundary.
  EXPECT_EQ(makeSheet({makeRectangle({0, 0}, {1, 1})})->computeCentroid(centroid, /*allowOpen=*/true), ERR_FAILURE);
  EXPECT_EQ(reports.count("very near zero"), 1);
}

TEST(GeometryMeasuresTest, Boxes) {
  Owner<Geometry> const prism = extrudeSquare();
  crs::Map<Face const*, Outline> faceBoxes;
  crs::Map<Edge const*, Outline> edgeBoxes;
  Outline total;
  ASSERT_EQ(prism->computeBBoxes(&total, &faceBoxes, &edgeBoxes), ERR_SUCCESS);
  EXPECT_LT(vecDist(total.m_min, XYZ(0, 0, 0)), prism->getTessTol());
  EXPECT_LT(vecDist(total.m_max, XYZ(1, 1, 2)), prism->getTessTol());
  EXPECT_EQ(faceBoxes.size(), 6);
  EXPECT_EQ(edgeBoxes.size(), 12);

  // Kept boxes of edges count for their faces, those of faces are made anew.
  edgeBoxes.begin()->second.addPoint(XYZ(0, 0, 7));
  ASSERT_EQ(prism->computeBBoxes(&total, &faceBoxes, &edgeBoxes, nullptr, /*keepEntries=*/true), ERR_SUCCESS);
  EXPECT_EQ(total.m_max[2], 7);
  // Without keepEntries the stretched box is replaced, and the total falls back to the true height
  // of 2.
  ASSERT_EQ(prism->computeBBoxes(&total, &faceBoxes, &edgeBoxes), ERR_SUCCESS);
  EXPECT_LT(total.m_max[2], 3);
}

}
