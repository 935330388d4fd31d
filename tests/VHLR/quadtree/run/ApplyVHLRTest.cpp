#include "VHLR/quadtree/run/ApplyVHLR.h"

#include <gtest/gtest.h>

#include <functional>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GArray.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleRevolutions.h"
#include "topology/geometry/FaceIter.h"

namespace {

// From the direction of a corner of the unit cube, or from above.
GView makeCornerView() {
  XYZ right(-1, 1, 0), up(-1, -1, 2), origin;
  (void)right.unit();
  (void)up.unit();
  double const page[2] = {0, 0};
  return GView::makeParallel(right, up, origin, 1, page);
}

void expectEdges(GRep const& rep, int all, int visible, double visibleLength) {
  EdgeCounts const counts = countEdges(rep);
  EXPECT_EQ(counts.all, all);
  EXPECT_EQ(counts.visible, visible);
  EXPECT_NEAR(counts.visibleLength, visibleLength, 1e-6);
}

TEST(ApplyVHLRTest, CubeHidesItsBack) {
  struct {
    GView view;
    int numVisible;
  } const cases[] = {{makeCornerView(), 9}, {GView(), 4}};
  for (auto const& test : cases) {
    Owner<GRep> const rep = makeRep(makeBox());
    HiddenLineRun run(test.view);
    run.add(rep.get());
    run.run();
    expectEdges(*rep, 12, test.numVisible, test.numVisible);
  }
}

TEST(ApplyVHLRTest, BlockHidesBarBehindIt) {
  for (bool const isBarFirst : {false, true}) {
    Owner<GRep> const block = makeRep(makeBoxBetween({-1, -1, 4}, {1, 1, 5}));
    Owner<GRep> const bar = makeRep(makeBoxBetween({-3, -0.5, 0}, {3, 0.5, 1}));
    HiddenLineRun run((GView()));
    run.add(isBarFirst ? bar.get() : block.get());
    run.add(isBarFirst ? block.get() : bar.get());
    run.run();
    expectEdges(*block, 12, 4, 8);
    expectEdges(*bar, 16, 6, 10);
  }
}

TEST(ApplyVHLRTest, ReflectedThingsAreSeenFromBehind) {
  struct {
    SiftLayer layer;
    bool isReflected, isUnderlayReflected, isBoxSeen;
  } const cases[] = {{SiftModelDefault, false, false, false}, {SiftModelDefault, true, false, true},
                     {SiftModelDefault, false, true, false},  {SiftUnderlay, false, false, false},
                     {SiftUnderlay, false, true, true},       {SiftUnderlay, true, true, false}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<GRep> const box = makeRep(makeBox()), cover = makeRep(makeBoxBetween({-1, -1, 4}, {2, 2, 5}));
    HiddenLineRun run((GView()));
    run.isReflected = test.isReflected;
    run.isUnderlayReflected = test.isUnderlayReflected;
    for (GRep* const rep : {box.get(), cover.get()}) run.add(rep, test.layer);
    run.run();
    EXPECT_NEAR(countEdges(*box).visibleLength, test.isBoxSeen ? 4 : 0, 1e-6);
  }
}

TEST(ApplyVHLRTest, RegionsOfFacesHaveFillingsOfTheirOwn) {
  for (bool const isCovered : {false, true}) {
    Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {1, 1}), makeRectangle({2, 0}, {4, 1})});
    Face* const face = getFace(*sheet, 0);
    face->getFillingForWrite()->setFlags(0);
    ASSERT_EQ(face->makeFaceRegionsFromComponents(sheet.get()), ERR_SUCCESS);
    Owner<GRep> const rep = makeRep(std::move(sheet)), cover = makeRep(makeBoxBetween({-1, -1, 4}, {1.5, 2, 5}));
    HiddenLineRun run((GView()));
    run.add(rep.get());
    if (isCovered) run.add(cover.get());
    run.run();
    std::vector<double> areas;
    for (GFaceIter it(rep->getGeometry(), /*activeOnly=*/true, /*withRegions=*/true); !it.isDone(); it.increment())
      if (it.current()->getFilling())
        areas.push_back(static_cast<Face const*>(it.current())->computeArea(/*allowNegative=*/true));
    EXPECT_EQ(areas, isCovered ? std::vector<double>{2} : (std::vector<double>{1, 2}));
  }
}

TEST(ApplyVHLRTest, FillingsAreCutAroundWhatCoversThem) {
  struct {
    std::vector<UV> cover;
    std::vector<double> areas;
  } const cases[] = {{makeRectangle({1, 1}, {3, 3}), {12}}, {makeRectangle({-1, 1.5}, {5, 2.5}), {6, 6}}};
  for (auto const& test : cases) {
    Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {4, 4})}), cover = makeSheet({test.cover});
    getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
    Trf up;
    up.t[2] = 5;
    ASSERT_EQ(cover->transform(up), ERR_SUCCESS);
    Owner<GRep> const filled = makeRep(std::move(sheet)), covering = makeRep(std::move(cover));
    HiddenLineRun run((GView()));
    run.add(filled.get());
    run.add(covering.get());
    run.run();
    expectFilledAreas(*filled, test.areas);
  }
}

