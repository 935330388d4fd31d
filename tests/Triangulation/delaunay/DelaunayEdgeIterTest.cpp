/*
 * Walks through the edges that each iterator yields and compares them with a written list.
 * collect() drives an iterator from init() until isDone() and also holds numEdges() against the
 * number of edges seen. Loops close back to their first point; polylines and segments stay open.
 */
#include "MakeArr.h"
#include "Triangulation/delaunay/DelaunayEdgeIter.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using Edges = std::vector<std::pair<int, int>>;

Edges collect(DelaunayEdgeIter&& iter) {
  Edges edges;
  for (iter.init(); !iter.isDone(); iter.increment()) {
    int edge[2];
    iter.getEdge(edge);
    edges.emplace_back(edge[0], edge[1]);
  }
  EXPECT_EQ(iter.numEdges(), static_cast<int>(edges.size()));
  return edges;
}

TEST(DelaunayEdgeIter, YieldsLoopsAndPolylines) {
  // The empty loop yields no edge and takes up no index, so the third loop starts at 3.
  Arr<int> const sizes = makeArr({3, 0, 4});
  Edges const loops = {{0, 1}, {1, 2}, {2, 0}, {3, 4}, {4, 5}, {5, 6}, {6, 3}};
  EXPECT_EQ(collect(ContourEdgeIter(sizes)), loops);

  Arr<Arr<UV>> const polylines = makeArr({makeArr<UV>({{1, 2}, {3, 4}}), makeArr<UV>({{5, 6}, {7, 8}, {9, 9}})});
  // Ten points exist beforehand, so those of the polylines are appended as 10 to 14, and their
  // edges use these indices.
  Arr<double[2]> points(10);
  Edges expected = loops;
  expected.insert(expected.end(), {{10, 11}, {12, 13}, {13, 14}});
  EXPECT_EQ(collect(ContourAndSilhouetteEdgeIter(sizes, &polylines, &points)), expected);
  ASSERT_EQ(points.size(), 15);
  EXPECT_EQ(UV(points[13]), UV(7, 8));

  EXPECT_EQ(collect(SilhouetteSegmentIter(nullptr, nullptr)), Edges());
}

// The lists stay with the caller, who may still change them.
TEST(DelaunayEdgeIter, YieldsIndexLoopsThenSegments) {
  Arr<Arr<int>> loops = makeArr({makeArr({5, 7, 9}), makeArr<int>({})});
  Arr<std::pair<int, int>> segments = makeArr<std::pair<int, int>>({{2, 8}});
  ContourAndSegmentEdgeIter both(loops, segments);
  SimpleConstEdgeIter simple(segments);
  loops[0][1] = 6;
  segments[0] = {3, 8};
  EXPECT_EQ(collect(std::move(both)), (Edges{{5, 6}, {6, 9}, {9, 5}, {3, 8}}));
  segments.append({4, 8});
  EXPECT_EQ(collect(std::move(simple)), (Edges{{3, 8}, {4, 8}}));
}

}
