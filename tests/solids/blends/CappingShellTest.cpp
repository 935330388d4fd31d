// Caps that close the ends of shells.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendFaces.h"
#include "solids/blends/CappingShell.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

// The expected volumes below are plan area times this height, so a change here changes them too.
// The square of side 4 with its hole of side 2 gives (16 - 4) * 3 = 36.
constexpr double HEIGHT = 3;

// Walls that go up from loops at the bottom, to be closed at both ends.
struct Shell {
  // Declared ahead of geom and so destroyed after it, because geom is handed a pointer to it.
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  // Index 0 holds the bottom loops and index 1 the top ones, the same numbers that addCap takes as
  // its end.
  OwnerArr<CurveLoop> loops[2];  // as the caps run through them

  // With an earlier shell, both geometries share that shell's generator, so the earlier one has to
  // outlive this one.
  explicit Shell(Shell* earlier = nullptr) { geom.setCurGeomGenerator(earlier ? &earlier->generator : &generator); }

  // Takes over the bottom loop and keeps a raised copy for the top. The walls are made while both
  // still run the same way. Only then is the bottom turned, since its cap looks down and its loop
  // must run counterclockwise as seen from below. The assertion leaves only this method when it
  // fails, and the caller goes on.
  void addWalls(Owner<CurveLoop> bottom) {
    Owner<CurveLoop> top = bottom->copy(/*keepTags=*/true);
    top->move(XYZ(0, 0, HEIGHT));
    ASSERT_EQ(createBlendSolidSideFaces(bottom.get(), top.get(), BlendHistInfo(), &geom, /*vertexPairs=*/nullptr),
              ERR_SUCCESS);
    bottom->flip();
    loops[0].append(std::move(bottom));
    loops[1].append(std::move(top));
  }

  // Closes one end with a single call for all its loops, so that outlines and holes bound the same
  // cap. Call it after the last addWalls, since it reads the loops stored by then.
  Err addCap(int end, bool trySingleFaceFirst, Face** cap = nullptr) {
    Arr<CurveLoop const*> bounds;
    for (int i = 0; i < loops[end].size(); ++i) bounds.append(loops[end][i]);
    double const outwards[3] = {0, 0, end == 0 ? -1.0 : 1.0};
    // The keys of the edges that the walls have there.
    CappingHistInfo const hist = {end == 0 ? ExtrusionEnd0 : ExtrusionEnd1, -1, BlendEdge, -1, 1 - end};
    return computeCappingShell(bounds, &outwards, &geom, hist, /*reversedLoops=*/false, trySingleFaceFirst, cap,
                               /*version=*/nullptr);
  }
};

// Counterclockwise from above. A lastHeight other than 0 lifts the fourth corner out of the plane
// of the other three, so no flat face fits the loop.
std::vector<XYZ> makeSquare(double half, double lastHeight = 0) {
  return {{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, lastHeight}};
}

// Clockwise from above, against makeSquare, as the boundary of a hole has to run.
std::vector<XYZ> makeSquareHole(double half) {
  return {{-half, -half, 0}, {-half, half, 0}, {half, half, 0}, {half, -half, 0}};
}

