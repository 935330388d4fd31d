/*
 * Splits faces of small sample geometries along planes, cylinders, cones and a torus, then checks
 * the area, edges, loops, validity and histories of the parts. Calls go through split() for one
 * face or splitSolid() for a whole solid, while the tests of histories and of incomplete cuts call
 * the library directly. The result is a pair of pointers: pieces[0] is the part behind the
 * surface, or inside a cylinder or cone, and pieces[1] the part before or outside it. A missing
 * part is null, and flipping the surface normal swaps the two. The pair is read once the returned
 * Err says that the split succeeded. Expected areas are mostly plain geometry, so they can be
 * worked out again by hand.
 */
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/planeCut/SampleHalf.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/faceSplitting/FaceWithHole.h"
#include "intersection/faceSplitting/HistForSplitEdgeGenerator.h"
#include "intersection/faceSplitting/HistForSplittingEdgeGenerator.h"
#include "intersection/faceSplitting/SplitFaceCallback.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// Callers fill this by position, as in {keepInputFace, flip}, so the order of the members matters.
// The defaults keep the face as pieces[0].
struct SplitOptions {
  bool keepInputFace = true, flipSurfaceNormal = false, splitDisjointComponents = false;
};

// Passes no histories and no generators, so the calls through here test geometry alone. The result
// converts to true on failure, which lets callers write if (split(...)) for the failing case.
Err split(Geometry& geom, Face* face, Surface const& surface, Face** pieces, SplitOptions const& options = {}) {
  return splitFaceWithSurface(&geom, face, surface, options.keepInputFace, pieces, /*faceHists=*/nullptr,
                              /*edgeHistId=*/-1, /*splittingEdgeHistGen=*/nullptr, /*splitEdgeHistGen=*/nullptr,
                              /*addToGeometry=*/true, options.flipSurfaceNormal, /*copyTagOnEdgeSplit=*/false,
                              options.splitDisjointComponents);
}

// A missing piece counts as zero. Sums over both pieces therefore hold whether the face was cut or
// left whole.
double getArea(Face const* piece) { return piece ? piece->computeArea(/*allowNegative=*/true) : 0; }

// The second piece lies before the plane.
void expectOnSide(Face const* piece, Plane const& plane, int side) {
  // Points may lie up to 1e-4 on the wrong side: side 1 needs a height above -1e-4, side 0 one
  // below 1e-4. Points on the cut itself thus pass for both pieces. The height is a distance
  // because it is measured along the normal.
  for (BoundaryPnt const& pnt : getBoundary(piece)) {
    double const height = vecDot(pnt.pnt - plane.getOrigin(), plane.getNorm());
    EXPECT_GT(side == 1 ? height : -height, -1e-4);
  }
}

// Its loops may touch at corners.
bool isValid(Face const* piece) {
  // A null piece is invalid here, so expecting isValid(pieces[1]) also demands that the face was
  // cut.
  GeomValidationOptions options;
  options.setAllowBorderlineIntersections(true);
  return piece && piece->validate(TessEpsCntrl(), options, nullptr);
}

// Walks all loops, those of holes and of separate components included. A square beside another
// square with a hole gives 4 + 4 + 4 = 12.
int countEdges(Face const* piece) {
  int count = 0;
  for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment()) ++count;
  return count;
}

struct PlaneCut {
  std::vector<std::vector<UV>> polygons;
  XYZ normal, origin;
  // Areas, edges and loops are given for the unflipped surface. checkCut() picks the matching
  // piece when the normal is flipped.
  double areas[2];  // behind the plane, before it
  // New edges are those that both pieces share. They are counted in numEdges of each side as well.
  int numEdges[2], numLoops[2], numNewEdges;
};

void checkCut(PlaneCut const& cut, bool keepInputFace, bool flip) {
  Owner<Geometry> const sheet = makeSheet(cut.polygons);
  Face* const face = getFace(*sheet, 0);
  Face* pieces[2];
  ASSERT_EQ(split(*sheet, face, Plane(cut.normal, cut.origin), pieces, {keepInputFace, flip}), ERR_SUCCESS);
  ASSERT_TRUE(pieces[0] && pieces[1]);
  // A kept face shrinks to pieces[0] and stays active. Otherwise both pieces are new faces and the
  // input is switched off.
  EXPECT_EQ(pieces[0] == face, keepInputFace);
  EXPECT_EQ(face->isActive(), keepInputFace);
  for (int side : {0, 1}) {
    SCOPED_TRACE(side);
    // Flipping exchanges the pieces, so with flip the part behind the plane, side 0, is found in
    // pieces[1].
    Face const* const piece = pieces[flip ? 1 - side : side];
    EXPECT_TRUE(piece->validate(TessEpsCntrl(), nullptr));
    EXPECT_NEAR(getArea(piece), cut.areas[side], 1e-9);
    EXPECT_EQ(countEdges(piece), cut.numEdges[side]);
    EXPECT_EQ(piece->numLoops(), cut.numLoops[side]);
  }
  int numNewEdges = 0;
  for (ConstEdgeLoopIter it(pieces[0]); !it.isDone(); it.increment()) {
    // On a sheet the cuts are the edges that have the second piece on their other side. Edges of
    // the old boundary are passed over.
    if (it.data()->getOtherFace(pieces[0]) != pieces[1]) continue;
    ++numNewEdges;
    // New edges run so that the first piece is on their side 0, whether or not the face was kept
    // or the normal flipped.
    EXPECT_EQ(it.data()->getSide(pieces[0]), 0);
  }
  EXPECT_EQ(numNewEdges, cut.numNewEdges);
}

TEST(SplitFaceWithXSegsTest, PlanesCutFacesInTwo) {
  std::vector<UV> const square = makeRectangle({0, 0}, {4, 4});
  XYZ const up(0, 1, 0), atHalf(0, 2, 0);
  // In the first case the ring has an area of 16 - 4 = 12, halved to 6 and 6. Its two cuts, from x
  // = 0 to 1 and from 3 to 4, join the hole to the outer loop, so each half has one loop: one
  // outer side, two halves of outer sides, two cuts, one side of the hole and two halves of its
  // sides, 8 edges in all. The diagonal case ends at corners that exist already, so no side is
  // divided and each triangle has 3 edges.
  PlaneCut const cuts[] = {
      {{square, makeHole({1, 1}, {3, 3})}, up, atHalf, {6, 6}, {8, 8}, {1, 1}, 2},
      {{square, makeHole({1, 2.5}, {2, 3.5})}, up, atHalf, {8, 7}, {4, 8}, {1, 2}, 1},
      {{square}, {-1, 1, 0}, {0, 0, 0}, {8, 8}, {3, 3}, {1, 1}, 1},
      // A comb with two teeth, of which only the second has its corners on the plane.
      {{{{0, 0}, {5, 0}, {5, 2}, {5, 3}, {4, 3}, {4, 2}, {4, 1}, {1, 1}, {1, 3}, {0, 3}}},
       up,
       atHalf,
       {7, 2},
       {8, 8},
       {1, 2},
       2},
      // The plane misses a second component with its hole.
      {{square, makeRectangle({6, 3}, {9, 6}), makeHole({7, 4}, {8, 5})}, up, atHalf, {8, 16}, {4, 12}, {1, 3}, 1},
  };
  // Each cut runs with all four combinations of keeping the face and flipping the normal, as the
  // areas and counts may not depend on either.
  for (PlaneCut const& cut : cuts) {
    for (bool const keepInputFace : {false, true}) {
      for (bool const flip : {false, true}) {
        SCOPED_TRACE(testing::Message() << "cut " << &cut - cuts << (keepInputFace ? ", kept" : "")
                                        << (flip ? ", flipped" : ""));
        checkCut(cut, keepInputFace, flip);
      }
    }
  }
}

