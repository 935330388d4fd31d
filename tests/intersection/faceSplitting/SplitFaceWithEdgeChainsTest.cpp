/*
 * Cuts flat sheets and solids with chains of curves lying on their faces and measures what comes
 * out. The tests build a sheet from polygons in UV coordinates, turn lists of corners into open
 * curve loops and send both through one helper, which fixes the arguments they don't vary. Areas,
 * edge counts, tags and error codes are then compared, for cuts that succeed as well as for cuts
 * that are refused. The last test calls the splitters directly, because it gets its curves by
 * intersecting the sides of a solid with a plane.
 */
#include "intersection/faceSplitting/SplitFaceWithEdgeChains.h"

#include <cmath>
#include <set>

#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "intersection/faceSurface/FaceSurfXSegToCurve.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "surfaces/analytic/Plane.h"
#include "topology/BodyMeasures.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// A test names just the options it changes, so a new default here also alters the tests that leave
// that option out.
struct SplitOptions {
  bool keepInputFace = true, requireAllInside = true, useNewTagRule = false, swapInputFaceLoops = false;
};

// Makes one open loop per chain. The second argument runs 7, 17, 27 and so on. The test of the
// tags looks up the new edges under 7 + 10 * i, so the two formulas have to change together.
OwnerArr<CurveLoop> makeLoops(std::vector<std::vector<UV>> const& chains) {
  OwnerArr<CurveLoop> loops;
  for (size_t i = 0; i < chains.size(); ++i) loops.append(makeOpenChain(chains[i], 7 + 10 * static_cast<int>(i)));
  return loops;
}

// The loops are a temporary that ends with this call, so a test sees their effect through the
// pieces and the sheet.
Err split(SheetWithHistory& sheet, std::vector<std::vector<UV>> const& chains, Arr<Face*>* pieces,
          SplitOptions const& options = {}) {
  return splitFaceWithCurves(sheet.face, makeLoops(chains), sheet.geom.get(), pieces, options.keepInputFace,
                             /*addToGeometry=*/true, options.requireAllInside, options.useNewTagRule,
                             /*negateTag=*/false, /*freeEndEdges=*/nullptr, options.swapInputFaceLoops);
}

// Rounds to six decimals so that areas can be compared with == against literals: a computed
// 2.4999999998 becomes 2.5.
double getArea(Face const* piece) { return std::round(piece->computeArea(/*allowNegative=*/true) * 1e6) / 1e6; }

// A multiset ignores the order of the pieces but keeps duplicates, so {2, 2} differs from a single
// 2.
std::multiset<double> getAreas(Arr<Face*> const& pieces) {
  std::multiset<double> areas;
  for (Face const* piece : pieces) areas.insert(getArea(piece));
  return areas;
}

// Walks the loops of the face, holes included: a square with a square hole gives 8.
int countEdges(Face const* face) {
  int count = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) ++count;
  return count;
}

std::vector<UV> const SQUARE = makeRectangle({0, 0}, {2, 2});

// numSharedEdges is the number of edges that have two different pieces at their sides.
struct CurvesCase {
  char const* name;
  std::vector<std::vector<UV>> polygons, chains;
  std::multiset<double> areas;
  int numSharedEdges;
};

// The areas follow from the polygons. Below the first chain lie two trapezoids of width 1 and mean
// height 1.25, together 2.5, which leaves 4 - 2.5 = 1.5 above it. Beside the hole, the strip over
// v = 3 has 4 and the rest 12 - 1 = 11. In the last case the component that no chain touches comes
// back as a piece of its own, with 4 - 0.25 = 3.75.
CurvesCase const CURVES_CASES[] = {
    {"a chain of two lines", {SQUARE}, {{{0, 1}, {1, 1.5}, {2, 1}}}, {1.5, 2.5}, 2},
    {"from corner to corner", {SQUARE}, {{{0, 0}, {2, 2}}}, {2, 2}, 1},
    {"two loops that meet on the boundary", {SQUARE}, {{{0, 1}, {2, 0.5}}, {{0, 1}, {2, 1.5}}}, {1, 1.5, 1.5}, 2},
    {"beside a hole", {makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {2, 2})}, {{{0, 3}, {4, 3}}}, {4, 11}, 1},
    {"between two holes",
     {makeRectangle({0, 0}, {4, 4}), makeHole({1, 0.5}, {2, 1}), makeHole({1, 3}, {2, 3.5})},
     {{{0, 2}, {4, 2}}},
     {7.5, 7.5},
     1},
    {"through a hole",
     {makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})},
     {{{0, 2}, {1, 2}}, {{3, 2}, {4, 2}}},
     {6, 6},
     2},
    {"across one of two components",
     {SQUARE, makeRectangle({5, 0}, {7, 2}), makeHole({5.5, 0.5}, {6, 1})},
     {{{0, 1}, {2, 1}}},
     {2, 2, 3.75},
     1},
};

