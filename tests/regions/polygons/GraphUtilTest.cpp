/*
 * Checks how an undirected integer graph is built edge by edge and taken apart into chains of
 * nodes. The chain test goes through getChains, which copies the chains into standard vectors for
 * comparison; the other test keeps a shared record per edge instead of a plain set of neighbours.
 */
#include "regions/polygons/GraphUtil.h"

#include <gtest/gtest.h>

namespace {

using Edges = std::vector<std::pair<int, int>>;
using Chains = std::vector<std::vector<int>>;

Chains getChains(Edges const& edges) {
  crs::Map<int, crs::Set<int>> graph;
  for (auto const& [a, b] : edges) GraphUtil::addEdge(graph, a, b);
  Arr<Arr<int>> chains;
  GraphUtil::extractChains(graph, chains);
  // Extraction uses the graph up; an edge left here would be missing from the chains.
  EXPECT_TRUE(graph.empty());
  Chains copies;
  for (Arr<int> const& chain : chains) copies.emplace_back(chain.begin(), chain.end());
  return copies;
}

// In the second case 0-1 is given twice but walked once, as neighbours are held in a set.
TEST(GraphUtilTest, GraphsAreTakenApartIntoPaths) {
  struct {
    Edges edges;
    Chains chains;
  } const cases[] = {
      {{}, {}},
      {{{2, 1}, {1, 0}, {0, 2}, {0, 1}}, {{0, 1, 2, 0}}},
      {{{0, 1}, {0, 2}, {1, 2}, {1, 3}, {2, 3}}, {{0, 1, 2, 0}, {1, 3, 2}}},
      {{{1, 2}, {2, 3}, {3, 1}, {9, 4}, {4, 5}}, {{5, 4, 9}, {1, 2, 3, 1}}},  // the open path first, from an end
  };
  for (auto const& test : cases) EXPECT_EQ(getChains(test.edges), test.chains);

  DbgReportCapture reports;
  EXPECT_EQ(getChains({{0, 0}}), (Chains{{0, 0}}));
  EXPECT_EQ(reports.count("Node not found"), 1);
}

TEST(GraphUtilTest, BothEndsOfAnEdgeShareItsRecord) {
  crs::Map<int, crs::Map<int, std::shared_ptr<int>>> graph;
  auto const [place, isNew] = GraphUtil::addEdge(graph, 1, 2);
  EXPECT_TRUE(isNew);
  EXPECT_EQ(*place->second, 0);
  *place->second = 7;
  EXPECT_FALSE(GraphUtil::addEdge(graph, 2, 1).second);
  EXPECT_EQ(*graph[2][1], 7);
}

}