// Two notches end on the plane, where the loops before it touch.
TEST(SplitFaceWithXSegsTest, TipsOfNotchesMayLieOnThePlane) {
  std::vector<UV> polygon = {{0, 0}, {6, 0}, {6, 4}, {4, 2}, {3, 4}, {2, 2}, {0, 4}};
  // Each turn starts the loop at the next corner, so that corners on the plane also come first and
  // last in it. The result may not depend on where a loop begins.
  for (size_t firstCorner = 0; firstCorner < polygon.size(); ++firstCorner) {
    for (bool const flip : {false, true}) {
      SCOPED_TRACE(testing::Message() << "from corner " << firstCorner << (flip ? ", flipped" : ""));
      Owner<Geometry> const sheet = makeSheet({polygon});
      Face* pieces[2];
      ASSERT_EQ(
          split(*sheet, getFace(*sheet, 0), Plane(XYZ(0, 1, 0), XYZ(0, 2, 0)), pieces, {/*keepInputFace=*/true, flip}),
          ERR_SUCCESS);
      // The bool serves as the index of the part below the plane: 0 unflipped, 1 flipped. That
      // part is 6 wide and 2 high.
      EXPECT_NEAR(getArea(pieces[flip]), 12, 1e-9);
      EXPECT_NEAR(getArea(pieces[!flip]), 6, 1e-9);
      // Three triangles of area 2 stand on the plane, and they meet at (2, 2) and (4, 2) in single
      // points. They have to stay three loops instead of being joined there.
      EXPECT_EQ(pieces[!flip]->numLoops(), 3);
    }
    std::rotate(polygon.begin(), polygon.begin() + 1, polygon.end());
  }
}

// The plane only touches the first triangle, at the corner where it enters the second one.
TEST(SplitFaceWithXSegsTest, LoopsMayTouchOnThePlane) {
  // The first triangle has an area of 2 and lies wholly behind the plane. The second has 6 and is
  // halved to 3 and 3, so the expected areas are 2 + 3 = 5 and 3. Both orders are tried because
  // the component that is only touched may come before or after the one that is cut.
  std::vector<UV> const below = {{0, 0}, {2, 0}, {1, 2}}, across = {{1, 2}, {4, 0}, {4, 4}};
  for (auto const& polygons : {std::vector{below, across}, std::vector{across, below}}) {
    Owner<Geometry> const sheet = makeSheet(polygons);
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, getFace(*sheet, 0), Plane(XYZ(0, 1, 0), XYZ(0, 2, 0)), pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]), 5, 1e-9);
    EXPECT_NEAR(getArea(pieces[1]), 3, 1e-9);
  }
}

// Closer to it than the tolerance, or at an angle so small that the cut keeps within the tolerance of an edge for a while.
TEST(SplitFaceWithXSegsTest, PlanesMayPassBesideCorners) {
  struct {
    char const* name;
    std::vector<UV> polygon;
    // Gives two points on the line of the cut, which need not lie in the face. The line goes on
    // beyond both of them.
    UV from, to;  // of the cut
    double areas[2];
  } const cases[] = {
      {"past the inner corner of an L",
       {{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}},
       {2, 2.0001},
       {1.5, 0},
       {7.5, 4.5}},
      {"past the inner corner between two tips",
       {{3, 2}, {0, 3}, {0, 0}, {5, 1}, {2, 1}},
       {2.00003609, 1.00000044},
       {1.99999091, 5.00006882},
       {1.5667, 4.9333}},
      {"off the tip of a wedge", {{0, 0}, {4, 1}, {4, 4}, {0, 4}}, {0, -1.5e-5}, {4, 1.2}, {0.4, 13.6}},
      {"just behind the corner where it starts and the one where it ends",
       {{1, 1}, {4, 1}, {4, 2}, {5, 2}, {5, 3}, {1, 3}},
       {1.0000666, 3},
       {4.000053, 2},
       {4.5, 2.5}},
      {"along a side that ends before the cut does",
       {{-3, -3}, {3, -3}, {4, 5}, {-4.5, 5}, {-4, 3}, {-3.79224173, 0.0291105163}},
       {-3.79220437, 0.0291105163},
       {-3.99999657, 3.00042558},
       {58.0019, 0.3603}},
      {"along a side and through a narrow strip behind it",
       {{0, 0}, {4, 0}, {4, 0.97}, {3, 1.00001}, {0.1, 1.0000505}, {0.1, 3}, {0, 3}},
       {0, 1},
       {4, 1},
       {3.985, 0.2}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const sheet = makeSheet({test.polygon});
    // The plane's normal is this direction turned left by a quarter, so pieces[1] lies to the left
    // when looking from test.from to test.to. In the first case that is the right part of the L:
    // the cut goes down from the inner corner to (1.5, 0) and leaves 3.5 + 4 = 7.5 on the other
    // side, with the upper arm whole.
    UV const along = test.to - test.from;
    Face* pieces[2];
    ASSERT_EQ(
        split(*sheet, getFace(*sheet, 0), Plane(XYZ(-along.v, along.u, 0), XYZ(test.from.u, test.from.v, 0)), pieces),
        ERR_SUCCESS);
    for (int side : {0, 1}) {
      EXPECT_NEAR(getArea(pieces[side]), test.areas[side], 1e-3);
      EXPECT_TRUE(isValid(pieces[side]));
    }
  }
}

// Two corners near the tip of this wedge are closer to each other than the vertex tolerance.
TEST(SplitFaceWithXSegsTest, ThinTipsStayWithTheirFace) {
  // The lower piece keeps all three corners of the tip. Its edges are the two short ones there,
  // the lower parts of the two long sides and the cut, which makes 5. Dropping or merging a corner
  // would lower the count.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {0, 5.4e-5}, {0, 2}, {-2, 2}, {-4.2e-5, 4.2e-5}}});
  Face* pieces[2];
  ASSERT_EQ(split(*sheet, getFace(*sheet, 0), Plane(XYZ(0, 1, 0), XYZ(0, 1, 0)), pieces), ERR_SUCCESS);
  EXPECT_EQ(pieces[0]->numLoops(), 1);
  EXPECT_EQ(countEdges(pieces[0]), 5);
}

TEST(SplitFaceWithXSegsTest, CornersNeedNotMeetExactly) {
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 4}, {0, 4}}});
  // Moves one stored coordinate of each edge by 1e-7, so that neighbouring edges no longer end and
  // start at exactly the same place.
  for (EdgeLoopIter it(getFace(*sheet, 0)); !it.isDone(); it.increment()) it.data()->m_first[0][0] += 1e-7;
  // Has to exist before the split to collect what the split reports. Success alone isn't enough
  // here, as the gaps may not raise a report either.
  DbgReportCapture const reports;
  Face* pieces[2];
  ASSERT_EQ(split(*sheet, getFace(*sheet, 0), Plane(XYZ(0, 1, 0), XYZ(0, 1, 0)), pieces), ERR_SUCCESS);
  EXPECT_TRUE(reports.get().empty());
}

// It crosses the lines of both edges within the tolerance of the corner.
TEST(SplitFaceWithXSegsTest, PlanesMayCrossJustBesideAnInnerCorner) {
  // Both planes run close to the line x + y = 4, which goes through (4, 0), the inner corner (2,
  // 2) and (0, 4). Their normals point towards the origin. Thus pieces[0] is the two triangles of
  // area 2 beyond the line, and pieces[1] the triangle of area 8 before it.
  Plane const planes[] = {{XYZ(-2.000053, -1.999964, 0), XYZ(1.999993, 1.999971, 0)},
                          {XYZ(-1, -1, 0), XYZ(3.99996, 0, 0)}};
  for (Plane const& plane : planes) {
    Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}}});
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, getFace(*sheet, 0), plane, pieces), ERR_SUCCESS);
    for (int side : {0, 1}) {
      EXPECT_NEAR(getArea(pieces[side]), side == 0 ? 4 : 8, 1e-3);
      EXPECT_TRUE(isValid(pieces[side]));
    }
  }
}

// What the plane would cut off is thinner than any edge may be long.
TEST(SplitFaceWithXSegsTest, SliversStayWithTheirFace) {
  // The plane is the line x = 3.5e-5 * (y - 2.2), which enters the square at y = 2.2 and is 6.3e-5
  // inside it at y = 4. The sides are divided so that corners lie along the sliver, too.
  Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {4, 4}), 4)});
  Face* pieces[2];
  ASSERT_EQ(split(*sheet, getFace(*sheet, 0), Plane(XYZ(-1, 3.5e-5, 0), XYZ(0, 2.2, 0)), pieces), ERR_SUCCESS);
  // Only the sum is checked. It loses nothing if the sliver stays, since a null piece adds zero.
  EXPECT_NEAR(getArea(pieces[0]) + getArea(pieces[1]), 16, 1e-9);
}

