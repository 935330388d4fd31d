/*
 * Checks how loose curves, given in some order and direction, are put together into loops by
 * getCurveLoopsFromCurves and by its OLD counterpart, whose results can differ. Curves owns the
 * input and tags its lines by position, and describe relies on that link to find a loop curve's
 * original and to see whether it was turned round. The table compares exact sequences of signed
 * tags, whereas the shuffled squares are compared by sorted tags and areas, because order and
 * direction vary there. Short curves and a circle that closes on itself are checked apart.
 */
#include "curves/loops/CurveLoopsFromCurves.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "curves/loops/LoopSamples.h"
#include "pictor/curves/analytic/GArc.h"

namespace {

struct Side {
  XYZ start, end;
};

// Expected loops: the tags of their curves in order, those of reversed curves negative, and whether the loop is closed.
struct ChainCase {
  char const* name;
  std::vector<Side> sides;  // tags count from 1
  // loops is the result of getCurveLoopsFromCurves, oldLoops that of the OLD function. With
  // oldLoops empty, the OLD function isn't run for the case.
  std::vector<std::pair<std::vector<int>, bool>> loops, oldLoops;
};

class Curves {
 public:
  explicit Curves(std::vector<Side> const& sides) {
    // The size is read before add appends, so the first line gets the tag 0 + 1 = 1, and a tag
    // less one is the curve's index.
    for (Side const& side : sides) add(new GLine(side.start, side.end, m_owner.size() + 1));
  }
  void add(GCurve* curve) {
    m_owner.append(curve);
    m_curves.append(curve);
  }
  Arr<GCurve const*> const& get() const { return m_curves; }

 private:
  // Keeps the curves alive for the plain pointers in m_curves, which are valid only as long as
  // this object.
  OwnerArr<GCurve> m_owner;
  Arr<GCurve const*> m_curves;
};

std::vector<std::pair<std::vector<int>, bool>> describe(OwnerArr<CurveLoop> const& loops,
                                                        Arr<GCurve const*> const& curves) {
  std::vector<std::pair<std::vector<int>, bool>> result;
  for (int i = 0; i < loops.size(); ++i) {
    // EXPECT and not ASSERT, which can't leave a function that returns a value.
    EXPECT_TRUE(loops[i]->isValid(nullptr, ValidateAlways));
    std::vector<int> tags;
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      // A different start means that the curve was turned round. This works only for curves with
      // two distinct ends, since a closed one starts at the same point either way.
      bool const reversed = !almostEqual(getStart(*curve), getStart(*curves[curve->getTag() - 1]));
      tags.push_back(reversed ? -curve->getTag() : curve->getTag());
    }
    result.emplace_back(tags, !loops[i]->isOpen());
  }
  return result;
}

TEST(CurveLoopsFromCurvesTest, CurvesAreJoinedWhereItIsClear) {
  XYZ const a(0, 0, 0), b(4, 0, 0), c(4, 4, 0), d(0, 4, 0), e(-3, -3, 0), f(8, -3, 0), g(9, 0, 0), h(-3, 3, 0),
      up(2, 1, 0);
  // In the star three ends meet at a, so the new rule joins nothing there, while the old one still
  // joins 2 to 1. In the last case only two ends meet at up, so 3 and 4 are joined, but 5 stays
  // alone between a and b, where the stems 1 and 2 end as well.
  ChainCase const cases[] = {
      {"none", {}, {}, {}},
      {"triangle", {{a, b}, {b, c}, {c, a}}, {{{3, 1, 2}, true}}, {{{2, 3, 1}, true}}},
      {"chain against its neighbours", {{a, b}, {c, b}, {c, d}}, {{{1, -2, 3}, false}}, {{{1, -2, 3}, false}}},
      {"star", {{a, b}, {c, a}, {a, d}}, {{{1}, false}, {{2}, false}, {{3}, false}}, {{{2, 1}, false}, {{3}, false}}},
      {"square with a whisker",
       {{a, e}, {a, b}, {b, c}, {c, d}, {d, a}},
       {{{1}, false}, {{2, 3, 4, 5}, true}},
       {{{-5, -4, -3, -2, 1}, false}}},
      {"two lobes that touch",
       {{a, b}, {b, c}, {c, a}, {a, d}, {d, e}, {e, a}},
       {{{1, 2, 3}, true}, {{4, 5, 6}, true}},
       {{{2, 3, 1}, true}, {{5, 6, 4}, true}}},
      {"ring with tails at both vertices",
       {{a, up}, {up, b}, {b, a}, {a, e}, {e, h}, {e, d}, {b, f}, {b, g}},
       {{{1, 2, 3}, true}, {{4}, false}, {{5}, false}, {{6}, false}, {{7}, false}, {{8}, false}},
       {}},
      // Where tails branch, the tips must come before the stems.
      {"ring with forked tails, stems first",
       {{a, e}, {b, f}, {a, up}, {up, b}, {b, a}, {e, h}, {e, d}, {f, c}, {f, g}},
       {{{1}, false},
        {{2}, false},
        {{3, 4}, false},
        {{5}, false},
        {{6}, false},
        {{7}, false},
        {{8}, false},
        {{9}, false}},
       {}},
  };
  for (ChainCase const& test : cases) {
    Curves const curves(test.sides);
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(getCurveLoopsFromCurves(curves.get(), &loops), ERR_SUCCESS) << test.name;
    EXPECT_EQ(describe(loops, curves.get()), test.loops) << test.name;
    if (test.oldLoops.empty()) continue;
    // loops still holds the first result here. The comparison below counts on the call replacing
    // it, not adding to it.
    ASSERT_EQ(getCurveLoopsFromCurvesOLD(curves.get(), &loops), ERR_SUCCESS) << test.name;
    EXPECT_EQ(describe(loops, curves.get()), test.oldLoops) << test.name << ", old rule";
  }
}

