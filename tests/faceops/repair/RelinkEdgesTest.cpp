/*
 * Links loose edges into loops again, from the choice at a single vertex up to whole faces. At a
 * vertex, ending and starting edges are paired by their order around it. Links are then followed
 * to build loops, and for a whole face the links themselves are found from the positions of the
 * edges. The tests set up edges and links by hand on an emptied sheet, or shuffle the edges of a
 * finished face and look for the links it had before.
 */
#include <gtest/gtest.h>

#include <random>

#include "Triangulation/RandomPolygons.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceChecks.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/EdgeStartEnd.h"
#include "faceops/repair/RebuildEdgeLoops.h"
#include "faceops/repair/RelinkEdgesAtVertex.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "intersection/PntOnEdge.h"
#include "topology/SampleSolids.h"

namespace {

constexpr int NONE = -1;

// A face on z = 0 without loops, for edges of the test's own.
struct EmptySheet {
  // geom and face are set before this body runs, although they are declared further down.
  EmptySheet() {
    for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
    face->removeAllLoops();
  }
  // Makes an edge of two points without links. The face is on its side 0, which is the side the
  // tests below pass to setNext and setPrev.
  Edge* addEdge(UV const& from, UV const& to) {
    auto* const edge = new Edge(geom.get(), nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    EXPECT_EQ(edge->add2EdgePnts(0, from, to, /*updateEnvelopes=*/false), ERR_SUCCESS);
    return edge;
  }

  Owner<Geometry> geom = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Face* face = getFace(*geom, 0);
};

// --- At one vertex

// Edges around the origin, clockwise from the left: 'i' ends there, 'o' starts there.
struct Star : EmptySheet {
  explicit Star(std::string const& pattern) {
    for (size_t i = 0; i < pattern.size(); ++i) {
      // The half step puts four edges at 135, 45, -45 and -135 degrees.
      double const angle = PI - (i + 0.5) * TWO_PI / pattern.size();
      UV const far(std::cos(angle), std::sin(angle));
      bool const isOutgoing = pattern[i] == 'o';
      Edge* const edge = isOutgoing ? addEdge({}, far) : addEdge(far, {});
      edges.append(edge);
      ends.push_back(PntOnEdge(edge, isOutgoing ? 0 : 1, isOutgoing ? edge->m_first : edge->m_last));
    }
  }

  Err relink(bool alternating, bool allowUnlinked) {
    Arr<PntOnEdge*> pnts;
    // The pointers are taken once ends is complete, as a growing vector would move its elements.
    for (PntOnEdge& end : ends) pnts.append(&end);
    return relinkEdgesAtVertexOnFace(face, pnts, alternating, allowUnlinked);
  }

  // Gives the index of the follower for each edge, or NONE, and checks that the link back agrees.
  std::vector<int> getNext() const {
    std::vector<int> next;
    for (Edge* const edge : edges) {
      next.push_back(edge->next(face) ? edges.find(edge->next(face)) : NONE);
      if (next.back() != NONE) EXPECT_EQ(edge->next(face)->prev(face), edge);
    }
    return next;
  }

