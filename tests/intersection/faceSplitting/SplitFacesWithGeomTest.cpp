/*
 * Splits flat sheets and solid bodies with splitFacesWithGeom and checks areas, face counts, keys
 * and error codes. In the flat tests a sheet is built from polygons, cut by upright walls or
 * solids, and then inspected in place, because the input geometry itself is changed. The original
 * face object survives with one part of the area, and the map newFaces leads from it to the face
 * that took the rest. Areas serve as the main evidence: both parts must add up to the uncut face,
 * and a refused split must leave the sheet as it was.
 */
#include "intersection/faceSplitting/SplitFacesWithGeom.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "booleans/solid/SampleTextSolids.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "intersection/faceSplitting/SplitterGeometry.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Negative results are let through, so a face whose loops run the wrong way round cannot pass for
// one with the positive area that the tables expect.
double getArea(Face const* face) { return face->computeArea(/*allowNegative=*/true); }

TEST(SplitFacesWithGeomTest, FacesKeepThePartBehindTheSplitter) {
  std::vector<UV> const square = makeRectangle({0, 0}, {10, 10});
  // The kept part, area, lies to the left of a wall's direction. The wall from (4, -1) to (4, 11)
  // keeps x < 4, which is 4 * 10 = 40, and the same wall reversed keeps the other 60. With the
  // hole the face measures 96, and the cut at x = 4 takes 2 from the hole on either side: 40 - 2 =
  // 38 and 60 - 2 = 58.
  struct {
    char const* name;
    std::vector<std::vector<UV>> polygons;
    std::vector<std::pair<UV, UV>> walls;
    double area, newArea;  // 0: not split
    bool isInFront = false;
  } const cases[] = {
      {"wall", {square}, {{{4, -1}, {4, 11}}}, 40, 60},
      {"wall that looks back", {square}, {{{4, 11}, {4, -1}}}, 60, 40},
      {"wall beside the face", {square}, {{{20, -1}, {20, 11}}}, 100, 0},
      {"wall on a plane that crosses", {square}, {{{4, 50}, {4, 60}}}, 100, 0},
      {"wall on the boundary", {square}, {{{10, -1}, {10, 11}}}, 100, 0},
      {"corner", {square}, {{{4, -1}, {4, 5}}, {{4, 5}, {-1, 5}}}, 20, 80},
      {"box", {square}, {{{2, 2}, {6, 2}}, {{6, 2}, {6, 6}}, {{6, 6}, {2, 6}}, {{2, 6}, {2, 2}}}, 16, 84},
      {"slab", {square}, {{{7, -1}, {7, 11}}, {{3, 11}, {3, -1}}}, 40, 60},
      {"hole", {square, makeHole({3, 3}, {5, 5})}, {{{4, -1}, {4, 11}}}, 38, 58},
      // The cut of the first wall, which stands elsewhere, leaves the face before the second one.
      {"ambiguous", {square}, {{{6, 60}, {6, 50}}, {{3, -1}, {3, 11}}}, 70, 30, true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    SheetWithHistory sheet(test.polygons);
    crs::Map<Face*, Face*> newFaces;
    crs::Set<Face*> facesInFront;
    // Also serves as the expected size of newFaces below: one entry for a split face, none
    // otherwise.
    bool const isSplit = test.newArea > 0;
    EXPECT_EQ(splitFacesWithGeom(sheet.geom.get(), makeWalls(test.walls).get(), /*pFacesToSplit=*/nullptr, &newFaces,
                                 /*copyTagOnEdgeSplit=*/true, /*mergeBySide=*/true, /*splitSelfTouchingLoops=*/false,
                                 &facesInFront),
              isSplit ? ERR_SUCCESS : ERR_NOT_APPLICABLE);
    EXPECT_TRUE(sheet.face->validate(sheet.getTols(), nullptr));
    EXPECT_NEAR(getArea(sheet.face), test.area, 1e-9);
    // Two faces even for the slab, whose outer part consists of two separate strips of 30 each:
    // pieces on the same side of the splitter end up in one face.
    EXPECT_EQ(sheet.geom->getNumActiveFaces(), isSplit ? 2 : 1);
    // Normally the original face is the part behind the splitter. Only in the last case does it
    // keep the part in front, 70 instead of 30, and then it has to be reported here so that a
    // caller can tell.
    EXPECT_EQ(facesInFront.count(sheet.face), test.isInFront);
    ASSERT_EQ(newFaces.size(), isSplit);
    if (!isSplit) continue;
    EXPECT_TRUE(newFaces.at(sheet.face)->validate(sheet.getTols(), nullptr));
    EXPECT_NEAR(getArea(newFaces.at(sheet.face)), test.newArea, 1e-9);
  }
}

// They meet no side of the face, and two of them each other only in a point.
TEST(SplitFacesWithGeomTest, RoundSidesCutWithinTheFace) {
  // The areas are those of the sections at z = 0. Round ends add a full circle to a rectangle, so
  // the first case gives 2 * 2 + PI. The leaning column has radius 1 and an axis whose z component
  // is 0.8, which stretches its section into an ellipse of PI / 0.8.
  struct {
    char const *name, *body;
    double area;
  } const cases[] = {
      {"round ends", "prism 0 0 4 4 line -1 -1 -2 arc 1 -1 -2 2 0 -2 line 1 1 -2 arc -1 1 -2 -2 0 -2", 4 + PI},
      {"ball", "sphere 0 0 0 0 0 1 1 0 0 1", PI},
      {"tube", "difference cylinder 0 0 -2 0 0 1 1 0 0 2 4 cylinder 0 0 -2 0 0 1 1 0 0 1 4", 3 * PI},
      {"two with round ends, a line of one through the middle of the other",
       "union prism 0 0 4 4 line -3.5 -1 -2 arc -2.5 -1 -2 -2 -0.5 -2 line -2.5 0 -2 arc -3.5 0 -2 -4 -0.5 -2 "
       "prism 0 0 4 4 line 2.625 -0.375 -2 arc 3.375 -0.375 -2 3.75 0 -2 line 3.375 0.375 -2 arc 2.625 0.375 -2 2.25 0 "
       "-2",
       1.5625 + 0.390625 * PI},
      {"leaning column", "cylinder -3 0 -4 0.6 0 0.8 0 1 0 1 10", PI / 0.8},
      {"slots whose ends touch in their middle, a little out of line",
       "union union prism 0 0 4 4 arc -2.5 0.5 -2 -2 1 -2 line -2.5 1.5 -2 arc -3.5 1.5 -2 -4 1 -2 line -3.5 0.5 -2 "
       "prism 0 0 4 4 arc 0.5 0 -2 1 0.5 -2 line 0.5 1 -2 arc -0.5 1 -2 -1 0.5 -2 line -0.5 0 -2 "
       "prism 0 0 4 4 arc 4 0.5 -2 4.5 1 -2 line 4 1.5 -2 arc 3 1.5 -2 2.5 1 -2 line 3 0.5 -2",
       3 + 0.75 * PI},
      {"steel angle whose fillets are rounded to 5 decimals",
       "prism 0 0 4 8 line 0 0 -2 line 0.29402 0.0596 -2 arc 0.29203 0.0694 -2 0.28348 0.0821 -2 "
       "line 0.26846 0.08503 -2 arc 0.06264 0.04331 -2 0.0326 0.04917 -2 line 0.0155 0.07456 -2 "
       "line -0.0302 0.29998 -2 line -0.0596 0.29402 -2",
       0.01736},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    SheetWithHistory sheet({makeRectangle({-5, -5}, {5, 5})});
    crs::Map<Face*, Face*> newFaces;
    // The assertion has to stop the test on failure, since the lookup in newFaces below needs an
    // entry for the face.
    ASSERT_EQ(
        splitFacesWithGeom(sheet.geom.get(), makeSolid(test.body).m_geom.get(), nullptr, &newFaces, true, true, false),
        ERR_SUCCESS);
    EXPECT_NEAR(getArea(sheet.face), test.area, 0.01);
    EXPECT_NEAR(getArea(newFaces.at(sheet.face)), 100 - test.area, 0.01);
  }
}

// A splitter that ends inside the face without enclosing anything, or merely touches it, separates
// nothing and gives ERR_NOT_APPLICABLE. Columns whose outline cannot be closed must give
// ERR_FAILURE instead of a partial cut. In both situations the sheet has to stay whole.
TEST(SplitFacesWithGeomTest, OnlyFilmsAndRidgesMayEndWithinTheFace) {
  // Two upright rectangles, one in the plane y = 0 and one in x = 0. Both end well within the 10
  // by 10 sheet, so neither reaches its boundary.
  std::vector<XYZ> const corners = {{3.5, 0, -5}, {4.5, 0, -5}, {4.5, 0, 5}, {3.5, 0, 5},
                                    {0, 1, -5},   {0, 4, -5},   {0, 4, 5},   {0, 1, 5}};
  char const* const text =
      "union prism 0 0 4 4 line -4 -1 -2 line -2 -1 -2 line -2 0 -2 line -4 0 -2 "
      "prism 0 0 4 6 arc 0.01239 1.99992 -2 -0.34295 1.85787 -2 line -0.49377 1.50616 -2 "
      "arc -0.50616 0.50623 -2 -0.3641 0.15089 -2 arc -0.01239 8e-05 -2 0.34295 0.14213 -2 "
      "line 0.49377 0.49384 -2 arc 0.50616 1.49377 -2 0.3641 1.84911 -2";
  TaggedSolid const columns = makeSolid(text), standing = makeSolid(text);
  // The columns start at z = -2, so lifting them by 2 puts their base into the plane of the sheet.
  // They then meet it with a whole face rather than pass through it.
  ASSERT_EQ(standing.m_geom->transform(Trf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 2))), ERR_SUCCESS);
  // The triangle has its tip at z = 0 and its other corners at z = -2, so the ridge is the only
  // part that reaches the sheet.
  TaggedSolid const gable = makeSolid("prism 0 3 0 3 line 0 0 0 line 1 0 -2 line -1 0 -2");
  // The second polyhedron repeats each rectangle with its corners in reverse order, which gives
  // two coincident faces that look opposite ways.
  Owner<Geometry> const films = makePolyhedron(corners, {{{0, 1, 2, 3}}, {{4, 5, 6, 7}}}),
                        filmsWithTwoFaces =
                            makePolyhedron(corners, {{{0, 1, 2, 3}}, {{3, 2, 1, 0}}, {{4, 5, 6, 7}}, {{7, 6, 5, 4}}});
  struct {
    char const* name;
    Geometry const* splitter;
    Err err;
  } const cases[] = {{"films", films.get(), ERR_NOT_APPLICABLE},
                     {"films with a face on either side", filmsWithTwoFaces.get(), ERR_NOT_APPLICABLE},
                     {"gable whose ridge touches the face", gable.m_geom.get(), ERR_NOT_APPLICABLE},
                     {"columns, one of which rounding leaves joined to the face", columns.m_geom.get(), ERR_FAILURE},
                     {"the same that stand on the face", standing.m_geom.get(), ERR_FAILURE}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    SheetWithHistory sheet({makeRectangle({-5, -5}, {5, 5})});
    EXPECT_EQ(splitFacesWithGeom(sheet.geom.get(), test.splitter, nullptr, nullptr, true, true, false), test.err);
    // The count and the area together show that a failed call, too, leaves no half-finished split
    // behind.
    EXPECT_EQ(sheet.geom->getNumActiveFaces(), 1);
    EXPECT_NEAR(getArea(sheet.face), 100, 1e-9);
  }
}

