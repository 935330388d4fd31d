/*
 * Asks faces whether points lie inside, outside or on the boundary, and where a point well inside
 * can be found. Queries take parameters or a point in space that is first projected onto the face.
 * They can also fill a box of parameters around the point, low corner first, which a caller may
 * pass on to later queries to shorten them.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

// Counterclockwise, as outer loops and islands run.
std::vector<UV> makeSquare(double half) { return {{-half, -half}, {half, -half}, {half, half}, {-half, half}}; }
// Clockwise, so that the loop bounds a hole.
std::vector<UV> makeHole(double half) { return {{-half, -half}, {-half, half}, {half, half}, {half, -half}}; }

// Expects the query itself to succeed and returns only the state.
PntWithinState getState(Face const* face, UV const& uv, double tol, bool usePolygon = false, bool outerOnly = false) {
  PntWithinState state = PNT_OUTSIDE;
  EXPECT_EQ(face->isPntWithinFace(uv, tol, &state, nullptr, nullptr, outerOnly, nullptr, usePolygon), ERR_SUCCESS);
  return state;
}

// An island in the hole of a square.
TEST(FaceContainmentTest, NestedLoopsAlternate) {
  Owner<Geometry> const geom = makeSheet({makeSquare(9), makeHole(6), makeSquare(3)});
  Face const* const face = getFace(*geom, 0);
  struct {
    double u;
    // With outerOnly the hole and the island don't count, so every point closer than 9 is inside.
    PntWithinState state, outerOnly;
  } const cases[] = {{1, PNT_INSIDE, PNT_INSIDE},
                     {3.0005, PNT_ON_BOUNDARY, PNT_INSIDE},
                     {5, PNT_OUTSIDE, PNT_INSIDE},
                     {8, PNT_INSIDE, PNT_INSIDE},
                     {10, PNT_OUTSIDE, PNT_OUTSIDE}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.u);
    EXPECT_EQ(getState(face, UV(test.u, 0), 0.001), test.state);
    EXPECT_EQ(getState(face, UV(test.u, 0), 0.001, /*usePolygon=*/false, /*outerOnly=*/true), test.outerOnly);
    if (test.state == PNT_ON_BOUNDARY) continue;  // which polygons don't know
    EXPECT_EQ(getState(face, UV(test.u, 0), 0.001, /*usePolygon=*/true), test.state);
  }
  // A face without loops has no boundary and contains every point of its surface.
  Face const unbounded(nullptr, new Plane, nullptr, false);
  EXPECT_EQ(getState(&unbounded, UV(1000, 0), 0.001), PNT_INSIDE);
}