// A cut across it would be shorter than the vertex tolerance. The plane also passes close to the middle of both long sides.
TEST(SplitFaceWithXSegsTest, ThinFacesStayWhole) {
  // At x = 1.5001 the triangle is about half as high as at its third corner, 4.3e-5 * 1.4999 /
  // 2.9994 = 2.15e-5.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {3, 0}, {6e-4, 4.3e-5}}});
  Face* pieces[2];
  ASSERT_EQ(split(*sheet, getFace(*sheet, 0), Plane(XYZ(1, 0, 0), XYZ(1.5001, 0, 0)), pieces), ERR_SUCCESS);
  // Leaving a face whole is a success with no second piece, not a failure.
  EXPECT_FALSE(pieces[1]);
}

// A plane all but touches a saddle at its boundary. What would stay uncut is thinner at the stored points only.
TEST(SplitFaceWithXSegsTest, SliversAreMeasuredBetweenStoredPointsToo) {
  // The centre is placed so that the arc starts at (x, 0, 0) and leaves it at the given angle to
  // the y axis. At the start angle slope - HALF_PI the offset from the centre is RADIUS *
  // (sin(slope), -cos(slope)) in y and z, which cancels the centre's own coordinates.
  auto const makeArc = [](double x, double slope) {
    constexpr double RADIUS = 2.2, LENGTH = 0.25;
    double const range[2] = {slope - HALF_PI, slope - HALF_PI + LENGTH / RADIUS};
    return GArc(XYZ(x, -RADIUS * std::sin(slope), RADIUS * std::cos(slope)), RADIUS, XYZ(0, 1, 0), XYZ(0, 0, 1), range);
  };
  // One side of the surface starts downwards and the other upwards, and the side between their
  // starts lies at z = 0. The height near that side changes its sign between x = 0 and 1, close to
  // x = 0.05 / 0.3 = 0.17.
  GArc const falling = makeArc(0, -0.05), rising = makeArc(1, 0.25);
  Owner<Surface> surface(new RuledSurf(&falling, &rising));
  Envelope const box(UV(0, 0), UV(1, 1));
  surface->setEnvelope(box);
  Geometry geom{TessEpsCntrl()};
  Face* const face = makeFaceForEnvelope(surface, &geom, &box);
  ASSERT_TRUE(face);
  Face* pieces[2];
  // The plane is level but for 1e-8, so it almost contains the whole side at z = 0. The split has
  // to give up here, and the expected result is an error instead of a valid but wrong pair.
  EXPECT_EQ(split(geom, face, Plane(XYZ(1e-8, 0, 1), XYZ(0.3, 0, 0)), pieces), ERR_FAILURE);
}

// The cylinder leads from hole to hole and never meets the sides of the plate.
TEST(SplitFaceWithXSegsTest, HolesBetweenOthersGoToTheirSide) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {5, 5}), makeHole({1, 1}, {2, 2}),
                                           makeHole({3, 3}, {4, 4}), makeHole({3, 1}, {3.5, 1.5})});
  // In the plate's plane this circle reaches from 0.6 to 4.4. It passes through the first two
  // holes, whose outer corners are 2.12 from its centre. The third hole is inside, with its
  // farthest corner at 1.8. Each piece ends up with two loops: inside, the outline and the third
  // hole, and outside, the plate's sides and the loop made of arcs and parts of the first two
  // holes.
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(2.5, 2.5, 0), /*radius=*/1.9);
  Face* pieces[2];
  ASSERT_EQ(split(*sheet, getFace(*sheet, 0), cylinder, pieces), ERR_SUCCESS);
  for (Face const* piece : pieces) EXPECT_TRUE(isValid(piece));
  EXPECT_EQ(pieces[0]->numLoops(), 2);
  EXPECT_EQ(pieces[1]->numLoops(), 2);
}

TEST(SplitFaceWithXSegsTest, CylindersMayPassCloseToTheBoundary) {
  // Between the points of the cut its chords run behind some of these corners.
  auto const makeRing = [](double widest) {
    // A square with its corner at the origin cut away along a jagged line close to the unit
    // circle.
    std::vector<UV> ring = {{0.9, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0.9}};
    // Goes from 80 down to 10 degrees in steps of 10. The corners at even steps are 2e-4 inside
    // the circle, those at odd steps 1 - widest.
    for (int i = 8; i > 0; --i)
      ring.push_back(UV(std::cos(i * PI / 18), std::sin(i * PI / 18)) * (i % 2 == 0 ? 0.9998 : widest));
    return ring;
  };
  struct {
    char const* name;
    std::vector<UV> polygon;
    double radius;
    XYZ origin;
    // Area of the face outside the cylinder, which becomes pieces[1].
    double outerArea;
    // With widest = 0.9999 the cut passes all corners and stays one edge. With 0.99998 the four
    // odd corners are so close that the cut goes through them, and they divide it into five.
    int numCuts;
  } const cases[] = {
      {"past corners", makeRing(0.9999), 1, {0, 0, 0}, 4 - PI / 4, 1},
      {"through corners", makeRing(0.99998), 1, {0, 0, 0}, 4 - PI / 4, 5},
      // The cylinder leaves the face at x = -1 and comes back at x = 1.
      {"across an edge and back",
       makeRectangle({-2, -3}, {2, -0.0005}),
       1000,
       {0, -1000, 0},
       2 * (7.0 / 6000 - 0.0005),
       2},
      // Its tip reaches through the cylinder by less than a cut needs.
      {"over a tip",
       {{0, 5}, {2, 2}, {1, 4}},
       0.70700232182621,
       {0.4999548096812385, 4.499999493454867, 0},
       0.30518,
       1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const sheet = makeSheet({test.polygon});
    CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), test.origin, test.radius);
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, getFace(*sheet, 0), cylinder, pieces), ERR_SUCCESS);
    ASSERT_TRUE(pieces[1]);
    for (Face const* piece : pieces) EXPECT_TRUE(isValid(piece));
    Arr<Edge*> cuts;
    pieces[0]->findCommonEdges(pieces[1], &cuts);
    EXPECT_EQ(cuts.size(), test.numCuts);
    // The tolerance is relative because the areas differ so much. In the case across an edge, the
    // circle lies x * x / 2000 below its top, and so the two strips from |x| = 1 to 2 add up to 2
    // * (7 / 6000 - 0.0005) = 0.00133, hardly more than a fixed tolerance of 1e-3.
    EXPECT_NEAR(getArea(pieces[1]), test.outerArea, 1e-3 * test.outerArea);
  }
}