// Next to the silhouettes the rims of the cylinder are cut twice: where they turn away, and by the side of the sheet.
TEST(ApplyVHLRTest, FillingsAreCutAroundRoundBodies) {
  Trf turn, tilt;
  (void)turn.setToRotation(0.5, XYZ(0, 0, 1));
  (void)tilt.setToRotation(-PI / 4, XYZ(1, 0, 0));
  tilt.t[2] = 5;
  Owner<Geometry> sheet = makeSheet({makeRectangle({-3, 0}, {0.996, 3})}), cover = makeCylinder(1, 2);
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
  ASSERT_EQ(cover->transform(turn), ERR_SUCCESS);
  ASSERT_EQ(cover->transform(tilt), ERR_SUCCESS);
  Owner<GRep> const filled = makeRep(std::move(sheet)), covering = makeRep(std::move(cover));
  HiddenLineRun run((GView()));
  run.add(filled.get());
  run.add(covering.get());
  run.run();
  EXPECT_NEAR(getFilledArea(*filled), 3.996 * 3 - (2 + PI / 4) * std::sqrt(2), 0.02);
}

// The head of a bolt. The outline of the shank ends on the circle around its foot, beside the chords of that.
TEST(ApplyVHLRTest, FillingsAreCutAroundRoundPiecesThatStandOnThem) {
  constexpr double RADIUS = 1, HEAD = 2;
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    Owner<Geometry> bolt =
        makeRevolvedSolid(makeProfile({{0, 0}, {HEAD, 0}, {HEAD, 1}, {RADIUS, 1}, {RADIUS, 9}, {0, 9}}), 0, TWO_PI);
    for (ActiveFaceIter it(bolt.get()); !it.isDone(); it.increment()) {
      XYZ pnt;
      ASSERT_FALSE(it.data()->evaluateAtCenterOfEnvelope(pnt));
      if (it.data()->isPlanar() && std::abs(pnt.z - 1) < 1e-6) it.data()->getFillingForWrite()->setFlags(0);
    }
    double const around = 0.3 * i;
    XYZ const right(-std::sin(around), std::cos(around), 0),
        back = XYZ(std::cos(around), std::sin(around), 1) * std::sqrt(0.5);
    XYZ up;
    vecCross(back, right, up);
    Owner<GRep> const rep = makeRep(std::move(bolt));
    HiddenLineRun run(GView::makeParallel(right, up, XYZ(), 1, XYZ()));
    run.add(rep.get());
    run.run();
    EXPECT_NEAR(getFilledArea(*rep), 3 * PI - std::sqrt(3) - PI / 6, 0.01);
  }
}

// The viewer sees a little of the inner face, under the end of one foot.
TEST(ApplyVHLRTest, FillingsAreCutAroundVaults) {
  constexpr double RADIUS = 0.8, LENGTH = 2, ASIDE = 0.03, ALONG = 0.2;  // of the view: how much it leans
  XYZ back(ASIDE, 1, ALONG), right, up;
  (void)back.unit();
  vecCross(XYZ(0, 0, 1), back, right);
  (void)right.unit();
  vecCross(back, right, up);
  HiddenLineRun run(GView::makeParallel(right, up, XYZ(), 1, XYZ()));
  Owner<Geometry> floor = makeSheet({makeRectangle({-4, -4}, {4, 4})});
  getFace(*floor, 0)->getFillingForWrite()->setFlags(0);
  ASSERT_EQ(floor->transform(Trf(XYZ(-1, 0, 0), XYZ(0, 0, 1), XYZ(0, 1, 0), XYZ(0, -1, 0))), ERR_SUCCESS);
  Owner<GRep> const filled = makeRep(std::move(floor));
  Owner<GRep> const vault =
      makeRep(makeRevolvedSolid(makeProfile({{RADIUS, 0}, {1, 0}, {1, LENGTH}, {RADIUS, LENGTH}}), 0, PI));
  run.add(filled.get());
  run.add(vault.get());
  run.run();
  double const covered = LENGTH * (1 + std::hypot(1, ASIDE)) + ALONG * PI / 2 * (1 - RADIUS * RADIUS);
  EXPECT_NEAR(getFilledArea(*filled), 64 - covered, 0.01);
}

// The viewer looks into a vault from the side, over one foot of its inner face on to the rest of that.
TEST(ApplyVHLRTest, FillingsAreCutWhereTheirOwnFaceCoversThem) {
  constexpr double LENGTH = 4;
  struct {
    UV eye;
    double radius;
  } const cases[] = {{{5, -3}, 0.8}, {{6, -1}, 0.7}};
  for (auto const& test : cases) {
    double const r = test.radius;
    XYZ const eye(test.eye.u, test.eye.v, 3);
    XYZ back = eye, right, up;
    (void)back.unit();
    vecCross(XYZ(0, 0, 1), back, right);
    (void)right.unit();
    vecCross(back, right, up);
    HiddenLineRun run(GView::makePerspective(eye, right, up, 100, 1, 100, XYZ()));
    Owner<Geometry> vault = makeRevolvedSolid(makeProfile({{r, 0}, {1, 0}, {1, LENGTH}, {r, LENGTH}}), 0, PI);
    for (int i = 0; i < vault->m_faces.size(); ++i) {
      XYZ pnt;
      ASSERT_FALSE(getFace(*vault, i)->evaluateAtCenterOfEnvelope(pnt));
      if (std::hypot(pnt.x, pnt.y) < r + 1e-6) getFace(*vault, i)->getFillingForWrite()->setFlags(0);
    }
    Owner<GRep> const rep = makeRep(std::move(vault));
    run.add(rep.get());
    run.run();
    expectFilledAreas(*rep, {2 * std::atan2(-test.eye.v, test.eye.u - r) * r * LENGTH}, /*tol=*/0.01);
  }
}

