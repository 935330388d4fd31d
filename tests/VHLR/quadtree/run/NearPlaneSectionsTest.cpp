#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "booleans/solid/SampleTextSolids.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleRevolutions.h"
#include "topology/geometry/FaceIter.h"

namespace {

Owner<GRep> makeFilledSheet(UV const& low, UV const& high, Trf const& place = {}) {
  Owner<Geometry> sheet = makeSheet({makeRectangle(low, high)});
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
  EXPECT_FALSE(sheet->transform(place));
  return makeRep(std::move(sheet));
}

// The viewer looks down from a height of 10, and sees what lies below 6.
TEST(NearPlaneSectionsTest, BodiesThatTheNearPlaneCutsCoverWhatIsBehindThem) {
  for (bool const isMesh : {false, true}) {
    HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 10), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, 4, 100, XYZ()));
    XYZ const low(-1, -1, 1), high(1, 1, 8);
    Owner<GRep> const body = makeRep(isMesh ? Owner<GNode>(makeMeshBox(low, high)) : makeBoxBetween(low, high));
    Owner<GRep> const floor = makeFilledSheet({-5, -5}, {5, 5});
    Owner<GRep> const wall =
        makeFilledSheet({-1, 0}, {1, 8}, Trf(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(-3, 0, 0)));
    Owner<GRep> const line = makeRep(Owner<GNode>(new GLine(XYZ(0, -5, 0.4), XYZ(0, 5, 0.4))));
    for (Owner<GRep> const* rep : {&body, &floor, &wall, &line}) run.add(rep->get());
    run.run();

    // The section reaches from -2.5 to 2.5 on the floor, where the wall hides a strip that widens outwards.
    expectFilledAreas(*wall, {12});
    expectFilledAreas(*floor, {100 - 25 - 2 * (1 + 5 / 3.0)});
    Arr<Arr<double[3]>> drawn;
    run.getDrawnLines(line.get(), drawn);
    double length = 0;
    for (Arr<double[3]> const& pnts : drawn) length += vecDist(pnts[0], pnts[1]);
    EXPECT_NEAR(length, 10 - 4.8, 1e-6);
  }
}

// The floor passes under the viewer, where perspective has no bounds.
TEST(NearPlaneSectionsTest, FloorsUnderTheViewerAreCoveredFarAwayToo) {
  HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 5), XYZ(0, -1, 0), XYZ(0, 0, 1), 100, 0.001, 1000, XYZ()));
  Owner<GRep> const block = makeRep(makeBoxBetween(XYZ(100, 0, 0), XYZ(101, 1, 1)));
  Owner<GRep> const floor = makeFilledSheet({-10, -10}, {200, 10});
  run.add(block.get());
  run.add(floor.get());
  run.run();
  expectFilledAreas(*floor, {199.999 * 20 - 25 * 1.125 - 1.25 * 1.25}, /*tol=*/0.01);
}

// The viewer looks along the wall: far away its door is narrow, with its sill just over the floor.
TEST(NearPlaneSectionsTest, WallsBesideTheViewerAreFilledAroundDoorsFarAway) {
  HiddenLineRun run(GView::makePerspective(XYZ(161.5, -0.5, 5.5), XYZ(0, 1, 0), XYZ(0, 0, 1), 100, 0.1, 1000, XYZ()));
  Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {180, 10}), makeHole({10, 0.05}, {13, 7})});
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
  ASSERT_FALSE(sheet->transform(Trf(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ(0, -1, 0), XYZ())));
  Owner<GRep> const wall = makeRep(std::move(sheet)), floor = makeRep(makeBoxBetween({0, -30, -1}, {180, 0, 0.05}));
  run.add(wall.get());
  run.add(floor.get());
  run.run();
  EXPECT_NEAR(getFilledArea(*wall), 161.4 * 9.95 - 3 * 6.95, 0.01);
}