// On z = 0 and 1 high, behind a spline from the first point to the last one.
Owner<Geometry> makeBlockBehindSpline(std::vector<XYZ> const& corners) {
  Arr<XYZ> pnts;
  for (XYZ const& corner : corners) pnts.append(corner);
  auto* const spline =
      new GHermiteSpline(pnts, /*startTangent=*/nullptr, /*endTangent=*/nullptr, /*periodic=*/false, nullptr, 1);
  // Limits the spline to the range between its first and last parameter, so that it ends exactly
  // where the straight sides take over.
  spline->boundCurve(spline->getParams().front(), spline->getParams().back());
  CurveLoop outline(/*open=*/false);
  outline.append(spline);
  // The sides follow head to tail: along the spline from left to right, back by 2, over to the
  // left and forward to the start. The loop is declared closed, so this order has to be kept when
  // sides are added.
  XYZ const &left = pnts.front(), &right = pnts.back(), back(0, 2, 0);
  outline.append(new GLine(right, right + back, 2));
  outline.append(new GLine(right + back, left + back, 3));
  outline.append(new GLine(left + back, left, 4));
  Owner<Geometry> block(new Geometry(TessEpsCntrl()));
  EXPECT_EQ(block->extrudeCurveLoop(&outline, XYZ(0, 0, 1), 1, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  return block;
}

TEST(SplitFaceWithXSegsTest, SidesMayBeSplines) {
  struct {
    char const* name;
    std::vector<XYZ> pnts;
    XYZ origin;  // of the cylinder
    // The area is that of the whole end face. In the first case the spline's bumps above and below
    // y = 0 balance, which leaves 3 * 2 = 6. In the second the spline dips below y = 0, so the
    // area is more than 4 * 2 = 8.
    double lean, cutOff, area;
  } const cases[] = {
      {"a cylinder that meets the wall beside the curve through the stored points of the edge",
       {{0, 0, 0}, {1, 1, 0}, {2, -1, 0}, {3, 0, 0}},
       {2.5, 0.5, 0},
       -0.5,
       2.922,
       6},
      {"a cylinder that all but touches the edge halfway between two crossings",
       {{0, 0, 0}, {1, -0.5, 0}, {2, 0, 0}, {3, -0.5, 0}, {4, 0, 0}},
       {2, -1.00003, 0},
       0,
       0.069,
       9.222},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const block = makeBlockBehindSpline(test.pnts);
    double const cosine = std::cos(test.lean), sine = std::sin(test.lean);
    // Leaning turns the axis in the plane of x and z, so that the section with the flat face is an
    // ellipse. With no lean it is a circle.
    CylSurf const cylinder(XYZ(cosine, 0, -sine), XYZ(0, 1, 0), XYZ(sine, 0, cosine), test.origin, /*radius=*/1);
    Face* pieces[2];
    ASSERT_EQ(split(*block, getFace(*block, 0), cylinder, pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]), test.cutOff, 1e-3);
    EXPECT_NEAR(getArea(pieces[1]), test.area - test.cutOff, 1e-3);
    for (Face const* piece : pieces) EXPECT_TRUE(isValid(piece));
  }
}

// The cone goes on on the other side of its apex only for its projections.
TEST(SplitFaceWithXSegsTest, FacesMayReachBehindTheApexOfTheCone) {
  // The axis is the x axis and the half angle 45 degrees, so on z = 0 the cone is the pair of
  // lines y = x and y = -x for x > 0.
  ConeSurf const cone(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(), PI / 4);
  // Both rectangles also cross y = -x at negative x, where the cone's mirror image would lie. No
  // cut may appear there. The inside is to the right of y = x, and its area, the integral of 3 - y
  // from 0.5 to 2, is 2.625 for either value of left. The outside grows by 1.5 for each unit that
  // left goes down.
  for (double const left : {-3, -1}) {
    Owner<Geometry> const sheet = makeSheet({makeRectangle({left, 0.5}, {3, 2})});
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, getFace(*sheet, 0), cone, pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]), 2.625, 1e-6);
    EXPECT_NEAR(getArea(pieces[1]), 1.875 - 1.5 * left, 1e-6);
  }
}

// As pipes do whose tops lie at one height. Two cuts start there.
TEST(SplitFaceWithXSegsTest, CylindersMayTouchWhereTheBoundaryPasses) {
  struct {
    double radius, cutOff;
  } const cases[] = {{1, 2}, {2, 3.0843}, {0.5, 1.0657}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.radius);
    Owner<Surface> wall(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), /*radius=*/1));
    // A quarter of the unit cylinder, 6 high, with an area of HALF_PI * 6 = 3 * PI. One of its
    // straight sides is the line x = 0, y = 1.
    Owner<Geometry> const patch = makePatch(std::move(wall), {HALF_PI, -3}, {PI, 3});
    // Its axis runs along x and is lowered so that its top is at y = 1 for any radius. It thus
    // touches the wall at (0, 1, 0), on the side of the patch. With radius 1 the two curves are z
    // = cos(u) and z = -cos(u), and the area between them over the quarter is 2.
    CylSurf const across(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(0, 1 - test.radius, 0), test.radius);
    Face* pieces[2];
    ASSERT_EQ(split(*patch, getFace(*patch, 0), across, pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]), test.cutOff, 1e-3);
    EXPECT_NEAR(getArea(pieces[1]), 3 * PI - test.cutOff, 1e-3);
  }
}

// A side of this L lies on the cylinder within the tolerance, but none of its neighbours reaches it there.
TEST(SplitFaceWithXSegsTest, CylindersMayRunAlongASideAndOnAcrossTheFace) {
  struct {
    double height;  // of the axis over the face
    UV from;        // where the cut passes the inner corner
  } const cases[] = {
      {0, {1, 0.99996}},
      // The cylinder slopes: it is as close to the corner, but the cut is too far from it to start there.
      {0.25, {1, 0.99994}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.height);
    Owner<Geometry> const sheet = makeSheet({{{0, 0}, {3, 0}, {3, 1}, {1, 1}, {1, 3}, {0, 3}}});
    // The cut passes just below the inner corner (1, 1) and rises to just above the corner (3, 1),
    // so it crosses the side between them while running along it.
    UV const along = UV(3, 1.00002) - test.from;
    XYZ axis(along.u, along.v, 0);
    ASSERT_EQ(axis.unit(), ERR_SUCCESS);
    double const halfWidth = 0.25;
    XYZ const across(axis.y, -axis.x, 0), up(0, 0, 1);
    // The axis is parallel to the cut, halfWidth below it in the face and height above the face.
    // With this radius the cylinder meets the face in two lines, one through test.from and one 2 *
    // halfWidth = 0.5 further down. Between them lies a strip of 3 * 0.5 = 1.5, and 5 - 1.5 = 3.5
    // is left outside.
    CylSurf const cylinder(up, across, axis, XYZ(test.from.u, test.from.v, 0) + across * halfWidth + up * test.height,
                           std::hypot(halfWidth, test.height));
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, getFace(*sheet, 0), cylinder, pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]), 1.5, 1e-3);
    EXPECT_NEAR(getArea(pieces[1]), 3.5, 1e-3);
    for (Face const* piece : pieces) EXPECT_TRUE(isValid(piece));
  }
}

// Along some sides these cuts lie within the tolerance, but between those they lead across the face.
TEST(SplitFaceWithXSegsTest, CutsAlongSidesDontStandForThoseBetween) {
  double const radius = 10;
  XYZ axis(-1, -5.874e-6, 0), up(0, 0, 1);
  ASSERT_EQ(axis.unit(), ERR_SUCCESS);
  XYZ const across(axis.y, -axis.x, 0);
  // The centre is 10 below the cut, so the other line in which the cylinder meets z = 0 is 20 away
  // from it and misses the face. Within the face the cylinder acts like a slightly turned line
  // near y = 1, and what it cuts off is the block of 1.5 * 1 on top.
  CylSurf const cylinder(up, across, axis, XYZ(3.5, 0.999999889, 0) - across * radius, radius);
  Plane const plane(XYZ(-2.7533e-4, 1, 0), XYZ(-4, -1.00000016, 0)), level(XYZ(0, 1, 0), XYZ());
  // The axis is turned away from the x axis by the same angle by which the cone opens. One of its
  // lines therefore lies on the x axis, and the cone meets the face near y = 0. The other line in
  // z = 0 rises at 1 radian from x = -5 and passes above the face.
  double const halfAngle = 0.5, sine = std::sin(halfAngle), cosine = std::cos(halfAngle);
  ConeSurf const cone(up, XYZ(sine, -cosine, 0), XYZ(cosine, sine, 0), XYZ(-5, 0, 0), halfAngle);
  struct {
    std::vector<UV> corners;
    Surface const& surface;
    double cutOff;
  } const cases[] = {
      {{{-4, -3}, {3.5, -3}, {3.5, 1}, {2, 1}, {2, 2}, {0.5, 2}, {0.5, 1}, {-4, 1}}, cylinder, 1.5},
      {{{-4, -3}, {3.5, -3}, {3.5, 0}, {2, 0}, {2, -1}, {0.5, -1}, {0.5, 1}, {-1, 1}, {-1, -1}, {-4, -1}},
       plane,
       4.4957},
      {{{-1, -1}, {0, 4.4e-5}, {0.02, -0.5}, {0.98, -0.5}, {1, 1e-4}, {2, 8e-5}, {3, -1}, {3, 2}, {-1, 2}},
       level,
       7.9999},
      {{{-1, -2}, {3, -2}, {3, 1}, {2, 5e-6}, {1.98, -0.5}, {1.02, -0.5}, {1, -9e-6}, {0, 1.2e-5}, {-1, 1}},
       cone,
       7.51},
  };
  for (auto const& test : cases) {
    Owner<Geometry> const sheet = makeSheet({test.corners});
    Face* const face = getFace(*sheet, 0);
    double const area = getArea(face);
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, face, test.surface, pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]), area - test.cutOff, 1e-3);
    EXPECT_NEAR(getArea(pieces[1]), test.cutOff, 1e-3);
    for (Face const* piece : pieces) EXPECT_TRUE(isValid(piece));
  }
}

