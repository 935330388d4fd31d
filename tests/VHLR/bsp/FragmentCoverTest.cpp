/*
 * Checks the geometry behind the hiding of one face by another: cutting a fragment into the pieces
 * that stay visible, sorting corners by a plane, telling the side of a point, and mixing colors. A
 * larger z is nearer to the viewer, so the face at z = 9 covers fragments at z = 0. The debug
 * switch is shared by the whole process, and is set back before the next case runs.
 */
#include "VHLR/bsp/FragmentCover.h"

#include <gtest/gtest.h>

#include "VHLR/bsp/PlanarClipping.h"
#include "VHLR/bsp/SampleDrawing.h"
#include "VHLR/bsp/TreeSwitches.h"
#include "basalt/diagnostics/Reports.h"

namespace {

// Without the cut to the box, the first edge would take the whole left side away in one piece.
TEST(FragmentCoverTest, AFragmentIsCutToTheBoxOfTheFaceFirst) {
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr().get());
  // The face is a diamond round (5, 5) in a box from 4 to 6. The big fragment loses four strips to
  // the box and four corners to the slanted edges, which makes 8. The fragment from 4 to 4.4 stays
  // uncovered, as its nearest corner is 0.6 + 0.6 = 1.2 from the center and the diamond reaches 1.
  Owner<GConvexVhlr> const face = makeConvex(attr.get(), {{5, 4, 9}, {6, 5, 9}, {5, 6, 9}, {4, 5, 9}});
  struct {
    UV low, high;
    bool isCovered;
    int numPieces, numPiecesUncorrected;
  } const cases[] = {
      {{0, 0}, {10, 10}, true, 8, 4},
      {{4.9, 4.9}, {5.1, 5.1}, true, 0, 0},
      {{4, 4}, {4.4, 4.4}, false, 0, 0},  // in a corner of the box
      {{3, 3}, {4.4, 4.4}, true, 3, 0},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(&c - cases);
    Owner<GPolygonVhlr> const fragment =
        GPolygonVhlr::make(*face, FragmentCorners(*makeRectangle(attr.get(), c.low, c.high, 0)));
    Arr<FragmentPiece> pieces;
    EXPECT_EQ(hidePolygon(*fragment, *face, /*paintObjects=*/true, &pieces), c.isCovered);
    EXPECT_EQ(pieces.size(), c.numPieces);

    DebugModes::GfxDontUseVhlrAccuracyCorrection.set(true);
    pieces.clear();
    hidePolygon(*fragment, *face, /*paintObjects=*/true, &pieces);
    DebugModes::GfxDontUseVhlrAccuracyCorrection.set(false);
    EXPECT_EQ(pieces.size(), c.numPiecesUncorrected);
  }
}

TEST(FragmentCoverTest, PolygonsLieInFrontOfAPlaneOrBehindIt) {
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr().get());
  Owner<GConvexVhlr> const slope = makeConvex(attr.get(), {{0, 0, 0}, {1, 0, 1}, {0, 1, 0}});  // z = x
  struct {
    double z;
    int expected;
  } const cases[] = {{-1, CLIP_NOTHING}, {0, CLIP_NOTHING}, {0.01, CLIP_NOTHING}, {1, CLIP_CUT}, {1.99, CLIP_ALL}};
  for (auto const& c : cases) {
    Arr<double> distances;
    Owner<GQuadVhlr> const level = makeRectangle(attr.get(), {0, 0}, {2, 2}, c.z);
    // Distances are measured along z, so they are c.z - x here. At 1.99 they run from 1.99 to
    // -0.01, which the tolerance of 0.02 takes as wholly in front; at 1 they run from 1 to -1, and
    // the plane cuts.
    EXPECT_EQ(classifyAgainstPlane(*level, *slope, &distances, 0.02), c.expected) << c.z;
    EXPECT_DOUBLE_EQ(distances[1], c.z - 2);
  }
}

// Apparent depths are z / (1 - z / 100). What has none below 0 lies behind the eye.
TEST(FragmentCoverTest, SidesAreToldByApparentDepthsInPerspective) {
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  viewport->m_isPerspective = true;
  viewport->m_projection.m[3][2] = -0.01;
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr(viewport.get()).get());
  // The face at -100 appears at -50. A point at -99.5 appears at -49.87, close enough for side 0,
  // and one at -98.9 at -49.72, which is side 1. The distance remains the plain difference of z,
  // except at z = 100, where the divisor is 0 and both answers are 0.
  struct {
    double faceZ, z;
    int side;
    double distance;
    int numWarnings;
  } const cases[] = {
      {-100, -99.5, 0, 0.5, 0}, {-100, -98.9, 1, 1.1, 0}, {-100, -102, -1, -2, 0},
      {1, 0, 1, -1, 1},         {1, 5, 1, 4, 0},          {-100, 100, 0, 0, 0},
  };
  for (auto const& c : cases) {
    DbgReportCapture const reports;
    double distance;
    Owner<GQuadVhlr> const face = makeRectangle(attr.get(), {0, 0}, {2, 2}, c.faceZ);
    EXPECT_EQ(getPointSide(*face, XYZ(1, 1, c.z), PAGE_EPS, &distance), c.side) << c.z;
    EXPECT_NEAR(distance, c.distance, 1e-12);
    EXPECT_EQ(reports.count("Invalid perspective transformation."), c.numWarnings);
  }
}

TEST(FragmentCoverTest, ColorsAreSeenThroughFaces) {
  EXPECT_EQ(blendColors(0x30FF8000, 0xFF102030), 0x30FF8000);
  EXPECT_EQ(blendColors(0x30FF8000, 0x00102030), 0x30102030);
  // The top byte is transparency, and the first color is the one behind. With 0x80 in front,
  // 128/255 of it comes through: (255 * 128 + 16 * 127) / 255 = 135, or 0x87, rounded down.
  EXPECT_EQ(blendColors(0x00FF8000, 0x80102030), 0x00875017);
}

}
