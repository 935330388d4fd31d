/*
 * Checks createFaceByCurveLoop, which turns a closed loop of curves into a face, either attached
 * to a geometry or handed to an owner. The fixture supplies a rectangle and a geometry with a
 * generator, and both tests use these. The first test runs through the valid combinations of
 * direction, ownership and surface. The second makes sure that a refused call reports its reason
 * and leaves geometry and generator without a new face.
 */
#include "faceops/construction/FaceByCurveLoop.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

Plane const GROUND;
FaceHist const HIST(SheetFace, 7, -1);

struct FaceByCurveLoopTest : testing::Test {
  // Declared ahead of geom and therefore destroyed after it, since geom is given its address.
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  // Runs counterclockwise seen from above and encloses 2 * 3 = 6, the area that the first test
  // expects.
  Owner<CurveLoop> const loop = makePolygonLoop({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 0}});

  FaceByCurveLoopTest() { geom.setCurGeomGenerator(&generator); }
};

TEST_F(FaceByCurveLoopTest, BoundaryRunsCounterClockwise) {
  for (int bits = 0; bits < 8; ++bits) {
    SCOPED_TRACE(bits);
    bool const isClockwise = bits & 1, isAttached = bits & 2, hasSurface = bits & 4;
    Owner<CurveLoop> const curves = loop->copy(/*keepTags=*/true);
    if (isClockwise) curves->flip();
    // The rounds share one geometry and one generator, so each needs a hist of its own to keep its
    // face apart from the earlier ones.
    FaceHist const hist(SheetFace, bits, -1);
    Owner<Face> own;
    Face* face = nullptr;
    // Starts with the wrong answer, so that the check below fails if the call doesn't write it.
    bool wasFlipped = !isClockwise;
    ASSERT_EQ(
        createFaceByCurveLoop(curves.get(), &geom, hasSurface ? &GROUND : nullptr, nullptr, isAttached, false, false,
                              isAttached ? nullptr : &own, &hist, -1, -1, isAttached ? &face : nullptr, &wasFlipped),
        ERR_SUCCESS);
    // Has to come before face is taken from own: in the detached case face is still null here, and
    // the geometry must not own it.
    EXPECT_EQ(geom.ownsFace(face), isAttached);
    if (!isAttached) face = own.get();
    ASSERT_TRUE(face);
    EXPECT_TRUE(face->isPlanar());
    EXPECT_TRUE(face->getFirstLoop()->isCCW());
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), 6, 1e-9);
    if (hasSurface) EXPECT_EQ(wasFlipped, isClockwise);
  }
}

TEST_F(FaceByCurveLoopTest, RefusesArgumentsThatDontFit) {
  Owner<CurveLoop> const empty(new CurveLoop(/*open=*/false)),
      open = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  // Dropping the side that leads back to the first corner leaves two lines with a gap. The loop's
  // open status is then brought up to date, as it was made as a closed polygon.
  open->removeCurveFromLoop(open->last());
  open->updateOpenStatus(TessEpsCntrl());
  Geometry untagged{TessEpsCntrl()};
  Owner<Face> own;
  double up[3] = {0, 0, 1};
  struct {
    char const* message;
    CurveLoop* loop;
    Geometry* geom;
    Surface const* surface;
    double* dir;
    bool isAttached;
    Owner<Face>* own;
    // The first four rows break the rules for arguments: no loop, a direction without a surface,
    // an owner for an attached face, and neither an owner nor attachment. The fifth uses a
    // geometry that was never given a generator. The last three have valid arguments but a loop
    // that can't bound a face, hence ERR_FAILURE.
    Err err;
  } const cases[] = {
      {"Invalid input for createFaceByCurveLoop.", nullptr, &geom, &GROUND, nullptr, true, nullptr, ERR_BAD_ARGUMENTS},
      {"Invalid input for createFaceByCurveLoop.", loop.get(), &geom, nullptr, up, true, nullptr, ERR_BAD_ARGUMENTS},
      {"Invalid input for createFaceByCurveLoop.", loop.get(), &geom, &GROUND, up, true, &own, ERR_BAD_ARGUMENTS},
      {"Invalid input for createFaceByCurveLoop.", loop.get(), &geom, &GROUND, up, false, nullptr, ERR_BAD_ARGUMENTS},
      {"Invalid geom generator.", loop.get(), &untagged, &GROUND, up, true, nullptr, ERR_BAD_ARGUMENTS},
      {"Failure in making a surface", open.get(), &geom, nullptr, nullptr, true, nullptr, ERR_FAILURE},
      {"Invalid edge loop", empty.get(), &geom, &GROUND, nullptr, true, nullptr, ERR_FAILURE},
      {"Invalid edge loop", empty.get(), &geom, &GROUND, nullptr, false, &own, ERR_FAILURE},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.message);
    DbgReportCapture const reports;
    EXPECT_EQ(createFaceByCurveLoop(test.loop, test.geom, test.surface, test.dir, test.isAttached, false, false,
                                    test.own, &HIST, -1, -1, nullptr, nullptr),
              test.err);
    EXPECT_EQ(reports.count(test.message), 1);
    // Holds for the late failures too. The cases share geom and generator, so a face left by one
    // would also fail the rows after it.
    EXPECT_EQ(geom.getNumActiveFaces(), 0);
    EXPECT_FALSE(generator.getFaceForHist(HIST));
  }
}

}
