/*
 * Checks findInteriorEdgeIntersections, which compares the edges of a list with each other and
 * maps an edge to the places where others meet it between its ends. Edges are given as lines in
 * the parameter plane, so the expected parameters follow from plain proportions.
 */
#include "intersection/edgeCrossings/InteriorEdgeIntersections.h"

#include "intersection/edgeCrossings/SampleFaceWithEdges.h"

namespace {

TEST(InteriorEdgeIntersectionsTest, EachEdgeGetsThePlacesBetweenItsEnds) {
  // A place is listed once however many edges pass through it, and in rising order: the comb's
  // teeth come as 8, 2 but give 0.2, 0.8. The tooth that starts on the base marks the base and not
  // itself, since the place is its own end. Overlapping lines mark each other's ends: 4 of 10 is
  // 0.4, and (10 - 4) / 10 is 0.6.
  struct {
    char const* what;
    std::vector<std::vector<UV>> lines;
    std::vector<std::vector<double>> params;  // for each line
  } const cases[] = {
      {"three through one point", {{{0, 0}, {10, 10}}, {{0, 10}, {10, 0}}, {{0, 5}, {10, 5}}}, {{0.5}, {0.5}, {0.5}}},
      {"a comb", {{{0, 0}, {10, 0}}, {{8, -1}, {8, 1}}, {{2, 0}, {2, 1}}}, {{0.2, 0.8}, {0.5}, {}}},
      {"an overlap", {{{0, 0}, {10, 0}}, {{4, 0}, {14, 0}}}, {{0.4}, {0.6}}},
      {"a corner", {{{0, 0}, {10, 0}}, {{10, 0}, {10, 10}}}, {{}, {}}},
      {"one alone", {{{0, 0}, {10, 0}}}, {{}}},
  };
  for (auto const& test : cases) {
    for (bool oldRules : {false, true}) {
      SCOPED_TRACE(test.what);
      SampleFaceWithEdges face;
      Arr<Edge const*> edges;
      for (std::vector<UV> const& line : test.lines) edges.append(face.addEdge(line));
      PntsOnConstEdges pnts;
      EXPECT_EQ(findInteriorEdgeIntersections(&edges, TessEpsCntrl(), &pnts, nullptr, oldRules), ERR_SUCCESS);
      for (int i = 0; i < edges.size(); ++i) {
        std::vector<double> const& expected = test.params[i];
        // An edge without places has no entry at all. The count is taken before operator[] is
        // used, which would insert one.
        ASSERT_EQ(pnts.count(edges[i]), expected.empty() ? 0u : 1u) << i;
        if (expected.empty()) continue;
        ASSERT_EQ(pnts[edges[i]].size(), static_cast<int>(expected.size())) << i;
        for (size_t k = 0; k < expected.size(); ++k) EXPECT_NEAR(pnts[edges[i]][k].m_edgeParam, expected[k], 1e-9);
      }
    }
  }
}

TEST(InteriorEdgeIntersectionsTest, EdgesWithBoxesApartAreNotCompared) {
  SampleFaceWithEdges face;
  Arr<Edge const*> edges;
  edges.append(face.addEdge({{0, 0}, {10, 10}}));
  edges.append(face.addEdge({{0, 10}, {10, 0}}));
  PntsOnConstEdges pnts;
  // The lines cross at (5, 5) in both rounds, and just the given boxes differ, so an empty result
  // shows that the boxes decide. The map still holds the places of the first round when the second
  // starts, which shows that earlier contents are dropped.
  for (bool areApart : {false, true}) {
    crs::Map<Edge const*, Envelope> boxes;
    boxes[edges[0]] = Envelope(UV(0, 0), UV(10, 10));
    boxes[edges[1]] = areApart ? Envelope(UV(20, 0), UV(30, 10)) : boxes[edges[0]];
    EXPECT_EQ(findInteriorEdgeIntersections(&edges, TessEpsCntrl(), &pnts, &boxes, false), ERR_SUCCESS);
    EXPECT_EQ(pnts.empty(), areApart);
  }
}

}
