/*
 * Tests the triangle meshes made from solids and open sheets, the limits of the tessellation
 * controls, and how a mesh finds out whether it is closed. Bodies come from sample shapes, short
 * text descriptions, booleans, sweeps, blends and thickened faces. Their meshes are measured by
 * summing signed volumes and areas and by counting directed sides, so they are judged by volumes
 * and counts known from geometry and not by stored triangles. Bodies that can't be meshed must be
 * refused with a given type of exception, in several tests with a given message or report as well.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanSolids.h"
#include "booleans/solid/SampleTextSolids.h"
#include "geomops/offset/ThickenFace.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/SolidUtils.h"
#include "solids/blends/CreateBlendSolid.h"
#include "solids/helix/CreateHelixSolid.h"
#include "solids/sweeps/CreateSweptSolid.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

struct MeshMeasures {
  double volume = 0, area = 0;
  // Keeps this value for a mesh without triangles.
  double leastArea = 1e30;
  bool isWatertight = true;  // each side is used once in each direction
};

MeshMeasures measure(TriangulatedShellComponent const& mesh) {
  MeshMeasures result;
  std::map<std::pair<int, int>, int> sides;
  for (TriangleInShellComponent const& triangle : mesh.getTriangles()) {
    int corners[3];
    triangle.getVertexIndices(corners);
    XYZ const a = mesh.getVertex(corners[0]), b = mesh.getVertex(corners[1]), c = mesh.getVertex(corners[2]);
    XYZ cross;
    vecCross(b - a, c - a, cross);
    // Signed volume of the tetrahedron from the origin to this triangle. The parts outside the
    // body cancel if the mesh is closed and its triangles face outwards; a mesh turned inside out
    // gives a negative sum, and for an open one the sum depends on where the origin is.
    result.volume += vecDot(a, cross) / 6;
    result.area += cross.length() / 2;
    result.leastArea = std::min(result.leastArea, cross.length() / 2);
    // Sides are counted with their direction, since neighbours that face the same way run along
    // their common side in opposite directions.
    for (int k = 0; k < 3; ++k) ++sides[{corners[k], corners[(k + 1) % 3]}];
  }
  // A count above 1 means that too many triangles meet there or that neighbours face opposite
  // ways. A side without its reverse borders a hole.
  for (auto const& [side, count] : sides)
    if (count != 1 || !sides.contains({side.second, side.first})) result.isWatertight = false;
  return result;
}

// Of the middles of triangles and of their sides, from the nearest surface of the body.
double findDistance(TriangulatedShellComponent const& mesh, Geometry const& geom) {
  double result = 0;
  auto const test = [&](XYZ const& pnt) {
    // Faces whose projection returns an error are passed over. If that happens for all of them,
    // this value remains and the point fails the caller's limit instead of going unnoticed.
    double least = 1e30;
    for (ConstActiveFaceIter face(&geom); !face.isDone(); face.increment()) {
      double uv[2], dist;
      if (!face.data()->projectPntToSurf(pnt, uv, &dist)) least = std::min(least, dist);
    }
    result = std::max(result, least);
  };
  for (TriangleInShellComponent const& triangle : mesh.getTriangles()) {
    XYZ const a = mesh.getVertex(triangle.getVertexIndex0()), b = mesh.getVertex(triangle.getVertexIndex1()),
              c = mesh.getVertex(triangle.getVertexIndex2());
    test((a + b + c) * (1.0 / 3));
    test((a + b) * 0.5);
  }
  return result;
}

// A negative level of detail leaves the controls' default alone, which is off.
SolidOrShellTessellationControls makeControls(double accuracy, double levelOfDetail = -1) {
  SolidOrShellTessellationControls controls;
  controls.setAccuracy(accuracy);
  if (levelOfDetail >= 0) controls.setLevelOfDetail(levelOfDetail);
  return controls;
}

TEST(TessellateSolidOrShellTest, Box) {
  Owner<Geometry> const box = makeBox({2, 3, 4});
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*box, {});
  ASSERT_EQ(mesh->getShellComponentCount(), 1);
  TriangulatedShellComponent const& component = *mesh->getShellComponent(0);
  EXPECT_TRUE(component.getIsClosed());
  // Faces must share their corners: 8 vertices instead of 4 for each of the 6 faces, and 2
  // triangles a face.
  EXPECT_EQ(component.getVertexCount(), 8);
  EXPECT_EQ(component.getTriangleCount(), 12);
  EXPECT_NEAR(measure(component).volume, 24, 1e-9);
  // 2 * (2 * 3 + 2 * 4 + 3 * 4) = 52.
  EXPECT_NEAR(measure(component).area, 52, 1e-9);
}

TEST(TessellateSolidOrShellTest, Cylinder) {
  Owner<Geometry> const cylinder = makeCylinder(1, 5);
  double coarseVolume = 0;
  // -1 leaves the level of detail off and 1 is its highest value; the second mesh may not lose
  // volume against the first.
  for (double levelOfDetail : {-1.0, 1.0}) {
    Owner<TriangulatedSolidOrShell> const mesh =
        SolidUtils::tessellateSolidOrShell(*cylinder, makeControls(1.0 / 24, levelOfDetail));
    ASSERT_EQ(mesh->getShellComponentCount(), 1);
    TriangulatedShellComponent const& component = *mesh->getShellComponent(0);
    MeshMeasures const measures = measure(component);
    EXPECT_TRUE(component.getIsClosed());
    EXPECT_TRUE(measures.isWatertight);
    // Euler's formula V - E + F = 2, with E = 3F / 2 for a closed mesh, gives F = 2V - 4. This
    // holds for bodies without handles.
    EXPECT_EQ(component.getTriangleCount(), 2 * component.getVertexCount() - 4);
    EXPECT_LT(measures.volume, 5 * PI);
    // A cylinder thinner by the accuracy would have 5 * pi * (23 / 24)^2 = 14.43, so the limit
    // just below it allows for chords that sag by that much everywhere.
    EXPECT_GT(measures.volume, std::max(14.42, coarseVolume - 1e-9));
    coarseVolume = measures.volume;
  }
}

TEST(TessellateSolidOrShellTest, PiecesGetMeshesOfTheirOwn) {
  TaggedSolid const boxes = makeSolid("union box 0 0 0 1 1 1 box 3 0 0 4 1 2");
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*boxes.m_geom, {});
  ASSERT_EQ(mesh->getShellComponentCount(), 2);
  for (int i : {0, 1}) {
    EXPECT_TRUE(mesh->getShellComponent(i)->getIsClosed());
    // The boxes have the volumes 1 and 2, so this fixes the order of the components too.
    EXPECT_NEAR(measure(*mesh->getShellComponent(i)).volume, i + 1, 1e-9);
  }
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Owner<TriangulatedSolidOrShell> const open = SolidUtils::tessellateSolidOrShell(*sheet, {});
  ASSERT_EQ(open->getShellComponentCount(), 1);
  EXPECT_FALSE(open->getShellComponent(0)->getIsClosed());
  // 4 * 4 less the hole of 2 * 2. A sheet has a boundary, so its mesh isn't closed.
  EXPECT_NEAR(measure(*open->getShellComponent(0)).area, 12, 1e-9);
}

// The faces that a tool without tags leaves in a body with a generator all get one tag.
TEST(TessellateSolidOrShellTest, FacesMayShareATag) {
  // Declared before the body that points to it, so it is destroyed later than the body.
  LocalGeomGenerator generator;
  Owner<Geometry> const wall = makeBox({4, 4, 4});
  wall->setCurGeomGenerator(&generator);
  // The tool sticks out by 1 at both ends, so it cuts right through and none of its end faces
  // coincides with a face of the box.
  ASSERT_EQ(booleanSolidsCopySecondOperand(wall.get(), makeBoxBetween({1, 1, -1}, {3, 3, 5}).get(), BtDifference,
                                           BooleanOptionsCopy(), /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
            ERR_SUCCESS);
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*wall, makeControls(0.1));
  ASSERT_EQ(mesh->getShellComponentCount(), 1);
  EXPECT_TRUE(measure(*mesh->getShellComponent(0)).isWatertight);
  // 64 less the shaft of 2 * 2 * 4 = 16.
  EXPECT_NEAR(measure(*mesh->getShellComponent(0)).volume, 48, 1e-9);
}

TEST(TessellateSolidOrShellTest, BoundariesThatTouchAtACornerShareAVertex) {
  // Shifts of 1e-14 are in the order of rounding errors: corners meant to meet may then differ in
  // their last digits, and the mesh must still close.
  for (XYZ const& noise : {XYZ(), XYZ(1e-14, 0, 0), XYZ(-1e-14, 0, 0), XYZ(0, 1e-14, 0), XYZ(1e-14, 1e-14, 0)}) {
    Owner<Geometry> const block = makeBlockWithPits(noise);
    Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*block, {});
    ASSERT_EQ(mesh->getShellComponentCount(), 1);
    EXPECT_TRUE(mesh->getShellComponent(0)->getIsClosed());
    // Without noise the touching corners are equal and must become one vertex; with noise one more
    // vertex is let through.
    EXPECT_LE(mesh->getShellComponent(0)->getVertexCount(), noise.length() == 0 ? 17 : 18);
    EXPECT_NEAR(measure(*mesh->getShellComponent(0)).volume, 48 - 2.0 / 3, 1e-9);
  }
}

Owner<Geometry> makeRoundTool(double radius, XYZ const& base, double height) {
  Owner<CurveLoop> const circle(new CurveLoop(/*open=*/false));
  // Two half circles give the wall seams at the angles 0 and pi. The recess test below relies on
  // the one at pi.
  for (int half : {0, 1}) {
    double const angles[2] = {half * PI, (half + 1) * PI};
    circle->append(new GArc(base, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), angles, 1 + half));
  }
  Owner<Geometry> tool(new Geometry(TessEpsCntrl()));
  EXPECT_EQ(tool->extrudeCurveLoop(circle.get(), XYZ(0, 0, 1), height, -1, -1, 1, 1, ElementId(), ElementId()),
            ERR_SUCCESS);
  return tool;
}

