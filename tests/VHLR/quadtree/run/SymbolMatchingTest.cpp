/*
 * Compares stored results of a symbol with new ones, to tell whether they can stand for each
 * other. One test varies a single value at a time against a fixed record, the other compares the
 * edges of whole boxes that stand elsewhere.
 */
#include "VHLR/quadtree/run/SymbolMatching.h"

#include <gtest/gtest.h>

#include "topology/SampleSolids.h"
#include "topology/edges/Edge.h"

namespace {

TEST(SymbolMatchingTest, ResultsMatchWithinTheirTolerance) {
  SymbolOutputVHLR record;
  record.m_lines.append({4, 3, 0, 0.5f});
  record.m_polylineEdges.extend().append(XYZ(1, 2, 3));
  record.m_ids.append(6);
  // Lines and points may differ by 5e-7 but not by 2e-6, so the limit lies between these. A
  // difference of 1 in the first two numbers of a line or in the id is a mismatch.
  struct {
    LineSignature line;
    double x;
    int id;
    bool matches;
  } const cases[] = {
      {{4, 3, 0, 0.5f}, 1, 6, true},        {{4, 3, 5e-7f, 0.5f}, 1, 6, true},     {{4, 3, 2e-6f, 0.5f}, 1, 6, false},
      {{4, 3, 0, 0.500002f}, 1, 6, false},  {{5, 3, 0, 0.5f}, 1, 6, false},        {{4, 2, 0, 0.5f}, 1, 6, false},
      {{4, 3, 0, 0.5f}, 1 + 5e-7, 6, true}, {{4, 3, 0, 0.5f}, 1 + 2e-6, 6, false}, {{4, 3, 0, 0.5f}, 1, 7, false}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<LineSignature> lines(1);
    lines[0] = test.line;
    Arr<Arr<double[3]>> edges(1);
    edges[0].append(XYZ(test.x, 2, 3));
    Arr<int> ids(1);
    ids[0] = test.id;
    EXPECT_EQ(matchesSymbolRecord(record, lines, edges, ids), test.matches);
  }
}

TEST(SymbolMatchingTest, PlacementsMatchWhenTheirCurvesAreMovedTogether) {
  auto const getEdges = [](Geometry& geom) {
    Arr<GEdge*> edges;
    for (int i = 0; i < geom.getEdgeList().size(); ++i) edges.append(geom.getEdgeList()[i]);
    return edges;
  };
  Owner<Geometry> const body = makeBoxBetween({0, 0, 0}, {1, 2, 3});
  SymbolStageData record;
  record.m_extraCurves = getEdges(*body);
  // The first box is the recorded one shifted by (100, 0, 5), still 1 by 2 by 3 in size. The
  // second shares a corner with the record but measures 2 by 1 by 3, so no single shift fits all
  // its edges.
  struct {
    Owner<Geometry> body;
    bool matches;
  } const cases[] = {{makeBoxBetween({100, 0, 5}, {101, 2, 8}), true}, {makeBoxBetween({0, 0, 0}, {2, 1, 3}), false}};
  for (auto const& test : cases) EXPECT_EQ(matchesEdgeRecord(record, {}, getEdges(*test.body), {}, {}), test.matches);
  // The edges are the recorded ones themselves; the 5 that the record lacks is enough to fail.
  EXPECT_FALSE(matchesEdgeRecord(record, {5}, getEdges(*body), {}, {}));
}

}