// A bridge: its upper side is a half circle, and the corners of its lower one have different heights.
Owner<CurveLoop> makeBridgeLoop() {
  // The first two corners are the ends of the arc, so the lines go from corner 1 through 2, 3 and
  // 4 back to corner 0. In plan the lower side cuts 0.25 + 0.85 + 0.85 + 0.25 = 2.2 off the half
  // disc of area TWO_PI.
  XYZ const corners[] = {{2, 0, 0}, {-2, 0, 0}, {-1, 0.5, 1}, {0, 1.2, -1}, {1, 0.5, 1}};
  double const half[2] = {0, PI};
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  loop->append(new GArc(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), half, 11));
  for (int i = 1; i < 5; ++i) loop->append(new GLine(corners[i], corners[(i + 1) % 5], 11 + i));
  return loop;
}
TEST(CappingShellTest, CapsCloseTheWalls) {
  auto const flat = makePolygonLoop(makeSquare(2)), warped = makePolygonLoop(makeSquare(2, 1)),
             hole = makePolygonLoop(makeSquareHole(1), 21), bridge = makeBridgeLoop();
  struct {
    char const* name;
    std::vector<CurveLoop const*> loops;
    bool trySingleFaceFirst;
    // Faces are counted for one cap, edges for the whole solid. A square without a hole has 4 + 4
    // + 4 = 12 edges, and one crease in each of its two caps makes 14.
    int numFacesOfCap, numEdges;
    double volume;
  } const cases[] = {
      {"flat", {flat.get(), hole.get()}, true, 1, 24, 36},
      {"flat, by creases", {flat.get(), hole.get()}, false, 1, 24, 36},
      {"a ruled surface", {warped.get()}, true, 1, 12, 48},
      {"one crease", {warped.get()}, false, 2, 12 + 2, 48},
      {"no surface goes through the hole", {warped.get(), hole.get()}, true, 4, 24 + 8, 36},
      // The half circle is divided where a crease ends.
      {"crease to a curve", {bridge.get()}, true, 2, 15 + 6, 3 * (TWO_PI - 2.2)},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    // The second shell takes its tags from the first one's generator, so the first must be built
    // before it.
    Shell shell, again(&shell);
    for (Shell* made : {&shell, &again}) {
      for (CurveLoop const* loop : test.loops) made->addWalls(loop->copy(/*keepTags=*/true));
      int const numWalls = made->geom.getNumActiveFaces();
      for (int end : {0, 1}) {
        Face* cap = nullptr;
        EXPECT_EQ(made->addCap(end, test.trySingleFaceFirst, &cap), ERR_SUCCESS);
        // The pointer is set only when the single face was asked for and made. The flat cap by
        // creases also ends up as one face, yet hands none back.
        EXPECT_EQ(cap != nullptr, test.trySingleFaceFirst && test.numFacesOfCap == 1);
      }
      EXPECT_EQ(made->geom.getNumActiveFaces(), numWalls + 2 * test.numFacesOfCap);
      EXPECT_EQ(made->geom.allEdgeCount(), test.numEdges);
      expectSolid(made->geom, test.volume, 1e-3);
    }
    // The same steps with the same generator must give the same tags again.
    EXPECT_EQ(getLoopTags(again.geom), getLoopTags(shell.geom));
  }
}

TEST(CappingShellTest, Refusals) {
  Shell shell;
  shell.addWalls(makePolygonLoop(makeSquare(2)));
  Arr<CurveLoop const*> none, loops;
  // This loop was turned by addWalls, so it fits the normal that points down.
  loops.append(shell.loops[0][0]);
  double const down[3] = {0, 0, -1}, zero[3] = {0, 0, 0};
  // No generator is set here, which is what two of the cases need.
  Geometry bare{TessEpsCntrl()};
  struct {
    Arr<CurveLoop const*> const* loops;
    double const (*normal)[3];
    Geometry* geom;
    // Without a generator this flag decides the error code, though the message is the same either
    // way.
    bool trySingleFaceFirst;
    Err err;
    char const* message;
  } const cases[] = {
      {&loops, nullptr, &shell.geom, false, ERR_FAILURE, "Computation of curve loops plane normal not yet implemented"},
      {&loops, &zero, &shell.geom, false, ERR_FAILURE, "Invalid plane normal"},
      {&loops, &down, &bare, true, ERR_BAD_ARGUMENTS, "Invalid Geom Generator"},
      {&loops, &down, &bare, false, ERR_FAILURE, "Invalid Geom Generator"},
      {&none, &down, &shell.geom, true, ERR_FAILURE, "Invalid input"},
  };
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    EXPECT_EQ(computeCappingShell(*test.loops, test.normal, test.geom, {ExtrusionEnd0, -1, BlendEdge, -1, 1},
                                  /*reversedLoops=*/false, test.trySingleFaceFirst, /*cap=*/nullptr,
                                  /*version=*/nullptr),
              test.err);
    EXPECT_EQ(reports.count(test.message), 1) << test.message;
  }
  // Just the four walls remain, so no refused call has left a face behind.
  EXPECT_EQ(shell.geom.getNumActiveFaces(), 4);
}

}
