/*
 * Checks how a face of a solid is split into a strip along its sides and an inner rest, by
 * comparing the areas of both pieces and the volume of the body with values worked out by hand. A
 * test builds a body, sets the distances of its walls in the offset helper, splits the face, hands
 * the pieces to the body and goes on with the inner piece. Distances count from the original
 * walls, so they may only grow from one split to the next. Patches without a solid around them use
 * planes through their edges as walls instead. Besides plain cuts the tests cover sides that
 * vanish or pass each other, holes, round sides, several contours and splits that are refused.
 */
#include "faceops/offsets/SplitFaceByOffsettingSideFaces.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Splits a face of a body, which then takes over the new ones.
class Splitter {
 public:
  // The initialisers depend on the order in which the members are declared: the body must be in
  // place before a face is looked up in it, and both before the helper gets their pointers. After
  // the move the parameter geom is empty, hence the use of m_geom.
  Splitter(Owner<Geometry> geom, int face, bool computeNow)
      : m_geom(std::move(geom)), m_face(getFace(*m_geom, face)), m_offsetter(m_face, m_geom.get(), false) {
    // A fatal ASSERT can't stand in a constructor, as it returns from the function, so a failed
    // init is only recorded and the test goes on.
    EXPECT_EQ(m_offsetter.init(/*sideFaces=*/nullptr, computeNow), ERR_SUCCESS);
  }

  // Sets a total distance, measured from the wall and not from the last cut. After a cut at 1,
  // move({3}, 2) therefore adds a strip that is 1 wide. Nothing is cut before the next split.
  void move(std::vector<int> const& sideFaces, double distance) {
    for (int i : sideFaces) EXPECT_EQ(m_offsetter.setFaceOffset(getFace(*m_geom, i), distance), ERR_SUCCESS);
  }

  // For splits that must leave the body alone: the original face stays the inner one, there is no
  // strip, and the number of faces and the volume are as before. Both pointers start with the
  // values expected afterwards.
  void expectRefusal(int numFaces, double volume) {
    Face *strip = nullptr, *inner = m_face;
    EXPECT_EQ(splitFaceByOffsettingSideFaces(m_face, m_offsetter, &strip, &inner), ERR_FAILURE);
    EXPECT_TRUE(!strip && inner == m_face);
    EXPECT_EQ(m_geom->getNumActiveFaces(), numFaces);
    expectSolid(*m_geom, volume);
  }

  // Splits with the distances set so far. A piece that doesn't exist counts as area 0, so an
  // expected 0 also covers a null pointer. If the split fails, the ASSERT leaves just this method,
  // and m_face keeps its old value.
  void expectAreas(double strip, double inner, double tol = 1e-9) {
    Face *newStrip = nullptr, *newInner = nullptr;
    ASSERT_EQ(splitFaceByOffsettingSideFaces(m_face, m_offsetter, &newStrip, &newInner), ERR_SUCCESS);
    // The pieces must belong to the body before a later expectSolid, or the body would lack the
    // face that was split.
    for (Face* face : {newStrip, newInner})
      if (face) m_geom->acquireFace(face);
    EXPECT_NEAR(newStrip ? newStrip->computeArea(/*allowNegative=*/true) : 0, strip, tol);
    EXPECT_NEAR(newInner ? newInner->computeArea(/*allowNegative=*/true) : 0, inner, tol);
    // The next split goes on with what is left. This is null once the strip has taken everything,
    // and then there is nothing more to cut.
    m_face = newInner;
  }

  // Must stay the first member: the other two point into the body, and since members are destroyed
  // in reverse order it also outlives the helper.
  Owner<Geometry> m_geom;
  Face* m_face;
  OffsetBoundaryBySideFaceHelper m_offsetter;
};

// The builders below put these two first, so that side i of an outline is face 2 + i.
constexpr int LOWER_FACE = 0, UPPER_FACE = 1;

TEST(SplitFaceByOffsettingSideFacesTest, StripsGrowWithTheirSides) {
  for (int face : {LOWER_FACE, UPPER_FACE}) {
    SCOPED_TRACE(face);
    Splitter box(makeBox({10, 8, 3}), face, /*computeNow=*/false);
    // All four sides move by 1, which leaves (10 - 2) * (8 - 2) = 48 of 80. Side 3 then goes from
    // 1 to 2 and takes a strip of 1 x 6 from the rest.
    box.move({2, 3, 4, 5}, 1);
    box.expectAreas(32, 48);
    box.move({3}, 2);
    box.expectAreas(6, 42);
    // A side can't go back behind the distance it has already reached.
    EXPECT_EQ(box.m_offsetter.setFaceOffset(getFace(*box.m_geom, 3), 1), ERR_BAD_ARGUMENTS);
    expectSolid(*box.m_geom, 240);
  }
}

TEST(SplitFaceByOffsettingSideFacesTest, SidesThatStayAreNotCut) {
  Splitter box(makeBox({10, 8, 3}), UPPER_FACE, /*computeNow=*/true);
  box.move({2}, 1);
  box.expectAreas(10, 70);
  // Side 2 had been cut at 1 and adds another 10 x 1. Side 3 starts from the edge and adds 2 x 6,
  // as the strip of side 2 already holds its corner.
  box.move({2, 3}, 2);
  box.expectAreas(10 + 2 * 6, 8 * 6);
  expectSolid(*box.m_geom, 240);
  // The increase lies below the tolerance. The split still succeeds, but the whole remaining face
  // comes back as the strip and the inner piece is null.
  box.move({2}, 2 + 1e-12);
  box.expectAreas(48, 0);  // without a change, but for rounding, nothing is cut
}

// With a height of 1. The walls follow the lower and the upper face.
Owner<Geometry> makeUprightBody(std::vector<UV> const& outline) {
  // Corner i lies at the bottom and corner n + i above it. The outline must run counterclockwise
  // for the faces to look outwards; the lower loop takes it backwards because that face looks
  // down. As the height is 1, the volume equals the area of the outline, which the tests make use
  // of.
  int const n = static_cast<int>(outline.size());
  std::vector<XYZ> corners;
  for (double z : {0, 1})
    for (UV const& uv : outline) corners.emplace_back(uv.u, uv.v, z);
  // Both faces start with one empty loop, which the [0] below relies on. They must come before the
  // walls to keep the indices 0 and 1.
  std::vector<CornerLoops> faces(2, {{}});
  for (int i = 0; i < n; ++i) {
    faces[LOWER_FACE][0].push_back(n - 1 - i);
    faces[UPPER_FACE][0].push_back(n + i);
    faces.push_back({{i, (i + 1) % n, n + (i + 1) % n, n + i}});
  }
  return makePolyhedron(corners, faces);
}

