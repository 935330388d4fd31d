/*
 * Checks the division of a face along curves, on planes, cylinders and a cone. The pieces come
 * back in an array or, with asFaceRegions, as regions stored on the face; a map can give the curve
 * behind each new edge. In each test the geometry gets a generator for its history before the
 * division, except where bad input is refused. Most checks rest on areas, because these show at
 * once whether a piece is missing, merged or turned round. Several cases have curves that touch,
 * overlap or nearly meet, where tolerances decide the outcome.
 */
#include "faceops/regions/CreateFaceRegionsByCurves.h"

#include <gtest/gtest.h>

#include <map>

#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

using CurveIds = crs::Map<Edge const*, std::pair<int, int>>;

Owner<GCurve> makeLine(UV const& from, UV const& to) {
  return Owner<GCurve>(new GLine(XYZ(from.u, from.v, 0), XYZ(to.u, to.v, 0)));
}

// The order matters: with useCurveIndexAsId the position in the array becomes the id of the curve.
OwnerArr<GCurve> makeLines(std::vector<std::pair<UV, UV>> const& ends) {
  OwnerArr<GCurve> lines;
  for (auto const& [from, to] : ends) lines.append(makeLine(from, to));
  return lines;
}

// Rounding to six places allows comparison with ==, and sorting makes the result independent of
// the order of the faces. A piece with its loops the wrong way round has a negative area and comes
// first.
std::vector<double> getSortedAreas(Arr<Face*> const& faces) {
  std::vector<double> areas;
  for (Face const* face : faces) areas.push_back(std::round(face->computeArea(/*allowNegative=*/true) * 1e6) / 1e6);
  std::sort(areas.begin(), areas.end());
  return areas;
}

// The tags of each face and of its edges, from the lowest on.
std::map<int, std::vector<int>> getTags(Arr<Face*> const& faces) {
  // Faces with the same tag fall into one entry, so the size of the map also tells whether the
  // tags differ.
  std::map<int, std::vector<int>> tags;
  for (Face const* face : faces) {
    std::vector<int>& edges = tags[face->getTag()];
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) edges.push_back(it.data()->getTag());
  }
  return tags;
}

TEST(CreateFaceRegionsByCurvesTest, KeepsTagsWhenMadeAnew) {
  OwnerArr<GCurve> const cross = makeLines({{{1, 0}, {1, 2}}, {{0, 1}, {2, 1}}});
  for (bool const isFlipped : {false, true}) {
    SCOPED_TRACE(isFlipped);
    Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 2})});
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    Face* const face = getFace(*geom, 0);
    if (isFlipped) Geometry::flipFaceAndEdgeLoops(face);
    std::map<int, std::vector<int>> tags;
    // The second pass repeats the division on the same face after the first pieces are gone, and
    // must arrive at the same tags for faces and edges.
    for (int pass : {0, 1}) {
      SCOPED_TRACE(pass);
      Arr<Face*> faces;
      CurveIds curveIds;
      ASSERT_EQ(createFaceRegionsbyCurves(cross, geom.get(), face, &faces, false, &curveIds, nullptr, true, nullptr),
                ERR_SUCCESS);
      EXPECT_EQ(getSortedAreas(faces), std::vector<double>(4, 1));
      std::vector<std::pair<int, int>> ids;
      for (auto const& [edge, id] : curveIds) {
        EXPECT_TRUE(edge->getFace(0) && edge->getFace(1));
        ids.push_back(id);
      }
      std::sort(ids.begin(), ids.end());
      // Each line is cut at (1, 1). The first number is the index of the line, the second counts
      // its pieces.
      EXPECT_EQ(ids, (std::vector<std::pair<int, int>>{{0, 0}, {0, 1}, {1, 0}, {1, 1}}));
      for (Face const* piece : faces) {
        EXPECT_TRUE(piece->loopsOrientOk());
        // The pieces take their side from the face they are cut from.
        EXPECT_EQ(piece->isNormalFlipped(), isFlipped);
        EXPECT_TRUE(piece->validate(TessEpsCntrl(), nullptr));
      }
      // Only the first pass records the tags, so the comparison below has its effect in the
      // second.
      if (pass == 0) tags = getTags(faces);
      EXPECT_EQ(getTags(faces), tags);
      // The pieces have to go before the next pass, which starts again from the undivided face.
      for (Face* piece : faces) geom->removeFace(piece, /*makeInactive=*/false);
    }
  }
}

