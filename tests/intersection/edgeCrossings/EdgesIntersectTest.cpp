/*
 * Checks three questions about a pair of edges on a face: whether they cross, whether a crossing
 * can be ruled out beforehand, and whether they are neighbours in a loop. Several tests go through
 * Answer, whose constructor runs edgesIntersect and keeps what it writes, so that the verdict can
 * be compared with the reported parameters and end codes. The edges come from a
 * SampleFaceWithEdges, which takes points in the parameter plane of the face, or from the loops of
 * a sample solid.
 */
#include "intersection/edgeCrossings/EdgesIntersect.h"

#include "intersection/WhichEnd.h"
#include "intersection/edgeCrossings/SampleFaceWithEdges.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

// Members are initialised in the order of their declaration, and the call that initialises cross
// writes the others through pointers. If cross moved up, the defaults of false and -1 would
// afterwards overwrite those results.
struct Answer {
  bool insideA = false, insideB = false;
  double paramA = -1, paramB = -1;
  int whereOnA = -1, whereOnB = -1;
  bool cross;  // computed last, with the others

  Answer(Edge const* a, Edge const* b, Face const* face, bool ignoreEnds = false, bool simpleTest = false,
         bool ignoreSharedVertices = false)
      : cross(edgesIntersect(a, b, face, &paramA, &paramB, ignoreEnds, simpleTest, ignoreSharedVertices, &insideA,
                             &insideB, &whereOnA, &whereOnB, /*version=*/nullptr)) {}
};

TEST(EdgesIntersectTest, CrossingsInsideBothEdges) {
  SampleFaceWithEdges face;
  // The edges cross at (2, 2). Parameters count stored points evenly and not length: on b this is
  // the third of four points, hence 2/3, although only a quarter of its length lies before it.
  Edge *const a = face.addEdge({{0, 0}, {10, 10}}), *const b = face.addEdge({{0, 4}, {1, 3}, {2, 2}, {8, -4}});
  for (bool simpleTest : {false, true}) {
    Answer const answer(a, b, face.get(), /*ignoreEnds=*/true, simpleTest);
    EXPECT_TRUE(answer.cross && answer.insideA && answer.insideB);
    EXPECT_NEAR(answer.paramA, 0.2, 1e-9);
    EXPECT_NEAR(answer.paramB, 2.0 / 3, 1e-9);
    EXPECT_EQ(answer.whereOnA, NOT_AN_ENDPOINT);
    EXPECT_EQ(answer.whereOnB, NOT_AN_ENDPOINT);
  }
  // This edge lies on v = u + 1, parallel to a, so the two have no common point.
  EXPECT_FALSE(Answer(a, face.addEdge({{0, 1}, {9, 10}}), face.get()).cross);
}

// Parameters and ends follow the loop, whichever way the edges are stored.
TEST(EdgesIntersectTest, NeighborsMeetAtTheirCommonVertex) {
  Owner<Geometry> const box = makeBox();
  for (int i = 0; i < 6; ++i) {
    Face const* const face = getFace(*box, i);
    // The edge ends where its successor in the loop starts, so the crossing has parameter 1 on the
    // first and 0 on the second.
    Edge const *const edge = face->getFirstLoop()->first(), *const next = edge->next(face);
    Answer const answer(edge, next, face);
    EXPECT_TRUE(answer.cross);
    EXPECT_NEAR(answer.paramA, 1, 1e-9) << i;
    EXPECT_NEAR(answer.paramB, 0, 1e-9) << i;
    EXPECT_EQ(answer.whereOnA, END_OF_EDGE);
    EXPECT_EQ(answer.whereOnB, START_OF_EDGE);
    // The common vertex is the sole meeting place. Leaving out either ends or shared vertices
    // therefore turns the answer to no, the latter in both orders of the arguments.
    EXPECT_FALSE(Answer(edge, next, face, /*ignoreEnds=*/true).cross);
    EXPECT_FALSE(Answer(edge, next, face, false, false, /*ignoreSharedVertices=*/true).cross);
    EXPECT_FALSE(Answer(next, edge, face, false, false, /*ignoreSharedVertices=*/true).cross);
  }
}

