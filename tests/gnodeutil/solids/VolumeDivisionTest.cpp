/*
 * Cuts a cube with volume 1, and once a cylinder, in place with a plane or with another solid. The
 * part that stays remains in the geometry passed in, the other part goes to a second owner, and a
 * status tells what happened: 0 for a split, 1 or -1 for a body left whole on one side or the
 * other. The fixture registers the cube's faces with a tag generator, so tests can check that tags
 * still lead to the right faces after the call.
 */
#include "gnodeutil/solids/VolumeDivision.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// Members are destroyed in reverse order, so the generator outlives both solids. The destructor
// also detaches it from the cube first.
struct VolumeDivision : testing::Test {
  VolumeDivision() {
    EXPECT_EQ(m_generator.addFacesAndEdgesToGeomTable(m_cube.get(), false, false, false), ERR_SUCCESS);
    m_cube->setCurGeomGenerator(&m_generator);
  }
  ~VolumeDivision() override { m_cube->setCurGeomGenerator(nullptr); }

  // A cube left whole must keep its volume, have no second part, and have each face still found
  // under its own tag.
  void expectWhole() {
    expectSolid(*m_cube, 1);
    EXPECT_FALSE(m_other);
    for (int i = 0; i < m_cube->m_faces.size(); ++i)
      EXPECT_EQ(m_generator.getGeomFromId(m_cube->m_faces[i]->getTag()), m_cube->m_faces[i]);
  }

  LocalGeomGenerator m_generator;
  Owner<Geometry> m_cube = makeBox(), m_other;
  // No test expects 77, so a first call that fails to write the status is noticed.
  int m_status = 77;
};

TEST_F(VolumeDivision, APlaneSplitsACube) {
  Face *cutFace, *otherFace;
  CutWithPlaneOptions options;
  // The 5 comes back as the last key of the cut face's history, which is how its tag is looked up
  // below.
  options.setExtraKey(5);
  ASSERT_EQ(MockVolDiv_splitGeometryWithPlaneInPlace(m_cube.get(), m_other, m_status, &cutFace, &otherFace,
                                                     Plane(XYZ(1, 0, 0), XYZ(0.25, 0, 0)), options),
            ERR_SUCCESS);
  EXPECT_EQ(m_status, 0);
  // The part on the side the normal points to stays in the cube: from x = 0.25 to 1 is 0.75, and
  // the remaining 0.25 goes to the other owner.
  expectSolid(*m_cube, 0.75);
  expectSolid(*m_other, 0.25);
  ASSERT_TRUE(cutFace && otherFace);
  EXPECT_TRUE(m_cube->ownsFace(cutFace));
  EXPECT_TRUE(m_other->ownsFace(otherFace));
  EXPECT_NEAR(cutFace->computeArea(false), 1, 1e-9);
  EXPECT_NEAR(otherFace->computeArea(false), 1, 1e-9);
  EXPECT_NE(cutFace->getTag(), -1);
  EXPECT_EQ(cutFace->getTag(), m_generator.getFaceId(FaceHist(CutPlaneFace, 1, 5)));
}

TEST_F(VolumeDivision, ThePartThatStaysMayBeLeftOpen) {
  Face *cutFace, *otherFace;
  ASSERT_EQ(MockVolDiv_splitGeometryWithPlaneInPlace(m_cube.get(), m_other, m_status, &cutFace, &otherFace,
                                                     Plane(XYZ(1, 0, 0), XYZ(0.25, 0, 0)),
                                                     CutWithPlaneOptions().setWantASolid(false)),
            ERR_SUCCESS);
  EXPECT_FALSE(cutFace);
  EXPECT_TRUE(m_cube->validate(GVT_OPEN_SHELL));
  // The face at x = 0 goes with the other part and no cut face closes the gap, so 6 - 1 = 5 faces
  // are left.
  EXPECT_EQ(m_cube->getNumActiveFaces(), 5);
  expectSolid(*m_other, 0.25);
}

TEST_F(VolumeDivision, APlaneBesideTheCubeLeavesItWhole) {
  // The planes at 0 and 1 contain a face of the cube and must count as beside it, just like those
  // at -1 and 2.
  for (double const x : {-1., 0., 1., 2.}) {
    Face *cutFace, *otherFace;
    ASSERT_EQ(MockVolDiv_splitGeometryWithPlaneInPlace(m_cube.get(), m_other, m_status, &cutFace, &otherFace,
                                                       Plane(XYZ(1, 0, 0), XYZ(x, 0, 0)), CutWithPlaneOptions()),
              ERR_SUCCESS);
    EXPECT_EQ(m_status, x < 0.5 ? 1 : -1);
    EXPECT_FALSE(cutFace || otherFace);
    expectWhole();
  }
}

TEST_F(VolumeDivision, APlaneThatGrazesACylinderLeavesItOnItsSide) {
  // The planes lie 1e-7 inside the extremes at x = -1 and x = 1. They must not cut off a sliver,
  // so the full volume of PI stays.
  for (double const x : {-1 + 1e-7, 1 - 1e-7}) {
    Owner<Geometry> const cylinder = makeCylinder();
    ASSERT_EQ(MockVolDiv_splitGeometryWithPlaneInPlace(cylinder.get(), m_other, m_status, nullptr, nullptr,
                                                       Plane(XYZ(1, 0, 0), XYZ(x, 0, 0)), CutWithPlaneOptions()),
              ERR_SUCCESS);
    EXPECT_EQ(m_status, x < 0 ? 1 : -1);
    EXPECT_FALSE(m_other);
    expectSolid(*cylinder, PI);
  }
}

TEST_F(VolumeDivision, ASolidSplitsACube) {
  // The cutter covers the cube from x = 0.5 on. Both parts measure 0.5, so the volumes do not tell
  // which of them stays in the cube.
  Owner<Geometry> const half = makeBoxBetween({0.5, -1, -1}, {2, 2, 2});
  ASSERT_EQ(MockVolDiv_splitGeometryWithSolidInPlace(half.get(), m_cube.get(), m_other, m_status), ERR_SUCCESS);
  EXPECT_EQ(m_status, 0);
  expectSolid(*m_cube, 0.5);
  expectSolid(*m_other, 0.5);
}

TEST_F(VolumeDivision, ACutterAroundOrBesideTheCubeLeavesItWhole) {
  struct Case {
    double low, high;
    int status;
  };
  // A cutter from -1 to 2 encloses the cube and gives 1; one from 5 to 6 does not touch it and
  // gives -1.
  for (Case const c : {Case{-1, 2, 1}, {5, 6, -1}}) {
    Owner<Geometry> const cutter = makeBoxBetween({c.low, c.low, c.low}, {c.high, c.high, c.high});
    ASSERT_EQ(MockVolDiv_splitGeometryWithSolidInPlace(cutter.get(), m_cube.get(), m_other, m_status), ERR_SUCCESS);
    EXPECT_EQ(m_status, c.status);
    expectWhole();
  }
}

TEST_F(VolumeDivision, TheOwnerIsEmptiedEvenWithoutAGeometry) {
  // The owner starts out full, so that the check below shows it was emptied although the call
  // failed.
  m_other = makeBox();
  EXPECT_EQ(MockVolDiv_splitGeometryWithSolidInPlace(m_cube.get(), nullptr, m_other, m_status), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(m_other);
}

}
