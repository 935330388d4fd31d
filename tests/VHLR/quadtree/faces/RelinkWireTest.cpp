/*
 * Checks how a face is cut into regions by lines and how edge points are respaced. Point chains go
 * into a wire as links, which are merged, split where they cross, cleaned of duplicates and dead
 * ends, and then walked loop by loop. RegionWire runs these steps and reduces each loop to its
 * signed area, so the tests can compare regions by number. Loops around islands come out
 * clockwise, with a negative area.
 */
#include "VHLR/quadtree/faces/RelinkWire.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/faces/RebuiltFaces.h"
#include "VHLR/quadtree/lines/LineVHLR.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

// The sides of a face are pieces of its boundary, cuts are lines that bound what lies on both sides.
class RegionWire {
 public:
  explicit RegionWire(std::vector<UV> const& boundary) {
    for (size_t i = 0; i < boundary.size(); ++i) {
      m_edges.append(new Edge);
      // A side has no backward sequence, since the face lies on one side of it. The modulo joins
      // the last corner to the first.
      addChain({boundary[i], boundary[(i + 1) % boundary.size()]}, new RelinkEdgeSequence(m_edges[int(i)]), nullptr);
    }
  }
  void addCut(std::vector<UV> const& pnts) {
    addChain(pnts, new RelinkLineSequence(nullptr, false), new RelinkLineSequence(nullptr, true));
  }

  // The signed area of each loop, from the smallest.
  std::vector<double> traceAreas() {
    constexpr double TOL = 1e-3;
    Outline const box(XYZ(-10, -10, 0), XYZ(10, 10, 0));
    // The order matters. Splitting creates new vertices, which the second merge joins to their
    // neighbours within the tolerance; merging can make links coincide, and dropping those can
    // leave dead ends to prune. Angles come last, when the links no longer change.
    m_wire.mergeCloseVertices(box, DOUBLE_EPS);
    m_wire.splitLinksAtCrossings(box, TOL);
    m_wire.mergeCloseVertices(box, TOL);
    m_wire.removeDuplicateLinks();
    m_wire.pruneAllDanglingChains();
    m_wire.computeLinkAngles();
    std::vector<double> areas;
    RelinkVertex* start;
    // Ends when no unused link is left, so tracing must use up links even if it finds no loop.
    while (RelinkLink* const link = m_wire.findStartLink(&start)) {
      Arr<RelinkSequence*> sequences;
      Arr<RelinkWire::Chain> chains;
      if (!m_wire.traceLoop(link, start, sequences, chains)) continue;
      EXPECT_EQ(sequences.size(), chains.size());
      double area = 0;
      for (int i = 0; i < chains.size(); ++i) {
        // Chains join end to start, and the last leads back to the first; a single chain closes on
        // itself.
        EXPECT_EQ(chains[i].back(), chains[(i + 1) % chains.size()][0]);
        for (int k = 1; k < chains[i].size(); ++k) area += vecCross2d(chains[i][k - 1]->m_pnt, chains[i][k]->m_pnt) / 2;
      }
      areas.push_back(area);
    }
    std::sort(areas.begin(), areas.end());
    return areas;
  }

 private:
  // Takes ownership of the sequences; the wire just refers to them.
  void addChain(std::vector<UV> const& pnts, RelinkSequence* forward, RelinkSequence* backward) {
    m_sequences.append(forward);
    if (backward) m_sequences.append(backward);
    Arr<double[3]> chain;
    for (UV const& pnt : pnts) chain.append(XYZ(pnt.u, pnt.v, 0));
    m_wire.addPointChainToWire(chain, forward, backward);
  }

  // Must be declared before m_wire, whose initializer uses it.
  Owner<Geometry> m_sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  RelinkWire m_wire{m_sheet.get(), getFace(*m_sheet, 0)};
  OwnerArr<Edge> m_edges;
  OwnerArr<RelinkSequence> m_sequences;
};

}

TEST(RelinkWire, cutsDivideAFaceIntoItsRegions) {
  std::vector<UV> const island = {{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}};
  // In "ends in a row" the three ends at u = 2 are 0.0008 and 0.0009 apart, each step within 0.001
  // though the whole is not. They become one vertex at v = 1, so the area below is 0.9983 + 0.9991
  // + 2 = 3.9974. A cut that ends inside or runs along the boundary divides nothing, and the area
  // of 16 around the island doesn't have the island subtracted.
  struct {
    char const* m_name;
    std::vector<std::vector<UV>> m_cuts;
    std::vector<double> m_areas;
  } const cases[] = {
      {"across, and further", {{{-1, 1}, {5, 1}}}, {4, 12}},
      {"two that cross", {{{0, 1}, {4, 1}}, {{1, 0}, {1, 4}}}, {1, 3, 3, 9}},
      {"ends in a row",
       {{{0, 0.9983}, {2, 0.9983}}, {{2, 0.9991}, {4, 0.9991}}, {{2, 1}, {2, 4}}},
       {3.9974, 6.0009, 6.0017}},
      {"ends inside", {{{-1, 1}, {2, 1}, {2, 2}}}, {16}},
      {"on the boundary", {{{0, 0}, {4, 0}}}, {16}},
      {"island", {island}, {-4, 4, 16}},
      {"island on a bridge", {island, {{0, 2}, {1, 2}}}, {-4, 4, 16}},
      {"outside", {{{5, 0}, {5, 4}}}, {16}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.m_name);
    RegionWire wire(makeRectangle({0, 0}, {4, 4}));
    for (auto const& cut : c.m_cuts) wire.addCut(cut);
    std::vector<double> const areas = wire.traceAreas();
    ASSERT_EQ(areas.size(), c.m_areas.size());
    for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], c.m_areas[i], 1e-9);
  }
}

