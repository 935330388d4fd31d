/*
 * Checks how the boundary of a face changes when the faces beside it move by given distances. The
 * distances go to the helper first, through setFaceOffset; then either init and offsetFaceBoundary
 * run, or createOffsetCurveLoops alone, which needs no init before it. A positive distance moves a
 * side into the material, so an outer loop shrinks and a hole grows, and a negative one does the
 * opposite. The results are judged by the number of loops and their lengths, some also by their
 * curves, tags and whether they are closed.
 */
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// A plane that has no offset, as other surfaces may have none.
class FixedPlane : public Plane {
 public:
  using Plane::Plane;
  // Returns null without setting the error, so the helper has to find the new boundary without an
  // offset surface. The loop is expected to be the same as for a plain Plane.
  Owner<Surface> offset(double, SurfaceOffsetOptions const*, Err*, bool*, TrfUV*) const override { return nullptr; }
};

// The face is 10 by 8, so a distance of 1 on its four sides leaves 8 by 6 and a length of 2 * (8 +
// 6) = 28. The helper is given separate side faces here, through a map from edge to face, instead
// of taking the walls of the box.
TEST(OffsetBoundaryBySideFaceHelperTest, SideFacesMoveInwardsWhateverTheirSurface) {
  struct {
    bool isFixed, isFlipped;
  } const cases[] = {{false, false}, {false, true}, {true, false}, {true, true}};
  for (auto const& [isFixed, isFlipped] : cases) {
    for (int i : {0, 1}) {
      SCOPED_TRACE(testing::Message() << isFixed << isFlipped << i);
      Owner<Geometry> const geom = makeBox({10, 8, 3});
      Face* const face = getFace(*geom, i);
      OwnerArr<Face> sideFaces;
      crs::Map<Edge const*, Face*> sideFaceOfEdge;
      std::set<int> tags;
      OffsetBoundaryBySideFaceHelper helper(face, geom.get(), /*tagCurvesWithSideFace=*/true);
      for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
        XYZ pnt, normal;
        Face const* const wall = it.data()->getOtherFace(face);
        // An edge has one parameter point for each of its two faces; getSide picks the one that
        // belongs to the wall, as evaluate needs the wall's own parameters.
        wall->evaluate(it.data()->getPnt(0)[it.data()->getSide(wall)], pnt, nullptr, nullptr, normal);
        // The reversed plane and the flipped face cancel out, so the side face still looks out of
        // the box and a distance of 1 still means inwards.
        if (isFlipped) normal = -normal;
        auto* const plane = isFixed ? new FixedPlane(normal, pnt) : new Plane(normal, pnt);
        // The array owns the faces, while the map and the helper work with bare pointers. It is
        // declared before the helper and so is destroyed after it.
        sideFaces.append(new Face(/*hist=*/nullptr, plane, /*geom=*/nullptr, isFlipped));
        Face* const sideFace = sideFaces[sideFaces.size() - 1];
        // The face has been appended already, so the tags run from 1001 to 1004.
        sideFace->setTag(1000 + sideFaces.size());
        tags.insert(sideFace->getTag());
        sideFaceOfEdge[it.data()] = sideFace;
        ASSERT_EQ(helper.setFaceOffset(sideFace, 1), ERR_SUCCESS);
      }
      ASSERT_EQ(helper.init(&sideFaceOfEdge, /*computeNow=*/false), ERR_SUCCESS);
      OffsetBoundaryResult result;
      ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
      ASSERT_EQ(result.first.size(), 1);
      EXPECT_NEAR(result.first[0]->exactLengthSlowlyComputed(), 28, 1e-9);
      EXPECT_FALSE(result.first[0]->isOpen());
      EXPECT_EQ(result.second.size(), 4u);
      // Tags found on the loop are struck off; an empty set means that the four side faces have
      // all passed their tags on to the curves.
      for (int tag : result.first[0]->getTags()) tags.erase(tag);
      EXPECT_TRUE(tags.empty());
    }
  }
}

