/*
 * Repairs faces whose loops cross themselves, run the wrong way, contain slits or enclose no
 * width. A sample body first registers its faces and edges with a generator, so that merged edges
 * and split-off faces can be traced back to the tags they came from. The repair then runs in one
 * of three versions and leaves its flags and new edges in the sample for the tests to read.
 * Further tests call the merging of coincident edges and the loop key used in histories directly.
 */
#include "faceops/repair/FaceDegeneracies.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "faceops/repair/CoincidentEdgePairs.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"

namespace {

// Versions 0 to 2 are accepted. Version 0 leaves a clockwise loop as it is but still removes a
// face without width.
constexpr int OLD_VERSION = 1, VERSION = 2;

// A body whose face with the highest tag is to be repaired.
struct Repair {
  // Members are initialised in the order of their declaration, so geom already owns the body when
  // face is looked up in it.
  explicit Repair(Owner<Geometry> body) : geom(std::move(body)), face(getFace(*geom, geom->m_faces.size() - 1)) {
    geom->setCurGeomGenerator(&generator);
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), false, true, false), ERR_SUCCESS);
  }
  explicit Repair(std::vector<UV> const& polygon) : Repair(makeSheet({polygon})) {}

  Err fix(int version, bool keepUniformLoops = false, bool splitIntoFaces = true) {
    return fixFaceDegeneracies(geom.get(), face, version, keepUniformLoops, splitIntoFaces, &faceRemoved,
                               &orientationFlipped, &changed, &newEdges);
  }

  // Declared before geom so that it is destroyed after it, as the geometry is given a pointer to
  // it.
  LocalGeomGenerator generator;
  Owner<Geometry> geom;
  Face* face;
  bool faceRemoved = false, orientationFlipped = false, changed = false;
  Arr<Edge*> newEdges;
};

TEST(FixFaceDegeneraciesTest, FiguresOfEightBecomeTwoFaces) {
  for (int const version : {OLD_VERSION, VERSION}) {
    for (bool const isNormalFlipped : {false, true}) {
      SCOPED_TRACE(version * 10 + isNormalFlipped);
      // The sides cross at (1, 1), which leaves two triangles of area 2 * 1 / 2 = 1 that run in
      // opposite directions. One of them is therefore clockwise whichever way the normal points.
      Repair repair({{0, 0}, {2, 2}, {2, 0}, {0, 2}});
      repair.face->setNormalFlipped(isNormalFlipped);
      int const oldTag = repair.face->getTag();
      ASSERT_EQ(repair.fix(version), ERR_SUCCESS);
      EXPECT_TRUE(repair.changed && repair.orientationFlipped && !repair.faceRemoved);
      ASSERT_EQ(repair.geom->m_faces.size(), 2);
      for (int i : {0, 1}) {
        Face* const face = getFace(*repair.geom, i);
        ASSERT_EQ(face->numLoops(), 1);
        EXPECT_TRUE(face->getFirstLoop()->isCCW());
        // The sign is left out, as isCCW has already checked the direction.
        EXPECT_NEAR(std::abs(face->getFirstLoop()->signedAreaOfPolygonWRTCoordSys()), 1, 1e-6);
      }
      Face* const newFace = getFace(*repair.geom, 1);
      FaceHist hist;
      EXPECT_EQ(repair.generator.getFaceHistForId(newFace->getTag(), &hist), ERR_SUCCESS);
      // The history names the face that was split and the key of the new loop, which is why the
      // old tag is read before the repair.
      EXPECT_TRUE(hist == FaceHist(FixedDegenFace, oldTag, getKeyForEdgeLoop(newFace->getFirstLoop(), 1)));
    }
  }
}

TEST(FixFaceDegeneraciesTest, SoundFacesKeepTheirLoops) {
  struct {
    int version;
    bool isNormalFlipped;  // its loop runs clockwise then
    std::vector<std::vector<UV>> loops;
    // OLD_VERSION reports a change even for sound loops, VERSION only where it turned a loop
    // round, and 0 reports neither.
    bool changed, orientationFlipped;
  } const cases[] = {
      {VERSION, false, {makeRectangle({0, 0}, {3, 2})}, false, false},
      {VERSION, true, {makeRectangle({0, 0}, {3, 2})}, true, true},
      {VERSION, false, {makeRectangle({0, 0}, {3, 3}), makeHole({1, 1}, {2, 2})}, false, false},
      {OLD_VERSION, false, {makeRectangle({0, 0}, {3, 2})}, true, false},
      {OLD_VERSION, true, {makeRectangle({0, 0}, {3, 2})}, true, true},
      {OLD_VERSION, false, {makeRectangle({0, 0}, {3, 3}), makeHole({1, 1}, {2, 2})}, true, false},
      {0, true, {makeRectangle({0, 0}, {3, 2})}, false, false},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Repair repair(makeSheet(test.loops));
    repair.face->setNormalFlipped(test.isNormalFlipped);
    EXPECT_EQ(repair.fix(test.version), ERR_SUCCESS);
    EXPECT_EQ(repair.changed, test.changed);
    EXPECT_EQ(repair.orientationFlipped, test.orientationFlipped);
    EXPECT_EQ(repair.geom->m_faces.size(), 1);
    EXPECT_EQ(repair.face->numLoops(), static_cast<int>(test.loops.size()));
  }
}