// The recess reaches out to the rim and ends there at its seam.
TEST(TessellateSolidOrShellTest, RecessesMayTouchTheRim) {
  // Both circles reach x = 1 at y = 0.5, as 2.5 - 1.5 = 2 - 1. They touch there from inside, at
  // the angle pi, where each has a seam.
  Owner<Geometry> const column = makeRoundTool(1.5, {2.5, 0.5, 2}, 1.5), recess = makeRoundTool(1, {2, 0.5, 3}, 2);
  ASSERT_EQ(booleanSolidsCopySecondOperand(column.get(), recess.get(), BtDifference, BooleanOptionsCopy(),
                                           /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
            ERR_SUCCESS);
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*column, {});
  ASSERT_EQ(mesh->getShellComponentCount(), 1);
  MeshMeasures const measures = measure(*mesh->getShellComponent(0));
  EXPECT_TRUE(measures.isWatertight);
  // The column has 1.5^2 * 1.5 = 3.375 times pi. The recess starts at z = 3 and the column ends at
  // 3.5, so it takes away 1^2 * 0.5 times pi.
  EXPECT_NEAR(measures.volume, 2.875 * PI, 0.03);
}

// Four triangles would share a side there.
TEST(TessellateSolidOrShellTest, BodiesThatTouchThemselvesAlongALineAreRefused) {
  // The drill has its axis at x = 3.5 and radius 0.5, so it just touches the side x = 4. Its start
  // direction is turned by about 0.02 radians away from that line. The two boxes share nothing but
  // the edge at x = 1, y = 1.
  for (char const* const text : {"difference box 0 0 0 4 4 1 cylinder 3.5 2 -1 0 0 1 0.9998 0.019999 0 0.5 3",
                                 "union box 0 0 0 1 1 1 box 1 1 0 2 2 1"}) {
    SCOPED_TRACE(text);
    TaggedSolid const solid = makeSolid(text);
    EXPECT_THROW(SolidUtils::tessellateSolidOrShell(*solid.m_geom, {}), InvalidOperationException);
  }
}