TEST(FaceContainmentTest, BoundaryPointsNameTheirEdge) {
  Owner<Geometry> const geom = makeBox({4, 4, 4});
  Face const* const top = getFace(*geom, 1);
  PntWithinState state = PNT_OUTSIDE;
  Edge const* edge = nullptr;
  double param = -1;
  bool isOnFace = true;
  UV uv;
  // The point floats 3 above the top at z = 4. Its state is that of its projection (4, 1, 4),
  // while isOnFace tells that it isn't on the surface.
  ASSERT_EQ(top->pntxyzWithinFace(XYZ(4, 1, 7), TessEpsCntrl(), &state, &edge, &param, uv, &isOnFace), ERR_SUCCESS);
  EXPECT_EQ(state, PNT_ON_BOUNDARY);
  EXPECT_FALSE(isOnFace);
  ASSERT_TRUE(edge);
  XYZ pnt;
  ASSERT_EQ(edge->evalxyz(param, pnt, nullptr, nullptr), ERR_SUCCESS);
  EXPECT_NEAR(vecDist(pnt, XYZ(4, 1, 4)), 0, 1e-9);

  DbgReportCapture const reports;
  // Here the edge is asked for without a place for the parameter on it.
  EXPECT_EQ(top->isPntWithinFace(uv, 0.001, &state, &edge), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for Face::isPntWithinFace"), 1);
}

// What one query has found to be inside spares the next ones the walk along the boundary.
TEST(FaceContainmentTest, InsideBoxesAreTakenAtTheirWord) {
  Owner<Geometry> const geom = makeSheet({{UV(0, 0), UV(4, 0), UV(4, 4), UV(0, 4)}});
  // A low corner above the high one marks the box as empty, so the first query has to walk the
  // boundary and then fill it.
  double box[2][2] = {{1, 1}, {-1, -1}};  // not set yet
  PntWithinState state = PNT_OUTSIDE;
  auto const ask = [&](XYZ const& pnt) {
    EXPECT_EQ(getFace(*geom, 0)->pntxyzWithinFace(pnt, TessEpsCntrl(), &state, nullptr, nullptr, nullptr, nullptr,
                                                  /*outerLoopsOnly=*/false, box),
              ERR_SUCCESS);
    return state;
  };
  EXPECT_EQ(ask(XYZ(1, 2, 0)), PNT_INSIDE);
  ASSERT_LT(box[0][0], box[1][0]);
  EXPECT_TRUE(box[0][0] >= 0 && box[1][0] <= 4 && box[0][1] >= 0 && box[1][1] <= 4);
  EXPECT_EQ(ask(XYZ((box[0][0] + box[1][0]) / 2, (box[0][1] + box[1][1]) / 2, 0)), PNT_INSIDE);
  // Lying outside the box proves nothing, so this point needs the full test again.
  EXPECT_EQ(ask(XYZ(5, 2, 0)), PNT_OUTSIDE);
}

// A box from one point answers for the points around it, and never for one in the hole.
TEST(FaceContainmentTest, InsideBoxStaysInside) {
  Owner<Geometry> const geom = makeSheet({makeSquare(9), makeHole(3)});
  Face const* const face = getFace(*geom, 0);
  for (bool usePolygon : {false, true}) {
    double box[2][2] = {{1, 1}, {-1, -1}};
    PntWithinState state = PNT_OUTSIDE;
    ASSERT_EQ(face->isPntWithinFace(UV(6, 0), 0.001, &state, nullptr, nullptr, false, box, usePolygon), ERR_SUCCESS);
    EXPECT_EQ(state, PNT_INSIDE);
    EXPECT_TRUE(box[0][0] < 6 && box[1][0] > 6 && box[0][1] < 0 && box[1][1] > 0);
    // The corners are pulled in by 0.01, more than the tolerance of 0.001, since a box may reach
    // right up to the boundary and its exact corners could then count as lying on it.
    for (double const u : {box[0][0] + 0.01, box[1][0] - 0.01})
      for (double const v : {box[0][1] + 0.01, box[1][1] - 0.01})
        EXPECT_EQ(getState(face, UV(u, v), 0.001, usePolygon), PNT_INSIDE) << u << ' ' << v;
  }
}

TEST(FaceContainmentTest, EnvelopeBoundsEnvelopeFaces) {
  Owner<Geometry> const geom = makeSheet({makeSquare(9)});
  Face* const face = getFace(*geom, 0);
  // The flag lets the envelope stand for the boundary, here -9 to 9 in both directions.
  face->m_faceFlags |= FF_ENVELOPE_FACE;
  struct {
    double u;
    PntWithinState state;
    double boxHigh;
  } const cases[] = {
      {8.98, PNT_INSIDE, 9}, {8.995, PNT_ON_BOUNDARY, 9}, {9.005, PNT_ON_BOUNDARY, 9.005}, {9.02, PNT_OUTSIDE, 1e30}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.u);
    PntWithinState state = PNT_OUTSIDE;
    // Left unset on purpose: these queries only write the box, unlike those that read an earlier
    // answer from it.
    double box[2][2];
    EXPECT_EQ(face->isPntWithinFace(UV(test.u, 0), 0.01, &state, nullptr, nullptr, false, box), ERR_SUCCESS);
    EXPECT_EQ(state, test.state);
    EXPECT_EQ(box[1][0], test.boxHigh);
  }
}

TEST(FaceContainmentTest, TestPointIsTakenFarFromTheBoundary) {
  Owner<Geometry> const geom = makeSheet({makeSquare(1)}), strip = makeSheet({{{0, 0}, {9, 0}, {9, 0.01}, {0, 0.01}}});
  XYZ pnt;
  UV uv;
  ASSERT_EQ(getFace(*geom, 0)->getTestPntInsideFace(0.01, pnt, uv), ERR_SUCCESS);
  // The point lies 0.32 inwards from (0, -1), the middle of the lower side.
  EXPECT_TRUE(almostEqual(pnt, XYZ(0, -0.68, 0)));
  // The strip is only as wide as the tolerance, so no point keeps clear of both long sides.
  EXPECT_EQ(getFace(*strip, 0)->getTestPntInsideFace(0.01, pnt, uv), ERR_FAILURE);

  // The shell of a cylinder: every edge but the last fails there when the parameters of the other face are taken.
  Owner<Geometry> const cylinder = makeCylinder(2, 3);
  Face const* const shell = getFace(*cylinder, 0);
  ASSERT_EQ(shell->getTestPntInsideFace(0.01, pnt, uv), ERR_SUCCESS);
  EXPECT_TRUE(almostEqual(pnt, XYZ(0, 2, 0.32)));
}

}
