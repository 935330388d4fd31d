/*
 * Exercises mergeFaces, which moves the loops of one face into another on the same surface and
 * drops the edges that both share. The flat cases are built from corner lists and compared by
 * tags, edge counts, signed areas and closed loops. The cylinder cases build their edges by hand,
 * because there one place has several u values, whole turns apart, and the merged loops have to
 * agree on one of them.
 */
#include "geomops/sewing/MergeFaces.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

std::vector<int> toVector(Arr<int> const& tags) { return {tags.begin(), tags.end()}; }

int countEdges(EdgeLoop const* loop) {
  int numEdges = 0;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) ++numEdges;
  return numEdges;
}

// Holes run the other way round and count as negative, so the plain sum is the area of the face: 9
// - 1 = 8 around the opening.
double getArea(Face const* face) {
  double area = 0;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
    area += loop->signedAreaOfPolygonWRTCoordSys();
  return area;
}

// Every edge ends where the next one starts, on the face.
void expectClosed(Face const* face) {
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      // The ends are compared in the parameters of this face and not in space. A loop that jumps
      // by a whole turn on a cylinder would close in space but fails here.
      UV end, start;
      it.data()->getEndUV(it.data()->getSide(face), 1, end);
      Edge const* const next = it.data()->next(face);
      next->getEndUV(next->getSide(face), 0, start);
      EXPECT_NEAR(vecDist2d(end, start), 0, 1e-9);
      EXPECT_EQ(next->prev(face), it.data());
    }
  }
}

// The second face lies on a plane that looks the other way.
TEST(MergeFacesTest, SharedEdgesLeaveTheBoundary) {
  // Edge tags count up from 101 in the order in which the corner lists first name an edge. Side by
  // side, 0-1 is 101 and 1-2 is 102; the second face walks the latter as 2-1, so it is shared and
  // goes. Each loop has its entry in numEdges, the outer one first: 4 + 4 edges less both uses of
  // the shared one leave 6. Pieces in one line, such as 0-1 and 1-4, are not united.
  struct {
    char const* name;
    std::vector<XYZ> corners;
    std::vector<CornerLoops> faces;
    std::vector<int> numEdges, removedTags;
    double area;
  } const cases[] = {
      {"side by side",
       {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {3, 0, 0}, {3, 1, 0}},
       {{{0, 1, 2, 3}}, {{1, 4, 5, 2}}},
       {6},
       {102},
       3},
      {"around a corner",
       {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}},
       {{{0, 1, 2, 3}}, {{1, 4, 5, 6, 3, 2}}},
       {6},
       {102, 103},
       4},
      {"panel in a frame",
       {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}},
       {{{0, 1, 2, 3}, {4, 7, 6, 5}}, {{4, 5, 6, 7}}},
       {4},
       {105, 106, 107, 108},
       9},
      {"around an opening",
       {{0, 0, 0},
        {3, 0, 0},
        {3, 3, 0},
        {0, 3, 0},
        {1, 0, 0},
        {1, 1, 0},
        {2, 1, 0},
        {2, 0, 0},
        {1, 2, 0},
        {2, 2, 0},
        {1, 3, 0},
        {2, 3, 0}},
       {{{0, 4, 5, 8, 10, 3}}, {{4, 7, 1, 2, 11, 10, 8, 9, 6, 5}}},
       {8, 4},
       {102, 104},
       8},
  };
  for (auto const& test : cases) {
    for (bool const skipTest : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << skipTest);
      Owner<Geometry> const geom = makePolyhedron(test.corners, test.faces);
      Face *const result = getFace(*geom, 0), *const other = getFace(*geom, 1);
      Arr<int> tags;
      // All expectations below hold with and without skipTest, as these faces do fit together.
      ASSERT_EQ(mergeFaces(result, other, /*mergeWithoutSharedEdges=*/false, &tags, skipTest), ERR_SUCCESS);
      EXPECT_EQ(toVector(tags), test.removedTags);
      std::vector<int> numEdges;
      for (EdgeLoop const* loop = result->getFirstLoop(); loop; loop = loop->nextLoop())
        numEdges.push_back(countEdges(loop));
      EXPECT_EQ(numEdges, test.numEdges);
      expectClosed(result);
      EXPECT_TRUE(result->loopsOrientOk());
      EXPECT_NEAR(getArea(result), test.area, 1e-9);
      EXPECT_FALSE(other->isActive());
      EXPECT_FALSE(other->getFirstLoop());
      Arr<Edge*> edges;
      geom->getAllEdges(&edges);
      // An edge that only changed its face must stay active; just the ones reported in tags are
      // retired.
      for (Edge const* edge : edges) EXPECT_EQ(edge->isActive(), tags.find(edge->getTag()) < 0) << edge->getTag();
    }
  }
}