// Two columns whose axes are a trace apart leave crescents, which are narrower than the segments of their edges are high.
TEST(TessellateSolidOrShellTest, ThinCrescents) {
  // The crescents are at most 0.002 wide, while an accuracy of 1 / 24 lets a chord sag by about
  // 0.04. Chords picked for each edge on its own could therefore cross the crescent's other edge.
  TaggedSolid const solid =
      makeSolid("union box 5 0 0 6 1 1 union cylinder 0 0 0 0 0 1 1 0 0 1 1 cylinder 0.002 0 1 0 0 1 0.8 0.6 0 1 1");
  for (auto const& controls : {makeControls(1.0 / 24), makeControls(0.005), makeControls(1.0 / 24, 0)}) {
    DbgReportCapture const reports;
    Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*solid.m_geom, controls);
    EXPECT_TRUE(reports.get().empty());
    ASSERT_EQ(mesh->getShellComponentCount(), 2);
    // The box stands apart and must not be refined because of the columns.
    EXPECT_EQ(mesh->getShellComponent(0)->getTriangleCount(), 12);
    EXPECT_TRUE(measure(*mesh->getShellComponent(1)).isWatertight);
    EXPECT_NEAR(measure(*mesh->getShellComponent(1)).volume, TWO_PI, 0.02);
  }
}

