/*
 * Checks where two edges run along each other, whether they do so from end to end, and which
 * neighbouring edges of a face make up one longer border with the same other face. The first two
 * questions are put to edges drawn on a sample face, with one tolerance for all. The third goes to
 * whole solids, where chains are returned as pairs of a first and a last edge.
 */
#include "intersection/edgeCrossings/EdgeOverlaps.h"

#include "intersection/edgeCrossings/SampleFaceWithEdges.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

// The "parallel" case lies 1e-4 away, ten times this, and so must not count.
constexpr double TOL = 1e-5;

TEST(EdgeOverlapsTest, StretchesInTheOrderOfTheFirstEdge) {
  std::vector<UV> const line = {{0, 0}, {10, 0}}, halfCircle = sampleArc(19, {0, 0}, 5, 0, PI);
  struct {
    char const* what;
    std::vector<UV> a, b;
    // Start and end of the overlap on each edge, with the start where a enters it. For "a short
    // one inside", a runs over x = 2..8 at 0.2..0.8, while b starts at x = 8 and so runs from 1 to
    // 0.
    double params[4];  // on a, then on b
    int numOverlaps = 1;
  } const cases[] = {
      {"the same", line, line, {0, 1, 0, 1}},
      {"reversed", line, {{10, 0}, {0, 0}}, {0, 1, 1, 0}},
      {"a short one inside", line, {{8, 0}, {2, 0}}, {0.2, 0.8, 1, 0}},
      {"partly", line, {{5, 0}, {15, 0}}, {0.5, 1, 0, 0.5}},
      {"end to end", line, {{10, 0}, {20, 0}}, {}, 0},
      {"crossing", line, {{5, -5}, {5, 5}}, {}, 0},
      {"parallel", line, {{0, 1e-4}, {10, 1e-4}}, {}, 0},
      {"a bulge over a chord", {{-5, 0}, {5, 0}}, halfCircle, {}, 0},
      {"part of an arc", halfCircle, sampleArc(7, {0, 0}, 5, 2 * PI / 3, PI / 3), {1.0 / 3, 2.0 / 3, 1, 0}},
  };
  // Touching is not overlapping: "end to end" and "crossing" share one point, and the bulge shares
  // both ends with its chord but nothing between.
  for (auto const& test : cases) {
    SCOPED_TRACE(test.what);
    SampleFaceWithEdges face;
    Edge *const a = face.addEdge(test.a), *const b = face.addEdge(test.b);
    Arr<EdgeOverlap> overlaps;
    EXPECT_EQ(findEdgeOverlaps(a, b, TOL, &overlaps), ERR_SUCCESS);
    ASSERT_EQ(overlaps.size(), test.numOverlaps);
    // i / 2 selects the edge and i % 2 the start or end. Without an overlap there is no element 0
    // to look at, so the loop is skipped.
    for (int i = 0; i < 4 && test.numOverlaps; ++i) {
      EXPECT_NEAR(overlaps[0].m_edgeParams[i / 2][i % 2], test.params[i], 1e-6) << i;
      EdgePnt pnt;
      (void)(i < 2 ? a : b)->evalUV(test.params[i], &pnt);
      EXPECT_NEAR(vecDist2d(overlaps[0].m_edgePnts[i / 2][i % 2][0], pnt[0]), 0, 1e-5) << i;
    }
  }
}

TEST(EdgeOverlapsTest, MovedEdgesAreComparedInTheOthersSpace) {
  SampleFaceWithEdges face;
  Trf lift;
  lift.setToTranslation(XYZ(0, 3, 0));
  Arr<EdgeOverlap> overlaps;
  // The edges are 3 apart in y until the translation is applied. The overlap then starts at x = 4
  // of 10, which is 0.4 on the first edge.
  EXPECT_EQ(findEdgeOverlaps(face.addEdge({{0, 0}, {10, 0}}), face.addEdge({{4, 3}, {6, 3}}), TOL, &overlaps, &lift),
            ERR_SUCCESS);
  ASSERT_EQ(overlaps.size(), 1);
  EXPECT_NEAR(overlaps[0].m_edgeParams[0][0], 0.4, 1e-12);
}

