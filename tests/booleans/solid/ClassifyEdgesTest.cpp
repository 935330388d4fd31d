/*
 * Classifies all edges of Booleans between boxes, or between a sheet and a box, and measures what
 * the kept edges bound. The graph is built first, then a flag on the controller selects
 * classification by clusters or the older method, and most cases must give the same result with
 * both. The measures come from the edges alone: their ends, summed face by face, give area and
 * volume and show whether the boundary is closed. Two further tests look at when clusters are
 * ruled out and at how their work is undone.
 */
#include <map>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleIntersectionGraph.h"
#include "topology/Orientation.h"

namespace {

// Each coordinate of low must be below that of high, or the loops made from the corners would turn
// the faces inside out.
struct Box {
  XYZ low, high;
};

// In one geometry, also where they touch.
Owner<Geometry> makeBoxes(std::vector<Box> const& boxes) {
  std::vector<XYZ> corners;
  std::vector<CornerLoops> faces;
  for (auto const& [a, b] : boxes) {
    // Each box adds eight corners of its own, so boxes that touch have no corner index in common.
    int const i = static_cast<int>(corners.size());
    for (double z : {a.z, b.z})
      corners.insert(corners.end(), {{a.x, a.y, z}, {b.x, a.y, z}, {b.x, b.y, z}, {a.x, b.y, z}});
    // The bottom runs the other way round than the top, so that both loops are counterclockwise
    // when seen from outside.
    faces.push_back({{i, i + 3, i + 2, i + 1}});
    faces.push_back({{i + 4, i + 5, i + 6, i + 7}});
    for (int k = 0; k < 4; ++k) {
      int const next = (k + 1) % 4;
      // Up one corner and back down the other; for k = 3 this closes the ring between corners 3
      // and 0.
      faces.push_back({{i + k, i + next, i + 4 + next, i + 4 + k}});
    }
  }
  return makePolyhedron(corners, faces);
}

struct Measures {
  int numEdges = 0;
  double volume = 0, area = 0;
};

// Of the solid that the kept edges bound, all of them straight; for a sheet, of its faces alone. Fails where a face is open.
Measures measureKeptEdges(IntersectionGraph& graph) {
  Measures measures;
  // For each face: a reference point, twice its vector area, and the sum of its edges taken as
  // vectors.
  std::map<Face*, XYZ> origins, doubleAreas, gaps;
  // Only the first geometry is read, so its list must by now also hold what is kept of the second.
  // The union of two boxes that lie apart counts 24 edges, 12 from either.
  for (int i = 0; i < graph.first->allEdgeCount(); ++i) {
    Edge* const edge = graph.first->getEdgeList()[i];
    if (graph.controller.getEdgeClass(edge) != EdgeClassKept) continue;
    ++measures.numEdges;
    XYZ ends[2];
    EXPECT_EQ(edge->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
    for (int side : {0, 1}) {
      Face* const face = edge->getFace(side);
      // Edges of a sheet can lack a face on one side. When the first operand is open, faces that
      // are not its own are left out, so the walls of the cutting box don't add to the area.
      if (!face || (graph.controller.m_geomOpen[0] && graph.controller.m_geom0Faces.find(face) < 0)) continue;
      int const start = edgeRunsWithLoop(edge, side) ? 0 : 1;
      // The first kept edge met at a face fixes the reference point, and emplace leaves it alone
      // afterwards. It must lie in the plane of the face, as the volume below uses it too.
      XYZ const& origin = origins.emplace(face, ends[0]).first->second;
      XYZ term;
      vecCross(ends[start] - origin, ends[1 - start] - origin, term);
      doubleAreas[face] = doubleAreas[face] + term;
      // Once around a closed loop these vectors cancel; a missing edge or one that runs the wrong
      // way leaves a remainder.
      gaps[face] = gaps[face] + ends[1 - start] - ends[start];
    }
  }
  for (auto const& [face, doubleArea] : doubleAreas) {
    EXPECT_LT(gaps[face].length(), 1e-9);
    measures.area += doubleArea.length() / 2;
    // A third of the distance to the plane times half the doubled area, hence the 6. The sign
    // matters: the walls of a cavity count negatively, as in 8 - 0.125 = 7.875 for the small box
    // inside the cube.
    measures.volume += vecDot(origins[face], doubleArea) / 6;
  }
  return measures;
}

void expectMeasures(IntersectionGraph& graph, Measures const& expected) {
  Measures const measures = measureKeptEdges(graph);
  EXPECT_EQ(measures.numEdges, expected.numEdges);
  EXPECT_NEAR(measures.volume, expected.volume, 1e-9);
  EXPECT_NEAR(measures.area, expected.area, 1e-9);
}

Box const CUBE{{0, 0, 0}, {2, 2, 2}};
// They touch along an edge.
std::vector<Box> const DIAGONAL = {{{0, 0, 0}, {1, 1, 1}}, {{1, 1, 0}, {2, 2, 1}}};

TEST(ClassifyEdgesTest, KeptEdgesBoundTheResult) {
  struct {
    char const* name;
    std::vector<Box> boxes[2];
    BooleanType opType;
    // Edges, volume and area, in this order. The notch leaves an L-shaped prism with 6 * 3 = 18
    // edges, a volume of 8 - 2 = 6 and an area of 2 * 3 + 8 * 2 = 22.
    Measures expected;
    // Set for the notch between two boxes that touch along an edge. Filling it gives three unit
    // cubes in an L: volume 3 and area 18 - 4 = 14.
    bool onlyByClusters = false;
  } const cases[] = {
      {"corners", {{CUBE}, {{{1, 1, 1}, {3, 3, 3}}}}, BtUnion, {30, 15, 42}},
      {"corners", {{CUBE}, {{{1, 1, 1}, {3, 3, 3}}}}, BtDifference, {21, 7, 24}},
      {"corners", {{CUBE}, {{{1, 1, 1}, {3, 3, 3}}}}, BtIntersect, {12, 1, 6}},
      {"a whole face", {{CUBE}, {{{2, 0, 0}, {4, 2, 2}}}}, BtUnion, {20, 16, 40}},
      {"a whole face", {{CUBE}, {{{2, 0, 0}, {4, 2, 2}}}}, BtIntersect, {0, 0, 0}},
      {"a whole face", {{CUBE}, {{{2, 0, 0}, {4, 2, 2}}}}, BtDifference, {12, 8, 24}},
      {"flush on four sides", {{CUBE}, {{{1, 0, 0}, {3, 2, 2}}}}, BtUnion, {24, 12, 32}},
      {"flush on four sides", {{CUBE}, {{{1, 0, 0}, {3, 2, 2}}}}, BtIntersect, {12, 4, 16}},
      {"flush on four sides", {{CUBE}, {{{1, 0, 0}, {3, 2, 2}}}}, BtDifference, {12, 4, 16}},
      {"a notch along an edge", {{CUBE}, {{{1, 1, 0}, {3, 3, 2}}}}, BtDifference, {18, 6, 22}},
      {"on a part of a face", {{CUBE}, {{{0.5, 0.5, 2}, {1, 1, 3}}}}, BtUnion, {24, 8.25, 26}},
      {"apart", {{CUBE}, {{{5, 5, 5}, {6, 6, 6}}}}, BtUnion, {24, 9, 30}},
      {"inside", {{CUBE}, {{{0.5, 0.5, 0.5}, {1, 1, 1}}}}, BtDifference, {24, 7.875, 25.5}},
      {"equal", {{CUBE}, {CUBE}}, BtUnion, {12, 8, 24}},
      {"equal", {{CUBE}, {CUBE}}, BtDifference, {0, 0, 0}},
      {"a notch between touching boxes is filled", {DIAGONAL, {{{1, 0, 0}, {2, 1, 1}}}}, BtUnion, {28, 3, 14}, true},
  };
  for (auto const& c : cases)
    for (bool byClusters : {true, false}) {
      if (c.onlyByClusters && !byClusters) continue;
      SCOPED_TRACE(testing::Message() << c.name << ", operation " << c.opType << (byClusters ? ", by clusters" : ""));
      IntersectionGraph graph(makeBoxes(c.boxes[0]), makeBoxes(c.boxes[1]), c.opType);
      ASSERT_EQ(graph.build(), ERR_SUCCESS);
      // To be set before classifyEdges, which takes its method from it.
      graph.controller.m_handleNonManifoldConditions = byClusters;
      DbgReportCapture const reports;
      ASSERT_EQ(graph.controller.classifyEdges(), ERR_SUCCESS);
      // Success is not enough; a classification that only gets there after reporting a problem
      // fails here.
      EXPECT_TRUE(reports.get().empty());
      expectMeasures(graph, c.expected);
    }
}

// Sheets of 4 x 4.
TEST(ClassifyEdgesTest, SheetsAreCutBySolids) {
  struct {
    Box box;
    BooleanType opType;
    // What remains of 16. The first box covers 2 x 2 and leaves 12, the one that starts at the
    // border covers 3 x 2 and leaves 10.
    double area;
  } const cases[] = {
      {{{1, 1, -1}, {3, 3, 1}}, BtDifference, 12},
      {{{1, 1, -1}, {3, 3, 1}}, BtIntersect, 4},
      {{{0, 1, -1}, {3, 3, 1}}, BtDifference, 10},
      {{{0, 1, -1}, {3, 3, 1}}, BtIntersect, 6},
      // A sheet has its material behind it.
      {{{1, 1, -1}, {3, 3, 0}}, BtDifference, 12},
      {{{1, 1, -1}, {3, 3, 0}}, BtIntersect, 4},
      {{{1, 1, 0}, {3, 3, 1}}, BtDifference, 16},
      {{{1, 1, 0}, {3, 3, 1}}, BtIntersect, 0},
  };
  for (auto const& c : cases)
    for (bool byClusters : {true, false}) {
      SCOPED_TRACE(testing::Message() << c.area << (byClusters ? ", by clusters" : ""));
      IntersectionGraph graph(makeSheet({makeRectangle({0, 0}, {4, 4})}), makeBoxes({c.box}), c.opType);
      ASSERT_EQ(graph.build(), ERR_SUCCESS);
      graph.controller.m_handleNonManifoldConditions = byClusters;
      DbgReportCapture const reports;
      ASSERT_EQ(graph.controller.classifyEdges(), ERR_SUCCESS);
      EXPECT_NEAR(measureKeptEdges(graph).area, c.area, 1e-9);
    }
}

TEST(ClassifyEdgesTest, SheetsApartAreNotClassifiedByClusters) {
  // The two squares have corners 1 and 2 in common and thus a whole edge. The two triangles meet
  // only in corner 1, and for these the cluster method has to be suppressed.
  std::vector<XYZ> const corners = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}, {2, 1, 0}};
  struct {
    std::vector<CornerLoops> faces;
    bool suppress;
  } const cases[] = {{{{{0, 1, 2, 3}}, {{1, 4, 5, 2}}}, false}, {{{{0, 1, 2}}, {{1, 4, 5}}}, true}};
  for (auto const& c : cases) {
    IntersectionGraph graph(makePolyhedron(corners, c.faces), makeBoxes({CUBE}));
    bool suppress;
    ASSERT_EQ(graph.controller.shouldSuppressNonManifoldHandling(&suppress), ERR_SUCCESS);
    EXPECT_EQ(suppress, c.suppress);
  }
}

