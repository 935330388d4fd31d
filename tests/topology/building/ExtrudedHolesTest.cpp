/*
 * Cuts square openings into a box of size (4, 4, 1) in two ways and checks the solid that results.
 * removeCut joins two given faces along a direction, while cutExtrudedHole sweeps the outline into
 * a prism and subtracts it. Both hand their result to expectOpening, which derives counts, volume
 * and area from the depth alone. The remaining tests ask removeCutCheckOnly whether an outline
 * fits, so they look at return codes and the reported index. The outline lies at z = 5, above the
 * box, and depths are measured from there.
 */
#include <gtest/gtest.h>

#include "history/LocalGeomGenerator.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// The box of size (4, 4, 1) with an opening of size (2, 2) and some depth.
void expectOpening(Geometry& body, double depth) {
  // The box is 1 high, so depth 1 goes right through and a smaller depth leaves a floor.
  bool const isHole = depth == 1;
  // Six box faces and four walls make 10; a pocket adds its floor, which makes 11.
  EXPECT_EQ(body.getNumActiveFaces(), isHole ? 10 : 11);
  Arr<Edge*> edges;
  body.getEdges(edges, /*activeOnly=*/true);
  // The same for both shapes: 12 box edges, four at each end of the opening and four along its
  // walls.
  EXPECT_EQ(edges.size(), 24);
  // An opening shows as an inner loop in the face it pierces: two faces for a hole, one for a
  // pocket.
  int numOpenedFaces = 0;
  for (ActiveFaceIter it(&body); !it.isDone(); it.increment()) {
    Arr<EdgeLoop*> outer, inner;
    it.data()->getOuterLoops(&outer, &inner);
    EXPECT_EQ(outer.size(), 1);
    numOpenedFaces += inner.size();
  }
  EXPECT_EQ(numOpenedFaces, isHole ? 2 : 1);
  double volume = 0;
  EXPECT_EQ(body.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  // The opening covers 2 x 2, so depth 0.75 leaves 16 - 3 = 13.
  EXPECT_NEAR(volume, 16 - 4 * depth, 1e-9);
  // The plain box has 2 * 16 + 4 * 4 = 48. The walls add 8 * depth. A hole also takes 4 from each
  // of two faces, whereas a pocket's floor makes up for what its mouth takes. Depth 0.75 gives 54,
  // depth 1 gives 48 again.
  EXPECT_NEAR(body.computeTotalArea(), 48 + 8 * depth - (isHole ? 8 : 0), 1e-9);
  EXPECT_TRUE(body.validate(GVT_SOLID));
}

// box has to be declared before bottom and top, as these are looked up in it during construction.
struct ExtrudedHolesTest : testing::Test {
  Owner<Geometry> const box = makeBox({4, 4, 1});
  Face* const bottom = getFace(*box, 0);
  Face* const top = getFace(*box, 1);
  XYZ down{0, 0, -1};

  // A square above the box, clockwise seen from there.
  static Owner<CurveLoop> makeOutline(double low, double high) {
    return makePolygonLoop({{low, low, 5}, {low, high, 5}, {high, high, 5}, {high, low, 5}});
  }
  Err check(CurveLoop const& outline, Face const* faceA, Face const* faceB, int* firstIndex) const {
    XYZ direction = down;
    return box->removeCutCheckOnly(&outline, direction, faceA, faceB, /*fullCheck=*/true, firstIndex);
  }
};

// The outline runs counter-clockwise about one direction and clockwise about the other.
TEST_F(ExtrudedHolesTest, AHoleRunsFromFaceToFace) {
  for (XYZ direction : {down, -down}) {
    for (bool topFirst : {true, false}) {
      Owner<Geometry> const body = makeBox({4, 4, 1});
      Face *const low = getFace(*body, 0), *const high = getFace(*body, 1);
      Owner<CurveLoop> const outline = makeOutline(1, 3);
      Arr<EdgeLoop*> newLoops;
      // Neither the direction nor the order of the two faces may change the outcome, so four
      // combinations run, each on a fresh body.
      ASSERT_EQ(body->removeCut(outline.get(), direction, topFirst ? high : low, topFirst ? low : high, &newLoops,
                                /*fullCheck=*/true, /*faceKey=*/1, /*edgeKey=*/2),
                ERR_SUCCESS);
      EXPECT_EQ(newLoops.size(), 2);
      // Equal to the number of active edges that expectOpening finds, so the cut leaves no spare
      // edges in the list.
      EXPECT_EQ(body->allEdgeCount(), 24);
      expectOpening(*body, /*depth=*/1);
    }
  }
}

TEST_F(ExtrudedHolesTest, AColumnRunsAcrossAGap) {
  for (XYZ direction : {down, -down}) {
    // Inside out, the box bounds a void and its volume counts as negative: -16. Joining the two
    // faces then adds a column of material instead of taking some away.
    Owner<Geometry> const gap = makeBoxBetween({0, 0, 0}, {4, 4, 1}, /*isInsideOut=*/true);
    ASSERT_EQ(gap->removeCut(makeOutline(1, 3).get(), direction, getFace(*gap, 0), getFace(*gap, 1),
                             /*newLoops=*/nullptr, /*fullCheck=*/true, /*faceKey=*/1, /*edgeKey=*/2),
              ERR_SUCCESS);
    EXPECT_TRUE(gap->validate(GVT_VOID));
    double volume = 0;
    EXPECT_EQ(gap->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    // The column has volume 2 * 2 * 1 = 4, which brings -16 up to -12.
    EXPECT_NEAR(volume, 4 - 16, 1e-9);
  }
}

TEST_F(ExtrudedHolesTest, APrismIsCutOutOfTheBody) {
  // Down from z = 5 the prism reaches from z = 0.75 to z = -1. It sticks out below the box, so the
  // pocket opens in the bottom and is 0.75 deep. A null range cuts right through.
  double pocket[2] = {4.25, 6};  // from the outline down
  for (double* range : {static_cast<double*>(nullptr), pocket}) {
    LocalGeomGenerator generator, toolGenerator;
    Owner<Geometry> const body = makeBox({4, 4, 1});
    body->setCurGeomGenerator(&generator);
    ASSERT_EQ(body->cutExtrudedHole(makeOutline(1, 3).get(), down, range, &toolGenerator, /*capKey=*/20, /*edgeKey=*/21,
                                    /*handleNonManifoldConditions=*/true),
              ERR_SUCCESS);
    expectOpening(*body, range ? 0.75 : 1);
    // The prism is gone.
    GeomTable const& table = toolGenerator.getGeomTable();
    // The largest id is itself a valid one, hence the <=.
    for (int id = 0; id <= table.getMaxId(); ++id) EXPECT_EQ(table.getGNode(id), nullptr);
  }
}

// The sense of the outline and the order of the range don't matter, also where the outline leans.
TEST_F(ExtrudedHolesTest, APrismIsNeverInsideOut) {
  double pocket[2] = {4.25, 6}, reversedPocket[2] = {6, 4.25};
  // The same leaning square in both senses, with corners from z = 5 to z = 7.
  Owner<CurveLoop> const outlines[] = {makePolygonLoop({{1, 1, 5}, {1, 3, 6}, {3, 3, 7}, {3, 1, 6}}),
                                       makePolygonLoop({{1, 1, 5}, {3, 1, 6}, {3, 3, 7}, {1, 3, 6}})};
  for (Owner<CurveLoop> const& outline : outlines) {
    for (double* range : {static_cast<double*>(nullptr), pocket, reversedPocket}) {
      Owner<Geometry> const body = makeBox({4, 4, 1});
      ASSERT_EQ(body->cutExtrudedHole(outline.get(), down, range, /*generator=*/nullptr, /*capKey=*/20,
                                      /*edgeKey=*/21, /*handleNonManifoldConditions=*/true),
                ERR_SUCCESS);
      // These values fit a flat floor at z = 0.75, which is 4.25 below the corner at z = 5. A
      // floor that leaned like the outline would change the area.
      expectOpening(*body, range ? 0.75 : 1);
    }
  }
}

TEST_F(ExtrudedHolesTest, OutlinesThatDoNotFitAreRefused) {
  Owner<CurveLoop> const middle = makeOutline(1, 3);
  // Neither a valid index nor the -1 of a refusal, so the check must have written the result.
  int first = 7;
  EXPECT_EQ(check(*middle, top, bottom, &first), ERR_SUCCESS);
  EXPECT_EQ(first, 1);
  // The same faces in the other order turn the index from 1 into 0: it refers to the order of the
  // arguments.
  EXPECT_EQ(check(*middle, bottom, top, &first), ERR_SUCCESS);
  EXPECT_EQ(first, 0);

  for (auto const& [low, high] : {std::pair(5.0, 6.0), std::pair(3.0, 5.0)}) {  // beside the box, across its border
    EXPECT_EQ(check(*makeOutline(low, high), top, bottom, &first), ERR_NOT_APPLICABLE);
    EXPECT_EQ(first, -1);
  }
  // From here on the box has a hole from 1 to 3. top and bottom are used again below, so the cut
  // has to keep these two face objects.
  ASSERT_EQ(box->removeCut(middle.get(), down, top, bottom, /*newLoops=*/nullptr, /*fullCheck=*/true, 1, 2),
            ERR_SUCCESS);
  EXPECT_EQ(check(*makeOutline(0.5, 3.5), top, bottom, &first), ERR_NOT_APPLICABLE);  // around the first hole

  CurveLoop const empty;
  // An outline without curves is an error of the caller, not one that merely doesn't fit.
  EXPECT_EQ(check(empty, top, bottom, &first), ERR_BAD_ARGUMENTS);
}

// A line that starts near one wall of a tube meets the other wall only behind it.
TEST(ExtrudedHolesOfTubesTest, WallsBehindTheNearestOneDoNotCount) {
  Owner<Geometry> const tube = makeCylinder(2, 3);
  XYZ direction(0, 1, 0);
  // Outline shape and direction stay the same; just the starting distance decides between refusal
  // and success.
  for (auto const& [y, expected] : {std::pair(-2.5, ERR_NOT_APPLICABLE), std::pair(-9.0, ERR_SUCCESS)}) {
    Owner<CurveLoop> const outline = makePolygonLoop({{0, y, 1}, {0.5, y, 1}, {0.5, y, 2}, {0, y, 2}});
    int first = -1;
    EXPECT_EQ(tube->removeCutCheckOnly(outline.get(), direction, getFace(*tube, 0), getFace(*tube, 1),
                                       /*fullCheck=*/false, &first),
              expected)
        << y;
  }
}

}