// Plaster that is higher than its round wall by a trace, or reaches farther around it.
TEST(TessellateSolidOrShellTest, StripsLeftByRoundingTakeFewTriangles) {
  // In the first case the plaster rises 0.0002 above the wall, in the second both its ends go
  // 0.0002 past the wall's at y = 0.
  for (char const* const plaster :
       {"prism 0 0 8.0002 4 arc 5.05 0 0 0 5.05 0 line -5.05 0 0 arc -5 0 0 0 5 0 line 5 0 0",
        "prism 0 0 8 4 arc 5.05 -0.0002 0 0 5.05 0 line -5.05 0 0 arc -5 0 0 0 5 0 line 5 -0.0002 0"}) {
    SCOPED_TRACE(plaster);
    TaggedSolid const solid = makeSolid("union prism 0 0 8 4 arc 5 0 0 0 5 0 line -5 0 0 arc -4 0 0 0 4 0 line 4 0 0 " +
                                        std::string(plaster));
    Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*solid.m_geom, {});
    ASSERT_EQ(mesh->getShellComponentCount(), 1);
    // Triangles as short as the strip above the wall is wide would need 5 * pi / 0.0002, about
    // 78000 steps along the arc, so the limit demands long thin ones.
    EXPECT_LT(mesh->getShellComponent(0)->getTriangleCount(), 2000);
    EXPECT_TRUE(measure(*mesh->getShellComponent(0)).isWatertight);
    // Half a ring between the radii 4 and 5.05, 8 high: 8 * pi / 2 * (5.05^2 - 4^2), about 119.4.
    // The strips themselves hardly count.
    EXPECT_NEAR(measure(*mesh->getShellComponent(0)).volume, 4 * PI * (5.05 * 5.05 - 4 * 4), 1);
  }
}

// Both ends of the edge between them lie off by nearly a tolerance.
TEST(TessellateSolidOrShellTest, WallsEndToEndMayDifferByATraceAtBothSides) {
  // The second wall is narrower by 0.00004 at either side. Its volume is 10 * 0.99992 * 9 =
  // 89.993, which with the first wall's 100 stays within 0.01 of 190.
  TaggedSolid const solid = makeSolid("union box 0 0 0 10 1 10 box 10 0.00004 0 20 0.99996 9");
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*solid.m_geom, {});
  ASSERT_EQ(mesh->getShellComponentCount(), 1);
  EXPECT_TRUE(measure(*mesh->getShellComponent(0)).isWatertight);
  EXPECT_NEAR(measure(*mesh->getShellComponent(0)).volume, 190, 0.01);
}

// --- Every kind of solid

TaggedSolid makeTagged(std::function<Err(Geometry*)> const& make) {
  TaggedSolid solid{Owner<LocalGeomGenerator>(new LocalGeomGenerator), Owner<Geometry>(new Geometry(TessEpsCntrl()))};
  // Set before make runs, so the generator is in place while the body is built. The solid holds
  // both, as the geometry just points to its generator.
  solid.m_geom->setCurGeomGenerator(solid.m_generator.get());
  EXPECT_EQ(make(solid.m_geom.get()), ERR_SUCCESS);
  return solid;
}

TaggedSolid makeBlend(Owner<CurveLoop> bottom, Owner<CurveLoop> top) {
  return makeTagged([&](Geometry* geom) {
    return createBlendSolid(bottom.get(), top.get(), geom, BlendHistInfo(), /*vertexPairs=*/nullptr,
                            /*useFirstGenerationIfCoplanar=*/false, /*options=*/nullptr);
  });
}

std::vector<XYZ> makeSquare(double side, double z, double angle = 0) {
  std::vector<XYZ> corners;
  // The corners of a square lie side / sqrt(2) from its middle: a side of 3 needs a circle of
  // radius 2.12.
  for (UV const& corner : makeCircle(4, side / std::sqrt(2))) {
    corners.emplace_back(corner.u * std::cos(angle) - corner.v * std::sin(angle),
                         corner.u * std::sin(angle) + corner.v * std::cos(angle), z);
  }
  return corners;
}

Owner<CurveLoop> makeRaisedCircle(double radius, double z) {
  Owner<CurveLoop> circle = makeCircleLoop(radius, 31);
  circle->move(XYZ(0, 0, z));
  return circle;
}