// What is filled of one cylinder behind another one, which is moved aside.
double getFilledWallArea(double wallTilt, double coverTilt, UV const& shift) {
  OwnerArr<GRep> reps;
  HiddenLineRun run((GView()));
  for (bool const isFilled : {true, false}) {
    Owner<Geometry> body = makeCylinder(1, 2);
    for (int i = 0; i < body->m_faces.size(); ++i)
      if (isFilled && !getFace(*body, i)->isPlanar()) getFace(*body, i)->getFillingForWrite()->setFlags(0);
    Trf turn, tilt;
    (void)turn.setToRotation(0.5, XYZ(0, 0, 1));
    (void)tilt.setToRotation(isFilled ? wallTilt : coverTilt, XYZ(1, 0, 0));
    EXPECT_EQ(body->transform(turn), ERR_SUCCESS);
    EXPECT_EQ(body->transform(tilt), ERR_SUCCESS);
    if (!isFilled) EXPECT_EQ(body->transform(makeShift({shift.u, shift.v, 5})), ERR_SUCCESS);
    reps.append(makeRep(std::move(body)));
    run.add(reps[reps.size() - 1]);
  }
  run.run();
  return getFilledArea(*reps[0]);
}

TEST(ApplyVHLRTest, FillingsOfRoundBodiesAreCutAtTheirRims) {
  struct {
    double coverTilt, v, before, after;
    std::vector<double> between;
    double wallTilt = 0.8;
  } const cases[] = {
      {0.9, 0.8, 1.26, 1.33, {1.28, 1.3, 1.312}},  // its outline crosses the rim where the chords leave the wall
      {-0.7, -0.6, 1.12, 1.14, {1.131, 1.132}},    // its outline has a corner between the rim and the chords
      {1.3, 1.1, 1.6, 1.62, {1.61}},               // the piece of its rim that closes it lies in between as a whole
      {0.9, 0.8, 1.87, 1.88, {1.876}},             // it begins just beside a seam of the wall
      {0.9, 0.8, 0.72, 0.724, {0.722}},            // it begins between the rim and the chords
      {-1.2, -0.6, 1.234, 1.238, {1.236}},         // it passes by a corner of the chords, barely within the tolerance
      {0.2, 0.3, 1.876, 1.88, {1.878}},            // the inner point of a region lies between the rim and the chords
      {0, 0.02, -1.987, -1.993, {-1.99}, -0.1},    // the test point of its rim lies beside the narrow wall
  };
  for (auto const& test : cases) {
    double const before = getFilledWallArea(test.wallTilt, test.coverTilt, {test.before, test.v});
    double const after = getFilledWallArea(test.wallTilt, test.coverTilt, {test.after, test.v});
    EXPECT_NEAR(before, after, 0.2);
    for (double const u : test.between) {
      double const area = getFilledWallArea(test.wallTilt, test.coverTilt, {u, test.v});
      EXPECT_TRUE(before < area && area < after) << u << ": " << before << ' ' << area << ' ' << after;
    }
  }
}

// An outline is drawn along the chords of its edge. The side of a sheet between the two is seen whole, and cuts the filling
// behind it.
TEST(ApplyVHLRTest, LinesBesideTheChordsOfAnOutlineAreSeen) {
  Trf tilt;
  (void)tilt.setToRotation(-PI / 4, XYZ(1, 0, 0));
  tilt.t[2] = 10;
  Owner<Geometry> const column = makeCylinder(1, 2);
  ASSERT_EQ(column->transform(tilt), ERR_SUCCESS);
  // The chord that is seen lowest, and the middle of its arc.
  XYZ start(0, 9, 0), end, middle;
  Arr<Edge const*> edges;
  static_cast<Geometry const&>(*column).getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) {
    int const numSegments = edge->numPnts() - 1;
    for (int i = 0; numSegments > 1 && i < numSegments; ++i) {
      XYZ pnts[3];
      for (int k : {0, 1, 2})
        ASSERT_EQ(edge->evalxyz((i + k / 2.0) / numSegments, pnts[k], nullptr, nullptr), ERR_SUCCESS);
      if (pnts[1].y < start.y && pnts[1].y < middle.y) start = pnts[0], middle = pnts[1], end = pnts[2];
    }
  }
  XYZ const chord = end - start, place = (middle + (start + end) * 0.5) * 0.5;
  double areas[3];
  for (int i : {0, 1, 2}) {
    Owner<Geometry> floor = makeSheet({makeRectangle({-5, -5}, {5, 5})});
    getFace(*floor, 0)->getFillingForWrite()->setFlags(0);
    Owner<Geometry> cover = makeCylinder(1, 2);
    ASSERT_EQ(cover->transform(tilt), ERR_SUCCESS);
    Owner<GRep> const filled = makeRep(std::move(floor)), covering = makeRep(std::move(cover));
    // Lines are asked at the same share of their length, from either end.
    XYZ const side = XYZ(chord.x, chord.y, 0) * (2 / vecLength2d(chord));
    XYZ const from = XYZ(place.x, place.y, 5) - side * (i == 1 ? PI / 10 : 1 - PI / 10), down(0, -1, 0);
    Owner<GRep> const sheet =
        makeRep(makePolyhedron({from, from + down, from + side + down, from + side}, {{{0, 1, 2, 3}}}));
    HiddenLineRun run((GView()));
    run.add(filled.get());
    run.add(covering.get());
    if (i > 0) run.add(sheet.get());
    run.run();
    areas[i] = getFilledArea(*filled);
    if (i > 0) EXPECT_NEAR(areas[i], areas[0] - std::fabs(side.x), 1e-3) << i;
  }
}

