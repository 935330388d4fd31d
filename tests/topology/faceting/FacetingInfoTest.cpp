/*
 * Tests what faceting records about a face's boundary, and how points at a surface singularity are
 * taken out of that record. The first tests count the points of loops, facet sheets of rectangles
 * and follow recorded boundary points back to their edges. The tests on the cone start from
 * SectorBoundary, whose constructor fills the points per loop, the parameter points, the boundary
 * record and the domain map. removeSingularEdgeInfo then shrinks the first three together, so
 * their sizes have to stay in step.
 */
#include "topology/faceting/FacetingInfo.h"

#include <gtest/gtest.h>

#include "Triangulation/faces/DomainMap.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/Orientation.h"
#include "topology/SampleSolids.h"
#include "topology/faceting/ConstructDomainMap.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/faceting/SingularEdgeInfo.h"

namespace {

TEST(FacetingInfoTest, LoopsOfTwoPointsAreNoBoundary) {
  TriInputBndInfo info;
  int numPnts, numLoops;
  for (int const size : {3, 4}) info.m_numPntsInLoop.append(size);
  EXPECT_EQ(TriInputBndInfo::getNumVertsInTriInputBndInfo(&info, &numPnts, &numLoops, /*check=*/true), ERR_SUCCESS);
  EXPECT_TRUE(numPnts == 7 && numLoops == 2);
  // A loop of two points encloses nothing, so the checked count fails and sets both results to 0.
  // Without the check the same loops are summed, 3 + 4 + 2 = 9, and null may be passed for the
  // number of loops.
  info.m_numPntsInLoop.append(2);
  EXPECT_EQ(TriInputBndInfo::getNumVertsInTriInputBndInfo(&info, &numPnts, &numLoops, /*check=*/true), ERR_FAILURE);
  EXPECT_TRUE(numPnts == 0 && numLoops == 0);
  EXPECT_EQ(TriInputBndInfo::getNumVertsInTriInputBndInfo(&info, &numPnts, nullptr, /*check=*/false), ERR_SUCCESS);
  EXPECT_EQ(numPnts, 9);
}

// Each boundary point of the facets must lie where its record says, also in the components behind the first.
TEST(FacetingInfoTest, BoundaryPointsKnowTheirEdges) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({1, 1}, {8, 7}),
                                           makeRectangle({3, 3}, {5, 4}), makeRectangle({20, 0}, {25, 5})});
  Face const* const face = getFace(*sheet, 0);
  FacetCntrl cntrl;
  cntrl.m_triangleSize = 1;
  Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
  FacetingInfo info;
  ASSERT_TRUE(face->facet(cntrl, topology, nullptr, &info));
  ASSERT_TRUE(info.m_hasVertexInfos);
  ASSERT_EQ(info.m_vertexInfos.size(), topology->numPoints());
  // Four loops of four edges give 16 segments. The vertex records index this one list for the
  // whole face, so an index that started again at 0 in a later component would lead to an edge of
  // another loop.
  ASSERT_EQ(info.m_bndInfo.m_triInputEdgeSegsOnFace.size(), 16);
  int numOfKind[3] = {0, 0, 0};
  for (int i = 0; i < topology->numPoints(); ++i) {
    FacetingVertexInfo const& vertex = info.m_vertexInfos[i];
    ++numOfKind[vertex.m_kind];
    if (vertex.m_kind == FacetingVertexInfo::OTHER_POINT) continue;
    TriInputEdgeSegOnFace const& seg = info.m_bndInfo.m_triInputEdgeSegsOnFace[vertex.m_prevOrigVertIdx];
    XYZ expected, pnt;
    ASSERT_EQ(seg.m_pEdge->evalxyz(toLoopParam(seg.m_pEdge, seg.m_faceIdx, vertex.m_param), expected, nullptr, nullptr),
              ERR_SUCCESS);
    topology->getPoint(i, pnt);
    EXPECT_NEAR(vecDist(pnt, expected), 0, 1e-6);
  }
  EXPECT_EQ(numOfKind[FacetingVertexInfo::GIVEN_BOUNDARY_POINT], 16);
  EXPECT_GT(numOfKind[FacetingVertexInfo::ADDED_BOUNDARY_POINT], 0);
  EXPECT_GT(numOfKind[FacetingVertexInfo::OTHER_POINT], 0);
}