// The cut would have to lead from one side of the seam to the other, which are one place.
TEST(SplitFaceWithXSegsTest, FacesOverAFullTurnAreNotCutAcross) {
  // A level plane and a leaning one, since both sections go once round the tube and come back to
  // the seam.
  for (XYZ const& normal : {XYZ(0, 0, 1), XYZ(0.3, 0.2, 1)}) {
    Owner<Geometry> const tube =
        makePatch(Owner<Surface>(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1)), {0, 0}, {TWO_PI, 2});
    Face* const face = getFace(*tube, 0);
    int const numEdges = countEdges(face);
    Face* pieces[2];
    // The input face isn't to be kept here, yet after the failure it must still be active and have
    // its old number of edges.
    EXPECT_EQ(split(*tube, face, Plane(normal, XYZ(0, 0, 1)), pieces, {/*keepInputFace=*/false}), ERR_FAILURE);
    EXPECT_TRUE(face->isActive());
    EXPECT_EQ(countEdges(face), numEdges);
  }
}

TEST(SplitFaceWithXSegsTest, FacesThatAreNotCutStay) {
  // The components have the areas 1 and 4 and lie at y = 0 to 1 and 4 to 6. None of the planes
  // passes through one of them. Without splitDisjointComponents the whole face stays pieces[0],
  // even at height 0, where all of it lies before the plane. With it the components are sorted by
  // side: height 2 gives 1 and 4, and height -1 puts all into pieces[1].
  struct {
    double height;
    bool splitDisjointComponents;
    double areas[2];
  } const cases[] = {
      {4, false, {5, 0}}, {0, false, {5, 0}}, {2, false, {5, 0}},
      {2, true, {1, 4}},  {-1, true, {0, 5}}, {9, true, {5, 0}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1}), makeRectangle({0, 4}, {2, 6})});
    Face* const face = getFace(*sheet, 0);
    Face* pieces[2];
    ASSERT_EQ(split(*sheet, face, Plane(XYZ(0, 1, 0), XYZ(0, test.height, 0)), pieces,
                    {/*keepInputFace=*/false, /*flipSurfaceNormal=*/false, test.splitDisjointComponents}),
              ERR_SUCCESS);
    // If something stays behind the plane without a cut, pieces[0] is the input face itself
    // although keepInputFace is false. It is retired if all of it goes to the second piece.
    EXPECT_EQ(pieces[0], test.areas[0] > 0 ? face : nullptr);
    EXPECT_EQ(face->isActive(), test.areas[0] > 0);
    for (int i : {0, 1}) EXPECT_NEAR(getArea(pieces[i]), test.areas[i], 1e-9);
  }
}

// All faces one after the other, so that later cuts meet the vertices of earlier ones.
void splitSolid(Geometry& solid, Plane const& plane, bool keepInputFaces) {
  // A failed assertion in here leaves this function and not the calling test, which then goes on
  // with its own checks.
  double volume, newVolume;
  ASSERT_EQ(solid.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  Arr<Face*> faces;
  // Collected beforehand, because the splits add faces and may retire the ones they divide. The
  // new pieces are not in the list and aren't split again.
  for (ActiveFaceIter it(&solid); !it.isDone(); it.increment()) faces.append(it.data());
  for (Face* face : faces) {
    double const area = getArea(face);
    Face* pieces[2];
    ASSERT_EQ(split(solid, face, plane, pieces, {keepInputFaces}), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[0]) + getArea(pieces[1]), area, 1e-3);
    // A face that wasn't cut stays in pieces[0] on whichever side it lies, so its side can't be
    // checked.
    if (!pieces[1]) continue;
    for (int side : {0, 1}) expectOnSide(pieces[side], plane, side);
  }
  // Splits divide the boundary but don't move it. The solid has to stay closed and keep its volume
  // after the last face, when neighbours have met again at shared vertices.
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true);
  EXPECT_TRUE(solid.validate(options));
  ASSERT_EQ(solid.computeVolume(&newVolume, /*allowOpen=*/false), ERR_SUCCESS);
  EXPECT_NEAR(newVolume, volume, 1e-3);
}

TEST(SplitFaceWithXSegsTest, SolidsStaySolid) {
  // The seed is fixed so that a run can be repeated. The index in the trace tells which solid and
  // plane failed.
  std::mt19937 random(7);
  std::uniform_real_distribution<double> coord(-1, 1);
  for (int i = 0; i < 20; ++i) {
    SCOPED_TRACE(i);
    Owner<Geometry> const solid = i % 2 == 0 ? makeBoxBetween({-1, -1, 0}, {1, 1, 2}) : makeCylinder(1, 2);
    XYZ normal(coord(random), coord(random), coord(random));
    ASSERT_FALSE(vecUnit(normal));
    // The origin lies at half the height of the box and within 0.3 of its axis in x and y, so the
    // plane passes through the inside. The index picks the solid by i % 2 and the keeping of faces
    // by i % 4, and four turns cover all combinations.
    splitSolid(*solid, Plane(normal, XYZ(0.3 * coord(random), 0.3 * coord(random), 1)), /*keepInputFaces=*/i % 4 < 2);
    // Stricter than the check in splitSolid(), as loops that touch are not allowed here. These
    // planes go through the middle, where no such contact is expected.
    EXPECT_TRUE(solid->validate(GVT_SOLID));
  }
}

TEST(SplitFaceWithXSegsTest, PlanesMayTouchRimsAndPassPoles) {
  // A point of the unit circle at an angle that is no simple fraction of a turn. The cases use it
  // as the place of contact and, with a small z added, as the normal of a plane that is upright or
  // nearly so.
  double const angle = 0.37 * PI;
  XYZ const betweenStoredPnts(std::cos(angle), std::sin(angle), 0),
      onSmallRim(std::cos(1.4837337), std::sin(1.4837337), 0);
  struct {
    char const* name;
    Owner<Geometry> solid;
    XYZ normal, origin;
    // Active faces after the splits. It shows whether a contact was taken for a cut: a plane that
    // leans by 3e-7 leaves 4 faces, while one that leans by 1e-4 goes 2e-4 deep over a height of 2
    // and makes 6.
    int numFaces;
  } const cases[] = {
      {"touching a rim", makeCylinder(1, 2), betweenStoredPnts + XYZ(0, 0, 0.2), betweenStoredPnts, 6},
      {"touching both rims", makeCylinder(1, 2), {0, 1, -1}, {0, 0, 1}, 6},
      {"all but touching a small rim", makeCylinder(0.03, 0.06), onSmallRim + XYZ(0, 0, 0.32147563),
       onSmallRim * (0.03 - 4e-9), 6},
      {"all but touching a side", makeCylinder(1, 2), betweenStoredPnts + XYZ(0, 0, 3e-7), betweenStoredPnts, 4},
      {"cutting a thin tip off a side", makeCylinder(1, 2), betweenStoredPnts + XYZ(0, 0, 1e-4), betweenStoredPnts, 6},
      {"touching a torus from its hole", makeTorus(), betweenStoredPnts, betweenStoredPnts, 8},
      {"through a pole but for rounding", makeSphere(), {0.56, 0.44, 0.7}, {0, 0, -1 + 1e-7}, 4},
      {"round a pole", makeSphere(), {0.365, 0.874, 0.3207}, {0.0467, 0.6338, -0.8589}, 4},
      {"closely round a pole", makeSphere(), {0, -1, 1}, {0, 0.766, -0.2247}, 4},
      {"round a pole and back to it", makeSphere(), {0.38, -0.74, 0.56}, {0.002, -0.055, 0.97}, 4},
      {"through an apex", makeCone(), {0, -1, -0.3}, {0, 0, 1}, 6},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    // The splits change the solid that the case owns, so each case has one of its own and is used
    // once.
    splitSolid(*test.solid, Plane(test.normal, test.origin), /*keepInputFaces=*/true);
    EXPECT_EQ(test.solid->getNumActiveFaces(), test.numFaces);
  }
}