// The offset curves of all sides cross there, or run around nothing.
TEST(SplitFaceByOffsettingSideFacesTest, ArmsGoToTheStrip) {
  // In the first outline the part from x = 0 to 3 and y = -1 to 2 shrinks by 1.05 on each side to
  // 0.9 x 0.9 = 0.81, while the arms, being narrower than 2.1, vanish. In the second no part is
  // wider than 2 both ways except where offsets overlap, so nothing is left.
  struct {
    std::vector<UV> outline;
    double distance, area, inner;
  } const cases[] = {
      {{{0, -1}, {1, -1}, {1, -2}, {2, -2}, {2, -1}, {4, -1}, {4, 1}, {3, 1}, {3, 2}, {0, 2}}, 1.05, 12, 0.81},
      {{{0, -1}, {1, -1}, {1, -2}, {3, -2}, {3, 1}, {2, 1}, {2, 3}, {0, 3}}, 1.05, 12, 0},
  };
  for (auto const& test : cases) {
    // The result must not depend on whether a very thin strip was cut off before.
    for (bool const inSteps : {false, true}) {
      SCOPED_TRACE(testing::Message() << &test - cases << inSteps);
      Splitter body(makeUprightBody(test.outline), UPPER_FACE, /*computeNow=*/false);
      std::vector<int> walls(test.outline.size());
      std::iota(walls.begin(), walls.end(), 2);
      double rest = test.area;
      if (inSteps) {
        body.move(walls, 1e-3);
        // Both outlines have a perimeter of 16 and four more outer than inner corners. A strip of
        // width d thus covers 16 d - 4 d², which is 0.016 - 0.000004 for d = 0.001.
        rest -= 16 * 1e-3 - 4e-6;
        body.expectAreas(test.area - rest, rest);
      }
      body.move(walls, test.distance);
      body.expectAreas(rest - test.inner, test.inner);
      expectSolid(*body.m_geom, test.area);
    }
  }
}