// A chord of the rim leaves the crop region just behind its corner, where the rim itself is outside.
TEST(ApplyVHLRTest, RoundOutlinesReachTheCropPlane) {
  for (double const spin : {-7.0, 7.0}) {
    Owner<Geometry> sheet = makeSheet({makeRectangle({-2, -2}, {2, 2})}), cover = makeCylinder(1, 2);
    getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
    Trf turn;
    (void)turn.setToRotation(spin * PI / 180, XYZ(0, 0, 1));
    turn.t[2] = 5;
    ASSERT_EQ(cover->transform(turn), ERR_SUCCESS);
    Owner<GRep> const filled = makeRep(std::move(sheet)), covering = makeRep(std::move(cover));
    HiddenLineRun run((GView()));
    run.add(filled.get());
    run.add(covering.get());
    double const end = 0.99437;
    run.addCropPlane(XYZ(end, 0, 0), XYZ(-1, 0, 0));
    run.run();
    EXPECT_NEAR(getFilledArea(*filled), (end + 2) * 4 - PI, 0.03) << spin;
  }
}

// Nodes that a run has added.
Arr<GNode const*> getNewNodes(GRep const& rep) {
  Arr<GNode const*> nodes;
  for (int i = 1; i < rep.numSubNodes(); ++i) {
    auto const* const group = dynamic_cast<GGroup const*>(rep.getSubNode(i));
    for (int k = 0; group && k < group->numSubNodes(); ++k) nodes.append(group->getSubNode(k));
  }
  return nodes;
}

TEST(ApplyVHLRTest, CylinderGetsItsOutlines) {
  // Seen along x, in which direction its seams lie.
  XYZ const right(0, 1, 0), up(0, 0, 1), origin;
  double const page[2] = {0, 0};
  struct {
    ElementId silhouetteStyle;
    int numNodes;
  } const cases[] = {{ElementId(), 2}, {ElementId(7), 4}};  // the front rims are drawn in that style too
  for (auto const& test : cases) {
    SCOPED_TRACE(test.numNodes);
    Owner<GRep> const rep = makeRep(makeCylinder(1, 2));
    HiddenLineRun run(GView::makeParallel(right, up, origin, 1, page));
    run.localSilhouetteId = test.silhouetteStyle;
    run.add(rep.get());
    run.run();
    Arr<GNode const*> const nodes = getNewNodes(*rep);
    EXPECT_EQ(nodes.size(), test.numNodes);
    double sum = 0;
    int numOutlines = 0;
    for (GNode const* node : nodes) {
      EXPECT_EQ(node->getGStyleId(), test.silhouetteStyle);
      auto const* const polyline = dynamic_cast<GPolyLine const*>(node);
      if (!polyline) continue;
      ++numOutlines;
      XYZ const start = polyline->getCoord(0), end = polyline->getCoord(polyline->getNumCoords() - 1);
      EXPECT_NEAR(vecDist(start, end), 2, 1e-6);
      EXPECT_NEAR(std::abs(start.y), 1, 1e-3);
      sum += start.y;
    }
    EXPECT_EQ(numOutlines, 2);
    EXPECT_NEAR(sum, 0, 1e-6);
  }
}

TEST(ApplyVHLRTest, MeshesHideTheirBack) {
  Owner<GRep> const rep = makeRep(makeMeshBox());
  HiddenLineRun run(makeCornerView());
  run.add(rep.get());
  run.run();
  expectEdges(*rep, 9, 9, 9);
}

Owner<Geometry> makeRectangleAt(double width, double height, double z) {
  double const x = width / 2, y = height / 2;
  return makePolyhedron({{-x, -y, z}, {x, -y, z}, {x, y, z}, {-x, y, z}}, {{{0, 1, 2, 3}}});
}

TEST(ApplyVHLRTest, PerspectiveShadowsGrow) {
  Owner<GRep> const front = makeRep(makeRectangleAt(2, 2, -1000)), back = makeRep(makeRectangleAt(12, 2, -2000));
  double const page[2] = {0, 0};
  HiddenLineRun run(GView::makePerspective(XYZ(), XYZ(1, 0, 0), XYZ(0, 1, 0), 1000, 1, 10000, page));
  run.add(front.get());
  run.add(back.get());
  run.run();
  expectEdges(*front, 4, 4, 8);
  expectEdges(*back, 8, 6, 20);
}

// --- What the host adds

Owner<GNode> makeLine(XYZ const& start, XYZ const& end) { return Owner<GNode>(new GLine(start, end)); }

double getLength(Arr<Arr<double[3]>> const& lines) {
  double length = 0;
  for (Arr<double[3]> const& pnts : lines)
    for (int i = 1; i < pnts.size(); ++i) length += vecDist(pnts[i - 1], pnts[i]);
  return length;
}

// The wall covers the place where a line runs through the sheet.
TEST(ApplyVHLRTest, FillingsStayWhereCrossingsAreHidden) {
  Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  FillPattern pattern;
  pattern.m_grids.append(FillGrid{0, {0, 0.5}, 1, 0, {}});
  ASSERT_EQ(getFace(*sheet, 0)->getFillingForWrite()->placeFaceHatching(XYZ(), XYZ(1, 0, 0), 1, false, &pattern,
                                                                        ElementId(3), 0, false),
            ERR_SUCCESS);
  Owner<GRep> const filled = makeRep(std::move(sheet)), wall = makeRep(makeBoxBetween({-1, -1, 5}, {2, 5, 6})),
                    line = makeRep(makeLine({0.5, 1, -3}, {1.5, 1, 2}));
  HiddenLineRun run((GView()));
  for (GRep* rep : {filled.get(), wall.get(), line.get()}) run.add(rep);
  run.run();
  expectFilledAreas(*filled, {8});
}