// Each case runs twice, as the input face either becomes one of the pieces or is replaced and made
// inactive. The areas and shared edges must be alike both times.
TEST(SplitFaceWithEdgeChainsTest, CurvesCutFacesIntoPieces) {
  for (CurvesCase const& c : CURVES_CASES) {
    for (bool keepInputFace : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << (keepInputFace ? ", in place" : ""));
      SheetWithHistory sheet(c.polygons);
      Arr<Face*> pieces;
      ASSERT_EQ(split(sheet, c.chains, &pieces, {.keepInputFace = keepInputFace}), ERR_SUCCESS);
      EXPECT_EQ(getAreas(pieces), c.areas);
      EXPECT_EQ(pieces.find(sheet.face) >= 0, keepInputFace);
      EXPECT_EQ(sheet.face->isActive(), keepInputFace);
      EXPECT_EQ(sheet.geom->getNumActiveFaces(), pieces.size());
      int numShared = 0;
      std::set<int> tags;
      for (Face const* piece : pieces) {
        EXPECT_TRUE(piece->validate(sheet.getTols(), nullptr));
        // insert gives false in second if the tag is in the set already, so two pieces with one
        // tag fail here.
        EXPECT_TRUE(tags.insert(piece->getTag()).second);
        // An edge of the outline has no other face, and one with the same piece at both sides
        // separates nothing, so neither is counted.
        for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment())
          if (Face const* const other = it.data()->getOtherFace(piece)) numShared += other != piece;
      }
      // A shared edge is met once from each of its two pieces, hence the factor 2.
      EXPECT_EQ(numShared, 2 * c.numSharedEdges);
    }
  }
}

struct RefusedCase {
  char const* name;
  std::vector<std::vector<UV>> chains;
  bool requireAllInside;
  Err err;
};

// In the third case the chain bulges out to u = -1 and is refused although requireAllInside is
// off. In the last one the first chain alone would be a good cut, so the refusal has to cover the
// whole call and not just the second chain.
RefusedCase const REFUSED_CASES[] = {
    {"they cross", {{{1, 0}, {1, 2}}, {{0, 1}, {2, 1}}}, true, ERR_BAD_ARGUMENTS},
    {"an end inside the face", {{{0, 1}, {1, 1}}}, true, ERR_BAD_ARGUMENTS},
    {"outside the face", {{{0, 0.5}, {-1, 1}, {0, 1.5}}}, false, ERR_NOT_APPLICABLE},
    {"the second leaves the face", {{{0, 1}, {2, 1}}, {{0, 1.2}, {-1, 1.5}, {0, 1.8}}}, true, ERR_NOT_APPLICABLE},
};

TEST(SplitFaceWithEdgeChainsTest, RefusedCurvesLeaveTheFaceAsItWas) {
  for (RefusedCase const& c : REFUSED_CASES) {
    SCOPED_TRACE(c.name);
    SheetWithHistory sheet;
    Arr<Face*> pieces;
    EXPECT_EQ(split(sheet, c.chains, &pieces, {.requireAllInside = c.requireAllInside}), c.err);
    EXPECT_TRUE(pieces.empty());
    EXPECT_EQ(getArea(sheet.face), 4);
    EXPECT_EQ(countActiveEdges(*sheet.geom), 4);
    // Stricter than the count of active edges: not even an inactive edge may have been added.
    EXPECT_EQ(sheet.geom->allEdgeCount(), 4);
  }
}

