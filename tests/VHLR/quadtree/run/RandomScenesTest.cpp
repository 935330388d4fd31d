/*
 * Runs the removal of hidden lines on many scenes and compares the outcome with an independent
 * answer: lines of sight cast against copies, an area or length known beforehand, or a second run
 * on the same scene in another form. All scenes but the beads are drawn from a generator seeded
 * with the loop's index, so the seed in the trace of a failure brings its scene back. A run cuts
 * the edges and faces of the representations it is given, which is why the tests keep copies or
 * build a scene twice.
 */
#include <gtest/gtest.h>

#include <random>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "geomops/shells/GeometryServices.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleRevolutions.h"

namespace {

using Random = std::mt19937;
double draw(Random& random, double low, double high) { return std::uniform_real_distribution(low, high)(random); }
// The braces fix the order of the draws as x, y, z. Arguments in parentheses could be evaluated in
// another order and give other points for the same seed.
XYZ drawPoint(Random& random, double size) {
  return {draw(random, -size, size), draw(random, -size, size), draw(random, -size, size)};
}

// A plate with a square hole.
Owner<Geometry> makeFrame(XYZ const& low, XYZ const& high) {
  // The hole leaves 30% of the plate on each side, so 40% of its width and depth is open.
  XYZ const border = (high - low) * 0.3, in = low + border, out = high - border;
  std::vector<XYZ> corners;
  // For each height come four outer corners and then four inner ones: 0 to 3 and 4 to 7 below, 8
  // to 11 and 12 to 15 above. Adding 4 leads from an outer corner to the inner one, adding 8 from
  // the bottom to the top.
  for (double z : {low.z, high.z}) {
    corners.insert(corners.end(), {{low.x, low.y, z}, {high.x, low.y, z}, {high.x, high.y, z}, {low.x, high.y, z}});
    corners.insert(corners.end(), {{in.x, in.y, z}, {out.x, in.y, z}, {out.x, out.y, z}, {in.x, out.y, z}});
  }
  // Loops run counterclockwise as seen from outside, and holes the other way round. The bottom is
  // seen from below, so its outer loop counts down.
  std::vector<CornerLoops> faces = {{{3, 2, 1, 0}, {4, 5, 6, 7}}, {{8, 9, 10, 11}, {15, 14, 13, 12}}};
  for (int i = 0; i < 4; ++i) {
    int const next = (i + 1) % 4;
    faces.push_back({{i, next, next + 8, i + 8}});
    // The walls of the hole face its middle, so they run against the outer ones. For i = 3 this
    // gives 4, 7, 15, 12.
    faces.push_back({{next + 4, i + 4, i + 12, next + 12}});
  }
  return makePolyhedron(corners, faces);
}

GView drawView(Random& random, bool perspective) {
  // Points from the scene to the viewer, who stands 30 away in perspective. Boxes of a Scene reach
  // at most 10 along each axis, about 17.3 from the origin, so the near plane at distance 1 never
  // cuts them.
  XYZ dir = drawPoint(random, 1), right, up;
  (void)dir.unit();
  vecCross(XYZ(0, 0, 1), dir, right);
  (void)right.unit();
  vecCross(dir, right, up);
  double const page[2] = {0, 0};
  return perspective ? GView::makePerspective(dir * 30, right, up, 100, 1, 100, page)
                     : GView::makeParallel(right, up, XYZ(), 1, page);
}

XYZ getDirToViewer(GView const& view, XYZ const& pnt) {
  // In a parallel view one direction serves for all points. In perspective the variable holds the
  // eye for a moment, until the point is subtracted.
  XYZ dir;
  view.getViewDir(dir);
  if (view.getProjectionMethod() == ProjectionPerspective) {
    view.getEyePoint(dir);
    dir = dir - pnt;
    (void)dir.unit();
  }
  return dir;
}

// Whether a line of sight meets a face in front of the point, as far as the view reaches.
bool isCovered(Arr<Face const*> const& faces, XYZ const& pnt, XYZ const& dir, double reach = 1e30) {
  // The line also runs backwards from the point, where the parameters are negative. With a unit
  // direction they are distances.
  GLine const line(/*bounded=*/false, pnt, dir);
  for (Face const* face : faces) {
    Arr<double[2]> uvs;
    Arr<GEdge*> edges;
    Arr<double> edgeParams, params;
    intersectFaceWithLine(face, &line, &uvs, 1e-9, /*checkContainment=*/true, &edges, &edgeParams, &params);
    // The lower bound leaves out faces on which the point itself lies, such as the two beside an
    // edge.
    for (double const t : params)
      if (t > 1e-6 && t < reach) return true;
  }
  return false;
}

// Bodies that run into each other, each in a representation and in a copy that no run changes.
struct Scene {
  OwnerArr<GRep> m_reps;
  OwnerArr<Geometry> m_originals;
  Arr<Face const*> m_faces;  // of the copies

