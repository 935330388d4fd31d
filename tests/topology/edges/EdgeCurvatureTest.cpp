/*
 * Compares what an edge tells about its shape with values worked out by hand: its curvature within
 * a face, the normals that point into its faces, and its extent along a direction. Apart from the
 * normals on a box, the edge is a quarter circle of radius 2 from (2, 0, 0) to (0, 2, 0), with a
 * flat face on side 0 and a cylinder on side 1. Flipping the edge must not change the curvature or
 * the extent.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

TEST(EdgeCurvature, isTheTurnWithinTheFace) {
  for (bool const isFlipped : {false, true}) {
    for (bool const normalFlipped : {false, true}) {
      Geometry geom{TessEpsCntrl()};
      Edge* const edge = addQuarterCircle(geom, 2, isFlipped);
      edge->getFace(0)->setNormalFlipped(normalFlipped);
      for (int const side : {0, 1}) {
        SCOPED_TRACE(testing::Message() << "flipped " << isFlipped << normalFlipped << ", side " << side);
        // In its plane a circle of radius 2 has the curvature 1 / 2. Around the cylinder it runs
        // as straight as it can, hence 0. Only face 0 has its normal flipped, which turns the sign
        // there.
        double const expected = side == 1 ? 0 : normalFlipped ? -0.5 : 0.5;
        for (double const t : {0.0, 0.5, 0.9}) {
          double plain = 7, refined = 7;
          bool usedFallback = true;
          EdgePnt pnt;
          ASSERT_EQ(edge->evalUV(t, &pnt), ERR_SUCCESS);
          EXPECT_EQ(edge->computeGeodesicCurvature(side, t, &plain), ERR_SUCCESS);
          EXPECT_NEAR(plain, expected, 1e-3);
          EXPECT_EQ(edge->computeRefinedGeodesicCurvature(side, t, pnt, TessEpsCntrl(), &refined, &usedFallback),
                    ERR_SUCCESS);
          EXPECT_NEAR(refined, expected, 1e-9);
          EXPECT_FALSE(usedFallback);
        }
      }
    }
  }
}

TEST(EdgeCurvature, needsNoOtherFace) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addQuarterCircle(geom, 2, /*isFlipped=*/false);
  edge->setFace(1, nullptr);
  double curvature = 0;
  bool usedFallback = false;
  // Without the second face the call still succeeds, but by its fallback, and is held to 1e-3
  // instead of 1e-9.
  EXPECT_EQ(edge->computeRefinedGeodesicCurvature(0, 0, edge->m_first, TessEpsCntrl(), &curvature, &usedFallback),
            ERR_SUCCESS);
  EXPECT_NEAR(curvature, 0.5, 1e-3);
  EXPECT_TRUE(usedFallback);
  EXPECT_EQ(edge->computeGeodesicCurvature(1, 0, &curvature), ERR_BAD_ARGUMENTS);
}

TEST(EdgeNormalsInFaces, pointIntoBothFaces) {
  Owner<Geometry> const box = makeBox();
  for (int f = 0; f < box->m_faces.size(); ++f) {
    Face const* const face = getFace(*box, f);
    for (Edge const* edge = face->getFirstLoop()->first(); edge; edge = edge->next(face)) {
      for (bool const usePnt : {false, true}) {
        XYZ normals[2];
        // Parameter 0 and the stored first point are the same place, so both ways must give the
        // same normals.
        ASSERT_EQ(edge->computeEdgeNormalsInFaces(0, usePnt, &edge->m_first, &normals[0], &normals[1], nullptr),
                  ERR_SUCCESS);
        EXPECT_NEAR(vecDot(normals[0], normals[1]), 0, 1e-12);
        for (int const side : {0, 1}) {
          XYZ middle, start;
          ASSERT_EQ(edge->getFace(side)->evaluateAtCenterOfEnvelope(middle), ERR_SUCCESS);
          ASSERT_EQ(edge->getEdgePntXyz(0, start), ERR_SUCCESS);
          // The centre of a unit square is 0.5 away from each side. For an edge from (0, 0) to (1,
          // 0) the normal (0, 1) times (0.5, 0.5) gives 0.5; a normal pointing out of the face
          // would give -0.5.
          EXPECT_NEAR(vecDot(normals[side], middle - start), 0.5, 1e-12) << "side " << side;
        }
      }
      // Ends the walk after one round, whatever next() gives for the last edge of the loop.
      if (edge == face->getFirstLoop()->last()) break;
    }
  }
}

TEST(EdgeNormalsInFaces, needAFaceWhereTheyAreWanted) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addQuarterCircle(geom, 2, /*isFlipped=*/false);
  edge->setFace(1, nullptr);
  XYZ normal;
  DbgReportCapture reports;
  EXPECT_EQ(edge->computeEdgeNormalsInFaces(0, false, nullptr, nullptr, &normal, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("no usable output was requested"), 1);
  // The parameter may pass the end by 5e-10 but not by 1e-9. At that end, (0, 2, 0), the flat face
  // lies towards the centre.
  EXPECT_EQ(edge->computeEdgeNormalsInFaces(1.0000000005, false, nullptr, &normal, nullptr, nullptr), ERR_SUCCESS);
  EXPECT_LE(vecDist(normal, XYZ(0, -1, 0)), 1e-6);
  EXPECT_EQ(edge->computeEdgeNormalsInFaces(1.000000001, false, nullptr, &normal, nullptr, nullptr), ERR_BAD_ARGUMENTS);
}

void checkExtrema(bool isArc) {
  // Distances count from origin along dir at unit length. With {3, 0, 0} from {1, 0, 0}, x runs
  // from 0 to 2 on the arc, which gives -1 to 1 and not -3 to 3.
  struct {
    XYZ dir, origin;
    double low, high;
  } const cases[] = {
      {{1, 1, 0}, {0, 0, 0}, std::sqrt(2.0), 2},  // the arc bulges between its ends
      {{3, 0, 0}, {1, 0, 0}, -1, 1},
      {{0, 0, -1}, {0, 0, 5}, 5, 5},
  };
  for (bool const isFlipped : {false, true}) {
    Geometry geom{TessEpsCntrl()};
    Edge* const edge = addQuarterCircle(geom, 2, isFlipped);
    ASSERT_TRUE(edge->is3DArc());
    // Without the flag the edge no longer passes for an arc, yet its shape and the expected values
    // stay the same.
    if (!isArc) edge->m_edgeFlags &= ~EF_ARC;
    DbgReportCapture reports;
    for (auto const& c : cases) {
      double range[2] = {0, 0};
      ASSERT_EQ(edge->findExtremaInDirection(c.dir, TessEpsCntrl(), range, c.origin), ERR_SUCCESS);
      EXPECT_NEAR(range[0], c.low, 1e-6) << "flipped " << isFlipped;
      EXPECT_NEAR(range[1], c.high, 1e-6) << "flipped " << isFlipped;
    }
    EXPECT_EQ(reports.count("generic branch"), 0);
  }
}

TEST(EdgeExtrema, areThoseOfTheCurve) { checkExtrema(/*isArc=*/false); }
TEST(EdgeExtrema, ofArcsAreExact) { checkExtrema(/*isArc=*/true); }

}