TEST(SplitFaceWithEdgeChainsTest, FailuresLeaveNoLooseEdges) {
  // The first cut joins the outer loop to the hole, which leaves the face in one piece. The second
  // has both ends at the same point, (0, 2).
  std::vector<UV> const cuts[] = {
      {{0, 2}, {1, 2}},                          // up to the hole
      {{0, 2}, {0.5, 1.5}, {0.5, 2.5}, {0, 2}},  // back to its own start
  };
  for (std::vector<UV> const& cut : cuts) {
    SheetWithHistory sheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
    Arr<Face*> pieces;
    EXPECT_EQ(split(sheet, {cut}, &pieces), ERR_NOT_APPLICABLE);
    EXPECT_EQ(getArea(sheet.face), 12);
    EXPECT_TRUE(sheet.face->validate(sheet.getTols(), nullptr));
    // The face uses 4 edges outside and 4 round the hole. An edge that was added and left active
    // without belonging to the face would make the counts differ.
    EXPECT_EQ(countActiveEdges(*sheet.geom), countEdges(sheet.face));
  }

  // A result that isn't empty is noticed late, when the holes wait for their faces.
  SheetWithHistory sheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  // The owner keeps the foreign face alive while its pointer is in the array.
  Owner<Geometry> const other = makeSheet({SQUARE});
  Arr<Face*> pieces;
  pieces.append(getFace(*other, 0));
  // Both ends are corners of the hole, so the chain would cut off the triangle of area 0.5 to the
  // left of it.
  EXPECT_EQ(split(sheet, {{{1, 1}, {0.5, 2}, {1, 3}}}, &pieces), ERR_FAILURE);
  // Inactive edges are looked at too. A side has to be empty or name a face the geometry still
  // owns, or the edge would point to a discarded one.
  for (int i = 0; i < sheet.geom->allEdgeCount(); ++i) {
    for (int side : {0, 1}) {
      Face const* const face = sheet.geom->getEdgeList()[i]->getFace(side);
      EXPECT_TRUE(!face || sheet.geom->ownsFace(face));
    }
  }
}

TEST(SplitFaceWithEdgeChainsTest, TheTagsOfTheNewEdgesTellThePiecesApart) {
  // The lines run in opposite directions, so the middle strip is to the left of both. The last
  // number in a face's key is the tag of a line, negated for the piece on its right.
  std::vector<std::vector<UV>> const chains = {{{0, 0.5}, {2, 0.5}}, {{2, 1.5}, {0, 1.5}}};
  for (bool swap : {false, true}) {
    SheetWithHistory sheet;
    Arr<Face*> pieces;
    ASSERT_EQ(split(sheet, chains, &pieces, {.useNewTagRule = true, .swapInputFaceLoops = swap}), ERR_SUCCESS);
    int lineTags[2];
    for (int i : {0, 1}) {
      lineTags[i] = sheet.generator.getEdgeId(EdgeHist(SplitFaceProjEdge, 7 + 10 * i, -1, -1));
      EXPECT_GE(lineTags[i], 0);
    }
    // The piece above the second line has the smallest number.
    ASSERT_EQ(pieces.size(), 3);
    EXPECT_EQ(pieces[2], sheet.face);
    EXPECT_EQ(pieces[0]->getTag(), sheet.generator.getFaceId(FaceHist(SplitFaceByCurveLoops, 1, -lineTags[0])));
    EXPECT_EQ(pieces[1]->getTag(), sheet.generator.getFaceId(FaceHist(SplitFaceByCurveLoops, 1, lineTags[0])));
    EXPECT_EQ(getArea(pieces[0]), 1);
    // Without the swap this is the middle strip, 2 * 1 = 2, and the input face is the top strip, 2
    // * 0.5 = 1. With it the two exchange their outlines while the tags stay with the faces.
    EXPECT_EQ(getArea(pieces[1]), swap ? 1 : 2);
    EXPECT_EQ(getArea(pieces[2]), swap ? 2 : 1);
  }
}