// If each wall cut all pieces, their number would grow with the square of that of the walls.
TEST(SplitFacesWithGeomTest, ManyWallsCutOnlyPiecesThatTheyMeet) {
  int const numWalls = 100;
  std::vector<UV> const ring = makeCircle(numWalls, 10);
  std::vector<std::pair<UV, UV>> walls;
  // The modulo joins the last wall to the first, without which the ring would stay open and
  // enclose nothing.
  for (int i = 0; i < numWalls; ++i) walls.push_back({ring[i], ring[(i + 1) % numWalls]});
  SheetWithHistory sheet({makeRectangle({-20, -20}, {20, 20})});
  crs::Map<Face*, Face*> newFaces;
  ASSERT_EQ(splitFacesWithGeom(sheet.geom.get(), makeWalls(walls).get(), nullptr, &newFaces, true, true, false),
            ERR_SUCCESS);
  // A regular polygon with n corners on radius 10 has the area n / 2 * 100 * sin(2 * PI / n),
  // which is 5000 * sin(TWO_PI / 100), about 314. The rest of the 40 by 40 sheet is about 1286, so
  // the minimum picks the ring whichever face holds it.
  EXPECT_NEAR(std::min(getArea(sheet.face), getArea(newFaces.at(sheet.face))), 5000 * std::sin(TWO_PI / numWalls),
              1e-6);
  // The limit is 2000 faces for 100 walls. It grows linearly, whereas cutting every piece with
  // every wall would lead to numbers in the order of 100 * 100.
  EXPECT_LT(sheet.geom->m_faces.size(), 20 * numWalls);  // with those that were joined again
}

