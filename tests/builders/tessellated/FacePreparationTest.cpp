/*
 * Tests the steps that turn raw faces into data for building. Loops are first judged and tidied,
 * then oriented about the normal of their plane, and finally their vertices are numbered so that
 * neighbours share points. The steps work on the same faces and data, so the later tests run the
 * preparation first and pass on what it left.
 */
#include "builders/tessellated/FacePreparation.h"

#include <gtest/gtest.h>

#include <cmath>

#include "builders/SampleFaceSets.h"
#include "pictor/curves/Tolerances.h"

namespace {

using Mode = TessShapeFactory;
using Issue = TessellatedBuildIssueType;
using Face = std::vector<Polygon3d>;

double const VERTEX_EPS = TessEpsCntrl().getVertexEps();
// Halfway between twice the vertex tolerance and the shortest length allowed for a curve.
double const SHORT = (2 * VERTEX_EPS + TessEpsCntrl().getShortCurveTol()) / 2;  // enough for a mesh only

// Runs the preparation on construction and keeps its results. The counters have an initializer and
// the faces are filled before the body runs, so both are ready for the call, which may remove
// points and loops from m_faces.
struct Preparation {
  Arr<TessFaceDesc> m_faces;
  Arr<TessFaceData> m_data;
  FaceSetStatus m_status;
  bool m_hasLoopData;
  Arr<TessellatedBuildIssue> m_counters = makeIssueCounters();
  Err m_err;

