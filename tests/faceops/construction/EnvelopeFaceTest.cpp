/*
 * Checks that makeFaceForEnvelope turns a surface and a box in its parameters into a face, and
 * that getReparamSurfaceForPlane turns a plane's axes. On success the surface passes to the face
 * and the caller's owner is left empty; on refusal the caller keeps it and the geometry gets no
 * face. Boxes are tried with the surface reversed and the face flipped in the four combinations.
 */
#include "faceops/construction/EnvelopeFace.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

Owner<Surface> makeRuled() {
  // The two lines aren't parallel, so the surface between them is twisted. They span 0 to 1, and
  // boxes beyond that need allowRuledBeyondRange.
  GLine const bottom(ORIGIN, X), top(Z, Z + X + Y);
  return Owner<Surface>(new RuledSurf(&bottom, nullptr, &top, nullptr));
}

TEST(EnvelopeFaceTest, LoopFollowsTheBox) {
  // The cone has only three edges because its side at v = 0 shrinks to the apex. The full cylinder
  // has two arcs and two straight edges along its seam.
  struct {
    char const* name;
    Owner<Surface> surface;
    UV low, high;
    int numEdges, numArcs;
  } cases[] = {
      {"plane", Owner<Surface>(new Plane), {0, 0}, {2, 1}, 4, 0},
      {"cylinder", Owner<Surface>(new CylSurf(X, Y, Z, ORIGIN, 1)), {0, 0}, {TWO_PI, 1}, 4, 2},
      {"cone to its apex", Owner<Surface>(new ConeSurf(X, Y, Z, ORIGIN, 0.5)), {0, 0}, {1, 2}, 3, 1},
      {"beyond the profiles", makeRuled(), {-1, 0}, {2, 1}, 4, 0},
  };
  for (auto& test : cases) {
    // The lowest bit of senses reverses the surface and the next one flips the face, so 3 does
    // both.
    for (int const senses : {0, 1, 2, 3}) {
      bool const isReversed = senses % 2, isFlipped = senses / 2;
      SCOPED_TRACE(testing::Message() << test.name << isReversed << isFlipped);
      Geometry geom{TessEpsCntrl()};
      // The call takes the surface over, so each round needs a copy.
      Owner<Surface> surface = test.surface->copySurface();
      if (isReversed) surface->reverseOrientation();
      Envelope const box(test.low, test.high);
      Face* const face = makeFaceForEnvelope(surface, &geom, &box, nullptr, nullptr, isFlipped,
                                             /*allowRuledBeyondRange=*/true);
      ASSERT_TRUE(face);
      EXPECT_FALSE(surface);
      int numEdges = 0, numArcs = 0;
      for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
        ++numEdges;
        numArcs += it.data()->is3DArc();
      }
      EXPECT_EQ(numEdges, test.numEdges);
      EXPECT_EQ(numArcs, test.numArcs);
      EXPECT_TRUE(face->getFirstLoop()->isCCW());
      Envelope covered;
      ASSERT_EQ(face->getEnvelope(&covered), ERR_SUCCESS);
      EXPECT_TRUE(almostEqual(covered[0][0], test.low.u) && almostEqual(covered[1][0], test.high.u));
      UV start;
      face->getFirstLoop()->first()->getEndUV(0, 0, start);
      // The loop starts at the same corner, low u and high v, in the four combinations.
      EXPECT_EQ(start, UV(test.low.u, test.high.v));
    }
  }
}

TEST(EnvelopeFaceTest, RefusalsLeaveSurfaceAndGeometryAlone) {
  Geometry geom{TessEpsCntrl()};
  Arr<EdgeHist const*> threeHists(3);
  Envelope const box(UV(0, 0), UV(7, 1));
  // The box is 7 wide: more than a turn of the cylinder, about 6.28, and beyond the profiles of
  // the ruled surface, which end at 1. Three histories don't fit the four sides of a plane's box.
  struct {
    Owner<Surface> surface;
    Envelope const* envelope;
    Arr<EdgeHist const*> const* hists;
    char const* report;
  } cases[] = {
      {Owner<Surface>(new CylSurf(X, Y, Z, ORIGIN, 1)), &box, nullptr, nullptr},
      {makeRuled(), &box, nullptr, nullptr},
      {Owner<Surface>(new Plane), nullptr, nullptr, "Invalid input for makeFaceForEnvelope"},
      {Owner<Surface>(new Plane), &box, &threeHists, "Invalid number of edge histories for makeFaceForEnvelope"}};
  for (auto& test : cases) {
    DbgReportCapture const reports;
    EXPECT_FALSE(makeFaceForEnvelope(test.surface, &geom, test.envelope, nullptr, test.hists));
    // Cases without a report text are not checked for reports.
    if (test.report) EXPECT_EQ(reports.count(test.report), 1);
    EXPECT_TRUE(test.surface);
  }
  EXPECT_TRUE(geom.m_faces.empty());
}

TEST(EnvelopeFaceTest, PlanesGetTurnedAxes) {
  Plane const plane(X, Y, XYZ(3, 4, 5));
  Owner<Surface> surface;
  EXPECT_EQ(getReparamSurfaceForPlane(&plane, 0, 0, surface), ERR_SUCCESS);
  // With both angles zero nothing has to be turned, so the call succeeds without making a surface.
  EXPECT_FALSE(surface);
  ASSERT_EQ(getReparamSurfaceForPlane(&plane, HALF_PI, PI / 6, surface), ERR_SUCCESS);
  XYZ pnt;
  surface->evaluate(UV(2, 3), pnt);
  // The u axis is turned from X by 90 degrees to (0, 1), the v axis from Y by 30 degrees towards X
  // to (0.5, 0.866). From the origin (3, 4, 5), two steps along u and three along v lead to about
  // (4.5, 8.598, 5).
  EXPECT_NEAR(vecDist(pnt, XYZ(3 + 3 * 0.5, 4 + 2 + 3 * std::sqrt(0.75), 5)), 0, 1e-9);
}

}
