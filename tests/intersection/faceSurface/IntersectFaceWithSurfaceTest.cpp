#include "intersection/faceSurface/IntersectFaceWithSurface.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleSolids.h"

namespace {

TessEpsCntrl const TOLS;
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

Arr<FaceSurfXSeg> intersect(Face const& face, Surface const& surface,
                            IntersectFaceWithSurfaceOptions const& options = {}) {
  Arr<FaceSurfXSeg> xSegs;
  EXPECT_EQ(intersectFaceWithSurface(face, surface, TOLS, &xSegs, &options), ERR_SUCCESS);
  return xSegs;
}

XYZ getPnt(Face const& face, FaceSurfXSeg const& xSeg, int i) {
  XYZ pnt;
  face.evaluate(xSeg.m_edgePnts[i][0], pnt);
  return pnt;
}
XYZ getStart(Face const& face, FaceSurfXSeg const& xSeg) { return getPnt(face, xSeg, 0); }
XYZ getEnd(Face const& face, FaceSurfXSeg const& xSeg) { return getPnt(face, xSeg, xSeg.m_edgePnts.size() - 1); }

// What holds for every piece: it lies on the surface, joins the boundary points that it names and runs along the cross
// product of the normals.
void checkXSeg(Face const& face, Surface const& surface, FaceSurfXSeg const& xSeg) {
  int const n = xSeg.m_edgePnts.size();
  ASSERT_GE(n, 2);
  EXPECT_TRUE(xSeg.isOriented());
  for (int i = 0; i < n; ++i) {
    XYZ onSurface;
    surface.evaluate(xSeg.m_edgePnts[i][1], onSurface);
    EXPECT_LT(vecDist(getPnt(face, xSeg, i), onSurface), TOLS.getVertexEps());
  }
  for (int const end : {0, 1}) {
    XYZ onEdge;
    PntOnEdge const& pnt = xSeg.getPntOnEdge(end);
    ASSERT_GE(pnt.m_pEdge->getSide(&face), 0);
    EXPECT_EQ(pnt.m_pEdge->evalxyz(pnt.m_edgeParam, onEdge, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_LT(vecDist(onEdge, getPnt(face, xSeg, end * (n - 1))), 3 * TOLS.getVertexEps());
  }
  XYZ faceNormal, surfaceNormal, along;
  int const middle = n / 2;
  face.evaluate(xSeg.m_edgePnts[middle][0], nullptr, nullptr, nullptr, faceNormal);
  surface.evaluate(xSeg.m_edgePnts[middle][1], nullptr, nullptr, nullptr, surfaceNormal);
  vecCross(faceNormal, surfaceNormal, along);
  EXPECT_GT(vecDot(along, getPnt(face, xSeg, middle) - getPnt(face, xSeg, middle - 1)), 0);
}

TEST(IntersectFaceWithSurfaceTest, PlanesCutFacesWithHolesIntoTwoPointPieces) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Face const& face = *getFace(*sheet, 0);
  Plane const plane(Y, XYZ(0, 2, 0));
  for (bool const flip : {false, true}) {
    Arr<FaceSurfXSeg> const xSegs =
        intersect(face, plane, IntersectFaceWithSurfaceOptions().setFlipSurfaceNormal(flip));
    ASSERT_EQ(xSegs.size(), 2);
    for (FaceSurfXSeg const& xSeg : xSegs) {
      EXPECT_EQ(xSeg.m_edgePnts.size(), 2);
      // Up and to +y: the curve runs to -x.
      XYZ const along = getEnd(face, xSeg) - getStart(face, xSeg);
      EXPECT_LT(vecDist(along, X * (flip ? 1 : -1)), 1e-9);
    }
  }
  EXPECT_TRUE(intersect(face, Plane(Y, XYZ(0, 5, 0))).empty());
  // Along an edge, and through one corner only.
  EXPECT_EQ(intersect(face, Plane(Y, XYZ(0, 4, 0))).size(), 1);
  EXPECT_EQ(intersect(face, Plane(XYZ(1, 1, 0), XYZ(0, 0, 0))).size(), 0);
  // From corner to corner, where two corners of the hole lie on the line.
  EXPECT_EQ(intersect(face, Plane(XYZ(1, -1, 0), XYZ(0, 0, 0))).size(), 2);
}

TEST(IntersectFaceWithSurfaceTest, CirclesStartAndEndAtTheBoundary) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({-2, -2}, {2, 2})});
  Face const& face = *getFace(*sheet, 0);
  struct {
    XYZ centre;
    double radius;
    int numCurves;
    double length;
  } const cases[] = {
      {{2, 0, 0}, 1, 1, PI},                                          // half a circle
      {{0, 0, 0}, 1, 0, 0},                                           // never meets the boundary
      {{1, 0, 0}, 1, 0, 0},                                           // touches it once
      {{2, 2, 0}, 1, 1, HALF_PI},                                     // around a corner
      {{0, 0, 0}, 2, 4, 4 * PI},                                      // touches each side
      {{0, 0, 0}, 2.5, 4, 2.5 * 4 * (HALF_PI - 2 * std::acos(0.8))},  // around all corners
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.radius);
    OwnerArr<GCurve> curves;
    ASSERT_EQ(intersectFaceWithSurfaceToCurves(face, CylSurf(X, Y, Z, c.centre, c.radius), TOLS, curves), ERR_SUCCESS);
    EXPECT_EQ(curves.size(), c.numCurves);
    double length = 0;
    for (int i = 0; i < curves.size(); ++i) {
      EXPECT_EQ(curves[i]->curveType(), GCT_ARC);
      length += curves[i]->lengthSlowlyComputed();
    }
    EXPECT_NEAR(length, c.length, 1e-6);
  }
}