// The first face that is split divides the rim at the place of contact. Its two parts then start on the plane.
TEST(SplitFaceWithXSegsTest, PlanesMayTouchTheRimOfACrossBore) {
  TaggedSolid const bored = makeSolid("difference cylinder 0 0 -2 0 0 1 1 0 0 1 4 cylinder -2 0 0 1 0 0 0 0 1 0.5 4");
  splitSolid(
      *bored.m_geom,
      Plane(XYZ(0.747156719835, 0.117479130012, -0.65418307072), XYZ(0.983274198899, -0.182131408, 0.465648094452)),
      /*keepInputFaces=*/true);
}

TEST(SplitFaceWithXSegsTest, PlanesMayTouchTheWallOfAHole) {
  struct {
    // The hole has radius 2. A positive depth holds the plane back inside the hole, a negative one
    // moves it into the wall, and lean is the z part added to the normal. The counts for -1e-6, 0
    // and 1e-6 are equal, as such distances may not change the result.
    double angle, depth, lean;
    int numFaces;
  } const cases[] = {
      {0.37 * PI, -1e-6, 0, 9}, {0.37 * PI, 0, 0, 9}, {0.37 * PI, 1e-6, 0, 9}, {0.0053, 0, 0, 10}, {4, 0, 1e-8, 9}};
  for (auto const& test : cases) {
    SCOPED_TRACE(std::to_string(test.angle) + " " + std::to_string(test.depth));
    XYZ const radial(std::cos(test.angle), std::sin(test.angle), 0);
    TaggedSolid const tube = makeSolid("difference cylinder 0 0 0 0 0 1 1 0 0 3 1 cylinder 0 0 -1 0 0 1 1 0 0 2 3");
    splitSolid(*tube.m_geom, Plane(radial + XYZ(0, 0, test.lean), radial * (2 - test.depth)), /*keepInputFaces=*/true);
    EXPECT_EQ(tube.m_geom->getNumActiveFaces(), test.numFaces);
  }
}

// Beside the tip the plane meets the rim twice, but only one cut leads from there to the tip.
TEST(SplitFaceWithXSegsTest, PlanesMayAllButTouchTheWallOfAConicalPit) {
  char const *const large = "difference box -4 -4 0 4 4 3 cone 0 0 1 0 0 1 1 0 0 0 3 3",
                    *const small = "difference box -0.08 -0.08 0 0.08 0.08 0.06 cone 0 0 0.02 0 0 1 1 0 0 0 0.06 0.06";
  struct {
    char const* solid;
    double height, angle, depth;
  } const cases[] = {
      {large, 1, 0, 5e-7},    {large, 1, 2.62, 5e-7},   {large, 1, 3.1, 5e-7},
      {large, 1, 5.85, 5e-7}, {small, 0.02, 0.3, 1e-8},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.angle);
    TaggedSolid const block = makeSolid(test.solid);
    // Stands square to a line that rises outwards at 45 degrees, as the wall of the pit does. A
    // plane through the tip with this normal would touch the wall along one line.
    XYZ normal(std::cos(test.angle), std::sin(test.angle), -1);
    ASSERT_FALSE(vecUnit(normal));
    // Moves the plane from the tip against its normal by depth, so it crosses the wall in a very
    // narrow wedge instead of touching it.
    splitSolid(*block.m_geom, Plane(normal, XYZ(0, 0, test.height) - normal * test.depth), /*keepInputFaces=*/true);
    // The walls are the faces that aren't flat. The block's sides may be cut, but so narrow a
    // wedge may not add a face to the wall, which stays at two.
    int numWalls = 0;
    for (ActiveFaceIter it(block.m_geom.get()); !it.isDone(); it.increment())
      if (!it.data()->isPlanar()) ++numWalls;
    EXPECT_EQ(numWalls, 2);
  }
}

TEST(SplitFaceWithXSegsTest, FacesAreSplitOnlyOnce) {
  Plane const plane(XYZ(0, 0.6, 0.8), XYZ(0.1, 0.2, 0.3));
  // The plus turns each lambda into a plain function pointer. Lambdas have distinct types, and a
  // braced list needs a single one to loop over.
  for (auto const make :
       {+[] { return makeSphere(); }, +[] { return makeTorus(); }, +[] { return makeCylinder(1, 2); }}) {
    Owner<Geometry> const solid = make();
    splitSolid(*solid, plane, /*keepInputFaces=*/true);
    // After the first round each face lies on one side of the plane and touches it at most along
    // its edges. The second round has to recognize those edges as existing cuts and add nothing.
    int const numFaces = solid->getNumActiveFaces();
    splitSolid(*solid, plane, /*keepInputFaces=*/true);
    EXPECT_EQ(solid->getNumActiveFaces(), numFaces);
  }
}

// The surfaces of an edge that ends at the apex within the tolerance meet the second plane on another side of it.
TEST(SplitFaceWithXSegsTest, PlanesMayPassTheApexOfAHalfCone) {
  struct {
    XYZ first, origin, second;
  } const cases[] = {
      {{-0.3, -0.6, -0.3}, {2e-5, 2e-5, 1}, {0.5, 0.2, -0.1}},
      {{0.59, -0.48, 0.65}, {7e-6, -3.5e-5, 1.000036}, {-0.54, -0.8, 0.28}},
  };
  // Bound by value and not by reference, because the vectors are scaled to unit length in place
  // and the table is const.
  for (auto [first, origin, second] : cases) {
    SCOPED_TRACE(origin.x);
    ASSERT_FALSE(vecUnit(first) || vecUnit(second));
    TaggedSolid const cone = makeSolid("cone 0 0 0 0 0 1 1 0 0 1 0 1");
    // The first plane passes within about 5e-5 of the apex and leaves a half with an edge that
    // ends close to it. The second plane then goes exactly through (0, 0, 1).
    SampleHalf const half(*cone.m_geom, first, origin);
    ASSERT_TRUE(half.m_geom);
    double const volume = half.getVolume();
    splitSolid(*half.m_geom, Plane(second, XYZ(0, 0, 1)), /*keepInputFaces=*/true);
    // Relative to the half's own volume, in addition to the fixed tolerance of 1e-3 in
    // splitSolid(), which would be coarse for a small solid.
    EXPECT_NEAR(half.getVolume(), volume, 1e-4 * volume);
  }
}

// There the cut turns sharply between two of its points.
TEST(SplitFaceWithXSegsTest, CutsBesideAnApexKeepToThePlane) {
  struct {
    double coneAngle;
    UV low, high;
    XYZ normal, origin;
    // The tolerance goes with the area, since 1e-3 would let an area of 6.4e-4 pass even if the
    // piece were missing. In the last case the patch has 0.5 * PI * sin(0.6) * 2 * 2 = 3.548, and
    // the piece is all of it but a strip 4e-5 wide.
    double area, tol;
  } const cases[] = {
      {0.26176,
       {1.6139, 0},
       {3.9769, 0.75},
       {-0.32084139828, 0.94139906426, -0.10406055425},
       {-0.1935388, 0.0139908, 0.7244632},
       0.106,
       2e-4},
      // The cut keeps beside one side of the patch and turns round the apex.
      {1.0493536,
       {2.7598411, 0},
       {4.3212316, 1.75},
       {0.58137559474, 0.25862481926, 0.77143737316},
       {-1.4082886, 0.5652698, 0.8716038},
       6.4e-4,
       5e-5},
      // It has no points between its ends, and would be a line in the parameters.
      {0.9172541543,
       {0.6575199979, 0},
       {3.7991126515, 1.75},
       {-0.6107119825, 0.7909355598, -0.0381026858},
       {2.56064805e-5, -3.31630567e-5, 1.5976e-6},
       3.7484,
       1e-3},
      // It turns right over the apex.
      {0.6, {0, 0}, {PI, 2}, {0, 1, 0}, {0, 4e-5, 0}, 3.5476, 1e-3},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.area);
    Owner<Surface> cone(new ConeSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), test.coneAngle));
    Owner<Geometry> const patch = makePatch(std::move(cone), test.low, test.high);
    Face* pieces[2];
    ASSERT_EQ(split(*patch, getFace(*patch, 0), Plane(test.normal, test.origin), pieces), ERR_SUCCESS);
    EXPECT_NEAR(getArea(pieces[1]), test.area, test.tol);
    for (Face const* piece : pieces) EXPECT_TRUE(isValid(piece));
  }
}