// Two squares that touch at a corner, in one loop with an edge of no length.
TEST(FixFaceDegeneraciesTest, UniformLoopsMayStay) {
  for (bool const keepUniformLoops : {true, false}) {
    // Both squares run counterclockwise and meet at (1, 1), and the repeated (1, 0) makes the edge
    // without length. They end up as two loops of one face or as two faces with one loop each.
    Repair repair({{0, 0}, {1, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 1}, {0, 1}});
    EXPECT_EQ(repair.fix(VERSION, keepUniformLoops), ERR_SUCCESS);
    EXPECT_TRUE(repair.changed && !repair.orientationFlipped);
    EXPECT_EQ(repair.face->numLoops(), keepUniformLoops ? 2 : 1);
    EXPECT_EQ(repair.geom->m_faces.size(), keepUniformLoops ? 1 : 2);
  }
}

TEST(FixFaceDegeneraciesTest, BadInputIsRefused) {
  Repair repair(makeRectangle({0, 0}, {1, 1}));
  DbgReportCapture reports;
  for (int const version : {-1, 3}) EXPECT_EQ(repair.fix(version), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for fixFaceDegeneracies."), 2);
  // A face without loops is a failure, not a bad argument as a wrong version is.
  repair.face->removeAllLoops();
  for (int const version : {OLD_VERSION, VERSION}) EXPECT_EQ(repair.fix(version), ERR_FAILURE);
}

// --- Slits

TEST(FixFaceDegeneraciesTest, SlitsIntoAFaceClose) {
  for (int const version : {OLD_VERSION, VERSION}) {
    // The path goes from (2, 4) to (2, 2) and back. Of the seven edges the two along the slit go,
    // and five stay because the upper side is still divided at (2, 4).
    Repair repair({{0, 0}, {4, 0}, {4, 4}, {2, 4}, {2, 2}, {2, 4}, {0, 4}});
    EXPECT_EQ(repair.fix(version), ERR_SUCCESS);
    EXPECT_TRUE(repair.changed && repair.newEdges.empty());
    ASSERT_EQ(repair.face->numLoops(), 1);
    EXPECT_NEAR(repair.face->getFirstLoop()->signedAreaOfPolygonWRTCoordSys(), 16, 1e-9);
    int numEdges = 0;
    // The count lets the walk begin, since it starts on the very edge at which it has to stop.
    for (Edge* edge = repair.face->getFirstLoop()->first();
         numEdges == 0 || edge != repair.face->getFirstLoop()->first(); edge = edge->next(repair.face)) {
      ++numEdges;
    }
    EXPECT_EQ(numEdges, 5);
  }
}

// The last face has no width. Its sides lead to two neighbours, or both to one around it.
std::vector<XYZ> const BESIDE_SLIT = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                      {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}};
// Points 1 and 4 coincide, and so do 2 and 7. The last face therefore has two sides of length 1
// and two of no length.
std::vector<CornerLoops> const TWO_NEIGHBOURS = {{{0, 1, 2, 3}}, {{4, 5, 6, 7}}, {{1, 4, 7, 2}}};
std::vector<XYZ> const AROUND_SLIT = {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0},
                                      {1, 1, 0}, {2, 2, 0}, {2, 2, 0}, {1, 1, 0}};
// The second loop of the outer face is the hole, and the last face runs round the same four points
// the other way.
std::vector<CornerLoops> const ONE_NEIGHBOUR = {{{0, 1, 2, 3}, {4, 5, 6, 7}}, {{4, 7, 6, 5}}};