TEST(CreateFaceRegionsByCurvesTest, DividesAlongCurves) {
  std::vector<UV> const square = makeRectangle({0, 0}, {2, 2});
  struct {
    char const* name;
    std::vector<std::vector<UV>> loops;
    std::vector<std::pair<UV, UV>> lines;
    // In ascending order, as getSortedAreas() gives them. Beside the hole, the right part is 0.5 *
    // 2 = 1 and the left one 3 - 0.25 = 2.75. The corner that is 0.00008 off adds a sliver of
    // 0.00008 * 5 / 2 = 0.0002 to the piece of 2. Three lines that nearly meet make six regions,
    // without a tiny seventh in the middle.
    std::vector<double> areas;
    // Edges made from the curves that have a region on both sides. A line that ends within the
    // face has none. The partly double line is cut at 0.5 and 1.5 and counts three, its middle
    // only once.
    int numSharedEdges;
  } const cases[] = {
      {"beyond the boundary", {square}, {{{.5, -1}, {.5, 5}}}, {1, 3}, 1},
      {"to a corner", {square}, {{{0, 0}, {2, 2}}}, {2, 2}, 1},
      {"into the face only", {square}, {{{1, 0}, {1, 1}}}, {4}, 0},
      {"meeting inside", {square}, {{{1, 0}, {1, 1}}, {{1, 1}, {0, 1}}}, {1, 3}, 2},
      {"outside", {square}, {{{3, 0}, {3, 2}}}, {4}, 0},
      // The same line twice, and another one across: beyond it, the regions on both sides take one line each.
      {"crossing a double line", {square}, {{{0, 1}, {2, 1}}, {{0, 1}, {2, 1}}, {{1, 0}, {1, 2}}}, {1, 1, 1, 1}, 2},
      {"partly double line", {square}, {{{0, 1}, {1.5, 1}}, {{.5, 1}, {2, 1}}}, {2, 2}, 3},
      // In two pieces, with a hole between.
      {"through a hole", {square, makeHole({.5, .5}, {1.5, 1.5})}, {{{0, 1}, {2, 1}}}, {1.5, 1.5}, 2},
      {"beside a hole", {square, makeHole({.5, .5}, {1, 1})}, {{{1.5, 0}, {1.5, 2}}}, {1, 2.75}, 1},
      {"along a side and past its corner, which is a little off",
       {{{0, 0}, {3, 0}, {3, 1}, {1.00008, 1}, {1, 6}, {0, 6}}},
       {{{1, 7}, {1, -1}}},
       {2.0002, 6},
       1},
      {"three through nearly one point",
       {square},
       {{{0, 0}, {2, 2}}, {{.5, 0}, {1.5, 2}}, {{0, 1.00004}, {2, 1.00004}}},
       {.25, .25, .49998, .50002, 1.24998, 1.25002},
       6},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet(test.loops);
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    Face* const face = getFace(*geom, 0);
    CurveIds curveIds;
    // No array is passed for the faces; the regions are read from the face afterwards.
    EXPECT_EQ(createFaceRegionsbyCurves(makeLines(test.lines), geom.get(), face, nullptr, /*asFaceRegions=*/true,
                                        &curveIds, nullptr, /*useCurveIndexAsId=*/true, nullptr),
              ERR_SUCCESS);
    Arr<Face*> regions;
    int numSharedEdges = 0;
    for (GFaceRegionIter it(face); !it.isDone(); it.increment()) {
      regions.append(asFace(it.current()));
      EXPECT_TRUE(regions.back()->validate(TessEpsCntrl(), nullptr));
    }
    // The map may also name edges without two faces, so its size alone would not do.
    for (auto const& [edge, id] : curveIds) numSharedEdges += edge->getFace(0) && edge->getFace(1);
    EXPECT_EQ(getSortedAreas(regions), test.areas);
    EXPECT_EQ(numSharedEdges, test.numSharedEdges);
  }
}