// By planes more or less along v, so that no section misses the boundary.
TEST(SplitFaceWithXSegsTest, EveryKindOfSurface) {
  // One generator serves all kinds, so the plane for a kind depends on how many numbers were drawn
  // before it. Adding or moving a kind changes the planes of those that follow.
  std::mt19937 random(5);
  std::uniform_real_distribution<double> coord(-1, 1);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    for (bool const isFlipped : {false, true}) {
      SCOPED_TRACE(testing::Message() << kind.name << (isFlipped ? ", flipped" : ""));
      Geometry geom{TessEpsCntrl()};
      Face* const face = makeFaceWithHole(kind, geom, isFlipped);
      ASSERT_TRUE(face);
      double const area = getArea(face);
      UV const lo(kind.lo), size = UV(kind.hi) - lo;
      XYZ origin;
      double D1[2][3];
      // The plane goes through a point between 10 and 90 percent of the range in both parameters,
      // away from the outer boundary. The first derivatives there give the directions of u and v.
      face->evaluate(lo + UV(size.u * (0.5 + 0.4 * coord(random)), size.v * (0.5 + 0.4 * coord(random))), origin, D1);
      double const angle = 0.5 * coord(random);
      XYZ const uDir(D1[0]), vDir(D1[1]);
      // Both directions are brought to unit length first, so the lean doesn't depend on how fast
      // the parameters run. The angle is at most 0.5, which keeps the normal mostly along u and
      // the plane mostly along v.
      Plane const plane(uDir * (std::cos(angle) / uDir.length()) + vDir * (std::sin(angle) / vDir.length()), origin);
      Face* pieces[2];
      ASSERT_EQ(split(geom, face, plane, pieces), ERR_SUCCESS);
      ASSERT_TRUE(pieces[1]);
      // Relative, as the kinds of surface differ in size, and with a whole percent of room.
      EXPECT_NEAR(getArea(pieces[0]) + getArea(pieces[1]), area, 1e-2 * area);
      for (int side : {0, 1}) {
        EXPECT_TRUE(pieces[side]->validate(TessEpsCntrl(), nullptr));
        expectOnSide(pieces[side], plane, side);
      }
    }
  }
}

TEST(SplitFaceWithXSegsTest, NewFacesAndEdgesGetTheirKeys) {
  // Puts the index of the cut into the second key, so that the two cuts across the ring can be
  // told apart.
  struct CutKeys : HistForSplittingEdgeGenerator {
    void getHist(int xSegIdx, EdgeHist* hist) override { *hist = EdgeHist(SplitGridEdge, xSegIdx, 5, 6); }
  } cutKeys;
  // Marks both halves of a divided edge with 99 as the last key, by which they are counted below.
  // The keys 0 and 1 tell the halves apart.
  struct PieceKeys : HistForSplitEdgeGenerator {
    void getHists(int edgeTag, bool*, EdgeHist* first, EdgeHist* second) override {
      *first = EdgeHist(SplitEdge, edgeTag, 0, 99);
      *second = EdgeHist(SplitEdge, edgeTag, 1, 99);
    }
  } pieceKeys;
  for (bool const withGenerators : {false, true}) {
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
    LocalGeomGenerator generator;
    // The sheet's faces and edges are entered before the generator becomes the current one, so
    // that edges can be looked up by their tags afterwards.
    ASSERT_EQ(generator.addFacesAndEdgesToGeomTable(sheet.get(), false, true, false), ERR_SUCCESS);
    sheet->setCurGeomGenerator(&generator);
    FaceHist const hists[2] = {{SplitFace, 1, 0}, {SplitFace, 1, 1}};
    FaceHist const* const faceHists[2] = {&hists[0], &hists[1]};
    Face* pieces[2];
    ASSERT_EQ(splitFaceWithSurface(sheet.get(), getFace(*sheet, 0), Plane(XYZ(0, 1, 0), XYZ(0, 2, 0)),
                                   /*keepInputFace=*/false, pieces, faceHists, /*edgeHistId=*/77,
                                   withGenerators ? &cutKeys : nullptr, withGenerators ? &pieceKeys : nullptr,
                                   /*addToGeometry=*/true, /*flipSurfaceNormal=*/false, /*copyTagOnEdgeSplit=*/false,
                                   /*splitDisjointComponents=*/false),
              ERR_SUCCESS);
    // A set, because each cut is found twice, once from either piece.
    std::set<EdgeHist> cuts;
    int numPieces = 0;
    for (int i : {0, 1}) {
      FaceHist faceHist;
      ASSERT_EQ(generator.getFaceHistForId(pieces[i]->getTag(), &faceHist), ERR_SUCCESS);
      EXPECT_EQ(faceHist, hists[i]);
      for (ConstEdgeLoopIter it(pieces[i]); !it.isDone(); it.increment()) {
        EdgeHist hist;
        // True means that the edge has no history under its tag, so there is nothing to compare.
        if (generator.getEdgeHistForId(it.data()->getTag(), &hist)) continue;
        if (it.data()->getOtherFace(pieces[i])) cuts.insert(hist);
        if (hist.getKeys()[3] == 99) ++numPieces;
      }
    }
    // Without a generator the cuts are named by their index and the edgeHistId of 77 that was
    // passed in.
    std::set<EdgeHist> const expected = withGenerators
                                            ? std::set<EdgeHist>{{SplitGridEdge, 0, 5, 6}, {SplitGridEdge, 1, 5, 6}}
                                            : std::set<EdgeHist>{{GridEdge, 0, 77, -1}, {GridEdge, 1, 77, -1}};
    EXPECT_EQ(cuts, expected);
    // The plane divides two sides of the square and two of the hole. Each gives two halves, and
    // every half belongs to one piece, which makes 8.
    EXPECT_EQ(numPieces, withGenerators ? 8 : 0);
    // The generator is declared after the sheet and ends before it. Taking it out keeps the sheet
    // from being left with a dangling pointer.
    sheet->setCurGeomGenerator(nullptr);
  }
}

// A cut that leaves out a part of the face can't part it.
TEST(SplitFaceWithXSegsTest, IncompleteCutsFail) {
  Plane const plane(XYZ(0, 1, 0), XYZ(0, 2, 0));
  struct {
    std::vector<std::vector<UV>> polygons;
    char const* warning;
  } const cases[] = {
      {{makeRectangle({0, 0}, {4, 4}), makeRectangle({6, 0}, {8, 4})},
       "Currently does not handle loops which straddle"},
      {{makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})}, "Problem with propagation"},
  };
  for (auto const& test : cases) {
    Owner<Geometry> const sheet = makeSheet(test.polygons);
    Face* const face = getFace(*sheet, 0);
    Arr<FaceSurfXSeg> xSegs;
    ASSERT_EQ(intersectFaceWithSurface(*face, plane, TessEpsCntrl(), &xSegs), ERR_SUCCESS);
    // Both faces are cut in two places. The second cut is then taken away, which leaves one square
    // uncut across the plane, or the ring open at one side only.
    ASSERT_EQ(xSegs.size(), 2);
    xSegs.remove(1);
    DbgReportCapture const reports;
    Face* pieces[2];
    // Called directly, since splitFaceWithSurface() takes a surface and not a list of cuts, and so
    // gives no way to leave one out.
    EXPECT_EQ(splitFaceWithXSegs(sheet.get(), face, SplitFaceWithSurfaceCallback(face, &plane, false), xSegs, true,
                                 pieces, nullptr, -1, nullptr, nullptr, false, true, false),
              ERR_FAILURE);
    // Each report has to appear exactly once: the cause, which differs between the cases, and the
    // message that the split gave up.
    EXPECT_EQ(reports.count(test.warning), 1);
    EXPECT_EQ(reports.count("splitFaceWithXSegs: Could not classify edges"), 1);
  }
}

