/*
 * Checks the questions the engine asks about a single face or line: whether it is turned away,
 * where a line of sight meets it, which segments its outline puts into the view tree, and which
 * point of it serves for tests. Faces are placed by the transform of their instance, and the
 * answers are in view coordinates. In a parallel view the viewer looks down along z; in
 * perspective the eye is at the origin and looks towards -z.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/SampleSolids.h"

namespace {

Trf makeRotation(double angle, XYZ const& axis) {
  Trf trf;
  EXPECT_EQ(trf.setToRotation(angle, axis), ERR_SUCCESS);
  return trf;
}

TEST(FacesInViewTest, FacesTurnTheirBacks) {
  SampleView const view;
  GRep rep;
  Owner<Geometry> const box = makeBox(), cylinder = makeCylinder();
  getFace(*cylinder, 3)->setFlag(GF_TWO_SIDED, true);
  Trf const turned = makeRotation(HALF_PI, XYZ(1, 0, 0));  // +y comes to look at the viewer
  Trf low;
  low.t[2] = -5;
  // A shear keeps the sides in their planes' order but tips one of them upwards, so a side that
  // was edge-on comes into view and the opposite one turns away. Only normals transformed properly
  // give this result.
  Trf const leaning(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(-2, 0, 1), XYZ());  // sheared to the left
  struct {
    Geometry* geom;
    int face;
    Trf trf;
    bool perspective, planarOnly, ignoreNodeFlags, isBack;
  } const cases[] = {
      {box.get(), 0, {}, false, false, false, true},
      {box.get(), 1, {}, false, false, false, false},
      {box.get(), 3, {}, false, false, false, true},  // edge-on
      {box.get(), 3, low, true, false, false, true},
      {box.get(), 5, low, true, false, false, false},  // seen from the left
      {box.get(), 2, turned, false, false, false, true},
      {box.get(), 4, turned, false, false, false, false},
      {box.get(), 3, leaning, false, false, false, false},
      {box.get(), 5, leaning, false, false, false, true},
      {cylinder.get(), 0, turned, false, false, false, false},
      {cylinder.get(), 1, turned, false, false, false, true},
      {cylinder.get(), 1, turned, false, true, false, false},
      {cylinder.get(), 3, makeRotation(PI, XYZ(1, 0, 0)), false, false, false, false},  // drawn on both sides
      {cylinder.get(), 3, makeRotation(PI, XYZ(1, 0, 0)), false, false, true, true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Trf trf = test.trf;
    // Edge-on sides depend on where the eye is. Moved by 2 the box stands to the right of the eye
    // and shows its left side, face 5; moved by 0.5 it still hides face 3.
    if (test.perspective) trf.t[0] = test.face == 5 ? 2 : 0.5;
    Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
    Owner<FaceFaceVHLR> const face =
        createFaceFaceVHLR(record.get(), record.get(), getFace(*test.geom, test.face), test.geom);
    // With planarOnly a curved face is never reported as turned away, as the two rows for cylinder
    // face 1 show.
    EXPECT_EQ(face->isBackFacing(test.perspective, test.planarOnly, test.ignoreNodeFlags), test.isBack);
  }
}

TEST(FacesInViewTest, ObliqueTextIsTurnedAway) {
  SampleView const view;
  GRep rep;
  GText text;
  struct {
    double angle;
    bool isBack;
  } const cases[] = {{0, false}, {1, true}, {PI, false}};
  // Text counts as turned away when it is tilted out of the plane of the view. Half a turn brings
  // it back into that plane, so PI passes like 0.
  for (auto const& test : cases) {
    Owner<GInstanceVHLR> const record =
        makeSampleInstance(view, rep, SiftModelDefault, makeRotation(test.angle, XYZ(1, 0, 0)));
    Owner<TextFaceVHLR> const face = createTextFaceVHLR(record.get(), &text);
    EXPECT_EQ(face->isBackFacing(/*perspective=*/false, false, false), test.isBack);
    DbgReportCapture const reports;
    // In perspective the answer is false for each angle, and the call leaves a report.
    EXPECT_FALSE(face->isBackFacing(/*perspective=*/true, false, false));
    EXPECT_EQ(reports.count("Text is in perpespective mode."), 1);
  }
}

// A cylinder that lies along x at height 10, open at the bottom. Its parameters may lie one turn farther on.
TEST(FacesInViewTest, LinesOfSightMeetTheNearerSide) {
  SampleView const view;
  GRep rep;
  Trf trf;
  trf.t[2] = 10;
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
  struct {
    XYZ pnt;
    double height;  // 0: no hit
  } const cases[] = {
      {{3, 0, 20}, 12}, {{3, 0, 0}, 12}, {{0, 0, 20}, 0}, {{3, 3, 20}, 0}, {{3, 1.8, 0}, 10 - std::sqrt(0.76)}};
  for (double const turn : {0., TWO_PI}) {
    Owner<Surface> surface(new CylSurf(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(0, 0, 0), 2));
    // The angle starts at +y and passes +z at HALF_PI. The range from -1 to 4 leaves out the
    // bottom at 1.5 * PI = 4.71.
    Owner<Geometry> const geom = makePatch(std::move(surface), {turn - 1, 0}, {turn + 4, 6});
    Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(record.get(), record.get(), getFace(*geom, 0), geom.get());
    for (auto const& test : cases) {
      SCOPED_TRACE(testing::Message() << &test - cases << " " << turn);
      XYZ hit;
      double dist = 0;
      // The nearer side is the one closer to the given point. From below at y = 0 the line passes
      // through the opening and meets the top, 10 + 2 = 12. At y = 1.8 it meets the lower wall
      // first, sqrt(4 - 3.24) below the axis. A line through the rim at x = 0 misses.
      EXPECT_EQ(face->intersectViewRay(test.pnt, /*perspective=*/false, hit, &dist), test.height > 0);
      if (!(test.height > 0)) continue;
      EXPECT_TRUE(almostEqual(hit, XYZ(test.pnt.x, test.pnt.y, test.height)));
      EXPECT_NEAR(dist, std::fabs(test.pnt.z - test.height), 1e-9);
    }
  }
}