  Arr<Edge*> edges;
  std::vector<PntOnEdge> ends;
};

TEST(RelinkEdgesAtVertexTest, PairsDependOnTheOrderAroundTheVertex) {
  // These are bits, so that one case can combine them.
  enum { ALTERNATING = 1, ALLOW_UNLINKED = 2 };
  struct {
    char const* pattern;
    int mode;
    // Leftover edges need ALLOW_UNLINKED. Without it iiio fails after one link has been made,
    // while oii is refused before any.
    Err err;
    // When alternating, an ending edge links to the one after it clockwise, wrapping round as in
    // oioi, where 3 leads to 0. A failure may leave links behind, as 0 to 1 in ioiioo shows. In
    // the other mode, 2 in that pattern has only 1 beside it to link to and 3 has only 4, which
    // leaves 5 for 0.
    std::vector<int> next;
  } const cases[] = {
      {"io", ALTERNATING, ERR_SUCCESS, {1, NONE}},
      {"oi", ALTERNATING, ERR_SUCCESS, {NONE, 0}},
      {"ioio", ALTERNATING, ERR_SUCCESS, {1, NONE, 3, NONE}},
      {"oioi", ALTERNATING, ERR_SUCCESS, {NONE, 2, NONE, 0}},
      {"iioo", ALTERNATING, ERR_FAILURE, {NONE, NONE, NONE, NONE}},
      {"ioiioo", ALTERNATING, ERR_FAILURE, {1, NONE, NONE, NONE, NONE, NONE}},
      {"oi", 0, ERR_SUCCESS, {NONE, 0}},
      {"ioiioo", 0, ERR_SUCCESS, {5, NONE, 1, 4, NONE, NONE}},  // edges with one free neighbour go first
      {"oioi", 0, ERR_SUCCESS, {NONE, 2, NONE, 0}},
      {"iiio", 0, ERR_FAILURE, {3, NONE, NONE, NONE}},
      {"iiio", ALLOW_UNLINKED, ERR_SUCCESS, {3, NONE, NONE, NONE}},
      {"oii", 0, ERR_BAD_ARGUMENTS, {NONE, NONE, NONE}},
      {"oii", ALLOW_UNLINKED, ERR_SUCCESS, {NONE, 0, NONE}},
      {"i", ALLOW_UNLINKED, ERR_SUCCESS, {NONE}},
      {"i", ALLOW_UNLINKED | ALTERNATING, ERR_BAD_ARGUMENTS, {NONE}},
      {"", ALLOW_UNLINKED, ERR_BAD_ARGUMENTS, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(std::string(test.pattern) + " " + std::to_string(test.mode));
    Star star(test.pattern);
    EXPECT_EQ(star.relink((test.mode & ALTERNATING) != 0, (test.mode & ALLOW_UNLINKED) != 0), test.err);
    EXPECT_EQ(star.getNext(), test.next);
  }
}

// --- Loops from links

TEST(RebuildEdgeLoopsTest, ChainsBecomeLoops) {
  // A loop of two edges is dropped, and this is an error only if no other loop is left. In {1, 2,
  // 1} edges 0 and 2 both lead to 1, so following the links from 0 never comes back to it.
  struct {
    std::vector<int> next;  // of each edge
    Err err;
    int numLoops;
    bool hasOpenLoop;
    std::vector<int> prev = {};  // where it isn't the reverse
  } const cases[] = {
      {{1, 2, 3, 0}, ERR_SUCCESS, 1, false},
      {{1, 2, 0, 4, 5, 3}, ERR_SUCCESS, 2, false},
      {{1, 0}, ERR_SINGULAR, 0, false},  // encloses nothing
      {{1, 0, 3, 4, 2}, ERR_SUCCESS, 1, false},
      {{0}, ERR_SUCCESS, 1, true},
      {{2, 0, NONE}, ERR_SUCCESS, 1, true},  // entered in the middle
      {{1, 2, 1}, ERR_FAILURE, 0, false},
      {{1, 1}, ERR_FAILURE, 0, false},
      {{1, NONE, NONE}, ERR_TOPOLOGY, 0, false, {2, 0, 0}},  // back in a circle
      {{NONE, 2, 1}, ERR_TOPOLOGY, 0, false, {1, NONE, 1}},  // back to an edge in a circle
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    EmptySheet sheet;
    Arr<Edge*> edges;
    // These edges don't meet end to start, as the loops are built from the links and not from
    // positions.
    for (size_t i = 0; i < test.next.size(); ++i) edges.append(sheet.addEdge(UV(i, 0), UV(i + 1, 1)));
    // Where two edges lead to the same one, the later of them becomes its prev.
    for (size_t i = 0; i < test.next.size(); ++i) {
      if (test.next[i] == NONE) continue;
      edges[i]->setNext(edges[test.next[i]], 0);
      edges[test.next[i]]->setPrev(edges[i], 0);
    }
    // Replaces the links back in the cases that list them, so that they contradict the links
    // forward.
    for (size_t i = 0; i < test.prev.size(); ++i) {
      edges[i]->setPrev(test.prev[i] == NONE ? nullptr : edges[test.prev[i]], 0);
    }
    Arr<EdgeLoop*> loops;
    bool hasOpenLoop;
    EXPECT_EQ(rebuildEdgeLoops(sheet.face, edges, false, &loops, &hasOpenLoop), test.err);
    EXPECT_EQ(loops.size(), test.numLoops);
    EXPECT_EQ(sheet.face->numLoops(), test.numLoops);
    EXPECT_EQ(hasOpenLoop, test.hasOpenLoop);
  }
}

TEST(RebuildEdgeLoopsTest, EdgesOfDegenerateLoopsLeaveTheFace) {
  for (bool const keep : {false, true}) {
    EmptySheet sheet;
    Arr<Edge*> edges, removed;
    edges.append(sheet.addEdge({0, 0}, {1, 1}));
    edges.append(sheet.addEdge({1, 1}, {0, 0}));
    for (int i : {0, 1}) {
      edges[i]->setNext(edges[1 - i], 0);
      edges[i]->setPrev(edges[1 - i], 0);
    }
    bool removedAny;
    // The two edges run there and back, so their loop encloses nothing. Unless it is kept, both
    // are taken off the face, and getSide then gives -1 for them.
    EXPECT_EQ(rebuildEdgeLoops(sheet.face, edges, keep, nullptr, nullptr, &removedAny, &removed),
              keep ? ERR_SUCCESS : ERR_SINGULAR);
    EXPECT_EQ(removedAny, !keep);
    EXPECT_EQ(removed.size(), keep ? 0 : 2);
    EXPECT_EQ(edges[0]->getSide(sheet.face), keep ? 0 : -1);
  }
}

TEST(RebuildEdgeLoopsTest, ForeignEdgesAreCorruptTopology) {
  EmptySheet sheet, other;
  Arr<Edge*> edges;
  edges.append(sheet.addEdge({0, 0}, {1, 0}));
  // The second edge lies on the face of the other sheet, so the link leads off the face being
  // rebuilt.
  edges[0]->setNext(other.addEdge({1, 0}, {1, 1}), 0);
  EXPECT_EQ(rebuildEdgeLoops(sheet.face, edges, false), ERR_TOPOLOGY);
}

// --- Edge ends

// A face without width between two neighbours, the second of which may stand upright.
TEST(RemoveCoincidentEdgesBeforeRelinkTest, SlitsInASmoothSurfaceGo) {
  for (bool const isSmooth : {true, false}) {
    // far carries the second neighbour on in the plane or straight up, while its near side stays
    // at the slit.
    XYZ const far = isSmooth ? XYZ(1, 0, 0) : XYZ(0, 0, 1), low(1, 0, 0), high(1, 1, 0);
    Owner<Geometry> const geom = makePolyhedron({{0, 0, 0}, low, high, {0, 1, 0}, low, low + far, high + far, high},
                                                {{{0, 1, 2, 3}}, {{4, 5, 6, 7}}, {{1, 4, 7, 2}}});
    Face* const slit = getFace(*geom, 2);
    Arr<Edge*> edges;
    getFaceEdges(slit, &edges);
    Arr<EdgeStartEnd> starts(edges.size()), ends(edges.size());
    // An edge enters both lists, once with its start and once with its end, and the removal has to
    // keep the two lists equally long.
    for (int i = 0; i < edges.size(); ++i) {
      starts[i].init(edges[i], slit, /*atStart=*/true, /*markOpenSide=*/true, /*sortWithTol=*/false, 0);
      ends[i].init(edges[i], slit, /*atStart=*/false, /*markOpenSide=*/true, /*sortWithTol=*/false, 0);
    }
    sortEdgeStartEnds(&starts);
    sortEdgeStartEnds(&ends);
    bool removedAny;
    removeCoincidentEdgesBeforeRelink(1e-6, starts, ends, &removedAny);
    EXPECT_EQ(removedAny, isSmooth);
    // In the flat case the two long sides go and the two edges without length stay. Where the
    // surface bends at a right angle, all four stay.
    EXPECT_EQ(starts.size(), isSmooth ? 2 : 4);
    EXPECT_EQ(ends.size(), starts.size());
    // What stays at the slit's ends has no face beyond.
    for (EdgeStartEnd const& end : ends) EXPECT_TRUE(end.m_openSide || !isSmooth);
  }
}

// --- Whole faces

TEST(RelinkEdgesOnFaceTest, GapsUpToTwiceTheToleranceClose) {
  TessEpsCntrl const tol;
  struct {
    double gap;  // in vertex tolerances
    Err err;
    // At 1.5 tolerances a failure is reported although the edges link in the end. At 2.5 there are
    // two reports and an error.
    int numWarnings;
  } const cases[] = {{0, ERR_SUCCESS, 0}, {0.9, ERR_SUCCESS, 0}, {1.5, ERR_SUCCESS, 1}, {2.5, ERR_FAILURE, 2}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.gap);
    Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {3, 2})});
    Face* const face = getFace(*geom, 0);
    Arr<Edge*> edges;
    getFaceEdges(face, &edges);
    // The order becomes 2, 0, 1, 3, so the list itself doesn't give the links away.
    std::swap(edges[0], edges[2]);
    std::swap(edges[1], edges[2]);
    // Pulls the start of one edge away from the point it should meet, by a shift in u on side 0.
    edges[0]->m_first[0][0] += test.gap * tol.getVertexEps();
    DbgReportCapture reports;
    Arr<EdgeLoop*> loops;
    ASSERT_EQ(relinkEdgesOnFaceGeometrically(face, edges, tol, false, &loops), test.err);
    EXPECT_EQ(reports.count("Failed to relink edges on face"), test.numWarnings);
    if (test.err) continue;
    ASSERT_EQ(loops.size(), 1);
    EXPECT_TRUE(loops[0]->isCCW() && !loops[0]->isOpen());
    double perimeter;
    EXPECT_EQ(computeFacePerimiterSlowly(face, &perimeter), ERR_SUCCESS);
    // The sides add up to 2 * (3 + 2) = 10, and the tolerance leaves room for the gap.
    EXPECT_NEAR(perimeter, 10, 1e-3);
  }
}