// A square profile along a line and a quarter of a circle.
TaggedSolid makeSweep() {
  double const quarter[2] = {0, HALF_PI};
  CurveLoop path(/*open=*/true);
  path.append(new GLine(XYZ(5, -4, 0), XYZ(5, 0, 0), 101));
  // Starts at (5, 0, 0), where the line ends, and in the line's direction, so the path has no
  // corner.
  path.append(new GArc(XYZ(), 5, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter, 102));
  OwnerArr<CurveLoop> loops;
  // The square lies in the plane y = -4, with the path's start at its middle. Its inner side at x
  // = 4 is 4 away from the axis of the bend, so the sweep doesn't fold.
  loops.append(makePolygonLoop({{4, -4, -1}, {6, -4, -1}, {6, -4, 1}, {4, -4, 1}}));
  return makeTagged([&](Geometry* geom) {
    return createSweptSolid(geom, path, /*pTransportersLoc=*/nullptr, 0, path.first()->getEndParam(0), loops,
                            /*pStartMiterSurf=*/nullptr, /*pEndMiterSurf=*/nullptr, /*mergeCoincidentFaces=*/false,
                            /*keepEndCapIds=*/false, ElementId(), ElementId(), /*options=*/nullptr,
                            /*pFailedCurveId=*/nullptr);
  });
}

TaggedSolid makeHelix() {
  OwnerArr<CurveLoop> loops;
  loops.append(makeProfile({{1, 0}, {2, 0}, {2, 0.5}, {1, 0.5}}));
  return makeTagged([&](Geometry* geom) {
    return createHelixSolid(XYZ(), XYZ(1, 0, 0), XYZ(0, 0, 1), loops, 0, 5, 2, geom, /*faceKey=*/7, /*edgeKey=*/8,
                            ElementId(), ElementId(), /*isExact=*/true);
  });
}

// Its top and its bottom end in a point, along one parameter or along the other.
TaggedSolid makeSail(bool isSideways) {
  Arr<XYZ> pnts;
  for (int j = 0; j < 4; ++j)
    for (int i = 0; i < 4; ++i) {
      int const across = isSideways ? j : i, along = isSideways ? i : j;
      // The width shrinks as along grows: x runs from -4.5 to 4.5 at 0 and is 0 at 3, where four
      // grid points fall together at (0, 12, 0.9).
      pnts.append(XYZ((across - 1.5) * (3 - along), 4 * along, 0.1 * along * along));
    }
  Owner<Surface> surface = HermiteSurf::create(4, 4, pnts);
  double corners[2][2];
  EXPECT_EQ(surface->getWorkingCorners(corners), ERR_SUCCESS);
  Owner<Geometry> const sheet = makePatch(std::move(surface), corners[0], corners[1]);
  for (int i = 0; i < sheet->allEdgeCount(); ++i) sheet->getEdgeList()[i]->setTag(101 + i);
  return makeTagged([&](Geometry* geom) {
    return thickenFace(*getFace(*sheet, 0), *geom, -0.2, 0.2, /*outFaces=*/nullptr, /*offsetOptions=*/nullptr,
                       SM_Normal, SlabShapeEditBottomFace, SlabShapeEditTopFace, /*edgeMap=*/nullptr,
                       /*useFaceTag=*/false);
  });
}

