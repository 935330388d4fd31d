#include "geomops/sewing/SewShell.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/SampleSewing.h"

static Err sewTop(BodyToSew& body, Geometry const& targets, Arr<Face*>* newFaces = nullptr,
                  SewShellDirFlag dirFlag = SSD_NONE) {
  Arr<Face const*> const targetFaces = getAllFaces(targets);
  return SewShell(body.m_geom.get(), &targetFaces, &body.m_top, dirFlag, newFaces,
                  /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/false);
}

TEST(SewShell, raisesABoxToAPlane) {
  BodyToSew box;
  Arr<Face*> newFaces;
  ASSERT_EQ(sewTop(box, *makeHighSquare(), &newFaces), ERR_SUCCESS);
  ASSERT_EQ(newFaces.size(), 1);
  EXPECT_NEAR(newFaces[0]->computeArea(/*allowNegative=*/false), 4, 1e-6);
  EXPECT_EQ(box.m_geom->getNumActiveFaces(), 6);
  EXPECT_EQ(box.getNumActiveEdges(), 12);
  expectSolid(*box.m_geom, 12);
}

// Whichever way the target faces look and their common edge is stored.
TEST(SewShell, raisesABoxToARoof) {
  for (bool const looksDown : {false, true}) {
    for (bool const isRidgeReversed : {false, true}) {
      SCOPED_TRACE(looksDown * 10 + isRidgeReversed);
      Owner<Geometry> const roof = makeRoof();
      if (looksDown) roof->flipOrientation();
      if (isRidgeReversed) {
        for (int i = 0; i < roof->allEdgeCount(); ++i) {
          Edge* const edge = roof->getEdgeList()[i];
          if (edge->getFace(0) && edge->getFace(1)) EXPECT_EQ(edge->reverseParametrization(), ERR_SUCCESS);
        }
      }
      BodyToSew box;
      Arr<Face*> newFaces;
      ASSERT_EQ(sewTop(box, *roof, &newFaces), ERR_SUCCESS);
      EXPECT_EQ(box.m_geom->getNumActiveFaces(), 7);
      EXPECT_EQ(box.getNumActiveEdges(), 15);
      expectSolid(*box.m_geom, 10);

      ASSERT_EQ(newFaces.size(), 2);
      Arr<Edge*> ridge;
      newFaces[0]->findCommonEdges(newFaces[1], &ridge);
      ASSERT_EQ(ridge.size(), 1);
      XYZ ends[2];
      ASSERT_EQ(ridge[0]->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
      if (ends[0].y > ends[1].y) std::swap(ends[0], ends[1]);
      EXPECT_TRUE(almostEqual(ends[0], XYZ(1, 0, 3)));
      EXPECT_TRUE(almostEqual(ends[1], XYZ(1, 2, 3)));
    }
  }
}
