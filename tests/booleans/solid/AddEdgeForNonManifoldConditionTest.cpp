/*
 * Checks how a Boolean adds a second edge along an existing one and how it takes it back. Each
 * round gives a new controller the vertices at one or both ends of a box edge, then asks for the
 * new edge from the vertex at the chosen end. On success both vertices list the new edge. On
 * failure, and after removeAddedEdges, the geometry and the controller must be as before, since
 * all rounds share the same box.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"

namespace {

// The far vertex is missing in the last round: then nothing of the new edge may be left.
TEST(AddEdgeForNonManifoldConditionTest, TheNewEdgeRunsBesideTheOldOneOrIsTakenOutAgain) {
  Owner<Geometry> const first = makeBox(), second = makeBox();
  LocalGeomGenerator generator;
  first->setCurGeomGenerator(&generator);
  Edge* const model = first->getEdgeList()[0];
  Face *const face0 = model->getFace(0), *const face1 = model->getFace(1);
  FaceXSecForCyclicSort xsecs[2];
  // The faces are given in reverse order. The history key below repeats this order, while the new
  // edge has face0 and face1 on the same sides as the old one.
  xsecs[0].m_pFace = face1;
  xsecs[1].m_pFace = face0;
  int const numEdges = first->allEdgeCount();

  for (bool hasFarVertex : {true, false})
    for (int end : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "end " << end << " far vertex " << hasFarVertex);
      BooleanController controller(first.get(), second.get(), BtUnion, false, false, BooleanOptionsAbsorb(),
                                   /*shrinkBoxTest=*/true);
      // The vertex at the chosen end is appended first, so index 0 is the one the edge starts from
      // and index 1, if there is one, the far one.
      for (int at : {end, 1 - end}) {
        if (at != end && !hasFarVertex) continue;
        VertexInfo vertex;
        vertex.m_pntsOnEdges[0].append(PntOnEdge(model, at, at == 0 ? model->m_first : model->m_last));
        controller.m_vertices.append(vertex);
      }
      EdgeCluster cluster;
      cluster.m_edges.append({controller.m_vertices[0].m_pntsOnEdges[0][0], end == 0, PoeGeom0Edge});
      DbgReportCapture const reports;
      auto const add = [&] {
        return controller.addEdgeForNonManifoldCondition(&controller.m_vertices[0], &cluster, {&xsecs[0], &xsecs[1]});
      };
      EXPECT_EQ(add(), hasFarVertex ? ERR_SUCCESS : ERR_FAILURE);
      EXPECT_EQ(reports.count("Did not find VertexInfo at other end of new edge."), hasFarVertex ? 0 : 1);
      EXPECT_EQ(controller.m_geom0Changed, hasFarVertex);

      if (hasFarVertex) {
        Edge* const edge = generator.getEdgeForHistForWrite({17, face1->getTag(), face0->getTag(), 0});
        ASSERT_TRUE(edge);
        EXPECT_EQ(controller.getEdgeClass(edge), EdgeClassKept);
        EXPECT_TRUE(edge->getFace(0) == face0 && edge->getFace(1) == face1 && edge->numPnts() == model->numPnts());
        for (int i : {0, 1}) {
          ASSERT_EQ(controller.m_vertices[i].m_pntsOnEdges[0].size(), 2);
          EXPECT_EQ(controller.m_vertices[i].m_pntsOnEdges[0][1].m_edgeParam, i == 0 ? end : 1 - end);
        }
        ASSERT_EQ(add(), ERR_SUCCESS);
        // A second edge between the same faces differs from the first only in the last key, which
        // counts up from 0.
        EXPECT_TRUE(generator.getEdgeForHistForWrite({17, face1->getTag(), face0->getTag(), 1}));
        // Starting at index 0 removes both added edges.
        controller.removeAddedEdges(0);
      }
      for (VertexInfo const& vertex : controller.m_vertices) EXPECT_EQ(vertex.m_pntsOnEdges[0].size(), 1);
      EXPECT_EQ(first->allEdgeCount(), numEdges);
      EXPECT_TRUE(controller.m_nonManifoldEdges.empty() && controller.m_edgeClass.empty());

      xsecs[1].m_geomIdx = 1;
      EXPECT_EQ(add(), ERR_BAD_ARGUMENTS);
      EXPECT_EQ(reports.count("input faceXSecs have different geomIdx."), 1);
      // The cross sections outlive the round, so the next one needs them to match again.
      xsecs[1].m_geomIdx = 0;
    }
}

}