// The side faces are cut one after the other along the same plane, so that each finds its neighbours divided.
TEST(SplitFaceWithEdgeChainsTest, SolidsStayWhole) {
  struct Solid {
    Owner<Geometry> geom;
    std::vector<int> sides;
    double area;  // of a side, 2 high
  };
  for (bool alongCurves : {false, true}) {
    // Half the side of a cylinder with radius 1 and height 2 has the area PI * 2, which is TWO_PI.
    Solid solids[] = {{makeBox({2, 2, 2}), {2, 3, 4, 5}, 4}, {makeCylinder(1, 2), {0, 1}, TWO_PI}};
    for (Solid& solid : solids) {
      SCOPED_TRACE(testing::Message() << solid.sides.size() << " sides" << (alongCurves ? ", along curves" : ""));
      LocalGeomGenerator generator;
      Geometry& geom = *solid.geom;
      // Existing faces and edges are entered, untagged ones too, before the generator is attached
      // to the geometry.
      ASSERT_EQ(generator.addFacesAndEdgesToGeomTable(&geom, /*inactiveFaces=*/false, /*allEdges=*/true,
                                                      /*skipUntagged=*/false),
                ERR_SUCCESS);
      geom.setCurGeomGenerator(&generator);
      int const numFaces = geom.getNumActiveFaces();
      Plane const plane(XYZ(0, 0, 1), XYZ(0, 0, 0.5));
      for (int i : solid.sides) {
        Face* const face = getFace(geom, i);
        Arr<FaceSurfXSeg> xSegs;
        ASSERT_EQ(intersectFaceWithSurface(*face, plane, geom.getTessEpsCntrl(), &xSegs, /*options=*/nullptr),
                  ERR_SUCCESS);
        ASSERT_EQ(xSegs.size(), 1);
        Arr<Face*> pieces;
        // The same cut is made in two ways, from a curve built out of the segment or from the
        // segment itself. The index of the side goes along as the curve's tag or as histThird.
        if (alongCurves) {
          Owner<GCurve> curve;
          ASSERT_EQ(faceSurfXSegToCurve(xSegs[0], face, &plane, curve, /*mode=*/2), ERR_SUCCESS);
          curve->setTag(i);
          OwnerArr<CurveLoop> loops;
          loops.append(new CurveLoop(/*open=*/true));
          // The loop takes the curve over, so curve must not be used after this.
          loops[0]->appendOwned(std::move(curve));
          EXPECT_EQ(splitFaceWithCurves(face, loops, &geom, &pieces, /*keepInputFace=*/true, /*addToGeometry=*/true,
                                        /*requireAllInside=*/true, /*useNewTagRule=*/false, /*negateTag=*/false,
                                        /*freeEndEdges=*/nullptr, /*swapInputFaceLoops=*/false),
                    ERR_SUCCESS);
        } else {
          EXPECT_EQ(splitFaceWithArbitraryXSegs(&geom, face, xSegs, &pieces, /*keepInputFace=*/false,
                                                /*addToGeometry=*/true, /*histThird=*/i, /*splitFlag=*/false),
                    ERR_SUCCESS);
        }
        ASSERT_EQ(pieces.size(), 2);
        double const areas[] = {getArea(pieces[0]), getArea(pieces[1])};
        // The order of the pieces is left open, so the smaller is compared with a quarter of the
        // side and the larger with the rest: 1 and 3 for the box.
        EXPECT_NEAR(std::min(areas[0], areas[1]), solid.area / 4, 0.01);
        EXPECT_NEAR(std::max(areas[0], areas[1]), solid.area * 3 / 4, 0.03);
      }
      // A cut turns one side into two and so adds one face: 6 + 4 = 10 for the box.
      EXPECT_EQ(geom.getNumActiveFaces(), numFaces + static_cast<int>(solid.sides.size()));
      // Checked after the last cut, when edges between neighbouring sides have been met from both
      // of them.
      EXPECT_TRUE(geom.validate(GVT_SOLID));
    }
  }
}

}
