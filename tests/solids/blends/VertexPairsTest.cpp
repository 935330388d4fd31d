/*
 * Checks how the vertices of two profiles are paired for a blend: which sets of pairs are valid,
 * how a set is stored and dumped, and which one TwistMinimizer chooses. A pair names a vertex of
 * the first loop and then one of the second. The minimizer first gets loops with a plain answer,
 * then loops it must refuse, and last random ones, where its price is compared with a search
 * through all choices. The pairs found there also go through validateVertexPairSet, so the chooser
 * and the check have to agree.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <random>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/TwistMinimizer.h"
#include "solids/blends/ValidateVertexPairSet.h"
#include "solids/blends/VtxConnections.h"
#include "topology/SampleProfiles.h"

namespace {

using Pairs = crs::Set<VertexPair>;

// In a valid set each vertex has a partner, and both loops are followed in the same direction,
// over the start if need be. In the case over the start the second loop is passed as 4, 0, 1, 2, 3
// while the first goes 0, 0, 1, 1, 2. Backwards fails because the second loop descends, but with
// two vertices there is no direction to break.
TEST(VertexPairsTest, MappingsGoAroundBothProfilesTogether) {
  // Joins vertex 0 of the first loop to all six of the second. That uses up the whole second loop,
  // so further vertices can only share partners that are next to each other or the same.
  Pairs const fan = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {0, 4}, {0, 5}};
  auto const fanAnd = [&](Pairs pairs) {
    pairs.insert(fan.begin(), fan.end());
    return pairs;
  };
  struct {
    char const* name;
    int counts[2];
    Pairs pairs;
    bool isValid;
  } const cases[] = {
      {"nothing to join", {0, 0}, {}, true},
      {"one left out", {2, 3}, {{0, 0}, {1, 1}}, false},
      {"no such vertex", {2, 2}, {{0, 0}, {1, 1}, {1, 2}}, false},
      {"a point", {1, 4}, {{0, 0}, {0, 1}, {0, 2}, {0, 3}}, true},
      {"crossed, of two", {2, 2}, {{0, 1}, {1, 0}}, true},
      {"one to one", {4, 4}, {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, true},
      {"backwards", {4, 4}, {{0, 3}, {1, 2}, {2, 1}, {3, 0}}, false},
      {"crossed", {4, 4}, {{0, 0}, {1, 2}, {2, 1}, {3, 3}}, false},
      {"over the start", {3, 5}, {{0, 0}, {0, 4}, {1, 1}, {1, 2}, {2, 3}}, true},
      {"two stretches", {3, 4}, {{0, 0}, {0, 2}, {1, 1}, {2, 3}}, false},
      {"into the middle of another", {3, 4}, {{0, 0}, {0, 1}, {0, 2}, {1, 1}, {2, 3}}, false},
      {"second of two vertices", {4, 2}, {{0, 0}, {1, 0}, {2, 1}, {3, 1}}, true},
      {"second of two vertices, in turns", {4, 2}, {{0, 0}, {1, 1}, {2, 0}, {3, 1}}, false},
      {"all to one, and neighbours", {2, 6}, fanAnd({{1, 3}, {1, 4}}), true},
      {"all to one, and neighbours over the start", {3, 6}, fanAnd({{1, 5}, {2, 0}}), true},
      {"all to one, and one", {3, 6}, fanAnd({{1, 2}, {2, 2}}), true},
      {"all to one, and two apart", {3, 6}, fanAnd({{1, 1}, {2, 4}}), false},
  };
  for (auto const& c : cases)
    EXPECT_EQ(validateVertexPairSet(c.pairs, c.counts), c.isValid ? ERR_SUCCESS : ERR_FAILURE) << c.name;
}

TEST(VertexPairsTest, ConnectionsAreStoredAndDumped) {
  VtxConnections connections;
  *connections.getVertexPairSetFW() = {{1, 0}, {0, 7}};
  std::vector<uint8_t> bytes;
  void* loaded = nullptr;
  ASSERT_EQ(storeObject(&connections, VtxConnections::s_GetARunTimeClass(), &bytes), ERR_SUCCESS);
  ASSERT_EQ(loadObject(bytes, VtxConnections::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  // The load hands over a bare pointer, and this owner deletes the object at the end of the test.
  Owner<VtxConnections> const copy(static_cast<VtxConnections*>(loaded));
  (void)takeDbgOutText();
  AString const prefix("<"), suffix(">");
  copy->dbgDumpVertexPairs(&prefix, &suffix);
  // The set is ordered, so (0, 7) comes first although it was put in second.
  EXPECT_STREQ(takeDbgOutText().c_str(),
               "<Vertex connection mapping:\n(0, 7)\n(1, 0)\nEnd of vertex connection mapping\n>");
}

// Leaves the last corner unjoined to the first, so four corners give three lines.
Owner<CurveLoop> makeOpenChain(std::vector<XYZ> const& corners) {
  Owner<CurveLoop> chain(new CurveLoop);
  for (size_t i = 0; i + 1 < corners.size(); ++i) chain->append(new GLine(corners[i], corners[i + 1]));
  return chain;
}

TEST(TwistMinimizerTest, JoinsVerticesWithParallelChords) {
  // The second list starts one corner later, so corner 0 of the first is number 3 in it.
  std::vector<XYZ> const square = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}},
                         shifted = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
  Trf turned;
  // Turning by a quarter moves the matching corner on by one, from 3 to 2 for vertex 0. The centre
  // lies away from the square, but only directions are compared and the shift does not matter.
  ASSERT_EQ(turned.setToRotationAtPoint(HALF_PI, XYZ(0, 0, 1), XYZ(5, 0, 0)), ERR_SUCCESS);
  struct {
    Owner<CurveLoop> loops[2];
    Trf const* trf;
    Pairs expected;
  } const cases[] = {
      {{makePolygonLoop(square), makePolygonLoop(shifted)}, nullptr, {{0, 3}, {1, 0}, {2, 1}, {3, 2}}},
      {{makePolygonLoop(square), makePolygonLoop(shifted)}, &turned, {{0, 2}, {1, 3}, {2, 0}, {3, 1}}},
      {{makeOpenChain(square), makeOpenChain(square)}, nullptr, {{0, 0}, {1, 1}, {2, 2}, {3, 3}}},
  };
  for (auto const& c : cases) {
    // A pair that neither loop has, to show that the minimizer replaces what was in the set.
    Pairs pairs = {{8, 8}};
    TwistMinimizer const minimizer(c.loops[0].get(), nullptr, c.loops[1].get(), c.trf, &pairs);
    EXPECT_TRUE(minimizer.constructedOk());
    EXPECT_NEAR(minimizer.getPrice(), 0, 1e-12);
    EXPECT_EQ(pairs, c.expected);
  }
}

TEST(TwistMinimizerTest, RefusesLoopsThatDoNotMatch) {
  Owner<CurveLoop> const closed = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}),
                         open = makeOpenChain({{0, 0, 0}, {1, 0, 0}}), empty(new CurveLoop);
  struct {
    CurveLoop const* second;
    char const* report;
  } const cases[] = {{open.get(), "loops must both be open or closed"},
                     {nullptr, "Invalid input for curveLoopToDirs."}};
  for (auto const& c : cases) {
    Pairs pairs = {{8, 8}};
    DbgReportCapture const reports;
    EXPECT_FALSE(TwistMinimizer(closed.get(), nullptr, c.second, nullptr, &pairs).constructedOk());
    EXPECT_EQ(reports.count(c.report), 1);
    EXPECT_EQ(reports.get().size(), 1);
    // A refusal must leave the caller's set as it was.
    EXPECT_EQ(pairs, Pairs({{8, 8}}));
  }
  // Both loops are open here, so they match in kind, but the second has no curves.
  Pairs pairs;
  EXPECT_FALSE(TwistMinimizer(open.get(), nullptr, empty.get(), nullptr, &pairs).constructedOk());
}

// All ways to choose as many vertices of the larger loop, in order, as the smaller one has.
double findLeastPrice(Arr<XYZ> const& larger, Arr<XYZ> const& smaller) {
  double least = 1e30;
  // Each bit stands for a vertex of the larger loop. With four against three, chosen = 1011 in
  // binary and start = 2, vertices 0, 1 and 3 meet 2, 0 and 1.
  for (unsigned chosen = 0; chosen < 1u << larger.size(); ++chosen) {
    if (std::popcount(chosen) != smaller.size()) continue;
    for (int start = 0; start < smaller.size(); ++start) {
      double price = 0;
      int partner = start;
      for (int i = 0; i < larger.size(); ++i)
        if (chosen >> i & 1) price += std::pow(vecAngle(larger[i], smaller[partner++ % smaller.size()]), 2);
      least = std::min(least, price);
    }
  }
  return least;
}

TEST(TwistMinimizerTest, FindsTheLeastPriceOfAllMappings) {
  // The fixed seed lets a failed trial be repeated.
  std::mt19937 random(5);
  std::uniform_real_distribution<double> coordinate(-1, 1);
  for (int trial = 0; trial < 30; ++trial) {
    // The first count goes from 3 to 7 and the second from 3 to 5, so all 15 combinations occur
    // twice in 30 trials, with either loop as the larger one.
    int const counts[2] = {3 + trial % 5, 3 + trial / 5 % 3};
    Owner<CurveLoop> loops[2];
    Arr<XYZ> dirs[2];
    for (int side = 0; side < 2; ++side) {
      std::vector<XYZ> corners(counts[side]);
      for (XYZ& corner : corners) corner = {coordinate(random), coordinate(random), coordinate(random)};
      loops[side] = makePolygonLoop(corners);
      ASSERT_EQ(curveLoopToDirs(loops[side].get(), nullptr, &dirs[side]), ERR_SUCCESS);
    }
    Pairs pairs;
    TwistMinimizer const minimizer(loops[0].get(), nullptr, loops[1].get(), nullptr, &pairs);
    bool const secondHasMore = counts[1] > counts[0];
    // The flag serves as an index that puts the larger loop first. With equal counts the first
    // loop takes that place.
    EXPECT_NEAR(minimizer.getPrice(), findLeastPrice(dirs[secondHasMore], dirs[!secondHasMore]), 1e-9);
    // Each vertex of the larger loop appears in one pair, also those that the price leaves out.
    EXPECT_EQ(int(pairs.size()), std::max(counts[0], counts[1]));
    EXPECT_EQ(validateVertexPairSet(pairs, counts), ERR_SUCCESS) << counts[0] << ' ' << counts[1];
  }
}

}