TEST(RelinkWire, facesKeepWhatIsOnBothSidesOfANeckAsNarrowAsTheTolerance) {
  // The neck is 0.0005 high, so its two sides fall together and a 4 x 4 and a 2 x 4 piece remain.
  RegionWire wire(
      {{0, 0}, {4, 0}, {4, 2}, {6, 2}, {6, 0}, {8, 0}, {8, 4}, {6, 4}, {6, 2.0005}, {4, 2.0005}, {4, 4}, {0, 4}});
  std::vector<double> const areas = wire.traceAreas();
  ASSERT_EQ(areas.size(), 2);
  EXPECT_NEAR(areas[0], 8, 1e-2);
  EXPECT_NEAR(areas[1], 16, 1e-2);
}

// The lowest sides run there, back and there again, within the tolerance. Where the boundary starts decides their order.
TEST(RelinkWire, ofThreeSidesOnOneLineOneStays) {
  std::vector<UV> boundary = {{0, 0}, {4, 0}, {0, 0.0002}, {4, 0.0004}, {4, 4}, {0, 4}};
  for (size_t i = 0; i < boundary.size(); ++i) {
    SCOPED_TRACE(i);
    std::vector<double> const areas = RegionWire(boundary).traceAreas();
    ASSERT_EQ(areas.size(), 1);
    EXPECT_NEAR(areas[0], 16, 1e-2);
    // Each pass starts the boundary one corner later, so the three near-coincident sides are added
    // in different orders.
    std::rotate(boundary.begin(), boundary.begin() + 1, boundary.end());
  }
}

TEST(RelinkWire, piecesOfOneSourceBecomeOneChain) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  RelinkWire wire(sheet.get(), getFace(*sheet, 0));
  Edge edges[2];
  RelinkEdgeSequence sequences[] = {RelinkEdgeSequence(&edges[0]), RelinkEdgeSequence(&edges[1])};
  // The walk starts in the middle of the first edge.
  int const sources[] = {0, 1, 1, 0, 0};
  Arr<RelinkVertex*> corners;
  for (UV const& corner : makeCircle(5)) corners.append(wire.addWireVertex(XYZ(corner.u, corner.v, 0)));
  for (int i = 0; i < 5; ++i) wire.addLink(corners[i], corners[(i + 1) % 5], &sequences[sources[i]], nullptr);

  RelinkVertex* start;
  RelinkLink* const link = wire.findStartLink(&start);
  Arr<RelinkSequence*> found;
  Arr<RelinkWire::Chain> chains;
  ASSERT_TRUE(wire.traceLoop(link, start, found, chains));
  ASSERT_EQ(found.size(), 2);
  EXPECT_EQ(found[0], &sequences[1]);
  EXPECT_EQ(chains[0].size(), 3);
  EXPECT_EQ(chains[1].size(), 4);
  EXPECT_EQ(chains[1][0], corners[3]);
  // Tracing the loop used up its links.
  EXPECT_EQ(wire.findStartLink(&start), nullptr);
}

TEST(RelinkWire, directionsHaveAnglesUpToAFullTurn) {
  EXPECT_NEAR(directionAngle(UV(-1, 0)), PI, 1e-12);
  // Downwards is 1.5 * PI, not -PI / 2, so that sorting by angle goes once round from 0.
  EXPECT_NEAR(directionAngle(UV(0, -1)), 1.5 * PI, 1e-12);
  EXPECT_EQ(directionAngle(UV(0, 0)), 0);
}

TEST(RebuiltFaces, pointsOfAnEdgeAreSpacedEvenly) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {8, 8})});
  Face* const face = getFace(*sheet, 0);
  Edge edge;
  Arr<EdgePnt> pnts;
  // Four short steps and a long one: the total of 8 is divided by four segments, giving u = 0, 2,
  // 4, 6, 8. The number of points stays the same.
  for (double const u : {0.0, 0.1, 0.2, 0.3, 8.0}) pnts.append(EdgePnt(UV(u, 2), UV(7, 7)));
  edge.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  ASSERT_FALSE(uniformizeEdgePnts(face->getSurface(), &edge, pnts));
  ASSERT_EQ(pnts.size(), 5);
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(pnts[i][0][0], 2 * i, 1e-12);
  EXPECT_EQ(pnts[4][1][0], 7);

  // With all points equal the edge has no length to divide, which must be reported as a failure.
  for (EdgePnt& pnt : pnts) pnt = pnts[0];
  edge.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  EXPECT_EQ(uniformizeEdgePnts(face->getSurface(), &edge, pnts), ERR_FAILURE);
  EXPECT_EQ(uniformizeEdgePnts(face->getSurface(), nullptr, pnts), ERR_FAILURE);
  EXPECT_EQ(uniformizeEdgePnts(face->getSurface(), sheet->getEdgeList()[0], pnts), ERR_SUCCESS);
}
