/*
 * Puts a different surface, or different plane parameters, under an existing face and checks that
 * the face does not move in space. The usual path is to record points and normals along the
 * boundary, call replaceSurface or reparamPlaneUV, and compare the boundary again. Parameters of
 * the edges may change completely; places, normals and loop structure may not. A replacement that
 * succeeds takes the new surface from the caller's Owner, a refused one leaves it there. The last
 * test covers a face whose loops can't all be carried over.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

// Compares index by index, so the order of the boundary points has to survive too. The assertion
// on the sizes leaves only this helper, not the test that calls it.
void expectSamePlace(std::vector<BoundaryPnt> const& found, std::vector<BoundaryPnt> const& expected) {
  ASSERT_EQ(found.size(), expected.size());
  for (size_t i = 0; i < found.size(); ++i) {
    EXPECT_TRUE(almostEqual(found[i].pnt, expected[i].pnt));
    EXPECT_TRUE(almostEqual(found[i].normal, expected[i].normal));
  }
}

TEST(FaceSurfaceReplacementTest, FacesStayInPlace) {
  Plane reversed;
  reversed.reverseOrientation();
  // The turned plane still has the normal +Z, since Y x -X = Z, but the mirrored one has Y x X =
  // -Z. There the face must make up for the opposite surface normal, because the boundary normals
  // are compared as well.
  struct {
    char const* name;
    Owner<Surface> surface;
  } cases[] = {{"copy", Owner<Surface>(new Plane)},
               {"reversed", reversed.copySurface()},
               {"turned and moved", Owner<Surface>(new Plane(Y, -X, XYZ(5, 6, 0)))},
               {"mirrored", Owner<Surface>(new Plane(Y, X, ORIGIN))}};
  for (auto& test : cases) {
    // The lower face of a box has neighbours, a sheet has none.
    for (bool const isBox : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << isBox);
      Owner<Geometry> const geom =
          isBox ? makeBox() : makeSheet({makeRectangle({1, 2}, {3, 5}), makeHole({2, 3}, {2.5, 4})});
      Face* const face = getFace(*geom, 0);
      std::vector<BoundaryPnt> const before = getBoundary(face);
      // The replacement consumes its surface and each case runs twice, so a copy is handed over.
      // The raw pointer is taken first, because the Owner is empty afterwards.
      Owner<Surface> surface = test.surface->copySurface();
      Surface const* const expected = surface.get();
      ASSERT_EQ(face->replaceSurface(&surface, /*updateEnvelopes=*/true), ERR_SUCCESS);
      // The face holds the very object it was given, not a copy.
      EXPECT_TRUE(!surface && face->getSurface() == expected);
      expectSamePlace(getBoundary(face), before);
      // The sheet must still have its hole; the face of the box has a single loop.
      EXPECT_EQ(face->getFirstLoop()->nextLoop() != nullptr, !isBox);
      EXPECT_TRUE(face->loopsOrientOk());
    }
  }
}

// The angles of the new surface start elsewhere, also within the face.
TEST(FaceSurfaceReplacementTest, RoundFacesStayInOnePiece) {
  for (double const turn : {0.0, 1.0, 2.0, 3.0, 4.0, 5.0, 6.0}) {
    SCOPED_TRACE(turn);
    // The patch covers the angles 0.5 to 3, or a full turn in the last case. With turn = 2 the new
    // zero direction falls inside it: the face then covers -1.5 to 1 and must not be split or
    // wrapped there.
    double const angle = turn == 6 ? TWO_PI : 2.5;
    Owner<Geometry> const sector =
        makePatch(Owner<Surface>(new CylSurf(X, Y, Z, ORIGIN, 2)), UV(0.5, 0), UV(0.5 + angle, 2));
    Face* const face = getFace(*sector, 0);
    std::vector<BoundaryPnt> const before = getBoundary(face);
    XYZ const x = X * std::cos(turn) + Y * std::sin(turn), y = Y * std::cos(turn) - X * std::sin(turn);
    Owner<Surface> surface(new CylSurf(x, y, Z, ORIGIN, 2));
    ASSERT_EQ(face->replaceSurface(&surface, /*updateEnvelopes=*/true), ERR_SUCCESS);
    expectSamePlace(getBoundary(face), before);
    // Radius 2 times height 2 times the angle, so 10 for an angle of 2.5. Negative areas are
    // allowed so that a face turned inside out would fail here.
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), 4 * angle, 1e-3);
  }
}

