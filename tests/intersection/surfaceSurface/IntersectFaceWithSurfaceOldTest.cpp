/*
 * Compares two algorithms that cut a face with a surface, intersectFaceWithSurface_V0 and
 * intersectFaceWithSurface, and expects the same pieces from both. checkAgreement() runs them with
 * the surface's normal as it is and flipped, then pairs the pieces by the places of their ends.
 * The tests supply a flat sheet with a hole, a face for each kind of surface, a face with an edge
 * in the cutting surface and one that starts at an apex.
 */
#include "intersection/surfaceSurface/IntersectFaceWithSurfaceOld.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "faceops/construction/EnvelopeFace.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

TessEpsCntrl const TOLS;
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

XYZ getEnd(Face const& face, FaceSurfXSeg const& xSeg, int end) {
  XYZ pnt;
  face.evaluate((end == 0 ? xSeg.m_edgePnts.front() : xSeg.m_edgePnts.back())[0], pnt);
  return pnt;
}

// Both algorithms find the same pieces, in any order.
void checkAgreement(Face const& face, Surface const& surface, int numExpected) {
  for (bool const flip : {false, true}) {
    SCOPED_TRACE(flip ? "flipped" : "");
    Arr<FaceSurfXSeg> oldXSegs, xSegs;
    IntersectFaceWithSurfaceOptions const options = IntersectFaceWithSurfaceOptions().setFlipSurfaceNormal(flip);
    EXPECT_EQ(intersectFaceWithSurface_V0(face, surface, TOLS, &oldXSegs, flip), ERR_SUCCESS);
    EXPECT_EQ(intersectFaceWithSurface(face, surface, TOLS, &xSegs, &options), ERR_SUCCESS);
    EXPECT_EQ(oldXSegs.size(), numExpected);
    ASSERT_EQ(oldXSegs.size(), xSegs.size());
    for (FaceSurfXSeg const& xSeg : xSegs) {
      // Start is compared with start and end with end, so a piece that runs the other way does not
      // match. Exactly one partner is wanted, which also rules out duplicates.
      EXPECT_EQ(std::count_if(oldXSegs.begin(), oldXSegs.end(),
                              [&](FaceSurfXSeg const& oldXSeg) {
                                return vecDist(getEnd(face, xSeg, 0), getEnd(face, oldXSeg, 0)) < 1e-4 &&
                                       vecDist(getEnd(face, xSeg, 1), getEnd(face, oldXSeg, 1)) < 1e-4;
                              }),
                1);
    }
  }
}

TEST(IntersectFaceWithSurfaceOldTest, FindsWhatThePresentAlgorithmFinds) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Face const& face = *getFace(*sheet, 0);
  checkAgreement(face, Plane(Y, XYZ(0, 2, 0)), 2);
  checkAgreement(face, Plane(XYZ(1, 2, 0), XYZ(2, 2, 0)), 2);
  checkAgreement(face, Plane(Y, XYZ(0, 5, 0)), 0);
  checkAgreement(face, Plane(Y, XYZ(0, 4, 0)), 1);                // along an edge
  checkAgreement(face, CylSurf(Y, Z, X, XYZ(0, 2, 0), 0.5), 4);   // two lines in four pieces
  // The circle meets the hole's edges y = 1 and y = 3 at x = 4 - sqrt(1.25) = 2.88, and the part
  // between them is lost.
  checkAgreement(face, CylSurf(X, Y, Z, XYZ(4, 2, 0), 1.5), 2);   // an arc across the hole
  checkAgreement(face, CylSurf(X, Y, Z, XYZ(0, 0, 0), 0.75), 1);  // around a corner
}

TEST(IntersectFaceWithSurfaceOldTest, CutsEveryKindOfSurface) {
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    SCOPED_TRACE(kind.name);
    Geometry geom{TOLS};
    Owner<Surface> surface = kind.make();
    Envelope const box(kind.lo, kind.hi);
    surface->setEnvelope(box);
    Face* const face = makeFaceForEnvelope(surface, &geom, &box);
    ASSERT_TRUE(face);
    XYZ inside;
    face->evaluate(UV((UV(kind.lo) + UV(kind.hi)) * 0.5), inside);
    // Passing through the middle of the face makes sure that the plane meets it. The number of
    // pieces is not known beforehand and is taken from the present algorithm.
    Plane const plane(XYZ(1, 0.3, 0.2), inside);
    Arr<FaceSurfXSeg> xSegs;
    ASSERT_EQ(intersectFaceWithSurface(*face, plane, TOLS, &xSegs), ERR_SUCCESS);
    checkAgreement(*face, plane, xSegs.size());
  }
}

// A tube that stands on a sphere with its lower edge.
TEST(IntersectFaceWithSurfaceOldTest, EdgesMayLieInTheSurface) {
  Geometry geom{TOLS};
  Owner<Surface> tube(new CylSurf(X, Y, Z, XYZ(), 2));
  Envelope const box(UV(0, 0), UV(2, 1));
  Face* const face = makeFaceForEnvelope(tube, &geom, &box);
  ASSERT_TRUE(face);
  // At height 0 the sphere's radius is sqrt(5 - 1) = 2, that of the tube, and above it is smaller,
  // so they share just the lower edge.
  GArc const profile(XYZ(0, 0, -1), std::sqrt(5.0), X, Z);
  checkAgreement(*face, *revolve(Frame(XYZ(), X, Y, Z), profile), 1);
  EXPECT_EQ(intersectFaceWithSurface_V0(*face, Plane(), TOLS, /*xSegs=*/nullptr, false), ERR_BAD_ARGUMENTS);
}

TEST(IntersectFaceWithSurfaceOldTest, PiecesStartAtAnApex) {
  Owner<Geometry> const sector = makePatch(Owner<Surface>(new ConeSurf(X, Y, Z, XYZ(), PI / 4)), UV(0, 0), UV(1.5, 1));
  // The plane holds the cone's axis at the angle 0.7, inside the sector's 0 to 1.5, and so cuts a
  // single ruling from the apex.
  checkAgreement(*getFace(*sector, 0), Plane(XYZ(std::sin(0.7), -std::cos(0.7), 0), XYZ()), 1);
}

}
