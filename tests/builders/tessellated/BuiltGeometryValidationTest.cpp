/*
 * Checks a finished body by intersecting it with a shifted copy of itself, first directly and then
 * as a step of the whole validation. The second route depends on a global debug mode and writes
 * its outcome to the build log.
 */
#include "builders/tessellated/BuiltGeometryValidation.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "builders/SampleFaceSets.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationInfo.h"

namespace {

Owner<Geometry> makeColumn() {
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  // A circle of radius 1 extruded by 2 fills a box of 2 by 2 by 2, the size given for it below.
  EXPECT_EQ(geom->extrudeCurveLoop(makeCircleLoop(1).get(), XYZ(0, 0, 1), 2, -1, -1, 1, 1, ElementId(), ElementId()),
            ERR_SUCCESS);
  return geom;
}

TEST(BuiltGeometryValidationTest, SoundBodiesIntersectTheirShiftedCopies) {
  struct {
    Owner<Geometry> body;
    XYZ size;
  } const cases[] = {
      {makeBox({2, 3, 4}), {2, 3, 4}}, {makeBox({0.01, 0.02, 5}), {0.01, 0.02, 5}}, {makeColumn(), {2, 2, 2}}};
  bool failed;
  int code;
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    EXPECT_EQ(validateByIntersectionShift(test.body.get(), Outline(XYZ(), test.size), failed, code), ERR_SUCCESS);
    EXPECT_FALSE(failed);
    EXPECT_EQ(code, GVI_VALID);
  }
  // An empty outline gives no size to work from and is refused, even for a sound body.
  EXPECT_EQ(validateByIntersectionShift(cases[0].body.get(), Outline(), failed, code), ERR_BAD_ARGUMENTS);
}

TEST(BuiltGeometryValidationTest, ADebugModeAsksForTheIntersection) {
  DebugModes::DebugMode const& mode = *DebugModes::find("TessellatedShapeBuilderWithDebugValidationAndChopping");
  mode.set(true);
  Owner<Geometry> const box = makeBox();
  Arr<Arr<TessFaceDesc>> faceSets;
  faceSets.append(makeFaceSet(makeCubeFaces(1)));
  struct {
    // The intersection is for solids. For an open shell the log shows -1 for status and result and
    // no codes, though validation still succeeds.
    bool isSolid;
    int status, result, codeCount;
  } const cases[] = {{true, 0, 0, 1}, {false, -1, -1, 0}};
  for (auto const& test : cases) {
    ShapeBuildLog log;
    initShapeBuildLog(log, 1);
    EXPECT_TRUE(validateBuiltGeometry(box.get(), faceSets, test.isSolid, &log));
    EXPECT_EQ(log.m_debugValidity, GVI_VALID);
    EXPECT_EQ(log.m_chopStatus, test.status);
    EXPECT_EQ(log.m_chopResult, test.result);
    EXPECT_EQ(log.m_chopCodeCount, test.codeCount);
  }
  // The mode is global and would carry over into later tests.
  mode.set(false);
}

}