// New edges are numbered in the order of the pieces: from the last one where the circle also touches a corner, here (3, 4).
TEST(IntersectFaceWithSurfaceTest, PiecesKeepTheirOrder) {
  for (double const corner : {3.0, 2.9}) {
    SCOPED_TRACE(corner);
    Owner<Geometry> const sheet =
        makeSheet({{{0, 0}, {6, 0}, {6, 1}, {corner, 1}, {corner, 4}, {1, 4}, {1, 6}, {0, 6}}});
    Face const& face = *getFace(*sheet, 0);
    Arr<FaceSurfXSeg> const xSegs = intersect(face, CylSurf(X, Y, Z, XYZ(), /*radius=*/5));
    ASSERT_EQ(xSegs.size(), 2);
    EXPECT_NEAR(getStart(face, xSegs[0]).x, corner == 3 ? 1 : 5, 1e-9);
  }
}

// Where the cylinders touch at (-1, 0, 1), inside the face, the pieces cross, and their orientation turns round.
TEST(IntersectFaceWithSurfaceTest, PiecesMayCross) {
  Owner<Surface> wall(new CylSurf(X, Y, Z, XYZ(), /*radius=*/1));
  Owner<Geometry> const patch = makePatch(std::move(wall), {PI - 0.5, 0}, {PI + 0.5, 2});
  Arr<FaceSurfXSeg> const xSegs = intersect(*getFace(*patch, 0), CylSurf(Z, X, Y, XYZ(2, 0, 1), /*radius=*/3));
  EXPECT_EQ(xSegs.size(), 2);
}

TEST(IntersectFaceWithSurfaceTest, OptionsLeavePiecesOut) {
  // An L with the inner corner at (1, 1): the plane x = 1 runs along one of its edges and on through the face.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}});
  Face const& face = *getFace(*sheet, 0);
  Plane const plane(X, XYZ(1, 0, 0));
  using Options = IntersectFaceWithSurfaceOptions;
  for (bool const omit : {false, true}) {
    Arr<FaceSurfXSeg> const xSegs = intersect(face, plane, Options().setOmitXSegsCoincWithEdges(omit));
    ASSERT_EQ(xSegs.size(), omit ? 1 : 2);
    EXPECT_LT(vecDist(getStart(face, xSegs[0]), XYZ(1, 0, 0)), 1e-9);
    EXPECT_LT(vecDist(getEnd(face, xSegs[0]), XYZ(1, 1, 0)), 1e-9);
  }

  // The cylinder touches the face along x = 1.
  CylSurf const touching(Y, Z, X, XYZ(0, 0.5, 1), 1);
  EXPECT_EQ(intersect(face, touching).size(), 1);
  EXPECT_EQ(intersect(face, touching, Options().setOmitTangentialXSegs(true)).size(), 0);
  EXPECT_EQ(intersect(face, plane, Options().setOmitTangentialXSegs(true)).size(), 2);

  // The corner of a hole touches the line, which is cut there or not.
  Owner<Geometry> const holed = makeSheet({makeRectangle({0, 0}, {4, 4}), {{2, 2}, {1, 3}, {3, 3}}});
  Plane const line(Y, XYZ(0, 2, 0));
  EXPECT_EQ(intersect(*getFace(*holed, 0), line).size(), 2);
  EXPECT_EQ(intersect(*getFace(*holed, 0), line, Options().setDontSplitAtInteriorPoints(true)).size(), 1);
}

