/*
 * Checks how the boundary of one face is divided and marked where it overlaps the boundary of a
 * face in another geometry. The tests build small sheets, boxes or cylinder patches and send a
 * pair of faces through Request::run. That call edits the first face and leaves its findings in
 * the fields of the request. The second geometry is passed as const, so the checks look at the
 * edges of the first face, at the counts and at the tags.
 */
#include "intersection/edgeEditing/OverlappingSegments.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/BoxWithHistory.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

struct Request {
  ElementId elementId{7};
  bool useVisibility10 = false, oppositeNormals = false, markMode = false, ignoreNeighbours = true;
  crs::Set<int> tags;
  // A count of -1 leaves the number open and the call fills it in. A count given beforehand is
  // compared with the face, and a mismatch makes the call fail.
  int edgeCount = -1, otherEdgeCount = -1;
  FaceEdgeCounts edgeCounts;

  Err run(Geometry* geom, Face* face, Geometry const* otherGeom, Face const* otherFace) {
    return convertOverlappingSegmentsToEdges(geom, face, otherGeom, otherFace, elementId, &tags, useVisibility10,
                                             /*excludedPairs=*/nullptr, oppositeNormals, markMode, ignoreNeighbours,
                                             /*includeVisibility7=*/false, &edgeCount, &otherEdgeCount, &edgeCounts);
  }
};

// Adds up lengths instead of counting edges, so a marked stretch gives the same sum whether it is
// one edge or several.
double getMarkedLength(Face* face, ElementId id) {
  double length = 0;
  for (Edge const* edge : getEdgesOf(face))
    if (edge->getGStyleId() == id) length += edge->approxLength();
  return length;
}

TEST(OverlappingSegmentsTest, FacesSideBySideShareEdges) {
  // The square's right side runs from (2, 0) to (2, 2). A neighbour from 0.5 to 1.5 cuts it twice,
  // so 4 edges become 6 with a stretch of length 1 marked. A neighbour from 0 to 1 starts at a
  // corner and needs one cut, which gives 5. One that covers the whole side cuts nothing and marks
  // all of its length 2.
  struct {
    std::vector<UV> other;
    Err err;
    int numEdges;
    double shared;
  } const cases[] = {
      {makeRectangle({2, 0}, {4, 1}), ERR_SUCCESS, 5, 1},
      {makeRectangle({2, 0.5}, {4, 1.5}), ERR_SUCCESS, 6, 1},
      {makeRectangle({2, 0}, {4, 2}), ERR_SUCCESS, 4, 2},
      {makeRectangle({2, -1}, {4, 3}), ERR_SUCCESS, 4, 2},
      {divideSides(makeRectangle({2, 0.5}, {4, 1.5}), 4), ERR_SUCCESS, 6, 1},  // one stretch of four edges
      {makeRectangle({0, 0}, {2, 2}), ERR_NONE_FOUND, 4, 0},                   // upon each other
      {makeRectangle({2.1, 0}, {4, 1}), ERR_NONE_FOUND, 4, 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})}), other = makeSheet({test.other});
    Face* const face = getFace(*sheet, 0);
    // Read before the call, because the side may be cut by it. The request has to report the tag
    // that the side had before.
    int const tag = getEdgesOf(face)[1]->getTag();
    Request request;
    ASSERT_EQ(request.run(sheet.get(), face, other.get(), getFace(*other, 0)), test.err);
    EXPECT_EQ(getEdgesOf(face).size(), test.numEdges);
    // The count is filled in even when no overlap is found, as the last two rows expect 4.
    EXPECT_EQ(request.edgeCount, test.numEdges);
    EXPECT_NEAR(getMarkedLength(face, ElementId(7)), test.shared, 1e-6);
    EXPECT_EQ(request.tags, test.err ? crs::Set<int>() : crs::Set<int>{tag});
    EXPECT_TRUE(face->getFirstLoop()->validate(TessEpsCntrl(), nullptr));
  }
}