TEST(EdgeOverlapsTest, CoincidentFromEndToEnd) {
  auto const circle = [](double start, double end, double radius = 5) {
    // The centre is chosen so that circles of every radius start and end at the origin. Those of
    // other sizes thus agree in their ends and can be told apart only by what lies between.
    return sampleArc(25, {-radius, 0}, radius, start, end);
  };
  std::vector<UV> const line = {{0, 0}, {10, 0}};
  struct {
    char const* what;
    std::vector<UV> a, b;
    bool coincide, sameDirection;
  } const cases[] = {
      {"the same", line, line, true, true},
      {"reversed", line, {{10, 0}, {0, 0}}, true, false},
      {"shorter", line, {{0, 0}, {9, 0}}, false, false},
      {"over other points", {{0, 0}, {5, 5}, {10, 0}}, line, false, false},
      {"closed", circle(0, TWO_PI), circle(0, TWO_PI), true, true},
      {"closed, reversed", circle(0, TWO_PI), circle(TWO_PI, 0), true, false},
      {"closed, of other sizes", circle(0, TWO_PI), circle(0, TWO_PI, 4), false, false},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.what);
    SampleFaceWithEdges face;
    // Starts as true to show that it is reset to false when the edges do not coincide.
    bool sameDirection = true;
    EXPECT_EQ(areEdgesCoincident(face.addEdge(test.a), face.addEdge(test.b), TOL, &sameDirection), test.coincide);
    EXPECT_EQ(sameDirection, test.sameDirection);
  }
}

// A box whose edge between the first two faces has two more corners.
TEST(EdgeOverlapsTest, DividedEdgesAreChains) {
  // Corners 8 and 9 divide the edge from 0 to 1 into three. Face 0 passes them as 1, 9, 8, 0 and
  // face 1 as 0, 8, 9, 1.
  Owner<Geometry> const box = makePolyhedron(
      {{0, 0, 0},
       {1, 0, 0},
       {1, 1, 0},
       {0, 1, 0},
       {0, 0, 1},
       {1, 0, 1},
       {1, 1, 1},
       {0, 1, 1},
       {0.3, 0, 0},
       {0.6, 0, 0}},
      {{{0, 3, 2, 1, 9, 8}}, {{0, 8, 9, 1, 5, 4}}, {{4, 5, 6, 7}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}});
  Arr<std::pair<Edge const*, Edge const*>> chains;
  TessEpsCntrl const tols;
  for (int i = 0; i < 6; ++i) {
    EXPECT_EQ(findCoincidentEdgeChains(getFace(*box, i), tols, nullptr, &chains), ERR_SUCCESS);
    // The array is used again for each face, so a call must drop the chains of the one before. The
    // other four faces share a single edge with each neighbour and have none.
    ASSERT_EQ(chains.size(), i < 2 ? 1 : 0) << i;
    if (i >= 2) continue;
    XYZ start, end;
    EXPECT_EQ(chains[0].first->evalxyz(0, getFace(*box, i), start, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(chains[0].second->evalxyz(1, getFace(*box, i), end, nullptr, nullptr), ERR_SUCCESS);
    // Each face sees the chain in the direction of its own loop: from x = 1 to 0 on face 0, from 0
    // to 1 on face 1.
    EXPECT_EQ(start, XYZ(1 - i, 0, 0));
    EXPECT_EQ(end, XYZ(i, 0, 0));
  }

  // Declares all edges equivalent, so that nothing ends a chain and the whole loop of the top
  // becomes one.
  struct : CEdgesAreEquivalent {
    bool areEdgesEquivalent(Edge const*, Edge const*, bool) const override { return true; }
  } const wholeRings;
  EXPECT_EQ(findCoincidentEdgeChains(getFace(*box, 2), tols, &wholeRings, &chains), ERR_SUCCESS);
  ASSERT_EQ(chains.size(), 1);
  // A closed ring has no natural end. Here the chain closes with the first edge of the loop.
  EXPECT_EQ(chains[0].second, getFace(*box, 2)->getFirstLoop()->first());
}

// Two meridians between the same faces are two edges, for they meet at a pole.
TEST(EdgeOverlapsTest, ChainsOnRoundFacesEndAtPoles) {
  TessEpsCntrl const tols;
  Arr<std::pair<Edge const*, Edge const*>> chains;
  Owner<Geometry> const sphere = makeSphere(), tube = makeCylinder();
  for (int i = 0; i < sphere->m_faces.size(); ++i) {
    EXPECT_EQ(findCoincidentEdgeChains(getFace(*sphere, i), tols, nullptr, &chains), ERR_SUCCESS);
    EXPECT_EQ(chains.size(), 0) << i;
  }

  Face* const bottom = getFace(*tube, 2);
  Edge *const rim = bottom->getFirstLoop()->first(), *pieces[2];
  EdgePnt middle;
  // The split needs the point at its parameter, so this is evaluated first.
  ASSERT_EQ(rim->evalUV(0.5, &middle), ERR_SUCCESS);
  ASSERT_EQ(rim->split(0.5, middle, tube.get(), &pieces[0], &pieces[1], /*copyTag=*/true, /*reuseThisAsEdge1=*/false,
                       nullptr, nullptr),
            ERR_SUCCESS);
  EXPECT_EQ(findCoincidentEdgeChains(bottom, tols, nullptr, &chains), ERR_SUCCESS);
  ASSERT_EQ(chains.size(), 1);
  // Either piece may come first, but the other has to follow it directly in the loop.
  EXPECT_EQ(chains[0].first->next(bottom), chains[0].second);
}

}