TEST(FacetingInfoTest, ComponentsTooSmallToBeSeenAreLeftOut) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1e-4, 1e-4}), makeRectangle({20, 0}, {25, 5})});
  FacetCntrl cntrl;
  cntrl.m_useLod = cntrl.m_usePixelScale = true;
  Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
  FacetingInfo info;
  ASSERT_TRUE(getFace(*sheet, 0)->facet(cntrl, topology, nullptr, &info));
  // The tiny square is dropped together with its loop, so the four points left are the corners of
  // the second rectangle.
  EXPECT_EQ(topology->numPoints(), 4);
  EXPECT_EQ(info.m_vertexInfos.size(), 4);
  EXPECT_EQ(info.m_bndInfo.m_numPntsInLoop.size(), 1);
}

// The boundary of a cone's sector with its jump at the apex.
struct SectorBoundary {
  // Declared first and so destroyed last, since map is built from the surface of a face in this
  // body.
  Owner<Geometry> geom = makeConeSector();
  Arr<int> pntsPerLoop;
  Arr<double[2]> uvs;
  TriInputBndInfo info;
  Owner<DomainMap> map;

  SectorBoundary() {
    Face* const face = getFace(*geom, 0);
    face->updateEnvelope(/*updateLoops=*/true);
    pntsPerLoop.append(face->getFirstLoop()->appendPntsWithVirtualEdge(&uvs, /*reverse=*/false, /*skipLastPnt=*/true, 1,
                                                                       false, /*useVirtualEdges=*/true, &info));
    info.m_numPntsInLoop = pntsPerLoop;
    EXPECT_EQ(constructDomainMap(FacetCntrl(), FA_REFINED_DELAUNAY, face->getSurface(), &map), ERR_SUCCESS);
  }
};

TEST(SingularEdgeInfoTest, PointsAtTheApexGo) {
  SectorBoundary boundary;
  int numSingular = 0;
  for (TriInputEdgeSegOnFace const& seg : boundary.info.m_triInputEdgeSegsOnFace) numSingular += seg.m_bIsSingularEdge;
  ASSERT_GT(numSingular, 1);
  // One parameter point goes with one segment here, so the number of singular segments is also the
  // number of points to go.
  int const numLeft = boundary.uvs.size() - numSingular;
  ASSERT_EQ(removeSingularEdgeInfo(boundary.map.get(), boundary.pntsPerLoop, boundary.uvs, &boundary.info),
            ERR_SUCCESS);
  EXPECT_EQ(boundary.uvs.size(), numLeft);
  EXPECT_EQ(boundary.pntsPerLoop[0], numLeft);
  EXPECT_EQ(boundary.info.m_numPntsInLoop[0], numLeft);
  ASSERT_EQ(boundary.info.m_triInputEdgeSegsOnFace.size(), numLeft);
  for (TriInputEdgeSegOnFace const& seg : boundary.info.m_triInputEdgeSegsOnFace) EXPECT_FALSE(seg.m_bIsSingularEdge);
}

TEST(SingularEdgeInfoTest, OtherLinesAreRefused) {
  SectorBoundary boundary;
  // Once moved by 0.5, the singular segments no longer lie on a line that the map knows as
  // singular, which is a failure with a report.
  for (TriInputEdgeSegOnFace& seg : boundary.info.m_triInputEdgeSegsOnFace) seg.m_isoValue += 0.5;
  DbgReportCapture const reports;
  EXPECT_EQ(removeSingularEdgeInfo(boundary.map.get(), boundary.pntsPerLoop, boundary.uvs, &boundary.info),
            ERR_FAILURE);
  EXPECT_EQ(reports.count("Surface singularity does not match DomainMap singularities"), 1);
  // A map of another kind is turned down as a bad argument, not as a mismatch.
  ScaleMap const scale;
  EXPECT_EQ(removeSingularEdgeInfo(&scale, boundary.pntsPerLoop, boundary.uvs, &boundary.info), ERR_BAD_ARGUMENTS);
}

}