// He stands on a floor, which also lies behind him.
TEST(FacesInViewTest, AViewerSeesOnlyWhatLiesBeforeHim) {
  SampleView const view;
  GRep rep;
  // Lays the sheet flat at y = -1, from z = -5 to z = 5, so it reaches to both sides of the eye.
  Trf trf = makeRotation(-HALF_PI, XYZ(1, 0, 0));
  trf.t[1] = -1;
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
  Owner<Geometry> const sheet = makeSheet({makeRectangle({-5, -5}, {5, 5})});
  Owner<FaceFaceVHLR> const floor = createFaceFaceVHLR(record.get(), record.get(), getFace(*sheet, 0), sheet.get());
  XYZ hit;
  double dist;
  // Going down by 0.5 for each unit of depth, the line reaches y = -1 at z = -2.
  EXPECT_TRUE(floor->intersectViewRay(XYZ(0, -0.5, -1), /*perspective=*/true, hit, &dist));
  EXPECT_TRUE(almostEqual(hit, XYZ(0, -1, -2)));
  // Extended backwards, this line would meet the floor at (0, -1, 2), which is within the sheet
  // but behind the eye.
  EXPECT_FALSE(floor->intersectViewRay(XYZ(0, 0.5, -1), /*perspective=*/true, hit, &dist));
}

TEST(FacesInViewTest, OutlinesAreClosedInTheirTree) {
  SampleView const view;
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(nullptr, nullptr, getFace(*sheet, 0), sheet.get());
  Edge* const edge = face->m_face->getFirstLoop()->first();
  for (double const end : {4., 4 - 4e-5, 3.}) {
    // Moves the end of the first edge along u: not at all, by less than the tolerance, and by a
    // whole unit.
    edge->m_last[edge->getSide(face->m_face)][0] = end;
    Owner<GQuadTree> const tree = makeViewTree(Outline(XYZ(), XYZ(4, 4, 0)), 12, 16, DOUBLE_EPS);
    face->appendToTree(*tree, /*perspective=*/false);
    GFastArray segments;
    tree->collect(segments);
    // Two contours of four edges make 8 segments. The wide gap gets a ninth one that closes it,
    // while the tiny gap adds none.
    EXPECT_EQ(segments.size(), end < 3.5 ? 9 : 8);
  }
}

TEST(FacesInViewTest, TestPointsAvoidSpecialPlaces) {
  SampleView const view;
  GRep rep;
  Trf trf;
  trf.t[2] = 10;
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
  GPolyLine polyline;
  Arr<XYZ> pnts;
  // A zigzag of four segments, so its inner corners are at the parameters 0.25, 0.5 and 0.75.
  for (int i = 0; i < 5; ++i) pnts.append(XYZ(i, i % 2, 0));
  polyline.setCoord(pnts);
  Owner<GPolyLineVHLR> const line = createGPolyLineVHLR(record.get(), record.get(), nullptr, &polyline, nullptr);
  struct {
    double t0, t1;
    XYZ pnt;
  } const cases[] = {
      {0, 1, {2, 0, 10}}, {0.25, 0.8, {2, 0, 10}}, {0, 0.25, {0.685840734641021, 0.685840734641021, 10}}};
  for (auto const& test : cases) {
    XYZ pnt;
    // A corner inside the range is preferred: both wide ranges give the one at 0.5. The range from
    // 0 to 0.25 has none inside, so a point at 0.6858 of the way is taken, off the middle.
    line->getTestPoint(pnt, test.t0, test.t1);
    EXPECT_TRUE(almostEqual(pnt, test.pnt)) << &test - cases;
  }

  // The chord of a silhouette isn't on its face, the test point is.
  Owner<Geometry> const cylinder = makeCylinder();
  Owner<FaceFaceVHLR> const shell =
      createFaceFaceVHLR(record.get(), record.get(), getFace(*cylinder, 0), cylinder.get());
  pnts.resize(2);
  pnts[0] = {1, 0, 0.5};
  pnts[1] = {0, 1, 0.5};
  polyline.setCoord(pnts);
  XYZ pnt;
  // The owner face makes the difference to the calls above: the point on the chord is moved onto
  // the shell.
  createGPolyLineVHLR(record.get(), record.get(), shell.get(), &polyline, nullptr)->getTestPoint(pnt, 0, 1);
  EXPECT_NEAR(std::hypot(pnt.x, pnt.y), 1, 1e-9);
  // The move is radial and keeps the direction. At 0.6858 of the chord from (1, 0) to (0, 1), x is
  // 1 - 0.6858 = 0.3142 and y is 0.6858.
  EXPECT_NEAR(pnt.y / pnt.x, 0.685840734641021 / 0.314159265358979, 1e-9);

  ASSERT_TRUE(shell->getInteriorPoint(pnt));
  EXPECT_NEAR(std::hypot(pnt.x, pnt.y), 1, 1e-9);
  // In view coordinates, so the shift by 10 is included in z.
  EXPECT_TRUE(pnt.y > 0 && pnt.z > 10 && pnt.z < 11);
}

}