TEST(TessellateSolidOrShellTest, SolidsOfEveryKindAreWatertight) {
  struct {
    char const* name;
    TaggedSolid solid;
    int numHandles;
    double distance = 1;  // times the accuracy, which may be used up along u and along v
  } const cases[] = {
      {"prism with an arc", makeSolid("prism 0 0 3  4 line 0 0 0 line 4 0 0 arc 4 2 0 5 3 0 line 4 4 0"), 0},
      {"pipe", makeSolid("difference cylinder 0 0 0 0 0 1 1 0 0 2 5 cylinder 0 0 -1 0 0 1 0 1 0 1 7"), 1},
      {"drilled box", makeSolid("difference box 0 0 0 4 4 2 cylinder 2 2 -1 0 0 1 1 0 0 1 4"), 1},
      {"crossing cylinders", makeSolid("union cylinder -4 0 0 1 0 0 0 1 0 1 8 cylinder 0 -4 0 0 1 0 0 0 1 0.7 8"), 0},
      {"cut cone", makeSolid("cone 0 0 0 0 0 1 1 0 0 2 1 3"), 0},
      {"torus", makeSolid("torus 0 0 0 0 0 1 1 0 0 4 1"), 1, 2},
      {"half a ring", makeSolid("revolution 0 0 0 0 0 1 180 4 line 2 0 0 line 3 0 0 line 3 0 1 line 2 0 1"), 0},
      {"sweep", makeSweep(), 0},
      {"helix", makeHelix(), 0},
      {"blend", makeBlend(makeCircleLoop(2), makeRaisedCircle(1, 3)), 0},
      {"twisted blend", makeBlend(makePolygonLoop(makeSquare(3, 0)), makePolygonLoop(makeSquare(2, 4, 0.5), 31)), 0,
       2.4},
      {"sail", makeSail(/*isSideways=*/false), 0},
      {"sideways sail", makeSail(/*isSideways=*/true), 0},
  };
  for (auto const& test : cases) {
    ASSERT_TRUE(test.solid.m_geom) << test.name;
    // Three accuracies without a level of detail, then two levels of detail at one accuracy.
    for (auto const& controls : {makeControls(0.2), makeControls(1.0 / 24), makeControls(0.005), makeControls(0.02, 0),
                                 makeControls(0.02, 0.6)}) {
      SCOPED_TRACE(testing::Message() << test.name << ", accuracy " << controls.getAccuracy() << ", level of detail "
                                      << controls.getLevelOfDetail());
      DbgReportCapture const reports;
      // Caught here so that the captured reports are shown with the failure and the other settings
      // and bodies are still tried.
      try {
        Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*test.solid.m_geom, controls);
        ASSERT_EQ(mesh->getShellComponentCount(), 1);
        TriangulatedShellComponent const& component = *mesh->getShellComponent(0);
        MeshMeasures const measures = measure(component);
        EXPECT_TRUE(component.getIsClosed());
        EXPECT_TRUE(measures.isWatertight);
        // A triangle without area could pass the tests for closedness, which look at indices
        // alone.
        EXPECT_GT(measures.leastArea, 1e-9);
        // For a closed mesh with h handles V - E + F = 2 - 2h and E = 3F / 2, so 2V - F = 4 - 4h.
        // That is 4 for the prism and 0 for the pipe, whose bore makes one handle.
        EXPECT_EQ(2 * component.getVertexCount() - component.getTriangleCount(), 4 - 4 * test.numHandles);
        // The distance is held to the accuracy just where no level of detail is set.
        if (!controls.useLevelOfDetail())
          EXPECT_LE(findDistance(component, *test.solid.m_geom), test.distance * controls.getAccuracy());
      } catch (InvalidOperationException const& e) {
        ADD_FAILURE() << e.what();
        for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
      }
    }
  }
}

// A twisted face over two triangles. When it isn't cut further than along the edge between these, it falls on them.
Owner<Geometry> makeTwistedLid(double height) {
  // Corners 0 and 2 are at height 0, corners 1 and 3 at the given height. The triangles share the
  // edge from 0 to 2, which stays at 0, while the ruled face passes over its middle at half the
  // height.
  std::vector<XYZ> const corners = {{0, 0, 0}, {1, 0, height}, {1, 1, 0}, {0, 1, height}};
  Owner<Geometry> geom = makePolyhedron(corners, {{{0, 2, 1}}, {{0, 3, 2}}});
  GLine const front(corners[0], corners[1]), back(corners[3], corners[2]);
  auto* const surface = new RuledSurf(&front, &back);
  auto* const face = new Face(/*hist=*/nullptr, surface, geom.get(), /*flip=*/!surface->getOrientFlag());
  face->setTag(3);
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  // The four outer edges, in order round the lid; each has one triangle so far and gets the lid as
  // its second face. Edge 0 is left out, as both triangles use it already.
  for (int i : {2, 1, 4, 3}) {
    Edge* const edge = geom->getEdgeList()[i];
    Arr<EdgePnt> pnts;
    for (int end : {0, 1}) {
      XYZ pnt;
      edge->getFace(0)->evaluate(edge->getPnt(end)[0], pnt);
      // At the lid's corners x and y are 0 or 1 and equal the ruled surface's parameters, so they
      // serve as its UV. Other corners would need a projection. The first UV, for the triangle, is
      // kept.
      pnts.append(EdgePnt(edge->getPnt(end)[0], UV(pnt.x, pnt.y)));
    }
    edge->setFace(1, face);
    // Envelopes are left alone until the loop is complete and are brought up to date once, after
    // the last edge.
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  face->updateEnvelope(/*updateLoops=*/true);
  return geom;
}

TEST(TessellateSolidOrShellTest, FacesThatFallOnEachOtherAreCutFurther) {
  Owner<Geometry> const lid = makeTwistedLid(0.3), flat = makeTwistedLid(0.001);
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*lid, makeControls(1));
  // Two triangles below and two for the lid would make 4 and enclose nothing.
  EXPECT_GT(mesh->getShellComponent(0)->getTriangleCount(), 4);
  EXPECT_TRUE(measure(*mesh->getShellComponent(0)).isWatertight);
  // The volume under the lid is height / 2 and that under the triangles height / 3, which leaves
  // 0.3 / 6 = 0.05.
  EXPECT_NEAR(measure(*mesh->getShellComponent(0)).volume, 0.05, 0.005);

  DbgReportCapture const reports;
  // At a height of 0.001 the lid rises just 0.0005 above the shared edge. Finer tolerances are
  // tried, reported as no help, and the body is refused.
  EXPECT_THROW(SolidUtils::tessellateSolidOrShell(*flat, makeControls(1)), InvalidOperationException);
  EXPECT_EQ(reports.count("using finer tolerances did not help."), 1);
}