TEST(SplitFacesWithGeomTest, UnboundedFacesAmongManyWallsCutToo) {
  std::vector<std::pair<UV, UV>> wallsBeside;
  for (int i = 0; i < 70; ++i) wallsBeside.push_back({UV(10 + i, 0), UV(10 + i, 1)});
  Owner<Geometry> const splitter = makeWalls(wallsBeside);
  // This face gets a plane through x = 0.5 but no loops, so it has no extent to compare with that
  // of the sheet. The 70 walls start only at x = 10, so the cut has to come from this one.
  auto* const unbounded = new Face(/*hist=*/nullptr, new Plane(XYZ(1, 0, 0), XYZ(0.5, 0, 0)), splitter.get(),
                                   /*normalFlipped=*/false);
  unbounded->setTag(1000);
  SheetWithHistory sheet;
  ASSERT_EQ(splitFacesWithGeom(sheet.geom.get(), splitter.get(), nullptr, nullptr, true, true, false), ERR_SUCCESS);
  EXPECT_NEAR(getArea(sheet.face), 1, 1e-9);
}

// The tip of the notch lies on the wall, so that the parts behind it meet there.
TEST(SplitFacesWithGeomTest, PartsThatTouchBecomeOneFace) {
  for (bool const splitSelfTouchingLoops : {false, true}) {
    // The wall at y = 2 runs through the notch's tip (2, 2). Above it lie two triangles of area 2
    // that share only this point, and below it a 4 by 2 rectangle. The triangles must form one
    // face with two loops, whether or not self-touching loops are to be split.
    SheetWithHistory sheet({{{0, 0}, {4, 0}, {4, 4}, {2, 2}, {0, 4}}});
    crs::Map<Face*, Face*> newFaces;
    ASSERT_EQ(splitFacesWithGeom(sheet.geom.get(), makeWalls({{{-1, 2}, {5, 2}}}).get(), nullptr, &newFaces, true, true,
                                 splitSelfTouchingLoops),
              ERR_SUCCESS);
    EXPECT_NEAR(getArea(sheet.face), 4, 1e-9);
    EXPECT_EQ(sheet.face->numLoops(), 2);
    EXPECT_NEAR(getArea(newFaces.at(sheet.face)), 8, 1e-9);
  }
}

