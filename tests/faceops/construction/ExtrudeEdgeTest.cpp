/*
 * Checks extrudeEdge, which sweeps an edge along a vector into a new face: the kind of surface it
 * picks, the side its normal looks to and the input it refuses. The tests build a SlantingEdge,
 * pass its edge and its geometry to extrudeEdge and then examine the returned face or the captured
 * reports. As the sweep runs straight up, the outline seen from above decides the surface, not the
 * edge's true shape on its own plane.
 */
#include "faceops/construction/ExtrudeEdge.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const UP(0, 0, 3);

// Part of an ellipse on a slanting plane, which looks like a circle from above. Every other point lies that far outside.
struct SlantingEdge {
  // The face takes the slot given by side, 0 or 1, and the other slot stays null, so the edge has
  // a face on one side only.
  SlantingEdge(double radius, double roughness, int side = 0, bool isFlipped = false, int numPnts = 13)
      : face(new Face(nullptr, new Plane(XYZ(0.6, 0, 0.8), XYZ(0, 1, 0), XYZ()), &geom, /*normalFlipped=*/false)),
        edge(new Edge(&geom, nullptr, side ? nullptr : face, side ? face : nullptr, isFlipped, /*is3DArc=*/false)) {
    Arr<EdgePnt> pnts;
    for (int i = 0; i < numPnts; ++i) {
      double const angle = 2.0 * i / (numPnts - 1), r = radius + (i % 2) * roughness;
      // The plane's u axis (0.6, 0, 0.8) has an x component of 0.6, so dividing by 0.6 leaves x =
      // r * cos(angle) seen from above. With 13 points the angle grows in steps of 2 / 12 radians
      // from 0 to 2.
      pnts.extend().set(side, UV(r * std::cos(angle) / 0.6, r * std::sin(angle)));
    }
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }

  // Has to stay declared ahead of face and edge: members are initialised in the order of
  // declaration, and both constructors take its address.
  Geometry geom{TessEpsCntrl()};
  Face* face;
  Edge* edge;
};

TEST(ExtrudeEdgeTest, OnlyArcsSeenAlongTheSweepGiveCylinders) {
  // The limits are taken from the tolerances, so the cases keep to either side of them if the
  // defaults change. A roughness of 0.1 * tol still passes for a circle but gives a warning, and
  // 0.4 * tol doesn't pass.
  double const tol = TessEpsCntrl().getVertexEps(), shortest = TessEpsCntrl().getShortCurveTol();
  struct {
    char const* name;
    double radius, roughness;
    bool isCylinder;
    int numWarnings;
  } const cases[] = {{"circle", 2, 0, true, 0},
                     {"nearly a circle", 2, 0.1 * tol, true, 1},
                     {"too rough", 2, 0.4 * tol, false, 0},
                     {"smallest circle", 1.01 * shortest, 0, true, 0},
                     {"too small", 0.99 * shortest, 0, false, 0},
                     {"too large", 40000, 0, false, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    SlantingEdge sample(test.radius, test.roughness);
    DbgReportCapture const reports;
    Face const* const face = extrudeEdge(sample.edge, UP, nullptr, &sample.geom, /*fromEnd=*/false);
    EXPECT_EQ(reports.count("Suspicious approximation by a circle"), test.numWarnings);
    ASSERT_TRUE(face);
    EXPECT_EQ(face->surfaceType() == SURF_TYPE_CYLSURF, test.isCylinder);
    if (!test.isCylinder) continue;
    XYZ axis, centre;
    auto const* const cylinder = surfaceCast<CylSurf>(face->getSurface());
    cylinder->getVecs(nullptr, nullptr, axis, centre);
    // UP has a length of 3, so this also shows that the axis comes back as a unit vector.
    EXPECT_TRUE(almostEqual(axis, XYZ(0, 0, 1)));
    EXPECT_NEAR(std::hypot(centre.x, centre.y), 0, tol);
    EXPECT_NEAR(cylinder->getRadius(), test.radius, tol);
  }
}

// Lines, arcs in sight and other splines agree: the face looks to where the edge's way in its loop turns into the sweep, and
// to the other side when the sweep starts at the end.
TEST(ExtrudeEdgeTest, NormalFollowsTheLoop) {
  struct {
    int numPnts;
    double roughness;
    SurfaceType type;
  } const shapes[] = {{2, 0, SURF_TYPE_PLANE}, {13, 0, SURF_TYPE_CYLSURF}, {13, 0.01, SURF_TYPE_RULEDSURF}};
  for (auto const& shape : shapes) {
    // Bit 0 picks the face's slot, bit 1 flips the edge and bit 2 starts the sweep at the end.
    // With bits = 5, for instance, the face is in slot 1, the edge isn't flipped and fromEnd is
    // true.
    for (int bits = 0; bits < 8; ++bits) {
      SCOPED_TRACE(testing::Message() << shape.type << ", " << bits);
      bool const fromEnd = bits & 4;
      SlantingEdge sample(2, shape.roughness, bits & 1, bits & 2, shape.numPnts);
      Face const* const face = extrudeEdge(sample.edge, UP, nullptr, &sample.geom, fromEnd);
      ASSERT_TRUE(face);
      EXPECT_EQ(face->surfaceType(), shape.type);
      EXPECT_EQ(face->numLoops(), 0);
      XYZ pnt, way, expected, normal;
      // Passing the face gives the direction as the face's loop runs, which a flipped edge would
      // otherwise reverse.
      ASSERT_EQ(sample.edge->evalxyz(0.5, sample.face, pnt, way, nullptr), ERR_SUCCESS);
      UV uv;
      ASSERT_EQ(face->projectPntToSurf(pnt, uv), ERR_SUCCESS);
      face->evaluate(uv, nullptr, nullptr, nullptr, normal);
      vecCross(way, UP, expected);
      EXPECT_GT(vecDot(normal, expected) * (fromEnd ? -1 : 1), 0);
    }
  }
}

TEST(ExtrudeEdgeTest, RefusesSharedEdgesAndNoSweep) {
  Owner<Geometry> const box = makeBox();
  SlantingEdge sample(2, 0);
  DbgReportCapture const reports;
  EXPECT_FALSE(extrudeEdge(getFace(*box, 0)->getFirstLoop()->first(), UP, nullptr, box.get(), false));
  EXPECT_EQ(reports.count("Invalid input for extrudeEdge."), 1);
  EXPECT_FALSE(extrudeEdge(sample.edge, XYZ(), nullptr, &sample.geom, false));
  // Still the one report of the shared edge: a sweep of zero length is refused without a report.
  EXPECT_EQ(reports.get().size(), 1);
}

}