// --- What is refused

template <class Exception>
void expectRefusal(std::function<void()> const& call, char const* message) {
  // An exception of another type isn't caught here; it leaves the function and fails the test
  // through gtest. The message is compared in full, so a changed wording fails too.
  try {
    call();
    ADD_FAILURE() << "no exception: " << message;
  } catch (Exception const& e) {
    EXPECT_STREQ(e.what(), message);
  }
}

TEST(TessellateSolidOrShellTest, Refusals) {
  Owner<Geometry> const box = makeBox();
  // Braces, because parentheses would declare a function here.
  Geometry const empty{TessEpsCntrl()};
  for (Owner<Geometry> const& solid : {makeCone(), makeSphere()}) {
    expectRefusal<InvalidOperationException>(
        [&] { SolidUtils::tessellateSolidOrShell(*solid, {}); },
        "Faceting failed due to singularities (a vertex of a cone, a pole of a sphere, etc.).");
  }
  EXPECT_FALSE(SolidUtils::isValidForTessellation(empty));
  expectRefusal<ArgumentException>([&] { SolidUtils::tessellateSolidOrShell(empty, {}); },
                                   "solidOrShell is not valid for triangulation (for example, it contains no faces).");
  // The setter takes 0.003, so this refusal comes from the tessellation itself. The value below, 1
  // / 304.8 = 0.00328, is one millimetre in feet and still accepted.
  expectRefusal<InternalException>([&] { SolidUtils::tessellateSolidOrShell(*box, makeControls(0.003)); },
                                   "Input \"accuracy\" is invalid; this should have been caught by the validator.");
  EXPECT_TRUE(SolidUtils::tessellateSolidOrShell(*box, makeControls(1 / 304.8)));
}

// Switched on, faces that reach a pole are let through, but can't be joined yet.
TEST(TessellateSolidOrShellTest, ExperimentalHandlingOfSingularities) {
  DebugModes::DebugMode const& mode = *DebugModes::find("EnableExperimentalSingularityHandlingInSolidFaceting");
  Frame const frame = getObliqueFrame(/*leftHanded=*/false);
  Owner<Geometry> const cap = makePatch(revolve(frame, getProfileArc(0, 0, HALF_PI)), {0, 0}, {PI, HALF_PI});
  // The mode belongs to DebugModes and outlasts this test, so it has to be switched off again
  // below, or later tests would run with it.
  mode.set(true);
  Owner<TriangulatedSolidOrShell> const mesh = SolidUtils::tessellateSolidOrShell(*cap, {});
  EXPECT_THROW(SolidUtils::tessellateSolidOrShell(*makeSphere(), {}), InvalidOperationException);
  mode.set(false);
  // Half a turn by a quarter of a circle is a quarter sphere; with radius 2 its area is pi * 2^2.
  EXPECT_NEAR(measure(*mesh->getShellComponent(0)).area, 4 * PI, 0.2);
  // The cap that was meshed above is refused once the mode is off, so it is the switch that made
  // the difference and not the shape.
  EXPECT_THROW(SolidUtils::tessellateSolidOrShell(*cap, {}), InvalidOperationException);
}