  explicit Scene(Random& random) {
    for (int i = 0; i < 6; ++i) {
      XYZ const low = drawPoint(random, 5), high = low + XYZ(3, 3, 3) + drawPoint(random, 2);
      // Draws nothing itself, so its two calls give equal bodies, one for the run and one for the
      // copy. Bodies 2 and 5 are frames, the others boxes.
      auto const make = [&] { return i % 3 == 2 ? makeFrame(low, high) : makeBoxBetween(low, high); };
      m_originals.append(make());
      for (int k = 0; k < m_originals[i]->m_faces.size(); ++k) m_faces.append(getFace(*m_originals[i], k));
      m_reps.append(makeRep(make()));
    }
  }
};

TEST(RandomScenesTest, WhatIsCoveredIsHidden) {
  for (int seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    GView const view = drawView(random, /*perspective=*/seed % 2 == 1);
    Scene scene(random);
    HiddenLineRun run(view);
    for (int i = 0; i < scene.m_reps.size(); ++i) run.add(scene.m_reps[i]);
    run.run();
    for (int i = 0; i < scene.m_reps.size(); ++i) {
      Arr<Edge const*> edges;
      static_cast<Geometry const&>(*scene.m_reps[i]->getGeometry()).getEdges(edges, /*activeOnly=*/true);
      for (Edge const* edge : edges) {
        // The run cuts edges where their visibility changes, so the middle speaks for the whole
        // piece. On a tiny piece the middle is too near to a change to be judged.
        if (edge->approxLength() < 1e-2) continue;
        XYZ middle;
        ASSERT_FALSE(edge->evalxyz(0.5, middle, nullptr, nullptr));
        EXPECT_EQ(edge->getVisibleType() != VT_VISIBLE, isCovered(scene.m_faces, middle, getDirToViewer(view, middle)))
            << i << ": " << middle.x << ' ' << middle.y << ' ' << middle.z;
      }
    }
  }
}

// Where the hole of a ring is seen in part, its outline runs on behind the ring.
TEST(RandomScenesTest, RingsHideWhatOfTheirOutlineIsBehindThem) {
  constexpr double RADIUS = 2, TUBE = 0.6;
  Owner<Geometry> const original = makeTorus(RADIUS, TUBE);
  Arr<Face const*> faces;
  for (int i = 0; i < original->m_faces.size(); ++i) faces.append(getFace(*original, i));
  for (int seed = 0; seed < 40; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    GView const view = drawView(random, /*perspective=*/seed >= 20);
    Owner<GRep> const ring = makeRep(makeTorus(RADIUS, TUBE));
    HiddenLineRun run(view);
    run.add(ring.get());
    run.run();
    Arr<Arr<double[3]>> lines;
    run.getDrawnLines(ring.get(), lines);
    for (Arr<double[3]> const& pnts : lines) {
      // The middle of the polyline: with 5 points both indices are 2 and give that point, with 4
      // they are 1 and 2 and give the middle of the chord between them.
      XYZ const pnt = (XYZ(pnts[(pnts.size() - 1) / 2]) + XYZ(pnts[pnts.size() / 2])) * 0.5;
      // The nearest point on the circle in the middle of the tube. Moving away from it by 1% lifts
      // the tested point off the surface.
      XYZ const middle = XYZ(pnt.x, pnt.y, 0) * (RADIUS / std::hypot(pnt.x, pnt.y));
      XYZ const above = middle + (pnt - middle) * 1.01;  // lines of sight touch the ring at its outline
      EXPECT_FALSE(isCovered(faces, above, getDirToViewer(view, above))) << pnt.x << ' ' << pnt.y << ' ' << pnt.z;
    }
  }
}

// Seen from its own height, a bead's outline is almost straight on the page: its few chords run far inside the bead.
TEST(RandomScenesTest, BeadsAtEyeLevelHaveWholeOutlines) {
  constexpr double RADIUS = 3, BEAD = 0.3, TOP = 2 * BEAD;
  double const page[2] = {0, 0};
  for (double const angle : {0.1, 0.7, 1.3}) {
    SCOPED_TRACE(angle);
    // The profile runs out along the bottom, around the bead from (3, 0) to (3, 0.6), up the
    // shaft, and back along the top and the axis. Each curve must start where the last one ended.
    Owner<CurveLoop> profile(new CurveLoop(/*isOpen=*/false));
    profile->append(new GLine(XYZ(), XYZ(RADIUS, 0, 0), 11));
    GArc const bead = makeProfileArc({RADIUS, BEAD}, BEAD, -HALF_PI, HALF_PI, 12);
    profile->appendCopy(&bead);
    profile->append(new GLine(XYZ(RADIUS, 0, TOP), XYZ(RADIUS, 0, 2), 13));
    profile->append(new GLine(XYZ(RADIUS, 0, 2), XYZ(0, 0, 2), 14));
    profile->append(new GLine(XYZ(0, 0, 2), XYZ(), 15));
    Owner<Geometry> column = makeRevolvedSolid(std::move(profile), 0, TWO_PI);
    hideEdgesBetweenTangentFaces(column.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
    Owner<GRep> const rep = makeRep(std::move(column));
    XYZ const eye = XYZ(std::cos(angle), std::sin(angle), 0) * 90, right(-std::sin(angle), std::cos(angle), 0);
    HiddenLineRun run(GView::makePerspective(eye, right, XYZ(0, 0, 1), 100, 1, 300, page));
    run.add(rep.get());
    run.run();
    Arr<Arr<double[3]>> lines;
    run.getDrawnLines(rep.get(), lines);
    double length = 0;
    for (Arr<double[3]> const& pnts : lines)
      for (int i = 1; i < pnts.size(); ++i)
        if (std::fabs(pnts[i][2] - TOP) < 0.01) length += vecDist(pnts[i - 1], pnts[i]);
    // Only segments that end within 0.01 of the bead's top count. Half a circle of radius 3 is
    // about 9.42 long, and the outline facing the viewer must be longer than that.
    EXPECT_GT(length, PI * RADIUS);
  }
}

// Round columns stand askew on a filled floor and cover each other. The near plane of some views cuts them.
TEST(RandomScenesTest, FillingsShowWhereNothingCoversThem) {
  constexpr double SIZE = 5;
  constexpr int NUM_STEPS = 60;  // of a grid over the floor
  constexpr double HEIGHT = 30;  // of the eye
  for (int seed = 0; seed < 40; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    // Matters to the odd seeds alone, which use perspective. A distance of 14 puts the plane at a
    // height of 16, while the last column is shifted to between 17.5 and 22.5; a distance of 1
    // puts it at 29, above all columns.
    double const near = seed % 4 == 1 ? 1 : 14;
    GView const view =
        seed % 2 == 1 ? GView::makePerspective(XYZ(0, 0, HEIGHT), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, near, 100, XYZ())
                      : GView();
    HiddenLineRun run(view);
    Owner<Geometry> sheet = makeSheet({makeRectangle({-SIZE, -SIZE}, {SIZE, SIZE})});
    getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
    Owner<GRep> const floor = makeRep(std::move(sheet));
    run.add(floor.get());
    OwnerArr<Geometry> originals;
    OwnerArr<GRep> columns;
    Arr<Face const*> faces;
    for (int i = 0; i < 4; ++i) {
      Trf place = makeShift(drawPoint(random, 2.5) + XYZ(0, 0, 5 * (i + 1))), turn;
      XYZ axis = drawPoint(random, 1);
      ASSERT_FALSE(axis.unit() || turn.setToRotation(draw(random, 0, 6), axis));
      // Turns the column about the origin first and shifts it afterwards. The result may overwrite
      // an operand.
      Trf::concatTrf(place, turn, &place);
      Owner<Geometry> column = makeCylinder(1, 2);
      originals.append(makeCylinder(1, 2));
      ASSERT_FALSE(column->transform(place) || originals[i]->transform(place));
      for (int k = 0; k < originals[i]->m_faces.size(); ++k) faces.append(getFace(*originals[i], k));
      columns.append(makeRep(std::move(column)));
      run.add(columns[i]);
    }
    run.run();

    int numSeen = 0;
    for (int i = 0; i < NUM_STEPS * NUM_STEPS; ++i) {
      // The centre of a grid cell: the remainder counts along x, the quotient along y. The first
      // point lies at 0.5 / 6 - 5 in both.
      XYZ const pnt = XYZ(i % NUM_STEPS + 0.5, i / NUM_STEPS + 0.5, 0) * (2 * SIZE / NUM_STEPS) - XYZ(SIZE, SIZE, 0);
      // What lies between the eye and the near plane covers nothing, so the line of sight ends at
      // the plane. Right below the eye that is 30 * (1 - 14 / 30) = 16.
      double const reach = seed % 2 == 1 ? vecDist(pnt, XYZ(0, 0, HEIGHT)) * (1 - near / HEIGHT) : 1e30;
      numSeen += !isCovered(faces, pnt, getDirToViewer(view, pnt), reach);
    }
    double filled = 0;
    for (GFaceIter it(floor->getGeometry(), /*activeOnly=*/true); !it.isDone(); it.increment())
      if (it.current()->getFilling())
        filled += static_cast<Face const*>(it.current())->computeArea(/*allowNegative=*/true);
    // Each of the 3600 cells stands for an area of 1/36. The tolerance of 0.4 allows for about 14
    // cells on the borders of the shadows.
    EXPECT_NEAR(filled, numSeen * std::pow(2 * SIZE / NUM_STEPS, 2), 0.4);
  }
}

// The area of a planar face at distance 1 from the eye.
double computeSeenArea(Face const& face, XYZ const& eye, XYZ const& dir, XYZ const& right, XYZ const& up) {
  // Projects the corners by dividing by their depth and sums up the loops with signs, so that
  // holes count against the outline. The sign of the total depends on the side from which the face
  // is seen and is dropped at the end. Corners must lie in front of the eye.
  double area = 0;
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
    std::vector<UV> corners;
    for (GEdgeLoopPntIter it(*loop); !it.isDone(); it.increment()) {
      XYZ pnt;
      face.evaluate(it.getUV(), pnt, nullptr, nullptr, nullptr);
      pnt = pnt - eye;
      corners.push_back(UV(vecDot(pnt, right), vecDot(pnt, up)) * (1 / vecDot(pnt, dir)));
    }
    for (size_t i = 0; i < corners.size(); ++i) area += vecCross2d(corners[i], corners[(i + 1) % corners.size()]) / 2;
  }
  return std::fabs(area);
}

// He stands in it, and most of the edges lie beside the picture or behind him.
TEST(RandomScenesTest, TheFillingsOfARoomCoverThePictureOfTheViewer) {
  std::vector<XYZ> const corners = {{0, 0, 0}, {8, 0, 0}, {8, 6, 0}, {0, 6, 0},
                                    {0, 0, 3}, {8, 0, 3}, {8, 6, 3}, {0, 6, 3}};
  std::vector<CornerLoops> faces = {{{0, 1, 2, 3}}, {{7, 6, 5, 4}}};
  // The walls face inwards like the floor and the ceiling, since the viewer is inside.
  for (int i = 0; i < 4; ++i) faces.push_back({{i + 4, (i + 1) % 4 + 4, (i + 1) % 4, i}});
  for (int seed = 0; seed < 40; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    // Keeps at least 0.5 from every wall. The corners of the picture on the near plane are only
    // 0.1 * sqrt(3) away, so the plane cuts no wall within the picture.
    XYZ const eye(draw(random, 1, 7), draw(random, 1, 5), draw(random, 0.5, 2.5));
    XYZ dir = drawPoint(random, 1), right, up;
    (void)dir.unit();
    vecCross(dir, XYZ(0, 0, 1), right);
    (void)right.unit();
    vecCross(right, dir, up);
    HiddenLineRun run(GView::makePerspective(eye, right, up, 100, 0.1, 100, XYZ()));
    // These planes keep what lies sideways and upwards no farther from the axis than its depth. At
    // distance 1 that is a square from -1 to 1 in both directions, hence the area of 4.
    for (XYZ const& normal : {dir + right, dir - right, dir + up, dir - up}) run.addCropPlane(eye, normal);
    Owner<Geometry> room = makePolyhedron(corners, faces);
    for (int i = 0; i < room->m_faces.size(); ++i) getFace(*room, i)->getFillingForWrite()->setFlags(0);
    Owner<GRep> const rep = makeRep(std::move(room));
    run.add(rep.get());
    run.run();

    double area = 0;
    for (GFaceIter it(rep->getGeometry(), /*activeOnly=*/true); !it.isDone(); it.increment())
      if (it.current()->getFilling())
        area += computeSeenArea(*static_cast<Face const*>(it.current()), eye, dir, right, up);
    EXPECT_NEAR(area, 4, 1e-3);
  }
}

TEST(RandomScenesTest, MeshesAreHiddenLikeBodies) {
  for (int seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    double lengths[2][6];
    for (bool const hasMeshes : {false, true}) {
      // Seeded anew for both rounds, so that they draw the same view and the same boxes. No draw
      // may depend on hasMeshes.
      Random random(seed);
      HiddenLineRun run(drawView(random, /*perspective=*/seed % 2 == 1));
      OwnerArr<GRep> reps;
      for (int i = 0; i < 6; ++i) {
        XYZ const low = drawPoint(random, 5), high = low + XYZ(3, 3, 3) + drawPoint(random, 2);
        // In the second round bodies 0, 2 and 4 become meshes, so meshes and solids also hide each
        // other.
        bool const isMesh = hasMeshes && i % 2 == 0;
        reps.append(makeRep(isMesh ? Owner<GNode>(makeMeshBox(low, high)) : makeBoxBetween(low, high)));
        run.add(reps[i]);
      }
      run.run();
      for (int i = 0; i < 6; ++i) lengths[hasMeshes][i] = countEdges(*reps[i]).visibleLength;
    }
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(lengths[0][i], lengths[1][i], 1e-4) << i;
  }
}

double getDrawnLength(HiddenLineRun const& run, GRep const& rep) {
  Arr<Arr<double[3]>> lines;
  run.getDrawnLines(&rep, lines);
  double length = 0;
  for (Arr<double[3]> const& pnts : lines)
    for (int i = 1; i < pnts.size(); ++i) length += vecDist(pnts[i - 1], pnts[i]);
  return length;
}

Trf drawPlace(Random& random) {
  Trf place = makeShift(drawPoint(random, 6)), turn;
  // About three places in ten are turned; the others are merely shifted.
  if (draw(random, 0, 1) < 0.3) (void)turn.setToRotation(draw(random, 0, 6), XYZ(0, 0, 1));
  Trf::concatTrf(place, turn, &place);
  return place;
}

// A symbol of one box and three instances of another one, at four places.
TEST(RandomScenesTest, SymbolsAreHiddenLikeBodies) {
  for (int seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    GView const view = drawView(random, /*perspective=*/seed % 4 == 3);
    Owner<GRep> const small = makeSymbol(makeBoxBetween({0, 0, 0}, {1, 2, 3}));
    Owner<GRep> const large = makeSymbol(makeBoxBetween({0, 0, 0}, {3, 2, 1}));
    Trf inner[3];
    // Attached once to the large symbol, these instances appear at each of its four places: 4
    // large boxes and 12 small ones in all.
    for (Trf& trf : inner) {
      trf = drawPlace(random);
      large->attachSubNode(makeInstance(small, 8, trf).release());
    }
    OwnerArr<GRep> symbols, bodies;
    HiddenLineRun symbolRun(view), bodyRun(view);
    for (int i = 0; i < 4; ++i) {
      Trf const place = drawPlace(random);
      symbols.append(makeRep(makeInstance(large, 7, place)));
      symbolRun.add(symbols[i]);
      bodies.append(new GRep);
      auto const addBody = [&](XYZ const& size, Trf const& trf) {
        Owner<Geometry> body = makeBoxBetween({0, 0, 0}, size);
        ASSERT_FALSE(body->transform(trf));
        bodies[i]->attachSubNode(body.release());
      };
      addBody({3, 2, 1}, place);
      for (Trf const& trf : inner) {
        Trf whole;
        // Applies the place within the symbol first and then that of the symbol, as the nested
        // instances do.
        Trf::concatTrf(place, trf, &whole);
        addBody({1, 2, 3}, whole);
      }
      bodyRun.add(bodies[i]);
    }
    symbolRun.run();
    bodyRun.run();
    for (int i = 0; i < 4; ++i)
      EXPECT_NEAR(getDrawnLength(symbolRun, *symbols[i]), getDrawnLength(bodyRun, *bodies[i]), 1e-5) << i;
  }
}

}