TEST(MergeFacesTest, FacesApartStayUnlessAskedFor) {
  Owner<Geometry> const geom = makePolyhedron(
      {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {3, 0, 0}, {4, 0, 0}, {4, 1, 0}}, {{{0, 1, 2, 3}}, {{4, 5, 6}}});
  Face *const result = getFace(*geom, 0), *const other = getFace(*geom, 1);
  Edge* const arc = other->getFirstLoop()->first();
  arc->set3DArc(true);
  EdgeLoop const* const loops[] = {result->getFirstLoop(), other->getFirstLoop()};
  Arr<int> tags;
  // Success alone doesn't mean that the faces were merged. Without a shared edge this call moves
  // nothing, and the loop pointers show it.
  EXPECT_EQ(mergeFaces(result, other, /*mergeWithoutSharedEdges=*/false, &tags), ERR_SUCCESS);
  EXPECT_TRUE(result->getFirstLoop() == loops[0] && other->getFirstLoop() == loops[1] && other->isActive());

  EXPECT_EQ(mergeFaces(result, other, /*mergeWithoutSharedEdges=*/true, &tags), ERR_SUCCESS);
  EXPECT_EQ(result->numLoops(), 2);
  EXPECT_EQ(other->numLoops(), 0);
  // The square has area 1 and the triangle 0.5. Both loops now belong to one face, though nothing
  // connects them.
  EXPECT_NEAR(getArea(result), 1.5, 1e-9);
  EXPECT_TRUE(arc->is3DArc());
  EXPECT_TRUE(tags.empty());
}

TEST(MergeFacesTest, FacesThatLookApartAreRefused) {
  Owner<Geometry> const geom = makePolyhedron({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {3, 0, 0}, {3, 1, 0}},
                                              {{{0, 1, 2, 3}}, {{1, 4, 5, 2}}});
  // The faces still share an edge in one plane, but their normals are now opposite. The refusal
  // has to come before any loop is moved.
  getFace(*geom, 1)->flipNormal();
  EXPECT_EQ(mergeFaces(getFace(*geom, 0), getFace(*geom, 1)), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(getFace(*geom, 1)->numLoops(), 1);
}

// The nearest turn changes within the other face, or isn't the one of the shared edge.
TEST(MergeFacesTest, PartsOfACylinderKeepTogether) {
  // Seen from u = 3.5 in the first case, 0 is nearer as 2 pi (2.78 away instead of 3.5), while 0.5
  // is nearer as it stands (3 away). Shifting point by point would tear the other face, so it has
  // to move as a whole. In the last case its start, 2.28, is near enough to stay, but the shared
  // edge at 2 pi has to land on 0, which takes the face to [-4, 0].
  struct {
    char const* name;
    double start, end, otherStart, otherEnd;
    bool isShared;  // the ruling at the end of the other one
  } const cases[] = {
      {"apart", 3.25, 3.75, 0, 0.5, false},
      {"side by side", 2, 2.5, 1, 2, true},
      {"in different turns", 0, 0.5, TWO_PI - 4, TWO_PI, true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Geometry geom{TessEpsCntrl()};
    Owner<Surface> const cylinder(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2));
    Face* const faces[] = {new Face(nullptr, cylinder->copy(false).release(), &geom, /*normalFlipped=*/false),
                           new Face(nullptr, cylinder->copy(false).release(), &geom, /*normalFlipped=*/false)};
    std::vector<UV> const corners[] = {makeRectangle({test.start, 0}, {test.end, 1}),
                                       makeRectangle({test.otherStart, 0}, {test.otherEnd, 1})};
    Edge* shared = nullptr;
    // The other face comes first, because its edge k = 1 becomes the edge k = 3 of the first one
    // and must exist by then.
    for (int i : {1, 0}) {
      EdgeLoop* const loop = faces[i]->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      for (int k = 0; k < 4; ++k) {
        if (i == 0 && k == 3 && test.isShared) {
          shared->insertAfter(loop->last(), faces[0], /*updateEnvelopes=*/false);
          continue;
        }
        bool const isShared = i == 1 && k == 1 && test.isShared;
        auto* const edge = new Edge(&geom, nullptr, faces[i], isShared ? faces[0] : nullptr, false, false);
        Arr<EdgePnt> pnts;
        for (int j = 0; j <= 8; ++j) {
          UV const uv = corners[i][k] + (corners[i][(k + 1) % 4] - corners[i][k]) * (j / 8.0);
          // The second UV is the place on faces[0], where the shared ruling lies at test.start. It
          // may differ from the first by a whole turn.
          pnts.append({uv, UV(test.start, uv.v)});
        }
        edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
        // Sides 0 and 2 run around the cylinder and are arcs; 1 and 3 are straight rulings.
        edge->set3DArc(k % 2 == 0);
        loop->append(edge, /*updateEnvelopes=*/false);
        if (isShared) shared = edge;
      }
    }
    for (Face* face : faces) face->updateEnvelope(/*updateLoops=*/true);
    ASSERT_EQ(mergeFaces(faces[0], faces[1], /*mergeWithoutSharedEdges=*/true), ERR_SUCCESS);
    double const angle = test.end - test.start + test.otherEnd - test.otherStart;
    // Radius 2 times height 1 times the sum of both angles: side by side that is 2 * (0.5 + 1) =
    // 3.
    EXPECT_NEAR(faces[0]->computeArea(/*allowNegative=*/true), 2 * angle, 1e-6);
    expectClosed(faces[0]);
  }
}

}
