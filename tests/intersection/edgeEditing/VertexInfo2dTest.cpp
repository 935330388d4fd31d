/*
 * Checks how edges are divided at vertices. findOrAddVertexInfo2d gathers the places, addPntOnEdge
 * notes where a place lies on an edge, and splitEdgesAtVertices cuts there and rewrites the notes
 * so that they name the new pieces. makeVertices does the first two steps for the 10 long edge of
 * the box, and checkDivision cuts and compares the pieces with the notes.
 */
#include "intersection/edgeEditing/VertexInfo2d.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AProgressCtrl.h"
#include "history/FaceHist.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeEditing/BoxWithHistory.h"
#include "intersection/faceSplitting/HistForSplitEdgeGenerator.h"

namespace {

// Vertices on the edge of the box, in this order.
Arr<VertexInfo2d> makeVertices(BoxWithHistory const& box, std::vector<double> const& params) {
  Arr<VertexInfo2d> vertices;
  for (double t : params) {
    XYZ xyz;
    EXPECT_EQ(box.edge->evalxyz(t, xyz, nullptr, nullptr), ERR_SUCCESS);
    // The pointer leads into the array and is used only until the next vertex is added, which may
    // move them.
    VertexInfo2d* const vertex = findOrAddVertexInfo2d(xyz, vertices, box.geom->getVertexTol());
    bool added;
    EXPECT_EQ(vertex->addPntOnEdge({box.edge, t, getPntAt(box.edge, t)}, box.geom->getVertexTol(), &added),
              ERR_SUCCESS);
    EXPECT_TRUE(added);
  }
  return vertices;
}

// Leaves out edges that were cut again later. Sorting makes the result independent of the set's
// order, and rounding to 1e-6 lets the lengths be compared exactly.
std::vector<double> getLengths(crs::Set<Edge*> const& edges) {
  std::vector<double> lengths;
  for (Edge const* edge : edges)
    if (edge->isActive()) lengths.push_back(std::round(edge->approxLength() * 1e6) / 1e6);
  std::sort(lengths.begin(), lengths.end());
  return lengths;
}

// Lets the first part go on as the old edge, so only the second part needs a history. The running
// number keeps those histories apart when one edge is cut many times.
struct KeepFirst : HistForSplitEdgeGenerator {
  void getHists(int edgeTag, bool* firstKeepsEdge, EdgeHist*, EdgeHist* second) override {
    *firstKeepsEdge = true;
    *second = EdgeHist(GridEdge, edgeTag, m_numCalls++, -1);
  }
  int m_numCalls = 0;
};

void checkDivision(std::vector<double> const& params, std::vector<double> const& lengths, bool keepFirst) {
  SCOPED_TRACE(testing::Message() << params.size() << " vertices from " << params[0] << (keepFirst ? ", kept" : ""));
  BoxWithHistory box;
  Arr<VertexInfo2d> vertices = makeVertices(box, params);
  crs::Set<Edge*> newEdges;
  KeepFirst histGen;
  ASSERT_EQ(splitEdgesAtVertices(vertices, box.geom->getTessEpsCntrl(), box.geom.get(), keepFirst ? &histGen : nullptr,
                                 /*copyTag=*/false, &newEdges, /*progress=*/nullptr),
            ERR_SUCCESS);
  EXPECT_EQ(getLengths(newEdges), lengths);
  // One edge of 12 gives way to the pieces, whether or not the first of them is the old edge
  // itself.
  EXPECT_EQ(box.countActiveEdges(), 11 + lengths.size());
  EXPECT_EQ(newEdges.contains(box.edge), keepFirst);
  for (VertexInfo2d const& vertex : vertices) {
    // An inner vertex ends one piece and starts the next, so it has two notes, with parameter 1 on
    // the one and 0 on the other.
    EXPECT_EQ(vertex.m_pntsOnEdges.size(), 2);
    for (PntOnEdge const& pnt : vertex.m_pntsOnEdges) {
      EXPECT_TRUE(pnt.m_pEdge->isActive());
      EXPECT_EQ(isEndpointOfEdge(vertex.m_pnt, pnt.m_pEdge, 1e-6), pnt.m_edgeParam == 0 ? START_OF_EDGE : END_OF_EDGE);
    }
  }
}

TEST(VertexInfo2dTest, EdgesAreDividedAtVertices) {
  // Rounded in the same way as in getLengths, since the two lists are compared exactly.
  std::vector<double> many, equalLengths(52, std::round(1e7 / 52) / 1e6);
  // Since 7 and 51 have no common factor, the numbers 1 to 51 each come up once, but out of order:
  // 1, 8, 15 and so on, with 6 following 50.
  for (int i = 0; i < 51; ++i) many.push_back((i * 7 % 51 + 1) / 52.0);
  for (bool keepFirst : {false, true}) {
    checkDivision({0.3, 0.6}, {3, 3, 4}, keepFirst);
    checkDivision({0.6, 0.3}, {3, 3, 4}, keepFirst);
    checkDivision(many, equalLengths, keepFirst);
  }
}

TEST(VertexInfo2dTest, EndsAndStopsDivideNothing) {
  struct Stop : AProgressCtrl {
    bool shouldStop() override { return true; }
  } stop;
  BoxWithHistory box;
  // The three sets can be made at once because the first two calls cut nothing and leave the edge
  // whole. The parameter 0.999999 is 1e-5 from the end of the edge and counts as the end.
  Arr<VertexInfo2d> inner = makeVertices(box, {0.5}), ends = makeVertices(box, {0, 0.999999}),
                    near = makeVertices(box, {0.5, 0.50001});
  auto const split = [&](Arr<VertexInfo2d>& vertices, AProgressCtrl* progress) {
    return splitEdgesAtVertices(vertices, box.geom->getTessEpsCntrl(), box.geom.get(), nullptr, false, nullptr,
                                progress);
  };
  EXPECT_EQ(split(inner, &stop), ERR_STOPPED);
  EXPECT_EQ(split(ends, nullptr), ERR_SUCCESS);
  EXPECT_EQ(box.countActiveEdges(), 12);
  // Two different parameters now claim the same point, which would leave a piece between a vertex
  // and itself.
  near[1].m_pnt = near[0].m_pnt;
  EXPECT_EQ(split(near, nullptr), ERR_FAILURE);
}

TEST(VertexInfo2dTest, EdgesAreNotedOnce) {
  BoxWithHistory box;
  Arr<VertexInfo2d> vertices = makeVertices(box, {0});
  VertexInfo2d& vertex = vertices[0];
  double const tol = box.geom->getVertexTol();
  bool added = true;
  EXPECT_EQ(vertex.addPntOnEdge({box.edge, 0, {}}, tol, &added), ERR_SUCCESS);
  EXPECT_FALSE(added);
  // The edge is already noted with parameter 0, and 0.1 lies a whole unit away from it.
  EXPECT_EQ(vertex.addPntOnEdge({box.edge, 0.1, {}}, tol), ERR_FAILURE);
  EXPECT_EQ(vertex.addPntOnEdge({}, tol), ERR_BAD_ARGUMENTS);
  // The parameter chooses which end is asked for: below 0.5 the start, from 0.5 on the end. The
  // vertex has only the start so far.
  EXPECT_TRUE(vertex.hasEdgeEnd(box.edge, 0.49));
  EXPECT_FALSE(vertex.hasEdgeEnd(box.edge, 0.5));
  // Notes on new edges count as well, so the end is found from now on.
  vertex.m_pntsOnNewEdges.append({box.edge, 1, {}});
  EXPECT_TRUE(vertex.hasEdgeEnd(box.edge, 0.51));
  int idx;
  // Half a tolerance away is still the same place. No vertex is added, so the reference stays
  // good.
  EXPECT_EQ(findOrAddVertexInfo2d(vertex.m_pnt + XYZ(tol / 2, 0, 0), vertices, tol, &idx), &vertex);
  EXPECT_EQ(idx, 0);
}

}