// The slab ends where it meets the other body, and neither has a line there.
TEST(ApplyVHLRTest, SolidFillingsEndWhereBodiesRunThroughEachOther) {
  XYZ towards(-0.4, -0.5, 0.8), right, up;
  (void)towards.unit();
  vecCross(XYZ(0, 0, 1), towards, right);
  (void)right.unit();
  vecCross(towards, right, up);
  double const page[2] = {0, 0}, shadow = std::hypot(0.5, 0.625);  // of a stick of length 1
  double const r = 2.0 / 3, tip = 2 * shadow;                      // of the cone on the slab
  struct {
    char const* m_name;
    Owner<Geometry> m_body;
    double m_height, m_covered, m_filled;  // 0: not filled
  } cases[] = {
      {"box", makeBoxBetween({-0.5, -0.5, 0}, {0.5, 0.5, 2}), 0, 1 + 0.5 + 0.625, 1 + 2},
      {"cylinder", makeCylinder(0.5, 2), 0, PI / 4 + shadow, PI / 4 + HALF_PI},
      {"cone", makeCone(1, 3), 0, r * r * (PI - std::acos(r / tip)) + r * std::sqrt(tip * tip - r * r), 0},
      {"ball", makeSphere(0.5), 1, PI / 8 * (1 + 1 / towards.z), 0},
  };
  for (auto& test : cases) {
    SCOPED_TRACE(test.m_name);
    Owner<Geometry> slab = makeBoxBetween({0, 0, 0}, {4, 4, 1});
    ASSERT_EQ(test.m_body->transform(makeShift({1.5, 1.5, test.m_height})), ERR_SUCCESS);
    for (Geometry* const geom : {slab.get(), test.m_body.get()}) {
      if (geom != slab.get() && test.m_filled == 0) continue;
      for (int i = 0; i < geom->m_faces.size(); ++i) getFace(*geom, i)->getFillingForWrite()->setFlags(GFilling::Solid);
    }
    Owner<GRep> const slabRep = makeRep(std::move(slab)), bodyRep = makeRep(std::move(test.m_body));
    HiddenLineRun run(GView::makeParallel(right, up, XYZ(), 1, page));
    run.add(slabRep.get());
    run.add(bodyRep.get());
    run.run();
    EXPECT_NEAR(getFilledArea(*slabRep), 24 - test.m_covered, 0.01);
    EXPECT_NEAR(getFilledArea(*bodyRep), test.m_filled, 0.01);
  }
}

// Four spikes of one body, half sunk into a sheet. Their tips nearly meet.
TEST(ApplyVHLRTest, FillingsAreCutAroundTipsThatNearlyMeet) {
  XYZ towards(-0.4, -0.5, 0.8), right, up;
  (void)towards.unit();
  vecCross(XYZ(0, 0, 1), towards, right);
  (void)right.unit();
  vecCross(towards, right, up);
  double const page[2] = {0, 0};
  double areas[2];
  for (int i = 0; i < 2; ++i) {
    Owner<Geometry> sheet = makeSheet({{{-2, -2}, {2, -2}, {2, 2}, {-2, 2}}}), star(new Geometry(TessEpsCntrl()));
    getFace(*sheet, 0)->getFillingForWrite()->setFlags(GFilling::Solid);
    for (int k = 0; k < 4; ++k) {
      Owner<Geometry> const spike = makeCone(0.08, 1);
      Trf spin, lay, turn;
      (void)spin.setToRotation(0.7, XYZ(0, 0, 1));
      (void)lay.setToRotation(HALF_PI, XYZ(1, 0, 0));
      (void)turn.setToRotation(HALF_PI * k + 0.1, XYZ(0, 0, 1));
      XYZ const noise = XYZ(std::cos(7 * k), std::sin(3 * k), std::sin(5 * k + 1)) * (i * 1e-6);
      for (Trf const& trf : {spin, makeShift({0, 0, -1}), lay, turn, makeShift(noise)})
        ASSERT_EQ(spike->transform(trf), ERR_SUCCESS);
      ASSERT_EQ(star->addCopyOfGeometry(spike.get(), k, 1000 * k), ERR_SUCCESS);
    }
    Owner<GRep> const filled = makeRep(std::move(sheet)), body = makeRep(std::move(star));
    HiddenLineRun run(GView::makeParallel(right, up, XYZ(), 1, page));
    run.add(filled.get());
    run.add(body.get());
    run.run();
    areas[i] = getFilledArea(*filled);
  }
  EXPECT_NEAR(areas[0], 15.645, 0.01);
  EXPECT_NEAR(areas[1], areas[0], 0.001);
}

// With solid fillings, in a representation of its own.
void addFilled(Owner<Geometry> body, HiddenLineRun& run, OwnerArr<GRep>& reps) {
  for (int i = 0; i < body->m_faces.size(); ++i) getFace(*body, i)->getFillingForWrite()->setFlags(GFilling::Solid);
  reps.append(makeRep(std::move(body)));
  run.add(reps[reps.size() - 1]);
}

