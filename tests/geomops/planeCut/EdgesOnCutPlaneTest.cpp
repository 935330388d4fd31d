#include "geomops/planeCut/EdgesOnCutPlane.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "geomops/planeCut/SamplePlaneCut.h"
#include "surfaces/analytic/ConeSurf.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

// Two cones stand on their apexes and share their rim at z = 0, the outer one with its apex at z = -1, the inner one at -2.
static Owner<Geometry> makeNestedCones() {
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  double const slantHeights[] = {std::sqrt(2), std::sqrt(5)};
  Face* faces[2];
  for (int i : {0, 1}) {
    auto* const surface =
        new ConeSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, -1 - i), std::atan(1 / (1.0 + i)));
    faces[i] = new Face(/*hist=*/nullptr, surface, geom.get(), /*normalFlipped=*/i == 0);
    faces[i]->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  }
  Edge* edges[2];
  for (int half : {0, 1}) {
    edges[half] = new Edge(geom.get(), /*hist=*/nullptr, faces[0], faces[1], /*flip=*/false, /*is3DArc=*/false);
    Arr<EdgePnt> pnts;
    for (int i = 0; i <= 16; ++i) {
      double const u = (half + i / 16.0) * PI;
      pnts.append(EdgePnt(UV(u, slantHeights[0]), UV(u, slantHeights[1])));
    }
    edges[half]->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    edges[half]->set3DArc(true);
  }
  for (int i : {0, 1}) {
    faces[0]->getFirstLoop()->append(edges[i], /*updateEnvelopes=*/false);
    faces[1]->getFirstLoop()->append(edges[1 - i], /*updateEnvelopes=*/false);
  }
  return geom;
}

TEST(EdgesOnCutPlane, FacesThatHangFromTheirWholeRimAreKept) {
  Owner<Geometry> const cones = makeNestedCones();
  SamplePlaneCut cut(*cones, {0, 0, 1}, {0, 0, 0});
  for (int i : {0, 1}) {
    Arr<CutPoint> cutPoints;
    Arr<Edge*> newEdges;
    Face* newFace = nullptr;
    cut.cutEdges(getFace(*cones, i), &cutPoints, &newEdges);
    ASSERT_TRUE(newEdges.empty());
    ASSERT_EQ(
        handleEdgesOnCutPlane(cut.m_ctx.m_plane.get(), getFace(*cones, i), &cut.m_ctx, &newEdges, &cutPoints, &newFace),
        ERR_SUCCESS);
    EXPECT_EQ(cutPoints.size(), 0);
    ASSERT_EQ(newEdges.size(), 2);
    ASSERT_TRUE(newFace);
    EXPECT_EQ(newEdges[0]->getFace(i), newFace);
  }
  EXPECT_EQ(cut.m_result->allEdgeCount(), 2);
}

// The walls of a box reach its top along one edge and leave it along another. The cut point between them and the top is one too
// many where the loop goes on along the top.
TEST(EdgesOnCutPlane, OddCutPointBeforeAnEdgeInThePlaneIsRemoved) {
  Owner<Geometry> const box = makeBox();
  SamplePlaneCut cut(*box, {0, 0, 1}, {0, 0, 1});
  for (int i = 2; i < 6; ++i) {
    Face const* const wall = getFace(*box, i);
    Arr<CutPoint> cutPoints;
    cut.cutEdges(wall, &cutPoints);
    ASSERT_EQ(cutPoints.size(), 2);
    for (CutPoint const& cutPoint : cutPoints) {
      Arr<CutPoint> single;
      single.append(cutPoint);
      int count = 1;
      fixOddCutPoints(&single, &count, wall, wall->getFirstLoop(), 1e-6, cut.m_ctx.m_plane.get());
      bool const isReached = cutPoint.getSegEnd(findNewFace(&cut.m_ctx, wall)) == 1;
      EXPECT_EQ(count, isReached ? 0 : 1);
      EXPECT_EQ(single.size(), count);
    }
  }
}
