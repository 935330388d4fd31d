/*
 * Checks whether points in the parameter plane lie inside a face, outside it or on its boundary,
 * and where along an edge they lie. The tolerance widens the boundary to a band, which must also
 * hold when the holes are searched through a tree. The last test adds the view: a boundary point
 * on an outline that is drawn doesn't count as covered, unless the caller asks to be told about
 * the touch.
 */
#include "VHLR/quadtree/faces/PointClassification.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

TEST(PointClassificationTest, HolesAreOutsideAndTheirBoundariesAreNot) {
  SampleView const view;
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(nullptr, nullptr, getFace(*sheet, 0), sheet.get());
  struct {
    UV pnt;
    PntWithinState state;
  } const cases[] = {{{0.5, 0.5}, PNT_INSIDE},
                     {{2, 2}, PNT_OUTSIDE},
                     {{1, 2}, PNT_ON_BOUNDARY},
                     {{5, 5}, PNT_OUTSIDE},
                     {{4 + 5e-10, 2}, PNT_ON_BOUNDARY}};
  // The envelope is removed in the second pass and never restored, so the pass with it must come
  // first.
  for (bool const hasEnvelope : {true, false}) {
    GEdgeLoop* const hole = face->m_face->getFirstGLoop()->m_pNextLoop;
    if (!hasEnvelope) hole->m_envelope.unset();
    DbgReportCapture const reports;
    for (auto const& test : cases)
      EXPECT_EQ(classifyPointInFace(*face, test.pnt, DOUBLE_EPS), test.state) << test.pnt.u << " " << test.pnt.v;
    // Three of the five points lie within the outer loop and need the hole's envelope. The other
    // two are settled by the outer loop.
    EXPECT_EQ(reports.count("Edgeloop envelope not set.  Performance issue."), hasEnvelope ? 0 : 3);
  }
}

TEST(PointClassificationTest, ManyHolesAreFoundThroughATree) {
  SampleView const view;
  std::vector<std::vector<UV>> polygons = {makeRectangle({0, 0}, {40, 1})};
  for (int i = 0; i < 20; ++i) polygons.push_back(makeHole({2 * i + 0.5, 0.25}, {2 * i + 1.5, 0.75}));
  Owner<Geometry> const sheet = makeSheet(polygons);
  Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(nullptr, nullptr, getFace(*sheet, 0), sheet.get());
  face->buildLoopTree();
  ASSERT_TRUE(face->m_loopTree);
  for (int i = 0; i < 20; ++i) {
    EXPECT_EQ(classifyPointInFace(*face, UV(2 * i + 0.2, 0.5), DOUBLE_EPS), PNT_INSIDE);
    EXPECT_EQ(classifyPointInFace(*face, UV(2 * i + 0.6, 0.5), DOUBLE_EPS), PNT_OUTSIDE);
    // The point is 0.0009 beyond the hole's side, so a search of the tree has to allow for the
    // tolerance of 0.001 to find that hole.
    EXPECT_EQ(classifyPointInFace(*face, UV(2 * i + 1.5 + 0.9e-3, 0.5), 1e-3), PNT_ON_BOUNDARY);
  }
  EXPECT_EQ(classifyPointInFace(*face, UV(40.0009, 0.5), 1e-3), PNT_ON_BOUNDARY);
}

TEST(PointClassificationTest, PointsAreFoundAlongEdges) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  Face* const face = getFace(*sheet, 0);
  Edge* const edge = face->getFirstLoop()->first();
  EdgePnt corner = edge->getPnt(0);
  corner[edge->getSide(face)][0] = 1;
  edge->m_pnts.append(corner);  // 0, 1, 4
  // Each of the two segments takes half of the range of t, whatever its length: u = 2.5 is halfway
  // from 1 to 4, so t = (1 + 0.5) / 2 = 0.75. Points just past an end are clamped to 0 or 1. A
  // miss leaves t at -1.
  struct {
    UV pnt;
    double t;  // -1: not on the edge
  } const cases[] = {{{0.5, 0}, 0.25}, {{2.5, 0}, 0.75}, {{-5e-4, 0}, 0},
                     {{4, 5e-4}, 1},   {{2, 0.002}, -1}, {{5, 0}, -1}};
  for (auto const& test : cases) {
    double t = -1;
    EXPECT_EQ(locatePointOnEdge(edge, face, test.pnt, &t, 1e-3), test.t >= 0);
    EXPECT_DOUBLE_EQ(t, test.t);
  }
}

// The top of a box, seen from above or from a corner, at the middle of its edge to the +x face.
TEST(PointClassificationTest, DrawnOutlinesDontHide) {
  SampleView const view;
  GRep rep;
  Owner<Geometry> const box = makeBox();
  Face* const top = getFace(*box, 1);
  Edge* shared = top->getFirstLoop()->first();
  while (shared->getOtherFace(top) != getFace(*box, 3)) shared = shared->next(top);
  XYZ const pnt(1, 0.5, 1);
  UV uv;
  ASSERT_EQ(top->projectPntToSurf(pnt, uv), ERR_SUCCESS);

  struct {
    bool isOutline, isDrawn, wantOutlineFlag, contains;
  } const cases[] = {
      {true, true, false, false}, {true, false, false, true}, {true, true, true, true}, {false, true, false, true}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Trf trf;
    // Turned by 45 degrees, the +x face looks towards the viewer as much as the top does, so their
    // shared edge is no longer an outline. Unturned, that face is seen edge-on.
    if (!test.isOutline) ASSERT_EQ(trf.setToRotation(-HALF_PI / 2, XYZ(0, 1, 0)), ERR_SUCCESS);
    Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
    Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(record.get(), record.get(), top, box.get());
    shared->setVisibleType(test.isDrawn ? VT_VISIBLE : VT_HIDDEN);
    // Starts as true to show that the test clears the flag when it reports no touch.
    bool touches = true;
    PntWithinFaceTest2 const pointTest(*face, /*perspective=*/false);
    EXPECT_EQ(pointTest.contains(uv, DOUBLE_EPS, test.wantOutlineFlag, &touches), test.contains);
    EXPECT_EQ(touches, test.wantOutlineFlag);
    // The plain test knows nothing of outlines: the boundary point is contained and touches in all
    // four cases.
    EXPECT_TRUE(PntWithinFaceTest(*face).contains(uv, DOUBLE_EPS, test.wantOutlineFlag, &touches));
    EXPECT_TRUE(touches);
  }
}

}
