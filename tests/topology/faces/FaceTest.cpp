/*
 * Checks what a face does by itself, without neighbours or loops: its tag, its stored envelope,
 * its evaluation on a flipped surface and its visibility as a plane. The fixture supplies a
 * generator that maps histories to tags, and makeFace gives every face a new history. The envelope
 * test is one long sequence in which each step builds on the box left by the one before. Misuse is
 * expected to be reported and answered with an error or a default.
 */
#include "topology/faces/Face.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Counts the announcements of changes, so a test can tell changing calls from reading ones.
struct CountingWatcher : GNodeWatcher {
  void beforeChange(GNode const&) override { ++m_count; }
  int m_count = 0;
};

class FaceTest : public testing::Test {
 protected:
  // The face is given the raw surface. The key is raised first, so no two faces of a test share a
  // history.
  Owner<Face> makeFace(Surface* surface, bool normalFlipped = false) {
    return Owner<Face>(new Face(FaceHist(StandAloneCopiedFace, ++m_key, 0), &m_generator, surface, normalFlipped));
  }
  // Belongs to the fixture and so outlives the faces that the test bodies hold.
  LocalGeomGenerator m_generator;
  int m_key = 0;
};

TEST_F(FaceTest, TagsComeFromHistory) {
  Plane const plane;
  FaceHist const hist(StandAloneCopiedFace, 1, 2);
  Face const face(hist, &m_generator, plane.copy(true).release(), false);
  EXPECT_EQ(face.getTag(), m_generator.getFaceId(hist));
  EXPECT_EQ(m_generator.getFaceForHist(hist), &face);

  DbgReportCapture const reports;
  // It has a history but no geometry to turn it into a tag, so it reports this and keeps -1.
  Face const untagged(&hist, plane.copy(true).release(), /*geom=*/nullptr, false);
  EXPECT_EQ(untagged.getTag(), -1);
  EXPECT_EQ(reports.count("Assertion failed"), 1);
}

