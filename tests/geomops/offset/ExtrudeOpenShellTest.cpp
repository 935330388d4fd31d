/*
 * Checks that extrudeOpenShell turns an open shell into a closed solid, made of the shell, its
 * moved copy and side faces along the border. The tests take the border chains before the
 * extrusion, because afterwards there is no border left, and then use those edges to find the new
 * sides. Besides counts and volumes they check the history recorded for the new faces and edges,
 * and that refused shells stay as they were.
 */
#include "geomops/offset/ExtrudeOpenShell.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/SampleDisc.h"
#include "geomops/planeCut/SampleHalf.h"
#include "geomops/shells/EdgeOnFace.h"
#include "geomops/shells/GeomOrientation.h"
#include "history/HistTypes.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

Owner<Geometry> makeFrame() { return makeSheet({makeRectangle({0, 0}, {2, 3}), makeHole({0.5, 0.5}, {1, 1})}); }

// A floor and a wall.
Owner<Geometry> makeCorner() {
  return makePolyhedron({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 1}, {1, 1, 1}},
                        {{{0, 1, 2, 3}}, {{1, 4, 5, 2}}});
}

// Half of the wall of a cylinder, from the x axis to the x axis.
Owner<Geometry> makeHalfShell() {
  Owner<Geometry> geom = makeCylinder();
  // Goes from the highest index down, so that a removal can't shift the index of a face still to
  // be removed.
  for (int i : {3, 2, 1}) geom->removeFace(getFace(*geom, i), /*makeInactive=*/false);
  return geom;
}

Arr<Arr<EdgeOnFace>> getBoundaryChains(Geometry* geom) {
  Arr<Arr<EdgeOnFace>> chains;
  EXPECT_EQ(getShellBoundary(geom, &chains, /*backwards=*/true), ERR_SUCCESS);
  return chains;
}

bool pointsOut(Geometry const& geom) {
  bool result = false;
  EXPECT_EQ(computeGeomOrientation(&geom, &result), ERR_SUCCESS);
  return result;
}

}