// The edge y = 0 of the saddle z = xy lies in the plane z = 0, and so does the line x = 0, which crosses it in a tangency.
TEST(IntersectFaceWithSurfaceTest, CurvesLeaveEdgesThatLieInTheSurface) {
  for (bool const isReversed : {false, true}) {
    GLine const front(XYZ(-1, 0, 0), XYZ(1, 0, 0)), back(XYZ(-1, 1, -1), XYZ(1, 1, 1));
    Owner<Surface> saddle(new RuledSurf(&front, &back));
    if (isReversed) saddle->reverseOrientation();
    Geometry geom{TOLS};
    Envelope const box(UV(0, 0), UV(1, 1));
    Face* const face = makeFaceForEnvelope(saddle, &geom, &box);
    ASSERT_TRUE(face);
    Plane const plane(Z, XYZ());
    EXPECT_EQ(intersect(*face, plane).size(), 3);
    Arr<FaceSurfXSeg> const xSegs =
        intersect(*face, plane, IntersectFaceWithSurfaceOptions().setOmitXSegsCoincWithEdges(true));
    ASSERT_EQ(xSegs.size(), 1);
    checkXSeg(*face, plane, xSegs[0]);
    EXPECT_NEAR(std::abs(getStart(*face, xSegs[0]).y - getEnd(*face, xSegs[0]).y), 1, 1e-4);
  }
}

// How often the plane passes through the outline of a parameter box.
int countCrossings(Face const& face, Plane const& plane, SurfaceKind const& kind) {
  constexpr int NUM_SAMPLES = 2000;
  std::vector<UV> const outline = divideSides(makeRectangle(kind.lo, kind.hi), NUM_SAMPLES);
  std::vector<bool> isAbove;
  for (UV const& uv : outline) {
    XYZ pnt;
    face.evaluate(uv, pnt);
    isAbove.push_back(vecDot(pnt - XYZ(plane.getOrigin()), plane.getNorm()) > 0);
  }
  int count = isAbove.front() != isAbove.back();
  for (std::size_t i = 1; i < isAbove.size(); ++i) count += isAbove[i] != isAbove[i - 1];
  return count;
}

TEST(IntersectFaceWithSurfaceTest, EveryKindOfSurfaceIsCutByPlanes) {
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    Geometry geom{TOLS};
    Owner<Surface> surface = kind.make();
    Envelope const box(kind.lo, kind.hi);
    surface->setEnvelope(box);
    Face* const face = makeFaceForEnvelope(surface, &geom, &box);
    ASSERT_TRUE(face);
    XYZ inside;
    face->evaluate(UV((UV(kind.lo) + UV(kind.hi)) * 0.5), inside);
    for (XYZ const& normal : {XYZ(1, 0.3, 0.2), XYZ(-0.2, 1, 0.45), XYZ(0.15, -0.3, 1)}) {
      SCOPED_TRACE(kind.name + " " + std::to_string(normal.x));
      Plane const plane(normal, inside);
      Arr<FaceSurfXSeg> const xSegs = intersect(*face, plane);
      EXPECT_EQ(xSegs.size(), countCrossings(*face, plane, kind) / 2);
      for (FaceSurfXSeg const& xSeg : xSegs) checkXSeg(*face, plane, xSeg);
    }
  }
}

TEST(IntersectFaceWithSurfaceTest, BadInputIsRefused) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Face const& face = *getFace(*sheet, 0);
  EXPECT_EQ(intersectFaceWithSurface(face, Plane(), TOLS, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(intersectFaceWithSurface_DEBUG(face, Plane(), TOLS, nullptr), ERR_BAD_ARGUMENTS);
  Arr<FaceSurfXSeg> xSegs;
  SurfRev const withoutProfile;
  EXPECT_EQ(intersectFaceWithSurface(face, withoutProfile, TOLS, &xSegs), ERR_FAILURE);
}

}