TEST(RelinkEdgesOnFaceTest, OpenLoopsNeedPermission) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {3, 2})});
  Face* const face = getFace(*geom, 0);
  Arr<Edge*> edges, none;
  getFaceEdges(face, &edges);
  edges.remove(1);  // the others still lead to it
  EXPECT_EQ(relinkEdgesOnFaceGeometrically(face, edges, TessEpsCntrl(), false), ERR_FAILURE);
  EXPECT_EQ(relinkEdgesOnFaceGeometrically(face, edges, TessEpsCntrl(), true), ERR_SUCCESS);
  ASSERT_EQ(face->numLoops(), 1);
  EXPECT_TRUE(face->getFirstLoop()->isOpen());
  // With edge 1 gone the chain is 2, 3, 0. It starts with 2, which now stands at index 1 of the
  // list.
  EXPECT_EQ(face->getFirstLoop()->first(), edges[1]);

  // An empty list fails even when open loops are allowed, and the face loses the loop it had.
  EXPECT_EQ(relinkEdgesOnFaceGeometrically(face, none, TessEpsCntrl(), true), ERR_FAILURE);
  EXPECT_EQ(face->numLoops(), 0);
}

// The polygons without points that are too near their neighbours to be vertices, and an island in each hole.
std::vector<std::vector<UV>> getLoops(TestPolygon const& polygon, double scale) {
  std::vector<std::vector<UV>> loops;
  // Counts on through all the loops, as their points stand in one list.
  int next = 0;
  for (int const size : polygon.loopSizes) {
    std::vector<UV>& loop = loops.emplace_back();
    for (int i = 0; i < size; ++i) {
      UV const pnt = UV(polygon.points[next++]) * scale;
      // The comparison is with the last point kept, not the last one read, so points kept in a row
      // are more than 1e-3 apart.
      if (loop.empty() || vecDist2d(pnt, loop.back()) > 1e-3) loop.push_back(pnt);
    }
    // The last point is also a neighbour of the first, which the loop above doesn't compare.
    if (vecDist2d(loop.front(), loop.back()) < 1e-3) loop.pop_back();
  }
  for (UV const centre : polygon.holePoints) {
    UV const halfSize(0.01, 0.01);
    loops.push_back(makeRectangle(centre * scale - halfSize, centre * scale + halfSize));
  }
  return loops;
}

TEST(RelinkEdgesOnFaceTest, RandomFacesGetTheirLoopsBack) {
  // Fixed seeds make the faces and the shuffled orders repeatable, so a failing index can be run
  // again.
  RandomPolygons polygons(1);
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    SCOPED_TRACE(i);
    Owner<Geometry> const geom = makeSheet(getLoops(polygons.next(), 64));
    Face* const face = getFace(*geom, 0);
    int const numLoops = face->numLoops();
    Arr<Edge*> edges;
    getFaceEdges(face, &edges);
    // Noted before the relinking replaces them. Comparing links instead of edge lists makes it
    // irrelevant at which edge a loop starts.
    std::vector<std::pair<Edge*, Edge*>> links;
    for (Edge* const edge : edges) links.emplace_back(edge, edge->next(face));
    std::shuffle(edges.begin(), edges.end(), random);
    ASSERT_EQ(relinkEdgesOnFaceGeometrically(face, edges, TessEpsCntrl(), false), ERR_SUCCESS);
    ASSERT_EQ(face->numLoops(), numLoops);
    for (auto const& [edge, next] : links) ASSERT_TRUE(edge->next(face) == next && next->prev(face) == edge);
  }
}

}