// The chords of one circle cut those of the other, which is a little larger.
TEST(EdgesIntersectTest, ChordsThatCrossWhereTheEdgesDontAreNoCrossing) {
  SampleFaceWithEdges face;
  // The radii differ by 0.01, but a chord over 10 degrees of the larger circle sags by 5 * (1 -
  // cos 5°) = 0.019 and so dips below the smaller one. The simple test reports this crossing of
  // chords, while the full test sees that the arcs stay apart.
  Edge* const outer = face.addEdge(sampleArc(10, {0, 0}, 5, 0, HALF_PI));
  Edge* const inner = face.addEdge(sampleArc(10, {0, 0}, 4.99, -0.08, 1.4));
  EXPECT_FALSE(Answer(outer, inner, face.get()).cross);
  EXPECT_TRUE(Answer(outer, inner, face.get(), false, /*simpleTest=*/true).cross);
}

TEST(EdgesIntersectTest, LongEdgesBetweenParallelWallsNeverMeet) {
  std::vector<UV> line;
  for (int i = 0; i <= 100; ++i) line.emplace_back(0.1 * i, 0);
  for (double gap : {0.0, 1.0}) {
    // In the face the points are the same for both gaps and cross at (5, 0), so the second
    // surfaces alone decide. The planes y = 0 and y = 1 have no point in common, which rules a
    // crossing out. The call also shows that the output pointers may be null.
    SampleFaceWithEdges face;
    Edge* const a = face.addEdge(line, plane(Y, O)());
    Edge* const b = face.addEdge({{5, -1}, {5, 1}}, plane(Y, XYZ(0, gap, 0))());
    EXPECT_EQ(edgesIntersect(a, b, face.get(), nullptr, nullptr, false, false, false, nullptr, nullptr, nullptr,
                             nullptr, nullptr),
              gap == 0);
  }
}

// Only where the surface is as high everywhere does the height between two profiles tell.
TEST(EdgesIntersectTest, ProfilesOfAnExtrudedFaceNeverMeet) {
  double const range[2] = {0, 2};
  GArc const arc(O, 5, X, Y, range), above(Z, 5, X, Y, range), wider(Z, 6, X, Y, range);
  TessEpsCntrl const tols;
  // The profiles are lines of constant v between an arc at height 0 and one at height 1. At v =
  // 0.2 and 0.7 they are half a unit apart in height, at 0.2 and 0.20001 just 1e-5, too little to
  // rule a meeting out.
  struct {
    GCurve const* top;
    double vA, vB;
    bool mayIntersect;
  } const cases[] = {{&above, 0.2, 0.7, false},
                     {&above, 0.7, 0.2, true},  // proves nothing
                     {&above, 0.2, 0.20001, true},
                     {&wider, 0.2, 0.7, true}};
  for (auto const& test : cases) {
    SampleFaceWithEdges face(Owner<Surface>(new RuledSurf(&arc, test.top)));
    Edge *const a = face.addEdge({{0, test.vA}, {1, test.vA}}), *const b = face.addEdge({{0, test.vB}, {1, test.vB}});
    // Starts as the opposite of what is expected, so a call that leaves it untouched fails the
    // test.
    bool mayIntersect = !test.mayIntersect;
    EXPECT_EQ(edgesMayIntersect(a, 0, b, 0, &tols, &mayIntersect), ERR_SUCCESS);
    EXPECT_EQ(mayIntersect, test.mayIntersect) << &test - cases;
  }
}

TEST(EdgesIntersectTest, EdgesWithoutLengthAreSteppedOver) {
  // The repeated point (1, 0) gives the loop an edge without length between first and third. They
  // count as neighbours if such edges are skipped, and the flag before has to change with the
  // order of the arguments.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {1, 0}, {1, 0}, {0, 1}}});
  Face const* const face = getFace(*sheet, 0);
  Edge const *const first = face->getFirstLoop()->first(), *const third = first->next(face)->next(face);
  EXPECT_FALSE(edgesAreAdjacent(first, third, /*before=*/false, face, /*skipDegenerate=*/false));
  EXPECT_TRUE(edgesAreAdjacent(first, third, /*before=*/false, face, /*skipDegenerate=*/true));
  EXPECT_TRUE(edgesAreAdjacent(third, first, /*before=*/true, face, /*skipDegenerate=*/true));
}

}
