/*
 * Splits a sheet whose loops enclose several separate areas into one face per outer loop, with a
 * hole going along with the loop around it. A generator set on the geometry beforehand records the
 * history of the new faces, which is then looked up by tag. The tables pair the area of each new
 * face with its history, and the total area must come out the same.
 */
#include "faceops/regions/SplitDisjointContours.h"

#include <gtest/gtest.h>

#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"

namespace {

struct Piece {
  double area;
  FaceHist hist;
  // Areas are compared with a tolerance, histories exactly.
  bool operator==(Piece const& o) const { return std::fabs(area - o.area) < 1e-9 && hist == o.hist; }
};

double getArea(Face const* face) {
  double area = 0;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
    area += loop->signedAreaOfPolygonWRTCoordSys();
  return area;
}

// Inactive faces are counted too. An original that has given its loops away adds nothing, so the
// sum stays the same across a split.
double getArea(Geometry const& geom) {
  double area = 0;
  for (int i = 0; i < geom.m_faces.size(); ++i) area += getArea(getFace(geom, i));
  return area;
}

Piece getPiece(Face const* face, GeomGenerator const& generator) {
  Piece piece{getArea(face), {}};
  EXPECT_EQ(generator.getFaceHistForId(face->getTag(), &piece.hist), ERR_SUCCESS);
  return piece;
}

TEST(SplitDisjointContoursTest, EachOuterLoopGetsItsFace) {
  // The net areas are 100 - 36 = 64, then 4 and 25.
  std::vector<std::vector<UV>> const island = {makeRectangle({0, 0}, {10, 10}), makeHole({2, 2}, {8, 8}),
                                               makeRectangle({4, 4}, {6, 6}), makeRectangle({20, 0}, {25, 5})};
  std::vector<std::vector<UV>> const column = {makeRectangle({0, 30}, {3, 33}), makeRectangle({0, 10}, {1, 11}),
                                               makeRectangle({0, 20}, {2, 22})};
  struct {
    std::vector<std::vector<UV>> loops;
    bool keepFirst;
    int counter;  // -1: none
    // The last number of a history comes from the counter, so 7 gives 7, 8 and 9 and leaves the
    // counter at 10. Without a counter it starts at 0, or at 1 when the original face stays as the
    // first piece, which isn't listed then.
    std::vector<Piece> pieces;
  } const cases[] = {
      {island, true, -1, {{4, {15, 1, 1}}, {25, {15, 1, 2}}}},
      {island, false, 7, {{64, {15, 1, 7}}, {4, {15, 1, 8}}, {25, {15, 1, 9}}}},
      {column, false, -1, {{1, {15, 1, 0}}, {4, {15, 1, 1}}, {9, {15, 1, 2}}}},  // upwards
      {{makeRectangle({0, 0}, {9, 9}), makeHole({1, 1}, {2, 2})}, false, -1, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const geom = makeSheet(test.loops);
    double const area = getArea(*geom);
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    int counter = test.counter;
    bool split;
    Arr<Face*> faces;
    EXPECT_EQ(splitDisjointContoursIntoSeparateFaces(getFace(*geom, 0), geom.get(), test.keepFirst, true, &split,
                                                     &faces, counter < 0 ? nullptr : &counter),
              ERR_SUCCESS);
    EXPECT_EQ(split, !test.pieces.empty());
    std::vector<Piece> pieces;
    for (Face const* face : faces) pieces.push_back(getPiece(face, generator));
    EXPECT_TRUE(pieces == test.pieces);
    EXPECT_NEAR(getArea(*geom), area, 1e-9);
    EXPECT_EQ(getFace(*geom, 0)->isActive(), test.keepFirst || !split);
    EXPECT_EQ(counter, test.counter < 0 ? -1 : test.counter + static_cast<int>(pieces.size()));
  }
}

}