// An L with arms of 4 and a width of 2, on a wall of height 1. The faces are the bottom, the top, and the walls from the
// origin on, counter-clockwise.
Owner<Geometry> makeAngle() {
  std::vector<UV> const outline = {{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}};
  std::vector<XYZ> corners;
  // Corners 0 to 5 lie at z = 0, and corners 6 to 11 lie above them in the same order.
  for (double z : {0, 1})
    for (UV const& uv : outline) corners.emplace_back(uv.u, uv.v, z);
  // The bottom lists its corners backwards, so that it looks down and out of the solid as the top
  // looks up.
  std::vector<CornerLoops> faces = {{{5, 4, 3, 2, 1, 0}}, {{6, 7, 8, 9, 10, 11}}};
  // Wall i becomes face 2 + i. The modulo closes the ring: wall 5 gets the corners 5, 0, 6 and 11.
  for (int i = 0; i < 6; ++i) faces.push_back({{i, (i + 1) % 6, (i + 1) % 6 + 6, i + 6}});
  return makePolyhedron(corners, faces);
}

// The L fills a square of 4 by 4 but for its notch, so its length is 16. Moving the six walls by
// 0.5 leaves an L in a square of 3 by 3, with a length of 12. Lowering the notch from y = 2 to y =
// 1 keeps the length at 16. The wall at x = 4, moved by 3, arrives at x = 1, past the inner corner
// at x = 2; a rectangle of 1 by 4 with four curves and a length of 10 is left.
TEST(OffsetBoundaryBySideFaceHelperTest, CurvesMeetOrGiveWay) {
  struct {
    char const* name;
    std::vector<double> distances;
    int numCurves;
    double length;
  } const cases[] = {
      {"nothing moves", {0, 0, 0, 0, 0, 0}, 6, 16},
      {"all move", {0.5, 0.5, 0.5, 0.5, 0.5, 0.5}, 6, 12},
      {"the notch grows", {0, 0, 1, 0, 0, 0}, 6, 16},
      {"one side overtakes the end of an arm", {0, 3, 0, 0, 0, 0}, 4, 10},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeAngle();
    OffsetBoundaryBySideFaceHelper helper(getFace(*geom, 1), geom.get(), false);
    for (int i = 0; i < 6; ++i) ASSERT_EQ(helper.setFaceOffset(getFace(*geom, 2 + i), test.distances[i]), ERR_SUCCESS);
    ASSERT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
    OffsetBoundaryResult result;
    ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
    ASSERT_EQ(result.first.size(), 1);
    EXPECT_EQ(result.first[0]->numCurves(), test.numCurves);
    EXPECT_NEAR(result.first[0]->exactLengthSlowlyComputed(), test.length, 1e-9);
    EXPECT_FALSE(result.first[0]->isOpen());
  }
}

// The half circle at one end leaves the sides that it went on from.
TEST(OffsetBoundaryBySideFaceHelperTest, RoundSidesMoveOutwards) {
  // Face 3 is the half circle around (10, 2) with a radius of 2; faces 2, 4 and 5 are the straight
  // sides.
  TaggedSolid const body = makeSolid("prism 0 0 1 4 line 0 0 0 arc 10 0 0 12 2 0 line 10 4 0 line 0 4 0");
  OffsetBoundaryBySideFaceHelper helper(getFace(*body.m_geom, 1), body.m_geom.get(), false);
  for (int i : {2, 4, 5}) ASSERT_EQ(helper.setFaceOffset(getFace(*body.m_geom, i), -1), ERR_SUCCESS);
  ASSERT_EQ(helper.setFaceOffset(getFace(*body.m_geom, 3), -0.5), ERR_SUCCESS);
  ASSERT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
  OffsetBoundaryResult result;
  ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
  ASSERT_EQ(result.first.size(), 1);
  // The straight sides now lie at y = -1, y = 5 and x = -1, which gives 11, 11 and 6. The arc has
  // a radius of 2.5 and ends at y = -0.5 and y = 4.5, so a line of 0.5 is needed at either end.
  EXPECT_NEAR(result.first[0]->exactLengthSlowlyComputed(), 11 + 6 + 11 + 2 * 0.5 + 2.5 * PI, 1e-6);
}