// Part of a torus. No affine map leads to the parameters of a profile that runs the other way.
TEST(FaceSurfaceReplacementTest, CurvedFacesStayInPlace) {
  double const range[2] = {-1, 1.5};
  GArc profile(X * 5, 2, X, Z, range);
  Geometry geom{TessEpsCntrl()};
  Owner<Surface> torus(new SurfRev(X, Y, Z, ORIGIN, &profile));
  // Lies inside the profile's range of -1 to 1.5, so the face is bounded by cuts and not by the
  // ends of the profile.
  Envelope const box(UV(0.5, -0.5), UV(2, 1));
  Face* const face = makeFaceForEnvelope(torus, &geom, &box);
  ASSERT_TRUE(face);
  std::vector<BoundaryPnt> const before = getBoundary(face);
  // The same arc run backwards gives the same torus in space with its second parameter reversed.
  profile.flip();
  Owner<Surface> other(new SurfRev(X, Y, Z, ORIGIN, &profile));
  ASSERT_EQ(face->replaceSurface(&other, /*updateEnvelopes=*/true), ERR_SUCCESS);
  expectSamePlace(getBoundary(face), before);
  EXPECT_TRUE(face->loopsOrientOk());
}

TEST(FaceSurfaceReplacementTest, OtherPlacesAreRefused) {
  Owner<Geometry> const geom = makeBox();
  Face* const face = getFace(*geom, 0);
  Surface const* const before = face->getSurface();
  // Parallel to the face but 0.1 away. On refusal the caller keeps this surface and the face keeps
  // its old one.
  Owner<Surface> surface(new Plane(X, Y, XYZ(0, 0, 0.1)));
  DbgReportCapture const reports;
  EXPECT_EQ(face->replaceSurface(&surface, /*updateEnvelopes=*/true), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("non-coincident surfaces"), 1);
  EXPECT_TRUE(surface && face->getSurface() == before);
}

TEST(FaceSurfaceReplacementTest, PlanesGetOtherParameters) {
  struct {
    char const* name;
    // angleU turns the u axis towards v, and angleV turns the v axis towards u. For the corner (1,
    // 2), HALF_PI gives u = 2; -HALF_PI then gives v = -1 and HALF_PI gives v = 1, which mirrors
    // the plane.
    double angleU, angleV;
    bool hasPlane;
    UV firstCorner;  // which lies at (1, 2, 0)
  } const cases[] = {{"unchanged", 0, 0, false, {1, 2}},
                     {"turned", HALF_PI, -HALF_PI, false, {2, -1}},
                     {"mirrored", HALF_PI, HALF_PI, false, {2, 1}},
                     {"given", 0, 0, true, {0, 0}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet({makeRectangle({1, 2}, {3, 5}), makeHole({2, 3}, {2.5, 4})});
    Face* const face = getFace(*geom, 0);
    std::vector<BoundaryPnt> const before = getBoundary(face);
    // The given plane has its origin at the first corner, which therefore gets the parameters (0,
    // 0).
    Owner<Plane> plane(test.hasPlane ? new Plane(X, Y, XYZ(1, 2, 0)) : nullptr);
    ASSERT_EQ(face->reparamPlaneUV(test.angleU, test.angleV, test.hasPlane ? &plane : nullptr), ERR_SUCCESS);
    // Holds in every case: a given plane has been taken over, otherwise there was none.
    EXPECT_FALSE(plane);
    expectSamePlace(getBoundary(face), before);
    UV corner;
    face->getFirstLoop()->first()->getEndUV(0, 0, corner);
    EXPECT_TRUE(almostEqual(corner.u, test.firstCorner.u) && almostEqual(corner.v, test.firstCorner.v));
    EXPECT_TRUE(face->getFirstLoop()->nextLoop());
  }
}

// The edge of the second of three loops doesn't know its face.
TEST(FaceSurfaceReplacementTest, SoundLoopsSurviveOthers) {
  Owner<Geometry> const geom =
      makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({1, 1}, {2, 2}), makeHole({3, 3}, {4, 4})});
  Face* const face = getFace(*geom, 0);
  EdgeLoop* const outer = face->getFirstLoop();
  // Fetched before the call, since the loop in between will be dropped and the chain then leads
  // from outer straight to this one.
  EdgeLoop* const last = outer->nextLoop()->nextLoop();
  outer->nextLoop()->first()->setFace(0, nullptr);
  DbgReportCapture const reports;
  // The call fails, yet the face remains usable: the damaged loop is gone, while the loops around
  // it stay linked and their edges still know the face.
  EXPECT_EQ(face->reparamPlaneUV(1, 1, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("Unexpectedly cannot remap loops"), 1);
  EXPECT_TRUE(face->getFirstLoop() == outer && outer->nextLoop() == last);
  EXPECT_EQ(outer->first()->getFace(0), face);
}

}