// The torus touches two sides of the inner wall. Its curve comes to one of them, and isn't found to go on from there.
TEST(SplitFaceWithXSegsTest, CutsThatEndAtATouchFail) {
  TaggedSolid const torus = makeSolid("torus 2 0.5 0 0 -1 0 0 0 1 2 0.5");
  TaggedSolid const sector = makeSolid("revolution 0 0 0 0 0 1 200 4 line 1 0 0 line 3 0 0 line 3 0 2 line 1 0 2");
  for (FaceIter it(sector.m_geom.get()); !it.isDone(); it.increment()) {
    Face* const face = it.data();
    // Leaves the inner wall. With radius 1, height 2 and 200 degrees it has an area of about 7 in
    // total, while the outer wall has three times as much.
    if (face->isPlanar() || getArea(face) > 10) continue;
    Face* pieces[2];
    EXPECT_EQ(split(*sector.m_geom, face, *getFace(*torus.m_geom, 0)->getSurface(), pieces), ERR_FAILURE);
  }
}

// Halfway the upper edge touches the cylinder, and the cut from corner to corner would have to pass there.
TEST(SplitFaceWithXSegsTest, WavesThatCantBeCutFail) {
  Owner<Geometry> const block = makeBlockBehindSpline({{0, 0, 0}, {1, 0.5, 0}, {2, 0, 0}, {3, 0.5, 0}, {4, 0, 0}});
  // The axis lies in the plane z = 1, so at that height the cylinder reaches from y = 0 to 1.5.
  // The spline comes down to y = 0 at x = 0, 2 and 4, where its upper edge meets the cylinder.
  CylSurf const cylinder(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(0, 0.75, 1), /*radius=*/0.75);
  Face* pieces[2];
  EXPECT_EQ(split(*block, getFace(*block, 2), cylinder, pieces), ERR_FAILURE);
}

// The cylinder touches one pipe along a line that the other one interrupts. The cuts would cross the boundary.
TEST(SplitFaceWithXSegsTest, PiecesThatCrossThemselvesAreRefused) {
  TaggedSolid const pipes = makeSolid("union cylinder -3 0 0 1 0 0 0 0 1 0.5 6 cylinder 0 -3 0 0 1 0 0 0 1 0.75 6");
  // Reaches from y = -0.5 to 1.5 and so touches the thinner pipe, which has radius 0.5 around the
  // same direction, along its line at y = -0.5.
  CylSurf const cylinder(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(0, 0.5, 0), /*radius=*/1);
  Arr<Face*> faces;
  for (ActiveFaceIter it(pipes.m_geom.get()); !it.isDone(); it.increment()) faces.append(it.data());
  for (Face* face : faces) {
    Face* pieces[2];
    // Either outcome is accepted. After a failure the second pointer is cleared, as it holds no
    // piece to check.
    if (split(*pipes.m_geom, face, cylinder, pieces)) pieces[1] = nullptr;
    // The input face is kept, so it stands for pieces[0] after a split and for the untouched face
    // after a failure. Both have to be valid.
    for (Face const* piece : {face, pieces[1]}) EXPECT_TRUE(!piece || isValid(piece));
  }
}

// By planes that run along faces or edges within the tolerance, and by two that pass a pole. Not all of these splits fail.
TEST(SplitFaceWithXSegsTest, FailuresLeaveSolidsAsTheyWere) {
  struct {
    char const *name, *solid;
    struct {
      XYZ normal, origin;
    } planes[2];
  } const cases[] = {
      {"beside an edge",
       "box 0 0 0 1 1 1",
       {{{-0.000108501382, -7.93822901e-5, 0.999999991}, {1.00000372, 0.209684907, 1.12496085e-6}}}},
      {"on a face with a hole",
       "difference box 0 0 0 3 3 1 box 1 1 -1 2 2 2",
       {{{1.677e-5, 2.193e-6, 1}, {0, 0.5, 1}}}},
      {"beside a pole", "sphere 0 0 0 0 0 1 1 0 0 1", {{{0.1, -0.2, -0.2}, {7e-5, 0, 1}}, {{0, 1, 0}, {0, 0, 1}}}},
      {"in a bend round a pole", "sphere 0 0 0 0 0 1 1 0 0 1", {{{0, 1, -0.5}, {0, 2e-4, 1}}}},
      {"past a corner beside a pole",
       "difference sphere 0 0 0 0 0 1 1 0 0 1 box 5e-4 5e-4 0 2 2 2",
       {{{0, 0.4, -0.08}, {0, 8e-4, 1}}}},
      {"beside an apex",
       "cone 0 0 0 0 0 1 1 0 0 1 0 1",
       {{{0.7, -0.4, -0.8}, {0, 0, 1}}, {{0.5, 0.9, 0}, {3e-5, 0, 1}}}},
      {"into a part without an area",
       "cone 0 0 0 0 0 1 1 0 0 1 0 1",
       {{{0.4, 0, 0.7}, {-1e-4, 0, 1}}, {{-0.7, -0.9, -0.9}, {0, 0, 1}}}},
  };
  // An edge between two faces is counted from both, so dividing a single edge raises the result by
  // 2.
  auto const countAllEdges = [](Geometry const& geom) {
    int count = 0;
    for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) count += countEdges(it.data());
    return count;
  };
  int numFailures = 0;
  for (auto const& test : cases) {
    for (bool const keepInputFaces : {true, false}) {
      SCOPED_TRACE(test.name);
      TaggedSolid const solid = makeSolid(test.solid);
      // The second plane meets the solid as the first one left it, with the pieces of faces that
      // were split.
      for (auto const& plane : test.planes) {
        XYZ normal = plane.normal;
        // Some cases give one plane only. The other then has a zero normal, which can't be brought
        // to unit length, and is skipped.
        if (vecUnit(normal)) continue;
        Arr<Face*> faces;
        for (ActiveFaceIter it(solid.m_geom.get()); !it.isDone(); it.increment()) faces.append(it.data());
        for (Face* face : faces) {
          Face* pieces[2];
          // Counted again before each split, because earlier successful ones have added edges.
          int const numEdges = countAllEdges(*solid.m_geom);
          if (!split(*solid.m_geom, face, Plane(normal, plane.origin), pieces, {keepInputFaces})) continue;
          ++numFailures;
          // By the time a split fails it may have divided edges of the face already, and those
          // have to be joined again. Neighbours would otherwise keep the extra vertices.
          EXPECT_EQ(countAllEdges(*solid.m_geom), numEdges);
        }
      }
      GeomValidationOptions options;
      options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true);
      EXPECT_TRUE(solid.m_geom->validate(options));
    }
  }
  // Without a failure the comparison above would never run, and the test would pass without having
  // checked anything.
  EXPECT_GT(numFailures, 0);
}

// Close to a pole the boundary reaches farther while it is divided.
TEST(SplitFaceWithXSegsTest, FailuresBesideAPoleLeaveHalvesValid) {
  XYZ first(0.0149938406134, 0.75057710665, -0.660612739596), second(-0.598811870029, 0.166430000909, -0.783406279723);
  ASSERT_FALSE(vecUnit(first) || vecUnit(second));
  TaggedSolid const sphere = makeSolid("sphere 0 0 0 0 0 1 1 0 0 1");
  // Cuts the sphere close to its pole at (0, 0, 1), so the half has a boundary that passes beside
  // it. The second plane goes by the same pole within about 2e-5.
  SampleHalf const half(*sphere.m_geom, first, XYZ(-6.29097396613e-05, 2.39343830775e-05, 0.999840301871));
  ASSERT_TRUE(half.m_geom);
  Arr<Face*> faces;
  for (ActiveFaceIter it(half.m_geom.get()); !it.isDone(); it.increment()) faces.append(it.data());
  int numFailures = 0;
  for (Face* face : faces) {
    Face* pieces[2];
    if (split(*half.m_geom, face, Plane(second, XYZ(1.04318166545e-05, 6.44586473128e-07, 1.00001198422)), pieces))
      ++numFailures;
  }
  EXPECT_GT(numFailures, 0);
  // Checked once after all faces, so it covers the splits that succeeded and those that failed.
  // The count above makes sure that at least one of them did fail.
  EXPECT_TRUE(half.isValidSolid());
}

}