// No edge runs through the inside of a face.
TEST(ApplyVHLRTest, SolidFillingsEndWhereFlushBodiesCross) {
  struct {
    char const* name;
    XYZ corners[2][2];
    double areas[2];
    bool isFirstRound = false;
  } const cases[] = {
      {"wall at the edge of a slab", {{{0, 0, 0}, {8, 6, 1}}, {{0, 0, -4}, {8, 0.5, 5}}}, {58, 48.5}},
      {"walls of one height", {{{0, 0, 0}, {8, 0.5, 9}}, {{4, -3, 0}, {4.5, 3, 9}}}, {56.625, 34.5}},
      {"column in a block", {{{-1, -1, 0}, {1, 1, 2}}, {{-3, -1, -1}, {0, 2, 2}}}, {2.5 * PI, 22.5 - PI / 4}, true},
      {"column at the end of a wall", {{{}, {0.15, 0.15, 2}}, {{0, -0.04, 0}, {2, 0.04, 2}}}, {0.699, 4.031}, true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    HiddenLineRun run(makeCornerView());
    OwnerArr<GRep> reps;
    for (auto const& [low, high] : test.corners) {
      bool const isRound = test.isFirstRound && reps.empty();
      Owner<Geometry> body = isRound ? makeCylinder(high.x, high.z) : makeBoxBetween(low, high);
      addFilled(std::move(body), run, reps);
    }
    run.run();
    for (int i : {0, 1}) EXPECT_NEAR(getFilledArea(*reps[i]), test.areas[i], 0.01);
  }
}

// In the elevation the feet of a wall and its column lie on one line. They bound what is seen of the block behind them.
TEST(ApplyVHLRTest, FillingsEndAtTheFeetOfWallsWithColumns) {
  double const page[2] = {0, 0};
  HiddenLineRun run(GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ(), 1, page));
  OwnerArr<GRep> reps;
  addFilled(makeBoxBetween({-5, 6, -6}, {5, 7, 5}), run, reps);
  addFilled(makeBoxBetween({-4, -0.25, 0}, {4, 0.25, 9}), run, reps);
  addFilled(makeCylinder(1.25, 9), run, reps);
  run.run();
  EXPECT_NEAR(getFilledArea(*reps[0]), 70, 0.01);
}

// One wall ends that deep in another one, and a column stands that deep in the floor.
double getFilledArea(double wallDepth, double columnDepth) {
  Owner<Geometry> column = makeCylinder(0.7, 9);
  EXPECT_EQ(column->transform(makeShift({6.5, 0.5, -columnDepth})), ERR_SUCCESS);
  Owner<Geometry> bodies[] = {makeBoxBetween({-1, -4, -1}, {9, 4, 0}), makeBoxBetween({0, 0, 0}, {8, 0.5, 9}),
                              makeBoxBetween({4, -3, 0}, {4.5, wallDepth, 7}), std::move(column)};
  double const page[2] = {0, 0};
  HiddenLineRun run(GView::makeParallel(XYZ(0.8, -0.6, 0), XYZ(0.36, 0.48, 0.8), XYZ(), 1, page));
  OwnerArr<GRep> reps;
  for (Owner<Geometry>& body : bodies) addFilled(std::move(body), run, reps);
  run.run();
  double area = 0;
  for (int i = 0; i < reps.size(); ++i) area += getFilledArea(*reps[i]);
  return area;
}

TEST(ApplyVHLRTest, SolidFillingsHeedWhatEndsATraceInsideTheirBody) {
  EXPECT_NEAR(getFilledArea(4.9e-5, 1e-6), getFilledArea(0, 0), 0.01);
}

// A tower at the corner of a house. Seen from above, the edge of the roof around it touches its outline.
TEST(ApplyVHLRTest, SolidFillingsEndWhereCrossingsTouchAnOutline) {
  double const page[2] = {0, 0};
  for (double const angle : {0.3, 0.7, 1.1}) {  // between the viewer and a side of the house
    SCOPED_TRACE(angle);
    XYZ const right(-std::sin(angle), std::cos(angle), 0), up(-0.6 * right.y, 0.6 * right.x, 0.8);
    HiddenLineRun run(GView::makeParallel(right, up, XYZ(), 1, page));
    Owner<Geometry> bodies[] = {makeCylinder(1, 4), makeBoxBetween({0, -5, 0}, {6, 0, 2})};
    OwnerArr<GRep> reps;
    for (Owner<Geometry>& body : bodies) addFilled(std::move(body), run, reps);
    run.run();
    double const shadow = (std::tan(angle) - angle) / 2;
    EXPECT_NEAR(getFilledArea(*reps[0]), 4 * PI + 2 * angle, 0.01);
    EXPECT_NEAR(getFilledArea(*reps[1]), 50 - PI / 4 - shadow, 0.01);
  }
}

// A mast that leans out of the side of a slab, and leaves its top along a spline.
TEST(ApplyVHLRTest, SolidFillingsEndAtSplinesInPerspectiveToo) {
  HiddenLineRun run(GView::makePerspective(XYZ(16, 0, 12), XYZ(0, 1, 0), XYZ(-0.6, 0, 0.8), 100, 1, 100, XYZ()));
  Owner<Geometry> bodies[] = {makeCylinder(1, 6), makeBoxBetween({-4, -6, -2}, {0, 4, 2})};
  Trf lean;
  ASSERT_EQ(lean.setToRotation(0.5, XYZ(1, 0, 0)), ERR_SUCCESS);
  ASSERT_EQ(bodies[0]->transform(lean), ERR_SUCCESS);
  OwnerArr<GRep> reps;
  for (Owner<Geometry>& body : bodies) addFilled(std::move(body), run, reps);
  run.run();
  EXPECT_NEAR(getFilledArea(*reps[0]), 20.788, 0.01);  // integrated
}