TEST(SolidOrShellTessellationControlsTest, Ranges) {
  using Controls = SolidOrShellTessellationControls;
  char const* const angleMessage =
      "The given value for minAngleInTriangle must be at least 0 and less than 60 degrees, expressed in radians. The "
      "value 0 means to ignore the minimum angle constraint.";
  char const* const levelMessage = "The given value for levelOfDetail must lie between 0 and 1 (inclusive).";
  struct {
    void (Controls::*set)(double);
    double (Controls::*get)() const;
    // For the angle, 1.04719755 is taken and 1.0471975501965967 is not: the limit lies about 1e-9
    // below pi / 3 = 1.0471975511965976. NAN is a case of its own because comparisons such as
    // value < 0 or value >= limit are false for it and would let it through.
    double good, bad;
    char const* message;
  } const cases[] = {
      {&Controls::setAccuracy, &Controls::getAccuracy, 30000, 0,
       "The given value for accuracy must be greater than 0 and no more than 30000 feet."},
      {&Controls::setMinExternalAngleBetweenTriangles, &Controls::getMinExternalAngleBetweenTriangles, 1, -1,
       "The given value for minExternalAngleBetweenTriangles must be greater than 0 and no more than 30000 feet."},
      {&Controls::setMinAngleInTriangle, &Controls::getMinAngleInTriangle, 0, 1.0471975501965967, angleMessage},
      {&Controls::setMinAngleInTriangle, &Controls::getMinAngleInTriangle, 1.04719755, NAN, angleMessage},
      {&Controls::setLevelOfDetail, &Controls::getLevelOfDetail, 0, -0.1, levelMessage},
      {&Controls::setLevelOfDetail, &Controls::getLevelOfDetail, 1, 1.0000001, levelMessage},
  };
  for (auto const& test : cases) {
    Controls controls;
    (controls.*test.set)(test.good);
    expectRefusal<ArgumentOutOfRangeException>([&] { (controls.*test.set)(test.bad); }, test.message);
    // A refused value must leave the earlier one in place.
    EXPECT_EQ((controls.*test.get)(), test.good);
  }
  Controls controls;
  EXPECT_FALSE(controls.useLevelOfDetail());
  controls.setLevelOfDetail(1);
  EXPECT_TRUE(controls.useLevelOfDetail());
  controls.disableLevelOfDetail();
  // Off reads as -1, which is outside the range from 0 to 1 that the setter accepts.
  EXPECT_EQ(controls.getLevelOfDetail(), -1);
}

TEST(TriangulatedShellComponentTest, ClosedMeshesAndRepeatedSides) {
  struct {
    char const* name;
    std::vector<std::array<int, 3>> triangles;
    // The two tetrahedra on the edge between 0 and 1 run along it twice in each direction: closed,
    // but with repeated sides. A triangle given twice the same way round repeats its sides without
    // any reverse, so it is open.
    bool isClosed, hasRepeatedSides;
  } const cases[] = {
      {"triangle", {{0, 1, 2}}, false, false},
      {"both sides of a triangle", {{0, 1, 2}, {2, 1, 0}}, true, false},
      {"one side twice", {{0, 1, 2}, {1, 2, 0}}, false, true},
      {"tetrahedron", {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}, true, false},
      {"two on one edge",
       {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}, {0, 4, 1}, {0, 1, 5}, {1, 4, 5}, {4, 0, 5}},
       true,
       true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    // The highest index in the table is 5, so six vertices suffice and 6 is the first index out of
    // range. No positions are filled in, as closedness depends on the indices.
    Arr<XYZ> vertices(6);
    Arr<int[3]> triangles;
    for (auto const& corners : test.triangles) triangles.append(corners.data());
    TriangulatedShellComponent component(vertices, triangles);
    // Left unset, so computeClosedFlag has to write it whether or not a side repeats.
    bool hasRepeatedSides;
    EXPECT_EQ(component.computeClosedFlag(&hasRepeatedSides), test.isClosed);
    EXPECT_EQ(hasRepeatedSides, test.hasRepeatedSides);
    // The pointer may be left out, which must not change the answer or the stored flag read next.
    EXPECT_EQ(component.computeClosedFlag(), test.isClosed);
    EXPECT_EQ(component.getIsClosed(), test.isClosed);
    expectRefusal<ArgumentException>([&] { component.getVertex(6); }, "vertexIndex is out of range.");
    expectRefusal<ArgumentException>([&] { component.getTriangleForAPI(-1); }, "triangleIndex is out of range.");
  }
  TriangulatedSolidOrShell none;
  expectRefusal<ArgumentException>([&] { none.getShellComponent(0); },
                                   "Shell component index componentIndex is out of range.");
}

}
