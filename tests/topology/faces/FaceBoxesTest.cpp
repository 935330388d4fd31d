/*
 * Checks the boxes that faces report in space, both those measured from boundary edges and those
 * derived directly from the surface and its envelope. The edge and loop maps are filled by the
 * measurement, and the edge map can also feed known boxes into it. Expected corners are exact in
 * the directions where no room may be added.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComputeBBoxOLD.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

bool isBox(Outline const& box, XYZ const& low, XYZ const& high) {
  return almostEqual(box.getMinimumPoint(), low) && almostEqual(box.getMaximumPoint(), high);
}

// Half circles on z = 3, with 19 points each.
TEST(FaceBoxesTest, CurvedEdgesGetRoomWithinTheirPlane) {
  Owner<Geometry> const geom = makeCylinder(2, 3);
  Face const* const top = getFace(*geom, 3);
  TessEpsCntrl const tols;
  double const tol = tols.getTessTol();
  Outline box;
  crs::Map<Edge const*, Outline> edgeBoxes;
  crs::Map<EdgeLoop const*, Outline> loopBoxes;
  ASSERT_EQ(top->computeBBox(tols, &box, &edgeBoxes, &loopBoxes), ERR_SUCCESS);
  XYZ const low(-2 - tol, -2 - tol, 3), high(2 + tol, 2 + tol, 3);
  EXPECT_TRUE(isBox(box, low, high));
  EXPECT_TRUE(isBox(loopBoxes[top->getFirstLoop()], low, high));
  EXPECT_EQ(edgeBoxes.size(), 2);
  // The first edge is the half circle with y from 0 to 2, so its box gets room below y = 0 as
  // well.
  EXPECT_TRUE(isBox(edgeBoxes[top->getFirstLoop()->first()], XYZ(-2 - tol, -tol, 3), high));

  // The older boxes have room on all sides.
  ASSERT_EQ(Face_computeBBoxOLD(top, 0.1, &box, nullptr, nullptr, false), ERR_SUCCESS);
  EXPECT_TRUE(isBox(box, XYZ(-2.1, -2.1, 2.9), XYZ(2.1, 2.1, 3.1)));
}

TEST(FaceBoxesTest, KeptBoxesAreNotMeasuredAgain) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 1})});
  Face const* const face = getFace(*geom, 0);
  XYZ const far(0, 0, 9);
  crs::Map<Edge const*, Outline> edgeBoxes;
  Outline box;
  for (bool const isKept : {true, false}) {
    // A deliberately wrong box, the single point (0, 0, 9). When kept it lifts the face's box to z
    // = 9; otherwise it is replaced and z stays 0. The other three sides reach all four corners,
    // so x and y are the same both times.
    edgeBoxes[face->getFirstLoop()->first()] = Outline(far, far);
    ASSERT_EQ(face->computeBBox(TessEpsCntrl(), &box, &edgeBoxes, nullptr, isKept), ERR_SUCCESS);
    EXPECT_TRUE(isBox(box, XYZ(), XYZ(2, 1, isKept ? 9 : 0)));
    EXPECT_EQ(edgeBoxes.size(), 4);
  }
  DbgReportCapture const reports;
  EXPECT_EQ(face->computeBBox(TessEpsCntrl(), nullptr), ERR_BAD_ARGUMENTS);
  double corners[2][2];
  EXPECT_EQ(face->getEnvelopeCorners(nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.get().size(), 2);
  ASSERT_EQ(face->getEnvelopeCorners(corners), ERR_SUCCESS);
  EXPECT_TRUE(corners[0][0] == 0 && corners[0][1] == 0 && corners[1][0] == 2 && corners[1][1] == 1);
}

TEST(FaceBoxesTest, PlanesAndSlimCylindersNeedNoFacets) {
  auto getBox = [](Face const* face, Outline* box) {
    return static_cast<GNode const*>(face)->getBoundingBoxDirectly(box);
  };
  XYZ const x(0.6, 0.8, 0), y(0, 0, 1), z(0.8, -0.6, 0);
  struct {
    char const* name;
    Surface* surface;
    bool hasBox;
    // The axis runs from (1.6, -1.2, 0) to (3.2, -2.4, 0) for v from 2 to 4. A full circle of
    // radius 2 adds 1.2 in x, 1.6 in y and 2 in z, giving x from 0.4 to 4.4, although u only spans
    // 1 to 3.
    XYZ low, high;
  } const cases[] = {{"plane", new Plane(x, y, XYZ(5, 0, 0)), true, {5.6, 0.8, 2}, {6.8, 2.4, 4}},
                     {"cylinder", new CylSurf(x, y, z, XYZ(), 2), true, {0.4, -4, -2}, {4.4, 0.4, 2}},
                     {"cylinder of the limit", new CylSurf(x, y, z, XYZ(), 3.999999999), true, {}, {}},
                     {"wide cylinder", new CylSurf(x, y, z, XYZ(), 4), false, {}, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Face face(nullptr, test.surface, nullptr, /*normalFlipped=*/false);
    Outline box;
    EXPECT_FALSE(getBox(&face, &box));  // without an envelope
    face.updateEnvelopeForPnt(UV(1, 2));
    face.updateEnvelopeForPnt(UV(3, 4));
    // A null box is allowed and just asks whether there is one.
    EXPECT_EQ(getBox(&face, nullptr), test.hasBox);
    ASSERT_EQ(getBox(&face, &box), test.hasBox);
    // Cases without expected corners stop here, having only tested on which side of radius 4 they
    // fall.
    if (test.high.z == 0) continue;
    EXPECT_NEAR(vecDist(box.m_min, test.low), 0, 1e-8);
    EXPECT_NEAR(vecDist(box.m_max, test.high), 0, 1e-8);

    face.setInactive();
    EXPECT_FALSE(getBox(&face, &box));
  }
}

}