// The trimmed loop of the hole has its half circle on the wrong side, where it runs around nothing.
TEST(OffsetBoundaryBySideFaceHelperTest, RoundHolesBecomeNarrow) {
  TaggedSolid const body =
      makeSolid("difference box 0 0 0 10 8 1 prism 0 0 3 4 line 6 4 -1 arc 8 4 -1 9 5 -1 line 8 6 -1 line 6 6 -1");
  OffsetBoundaryBySideFaceHelper helper(getFace(*body.m_geom, 0), body.m_geom.get(), false);
  // These are the long sides of the hole, at y = 4 and y = 6. In a hole a negative distance moves
  // them towards each other, to y = 4.8 and y = 5.2.
  for (int i : {6, 8}) ASSERT_EQ(helper.setFaceOffset(getFace(*body.m_geom, i), -0.8), ERR_SUCCESS);
  ASSERT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
  OffsetBoundaryResult result;
  ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
  ASSERT_EQ(result.first.size(), 2);
  // The half circle around (8, 5) keeps its radius of 1. The long sides meet it 0.2 above and
  // below its centre, at x = 8 + sqrt(1 - 0.04), so an arc of 2 * asin(0.2) remains between them,
  // and the short side is 0.4 long.
  EXPECT_NEAR(result.first[1]->exactLengthSlowlyComputed(), 0.4 + 2 * (2 + std::sqrt(0.96)) + 2 * std::asin(0.2), 1e-6);
}

// Where the offset curves don't meet, lines close the loop.
TEST(OffsetBoundaryBySideFaceHelperTest, RoundSidesThatLeaveTheirNeighbours) {
  // For the first cylinder, the halves of the unit circle grow to radii of 2 and 1.5. Their arcs
  // add up to 3.5 * PI, and two lines of 0.5 join their ends. In the last case the arc bulges into
  // the hole, so moving into the material shrinks its radius from 1 to 0.5, and lines of length 1
  // lead from its ends to the sides at y = 2.5 and y = 5.5.
  struct {
    char const* solid;
    std::vector<double> distances;  // of the last side faces
    double length;                  // of the last loop
  } const cases[] = {
      {"prism 0 0 1 3 arc 3 3 0 5.35 4.25 0 line 8 4 0 line 3 8 0", {-0.5, -0.5, -0.5}, 22.3618},
      {"difference box 0 0 0 10 8 1 cylinder 5 4 -1 0 0 1 1 0 0 1 3", {1, 0.5}, 3.5 * PI + 1},
      {"difference box 0 0 0 10 8 1 cylinder 5 4 -1 0 0 1 1 0 0 1 3", {0.5, -0.25}, 2.25 * PI + 1.5},
      {"difference box 0 0 0 12 10 1 prism 0 0 3 4 line 2 3 -1 line 2 5 -1 arc 4 5 -1 3 4 -1 line 4 3 -1",
       {0.5, 0.5, 0.5, -0.5},
       8 + PI / 2},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.solid);
    TaggedSolid const body = makeSolid(test.solid);
    OffsetBoundaryBySideFaceHelper helper(getFace(*body.m_geom, 1), body.m_geom.get(), false);
    // Counts down from the end, so the first distance goes to the last face. In the solids with a
    // hole, the sides of the hole come last.
    int sideFace = body.m_geom->m_faces.size();
    for (double const distance : test.distances)
      ASSERT_EQ(helper.setFaceOffset(getFace(*body.m_geom, --sideFace), distance), ERR_SUCCESS);
    ASSERT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/false), ERR_SUCCESS);
    OffsetBoundaryResult result;
    ASSERT_EQ(helper.offsetFaceBoundary(result), ERR_SUCCESS);
    CurveLoop const& loop = *result.first[result.first.size() - 1];
    EXPECT_FALSE(loop.isOpen());
    EXPECT_NEAR(loop.exactLengthSlowlyComputed(), test.length, 1e-4);
  }
}