// A cone on its tip: nothing but its outline and the section close what it covers.
TEST(NearPlaneSectionsTest, OutlinesMeetRoundSections) {
  HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 10), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, 6, 100, XYZ()));
  XYZ const tip(3, 1.3, 1.5);
  Owner<Geometry> cone = makeCone(1, 4);
  ASSERT_FALSE(cone->transform(Trf(XYZ(1, 0, 0), XYZ(0, -1, 0), XYZ(0, 0, -1), tip + XYZ(0, 0, 4))));
  Owner<GRep> const body = makeRep(std::move(cone)), floor = makeFilledSheet({-8, -8}, {8, 8});
  run.add(body.get());
  run.add(floor.get());
  run.run();

  // On the floor: a circle and a point beside it.
  double const r = 2.5 / 4 * 10 / 6, d = std::hypot(tip.x, tip.y) * (10 / 6.0 - 10 / 8.5);
  expectFilledAreas(*floor, {256 - r * std::sqrt(d * d - r * r) - r * r * (PI - std::acos(r / d))}, /*tol=*/0.02);
}

// The near plane opens a column from above, next to where its silhouettes end on the rim: one looks into it, not through it.
TEST(NearPlaneSectionsTest, OpenedColumnsHideWhatWholeOnesDo) {
  auto const measureWall = [](double near) {
    double const s = std::sqrt(0.5);
    HiddenLineRun run(GView::makePerspective(XYZ(-10, 0, 10), XYZ(0, -1, 0), XYZ(s, 0, s), 100, near * s, 100, XYZ()));
    Trf const upright(XYZ(0, -1, 0), XYZ(0, 0, 1), XYZ(-1, 0, 0), XYZ(4, 0, 0));
    Owner<GRep> const column = makeRep(makeCylinder(1, 2)), wall = makeFilledSheet({-4, -3}, {4, 3}, upright);
    run.add(column.get());
    run.add(wall.get());
    run.run();
    return getFilledArea(*wall);
  };
  double const area = measureWall(1);
  EXPECT_LT(area, 42);
  for (double const x : {-0.2, -0.08, -0.03, 0.04}) EXPECT_NEAR(measureWall(18 + x), area, 0.01) << x;
}

// The section ends on the exact rims, which are drawn by their chords.
TEST(NearPlaneSectionsTest, RingsAreFilledUpToTheirSection) {
  for (double const x : {-0.2, 0.31, 0.7}) {
    HiddenLineRun run(GView::makePerspective(XYZ(-3, 0, 2), XYZ(0, -1, 0), XYZ(0, 0, 1), 100, 3 + x, 100, XYZ()));
    Owner<Geometry> ring = makeRevolvedSolid(makeProfile({{1, 0}, {2, 0}, {2, 1}, {1, 1}}), 0, TWO_PI);
    for (int i = 0; i < ring->m_faces.size(); ++i)
      if (getFace(*ring, i)->isPlanar()) getFace(*ring, i)->getFillingForWrite()->setFlags(0);
    Owner<GRep> const rep = makeRep(std::move(ring));
    run.add(rep.get());
    run.run();
    auto const computeHalfSegment = [&](double r) {
      return (r * r * std::acos(x / r) - x * std::sqrt(r * r - x * x)) / 2;
    };
    double const half = computeHalfSegment(2) - computeHalfSegment(1);
    expectFilledAreas(*rep, {half, half}, /*tol=*/0.02);
  }
}

// The viewer looks straight down along the inner face of a pipe, whose chords lie far from it on the lines of sight.
TEST(NearPlaneSectionsTest, FacesSeenFromTheirEdgeAreFilledUpToTheirSection) {
  constexpr double RADIUS = 0.8, HEIGHT = 1.5;
  for (double const x : {0.5, RADIUS}) {
    HiddenLineRun run(GView::makePerspective(XYZ(x, 0, 6), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, 6 - HEIGHT, 100, XYZ()));
    Owner<Geometry> pipe = makeRevolvedSolid(makeProfile({{RADIUS, 0}, {1, 0}, {1, 2}, {RADIUS, 2}}), 0, TWO_PI);
    for (int i = 0; i < pipe->m_faces.size(); ++i) {
      XYZ pnt;
      ASSERT_FALSE(getFace(*pipe, i)->evaluateAtCenterOfEnvelope(pnt));
      if (std::hypot(pnt.x, pnt.y) < RADIUS + 1e-6) getFace(*pipe, i)->getFillingForWrite()->setFlags(0);
    }
    Owner<GRep> const rep = makeRep(std::move(pipe));
    run.add(rep.get());
    run.run();
    double const half = PI * RADIUS * HEIGHT;
    expectFilledAreas(*rep, {half, half}, /*tol=*/0.12);
  }
}

