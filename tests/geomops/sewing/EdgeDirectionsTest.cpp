/*
 * Checks edge queries on boxes: whether an edge is concave, and which edge of a face ends at a
 * given vertex. The second is compared with a plain search of the face's loop, for each pairing of
 * edge, end and active face. Faces that do not touch the vertex are thus covered too, and there
 * both must give null.
 */
#include "geomops/sewing/EdgeDirections.h"

#include <gtest/gtest.h>

#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

TEST(EdgeDirections, edgesOfBodiesAreConvexAndThoseOfCavitiesConcave) {
  for (bool const isCavity : {false, true}) {
    Owner<Geometry> const body = makeBoxBetween({0, 0, 0}, {1, 2, 3}, isCavity);
    for (int i = 0; i < body->allEdgeCount(); ++i) {
      Edge const* const edge = body->getEdgeList()[i];
      for (int side : {0, 1}) {
        bool isConcave;
        EXPECT_EQ(edgeIsConcave(edge, edge->getFace(side), &isConcave), ERR_SUCCESS);
        EXPECT_EQ(isConcave, isCavity);
      }
    }
  }
}

// The edge found ends at the vertex, as the loop of the face runs.
static Edge* findEdgeThatEndsAt(XYZ const& vertex, Face* face) {
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    XYZ end;
    // Parameter 1 is the end in the sense of this face; seen from the neighbour, the same edge
    // ends at its other vertex.
    EXPECT_EQ(it.data()->evalxyz(1, face, end, nullptr, nullptr), ERR_SUCCESS);
    if (almostEqual(end, vertex)) return it.data();
  }
  return nullptr;
}

TEST(EdgeDirections, findsTheFacesAroundAVertexAlsoPastAGap) {
  for (bool const isOpen : {false, true}) {
    Owner<Geometry> const body = makeBox();
    // Three faces meet at a box corner, so beside the inactive face the way round the vertex is
    // blocked on one side.
    if (isOpen) body->removeFace(getFace(*body, 1), /*makeInactive=*/true);
    Arr<Edge*> edges;
    body->getEdges(edges, /*activeOnly=*/true);
    for (Edge* edge : edges) {
      XYZ ends[2];
      ASSERT_EQ(edge->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
      for (ActiveFaceIter face(body.get()); !face.isDone(); face.increment()) {
        for (bool const atStart : {true, false}) {
          EXPECT_EQ(getEdgeOnFaceAtVertex(face.data(), edge, atStart),
                    findEdgeThatEndsAt(ends[atStart ? 0 : 1], face.data()))
              << "edge " << edge->getTag() << ", face " << face.data()->getTag() << ", start " << atStart;
        }
      }
    }
  }
}