  Preparation(TessShapeFactory::Mode mode, std::vector<Face> const& faces) : m_faces(makeFaceSet(faces)) {
    m_err = prepareFaceLoops(mode, m_faces, m_data, m_status, m_hasLoopData, &m_counters, nullptr);
  }
};

TEST(FacePreparationTest, FacesAreJudged) {
  Polygon3d const square = makeSquare3d(0, 2);
  // Copies the square and inserts the point before index `at`, which gives a single loop of five
  // points.
  auto const withPoint = [&square](XYZ const& pnt, int at) {
    Polygon3d polygon = square;
    polygon.insert(polygon.begin() + at, pnt);
    return Face{polygon};
  };
  double const nan = std::nan("");
  struct {
    Face face;
    // Types counted for the face; an empty list means that nothing was found.
    std::vector<int> issues;
    // The worst use still open to the face. A spike 100 long and 0.06 high has an angle of about
    // 0.0006 and still serves a mesh; at a height of 0.02, about 0.0002, it serves neither.
    TessFaceDesc::TestFaceStatus status;
    // Counted after tidying. Empty loops are removed, so an empty loop before a square leaves the
    // square first, with 4 points. The point that makes a side too short for geometry is also
    // dropped: 5 become 4.
    int pointsLeft;  // of the first loop
  } const cases[] = {
      {{square}, {}, TessFaceDesc::GoodSoFar, 4},
      {{}, {Issue::EmptyFace}, TessFaceDesc::Skipped, 0},
      {{{}}, {Issue::EmptyLoop, Issue::LostAllLoops}, TessFaceDesc::Skipped, 0},
      {{{}, square}, {Issue::EmptyLoop}, TessFaceDesc::GoodSoFar, 4},
      {{{{0, 0, 0}, {1, 0, 0}}}, {Issue::TooFewOriginalVertices}, TessFaceDesc::MeshUnusable, 2},
      {withPoint({0, 0, 0}, 0), {Issue::TooShortOriginalLoopMeshSegment}, TessFaceDesc::MeshUnusable, 5},
      {withPoint({nan, 0, 0}, 2), {Issue::TooShortOriginalLoopMeshSegment}, TessFaceDesc::MeshUnusable, 5},
      {withPoint({2, SHORT, 0}, 2), {Issue::TooShortOriginalLoopGeomSegment}, TessFaceDesc::GeomUnusable, 4},
      {withPoint({1, 0, 0}, 1), {}, TessFaceDesc::GoodSoFar, 5},  // straight through
      {{{{0, 0, 0}, {100, 0, 0}, {100, 0.06, 0}}}, {Issue::OriginalLoopGeomAcuteAngle}, TessFaceDesc::GeomUnusable, 3},
      {{{{0, 0, 0}, {100, 0, 0}, {100, 0.02, 0}}}, {Issue::OriginalLoopMeshAcuteAngle}, TessFaceDesc::MeshUnusable, 3},
      {{{{0, 0, 0}, {2, 0, 0}, {1e100, 2, 0}, {0, 2, 0}}},
       {Issue::OriginalLoopMeshAcuteAngle},
       TessFaceDesc::MeshUnusable,
       4},
      {withPoint({1, 0, 0.1}, 1), {Issue::OriginalPointsTooFarFromTheirPlane}, TessFaceDesc::MeshUnusable, 5},
      {withPoint({1, 2 - VERTEX_EPS / 2, 0}, 1),
       {Issue::TooSmallVertexSegementDistInOriginalLoop},
       TessFaceDesc::MeshUnusable,
       5},
      {{{{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 1, 0}}},
       {Issue::LoopOnBestFitSelfIntersects},
       TessFaceDesc::MeshUnusable,
       4},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Preparation const mixed(Mode::GEOMETRY_OR_MESH, {test.face});
    EXPECT_EQ(mixed.m_err, ERR_SUCCESS);
    EXPECT_EQ(getCountedTypes(mixed.m_counters), test.issues);
    EXPECT_EQ(mixed.m_faces[0].getStatus(), test.status);
    Arr<Arr<XYZ>> const& loops = mixed.m_faces[0].getBoundary();
    EXPECT_EQ(loops.empty() ? 0 : loops[0].size(), test.pointsLeft);
    bool const isGood = test.status == TessFaceDesc::GoodSoFar, isForMesh = test.status == TessFaceDesc::GeomUnusable;
    // With one face, the set can do what that face can. A skipped face contributes nothing, so the
    // set has nothing to build.
    EXPECT_EQ(mixed.m_status, isGood ? FSS_GEOMETRY : isForMesh ? FSS_MESH_ONLY : FSS_NOTHING);

    // Skipped faces don't stop a solid, but a face fit just for a mesh cancels it as surely as one
    // that is fit for nothing.
    bool const isSolidPossible = isGood || test.status == TessFaceDesc::Skipped;
    EXPECT_EQ(Preparation(Mode::SOLIDS_ONLY, {test.face}).m_err, isSolidPossible ? ERR_SUCCESS : ERR_CANCELLED);
  }
  // The short side is good enough for a mesh, so in this mode its point stays and all 5 remain.
  EXPECT_EQ(Preparation(Mode::MESH_ONLY, {withPoint({2, SHORT, 0}, 2)}).m_faces[0].getBoundary()[0].size(), 5);
}

// The direction of the outer loop decides the normal, and a hole must run against it. If both
// loops run the same way, the hole is the one turned; a reversed outer loop gives a normal of -1
// in z instead.
TEST(FacePreparationTest, OuterLoopsRunAboutThePlanesNormal) {
  Polygon3d const outer = makeSquare3d(0, 4), hole = makeSquare3d(1, 2);
  struct {
    Face face;
    int flagOfHole;
    double normal;
  } const cases[] = {
      {{outer, reversed(hole)}, TessLoopData::LOOP_KEPT, 1},
      {{outer, hole}, TessLoopData::LOOP_REVERSED, 1},
      {{reversed(outer), reversed(hole)}, TessLoopData::LOOP_REVERSED, -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Preparation all(Mode::GEOMETRY_OR_MESH, {test.face});
    EXPECT_EQ(orientFaceLoops(Mode::GEOMETRY_OR_MESH, all.m_faces, all.m_data, all.m_status, &all.m_counters, nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(all.m_status, FSS_GEOMETRY);
    TessFaceData const& data = all.m_data[0];
    EXPECT_NEAR(data.m_plane->getNorm().z, test.normal, 1e-12);
    EXPECT_EQ(data.m_loops[1].m_flag, test.flagOfHole);
    for (int i = 0; i < 4; ++i) {
      XYZ pnt;
      // The projected points are parameters of the plane. They must still lead back to the
      // original corners after the plane has been given its final normal.
      data.m_plane->evaluate(data.m_loops[0].m_projected[i], pnt);
      EXPECT_TRUE(almostEqual(pnt, all.m_faces[0].getBoundary()[0][i]));
    }
  }
}

TEST(FacePreparationTest, CoincidentVerticesShareOnePoint) {
  // Two squares with a side in common, up to a part of the tolerance.
  double const shift = VERTEX_EPS / 2;
  std::vector<Face> const faces = {{makeSquare3d(0, 1)}, {{{1 + shift, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}}}};
  Preparation all(Mode::GEOMETRY_OR_MESH, faces);
  Arr<XYZ> shared, unshared;
  bool isSomeUnusable = true;
  auto const number = [&](TessShapeFactory::Mode mode) {
    return partitionFacePoints(mode, all.m_faces, all.m_data, shared, isSomeUnusable, unshared, nullptr, nullptr);
  };
  ASSERT_EQ(number(Mode::GEOMETRY_OR_MESH), ERR_SUCCESS);
  EXPECT_FALSE(isSomeUnusable);
  // Eight corners make six points: two on the common side, used by both faces, and four used by
  // one face each.
  ASSERT_EQ(shared.size(), 2);
  EXPECT_EQ(unshared.size(), 4);
  for (int f = 0; f < 2; ++f) {
    for (int v = 0; v < 4; ++v) {
      int const id = all.m_data[f].m_loops[0].m_vertexIds[v];
      // The sign of an id tells the list: 0 and up index the shared points, while -1, -2 and so on
      // stand for unshared points 0, 1 and so on.
      XYZ const& found = id >= 0 ? shared[id] : unshared[-id - 1];
      // The merged corners are one shift apart. A result nearer than that to both can't be simply
      // one of the two.
      EXPECT_LT(vecDist(found, faces[f][0][v]), shift);
    }
  }
  // The squares run round in the same sense, so they pass the common side in opposite directions:
  // corner 1 meets corner 0, and corner 2 meets corner 3.
  EXPECT_EQ(all.m_data[0].m_loops[0].m_vertexIds[1], all.m_data[1].m_loops[0].m_vertexIds[0]);
  EXPECT_EQ(all.m_data[1].m_loops[0].m_vertexIds[3], all.m_data[0].m_loops[0].m_vertexIds[2]);
  EXPECT_EQ(number(Mode::SOLIDS_ONLY), ERR_CANCELLED);  // an open border

  // Blank data replaces the prepared loops, because numbering alone has to work from the faces
  // themselves. The count of six is the same as before.
  all.m_data = Arr<TessFaceData>(2);
  EXPECT_EQ(number(NUMBER_POINTS_ONLY), ERR_SUCCESS);
  EXPECT_EQ(shared.size() + unshared.size(), 6);
}

}
