/*
 * Checks the meshes of walls that arise when profiles are extruded, by facet count, area and
 * hidden sides. The upper tests go through TessellatedShapeBuilder::createMeshByExtrusion, which
 * takes curve loops and reports faults as issues beside whatever mesh could still be made. The
 * last one calls TessShapeFactory::extrudePolylinesIntoPolymesh directly with point indices, where
 * faults show as a flag and as debug reports. In the tests with straight segments a wall is two
 * triangles, so the expected counts are twice the number of usable segments.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/TessellatedShapeBuilder.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleProfiles.h"

namespace {

using Issue = MeshFromGeometryOperationIssue;
using Line = std::pair<XYZ, XYZ>;

constexpr double HEIGHT = 10;

// The lines are appended as given, so that loops with gaps or with a false open flag can be made.
Owner<CurveLoop> makeLines(bool isOpen, std::vector<Line> const& lines) {
  Owner<CurveLoop> loop(new CurveLoop(isOpen));
  for (auto const& [from, to] : lines) loop->append(new GLine(from, to));
  return loop;
}

Owner<CurveLoop> makeSquareLoop(double size) {
  return makePolygonLoop({{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}});
}

double getArea(FacetedTopology const& mesh) {
  double area = 0;
  for (int i = 0; i < mesh.numFacets(); ++i) {
    double p[3][3];
    mesh.getFacetPnts(i, p);
    XYZ cross;
    vecCross(XYZ(p[1]) - XYZ(p[0]), XYZ(p[2]) - XYZ(p[0]), cross);
    // Half the cross product of two sides is the triangle's area; a wall 4 wide and 10 high gives
    // 20 + 20.
    area += cross.length() / 2;
  }
  return area;
}

// Of walls that stand on z = 0: sides are level or upright, diagonals neither.
void expectOnlyDiagonalsHidden(FacetedTopology const& mesh) {
  for (int i = 0; i < mesh.numFacets(); ++i) {
    double p[3][3];
    mesh.getFacetPnts(i, p);
    for (int k = 0; k < 3; ++k) {
      XYZ const side = XYZ(p[(k + 1) % 3]) - XYZ(p[k]);
      bool const isDiagonal = side.z != 0 && std::hypot(side.x, side.y) > 1e-9;
      // Bit k stands for the side from corner k to the next one, and a cleared bit hides it.
      EXPECT_EQ((mesh.getEdgeFlags(i) & (1 << k)) == 0, isDiagonal);
    }
  }
}

TEST(MeshByExtrusionTest, WallsStandOnEachProfile) {
  Line const step1({0, 0, 0}, {1, 0, 0}), step2({1, 0, 0}, {1, 1, 0}), farStep({5, 5, 0}, {5, 7, 0});
  auto const one = [](Owner<CurveLoop> loop) {
    OwnerArr<CurveLoop> loops;
    loops.append(std::move(loop));
    return loops;
  };
  OwnerArr<CurveLoop> withHole = one(makeSquareLoop(4));
  withHole.append(Owner<CurveLoop>());  // passed over
  withHole.append(makeSquareLoop(2));
  OwnerArr<CurveLoop> withEmptyLoop = one(makeLines(false, {}));
  withEmptyLoop.append(makeSquareLoop(4));
  Owner<CurveLoop> withoutCurves = makeSquareLoop(4), withMissingCurve = makeSquareLoop(4);
  // The curves are reset in place, which leaves a loop with empty entries; it has to be told apart
  // from a loop without entries. getCurves is read-only here, hence the cast.
  for (Owner<GCurve> const& curve : withoutCurves->getCurves()) const_cast<Owner<GCurve>&>(curve).reset();
  const_cast<Owner<GCurve>&>(withMissingCurve->getCurves()[0]).reset();

  struct {
    char const* name;
    OwnerArr<CurveLoop> loops;
    int facetCount;  // 0: no mesh
    // With a gap or a missing curve the corners of the expected walls lie three quarters along
    // each line that is left: the step from (5, 5, 0) to (5, 7, 0) gives y = 5 + 0.75 * 2 = 6.5.
    // Three such lines in an open loop make two walls and 4 facets, in a closed loop three walls
    // and 6.
    double area;
    bool hasInvalidData;
    std::vector<int> issues;
  } const cases[] = {
      {"square", one(makeSquareLoop(4)), 8, 16 * HEIGHT, false, {}},
      {"square with a hole", std::move(withHole), 16, 24 * HEIGHT, false, {}},
      // A straight loop lies in many planes.
      {"one line", one(makeLines(true, {step1})), 2, HEIGHT, false, {Issue::NonPlanarProfileLoop}},
      {"wrong flag", one(makeLines(false, {step1, step2})), 4, 2 * HEIGHT, true, {Issue::InputCurveLoopWrongOpenFlag}},
      // (0.75, 0, 0), (1, 0.75, 0), (5, 6.5, 0)
      {"gap",
       one(makeLines(true, {step1, step2, farStep})),
       4,
       (std::hypot(0.25, 0.75) + std::hypot(4, 5.75)) * HEIGHT,
       true,
       {Issue::NonContinuousInputCurveLoop, Issue::InternalMissingError}},
      {"empty loop beside a good one", std::move(withEmptyLoop), 8, 16 * HEIGHT, true, {Issue::EmptyCurveLoopsInInput}},
      {"only an empty loop",
       one(makeLines(false, {})),
       0,
       0,
       true,
       {Issue::EmptyCurveLoopsInInput, Issue::NoUsableCurveLoopsInInput}},
      {"no curve",
       one(std::move(withoutCurves)),
       0,
       0,
       true,
       {Issue::CurveLoopsWithoutCurvesInInput, Issue::NoUsableCurveLoopsInInput}},
      // The triangle (4, 3, 0), (1, 4, 0), (0, 1, 0).
      {"first curve missing",
       one(std::move(withMissingCurve)),
       6,
       (2 * std::sqrt(10) + std::sqrt(20)) * HEIGHT,
       true,
       {Issue::NonPlanarProfileLoop, Issue::InputCurveLoopProblemWithFallback, Issue::InternalMissingError,
        Issue::MissingCurvesInInputLoop}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    // The direction is 3 long, yet the expected areas use HEIGHT alone, so its length must not
    // enter the height of the walls.
    Owner<MeshFromGeometryOperationResult> const result =
        TessellatedShapeBuilder::createMeshByExtrusion(c.loops, XYZ(0, 0, 3), HEIGHT, ElementId(7));
    EXPECT_EQ(result->getHasInvalidData(), c.hasInvalidData);
    EXPECT_FALSE(result->getTessellated());
    EXPECT_EQ(std::vector<int>(result->getIssues().begin(), result->getIssues().end()), c.issues);
    ASSERT_TRUE(result->getIsMeshAvailable());
    Owner<GPolyMesh> const mesh = result->getMesh();
    ASSERT_EQ(bool(mesh), c.facetCount > 0);
    if (!mesh) continue;
    EXPECT_EQ(mesh->m_materialId, ElementId(7));
    EXPECT_EQ(mesh->getTopology()->numFacets(), c.facetCount);
    EXPECT_NEAR(getArea(*mesh->getTopology()), c.area, 1e-9);
    EXPECT_EQ(mesh->getTopology()->validate(), 0);
    expectOnlyDiagonalsHidden(*mesh->getTopology());
  }
}

TEST(MeshByExtrusionTest, CurvesAreTessellated) {
  OwnerArr<CurveLoop> loops;
  loops.append(makeCircleLoop(1));
  Owner<MeshFromGeometryOperationResult> const result =
      TessellatedShapeBuilder::createMeshByExtrusion(loops, XYZ(0, 0, 1), HEIGHT, ElementId());
  EXPECT_TRUE(result->getTessellated());
  EXPECT_FALSE(result->getHasInvalidData());
  Owner<GPolyMesh> const mesh = result->getMesh();
  ASSERT_TRUE(mesh);
  // The flat facets lie on chords and fall a little short of the true 2 * pi * 10 = 62.83, hence
  // the wide tolerance.
  EXPECT_NEAR(getArea(*mesh->getTopology()), TWO_PI * HEIGHT, 0.1);
}

TEST(MeshByExtrusionTest, WallsWithoutWidthAreReported) {
  OwnerArr<CurveLoop> loops;
  loops.append(makeSquareLoop(4));
  Owner<MeshFromGeometryOperationResult> const result =
      TessellatedShapeBuilder::createMeshByExtrusion(loops, XYZ(1, 0, 0), HEIGHT, ElementId());
  EXPECT_TRUE(result->getHasInvalidData());
  Owner<GPolyMesh> const mesh = result->getMesh();
  ASSERT_TRUE(mesh);
  // Two sides of the square run along x, the extrusion direction, and sweep no area; the other two
  // give 2 facets each.
  EXPECT_EQ(mesh->getTopology()->numFacets(), 4);
}

TEST(MeshByExtrusionTest, FaultyPolylinesAreLeftOut) {
  Arr<double[3]> points;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(1, 1, 5), XYZ(1, 1.0001, 0)}) points.append(pnt);
  struct {
    // A bad index cuts the polyline and is not bridged: of 0, 9, -1, 1, 2 only the wall from 1 to
    // 2 remains, 2 facets, while joining 0 to 1 would make 4. Points 2 and 4 are 0.0001 apart, too
    // near for a wall, and point 3 stands straight above point 2.
    std::vector<int> polyline;
    int facetCount;
    char const* warning;
  } const cases[] = {
      {{0, 1, 2}, 4, nullptr},
      {{0}, 0, "too short polyline"},
      {{0, 1, -1, 1, 2}, 4, "nonsensical data"},
      {{0, 9, -1, 1, 2}, 2, "nonsensical data"},
      {{0, 0, 1}, 2, "diuplicate adjacent vertices"},
      {{0, 2, 4}, 2, "too short segments"},
      {{1, 2, 3}, 2, "segments parallel to the extrusion direction"},
  };
  XYZ const up(0, 0, 1);
  for (auto const& c : cases) {
    SCOPED_TRACE(c.warning ? c.warning : "sound");
    Arr<Arr<int>> polylines(1);
    for (int const i : c.polyline) polylines[0].append(i);
    DbgReportCapture const reports;
    Owner<GPolyMesh> mesh;
    bool hasBadData;
    ASSERT_EQ(TessShapeFactory::extrudePolylinesIntoPolymesh(points, polylines, up, mesh, ElementId(), &hasBadData),
              ERR_SUCCESS);
    EXPECT_EQ(hasBadData, c.warning != nullptr);
    if (c.warning) EXPECT_GT(reports.count(c.warning), 0);
    EXPECT_EQ(mesh ? mesh->getTopology()->numFacets() : 0, c.facetCount);
  }

  Arr<Arr<int>> const polylines(1);
  double const nan = std::nan("");
  // NaN needs its own case because every ordered comparison with it is false, so a plain test for
  // a too small length lets it through.
  for (XYZ const& vector : {XYZ(), XYZ(0, 0, 0.001), XYZ(0, 0, nan)}) {
    // Starts with a mesh in place to show that a refused call clears the result.
    Owner<GPolyMesh> mesh(new GPolyMesh);
    EXPECT_EQ(TessShapeFactory::extrudePolylinesIntoPolymesh(points, polylines, vector, mesh, ElementId()),
              ERR_BAD_ARGUMENTS);
    EXPECT_FALSE(mesh);
  }
}

}
