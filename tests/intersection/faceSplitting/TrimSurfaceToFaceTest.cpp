/*
 * Trims surfaces with a closed profile to the faces on them and checks that the faces stay where
 * they are. The boundary is sampled before and after the call, since trimClosedCurveSurface
 * changes the face in place. A second test checks the result code for null and for each of the
 * sample kinds.
 */
#include "intersection/faceSplitting/TrimSurfaceToFace.h"

#include <gtest/gtest.h>

#include "intersection/faceSplitting/FaceWithHole.h"

namespace {

// Rules between an arc of radius 2 at z = 0 and one of radius 1 at z = 3 whose centre is moved by
// 1 along x. An angle of 2 PI closes the profile, while 3 stops short of a half turn.
Owner<Surface> makeCone(double endAngle) {
  double const range[2] = {0, endAngle};
  GArc const low(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  GArc const high(XYZ(1, 0, 3), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  return rule(Frame(), &low, &high);
}

TEST(TrimSurfaceToFaceTest, ClosedProfilesAreBoundAndTheFaceStays) {
  struct {
    SurfaceKind kind;
    double newLo, newHi;  // of u on a ruled surface, else of v
  } const cases[] = {
      {{"Closed", [] { return makeCone(TWO_PI); }, {0.25, 0}, {0.75, 1}, true, false}, 0, 1},
      {{"Open", [] { return makeCone(3); }, {0.25, 0}, {0.75, 1}, true, false}, 0.25, 0.75},
      {{"Torus",
        [] { return Owner<Surface>(revolve(Frame(), getProfileArc(5, 0, TWO_PI))); },
        {1, 2},
        {2, 3},
        true,
        false},
       2,
       3},
  };
  // On the closed cone the part of u from 0.25 to 0.75 becomes the whole range 0 to 1. The open
  // cone keeps its parameters.
  for (auto const& test : cases) {
    SCOPED_TRACE(test.kind.name);
    Geometry geom{TessEpsCntrl()};
    Face* const face = makeFaceWithHole(test.kind, geom, /*isFlipped=*/false);
    ASSERT_TRUE(face);
    std::vector<BoundaryPnt> const before = getBoundary(face);
    ASSERT_EQ(trimClosedCurveSurface(face), ERR_SUCCESS);
    std::vector<BoundaryPnt> const after = getBoundary(face);
    for (size_t i = 0; i < before.size(); ++i) {
      EXPECT_NEAR(vecDist(before[i].pnt, after[i].pnt), 0, 1e-9);
      EXPECT_NEAR(vecDist(before[i].normal, after[i].normal), 0, 1e-9);
    }
    EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));
    bool const isRuled = face->surfaceType() == SURF_TYPE_RULEDSURF;
    double corners[2][2];
    ASSERT_EQ(face->getEnvelopeCorners(corners), ERR_SUCCESS);
    EXPECT_NEAR(corners[0][isRuled ? 0 : 1], test.newLo, 1e-12);
    EXPECT_NEAR(corners[1][isRuled ? 0 : 1], test.newHi, 1e-12);
    // Just the torus gets here. Its profile itself has to end at 2 and 3, not the envelope alone.
    if (isRuled) continue;
    for (int end : {0, 1})
      EXPECT_EQ(static_cast<SurfRev const*>(face->getSurface())->getProfileEndParam(end), end == 0 ? 2 : 3);
  }
}

TEST(TrimSurfaceToFaceTest, OtherKinds) {
  EXPECT_EQ(trimClosedCurveSurface(nullptr), ERR_BAD_ARGUMENTS);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    Geometry geom{TessEpsCntrl()};
    Face* const face = makeFaceWithHole(kind, geom, /*isFlipped=*/false);
    ASSERT_TRUE(face);
    EXPECT_EQ(trimClosedCurveSurface(face), kind.name.starts_with("Offset") ? ERR_FAILURE : ERR_SUCCESS) << kind.name;
  }
}

}
