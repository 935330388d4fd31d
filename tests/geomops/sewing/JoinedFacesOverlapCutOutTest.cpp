/*
 * Checks two tests that ask whether given edges reach across an outline: one compares faces on a
 * common surface, the other a wall's faces with a window loop seen along a direction. Each case
 * builds a small sheet or solid, collects the edges of a face by walking its loops and hands them
 * over. Sharing area is not enough for a hit, an edge has to cross.
 */
#include "geomops/sewing/JoinedFacesOverlapCutOut.h"

#include <gtest/gtest.h>

#include "geomops/sewing/LoopOverlapsInserts.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

static Arr<Edge const*> getEdges(Face const* face) {
  Arr<Edge const*> edges;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) edges.append(it.data());
  return edges;
}

static bool overlap(Face const* joined, Face const* cutOut) {
  Arr<Face const*> faces;
  faces.append(joined);
  Err err;
  JoinedFacesOverlapCutOut const test(faces, cutOut, &err);
  EXPECT_EQ(err, ERR_SUCCESS);
  return test.overlaps(getEdges(cutOut), /*ignoreEnds=*/false);
}

TEST(JoinedFacesOverlapCutOut, facesOnOneSurfaceOverlapWhereTheirEdgesCross) {
  Owner<Geometry> const cutOut = makeSheet({makeRectangle({0, 0}, {4, 4})});
  struct Case {
    char const* name;
    UV low, high;
    bool expected;
  };
  // Against the square [0,4] x [0,4], the first rectangle runs from u = 3 to 5 and so crosses the
  // side u = 4. The second shares area but crosses nothing, and the last only touches u = 4.
  for (Case const& c : {Case{"across a side", {3, 1}, {5, 2}, true}, Case{"inside", {1, 1}, {2, 2}, false},
                        Case{"beside", {5, 1}, {6, 2}, false}, Case{"at a side", {4, 1}, {6, 2}, false}}) {
    Owner<Geometry> const joined = makeSheet({makeRectangle(c.low, c.high)});
    EXPECT_EQ(overlap(getFace(*joined, 0), getFace(*cutOut, 0)), c.expected) << c.name;
  }
  Owner<Geometry> const box = makeBoxBetween({3, 1, -1}, {5, 2, 1});
  EXPECT_FALSE(overlap(getFace(*box, 0), getFace(*cutOut, 0)));
}

TEST(JoinedFacesOverlapCutOut, findsFacesWholeTurnsAway) {
  Owner<Geometry> const cylinder = makeCylinder(), turned = makeCylinder();
  Face* const shell = getFace(*turned, 0);
  for (EdgeLoopIter it(shell); !it.isDone(); it.increment()) {
    int const side = it.data()->getSide(shell);
    Arr<EdgePnt> pnts;
    it.data()->getEdgePnts(&pnts);
    // Only the u on this face's side moves, by two whole turns. The edge keeps its place in space,
    // while the envelopes stay stale until the face updates them below.
    for (EdgePnt& pnt : pnts) pnt[side][0] += 2 * TWO_PI;
    it.data()->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }
  shell->updateEnvelope(/*updateLoops=*/true);
  EXPECT_TRUE(overlap(shell, getFace(*cylinder, 0)));
}

TEST(LoopOverlapsInserts, findsEdgesAcrossTheOutlineOnEitherFace) {
  Owner<Geometry> const wall = makeBox({4, 1, 3});
  Face const *const front = getFace(*wall, 2), *const back = getFace(*wall, 4), *const top = getFace(*wall, 1);
  // The wall spans x from 0 to 4, so the window that starts at x = -1 crosses the side x = 0.
  for (double const left : {1.0, -1.0}) {
    Owner<CurveLoop> const window = makePolygonLoop({{left, -2, 1}, {2, -2, 1}, {2, -2, 2}, {left, -2, 2}});
    LoopOverlapsInserts const test(window.get(), XYZ(0, 1, 0), front, back, wall.get());
    bool const crossesSide = left < 0;
    EXPECT_EQ(test.overlaps(getEdges(front)), crossesSide);
    EXPECT_EQ(test.overlaps(getEdges(back)), crossesSide);
    Arr<Edge const*> others;
    // Leaves the two edges at x = 0 and x = 4, which lie on neither face and must not count even
    // when the window crosses x = 0.
    for (Edge const* edge : getEdges(top))
      if (edge->getSide(front) < 0 && edge->getSide(back) < 0) others.append(edge);
    EXPECT_FALSE(test.overlaps(others));
  }
}