// The same arc twice, and a line from its start that crosses it.
TEST(CreateFaceRegionsByCurvesTest, DoubleArcCountsOnce) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 2})});
  LocalGeomGenerator generator;
  geom->setCurGeomGenerator(&generator);
  OwnerArr<GCurve> curves = makeLines({{{0, 1}, {2, 2}}});
  // The first axis of the arc points to -x, so it starts at the left: 1.25 * cos(half) = 1 and
  // 1.25 * sin(half) = 0.75 lead from the centre (1, 0.25) to (0, 1), where the line starts too.
  // It ends at (2, 1).
  double const half = std::atan2(.75, 1), range[2] = {half, PI - half};
  for (int i = 0; i < 2; ++i) curves.append(new GArc(XYZ(1, .25, 0), 1.25, XYZ(-1, 0, 0), XYZ(0, 1, 0), range));
  Arr<Face*> faces;
  CurveIds curveIds;
  EXPECT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), &faces, /*asFaceRegions=*/false, &curveIds,
                                      nullptr, /*useCurveIndexAsId=*/true, nullptr),
            ERR_SUCCESS);
  // The line meets the arc again at its top, (1, 1.5). This leaves a piece above both, one below
  // both, and one between them on either side of the crossing.
  EXPECT_EQ(faces.size(), 4);
  // Two halves of the line and two of the arc; the second arc adds none.
  EXPECT_EQ(curveIds.size(), 4u);
  for (Face const* face : faces) EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));
}

// Two lines lead to a wheel and end a trace beside it.
TEST(CreateFaceRegionsByCurvesTest, LinesTouchCirclesWithinTheTolerance) {
  struct {
    char const* name;
    double radius;
    UV hub, spoke;  // to where a line touches the wheel
    double start;   // of its halves, in degrees
  } const cases[] = {
      {"chords cross the line", 0.75, {-1.055, -6.844}, {-0.741, 0.114}, 0},
      {"line ends outside", 1, {0.98846, -5.15611}, {-0.98212, -0.18828}, 0},
      {"arc and line overlap by less than the tolerance", 1, {6.9775, 0.5604}, {-0.0801, 0.9968}, -85.41},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    UV const &hub = test.hub, &spoke = test.spoke, back = spoke * -1;
    // The spoke is at right angles to the direction of the hub. The lines thus make a strip as
    // wide as the wheel, from a cross line through the origin to the two opposite points where
    // they touch it.
    OwnerArr<GCurve> curves = makeLines({{spoke, hub + spoke}, {back, hub + back}, {spoke, back}});
    // The wheel comes in two halves because closed curves are refused.
    for (double const start : {test.start, test.start + 180}) {
      double const range[2] = {start * PI / 180, start * PI / 180 + PI};
      curves.append(new GArc(XYZ(hub.u, hub.v, 0), test.radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
    }
    Owner<Geometry> const geom = makeSheet({makeRectangle({-20, -20}, {20, 20})});
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    Arr<Face*> faces;
    ASSERT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), &faces, /*asFaceRegions=*/false, nullptr,
                                        nullptr, /*useCurveIndexAsId=*/true, nullptr),
              ERR_SUCCESS);
    // The strip has the area 2 * radius * distance of the hub, and the half of the wheel beyond it
    // adds HALF_PI * radius * radius.
    double const inside = test.radius * (2 * std::hypot(hub.u, hub.v) + HALF_PI * test.radius);
    // The outside is the largest piece, 40 * 40 = 1600 less strip and wheel. If a line failed to
    // join the wheel, the strip would open to the outside and this area would be wrong.
    EXPECT_NEAR(getSortedAreas(faces).back(), 1600 - inside, 0.1);
  }
}