// The viewer looks down on a column that is cut askew. Lines of sight through the chords of its section meet the shell in
// front of the near plane; the last section all but touches the foot, where next to nothing of the shell is left.
TEST(NearPlaneSectionsTest, RoundFacesAreFilledUpToTheirSection) {
  struct Case {
    double m_height;  // of the section over the axis
    double m_turn;    // of the column
  };
  for (Case const& c : {Case{1.2, 0}, Case{2, 0}, Case{3.3, 0}, Case{1.001, PI / 6}}) {
    double const s = std::sqrt(0.5), near = (20 - c.m_height) * s;
    HiddenLineRun run(GView::makePerspective(XYZ(-10, 0, 10), XYZ(0, -1, 0), XYZ(s, 0, s), 100, near, 100, XYZ()));
    Owner<Geometry> column = makeCylinder(1, 6);
    for (int i : {0, 1}) getFace(*column, i)->getFillingForWrite()->setFlags(0);
    Trf turn;
    ASSERT_FALSE(turn.setToRotation(c.m_turn, XYZ(0, 0, 1)));
    ASSERT_FALSE(column->transform(turn));
    Owner<GRep> const rep = makeRep(std::move(column));
    run.add(rep.get());
    run.run();
    // Of what is left of the shell between the viewer's side and another one.
    auto const computeArea = [&](double angle) { return c.m_height * angle - std::sin(angle); };
    double const half = computeArea(std::acos(0.1)), rest = computeArea(c.m_turn);
    expectFilledAreas(*rep, {half - rest, half + rest}, /*tol=*/0.03);
  }
}

// The same view into a pipe. The near half of each inner face stands before the far one, as high as the plane has left it.
TEST(NearPlaneSectionsTest, RoundFacesHideThemselvesUpToTheirSection) {
  constexpr double R = 0.8;
  for (double const height : {2.1, 3.3}) {
    double const s = std::sqrt(0.5), near = (20 - height) * s;
    HiddenLineRun run(GView::makePerspective(XYZ(-10, 0, 10), XYZ(0, -1, 0), XYZ(s, 0, s), 100, near, 100, XYZ()));
    Owner<Geometry> pipe = makeRevolvedSolid(makeProfile({{R, 0}, {1, 0}, {1, 6}, {R, 6}}), 0, TWO_PI);
    for (int i = 0; i < pipe->m_faces.size(); ++i) {
      XYZ pnt;
      ASSERT_FALSE(getFace(*pipe, i)->evaluateAtCenterOfEnvelope(pnt));
      if (!getFace(*pipe, i)->isPlanar() && std::hypot(pnt.x, pnt.y) < 0.9)
        getFace(*pipe, i)->getFillingForWrite()->setFlags(0);
    }
    Owner<GRep> const rep = makeRep(std::move(pipe));
    run.add(rep.get());
    run.run();

    double half = 0;
    constexpr int NUM_STEPS = 1000;
    for (int i = 0; i < NUM_STEPS; ++i) {
      double const angle = (i + 0.5) * PI / NUM_STEPS;
      UV const pnt(R * std::cos(angle), R * std::sin(angle)), toEye = UV(-10, 0) - pnt;
      double const t = -2 * (pnt.u * toEye.u + pnt.v * toEye.v) / (toEye.u * toEye.u + toEye.v * toEye.v);
      if (t <= 0) continue;  // turned away
      double const lowest = (height + pnt.u + t * toEye.u - 10 * t) / (1 - t);
      half += (height + pnt.u - std::max(lowest, 0.0)) * R * PI / NUM_STEPS;
    }
    expectFilledAreas(*rep, {half, half}, /*tol=*/0.03);
  }
}