TEST(ApplyVHLRTest, LinesOfTheirOwnAreHiddenAndCropped) {
  Owner<GPolyLine> polyline(new GPolyLine);
  Arr<XYZ> pnts;
  for (int i = 0; i < 7; ++i) pnts.append(XYZ(i - 3, 0.2, 0));
  polyline->setCoord(pnts);
  Owner<GRep> const block = makeRep(makeBoxBetween({-1, -1, 4}, {1, 1, 5})),
                    line = makeRep(makeLine({-3, 0, 0}, {3, 0, 0})), bent = makeRep(std::move(polyline));
  HiddenLineRun run((GView()));
  for (GRep* rep : {block.get(), line.get(), bent.get()}) run.add(rep);
  run.addCropPlane(XYZ(2.5, 0, 0), XYZ(-1, 0, 0));
  run.run();
  for (GRep* rep : {line.get(), bent.get()}) {
    Arr<Arr<double[3]>> lines;
    run.getDrawnLines(rep, lines);
    EXPECT_EQ(lines.size(), 2);
    EXPECT_NEAR(getLength(lines), 3.5, 1e-6);
  }
}

struct ShowingProvider : GDrawProvider {
  bool showsLinesItHides(DBView const*, GRepHolder const&, Overrides const*) const override { return true; }
  ElementId getHiddenLineStyleId(DBView const*, GRepHolder const&) const override { return ElementId(77); }
};

TEST(ApplyVHLRTest, HiddenLinesAreShownInTheirStyle) {
  Owner<GRep> const block = makeRep(makeBoxBetween({-1, -1, 4}, {1, 1, 5}));
  Owner<GRep> const line = makeRep(makeLine({-3, 0, 0}, {3, 0, 0}));
  HiddenLineRun run((GView()));
  run.provider = new ShowingProvider;
  run.add(block.get());
  run.add(line.get());
  run.run();
  Arr<GNode const*> const nodes = getNewNodes(*line);
  ASSERT_EQ(nodes.size(), 1);
  EXPECT_EQ(nodes[0]->getGStyleId(), 77);
  Arr<Arr<double[3]>> lines;
  run.getDrawnLines(line.get(), lines);
  EXPECT_NEAR(getLength(lines), 6, 1e-6);
}

// With what is hidden in its own style, all of the lines are there.
TEST(ApplyVHLRTest, HiddenStretchesOfAllLinesComeBack) {
  GHermiteSpline const low = getWave({0, 0, 0}, 0.5), high = getWave({0, 4, 0}, 0.5);
  double const halfTurn[2] = {0, PI};
  std::function<Owner<GNode>()> const makers[] = {
      [] {
        return makeLine({-1, 1, 0}, {7, 1, 0});
      },
      [&] { return Owner<GNode>(new GArc(XYZ(3, 0, 0), 3, XYZ(1, 0, 0), XYZ(0, 1, 0), halfTurn)); },
      [] {
        return Owner<GNode>(makeBoxBetween({0, 0, 0}, {6, 3, 1}));
      },
      [&] {
        return Owner<GNode>(makePatch(rule(Frame(), &low, &high), {0.02, 0}, {0.97, 1}));
      },
      [] {
        return Owner<GNode>(makeMeshBox({0, 0, 0}, {6, 3, 1}));
      },
  };
  for (auto const& make : makers) {
    SCOPED_TRACE(&make - makers);
    double lengths[2];
    for (bool const isCovered : {false, true}) {
      Owner<GRep> const rep = makeRep(make()), block = makeRep(makeBoxBetween({2, -1, 4}, {4, 5, 5}));
      HiddenLineRun run((GView()));
      run.provider = new ShowingProvider;
      run.add(rep.get());
      if (isCovered) run.add(block.get());
      run.run();
      Arr<Arr<double[3]>> lines;
      run.getDrawnLines(rep.get(), lines);
      lengths[isCovered] = getLength(lines);
      EXPECT_EQ(getNewNodes(*rep).empty(), !isCovered);
    }
    EXPECT_GT(lengths[0], 6);
    EXPECT_NEAR(lengths[0], lengths[1], 1e-3 * lengths[0]);
  }
}

TEST(ApplyVHLRTest, HostEditsLinesOfAnElement) {
  Owner<GRep> const rep = makeRep(makeBox());
  rep->setElementId(ElementId(5));
  rep->m_repFlags |= GRep::RF_EXTENSIBLE;
  Owner<Geometry> const other = makeBoxBetween({0, 0, 7}, {1, 1, 8});
  Arr<Edge*> edges;
  other->getEdges(edges, /*activeOnly=*/true);
  HiddenLineRun run((GView()));
  run.add(rep.get());
  run.edgeTest = [](ElementId id) { return id == 5; };
  run.suppressedEdges = [](ElementId, std::multiset<int>& tags) {
    for (int tag = 101; tag <= 112; ++tag) tags.insert(tag);
    return true;
  };
  run.extraCurves = [&](ElementId, Arr<GEdge*>& curves, Arr<int>& tags) {
    curves.append(edges[0]);
    tags.append(123);
    return true;
  };
  run.run();
  expectEdges(*rep, 12, 0, 0);
  Arr<GNode const*> const nodes = getNewNodes(*rep);
  ASSERT_EQ(nodes.size(), 1);
  EXPECT_EQ(nodes[0]->getTag(), 123);

  // A host may have no such edits.
  VHLRRunState& state = getVHLRRunState();
  TemporaryValueSetter<SuppressedEdgeIdsFunc> const noSuppressedEdges(state.m_suppressedEdgeIds, nullptr);
  TemporaryValueSetter<ExtraCurvesFunc> const noExtraCurves(state.m_extraCurves, nullptr);
  Owner<GRep> const unedited = makeRep(makeBox());
  unedited->setElementId(ElementId(5));
  unedited->m_repFlags |= GRep::RF_EXTENSIBLE;
  HiddenLineRun secondRun((GView()));
  secondRun.add(unedited.get());
  secondRun.edgeTest = run.edgeTest;
  secondRun.run();
  expectEdges(*unedited, 12, 4, 4);
}