// The parts on either side are joined anew: one comes to an apex, others lie more than half a turn apart or beside a gap.
TEST(SplitFacesWithGeomTest, JoinedPartsKeepTheirParameters) {
  struct {
    char const *body, *splitter;
    size_t numSplit;
  } const cases[] = {
      {"cone 0 0 0 0 0 1 1 0 0 0 0.75 0.6", "box -1 -0.25 0.25 4 4 1.75", 3},
      {"revolution 0 0 0 0 0 1 321 4 line 0 0 0 line 1 0 0 line 1 0 1 line 0 0 1", "box 0.3 -2 0.3 2 2 0.6", 3},
      {"revolution 0 0 0 0 0 1 340 3 line 0 0 0 line 1 0 2 line 0 0 2", "box 0.6 -0.5 1.4 0.9 0.8 2.8", 4},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.body);
    TaggedSolid const body = makeSolid(test.body), splitter = makeSolid(test.splitter);
    // Sums over the active faces only, so faces that the split has retired are not counted twice.
    // Cutting moves area between faces but adds none, hence the sum must match the one taken
    // before.
    auto const getSurfaceArea = [&] {
      double area = 0;
      for (ActiveFaceIter it(body.m_geom.get()); !it.isDone(); it.increment()) area += getArea(it.data());
      return area;
    };
    double const area = getSurfaceArea();
    crs::Map<Face*, Face*> newFaces;
    ASSERT_EQ(splitFacesWithGeom(body.m_geom.get(), splitter.m_geom.get(), nullptr, &newFaces, true, true, false),
              ERR_SUCCESS);
    EXPECT_EQ(newFaces.size(), test.numSplit);
    EXPECT_NEAR(getSurfaceArea(), area, 1e-3);
  }
}