TEST_F(FaceTest, FaceWithoutSurfaceSaysSo) {
  DbgReportCapture const reports;
  Face const face(nullptr, nullptr, nullptr, false);
  EXPECT_EQ(reports.count("Creating a face without a surface!"), 1);
  EXPECT_EQ(face.surfaceType(), SURF_TYPE_BASE);
  EXPECT_EQ(face.getSurface(), nullptr);
  EXPECT_EQ(reports.count("Invalid input for Face::usesSharedSurface."), 1);
  // Starts out true to show that the failing call still writes the answer false.
  bool may = true;
  EXPECT_EQ(face.mayHaveConvexities(&may), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(may);
}

TEST_F(FaceTest, EnvelopeIsOnlyGivenWhileCurrent) {
  Owner<Face> const face = makeFace(new Plane);
  Envelope env;
  EXPECT_EQ(face->getEnvelope(&env), ERR_FAILURE);
  face->updateEnvelopeForPnt(UV(1, 2));
  // The point (1, 2) joined with the box (0, 3) to (2, 4) gives (0, 2) to (2, 4).
  face->updateEnvelopeForEnv(Envelope(UV(0, 3), UV(2, 4)), /*force=*/false);
  ASSERT_EQ(face->getEnvelope(&env), ERR_SUCCESS);
  EXPECT_EQ(UV(env[0]), UV(0, 2));
  EXPECT_EQ(UV(env[1]), UV(2, 4));

  face->obsoleteEnvelope();
  // Obsolete means not available: the call fails and also clears the envelope passed in, which
  // held the last result.
  EXPECT_EQ(face->getEnvelope(&env), ERR_FAILURE);
  EXPECT_FALSE(env.isSet());
  DbgReportCapture const reports;
  // Without force an obsolete envelope can't be extended, because the result would look current
  // though its old part isn't. Each of the two calls reports and changes nothing.
  face->updateEnvelopeForPnt(UV(9, 9));
  face->updateEnvelopeForEnv(Envelope(UV(9, 9), UV(9, 9)), /*force=*/false);
  EXPECT_EQ(reports.count("Inconsistent state for envelopes."), 2);
  EXPECT_FALSE(face->isEnvelopeCurrent());
  // Force extends the box that was kept while obsolete: (0, 2) to (2, 4) joined with (5, 3) has
  // the upper corner (5, 4). The refused (9, 9) has left no trace.
  face->updateEnvelopeForEnv(Envelope(UV(5, 3), UV(5, 3)), /*force=*/true);
  ASSERT_EQ(face->getEnvelope(&env), ERR_SUCCESS);
  EXPECT_EQ(UV(env[1]), UV(5, 4));

  face->updateEnvelope(/*updateLoops=*/true);  // of no loops
  // Being current and having a value are separate: with no loops the envelope is up to date but
  // empty, so asking for it still fails.
  EXPECT_TRUE(face->isEnvelopeCurrent());
  EXPECT_EQ(face->getEnvelope(&env), ERR_FAILURE);
}

TEST_F(FaceTest, FlippedFaceTurnsNormalAndCurvature) {
  Owner<Face> const face = makeFace(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 3), 2));
  CountingWatcher watcher;
  face->setWatcher(&watcher);
  for (bool flipped : {false, true}) {
    if (flipped) face->flipNormal();
    EXPECT_EQ(face->isNormalFlipped(), flipped);
    double const outwards = flipped ? -1 : 1;
    XYZ pnt, normal;
    // Angle 0 and height 1 on a cylinder of radius 2 that starts at z = 3 give (2, 0, 4). The flip
    // leaves the point alone and reverses the normal.
    face->evaluate(UV(0, 1), pnt, nullptr, nullptr, normal);
    EXPECT_TRUE(almostEqual(pnt, XYZ(2, 0, 4)));
    EXPECT_TRUE(almostEqual(normal, XYZ(outwards, 0, 0)));
    double curvature = 0;
    EXPECT_EQ(face->computeFaceNormalCurvature(UV(0, 1), UV(1, 0), &curvature), ERR_SUCCESS);
    // Around the cylinder the curvature is 1 / radius = 0.5, negative while the normal points away
    // from the axis.
    EXPECT_NEAR(curvature, -0.5 * outwards, 1e-12);
  }
  // Only the flip was announced; evaluating is no change.
  EXPECT_EQ(watcher.m_count, 1);

  int kind = -1;
  XYZ axis, origin, x, y;
  EXPECT_TRUE(face->isRevolved(&kind, axis, origin, x, y));
  EXPECT_EQ(kind, 0);
  EXPECT_TRUE(almostEqual(axis, XYZ(0, 0, 1)) && almostEqual(origin, XYZ(0, 0, 3)));
  EXPECT_FALSE(makeFace(new Plane)->isRevolved(nullptr, nullptr, nullptr, nullptr, nullptr));
  // The watcher is declared after the face and destroyed before it, so the face must let go of it
  // first.
  face->setWatcher(nullptr);
}

TEST_F(FaceTest, PlanesAreSeenFromBehind) {
  // The plane's normal is +Z, and a one-sided plane is back-facing when the direction points
  // against it; edge-on it is not. A two-sided plane is not back-facing unless allowFlagged is
  // set, and then even (0, 0, 1) counts.
  struct {
    XYZ viewDir;
    bool twoSided, allowFlagged, isBackFacing;
  } const cases[] = {
      {{0, 0, -1}, false, false, true}, {{0, 0, 1}, false, false, false}, {{1, 0, 0}, false, false, false},
      {{0, 0, -1}, true, false, false}, {{0, 0, 1}, true, true, true},    {{1, 0, 0}, true, true, false},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Face> const face = makeFace(new Plane);
    face->setFlag(GF_TWO_SIDED, test.twoSided);
    EXPECT_EQ(face->isBackFacingPlane(test.viewDir, test.allowFlagged, /*wideFlags=*/false), test.isBackFacing);
  }
}

}