// Where nodes that edges share lie a hair beside them, chords near these cross however short they are.
TEST(CreateFaceRegionsByCurvesTest, GivesUpWhereShorterChordsCrossAsWell) {
  OwnerArr<GCurve> curves = makeLines({{{-7.05196, -5.42645}, {-4.05196, -5.42645}}});
  // All three circles touch the line near its start: the first two have their lowest points at v =
  // -5.42645 and -5.4265, the third its highest at -5.42628. Each arc is three quarters of a turn.
  struct {
    UV centre;
    double radius, start;
  } const arcs[] = {
      {{-7.05196, -4.92645}, 0.5, 0}, {{-7.04149, -3.9265}, 1.5, 3.13112}, {{-7.08337, -7.92628}, 2.5, 0}};
  for (auto const& [centre, radius, start] : arcs) {
    double const range[2] = {start, start + 1.5 * PI};
    curves.append(new GArc(XYZ(centre.u, centre.v, 0), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
  }
  Owner<Geometry> const geom = makeSheet({makeRectangle({-10, -10}, {10, 10})});
  LocalGeomGenerator generator;
  geom->setCurGeomGenerator(&generator);
  // The division has to end with an error here rather than with faulty regions or without end.
  EXPECT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), nullptr, /*asFaceRegions=*/false, nullptr,
                                      nullptr, /*useCurveIndexAsId=*/true, nullptr),
            ERR_FAILURE);
}

// The two edges of a circle follow each other on both sides. Only where both regions would be known by them, the outer one
// has them the other way round.
TEST(CreateFaceRegionsByCurvesTest, CirclesAndTheirSurroundingsHaveTheirOwnTags) {
  struct {
    char const* name;
    OwnerArr<GCurve> lines;
    // Counts the faces whose history holds its second key above its third, which is how the order
    // of the two arcs shows.
    int numFaces, numReversed;
  } const cases[] = {
      {"alone", {}, 2, 1},
      {"with a line from the boundary", makeLines({{{0, 1}, {.5, 1}}}), 2, 1},
      {"divided", makeLines({{{.5, 1}, {1.5, 1}}}), 3, 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 2})});
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    // These are plain pointers, so the arcs on the stack and the lines in the table must outlive
    // the call.
    Arr<GCurve const*> curves;
    double const halfTurns[2][2] = {{0, PI}, {PI, TWO_PI}};
    GArc const upper(XYZ(1, 1, 0), .5, XYZ(1, 0, 0), XYZ(0, 1, 0), halfTurns[0]);
    GArc const lower(XYZ(1, 1, 0), .5, XYZ(1, 0, 0), XYZ(0, 1, 0), halfTurns[1]);
    for (GCurve const* arc : {&upper, &lower}) curves.append(arc);
    for (int i = 0; i < test.lines.size(); ++i) curves.append(test.lines[i]);
    Arr<Face*> faces;
    ASSERT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), &faces, /*asFaceRegions=*/false, nullptr,
                                        nullptr, /*useCurveIndexAsId=*/true, nullptr),
              ERR_SUCCESS);
    int numReversed = 0;
    for (Face const* face : faces) {
      FaceHist hist;
      ASSERT_EQ(generator.getFaceHistForId(face->getTag(), &hist), ERR_SUCCESS);
      // The keys are read back from the generator by the tag of the face.
      numReversed += hist.getKeys()[1] > hist.getKeys()[2];
    }
    // Equal tags would share an entry and make the count too small.
    EXPECT_EQ(getTags(faces).size(), static_cast<size_t>(test.numFaces));
    EXPECT_EQ(numReversed, test.numReversed);
  }
}

// The normal is -z, while the axes x and y taken in this order would give +z.
Owner<Geometry> makeLeftHandedSquare() {
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  Owner<Surface> plane(new Plane(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, -1), XYZ()));
  Envelope const square(UV(0, 0), UV(1, 1));
  EXPECT_TRUE(makeFaceForEnvelope(plane, geom.get(), &square));
  return geom;
}