TEST(SplitFacesWithGeomTest, KeysNameTheFacesThatMeet) {
  SheetWithHistory sheet;
  Owner<Geometry> const wall = makeWalls({{{1, -1}, {1, 3}}});
  // The tag has to be set before the split, as it goes into the keys of the new face and the new
  // edge, where the lookups below expect 77.
  getFace(*wall, 0)->setTag(77);
  crs::Map<Face*, Face*> newFaces;
  ASSERT_EQ(splitFacesWithGeom(sheet.geom.get(), wall.get(), nullptr, &newFaces, true, true, false), ERR_SUCCESS);
  EXPECT_EQ(sheet.generator.getFaceForHist(FaceHist(SplitWithSurfaceFace, 1, 77)), newFaces.at(sheet.face));
  EXPECT_TRUE(sheet.generator.getEdgeForHist(EdgeHist(GridEdge, 0, 77, 1)));
}

TEST(SplitFacesWithGeomTest, UnusableInputIsRefused) {
  SheetWithHistory sheet;
  Owner<Geometry> const wall = makeWalls({{{1, -1}, {1, 3}}});
  crs::Map<Face*, Face*> newFaces;
  EXPECT_EQ(splitFacesWithGeom(sheet.geom.get(), wall.get(), nullptr, &newFaces, true, /*mergeBySide=*/false, false),
            ERR_BAD_ARGUMENTS);
  // The set names a face of the wall, not of the sheet, so it asks for a face to be split that the
  // geometry does not contain.
  crs::Set<Face*> const others = {getFace(*wall, 0)};
  EXPECT_EQ(splitFacesWithGeom(sheet.geom.get(), wall.get(), &others, &newFaces, true, true, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(splitFacesWithGeom(sheet.geom.get(), std::make_unique<Geometry>(TessEpsCntrl()).get(), nullptr, &newFaces,
                               true, true, false),
            ERR_NOT_APPLICABLE);
  // The sheet still has its four original edges after all three calls, so none of them began to
  // cut before it gave up.
  EXPECT_EQ(sheet.geom->allEdgeCount(), 4);
}

}