TEST(OverlappingSegmentsTest, FacesBeyondTheEdgesHaveToFit) {
  for (bool oppositeNormals : {false, true}) {
    Owner<Geometry> const box = makeBox(), other = makeBox({1, 0.5, 1});
    Trf shift;
    shift.setToTranslation(XYZ(1, 0, 0));
    ASSERT_EQ(other->transform(shift), ERR_SUCCESS);
    Request request;
    // Marks are read from the visible type here, so the request carries no element id.
    request.elementId = ElementId();
    request.oppositeNormals = oppositeNormals;
    // With the neighbours taken into account, the same contact succeeds for one setting of
    // oppositeNormals and finds nothing for the other. In the second case the face has to keep its
    // 4 edges unmarked.
    request.ignoreNeighbours = false;
    request.markMode = request.useVisibility10 = true;
    Face* const face = getFace(*box, 3);
    EXPECT_EQ(request.run(box.get(), face, other.get(), getFace(*other, 5)),
              oppositeNormals ? ERR_NONE_FOUND : ERR_SUCCESS);
    int numMarked = 0;
    for (Edge const* edge : getEdgesOf(face)) numMarked += edge->getVisibleType() == VT_10;
    EXPECT_EQ(numMarked, oppositeNormals ? 0 : 3);
    EXPECT_EQ(getEdgesOf(face).size(), oppositeNormals ? 4 : 6);
  }
}

TEST(OverlappingSegmentsTest, BadFacesAndCountsAreRefused) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})}), box = makeBox(),
                        other = makeSheet({makeRectangle({2, 0}, {4, 1})});
  Request request;
  EXPECT_EQ(request.run(sheet.get(), getFace(*sheet, 0), box.get(), getFace(*box, 1)), ERR_BAD_ARGUMENTS);
  // The other rectangle has 4 edges, so a count of 3 contradicts it.
  request.otherEdgeCount = 3;
  // Has to exist before the call whose report it counts.
  DbgReportCapture reports;
  EXPECT_EQ(request.run(sheet.get(), getFace(*sheet, 0), other.get(), getFace(*other, 0)), ERR_FAILURE);
  EXPECT_EQ(reports.count(" wrong number of edges"), 1);
}

TEST(OverlappingSegmentsTest, PatchesMeetAcrossTheSeam) {
  // The radius is 2 and the patches touch at height 1, over the angles from 1 to 2, so the shared
  // arc is 2 * 1 = 2 long. Adding a full turn to the second patch changes its parameters but not
  // its place, and the result must stay the same. The tolerance is wide because chords are a
  // little shorter than the arc.
  CylSurf const tube(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2);
  for (double const turn : {0.0, TWO_PI, -TWO_PI}) {
    SCOPED_TRACE(turn);
    Owner<Geometry> const low = makePatch(tube.copySurface(), UV(0, 0), UV(2, 1)),
                          high = makePatch(tube.copySurface(), UV(1 + turn, 1), UV(3 + turn, 2));
    Request request;
    ASSERT_EQ(request.run(low.get(), getFace(*low, 0), high.get(), getFace(*high, 0)), ERR_SUCCESS);
    EXPECT_NEAR(getMarkedLength(getFace(*low, 0), ElementId(7)), 2, 1e-2);
  }
}

TEST(OverlappingSegmentsTest, LongLoopsKeepTheirChains) {
  // Each side has 60 edges, 1/30 long. The neighbour ends at 1.01, which is 30.3 edges up, so one
  // edge is cut inside and 240 become 241.
  Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {2, 2}), 60)}),
                        other = makeSheet({makeRectangle({2, 0}, {4, 1.01})});
  Face* const face = getFace(*sheet, 0);
  face->updateEnvelopeOptimizeLoopChains(nullptr);
  // Fetches the loop anew at each call, so the second count is of the loop that the face has after
  // the edit. A loop without chain envelopes counts as 0.
  auto const getNumChains = [&] {
    EdgeLoopWithChainEnvelopes const* const loop = getEdgeLoopWithChainEnvelopes(face->getFirstLoop());
    return loop ? loop->numChains() : 0;
  };
  ASSERT_GT(getNumChains(), 0);
  Request request;
  ASSERT_EQ(request.run(sheet.get(), face, other.get(), getFace(*other, 0)), ERR_SUCCESS);
  EXPECT_EQ(getEdgesOf(face).size(), 241);
  EXPECT_GT(getNumChains(), 0);
  EXPECT_TRUE(face->getFirstLoop()->validate(TessEpsCntrl(), nullptr));
}

}