// The older method goes on as if nothing had happened.
TEST(ClassifyEdgesTest, ClustersCanBeUndone) {
  IntersectionGraph graph(makeBoxes(DIAGONAL), makeBoxes({{{1, 0, 0}, {2, 1, 1}}}), BtUnion);
  ASSERT_EQ(graph.build(), ERR_SUCCESS);
  int const numEdges = graph.first->allEdgeCount();
  std::vector<int> numPnts;
  // Taken after the build, because the undoing must lead back to this state and not to that of the
  // bare operands.
  for (VertexInfo const& vertex : graph.controller.m_vertices) numPnts.push_back(vertex.getNumPntsOnEdge());
  bool isAmbiguous;
  ASSERT_EQ(graph.controller.classifyEdgesByClusters(&isAmbiguous), ERR_SUCCESS);
  // Makes sure that there is something to undo: the clusters have added edges to the first
  // geometry.
  EXPECT_GT(graph.first->allEdgeCount(), numEdges);
  EXPECT_TRUE(graph.controller.m_geom0Changed);

  ASSERT_EQ(graph.controller.undoClusterClassification(), ERR_SUCCESS);
  EXPECT_FALSE(graph.controller.m_geom0Changed);
  ASSERT_EQ(graph.first->allEdgeCount(), numEdges);
  // Compares by index, so the vertices must also be in their old order.
  for (size_t i = 0; i < numPnts.size(); ++i) EXPECT_EQ(graph.controller.m_vertices[i].getNumPntsOnEdge(), numPnts[i]);
  for (Edge const* edge : graph.getIntEdges()) EXPECT_FALSE(edge->isFlipped());
  Arr<Edge*> edges;
  for (int operand : {0, 1}) {
    graph.controller.collectGeomEdges(operand, edges);
    for (Edge* edge : edges) EXPECT_EQ(graph.controller.getEdgeClass(edge), EdgeClassUnset);
  }
}

}