bool lookAlongX(DBView const*, GRep const*, double* dir, double*) {
  dir[0] = 1;
  dir[1] = dir[2] = 0;
  return true;
}

TEST(ApplyVHLRTest, RepresentationsCanBeFilteredForADirectionOfTheirOwn) {
  Owner<GRep> const block = makeRep(makeBoxBetween({-1, -1, 4}, {1, 1, 5}));
  // Only the first filter lets its line pass, and only along x.
  Owner<GRep> const lines(new GRep);
  for (XYZ const& dir : {XYZ(1, 0, 0), XYZ(0, 0, 1)}) {
    auto* const filter = new GFilter;
    filter->addDirectionCondition(/*type=*/0, /*comparison=*/8, dir);
    filter->attachSubNode(makeLine({-3, dir.z / 2, 0}, {3, dir.z / 2, 0}).release());
    lines->attachSubNode(filter);
  }
  lines->attachSubNode(makeLine({5, 0, 0}, {6, 0, 0}).release());
  HiddenLineRun run((GView()));
  run.initFilterData = lookAlongX;
  run.add(block.get());
  run.add(lines.get());
  run.run();
  // Two pieces are left of the first line, and all of the others.
  int const numLines[] = {2, 1};
  for (int i : {0, 1}) EXPECT_EQ(lines->getSubNode(i)->numSubNodes(), numLines[i]);
  EXPECT_EQ(lines->numSubNodes(), 3);
}

// Shows one representation of another model.
class SampleLink : public GTavLink {
 public:
  SampleLink(GRep* rep, RefPtr<InstInfoBase> info) : GTavLink(std::move(info)) {
    m_view.getRecord().getGRepsFW().append(rep);
    m_view.getRecord().getSiftLayersFW().append(SiftModelDefault);
  }
  AuxDataVHLR* genVHLRGReps(GDrawProvider*) const override { return m_view.relinquishRecord(); }

 private:
  mutable SampleView m_view;
};

TEST(ApplyVHLRTest, LinkedModelsHideTheHost) {
  Owner<GRep> const block = makeRep(makeBoxBetween({-1, -1, 0}, {1, 1, 1}));
  Owner<GRep> const bar = makeRep(makeBoxBetween({-3, -0.5, 0}, {3, 0.5, 1}));
  RefPtr<InstInfoBase> const info(new SmallHost::SymbolInfo(nullptr));
  info->m_trf.t[2] = 4;
  Owner<GRep> const links = makeRep(Owner<GNode>(new SampleLink(block.get(), info)));
  HiddenLineRun run((GView()));
  run.add(links.get());
  run.add(bar.get());
  run.run();
  expectEdges(*block, 12, 4, 8);
  expectEdges(*bar, 16, 6, 10);
}

// --- Runs that end early

struct Stop {};
struct StoppingProgress : SmallHost::SilentProgress {
  bool m_throws;
  int m_phase = 0;
  explicit StoppingProgress(bool throws) : m_throws(throws) {}
  void beginPhase(int phase, int) override { m_phase = phase; }
  bool isCancelled() override {
    if (m_throws) throw Stop();
    return true;
  }
};

TEST(ApplyVHLRTest, StoppedRunsLeaveNothingBehind) {
  for (bool const throws : {false, true}) {
    Owner<GRep> const rep = makeRep(makeBox());
    HiddenLineRun run((GView()));
    run.add(rep.get());
    StoppingProgress progress(throws);
    if (throws)
      EXPECT_THROW(run.run(&progress), Stop);
    else
      run.run(&progress);
    EXPECT_EQ(progress.m_phase, VHLRProgressIndicator::PHASE_COLLECT);
    expectEdges(*rep, 12, 12, 12);
    Outline box;
    EXPECT_EQ(rep->getBBox(&box), !throws);
    VHLRRunState const& state = getVHLRRunState();
    EXPECT_TRUE(!state.m_driverView && !state.m_currentView && !state.m_symbols && !state.m_symbolMap);
  }
}

// Seen from below, a quarter round hides its upper rim.
TEST(ApplyVHLRTest, MouldingsHideTheRimBehindThem) {
  constexpr double RADIUS = 0.5, OUTSIDE = 3;
  for (int i = 0; i < 8; ++i) {
    double const around = 0.3 + i, below = 0.05 + 0.03 * i;
    XYZ const back(std::cos(around) * std::cos(below), std::sin(around) * std::cos(below), -std::sin(below));
    XYZ const right(-std::sin(around), std::cos(around), 0);
    XYZ up;
    vecCross(back, right, up);

    XYZ const inner(OUTSIDE - RADIUS, 0, RADIUS), top(inner.x, 0, 2), middle(0, 0, 2);
    Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
    GArc const moulding = makeProfileArc({inner.x, 0}, RADIUS, 0, HALF_PI, 11);
    profile->appendCopy(&moulding);
    profile->append(new GLine(inner, top, 12));
    profile->append(new GLine(top, middle, 13));
    profile->append(new GLine(middle, XYZ(), 14));
    profile->append(new GLine(XYZ(), XYZ(OUTSIDE, 0, 0), 15));
    Owner<GRep> const column = makeRep(makeRevolvedSolid(std::move(profile), 0, TWO_PI));

    HiddenLineRun run(GView::makeParallel(right, up, XYZ(), 1, XYZ()));
    run.add(column.get());
    run.run();
    Arr<Arr<double[3]>> lines;
    run.getDrawnLines(column.get(), lines);
    for (Arr<double[3]> const& pnts : lines)
      EXPECT_FALSE(std::abs(pnts[0][2] - RADIUS) < 1e-9 && std::abs(pnts.back()[2] - RADIUS) < 1e-9) << i;
  }
}

}