// The near plane cuts through both windows. Between their jambs the wall bends.
TEST(NearPlaneSectionsTest, RoundWallsBendBetweenTheirWindows) {
  constexpr double RADIUS = 5, CUT = 6, SILL = 2;
  HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 20), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, 20 - CUT, 100, XYZ()));
  TaggedSolid wall = makeSolid(
      "difference difference difference cylinder 0 0 0 0 0 1 1 -1 0 5.5 12 cylinder 0 0 -1 0 0 1 1 -1 0 5 14 "
      "box 4 -0.5 2 6 0.5 10 box -0.5 4 2 0.5 6 10");
  for (ActiveFaceIter it(wall.m_geom.get()); !it.isDone(); it.increment()) {
    XYZ pnt;
    ASSERT_FALSE(it.data()->evaluateAtCenterOfEnvelope(pnt));
    if (!it.data()->isPlanar() && std::hypot(pnt.x, pnt.y) < 5.2) it.data()->getFillingForWrite()->setFlags(0);
  }
  Owner<GRep> const rep = makeRep(std::move(wall.m_geom));
  run.add(rep.get());
  run.run();
  double const half = PI * RADIUS * CUT, window = 2 * RADIUS * std::asin(0.1) * (CUT - SILL);
  expectFilledAreas(*rep, {half - 2 * window, half}, /*tol=*/0.03);
}

// The sides of the picture run over the section of the upper floor, on to the lower one.
TEST(NearPlaneSectionsTest, FloorsAreFilledBetweenTheirSectionAndTheSidesOfThePicture) {
  HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 1), XYZ(0, -1, 0), XYZ(0, 0, 1), 100, 1, 100, XYZ()));
  for (XYZ const& normal : {XYZ(0.5, 1, 0), XYZ(0.5, -1, 0)}) run.addCropPlane(XYZ(0, 0, 1), normal);
  Owner<GRep> const upper = makeFilledSheet({-8, -8}, {8, 8});
  Owner<GRep> const lower = makeFilledSheet({-8, -8}, {8, 8}, makeShift({0, 0, -3}));
  run.add(upper.get());
  run.add(lower.get());
  run.run();
  expectFilledAreas(*upper, {(64 - 1) / 2.0});
  expectFilledAreas(*lower, {(16 - 1) / 2.0});  // the upper one hides the rest
}

// It has no edge where the wall runs through it, from behind the viewer into the picture.
TEST(NearPlaneSectionsTest, AFloorIsFilledUpToTheWallBesideTheViewer) {
  HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 1), XYZ(0, -1, 0), XYZ(0, 0, 1), 100, 1, 100, XYZ()));
  for (XYZ const& normal : {XYZ(1, 1, 0), XYZ(1, -1, 0)}) run.addCropPlane(XYZ(0, 0, 1), normal);
  Owner<Geometry> sheet = makeSheet({makeRectangle({-8, -8}, {8, 8})});
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(GFilling::Solid);
  Owner<GRep> const floor = makeRep(std::move(sheet)), wall = makeRep(makeBoxBetween({-9, 1, -1}, {9, 2, 3}));
  run.add(floor.get());
  run.add(wall.get());
  run.run();
  expectFilledAreas(*floor, {(64 - 1) / 2.0 + 7});
}

// It meets the near plane beside the picture, in which none of its edges can be seen.
TEST(NearPlaneSectionsTest, AWallFillsThePictureOfWhoStandsBeforeIt) {
  XYZ const eye(0, 0, 1), dir(0.5, 0, -std::sqrt(0.75)), right(std::sqrt(0.75), 0, 0.5), up(0, 1, 0);
  HiddenLineRun run(GView::makePerspective(eye, right, up, 100, 0.1, 100, XYZ()));
  for (XYZ const& normal : {dir + right, dir - right, dir + up, dir - up}) run.addCropPlane(eye, normal);
  Owner<GRep> const wall = makeFilledSheet({-8, -8}, {8, 8});
  run.add(wall.get());
  run.run();
  expectFilledAreas(*wall, {8 * std::sqrt(3)}, /*tol=*/1e-3);
}

}
