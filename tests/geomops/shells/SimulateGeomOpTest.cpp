/*
 * Tests simulateGeomOp, which takes the faces with the given tags from an input, transforms them
 * and joins them to a result body. Faces around the moved ones are represented by replacements
 * that already belong to the result. Here a boss is set on a plain block, so face count and volume
 * tell whether it arrived, and a refused call must leave the block as it was.
 */
#include "geomops/shells/SimulateGeomOp.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/SampleHalf.h"
#include "topology/SampleSolids.h"

namespace {

constexpr int TOP = 2;  // tag of the face around the boss

// A block of 4 x 4 x 1 with a unit cube in the middle of its top, whose faces have the tags 7 to 11.
Owner<Geometry> makeBlockWithBoss() {
  // Corners 0 to 3 are the bottom, 4 to 7 the top, 8 to 11 the foot of the boss and 12 to 15 its
  // top.
  std::vector<XYZ> corners;
  for (double z : {0, 1}) {
    for (UV const& uv : makeRectangle({0, 0}, {4, 4})) corners.emplace_back(uv.u, uv.v, z);
  }
  for (double z : {1, 2}) {
    for (UV const& uv : makeRectangle({1.5, 1.5}, {2.5, 2.5})) corners.emplace_back(uv.u, uv.v, z);
  }
  // The order gives the tags, from 1 on: bottom, top, four sides, then the boss. The foot runs
  // backwards in the top face because it bounds a hole.
  std::vector<CornerLoops> faces = {{{3, 2, 1, 0}}, {{4, 5, 6, 7}, {11, 10, 9, 8}}};
  for (int low : {0, 8}) {
    // The remainder closes the ring: for low = 0 and i = 3 the side is 3, 0, 4, 7.
    for (int i = 0; i < 4; ++i) faces.push_back({{low + i, low + (i + 1) % 4, low + 4 + (i + 1) % 4, low + 4 + i}});
  }
  faces.push_back({{12, 13, 14, 15}});
  return makePolyhedron(corners, faces);
}

Trf makeMove(XYZ const& vec) {
  Trf trf;
  trf.setToTranslation(vec);
  return trf;
}

// About the middle of the boss's foot.
Trf makeTurn(double angle, double scale) {
  XYZ const foot(2, 2, 1);
  Trf trf = makeMove(-foot), turn;
  EXPECT_EQ(turn.setToRotation(angle, XYZ(0, 0, 1)), ERR_SUCCESS);
  turn.scaleLeft(scale);
  // The left transform acts last: the foot goes to the origin, is turned and scaled there, and
  // goes back. So the boss keeps standing at z = 1 when it shrinks.
  Trf::concatTrf(turn, trf, &trf);
  Trf::concatTrf(makeMove(foot), trf, &trf);
  return trf;
}

Trf makeMirror() {
  Trf trf;
  // The boss is symmetric about x = 2 and would land on its own place, so only the reflection
  // itself can be the reason for a refusal.
  trf.setMirrorTrf(XYZ(2, 2, 1), XYZ(1, 0, 0));
  return trf;
}

}

TEST(SimulateGeomOp, BossMovesOnTheBlock) {
  Owner<Geometry> const input = makeBlockWithBoss(), block = makeBox({4, 4, 1});
  expectSolid(*input, 17);
  struct Case {
    char const* name;
    Trf transform;
    Err err;
    int numFaces;
    double volume;
    crs::Set<int> movedTags = {7, 8, 9, 10, 11};
  };
  // A boss that arrives adds 5 faces to 6 and its volume to 16; halved, that is 0.5 cubed = 0.125.
  // The top ends at x = 4: a move by 3 puts the boss at 4.5 to 5.5, one by 2 at 3.5 to 4.5, across
  // the edge.
  Case const cases[] = {
      {"moved", makeMove({1, 0, 0}), ERR_SUCCESS, 11, 17},
      {"turned", makeTurn(0.5, 1), ERR_SUCCESS, 11, 17},
      {"turned and halved", makeTurn(0.5, 0.5), ERR_SUCCESS, 11, 16.125},
      {"off the top", makeMove({3, 0, 0}), ERR_NOT_APPLICABLE, 6, 16},
      {"across the edge of the top", makeMove({2, 0, 0}), ERR_NOT_APPLICABLE, 6, 16},
      {"lifted", makeMove({0, 0, 1}), ERR_BAD_ARGUMENTS, 6, 16},
      {"mirrored", makeMirror(), ERR_BAD_ARGUMENTS, 6, 16},
      {"nothing moved", makeMove({1, 0, 0}), ERR_SUCCESS, 6, 16, {}},
      {"unknown face", makeMove({1, 0, 0}), ERR_BAD_ARGUMENTS, 6, 16, {7, 8, 9, 10, 11, 12}},
      {"replaced face", makeMove({1, 0, 0}), ERR_BAD_ARGUMENTS, 6, 16, {TOP, 7, 8, 9, 10, 11}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    // Each case needs a new body, since a successful call changes it.
    TaggedBody const result(*block);
    crs::Map<int, Face*> const replacements = {{TOP, getFace(*result.m_geom, 1)}};
    EXPECT_EQ(simulateGeomOp(input.get(), c.movedTags, replacements, c.transform, 5, result.m_geom.get()), c.err);
    EXPECT_EQ(result.m_geom->getNumActiveFaces(), c.numFaces);
    expectSolid(*result.m_geom, c.volume);
  }
}

TEST(SimulateGeomOp, LoneFaceMayAlsoHaveAReplacement) {
  Owner<Geometry> const input = makeSheet({makeRectangle({0, 0}, {1, 1})});
  TaggedBody const result(*input);
  // Tag 1 is moved and replaced at once, which is refused for the top of the block but allowed for
  // a face without neighbours. The moved square lies at x = 2 to 3, clear of the old one.
  EXPECT_EQ(
      simulateGeomOp(input.get(), {1}, {{1, getFace(*result.m_geom, 0)}}, makeMove({2, 0, 0}), 5, result.m_geom.get()),
      ERR_SUCCESS);
  EXPECT_EQ(result.m_geom->getNumActiveFaces(), 2);
}

TEST(SimulateGeomOp, NeighboursMustMoveOrBeReplaced) {
  Owner<Geometry> const input = makeBlockWithBoss();
  TaggedBody const result(*makeBox({4, 4, 1}));
  crs::Map<int, Face*> const replacements = {{TOP, getFace(*result.m_geom, 1)}};
  // Face 11, the top of the boss, adjoins the moved sides but is neither moved nor replaced.
  EXPECT_EQ(simulateGeomOp(input.get(), {7, 8, 9, 10}, replacements, Trf(), 5, result.m_geom.get()), ERR_FAILURE);
  DbgReportCapture const reports;
  EXPECT_EQ(simulateGeomOp(input.get(), {7}, replacements, Trf(), 5, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Bad input to simulateGeomOp."), 1);
}
