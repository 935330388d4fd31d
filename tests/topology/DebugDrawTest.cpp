/*
 * Calls the debug drawing functions and watches a global counter to see that something was really
 * drawn. The counter is never reset, so each check takes its value just before a call and looks at
 * the growth.
 */
#include "topology/DebugDraw.h"

#include <gtest/gtest.h>

#include <atomic>

#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

extern std::atomic<int> dbgDrawCount;  // of the graphics library

namespace {

TEST(DebugDrawTest, EachKindHasItsEntry) {
  Owner<Geometry> const box = makeBox();
  Owner<CurveLoop> const loop = makeCircleLoop(1);
  Face const* const face = getFace(*box, 0);
  Outline const outline;
  // The lambdas refer to the locals above and run only in the loop below, while those are still
  // alive.
  std::function<int()> const draws[] = {
      [&] { return dbgDrawGNode(face); },
      [&] { return dbgDrawCurve(CurveLoopCIter(*loop).data()); },
      [&] { return dbgDrawCurveLoop(loop.get()); },
      [&] { return dbgDrawEdge(face->getFirstLoop()->first()); },
      [&] { return dbgDrawEdgeLoop(face->getFirstLoop()); },
      [&] { return dbgDrawFace(face); },
      [&] { return dbgDrawOutline(&outline); },
      [&] { return dbgDrawPoint(XYZ()); },
  };
  for (auto const& draw : draws) {
    int const before = dbgDrawCount;
    // The pointer difference is the index of the entry, so a failure tells which kind it was.
    EXPECT_EQ(draw(), 0) << &draw - draws;
    EXPECT_GT(dbgDrawCount, before) << &draw - draws;
  }
}

TEST(DebugDrawTest, SurfacesHaveInnerIsolines) {
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2);
  Envelope const range(UV(0, 1), UV(1, 3));
  // Counts of 5 and 4 leave 3 + 2 inner isolines, which with one further drawing makes 6. Counts
  // of 2 or less add none, so 0 and 1 still expect a single drawing.
  struct {
    int uCount, vCount, numDrawings;
  } const cases[] = {{0, 1, 1}, {2, 2, 1}, {5, 4, 6}};
  for (auto const& c : cases) {
    int const before = dbgDrawCount;
    EXPECT_EQ(debugDrawSurface(&cylinder, &range, c.uCount, c.vCount), ERR_SUCCESS);
    EXPECT_EQ(dbgDrawCount - before, c.numDrawings);
  }
  EXPECT_EQ(debugDrawSurface(nullptr, &range, 2, 2), ERR_BAD_ARGUMENTS);
}

}
