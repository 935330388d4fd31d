/*
 * Checks twoEdgesMeetOnFace, which tells whether one edge ends on a face where another starts.
 * Edges of a box cover the order within a loop, and meet() builds loose pairs of edges on a
 * surface of choice to cover singular points and seams.
 */
#include "intersection/edgeCrossings/EdgesMeet.h"

#include "intersection/edgeCrossings/SampleEdge.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

TEST(EdgesMeetTest, NeighboursInALoopMeetInItsOrder) {
  Owner<Geometry> const box = makeBox();
  TessEpsCntrl const tols;
  for (int i = 0; i < 6; ++i) {
    Face const* const face = getFace(*box, i);
    Edge const* const edge = face->getFirstLoop()->first();
    // Starts as true to show that the call clears it at an ordinary vertex.
    bool atSingularPnt = true;
    EXPECT_TRUE(twoEdgesMeetOnFace(edge, edge->next(face), face, tols, GVW_WARNING, &atSingularPnt)) << i;
    EXPECT_FALSE(atSingularPnt);
    EXPECT_FALSE(twoEdgesMeetOnFace(edge->next(face), edge, face, tols, GVW_WARNING)) << i;
  }
  // Two faces of a box share at most one edge, so at least one of these two doesn't bound face 1.
  // The answer is then no.
  Face const* const face = getFace(*box, 0);
  EXPECT_FALSE(twoEdgesMeetOnFace(face->getFirstLoop()->first(), face->getFirstLoop()->last(), getFace(*box, 1), tols,
                                  GVW_SILENT));
}

// Two edges of one face given by their points in its parameter plane.
bool meet(Owner<Surface> surface, Arr<EdgePnt> const& pnts1, Arr<EdgePnt> const& pnts2, bool* atSingularPnt) {
  // The surface is released to the face. The edges point to the face and are declared after it, so
  // they are destroyed first.
  Face const face(nullptr, surface.release(), nullptr, /*normalFlipped=*/false);
  Edge edges[2];
  for (Edge& edge : edges) edge.setFace(0, const_cast<Face*>(&face));
  edges[0].setEdgePnts(pnts1, false);
  edges[1].setEdgePnts(pnts2, false);
  return twoEdgesMeetOnFace(&edges[0], &edges[1], &face, TessEpsCntrl(), GVW_WARNING, atSingularPnt);
}

TEST(EdgesMeetTest, DifferentParametersMeetAtSingularPointsOnly) {
  auto const line = [](UV const& a, UV const& b) {
    Arr<EdgePnt> pnts;
    for (UV const& uv : {a, b}) pnts.append(EdgePnt(uv, nullptr));
    return pnts;
  };
  bool atSingularPnt = false;
  // At v = 0 lies the apex of the cone, where u = 1 and u = 2 are the same point. On the cylinder
  // u = 1 and 1 + TWO_PI also coincide in space, but the parameters are a whole turn apart and
  // nothing is singular, so the edges don't meet.
  EXPECT_TRUE(meet(cone(O, 0.5)(), line({1, 2}, {1, 0}), line({2, 0}, {2, 2}), &atSingularPnt));
  EXPECT_TRUE(atSingularPnt);
  EXPECT_FALSE(meet(cylinder(Z, O, 1)(), line({1, 2}, {1, 0}), line({1 + TWO_PI, 0}, {7, 2}), &atSingularPnt));
  EXPECT_FALSE(atSingularPnt);
}

}