TEST(FixFaceDegeneraciesTest, FacesWithoutWidthVanish) {
  for (int const version : {0, OLD_VERSION, VERSION}) {
    SCOPED_TRACE(version);
    Repair repair(makePolyhedron(BESIDE_SLIT, TWO_NEIGHBOURS));
    Face *const left = getFace(*repair.geom, 0), *const right = getFace(*repair.geom, 1);
    // These are the edges 1-2 and 7-4 on either side of the slit. Their tags are read now because
    // the repair merges them into one edge.
    int const tags[2] = {left->getFirstLoop()->first()->next(left)->getTag(), right->getFirstLoop()->last()->getTag()};
    ASSERT_EQ(repair.fix(version), ERR_SUCCESS);
    EXPECT_TRUE(repair.faceRemoved && repair.changed && !repair.face->isActive());
    Arr<Edge*> common;
    left->findCommonEdges(right, &common);
    ASSERT_EQ(common.size(), 1);
    // Version 0 merges the edges as well but doesn't list the new one.
    EXPECT_EQ(repair.newEdges.size(), version == 0 ? 0 : 1);
    EdgeHist hist;
    EXPECT_EQ(repair.generator.getEdgeHistForId(common[0]->getTag(), &hist), ERR_SUCCESS);
    EXPECT_EQ(hist.getKeys()[0], MergedCoincEdge);
    // The two merged edges may be recorded in either order.
    EXPECT_EQ(std::minmax(hist.getKeys()[1], hist.getKeys()[2]), std::minmax(tags[0], tags[1]));
    for (Face const* face : {left, right}) EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));

    Repair hole(makePolyhedron(AROUND_SLIT, ONE_NEIGHBOUR));
    ASSERT_EQ(hole.fix(version), ERR_SUCCESS);
    EXPECT_TRUE(hole.faceRemoved);
    // The hole closes along with the slit, so only the outer one of the two loops stays.
    EXPECT_EQ(getFace(*hole.geom, 0)->numLoops(), 1);
    EXPECT_TRUE(getFace(*hole.geom, 0)->validate(TessEpsCntrl(), nullptr));
  }
}

// The neighbour is on the side of the edge that goes.
TEST(CoincidentEdgePairsTest, TheOnlyNeighbourGetsTheNewEdge) {
  for (bool const swap : {false, true}) {
    Repair repair(makePolyhedron(BESIDE_SLIT, {{{4, 5, 6, 7}}, {{1, 4, 7, 2}}}));
    Face* const neighbour = getFace(*repair.geom, 0);
    // This is edge 7-4. Two steps further along the slit, past the edge 7-2 of no length, comes
    // 2-1, which has no face on its other side.
    Edge* const shared = neighbour->getFirstLoop()->last();
    Edge* const free = shared->next(repair.face)->next(repair.face);
    Edge* merged;
    // The new edge must end up on the neighbour whichever of the two edges is passed first.
    ASSERT_EQ(mergeOrRemoveCoincidentEdgePair(repair.geom.get(), swap ? shared : free, swap ? free : shared, nullptr,
                                              &merged),
              ERR_SUCCESS);
    Face* owner;
    EXPECT_TRUE(merged->isSingleSided(&owner) && owner == neighbour);
    EXPECT_TRUE(neighbour->validate(TessEpsCntrl(), nullptr));
  }
}

TEST(CoincidentEdgePairsTest, EdgesRunTwiceAreNoSlit) {
  // The triangle is run round twice in the same direction. Its coincident edges run the same way,
  // while the two sides of a slit run opposite ways, so they can't be merged as one.
  Repair repair({{0, 0}, {1, 0}, {0, 1}, {0, 0}, {1, 0}, {0, 1}});
  EXPECT_EQ(mergeOrRemoveCoincidentEdges(repair.geom.get(), repair.face, TessEpsCntrl()), ERR_FAILURE);
}

TEST(GetKeyForEdgeLoopTest, IsTheLowestTagWithItsDirection) {
  Repair repair(makeRectangle({0, 0}, {1, 1}));
  EdgeLoop* const loop = repair.face->getFirstLoop();
  // The lowest of the tags 101 to 104 is the key, and it turns negative once the loop is reversed.
  EXPECT_EQ(getKeyForEdgeLoop(loop, 5), 101);
  loop->flipDir(/*pairwise=*/false);
  EXPECT_EQ(getKeyForEdgeLoop(loop, 5), -101);
  // The walk stops on coming back to the first edge, whose tag is -1 by then.
  for (Edge* edge = loop->first(); edge->getTag() != -1; edge = edge->next(repair.face)) edge->setTag(-1);
  // With no tag left to use, the second argument becomes the key.
  EXPECT_EQ(getKeyForEdgeLoop(loop, 5), 5);
  EXPECT_EQ(getKeyForEdgeLoop(loop, -1), -1);
}

}