// Along the middle from end to end: up the side of a cylinder, down a cone to the apex, where the boundary jumps in u, and
// on a plane whose normal points against its axes.
TEST(CreateFaceRegionsByCurvesTest, DividesOtherSurfaces) {
  // The plus turns the lambda into a function pointer, without which the list would have no common
  // type.
  for (auto const make : {+[] { return makeCylinder(); }, &makeConeSector, &makeLeftHandedSquare}) {
    Owner<Geometry> const geom = make();
    SCOPED_TRACE(getFace(*geom, 0)->surfaceType());
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    Face* const face = getFace(*geom, 0);
    // The loop is turned first and the envelope updated after it, because the corners read from it
    // below place the dividing line.
    if (!face->getFirstLoop()->isCCW()) face->getFirstLoop()->flipDir(/*pairwise=*/true);
    face->updateEnvelope(/*updateLoops=*/true);
    double corners[2][2];
    ASSERT_EQ(face->getEnvelopeCorners(corners), ERR_SUCCESS);
    double const middle = (corners[0][0] + corners[1][0]) / 2;
    XYZ low, high;
    face->evaluate(UV(middle, corners[0][1]), low);
    face->evaluate(UV(middle, corners[1][1]), high);
    OwnerArr<GCurve> curves;
    curves.append(new GLine(high, low));
    Arr<Face*> faces;
    ASSERT_EQ(createFaceRegionsbyCurves(curves, geom.get(), face, &faces, /*asFaceRegions=*/false, nullptr, nullptr,
                                        /*useCurveIndexAsId=*/true, nullptr),
              ERR_SUCCESS);
    ASSERT_EQ(faces.size(), 2);
    for (Face const* piece : faces) {
      // The line runs halfway between the ends in u, so both pieces must have half of the area.
      EXPECT_NEAR(piece->computeArea(/*allowNegative=*/true), face->computeArea(/*allowNegative=*/true) / 2, 1e-3);
      EXPECT_TRUE(piece->loopsOrientOk());
      EXPECT_TRUE(piece->validate(TessEpsCntrl(), nullptr));
    }
  }
}

// Projected onto a cylinder, a level line has more points to the angle in its middle than at its ends.
TEST(CreateFaceRegionsByCurvesTest, LevelLinesDivideCurvedFacades) {
  Owner<Geometry> const geom =
      makePatch(Owner<Surface>(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 20)), UV(0, 0), UV(2, 12));
  LocalGeomGenerator generator;
  geom->setCurGeomGenerator(&generator);
  OwnerArr<GCurve> curves;
  // Gives the point on the cylinder of radius 20 at an angle and a height.
  auto const at = [](double angle, double z) { return XYZ(20 * std::cos(angle), 20 * std::sin(angle), z); };
  curves.append(new GLine(at(0.5, -1), at(0.5, 13)));
  // This is a straight chord through the inside of the cylinder, not a curve on it. It reaches
  // 0.01 beyond the face on both sides, so its projection divides the whole width.
  curves.append(new GLine(at(-0.01, 3), at(2.01, 3)));
  Arr<Face*> faces;
  ASSERT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), &faces, /*asFaceRegions=*/false, nullptr,
                                      nullptr, /*useCurveIndexAsId=*/true, nullptr),
            ERR_SUCCESS);
  // Widths along the surface are 20 * 0.5 = 10 and 20 * 1.5 = 30, heights 3 and 9, which gives 30,
  // 90, 90 and 270.
  EXPECT_EQ(getSortedAreas(faces), (std::vector<double>{30, 90, 90, 270}));
}

// Half a cylinder, and nearly a whole turn that starts on the other half.
TEST(CreateFaceRegionsByCurvesTest, CurvesComeFromAnotherPeriod) {
  Owner<Geometry> const geom = makeCylinder();
  LocalGeomGenerator generator;
  geom->setCurGeomGenerator(&generator);
  OwnerArr<GCurve> curves;
  // The arc covers 6 of the 6.28 radians of a turn. Only its part on the face can divide it,
  // although the range begins at a negative angle.
  double const range[2] = {-2, 4};
  curves.append(new GArc(XYZ(0, 0, .5), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
  Arr<Face*> faces;
  ASSERT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), &faces, /*asFaceRegions=*/false, nullptr,
                                      nullptr, /*useCurveIndexAsId=*/true, nullptr),
            ERR_SUCCESS);
  ASSERT_EQ(faces.size(), 2);
  for (Face const* face : faces) {
    // Half a cylinder of radius 1 and height 1 has the area PI, and the arc at half the height
    // splits it evenly.
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), HALF_PI, 1e-2);
    EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));
  }
}

