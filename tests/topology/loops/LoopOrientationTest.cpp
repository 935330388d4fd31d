/*
 * Checks which way loops run and which way they should run. The direction a loop has, isCCW, comes
 * from its shape and the orientation of surface and face, while the one it should have,
 * shouldBeCCW, depends on the loops around it. The method loopsWithinOrientOk brings the two
 * together for the loops inside another. Most sheets nest their loops from the outside in, so the
 * expected sense changes with the index.
 */
#include <gtest/gtest.h>

#include <thread>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/SampleSolids.h"

namespace {

std::vector<EdgeLoop*> getLoops(Geometry const& geom) {
  std::vector<EdgeLoop*> loops;
  for (EdgeLoop* loop = getFace(geom, 0)->getFirstLoop(); loop; loop = loop->nextLoop()) loops.push_back(loop);
  return loops;
}

TEST(LoopOrientationTest, NestedLoopsAlternate) {
  for (int numPieces : {1, 10}) {
    SCOPED_TRACE(numPieces);
    Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {10, 10}), numPieces),
                                             divideSides(makeHole({2, 2}, {8, 8}), numPieces),
                                             divideSides(makeRectangle({4, 4}, {6, 6}), numPieces)});
    getFace(*sheet, 0)->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
    std::vector<EdgeLoop*> const loops = getLoops(*sheet);
    // Four threads query the same loops at once, so these calls must bear being run in parallel.
    // They are joined before flipDir below changes a loop.
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t) {
      threads.emplace_back([&] {
        for (int i = 0; i < 300; ++i) {
          EXPECT_EQ(loops[i % 3]->isCCW(), i % 3 != 1);
          EXPECT_EQ(loops[i % 3]->shouldBeCCW(/*face=*/nullptr), i % 3 != 1);
        }
      });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_TRUE(loops[0]->loopsWithinOrientOk(/*face=*/nullptr));
    loops[1]->flipDir(/*pairwise=*/false);
    EXPECT_FALSE(loops[0]->loopsWithinOrientOk(/*face=*/nullptr));
    // Nothing lies within the innermost loop, so the flipped one around it doesn't matter here.
    EXPECT_TRUE(loops[2]->loopsWithinOrientOk(/*face=*/nullptr));
  }
}

// The test point of the hole's first edge lies on the outer loop.
TEST(LoopOrientationTest, TouchingLoopsAreToldByTheirOtherEdges) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {10, 10}), makeHole({0, 4}, {2, 6})});
  std::vector<EdgeLoop*> const loops = getLoops(*sheet);
  EXPECT_TRUE(loops[0]->shouldBeCCW(/*face=*/nullptr));
  EXPECT_FALSE(loops[1]->shouldBeCCW(/*face=*/nullptr));
}

TEST(LoopOrientationTest, LoopsOfAnotherFaceCount) {
  Owner<Geometry> const outer = makeSheet({makeRectangle({0, 0}, {10, 10})});
  Owner<Geometry> const inner = makeSheet({makeRectangle({2, 2}, {4, 4})});
  EdgeLoop const* const loop = getLoops(*inner)[0];
  EXPECT_TRUE(loop->shouldBeCCW(/*face=*/nullptr));
  // On its own face the loop is outermost. Measured against the other face it lies inside one
  // loop, from 2 to 4 within 0 to 10, and would have to run clockwise.
  EXPECT_FALSE(loop->shouldBeCCW(getFace(*outer, 0)));
  EXPECT_FALSE(getLoops(*outer)[0]->loopsWithinOrientOk(getFace(*inner, 0)));
}

// The normals of surface and face both turn the sense.
TEST(LoopOrientationTest, SenseIsThatAboutTheNormal) {
  for (bool isPlaneTurned : {false, true}) {
    for (bool isFaceFlipped : {false, true}) {
      Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {10, 10}), makeHole({2, 2}, {8, 8})});
      Face* const face = getFace(*sheet, 0);
      if (isPlaneTurned) const_cast<Surface*>(face->getSurface())->setOrientFlag(false);
      if (isFaceFlipped) face->m_faceFlags |= FF_FLIP_ORIENT;
      // Two turns cancel each other, so the sense changes only if exactly one of them is made.
      bool const isTurned = isPlaneTurned != isFaceFlipped;
      EXPECT_EQ(getLoops(*sheet)[0]->isCCW(), !isTurned);
      EXPECT_EQ(getLoops(*sheet)[1]->isCCW(), isTurned);
    }
  }
}

TEST(LoopOrientationTest, FlatLoopIsDecidedWithAWarning) {
  // The three points lie on one line, so the area is 0. The answer is then false, along with a
  // report.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {1, 0}, {2, 0}}});
  DbgReportCapture reports;
  EXPECT_FALSE(getLoops(*sheet)[0]->isCCW());
  EXPECT_EQ(reports.count("EdgeLoop::isCCW() made a decision based on a zero area, with area >= 0.0"), 1);
}

}