TEST(ExtrudeOpenShell, ShellsBecomeSolids) {
  Owner<Geometry> const frame = makeFrame(), corner = makeCorner(), halfShell = makeHalfShell();
  struct Case {
    char const* name;
    Geometry const* shell;
    XYZ dir;
    double distance;
    int numChains, numFaces, numEdges;
    double volume;
  };
  // The direction is scaled to unit length: (1, 0, 1) by the root of 2 moves by (1, 0, 1). The
  // frame has the area 6 - 0.25 = 5.75 and gains the height 1. The corner moves by (-0.1, 0, 0.1),
  // which adds 0.1 over the floor and 0.1 along the wall. The frame's 8 border edges give 8 sides,
  // hence 1 + 1 + 8 = 10 faces and 8 + 8 + 8 = 24 edges.
  Case const cases[] = {
      {"frame, at a slant", frame.get(), {1, 0, 1}, std::sqrt(2.0), 2, 10, 24, 5.75},
      {"frame, downwards", frame.get(), {0, 0, 2}, -1, 2, 10, 24, 5.75},
      {"corner", corner.get(), {-1, 0, 1}, 0.1 * std::sqrt(2.0), 1, 10, 20, 0.2},
      {"half shell", halfShell.get(), {0, 1, 0}, 0.5, 1, 6, 12, 1},
      {"half shell, inwards", halfShell.get(), {0, 1, 0}, -0.5, 1, 6, 12, 1},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedBody const body(*c.shell);
    Geometry* const geom = body.m_geom.get();
    Arr<Arr<EdgeOnFace>> const chains = getBoundaryChains(geom);
    EXPECT_EQ(chains.size(), c.numChains);
    crs::Map<Face const*, Face*> topFaces;
    ASSERT_EQ(extrudeOpenShell(c.dir, c.distance, geom, &topFaces, /*adjustTangentSides=*/false, 7), ERR_SUCCESS);
    EXPECT_TRUE(getBoundaryChains(geom).empty());
    // The extrusion works on the copy in the body, so the shell of the case still has its first
    // number of faces to compare with.
    EXPECT_EQ(static_cast<int>(topFaces.size()), c.shell->getNumActiveFaces());
    EXPECT_EQ(geom->getNumActiveFaces(), c.numFaces);
    EXPECT_EQ(geom->allEdgeCount(), c.numEdges);
    EXPECT_TRUE(geom->validate(GVT_SOLID));
    double volume = 0;
    EXPECT_EQ(geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    EXPECT_NEAR(volume, c.volume, 1e-8);

    Edge const* const border = chains[0][0].m_pEdge;
    // Before the extrusion this edge had a face on one side only. The other one is now the side
    // face that was built on it.
    Face const* const side = border->getOtherFace(chains[0][0].m_pFace);
    FaceHist sideHist;
    ASSERT_EQ(body.m_generator.getFaceHistForId(side->getTag(), &sideHist), ERR_SUCCESS);
    EXPECT_EQ(sideHist, FaceHist(ExtrusionOfCurve, border->getTag(), 7));
    // The edge before the border edge, going round the side face, is an upright. Across it lies
    // the neighbouring side, where the edge before the upright is the previous border edge. The
    // upright's history names both border edges, in that order.
    Edge const* const upright = border->prev(side);
    int const tagBefore = upright->prev(upright->getOtherFace(side))->getTag();
    EdgeHist uprightHist;
    ASSERT_EQ(body.m_generator.getEdgeHistForId(upright->getTag(), &uprightHist), ERR_SUCCESS);
    EXPECT_EQ(uprightHist, EdgeHist(CurveProjConnection, tagBefore, border->getTag(), -1));

    EXPECT_TRUE(pointsOut(*geom));
    geom->flipOrientation();
    EXPECT_FALSE(pointsOut(*geom));
  }
}

TEST(ExtrudeOpenShell, BorderOfOneClosedEdgeGetsTwoSides) {
  TaggedBody const body(*makeDisc());
  ASSERT_EQ(extrudeOpenShell(XYZ(0, 0, 1), 0.5, body.m_geom.get(), nullptr, /*adjustTangentSides=*/false, 7),
            ERR_SUCCESS);
  // The single border edge is divided between two sides, which with the bottom and the top makes
  // four faces. The disc has the radius 1, so the volume is 0.5 times pi.
  EXPECT_EQ(body.m_geom->getNumActiveFaces(), 4);
  expectSolid(*body.m_geom, 0.5 * PI);
}

// The extrusion runs along the shell at its straight borders, and nowhere else would a side face hold them moved too.
TEST(ExtrudeOpenShell, AdjustedSidesHoldTangentBordersBeforeAndAfterTheMove) {
  TaggedBody const body(*makeHalfShell());
  Arr<Arr<EdgeOnFace>> const chains = getBoundaryChains(body.m_geom.get());
  // The vector has the length 0.5, the same as the distance, so it is exactly the move and can be
  // added to points below.
  XYZ const offset(0, 0.5, 0);
  ASSERT_EQ(extrudeOpenShell(offset, 0.5, body.m_geom.get(), nullptr, /*adjustTangentSides=*/true, 7), ERR_SUCCESS);
  expectSolid(*body.m_geom, 1, 1e-8);
  for (EdgeOnFace const& place : chains[0]) {
    // The side exists only after the extrusion, while the chain that leads to it had to be taken
    // before.
    Face const* const side = place.m_pEdge->getOtherFace(place.m_pFace);
    for (double const t : {0.0, 0.3, 1.0}) {
      XYZ pnt;
      ASSERT_EQ(place.m_pEdge->evalxyz(t, place.m_pFace, pnt, nullptr, nullptr), ERR_SUCCESS);
      for (XYZ const& held : {pnt, pnt + offset}) {
        UV uv;
        // Starts far above the limit, so that a projection that doesn't set it is noticed.
        double dist = 1;
        EXPECT_EQ(side->projectPntToSurf(held, uv, &dist), ERR_SUCCESS);
        EXPECT_LT(dist, 1e-9);
      }
    }
  }
}

TEST(ExtrudeOpenShell, UnusableShellsStayAsTheyAre) {
  Owner<Geometry> const frame = makeFrame(), corner = makeCorner(), stairs = makeCorner(), halfShell = makeHalfShell(),
                        box = makeBox();
  Geometry empty{TessEpsCntrl()};
  // Only this corner is two-sided. The stairs are the same shape without the flag and so reach the
  // check of the direction.
  getFace(*corner, 1)->setFlag(GF_TWO_SIDED, true);
  XYZ const up(0, 0, 1);
  struct Case {
    Geometry* shell;
    XYZ dir;
    double distance;
    Err err;
    char const* message;
  };
  // The direction is tangent to the half shell where its normal is at 135 degrees. On the stairs
  // no face is tangent, but (2, 0, 1) leaves the floor by its front and the wall, whose normal is
  // -x, by its back, which is refused with the same message.
  Case const cases[] = {
      {nullptr, up, 1, ERR_BAD_ARGUMENTS, "Invalid input for extrudeOpenShell."},
      {frame.get(), {0, 0, 0}, 1, ERR_FAILURE, "Zero extrusion vector passed to extrudeOpenShell."},
      {frame.get(), up, 1e-9, ERR_BAD_ARGUMENTS, "Zero extrusion distance for extrudeOpenShell."},
      {frame.get(), {1, 0, 1e-3}, 1, ERR_BAD_ARGUMENTS, "Extrusion direction is tangent to interior point of face."},
      {halfShell.get(), {1, 1, 1}, 1, ERR_BAD_ARGUMENTS, "Extrusion direction is tangent to interior point of face."},
      {stairs.get(), {2, 0, 1}, 1, ERR_BAD_ARGUMENTS, "Extrusion direction is tangent to interior point of face."},
      {&empty, up, 1, ERR_BAD_ARGUMENTS, "Empty geometry passed to extrudeOpenShell."},
      {corner.get(), up, 1, ERR_BAD_ARGUMENTS, "at least one of which is two-sided."},
      {box.get(), -up, 1, ERR_BAD_ARGUMENTS, "Cannot extrude a solid."},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.message);
    DbgReportCapture const reports;
    EXPECT_EQ(extrudeOpenShell(c.dir, c.distance, c.shell, nullptr, /*adjustTangentSides=*/false, 7), c.err);
    EXPECT_EQ(reports.count(c.message), 1);
  }
  // A refused call must leave the shell alone: the box isn't turned round, and the frame has the 4
  // outer and 4 inner edges it began with.
  EXPECT_TRUE(pointsOut(*box));
  EXPECT_EQ(frame->allEdgeCount(), 8);
}