// Around a cylinder and part of the way back, where a line crosses both arcs beside the end of the second.
TEST(CreateFaceRegionsByCurvesTest, CutOverlapsBoundNothing) {
  Owner<Geometry> const geom =
      makePatch(Owner<Surface>(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2)), UV(0, 0), UV(4, 6));
  LocalGeomGenerator generator;
  geom->setCurGeomGenerator(&generator);
  OwnerArr<GCurve> curves;
  // The second arc has its y axis reversed, so its angles count the other way: it runs from 2.61
  // back to 0.39 over the first one.
  double const there[2] = {0, 2.61}, back[2] = {-2.61, -0.39};
  curves.append(new GArc(XYZ(0, 0, 4), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), there));
  curves.append(new GArc(XYZ(0, 0, 4), 2, XYZ(1, 0, 0), XYZ(0, -1, 0), back));
  // The line stands at the angle 0.425, just 0.035 before the end of the second arc, and crosses
  // the height 4 of both arcs on its way from 1 to 5.
  XYZ const foot(2 * std::cos(0.425), 2 * std::sin(0.425), 1);
  curves.append(new GLine(foot, foot + XYZ(0, 0, 4)));
  Arr<Face*> faces;
  ASSERT_EQ(createFaceRegionsbyCurves(curves, geom.get(), getFace(*geom, 0), &faces, /*asFaceRegions=*/false, nullptr,
                                      nullptr, /*useCurveIndexAsId=*/true, nullptr),
            ERR_SUCCESS);
  // The arcs stop at 2.61 of 4 and the line ends within the face, so nothing is cut off, and the
  // doubled stretch must not count as a region.
  EXPECT_EQ(faces.size(), 1);
}

// Each case expects its error, exactly one report and no faces.
TEST(CreateFaceRegionsByCurvesTest, RefusesBadInput) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Face* const face = getFace(*geom, 0);
  OwnerArr<GCurve> const lines = makeLines({{{1, 0}, {1, 2}}}), none;
  OwnerArr<GCurve> withNull = makeLines({{{1, 0}, {1, 2}}});
  withNull.append(nullptr);
  OwnerArr<GCurve> circle;
  double const fullTurn[2] = {0, TWO_PI};
  circle.append(new GArc(XYZ(1, 1, 0), .5, XYZ(1, 0, 0), XYZ(0, 1, 0), fullTurn));
  Arr<int> ids, twoIds;
  ids.append(7);
  twoIds.resize(2);
  struct {
    // These refer to the arrays above, which have to live as long as the table.
    OwnerArr<GCurve> const& curves;
    // Ids need one entry for each curve and exclude the use of the index: two ids do not fit the
    // single line, and one id fits but is refused together with useIndex.
    Arr<int> const* ids;
    bool useIndex;
    Err err;
    char const* report;
  } const cases[] = {
      {none, nullptr, false, ERR_BAD_ARGUMENTS, "Invalid input for createFaceRegionsbyCurves."},
      {circle, nullptr, false, ERR_BAD_ARGUMENTS, "no closed curves allowed."},
      {lines, &twoIds, false, ERR_BAD_ARGUMENTS, "Invalid Input"},
      {lines, &ids, true, ERR_BAD_ARGUMENTS, "Invalid Input"},
      {withNull, nullptr, false, ERR_FAILURE, "Invalid curve"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.report);
    // A new capture for each case keeps the count free of reports from the cases before, two of
    // which share their text.
    DbgReportCapture reports;
    Arr<Face*> faces;
    EXPECT_EQ(createFaceRegionsbyCurves(test.curves, geom.get(), face, &faces, false, nullptr, test.ids, test.useIndex,
                                        nullptr),
              test.err);
    EXPECT_EQ(reports.count(test.report), 1);
    EXPECT_TRUE(faces.empty());
  }
}

}
