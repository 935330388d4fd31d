// Prints and views hide lines in ways of their own, but show the same.
#include <gtest/gtest.h>

#include <cmath>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/printing/PrintedView.h"
#include "builders/tessellated/PolymeshBuilding.h"
#include "builders/tessellated/PolymeshData.h"
#include "geomops/shells/GeometryServices.h"
#include "pictor/curves/analytic/GArc.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

// The second body stands on the first, with its underside in the plane of the top at z = 0, so the
// engines also have to deal with faces that coincide.
std::vector<Owner<Geometry>> makeBodies() {
  std::vector<Owner<Geometry>> bodies;
  bodies.push_back(makeBoxBetween({-8, -6, -1}, {8, 6, 0}));
  bodies.push_back(makeBoxBetween({-6, -4, 0}, {-3, 3, 5}));
  bodies.push_back(makeCylinder(1.5, 6));
  bodies.push_back(makeCone(2, 4));
  // Moves the last body, the cone, away from the cylinder, so nothing may be added between the two
  // steps.
  Trf shift;
  shift.t[0] = 5;
  EXPECT_EQ(bodies.back()->transform(shift), ERR_SUCCESS);
  // Otherwise the edges where a round face meets itself smoothly would count as lines.
  for (Owner<Geometry> const& body : bodies)
    hideEdgesBetweenTangentFaces(body.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
  return bodies;
}

// With gables at both ends, from the start along the ridge. Without the ground it is an open shell.
Owner<Geometry> makeHouse(XYZ const& start, XYZ const& along, double length, double width, double ridgeHeight,
                          bool hasGround = true) {
  constexpr double EAVES = 4;
  // A quarter turn of along to the left. The length and width hold as long as along is level and
  // of length 1, as (0.6, -0.8, 0) is.
  XYZ const across(-along.y, along.x, 0);
  std::vector<XYZ> corners;
  // Corners 0 to 4 go round the gable at the start and 5 to 9 are the same ones at the far end.
  // The two loops run in opposite directions so that both gables look outwards.
  std::vector<CornerLoops> faces = {{{4, 3, 2, 1, 0}}, {{5, 6, 7, 8, 9}}};
  for (double const place : {0., length})
    for (UV const& corner : {UV(-0.5, 0), UV(0.5, 0), UV(0.5, EAVES), UV(0, ridgeHeight), UV(-0.5, EAVES)})
      corners.push_back(start + along * place + across * (corner.u * width) + XYZ(0, 0, corner.v));
  // Side i joins edge i of one gable to the same edge of the other: 2 gives the roof {2, 3, 8, 7},
  // and 0 gives the ground {0, 1, 6, 5}, which is left out by starting at 1.
  for (int i = hasGround ? 0 : 1; i < 5; ++i) faces.push_back({{i, (i + 1) % 5, (i + 1) % 5 + 5, i + 5}});
  Owner<Geometry> house = makePolyhedron(corners, faces);
  // An open shell can be seen from inside, so its faces have to count from both sides.
  for (int i = 0; i < house->m_faces.size(); ++i) getFace(*house, i)->setFlag(GF_TWO_SIDED, !hasGround);
  return house;
}

// The eaves of the wing come out of the house through its own.
std::vector<Owner<Geometry>> makeHouseWithWing() {
  // The two solids run into each other without a common edge. The wing starts inside the house,
  // and its ridge at height 6 comes out of the roof at y = -4/3, where 7 - 3/4 * 4/3 = 6.
  std::vector<Owner<Geometry>> bodies;
  bodies.push_back(makeHouse({-6, 0, 0}, {1, 0, 0}, 12, 8, 7));
  bodies.push_back(makeHouse({1, 0, 0}, {0, -1, 0}, 9, 5, 6));
  return bodies;
}

// As models of towns have them.
std::vector<Owner<Geometry>> makeHousesWithoutGround() {
  // A corner of the second house touches the gable of the first: half its width of 5 along (0.8,
  // 0.6) leads from (5, 4) back to (3, 2.5), and that gable stands at x = 3 from y = 0 to 6.
  std::vector<Owner<Geometry>> bodies;
  bodies.push_back(makeHouse({-6, 3, 0}, {1, 0, 0}, 9, 6, 7, /*hasGround=*/false));
  bodies.push_back(makeHouse({5, 4, 0}, {0.6, -0.8, 0}, 8, 5, 6, /*hasGround=*/false));
  return bodies;
}

// From all around, at changing heights. Every second view is parallel.
GView makeView(int i) {
  constexpr double DIST = 40, SCALE = 200;
  // Angles in radians. The height grows from 0.1 in view 0 to 1.2 in view 5, which looks down
  // steeply.
  double const around = 0.2 + 0.9 * i, height = 0.1 + 0.22 * i;
  XYZ const back(std::cos(around) * std::cos(height), std::sin(around) * std::cos(height), std::sin(height));
  XYZ const right(-std::sin(around), std::cos(around), 0);
  XYZ up;
  // back and right are perpendicular and of length 1, so up is too. For both angles 0 they are the
  // x and y axes, and up is z.
  vecCross(back, right, up);
  double const centre[] = {2500, -2500};
  if (i % 2) return GView::makeParallel(right, up, XYZ(), SCALE, centre);
  // The eye is 40 from the origin, and 40 * 200 / 40 brings what lies there to the same scale of
  // 200 as in the parallel views.
  return GView::makePerspective(DIST * back, right, up, DIST * SCALE, 10, 100, centre);
}

// Adds up the pieces after they are moved to the page and leaves out depth, so a line straight
// towards the eye has no length. Fewer than two points give 0.
double getLengthOnPage(GView const& view, Arr<double[3]> const& pnts) {
  double length = 0;
  XYZ last;
  for (int i = 0; i < pnts.size(); ++i) {
    XYZ pnt;
    view.getLocalToPage().transformPoint(pnts[i], pnt);
    if (i > 0) length += std::hypot(pnt.x - last.x, pnt.y - last.y);
    last = pnt;
  }
  return length;
}

TEST(EnginesAgreeTest, PrintsAndViewsShowTheSameLines) {
  decltype(makeBodies)* const makers[] = {makeBodies, makeHouseWithWing, makeHousesWithoutGround};
  // Six views of three scenes: i / 3 is the view and i % 3 the scene.
  for (int i = 0; i < 18; ++i) {
    GView const view = makeView(i / 3);
    auto* const makeScene = makers[i % 3];
    PrintedView print(5000);
    print.m_view = view;
    for (Owner<Geometry>& body : makeScene()) print.add(Owner<GNode>(body.release()));
    print.print();

    HiddenLineRun run(view);
    OwnerArr<GRep> reps;
    // The scene is made a second time because the print has taken the first one, and this engine
    // edits what it is given.
    for (Owner<Geometry>& body : makeScene()) {
      auto* const rep = new GRep;
      reps.append(rep);
      rep->attachSubNode(body.release());
      // Has to come before run.add, which reads the number from the representation. The first body
      // gets 1, the number under which the print returns its lines.
      rep->setElementId(ElementId(reps.size()));
      run.add(rep);
    }
    run.run();

    for (int k = 0; k < reps.size(); ++k) {
      double printed = 0, shown = 0;
      for (Rec::Entry const& line : print.getLines(ElementId(k + 1))) printed += getLengthOnPage(view, line.pnts);
      Arr<Arr<double[3]>> lines;
      run.getDrawnLines(reps[k], lines);
      for (Arr<double[3]> const& line : lines) shown += getLengthOnPage(view, line);
      // Where a rim runs along an outline, either may draw the two as one.
      EXPECT_NEAR(printed, shown, 0.02 * shown) << "body " << k << " of scene " << i % 3 << " in view " << i / 3;
    }
  }
}

// The halves of the ring meet where it is seen edge-on.
TEST(EnginesAgreeTest, OutlinesAlongSeamsArePrintedWhole) {
  constexpr double RADIUS = 0.15, SCALE = 600;
  double const centre[] = {2500, -2500};
  // Right is turned round while up stays, so the ring is seen from the front and from behind.
  for (double const side : {-1, 1}) {
    PrintedView print(5000);
    print.m_view = GView::makeParallel(XYZ(side, 0, 0), XYZ(0, 0, 1), XYZ(), SCALE, centre);
    Owner<Geometry> ring = makeTorus(3 * RADIUS, RADIUS);
    hideEdgesBetweenTangentFaces(ring.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
    print.add(std::move(ring));
    print.print();
    double round = 0;
    // The outline also has level pieces along the top and bottom of the tube, and these are left
    // out. What remains are the two outer half circles, together a full circle of 2 * pi * 0.15 *
    // 600, about 565.
    for (Rec::Entry const& line : print.getLines(ElementId(1)))
      if (std::fabs(line.pnts[0][2] - line.pnts[1][2]) > 1e-6) round += getLengthOnPage(print.m_view, line.pnts);
    EXPECT_NEAR(round, TWO_PI * RADIUS * SCALE, 10);
  }
}

// The near side covers the far end of the outline of the hole.
TEST(EnginesAgreeTest, RingsCoverTheirOwnOutline) {
  constexpr double RADIUS = 1, TUBE = 0.5;
  PrintedView print(5000);
  // View 0 looks from 0.1 radians above the plane of the ring, so the near side rises in front of
  // much of the hole.
  print.m_view = makeView(0);
  print.add(makeTorus(RADIUS, TUBE));
  print.print();
  Owner<GRep> const ring(new GRep);
  // This ring is made in the same way as the printed one. Hiding edges for just one of the two
  // would make the lengths differ.
  ring->attachSubNode(makeTorus(RADIUS, TUBE).release());
  HiddenLineRun run(print.m_view);
  run.add(ring.get());
  run.run();
  Arr<Arr<double[3]>> lines;
  run.getDrawnLines(ring.get(), lines);
  double printed = 0, shown = 0;
  for (Rec::Entry const& line : print.getLines(ElementId(1))) printed += getLengthOnPage(print.m_view, line.pnts);
  for (Arr<double[3]> const& line : lines) shown += getLengthOnPage(print.m_view, line);
  EXPECT_NEAR(printed, shown, 0.01 * shown);
}

// Made of triangles alone, whose faces look out or in.
TEST(EnginesAgreeTest, MeshesShowTheLinesOfBodies) {
  std::vector<XYZ> const corners = {{-3, -2, 0}, {3, -2, 0}, {0, 3, 0}, {0, 0, 4}};
  int const facets[][3] = {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}};
  GView const view = makeView(1);
  // Each call has a print of its own, so the node is number 1 in it and the length is that of this
  // node alone.
  auto const getPrinted = [&](Owner<GNode> node) {
    PrintedView print(5000);
    print.m_view = view;
    print.add(std::move(node));
    print.print();
    double length = 0;
    for (Rec::Entry const& line : print.getLines(ElementId(1))) length += getLengthOnPage(view, line.pnts);
    return length;
  };
  // The solid has the same corners and faces as the meshes, so its printed length is the measure
  // for both engines.
  double const expected = getPrinted(makePolyhedron(corners, {{{0, 2, 1}}, {{0, 1, 3}}, {{1, 2, 3}}, {{2, 0, 3}}}));

  for (bool const looksIn : {false, true}) {
    SCOPED_TRACE(looksIn);
    PolymeshData data;
    for (XYZ const& corner : corners) data.m_points.append(corner);
    for (auto const& [a, b, c] : facets) {
      // Swapping the last two corners turns a facet over: {0, 2, 1} looks down and out, {0, 1, 2}
      // up and in.
      int const facet[3] = {a, looksIn ? c : b, looksIn ? b : c};
      data.m_facets.append(facet);
      data.m_visibilityFlags.append(FacetedTopology::ALL_EDGES_DRAWN);
    }
    int numDegenerate = 0;
    EXPECT_NEAR(getPrinted(makePolyMesh(data, numDegenerate)), expected, 1);

    Owner<GRep> const rep(new GRep);
    rep->attachSubNode(makePolyMesh(data, numDegenerate).release());
    HiddenLineRun run(view);
    run.add(rep.get());
    run.run();
    Arr<Arr<double[3]>> lines;
    run.getDrawnLines(rep.get(), lines);
    double shown = 0;
    for (Arr<double[3]> const& line : lines) shown += getLengthOnPage(view, line);
    EXPECT_NEAR(shown, expected, 1);
  }
}

// Its outline runs close to the wall below, which would cover coarse chords.
TEST(EnginesAgreeTest, OutlinesOfMouldingsArePrintedWhole) {
  constexpr double RADIUS = 0.3, OUTSIDE = 3, BOTTOM = 1, TILT = -0.95;
  Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
  profile->append(new GLine(XYZ(), XYZ(OUTSIDE, 0, 0), 11));
  profile->append(new GLine(XYZ(OUTSIDE, 0, 0), XYZ(OUTSIDE, 0, BOTTOM), 12));
  // Runs from the top of the wall at (3, 1) to (2.7, 1.3), where the next line has to start for
  // the loop to close. It meets both neighbours smoothly, so the circles at its ends are among the
  // edges hidden below.
  GArc const moulding = makeProfileArc({OUTSIDE - RADIUS, BOTTOM}, RADIUS, 0, HALF_PI, 13);
  profile->appendCopy(&moulding);
  profile->append(new GLine(XYZ(OUTSIDE - RADIUS, 0, BOTTOM + RADIUS), XYZ(0, 0, BOTTOM + RADIUS), 14));
  profile->append(new GLine(XYZ(0, 0, BOTTOM + RADIUS), XYZ(), 15));
  Owner<Geometry> column = makeRevolvedSolid(std::move(profile), 0, TWO_PI);
  hideEdgesBetweenTangentFaces(column.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);

  double const centre[] = {2500, -2500};
  PrintedView print(5000);
  // The negative tilt puts the eye about 54 degrees below the horizon, so the wall stands in front
  // of the moulding.
  print.m_view =
      GView::makeParallel(XYZ(0, 1, 0), XYZ(-std::sin(TILT), 0, std::cos(TILT)), XYZ(), /*scale=*/100, centre);
  HiddenLineRun run(print.m_view);
  Owner<GRep> const rep(new GRep);
  // The run edits its representation, so it gets a copy, taken before the column itself goes to
  // the print.
  rep->attachSubNode(column->copyAllWithoutGeomGenerator());
  run.add(rep.get());
  run.run();
  Arr<Arr<double[3]>> lines;
  run.getDrawnLines(rep.get(), lines);
  double shown = 0, printed = 0;
  for (Arr<double[3]> const& line : lines) shown += getLengthOnPage(print.m_view, line);

  print.add(std::move(column));
  print.print();
  for (Rec::Entry const& line : print.getLines(ElementId(1))) printed += getLengthOnPage(print.m_view, line.pnts);
  EXPECT_NEAR(printed, shown, 5);
}

}