TEST(SplitFaceByOffsettingSideFacesTest, SidesPassOthers) {
  // In the L-shaped outline, the end wall at x = 4 moves by 3 past the inner corner at x = 2. It
  // takes 3 x 2 from the lower arm and leaves 1 x 2 there plus the upper arm of 2 x 2, together 6.
  struct {
    std::vector<UV> outline;
    // One for each side, in the order of the outline. Beside an inner corner a strip may end at
    // the line of a neighbour that stays: with the corner at (3, 0.1) that line reaches x = 0 at a
    // height of 1/7, so the strip is a triangle of 3 * (1/7) / 2 = 3/14, although its side moves
    // by 1.
    std::vector<double> distances;
    double area, inner;  // negative: refused
  } const cases[] = {
      {{{0, 0}, {1, 0}, {1, 3}, {0, 3}}, {0, 0.75, 0, 0.75}, 3, 0},
      {{{0, -1}, {2, -1}, {2, -3}, {3, -3}, {3, 2}, {2, 2}, {2, 3}, {1, 3}, {1, 1}, {0, 1}},
       {0, 0, 0, 1.25, 1.25, 1.25, 0, 0, 0, 1.25},
       11,
       0.875},
      {{{0.2, 1.9}, {-0.8, 4.1}, {-0.5, 1.2}, {-1.2, -3.1}, {2.2, -2}},
       std::vector<double>(5, 0.57),
       10.11,
       2.87221935138},
      {{{0, 3}, {1, 1}, {2, 1}, {8, 0}, {5, 2}, {6, 8}}, std::vector<double>(6, 1.75), 25, 0.51926682520},
      {{{0, 0}, {10, 0}, {10, 6.1}, {6, 6.1}, {6, 6}, {0, 6}}, {0, 0, 1, 0, 0, 0}, 60.4, 56.4},
      {{{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}}, {0, 3, 0, 0, 0, 0}, 12, 6},
      {{{0, 0}, {9.8, 0}, {10, 0.2}, {10, 6}, {5, 4}, {0, 6}}, {0, 0, 1, 1.5, 0, 0}, 49.98, 39.36905223144},
      {{{0, 0}, {3, 0}, {10, 0}, {10, 10}, {0, 10}}, {1, 0, 0, 0, 0}, 100, 97},
      {{{0, 0}, {3, 0.1}, {10, 0}, {10, 10}, {0, 10}}, {1, 0, 0, 0, 0}, 99.5, 99.5 - 3 / 14.0},
      {{{0, 0}, {3, -0.1}, {10, 0}, {10, 10}, {0, 10}}, {1, 0, 0, 0, 0}, 100.5, 91.6611126535},
      {{{0, 0}, {4.5, 2}, {5.5, 2}, {10, 0}, {10, 10}, {0, 10}}, {0, 1, 0, 0, 0, 0}, 89, 89 - 1 / 9.0},
      {{{0, 3}, {5, 3}, {5, 2}, {9, 2}, {9, 8}, {5, 8}, {5, 7}, {0, 7}}, {2, 2, 3, 1, 4, 3, 1, 3}, 44, 2},
      {{{0, 3}, {5, 3}, {5, 4}, {7, 4}, {7, 7}, {5, 7}, {5, 8}, {0, 8}}, {0, 2, 2, 0, 0, 0, 2, 2}, 31, -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Splitter body(makeUprightBody(test.outline), UPPER_FACE, /*computeNow=*/true);
    for (int i = 0; i < static_cast<int>(test.distances.size()); ++i) body.move({2 + i}, test.distances[i]);
    if (test.inner < 0) {
      // The number of faces is that of the walls plus the lower and the upper one.
      body.expectRefusal(static_cast<int>(test.outline.size()) + 2, test.area);
      continue;
    }
    body.expectAreas(test.area - test.inner, test.inner);
    expectSolid(*body.m_geom, test.area);
  }
}

// Where their strips end the offset boundary has a step, which the next one goes on from.
TEST(SplitFaceByOffsettingSideFacesTest, SidesInOneLineMoveOn) {
  // The first two sides lie in one line but move by 1 and 0.5. The rest is 2 x 8 left of x = 3 and
  // 6 x 8.5 right of it, together 67. The second round leaves 1.5 x 7 + 5.5 x 7.75 = 53.125, with
  // the step still at x = 3.
  Splitter plate(makeUprightBody({{0, 0}, {3, 0}, {10, 0}, {10, 10}, {0, 10}}), UPPER_FACE, /*computeNow=*/true);
  plate.move({2, 4, 5, 6}, 1);
  plate.move({3}, 0.5);
  plate.expectAreas(33, 67);
  plate.move({2, 4, 5, 6}, 1.5);
  plate.move({3}, 0.75);
  plate.expectAreas(13.875, 53.125);
  expectSolid(*plate.m_geom, 100);

  // So they do where the corner was rounded, or lies some millimetres beside the line.
  for (double const besideLine : {0.0005, 0.003, 0.02, -0.02}) {
    SCOPED_TRACE(besideLine);
    // Moving the corner inwards by besideLine cuts off a triangle with a base of 10, hence the
    // factor 5. A negative value adds one.
    double const area = 100 - 5 * besideLine;
    Splitter rounded(makeUprightBody({{0, 0}, {3, besideLine}, {10, 0}, {10, 10}, {0, 10}}), UPPER_FACE,
                     /*computeNow=*/true);
    // Each round adds 1/3 along the side of length 3 and 1/10 along that of length 7, which makes
    // 1 + 0.7 = 1.7. The tolerance takes up the slight tilt of the sides.
    for (int i : {1, 2, 3}) {
      rounded.move({2}, i / 3.0);
      rounded.move({3}, i / 10.0);
      rounded.expectAreas(1.7, area - i * 1.7, 5e-3);
    }
    expectSolid(*rounded.m_geom, area);
  }
}

// Of the slanted side 0.002 are left.
TEST(SplitFaceByOffsettingSideFacesTest, SidesThatHaveAlmostVanished) {
  // When the slanted side and its neighbours move by 1, the legs of the cut corner shrink by 2 -
  // sqrt(2), from 0.5872 to about 0.0014. That makes a slanted side of 0.002, which must not be
  // dropped.
  double const slant = 0.5872, rest = slant - (2 - std::sqrt(2)), area = 16 - slant * slant / 2;
  for (double const lowerSide : {1, 0}) {
    SCOPED_TRACE(lowerSide);
    Splitter body(makeUprightBody({{0, 0}, {4, 0}, {4, 4 - slant}, {4 - slant, 4}, {0, 4}}), UPPER_FACE,
                  /*computeNow=*/lowerSide == 0);
    body.move({3, 4, 5, 6}, 1);
    body.move({2}, lowerSide);
    // The rest is 2 wide and 3 - lowerSide high, less the tiny triangle at the slanted corner.
    double const inner = 2 * (3 - lowerSide) - rest * rest / 2;
    body.expectAreas(area - inner, inner);
  }

  // What is left is smaller than the vertex tolerance.
  Splitter gable(makeUprightBody({{0, 0}, {8, 0}, {4, 3}}), LOWER_FACE, /*computeNow=*/true);
  // The triangle has an area of 12 and a perimeter of 18, so its inscribed circle has the radius 2
  // * 12 / 18 = 4/3. Stopping 4e-5 short of that leaves a triangle scaled by 3e-5, whose longest
  // side is 0.00024. It counts as nothing, and the strip gets the whole face.
  gable.move({2, 3, 4}, 4 / 3.0 - 4e-5);
  gable.expectAreas(12, 0, 1e-6);
}

// Two squares with a neck between them.
TEST(SplitFaceByOffsettingSideFacesTest, FacesWhoseInsideFallsApartStayAsTheyAre) {
  std::vector<UV> const outline = {{0, 0},  {4, 0}, {4, 1}, {6, 1}, {6, 0}, {10, 0},
                                   {10, 4}, {6, 4}, {6, 3}, {4, 3}, {4, 4}, {0, 4}};
  // The neck is 2 high. At 1 its offset sides just meet, at 1.25 they have passed each other; in
  // both cases the squares are left as two separate parts.
  for (double const distance : {1.0, 1.25}) {
    for (double const difference : {0.0, 0.25}) {
      SCOPED_TRACE(testing::Message() << distance << " and " << distance + difference);
      Splitter body(makeUprightBody(outline), UPPER_FACE, /*computeNow=*/false);
      // Side 5 is the right wall of the second square. Moving it farther makes the two remaining
      // parts unequal, which must not change the outcome.
      for (int i = 0; i < 12; ++i) body.move({2 + i}, distance + (i == 5 ? difference : 0));
      body.expectRefusal(14, 36);
    }
  }
}

// With a height of 1. The walls follow the lower and the upper face.
Owner<Geometry> extrude(std::vector<CurveLoop const*> const& loops) {
  // The loops passed in stay untouched, since only the copies get tags. The tags count on across
  // the loops, so that no two curves share one.
  OwnerArr<CurveLoop> copies;
  int tag = 0;
  for (CurveLoop const* loop : loops) {
    copies.append(loop->copy(/*keepTags=*/false));
    for (Owner<GCurve> const& curve : copies[copies.size() - 1]->getCurves()) curve->setTag(tag++);
  }
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  EXPECT_EQ(geom->extrudeCurveLoops(copies, XYZ(0, 0, 1), 1, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  return geom;
}

// Runs counterclockwise from start to end, in radians from the x axis, in a plane parallel to xy.
// The callers append the new arc to a loop at once.
GArc* makeArc(XYZ const& centre, double radius, double start, double end) {
  double const range[2] = {start, end};
  return new GArc(centre, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
}

// The trimmed loop runs around nothing, but something is left on either side of it.
TEST(SplitFaceByOffsettingSideFacesTest, RoundSidesThatLeaveTwoParts) {
  // The radius is chosen so that the arc spans exactly the 5.25 between the last and the first
  // corner: half the chord is 2.625 = radius * sin(halfAngle). The arc sags below its ends and so
  // narrows the space beneath.
  double const halfAngle = 0.762, radius = 2.625 / std::sin(halfAngle);
  XYZ const centre(2.625, 4.15 + radius * std::cos(halfAngle), 0);
  std::vector<XYZ> const corners = {{5.25, 4.15, 0}, {5.25, 0, 0},    {9.65, 0, 0}, {9.65, 4.5, 0},
                                    {13.8, 4.5, 0},  {13.8, 5.85, 0}, {0, 5.85, 0}, {0, 4.15, 0}};
  CurveLoop outline(/*open=*/false);
  outline.append(makeArc(centre, radius, 1.5 * PI - halfAngle, 1.5 * PI + halfAngle));
  for (std::size_t i = 1; i < corners.size(); ++i) outline.append(new GLine(corners[i - 1], corners[i]));
  Owner<Geometry> geom = extrude({&outline});
  double volume = 0;
  ASSERT_EQ(geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  Splitter body(std::move(geom), 0, /*computeNow=*/false);
  body.move({2, 3, 4, 5, 6, 7, 8, 9}, 1);
  // Eight curves make eight walls, plus the two ends. The volume was measured beforehand because
  // the outline has a round side.
  body.expectRefusal(10, volume);
}

// Within one of them, the strip ends.
TEST(SplitFaceByOffsettingSideFacesTest, PlatesWithRoundHoles) {
  constexpr double RADIUS = 0.93, AREA = PI * RADIUS * RADIUS;
  std::vector<XYZ> const corners = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
  CurveLoop outline(/*open=*/false), holes[2] = {CurveLoop(/*open=*/false), CurveLoop(/*open=*/false)};
  for (std::size_t i = 1; i < corners.size(); ++i) outline.append(new GLine(corners[i - 1], corners[i]));
  // Two half circles form a hole. The flip makes it run against the outline, as a hole must.
  for (int i : {0, 1}) {
    for (double start : {0., PI}) holes[i].append(makeArc(XYZ(4 + 4 * i, 5, 0), RADIUS, start, start + PI));
    holes[i].flip();
  }
  Splitter plate(extrude({&outline, &holes[0], &holes[1]}), UPPER_FACE, /*computeNow=*/true);
  // The right side moves from x = 10 to x = 8, right through the centre of the second hole. Half
  // of that hole falls to the strip, while the inner piece loses the other half and the whole
  // first hole.
  plate.move({3}, 2);
  plate.expectAreas(20 - AREA / 2, 80 - AREA * 1.5, 1e-2);
}

// Their offset curves no longer meet.
TEST(SplitFaceByOffsettingSideFacesTest, RoundSidesThatLeaveTheirNeighbours) {
  struct {
    std::vector<double> distances;
    double inner;
  } const cases[] = {{{1, 0, 0, 0}, 14.6257}, {{1, 0.25, 0.25, 0}, 12.4732}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.inner);
    CurveLoop arch(/*open=*/false);
    // The arc runs from (4, 4) to (0, 4) around (2, 2). Moved by 1 its radius falls to about 1.83,
    // less than the 2 to either wall, so it no longer reaches the lines at x = 0 and x = 4.
    arch.append(makeArc(XYZ(2, 2, 0), std::sqrt(8), 0.25 * PI, 0.75 * PI));
    arch.append(new GLine(XYZ(0, 4, 0), XYZ(0, 0, 0)));
    arch.append(new GLine(XYZ(0, 0, 0), XYZ(4, 0, 0)));
    arch.append(new GLine(XYZ(4, 0, 0), XYZ(4, 4, 0)));
    Splitter room(extrude({&arch}), 0, /*computeNow=*/true);
    for (int i = 0; i < 4; ++i) room.move({2 + i}, test.distances[i]);
    room.expectAreas(12 + 2 * PI - test.inner, test.inner, 1e-3);
  }

  // A straight side that goes on as a round one, which moves less.
  CurveLoop apse(/*open=*/false);
  apse.append(new GLine(XYZ(0, 0, 0), XYZ(10, 0, 0)));
  apse.append(makeArc(XYZ(10, 4, 0), 4, -PI / 2, PI / 2));
  apse.append(new GLine(XYZ(10, 8, 0), XYZ(0, 8, 0)));
  apse.append(new GLine(XYZ(0, 8, 0), XYZ(0, 0, 0)));
  Splitter church(extrude({&apse}), 0, /*computeNow=*/true);
  // The lower line moves to y = 3 and meets the arc, now with radius 3 around (10, 4), beyond x =
  // 10. Left of that there remain 9 x 4 = 36, and right of it about 10.012 of the half circle.
  church.move({2}, 3);
  church.move({3, 4, 5}, 1);
  church.expectAreas(80 + 8 * PI - 46.0121, 46.0121, 1e-2);

  // The offset curves meet equally far on either side of the corner. The strip ends at the corner or beyond, not before.
  for (int side : {2, 4}) {
    SCOPED_TRACE(side);
    // The line moved by 0.05 meets the unmoved arc of radius 4 at this angle from the corner.
    // Between them lies beyond, about 0.021, which is half of a circular segment.
    double const angle = std::acos(1 - 0.05 / 4), beyond = 8 * (angle - std::sin(angle) * std::cos(angle));
    double const strip = 10 * 0.05 + beyond / 2;
    Splitter chapel(extrude({&apse}), 0, /*computeNow=*/true);
    chapel.move({side}, 0.05);
    // The expected value lies midway and the tolerance is half of beyond. Anything from a strip
    // that ends at the corner to one that runs up to the arc is thus accepted, but not one that
    // ends earlier.
    chapel.expectAreas(strip, 80 + 8 * PI - strip, beyond / 2 + 1e-3);
  }

  // With a rounded radius the sides cross beside their corners: 3 mm off, or hardly more than the tolerance.
  for (double const trace : {1e-5, 5e-9}) {
    // The arc starts trace below the end of the line, and the two cross about sqrt(trace) beside
    // it: 0.0032 for 1e-5 and 0.00007 for 5e-9. A tiny error in the radius is thus magnified along
    // the side.
    SCOPED_TRACE(trace);
    CurveLoop slot(/*open=*/false);
    slot.append(new GLine(XYZ(0, 0, 0), XYZ(10, 0, 0)));
    slot.append(makeArc(XYZ(10, 0.5, 0), 0.5 + trace, -PI / 2, PI / 2));
    slot.append(new GLine(XYZ(10, 1, 0), XYZ(0, 1, 0)));
    slot.append(makeArc(XYZ(0, 0.5, 0), 0.5 + trace, PI / 2, 3 * PI / 2));
    Splitter rounded(extrude({&slot}), 0, /*computeNow=*/true);
    rounded.move({2}, 0.1);
    // The strip must end at the corners, as 10 x 0.1. Running on into the half circles would add
    // some 0.02 at either end, far more than the tolerance.
    rounded.expectAreas(1, 9 + PI / 4, 1e-3);
  }

  // The circles of radius 5 around x = 4 and x = -4 cross at (0, 3) and (0, -3). Each contributes
  // a sector of 25 * (PI - corner) and a triangle of 12 between its centre and the crossings.
  double const corner = std::atan2(3, 4), area = 2 * (25 * (PI - corner) + 12);
  CurveLoop circles(/*open=*/false);
  circles.append(makeArc(XYZ(4, 0, 0), 5, corner - PI, PI - corner));
  circles.append(makeArc(XYZ(-4, 0, 0), 5, corner, 2 * PI - corner));
  Splitter hall(extrude({&circles}), 0, /*computeNow=*/true);
  // The radii shrink to 3.5, together less than the 8 between the centres, so the offset circles
  // don't touch. The rest is still one piece, and larger than the two circles of about 77 alone.
  hall.move({2, 3}, 1.5);
  hall.expectAreas(area - 83, 83, 0.5);
}

// Their offset curves run on past the edges.
TEST(SplitFaceByOffsettingSideFacesTest, EllipticSides) {
  CurveLoop ellipse(/*open=*/false);
  for (double start : {0., PI}) {
    double const range[2] = {start, start + PI};
    ellipse.append(new GEllipse(XYZ(), 5, 3, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
  }
  Splitter room(extrude({&ellipse}), UPPER_FACE, /*computeNow=*/true);
  // The area within an offset of d is that of the ellipse less its perimeter times d plus PI * d²:
  // 47.124 - 25.527 * 0.25 + 0.196 = 40.94.
  room.move({2, 3}, 0.25);
  room.expectAreas(15 * PI - 40.9387, 40.9387, 1e-2);

  CurveLoop half(/*open=*/false);
  // A copy, because the loop of the first room keeps its own curve. The line then closes the upper
  // half from left to right.
  half.append(ellipse.getCurves()[0]->copy().release());
  half.append(new GLine(XYZ(-5, 0, 0), XYZ(5, 0, 0)));
  Splitter apse(extrude({&half}), UPPER_FACE, /*computeNow=*/true);
  apse.move({2, 3}, 0.25);
  apse.expectAreas(7.5 * PI - 18.0976, 18.0976, 1e-2);
}

// The offset curve of the arc crosses its neighbours twice, close to each other.
TEST(SplitFaceByOffsettingSideFacesTest, RoundInnerCorners) {
  TaggedSolid body = makeSolid(
      "prism 0 0 1 7 line 0 0 0 line 10 0 0 line 10 4 0 arc 5 4 0 4.2928932188 4.2928932188 0 line 4 5 0 line 4 10 0 "
      "line 0 10 0");
  Splitter corner(std::move(body.m_geom), UPPER_FACE, /*computeNow=*/true);
  // The arms are 4 wide and vanish, as 2 * 2.01 is more than that. The arc grows to a radius of
  // 3.01 around (5, 5), while the offset outer sides lie 2.99 from there, so it crosses each of
  // them twice within a short stretch. The rest lies between the arc and the outer corner.
  corner.move({2, 3, 4, 5, 6, 7, 8}, 2.01);
  corner.expectAreas(64 + 1 - PI / 4 - 1.8336, 1.8336, 1e-3);
}

// Sides beside the spikes vanish together, though one of them still bounds what is left.
TEST(SplitFaceByOffsettingSideFacesTest, FacesWithSpikes) {
  // The first two cases share one outline. In the second the side from (5, 5) to (2, 5) moves only
  // 0.25, so more is left.
  struct {
    std::vector<UV> outline;
    std::vector<double> distances;
    double area, inner;
  } const cases[] = {
      {{{5, 8}, {5, 5}, {2, 5}, {6, 1}}, {0.5, 0.5, 0.5, 0.5}, 7.5, 1.8645021700},
      {{{5, 8}, {5, 5}, {2, 5}, {6, 1}}, {0.5, 0.25, 0.5, 0.5}, 7.5, 2.3382421209},
      {{{8, 0}, {6, 5}, {1, 8}, {3, 5}, {1, 1}}, {1.5, 1.5, 1.5, 1.5, 1.5}, 27, 3.0266299233},
      {{{1, 8}, {3, 5}, {9, 5}, {3, 6}}, {1.5, 0, 0, 0}, 4, 1.6515649076},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Splitter body(makeUprightBody(test.outline), UPPER_FACE, /*computeNow=*/true);
    for (int i = 0; i < static_cast<int>(test.distances.size()); ++i) body.move({2 + i}, test.distances[i]);
    body.expectAreas(test.area - test.inner, test.inner, 1e-6);
    expectSolid(*body.m_geom, test.area);
  }
}

// At the inner corner the neighbour's offset grows by as much as the side moves.
TEST(SplitFaceByOffsettingSideFacesTest, SmallStepsPastAnInnerCorner) {
  std::vector<UV> const outline = {{0, 0}, {10, 0}, {10, 10}, {5, 10}, {5, 5}, {0, 5}};
  for (double step : {1.0, 2e-3, 2e-4}) {
    SCOPED_TRACE(step);
    Splitter body(makeUprightBody(outline), UPPER_FACE, /*computeNow=*/false);
    body.move({2, 3, 4, 5, 6, 7}, 1);
    body.expectAreas(36, 39);
    // The side at x = 5 goes on from x = 6 while the others stay. Its strip reaches from y = 4 to
    // y = 9, as the neighbour had moved down by 1, hence 5 * step.
    body.move({5}, 1 + step);
    body.expectAreas(5 * step, 39 - 5 * step);
    expectSolid(*body.m_geom, 75);
  }
}

TEST(SplitFaceByOffsettingSideFacesTest, RoundSides) {
  // The ends of the cylinder, bounded by its two half walls. The radius falls from 1 to 0.5, which
  // leaves a quarter of the area.
  for (int face : {2, 3}) {
    Splitter cylinder(makeCylinder(), face, /*computeNow=*/true);
    cylinder.move({0, 1}, 0.5);
    cylinder.expectAreas(0.75 * PI, 0.25 * PI, 1e-3);
  }
}

// A plate of 10 x 10 x 1 with holes. The walls follow the lower and the upper face, the outer ones first.
Owner<Geometry> makePlate(std::vector<std::vector<UV>> const& holes) {
  // The corners of the loops follow each other, first those below, then those above at a distance
  // of n. A hole must run clockwise for its walls to look into it. A further outline beside the
  // plate works too, if it runs counterclockwise.
  std::vector<std::vector<UV>> loops = {makeRectangle({0, 0}, {10, 10})};
  loops.insert(loops.end(), holes.begin(), holes.end());
  std::vector<XYZ> corners;
  for (double z : {0, 1})
    for (std::vector<UV> const& loop : loops)
      for (UV const& uv : loop) corners.emplace_back(uv.u, uv.v, z);
  int const n = static_cast<int>(corners.size()) / 2;
  std::vector<CornerLoops> faces(2);
  int first = 0;
  for (std::vector<UV> const& loop : loops) {
    int const end = first + static_cast<int>(loop.size());
    std::vector<int> lower, upper;
    for (int i = first; i < end; ++i) {
      lower.insert(lower.begin(), i);
      upper.push_back(n + i);
      // The last wall of a loop goes back to the first corner of that loop, not to that of the
      // whole list.
      int const next = i + 1 < end ? i + 1 : first;
      faces.push_back({{i, next, n + next, n + i}});
    }
    faces[LOWER_FACE].push_back(lower);
    faces[UPPER_FACE].push_back(upper);
    first = end;
  }
  return makePolyhedron(corners, faces);
}

// inner: what the strips leave; negative: they can't be cut, and all goes to the strip or stays inside.
void expectInner(Splitter& plate, double area, double inner, bool goesToStrip) {
  // A strip that can't be cut off still yields one new piece, despite the error, and the body has
  // to take it over to stay closed. In that case m_face isn't updated, so no further split may
  // follow.
  if (inner >= 0) {
    plate.expectAreas(area - inner, inner);
  } else {
    Face *strip = nullptr, *rest = nullptr;
    EXPECT_EQ(splitFaceByOffsettingSideFaces(plate.m_face, plate.m_offsetter, &strip, &rest), ERR_FAILURE);
    ASSERT_EQ(strip != nullptr, goesToStrip);
    ASSERT_EQ(rest != nullptr, !goesToStrip);
    plate.m_geom->acquireFace(strip ? strip : rest);
  }
  expectSolid(*plate.m_geom, area);
}

// The outline comes first.
TEST(SplitFaceByOffsettingSideFacesTest, OnlyTheFirstClosedLoopCuts) {
  std::vector<UV> const hole = makeHole({2, 2}, {4, 4}), otherHole = makeHole({6, 6}, {8, 8});
  // With the outline and the holes moved by 0.5, just the outline cuts, so that the hole in 81 - 4
  // keeps its size. When the holes move alone, the first one cuts and grows to 3 x 3, while the
  // second still counts 2 x 2: 100 - 9 - 4.
  struct {
    char const* name;
    std::vector<std::vector<UV>> holes;
    double ofOutline, ofHoles;
    double inner;
  } const cases[] = {
      {"all sides", {hole}, 0.5, 0.5, 81 - 4},
      {"two holes", {hole, otherHole}, 0.5, 0.5, 81 - 8},
      {"holes alone", {hole, otherHole}, 0, 0.5, 100 - 9 - 4},
      {"outline alone", {hole, otherHole}, 0.5, 0, 81 - 8},
      {"hole within the strip", {makeHole({1, 3}, {2, 4})}, 3, 0.25, 16},
      {"strips that end together", {makeHole({1, 3}, {2, 4})}, 3, 1, 16},
      {"hole across the strip's end", {makeHole({1, 3}, {4, 6})}, 3, 0.25, -1},
      {"strips that meet", {makeHole({1, 3}, {4, 6})}, 0.75, 0.75, 72.25 - 9},
      {"strips past each other", {makeHole({1, 1}, {9, 9})}, 0.75, 0.75, 72.25 - 64},
      {"nothing within the outline", {hole}, 6, 0.5, 0},
      {"hole beyond the outline", {makeHole({3, 3}, {7, 7})}, 0.5, 4, 81 - 16},
      {"hole up to the outline", {makeHole({3, 3}, {7, 7})}, 1, 3, 64 - 16},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    double area = 100;
    // Corners 0 and 2 lie opposite each other, and the holes here are squares.
    for (std::vector<UV> const& corners : test.holes) area -= std::pow(corners[2].u - corners[0].u, 2);
    Splitter plate(makePlate(test.holes), UPPER_FACE, /*computeNow=*/false);
    plate.move({2, 3, 4, 5}, test.ofOutline);
    for (int i = 0; i < 4 * static_cast<int>(test.holes.size()); ++i) plate.move({6 + i}, test.ofHoles);
    expectInner(plate, area, test.inner, /*goesToStrip=*/true);
  }
}

// A strip that the first cut left beside the hole goes with the next closed one.
TEST(SplitFaceByOffsettingSideFacesTest, StripsOfPlatesGrow) {
  Splitter plate(makePlate({makeHole({4, 4}, {6, 6})}), UPPER_FACE, /*computeNow=*/true);
  plate.move({2, 3, 4, 5, 6, 7, 8, 9}, 0.5);
  plate.expectAreas(19, 77);
  plate.move({2}, 1);
  plate.expectAreas(4.5, 72.5);
  // The earlier 0.5 around the hole was set but never cut. The strip now covers both steps at
  // once, 4 x 4 - 2 x 2 = 12.
  plate.move({6, 7, 8, 9}, 1);
  plate.expectAreas(12, 60.5);
  plate.move({6}, 1.5);
  plate.expectAreas(2, 58.5);
  expectSolid(*plate.m_geom, 96);

  Splitter uncut(makePlate({makeHole({4, 4}, {6, 6})}), UPPER_FACE, /*computeNow=*/true);
  uncut.move({2, 3, 4, 5, 6, 7, 8, 9}, 0.5);
  uncut.expectAreas(19, 77);
  // Here just one side of the hole moves on while the first strip around it is still uncut. The
  // single side makes no closed loop that could take that strip along, so the split fails.
  uncut.move({6}, 1);
  expectInner(uncut, 96, -1, /*goesToStrip=*/true);

  // The second rectangle lies outside the plate and forms a contour of its own. It shrinks from 4
  // x 10 to 3 x 9, and must not change the outcome at the hole.
  Splitter besideAnother(makePlate({makeHole({4, 4}, {6, 6}), makeRectangle({12, 0}, {16, 10})}), UPPER_FACE,
                         /*computeNow=*/true);
  besideAnother.move({2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13}, 0.5);
  besideAnother.expectAreas(19 + 13, 77 + 27);
  besideAnother.move({6}, 1);
  expectInner(besideAnother, 96 + 40, -1, /*goesToStrip=*/true);
}

TEST(SplitFaceByOffsettingSideFacesTest, SidesOfPlatesMoveAlone) {
  // Open cuts may combine with others: "beside a whole hole" loses 10 x 1 along the lower side and
  // also the ring of 3 x 3 - 2 x 2 around the hole, 96 - 10 - 5 = 81. In "past a hole" the strip
  // of 2.5 x 3 runs over the second hole, whose area of 1 isn't counted twice: 96 - 10 - 6.5 =
  // 79.5.
  struct {
    char const* name;
    std::vector<std::vector<UV>> holes;
    std::vector<std::pair<int, double>> moves;  // 2 to 5: the outline from below, 6 to 9: the first hole from the left
    double inner;
  } const cases[] = {
      {"into the strip of another", {makeHole({4, 1}, {6, 2})}, {{2, 3}, {6, 1}}, 70},
      {"along the cut of another", {makeHole({9, 1}, {9.5, 3.5})}, {{2, 1}, {4, 0.5}, {5, 1}, {8, 1}}, -1},
      {"to where others have cut", {makeHole({2, 5}, {9, 6})}, {{2, 2}, {4, 5}, {6, 3}, {7, 5}, {8, 3}}, -1},
      {"past the outline", {makeHole({2, 5}, {9, 7})}, {{4, 2}, {5, 2}, {6, 2}, {7, 2}, {8, 2}}, 40},
      {"past a hole", {makeHole({6, 1}, {7, 4}), makeHole({8, 2}, {9, 3})}, {{5, 1}, {8, 2.5}}, 79.5},
      {"beside one in its line", {{{3, 3}, {3, 7}, {7, 7}, {7, 3}, {5, 3}}}, {{10, 1}}, 82},
      {"beside a whole hole", {makeHole({4, 4}, {6, 6})}, {{2, 1}, {6, 0.5}, {7, 0.5}, {8, 0.5}, {9, 0.5}}, 81},
      {"beside a hole in the line of search",
       {makeHole({3.14159, 3.14159}, {6.85841, 6.85841})},
       {{2, 1}},
       90 - 3.71682 * 3.71682},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    double area = 100;
    // Corners 0 and 2 are opposite ones even in the hole with a fifth corner, which comes last and
    // lies on a side.
    for (std::vector<UV> const& hole : test.holes) area -= (hole[2].u - hole[0].u) * (hole[2].v - hole[0].v);
    Splitter plate(makePlate(test.holes), UPPER_FACE, /*computeNow=*/true);
    for (auto const& [side, distance] : test.moves) plate.move({side}, distance);
    expectInner(plate, area, test.inner, /*goesToStrip=*/false);
  }
}

// The narrow strip ends where the half circle begins.
TEST(SplitFaceByOffsettingSideFacesTest, PlatesWithRoundSides) {
  TaggedSolid body = makeSolid(
      "difference prism 0 0 1 4 line 0 0 0 arc 10 0 0 14 4 0 line 10 8 0 line 0 8 0 "
      "cylinder 6 3 -1 0 0 1 1 0 0 0.5 3");
  Splitter plate(std::move(body.m_geom), LOWER_FACE, /*computeNow=*/true);
  plate.move({2}, 0.05);
  // The half circle adds 8 PI and the drilled hole takes away 0.25 PI. The tolerance would also
  // admit the piece of about 0.021 beyond the corner.
  plate.expectAreas(0.5, 80 + 7.75 * PI - 0.5, 0.03);
}

TEST(SplitFaceByOffsettingSideFacesTest, SidesThatMoveOnBeyondTheFace) {
  Splitter plate(makePlate({makeHole({1, 4}, {2, 6})}), UPPER_FACE, /*computeNow=*/true);
  plate.move({6}, 1);
  plate.expectAreas(2, 96);
  // At 1 the side had already reached the outline at x = 0. Moving farther finds nothing to cut,
  // and the face stays inside as a whole, with no strip.
  plate.move({6}, 1.5);
  plate.expectAreas(0, 96);
  plate.move({3}, 1);
  plate.expectAreas(10, 86);

  // The bay is less deep than its sides move.
  std::vector<UV> const withBay = {{0, 0}, {4, 0}, {4, -2}, {6, -2}, {6, 0}, {10, 0}, {10, 8}, {0, 8}};
  Splitter room(makeUprightBody(withBay), UPPER_FACE, /*computeNow=*/true);
  double last = 84;
  int side = 4;
  // The bottom of the bay moves up to y = 1 and takes 6. The bay's left wall then finds nothing to
  // cut by itself, but its offset reaches x = 7, so the lower left side next takes 12 + 7 = 19.
  // The last two sides lie within strips already cut, and 4 x 2 = 8 stays.
  for (double const inner : {78, 78, 59, 44, 23, 8, 8, 8}) {
    SCOPED_TRACE(side);
    room.move({side}, 3);
    room.expectAreas(last - inner, inner);
    last = inner;
    // Goes round against the order of the outline: 4, 3, 2, then 9 down to 5.
    side = side > 2 ? side - 1 : 9;
  }
}

// A plane through each side of a face about the z axis.
crs::Map<Edge const*, Face*> makeWalls(Face const* face, OwnerArr<Face>* walls) {
  // Stands in for the walls of a solid where there is just a single face. The planes contain the
  // direction of the edge and that from the axis to its middle, so the middle of an edge must not
  // lie on the axis. The array owns the walls and has to outlive the map, which only points to
  // them.
  crs::Map<Edge const*, Face*> sideFaces;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    XYZ middle, dir, outwards;
    EXPECT_EQ(it.data()->evalxyz(0.5, face, middle, dir, nullptr), ERR_SUCCESS);
    vecCross(dir, XYZ(middle.x, middle.y, 0), outwards);
    walls->append(new Face(/*hist=*/nullptr, new Plane(outwards, middle), /*geom=*/nullptr, /*normalFlipped=*/false));
    sideFaces[it.data()] = (*walls)[walls->size() - 1];
  }
  return sideFaces;
}

// The cuts run beside their offset curves, on a large face farther than two cuts may lie apart.
TEST(SplitFaceByOffsettingSideFacesTest, SidesOfRoundFacesMoveAlone) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The distances and strips are taken step by step, and a later step cuts what the earlier ones
  // left.
  struct Step {
    std::vector<int> sides;
    double distance, strip;
  };
  struct {
    char const* name;
    Surface* surface;
    UV low, high;
    std::vector<Step> steps;
  } const cases[] = {
      {"cone", new ConeSurf(x, y, z, XYZ(), 1), {0, 3.5}, {0.6, 8.5}, {{{1}, 0.14, 0.14 * 5}}},
      {"large cone", new ConeSurf(x, y, z, XYZ(), 1.1), {0, 80}, {0.6, 170}, {{{0}, 3, 294.6}, {{1}, 2.5, 208.5}}},
      {"cuts that almost meet", new CylSurf(x, y, z, XYZ(), 5), {0, 0}, {2, 4}, {{{0, 2}, 1.999, 39.98}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    // The patch takes over the surface from the table, so a case can be run only once.
    Owner<Geometry> const geom = makePatch(Owner<Surface>(test.surface), test.low, test.high);
    Face* face = getFace(*geom, 0);
    OwnerArr<Face> walls;
    crs::Map<Edge const*, Face*> const sideFaces = makeWalls(face, &walls);
    OffsetBoundaryBySideFaceHelper offsetter(face, geom.get(), false);
    ASSERT_EQ(offsetter.init(&sideFaces, /*computeNow=*/true), ERR_SUCCESS);
    for (Step const& step : test.steps) {
      for (int i : step.sides) ASSERT_EQ(offsetter.setFaceOffset(walls[i], step.distance), ERR_SUCCESS);
      double const area = face->computeArea(/*allowNegative=*/true);
      Face *strip = nullptr, *inner = nullptr;
      ASSERT_EQ(splitFaceByOffsettingSideFaces(face, offsetter, &strip, &inner), ERR_SUCCESS);
      for (Face* piece : {strip, inner})
        if (piece) geom->acquireFace(piece);
      // Needed beside the areas: between the cuts on the cylinder only 0.002 of the height of 4 is
      // left, an area of 0.02, which is less than the tolerance of about 0.4.
      ASSERT_TRUE(strip && inner);
      EXPECT_NEAR(strip->computeArea(/*allowNegative=*/true), step.strip, 1e-2 * step.strip);
      EXPECT_NEAR(inner->computeArea(/*allowNegative=*/true), area - step.strip, 1e-2 * step.strip);
      face = inner;
    }
  }
}

TEST(SplitFaceByOffsettingSideFacesTest, FacesOnCylinders) {
  struct {
    char const* name;
    double radius;
    std::vector<UV> corners;        // with arc lengths
    std::vector<double> distances;  // the last one for all other sides too
    double inner;                   // negative: refused
  } const cases[] = {
      {"rectangle", 5, makeRectangle({0, 0}, {10, 4}), {1}, 2 * (10 - 2 * 5 * std::asin(0.2))},
      {"sides in one line that move unevenly", 5, {{0, 0}, {3, 0}, {10, 0}, {10, 4}, {0, 4}}, {1, 0.5, 1}, -1},
      {"arms that vanish",
       5,
       {{0, 0}, {5.25, 0}, {5.25, 7}, {3.25, 7}, {3.25, 1.75}, {1.75, 1.75}, {1.75, 11}, {0, 11}},
       {1},
       -1},
      {"steps that vanish unevenly",
       2.5,
       {{0, 0}, {5.75, 0}, {5.75, -0.1}, {12.15, -0.1}, {12.15, 8.3}, {12.25, 8.3}, {12.25, 11}, {0, 11}},
       {0.4, 0, 0.6, 0.6, 0.2, 0.2, 0.4},
       -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    std::vector<UV> corners = test.corners;
    // The surface takes angles, so lengths along the circumference are divided by the radius. In
    // the first case a wall moved by 1 meets the cylinder at an arc length of 5 * asin(1 / 5),
    // about 1.0068, and not at 1.
    for (UV& corner : corners) corner.u /= test.radius;
    Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), test.radius));
    Owner<Geometry> const geom = makePatch(std::move(surface), corners);
    Face* const face = getFace(*geom, 0);
    double const area = face->computeArea(/*allowNegative=*/true);
    OffsetBoundaryBySideFaceHelper offsetter(face, geom.get(), false);
    OwnerArr<Face> walls;
    crs::Map<Edge const*, Face*> const sideFaces = makeWalls(face, &walls);
    // The distances are set before init here, other than in the tests above, so the helper has to
    // keep them until it gets the map of side faces.
    for (int i = 0; i < walls.size(); ++i) {
      double const distance = test.distances[std::min<size_t>(i, test.distances.size() - 1)];
      ASSERT_EQ(offsetter.setFaceOffset(walls[i], distance), ERR_SUCCESS);
    }
    ASSERT_EQ(offsetter.init(&sideFaces, /*computeNow=*/false), ERR_SUCCESS);
    Face *strip = nullptr, *inner = nullptr;
    EXPECT_EQ(splitFaceByOffsettingSideFaces(face, offsetter, &strip, &inner),
              test.inner < 0 ? ERR_FAILURE : ERR_SUCCESS);
    for (Face* piece : {strip, inner})
      if (piece) geom->acquireFace(piece);
    if (test.inner < 0) continue;
    ASSERT_TRUE(strip && inner);
    EXPECT_NEAR(inner->computeArea(/*allowNegative=*/true), test.inner, 1e-6);
    EXPECT_NEAR(strip->computeArea(/*allowNegative=*/true), area - test.inner, 1e-6);
  }
}

// Two boxes with 2 x 2 x 1 whose upper faces are one.
Owner<Geometry> makeTwoBoxes() {
  // The first box has the corners 0 to 3 below and 4 to 7 above, the second one the same plus 8.
  // Face 0 holds both upper loops. Then each box adds its lower face and four walls, so the walls
  // are faces 2 to 5 and 7 to 10.
  std::vector<XYZ> corners;
  for (double x : {0, 5})
    for (double z : {0, 1})
      for (UV const& xy : makeRectangle({x, 0}, {x + 2, 2})) corners.emplace_back(xy.u, xy.v, z);
  std::vector<CornerLoops> faces = {{{4, 5, 6, 7}, {12, 13, 14, 15}}};
  for (int i : {0, 8}) {
    for (std::vector<int> const& wall :
         {std::vector<int>{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}}) {
      faces.push_back({{}});
      for (int corner : wall) faces.back()[0].push_back(i + corner);
    }
  }
  return makePolyhedron(corners, faces);
}

TEST(SplitFaceByOffsettingSideFacesTest, EachContourIsCutByItsOwnLoops) {
  // A contour without a moved side goes to the strip as a whole: with side 3 alone the first box
  // is cut into 1 and 3, and the 4 of the second join the strip. Closed loops of 0.25 leave 1.5 x
  // 1.5 = 2.25 in either box.
  struct {
    std::vector<int> sideFaces;
    double strip, inner;
  } const cases[] = {
      {{3, 8}, 2, 6},                             // open cuts in both
      {{3}, 1 + 4, 3},                            // one stays whole
      {{8}, 1 + 4, 3},                            //
      {{2, 3, 4, 5, 7, 8, 9, 10}, 2 * 1.75, 4.5}  // closed loops
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(testing::Message() << test.sideFaces.size() << " sides from " << test.sideFaces[0]);
    Splitter boxes(makeTwoBoxes(), 0, /*computeNow=*/true);
    boxes.move(test.sideFaces, test.sideFaces.size() > 2 ? 0.25 : 0.5);
    boxes.expectAreas(test.strip, test.inner);
  }
}

TEST(SplitFaceByOffsettingSideFacesTest, RefusalsAndFailures) {
  Owner<Geometry> const geom = makeBox();
  // Both results start out set, so that the check for null after the second call shows that they
  // are really cleared.
  Face *face = getFace(*geom, 0), *strip = face, *inner = face;
  OffsetBoundaryBySideFaceHelper offsetter(face, geom.get(), false);
  DbgReportCapture const reports;
  EXPECT_EQ(splitFaceByOffsettingSideFaces(face, offsetter, &strip, &inner), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Uninitialized"), 1);
  // Without a face there is nothing to do, which counts as success even though the helper still
  // isn't initialised.
  EXPECT_EQ(splitFaceByOffsettingSideFaces(nullptr, offsetter, &strip, &inner), ERR_SUCCESS);
  EXPECT_TRUE(!strip && !inner);

  // The offset loop lies on the boundary, so that the face stays whole.
  ASSERT_EQ(offsetter.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
  EXPECT_EQ(splitFaceByOffsettingSideFaces(face, offsetter, &strip, &inner), ERR_FAILURE);
  ASSERT_TRUE(strip && !inner);
  // The failed split has replaced the face by a whole strip, which the box needs to get back to
  // six faces and a closed volume.
  geom->acquireFace(strip);
  EXPECT_EQ(geom->getNumActiveFaces(), 6);
  expectSolid(*geom, 1);
}

}