TEST(OffsetBoundaryBySideFaceHelperTest, LoopsWithBridgedGaps) {
  // With 5.5 the sides pass each other in both directions, as half of 10 and of 8 are less. That
  // still counts as success, but without loops.
  for (double distance : {1.0, 5.5}) {
    Owner<Geometry> const geom = makeBox({10, 8, 3});
    OffsetBoundaryBySideFaceHelper helper(getFace(*geom, 1), geom.get(), false);
    for (int i : {2, 3, 4, 5}) ASSERT_EQ(helper.setFaceOffset(getFace(*geom, i), distance), ERR_SUCCESS);
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(helper.createOffsetCurveLoops(loops), ERR_SUCCESS);
    ASSERT_EQ(loops.size(), distance > 5 ? 0 : 1);
    if (!loops.empty()) EXPECT_NEAR(loops[0]->exactLengthSlowlyComputed(), 28, 1e-9);
    DbgReportCapture const reports;
    // A helper serves for one such call: the second one fails to initialize and reports it. The
    // capture starts after the first call, so it counts just this report.
    EXPECT_EQ(helper.createOffsetCurveLoops(loops), ERR_FAILURE);
    EXPECT_EQ(reports.count("Failed to init"), 1);
  }
}

// Between the sides of an ellipse, the offset curves go on along each other.
TEST(OffsetBoundaryBySideFaceHelperTest, EllipticColumnsHaveNoGaps) {
  for (double const distance : {0.5, -2.0}) {
    CurveLoop oval(/*open=*/false);
    for (double const start : {0., PI}) {
      double const range[2] = {start, start + PI};
      // The curves get the tags 0 and 1, as numCurves is read before the new one is appended.
      oval.append(new GEllipse(XYZ(), 10, 5, XYZ(1, 0, 0), XYZ(0, 1, 0), range, /*tag=*/oval.numCurves()));
    }
    // Declared before the column, which keeps a pointer to it, so that it is destroyed later.
    LocalGeomGenerator generator;
    Geometry column{TessEpsCntrl()};
    column.setCurGeomGenerator(&generator);
    ASSERT_EQ(column.extrudeCurveLoop(&oval, XYZ(0, 0, 1), /*distance=*/4, -1, -1, 1, 1, ElementId(), ElementId()),
              ERR_SUCCESS);
    OffsetBoundaryBySideFaceHelper helper(getFace(column, 1), &column, false);
    for (int i : {2, 3}) ASSERT_EQ(helper.setFaceOffset(getFace(column, i), distance), ERR_SUCCESS);
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(helper.createOffsetCurveLoops(loops), ERR_SUCCESS);
    ASSERT_EQ(loops.size(), 1);
    // A curve parallel to a closed convex one at distance d inside is shorter by 2 * PI * d, as
    // long as d stays below the smallest radius of curvature, here 5 * 5 / 10 = 2.5. For -2 the
    // loop grows by 4 * PI.
    EXPECT_NEAR(loops[0]->exactLengthSlowlyComputed(), oval.exactLengthSlowlyComputed() - TWO_PI * distance, 1e-3);
  }
}

TEST(OffsetBoundaryBySideFaceHelperTest, FailsWithoutAWorkingFace) {
  Owner<Geometry> const geom = makeBox();
  OffsetBoundaryBySideFaceHelper helper(/*face=*/nullptr, geom.get(), false);
  OffsetBoundaryResult result;
  EXPECT_EQ(helper.offsetFaceBoundary(result), ERR_FAILURE);
  EXPECT_EQ(helper.init(/*sideFaces=*/nullptr, /*computeNow=*/true), ERR_FAILURE);
  // A failed init still marks the helper as initialized, so this flag doesn't tell whether there
  // are results; the status of the calls does.
  EXPECT_TRUE(helper.initialized());
  EXPECT_EQ(helper.offsetFaceBoundary(result), ERR_FAILURE);
  GCurve* curve;
  double distance;
  EXPECT_EQ(helper.getOffsetCurve(*getFace(*geom, 0)->getFirstLoop()->first(), &curve, &distance), ERR_FAILURE);
}

}