TEST(CurveLoopsFromCurvesTest, ShuffledSidesOfNestedSquares) {
  std::vector<Side> sides;
  // The squares have sides of 2 and 6 and no point in common, so there is just one way to form two
  // loops.
  for (double size : {1, 3}) {
    XYZ const corners[] = {XYZ(-size, -size, 0), XYZ(size, -size, 0), XYZ(size, size, 0), XYZ(-size, size, 0)};
    for (int i = 0; i < 4; ++i) sides.push_back({corners[i], corners[(i + 1) % 4]});
  }
  // A fixed seed gives the same numbers in every run of the test. The sides are not reset between
  // rounds, so the shuffles and swaps add up.
  std::mt19937 random(7);
  for (int run = 0; run < 20; ++run) {
    std::shuffle(sides.begin(), sides.end(), random);
    for (Side& side : sides)
      if (random() % 2) std::swap(side.start, side.end);
    Curves const curves(sides);
    // The plus turns the lambdas into plain function pointers. Without it they would have
    // different types and couldn't stand in one list.
    for (auto const chain :
         {+[](Curves const&c, OwnerArr<CurveLoop>*out) { return getCurveLoopsFromCurves(c.get(), out); },
          +[](Curves const&c, OwnerArr<CurveLoop>*out) { return getCurveLoopsFromCurvesOLD(c.get(), out); }}) {
      OwnerArr<CurveLoop> loops;
      ASSERT_EQ(chain(curves, &loops), ERR_SUCCESS);
      ASSERT_EQ(loops.size(), 2);
      std::vector<int> tags;
      std::vector<double> areas;
      for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(!loops[i]->isOpen() && loops[i]->isValid(nullptr, ValidateAlways));
        for (int tag : loops[i]->getTags()) tags.push_back(tag);
        areas.push_back(std::abs(getSignedArea(*loops[i])));
      }
      // Which loop comes first and where it starts depends on the shuffle, so only sorted values
      // can be compared.
      std::sort(tags.begin(), tags.end());
      std::sort(areas.begin(), areas.end());
      EXPECT_EQ(tags, std::vector({1, 2, 3, 4, 5, 6, 7, 8}));
      // Exact comparison works because the corners are small whole numbers: the four sides add 1
      // each for the inner square and 9 each for the outer one.
      EXPECT_EQ(areas, std::vector({4.0, 36.0}));
    }
  }
}

TEST(CurveLoopsFromCurvesTest, ShortCurvesAreRefused) {
  XYZ const a(0, 0, 0), b(1, 0, 0), nearB(1.001, 0, 0);
  ShortCurveRequest request;
  request.m_allowShortCurves = true;
  struct {
    Side second;
    int index, oldIndex;
    // The indices count from 0, so the short second line is 1; -1 names no curve. The line without
    // length fails under the new rule, but the old one accepts it.
    Err oldResult;
  } const cases[] = {{{b, nearB}, 1, 1, ERR_TOO_SHORT}, {{b, b}, -1, -1, ERR_SUCCESS}};
  for (auto const& c : cases) {
    Curves const curves({{a, b}, c.second});
    OwnerArr<CurveLoop> loops;
    // Neither expected index is 99, so the first call must set it.
    int index = 99;
    EXPECT_EQ(getCurveLoopsFromCurves(curves.get(), &loops, &index), ERR_FAILURE);
    EXPECT_EQ(index, c.index);
    EXPECT_EQ(getCurveLoopsFromCurvesOLD(curves.get(), &loops, &index), c.oldResult);
    EXPECT_EQ(index, c.oldIndex);
    EXPECT_EQ(getCurveLoopsFromCurvesOLD(curves.get(), &loops, &index, &request), ERR_SUCCESS);
    EXPECT_EQ(loops.size(), 1);
  }
}

TEST(CurveLoopsFromCurvesTest, CircleIsALoop) {
  Curves curves({});
  double const range[2] = {0, TWO_PI};
  // Start and end coincide after the full turn, so this one curve has to make up a closed loop.
  curves.add(new GArc(XYZ(1, 2, 3), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range, 1));
  OwnerArr<CurveLoop> loops;
  ASSERT_EQ(getCurveLoopsFromCurves(curves.get(), &loops), ERR_SUCCESS);
  EXPECT_TRUE(loops.size() == 1 && !loops[0]->isOpen());
  ASSERT_EQ(getCurveLoopsFromCurvesOLD(curves.get(), &loops), ERR_SUCCESS);
  EXPECT_TRUE(loops.size() == 1 && !loops[0]->isOpen());
}

}
