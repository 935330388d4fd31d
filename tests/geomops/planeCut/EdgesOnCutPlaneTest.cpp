/*
 * Cuts two nested cones with the plane of the rim they share, so that every edge lies on the plane
 * and plain edge cutting yields no new edges. The test runs the edge cut and then
 * handleEdgesOnCutPlane for one face after the other within a single context. The second face thus
 * has to pick up the edges made for the first.
 */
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
  // Distance from apex to rim, used as the v of the edge points: the rim has radius 1, so depths
  // of 1 and 2 give sqrt(1 + 1) and sqrt(4 + 1).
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
  // One loop takes the halves in the reverse order of the other, as neighbouring faces run along a
  // shared edge in opposite directions.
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
  // Two, not four: both new faces border the same pair of edges.
  EXPECT_EQ(cut.m_result->allEdgeCount(), 2);
}
