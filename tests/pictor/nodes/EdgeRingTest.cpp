// Edges in the rings of their faces.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/TestBRep.h"
#include "pictor/nodes/brep/LoopEdges.h"

namespace {
// Start, middle and end of each edge in space, as the face's loop runs.
Arr<XYZ> walkLoop(GFace const& face) {
  Arr<XYZ> pnts;
  for (GEdge const* edge : LoopEdges(*face.getFirstGLoop())) {
    // 0.3 and not the exact middle, since the middle of a straight edge would stay in place even
    // if the edge were walked the wrong way.
    for (double t : {0.0, 0.3, 1.0}) {
      double uv[2];
      // Here t runs along the loop, whichever way the edge itself is stored.
      EXPECT_EQ(edge->evalUVAlongFaceLoop(t, edge->getSide(&face), uv), ERR_SUCCESS);
      face.evaluate(uv, pnts.extend(), nullptr, nullptr, nullptr);
    }
  }
  return pnts;
}

void expectSame(Arr<XYZ> const& a, Arr<XYZ> const& b) {
  ASSERT_EQ(a.size(), b.size());
  for (int i = 0; i < a.size(); ++i) EXPECT_LT(vecDist(a[i], b[i]), 1e-12) << "point " << i;
}
}

TEST(EdgeRing, StaysAsItRunsWhenEdgesChangeSidesOrSense) {
  TestBRep body;
  body.addBox(XYZ(0, 0, 0), XYZ(3, 2, 1));
  ASSERT_EQ(body.allEdgeCount(), 12);
  Arr<Arr<XYZ>> before;
  for (int i = 0; i < 6; ++i) before.append(walkLoop(*body.m_faces[i]));
  // Each edge gives three points, so i is a start and (i + 11) % 12 the end of the edge before: 3
  // goes with 2, and 0 with 11.
  for (Arr<XYZ> const& loop : before)
    for (int i = 0; i < loop.size(); i += 3) EXPECT_EQ(loop[i], loop[(i + 11) % 12]) << "edges must meet";

  for (int round = 0; round < 2; ++round) {
    for (int i = 0; i < 12; ++i) {
      // Between them the two conditions give every combination: edge 0 is left alone, 1 gets both
      // changes, 2 is only reversed and 3 only swapped.
      if (i % 2) body.m_edges[i]->swapSides();
      if (i % 3) {
        EXPECT_EQ(body.m_edges[i]->reverseParametrization(), ERR_SUCCESS);
      }
    }
    for (int i = 0; i < 6; ++i) expectSame(walkLoop(*body.m_faces[i]), before[i]);
  }
  // Edge 1 has had both changes in both rounds.
  EXPECT_EQ(body.m_edges[1]->m_edgeFlags, EF_FIRST | EF_LAST) << "done twice, both leave everything as it was";
}

TEST(EdgeRing, SeamStandsInItsRingThroughSideZero) {
  TestPlaneFace face;
  GEdgeLoop loop(&face);
  Owner<GEdge> seam(makeRing(&loop, {UV(0, 0), UV(1, 0), UV(1, 1)}));
  // Both sides now lie on one face, so the face alone cannot tell them apart, and getSide has to
  // settle on 0.
  seam->setFace(1, &face);
  EXPECT_EQ(seam->getSide(&face), 0);
  seam->swapSides();
  // Swapping must leave the ring link on the side that getSide names, or a walk round the loop
  // would lose the seam.
  EXPECT_EQ(seam->m_next[seam->getSide(&face)], &loop);
  double uv[2];
  ASSERT_EQ(seam->evalUVAlongFaceLoop(1.0 / 3, 0, uv), ERR_SUCCESS);
  // The ring closes back to its first point, so three points make three steps, and a third of the
  // way is the second point.
  EXPECT_EQ(UV(uv), UV(1, 0));
}

TEST(EdgeRing, ActiveMeansFaceAndNextLinkOnOneSide) {
  GFace* const gone = reinterpret_cast<GFace*>(16);  // never followed
  GEdgeLoop loop;
  struct Row {
    GFace* face[2];
    GEdgeBase* next[2];
    bool active;
  };
  // A face on one side and a link on the other do not add up to an active edge, nor do two faces
  // or two links alone.
  for (Row const& row : {Row{{gone, nullptr}, {&loop, nullptr}, true}, Row{{nullptr, gone}, {nullptr, &loop}, true},
                         Row{{gone, nullptr}, {nullptr, &loop}, false}, Row{{gone, gone}, {nullptr, nullptr}, false},
                         Row{{nullptr, nullptr}, {&loop, &loop}, false}}) {
    GEdge edge;
    for (int side = 0; side < 2; ++side) {
      edge.m_face[side] = row.face[side];
      edge.m_next[side] = row.next[side];
    }
    EXPECT_EQ(edge.isActive(), row.active);
  }
}

TEST(EdgeRing, RefusesFacesAndSidesThatAreNotThere) {
  TestPlaneFace face, other;
  GEdge edge, next;
  edge.setFace(0, &face);
  // Takes in the reports of the two wrong calls below, so that they can be counted.
  DbgReportCapture reports;
  edge.setNext(&next, &other);
  // The edge does not lie on that face, so no link may be written on either the right or a guessed
  // side.
  EXPECT_EQ(edge.m_next[0], nullptr);
  EXPECT_EQ(reports.count("Assertion failed"), 1);
  EXPECT_EQ(edge.getFace(-1), nullptr);
  EXPECT_EQ(reports.count("Invalid GFace index (-1) on GEdge."), 1);
}

TEST(EdgeRing, GivesPointsInSpaceAndAlongTheLoop) {
  TestBRep body;
  body.addBox(XYZ(0, 0, 0), XYZ(3, 2, 1));
  GEdge* edge = body.m_edges[0];  // from the origin along y
  ASSERT_EQ(edge->approxLength(), 2);
  EXPECT_TRUE(edge->lineOnFace(0));

  Arr<double[3]> pnts;
  ASSERT_EQ(edge->evaluatePnts(0.75, 0.25, &pnts), ERR_SUCCESS);
  // The range may run backwards: it starts at 0.75 of the length 2, which is 1.5.
  EXPECT_EQ(XYZ(pnts[0]), XYZ(0, 1.5, 0));
  edge->m_pnts.append(EdgePnt(UV(1, 0.5), UV(0.5, 1)));
  EXPECT_FALSE(edge->lineOnFace(0));
  ASSERT_EQ(edge->evaluatePnts(1, 0, &pnts), ERR_SUCCESS);
  // The end, the new inner point and the start. The array is filled anew, without what the call
  // before left in it.
  ASSERT_EQ(pnts.size(), 3);
  EXPECT_EQ(XYZ(pnts[0]), XYZ(0, 2, 0));
  // The loop of the second face runs against the edge, so its parameter 0 is the edge's last
  // point.
  EXPECT_EQ(edge->getEdgePntAlongFaceLoop(edge->getFace(1), 0).m_uv[1][0], edge->m_last[1][0]);

  edge->setFace(0, nullptr);
  double start[3], end[3];
  EXPECT_EQ(edge->getEndsXyz(start, end), ERR_SUCCESS) << "the other face serves as well";
  EXPECT_EQ(XYZ(end), XYZ(0, 2, 0));
}
