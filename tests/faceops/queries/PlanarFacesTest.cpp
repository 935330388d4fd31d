/*
 * Tests queries for flat faces and for edges that collapse at a pole. Flat shape and plane type
 * are asked for separately, and a horizontal face also returns its height. The second test places
 * an edge by hand at the apex of a cone sector.
 */
#include "faceops/queries/PlanarFaces.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

TEST(PlanarFacesTest, RuledSurfacesMayBeFlatButAreNoPlanes) {
  // Parallel lines at z = 3, of lengths 1 and 2, span a flat surface that isn't a Plane. It counts
  // as planar only with planeOnly off, and isn't reported as horizontal despite its constant
  // height.
  GLine const start(XYZ(0, 0, 3), XYZ(1, 0, 3)), end(XYZ(0, 1, 3), XYZ(2, 1, 3));
  Face const ruled(/*hist=*/nullptr, new RuledSurf(&start, &end), /*geom=*/nullptr, /*normalFlipped=*/false);
  Owner<Geometry> const box = makeBox({1, 1, 3}), cylinder = makeCylinder();
  struct {
    Face const* face;
    bool isPlanar, isPlane, isHorizontal;
    double height;
  } const cases[] = {
      {&ruled, true, false, false, -1},          {getFace(*cylinder, 0), false, false, false, -1},
      {getFace(*box, 0), true, true, true, 0},   {getFace(*box, 1), true, true, true, 3},
      {getFace(*box, 2), true, true, false, -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // Must remain -1 whenever the face isn't a horizontal plane, since the output is written only
    // on success.
    double height = -1;
    EXPECT_EQ(isFacePlanar(test.face, /*planeOnly=*/false), test.isPlanar);
    EXPECT_EQ(isFacePlanar(test.face, /*planeOnly=*/true), test.isPlane);
    EXPECT_EQ(isHorizontalPlanarFace(test.face, &height), test.isHorizontal);
    EXPECT_EQ(height, test.height);
  }
  DbgReportCapture reports;
  // A null face is answered with true, along with a report.
  EXPECT_TRUE(isFacePlanar(nullptr, false));
  EXPECT_EQ(reports.count("Abused by bad arguments"), 1);
}

TEST(PlanarFacesTest, OldBodiesHaveEdgesAtPoles) {
  Owner<Geometry> const geom = makeConeSector();
  Face* const face = getFace(*geom, 0);
  Edge atPole(/*geom=*/nullptr, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
  // Runs from u = 1.5 to 0 at v = 0: it has length in the parameter plane but none in space, as
  // all its points are the apex.
  EXPECT_EQ(atPole.add2EdgePnts(0, UV(1.5, 0), UV(0, 0), /*updateEnvelopes=*/false), ERR_SUCCESS);
  EXPECT_TRUE(isOldStyleSingularEdge(&atPole, 0));
  EXPECT_FALSE(isOldStyleSingularEdge(&atPole, 1));  // no face there
  EXPECT_FALSE(isOldStyleSingularEdge(face->getFirstLoop()->first(), 0));
}

}
