/*
 * Runs the two passes over small sets of stored lines and checks which stretches are left.
 * SampleLines gives each line its own attributes and puts it into m_lines; processHalloedGaps and
 * processInvisibleLines then shorten, split or remove entries of that same array. The tests read
 * the outcome from the ends and parameters of the lines. The viewer looks down z, so the line with
 * the greater z is the nearer one.
 */
#include "VHLR/printing/LinePostPasses.h"

#include <gtest/gtest.h>

#include "VHLR/printing/SamplePrint.h"

namespace {

class HaloProvider : public GDrawProvider {
  double getHaloWidth(DBView const*, GRepHolder const&) const override { return 4; }
};

struct SampleLines {
  SamplePrint m_print;
  RefPtr<GViewportAttrVhlr> const m_viewport = makeViewportAttr(RefPtr<GDrawProvider>(new HaloProvider).get());
  OwnerArr<GStoreLineVhlr> m_lines, m_segments;
  int m_numAdded = 0;

  // Each is a curve and an element of its own.
  GLineAttrVhlr* add(XYZ const& p0, XYZ const& p1) {
    RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr(m_viewport.get(), ++m_numAdded).get());
    attr->m_entityNumber = m_numAdded;
    m_lines.append(makeStoreLine(attr.get(), p0, p1));
    // The local reference ends here. From now on the attribute lives through the m_attr of a
    // stored line, so the pointer is good only while some line still holds it.
    return attr.get();
  }
  // Of the lines that run along x.
  std::vector<std::pair<double, double>> getStretches() const {
    std::vector<std::pair<double, double>> stretches;
    for (int i = 0; i < m_lines.size(); ++i)
      if (m_lines[i]->m_p0.y == m_lines[i]->m_p1.y) stretches.emplace_back(m_lines[i]->m_p0.x, m_lines[i]->m_p1.x);
    return stretches;
  }
};
using Stretches = std::vector<std::pair<double, double>>;

TEST(LinePostPassesTest, ANearerLineCutsAHalo) {
  for (double const z : {1, -1}) {
    SampleLines sample;
    sample.add({0, -50, z}, {0, 50, z});
    sample.add({-50, 0, 0}, {50, 0, 0});
    processHalloedGaps(sample.m_lines, sample.m_segments, &sample.m_print.m_context);
    // With z = 1 the line along x is cut, with z = -1 the upright one. Either way one of two lines
    // falls into two pieces, which makes 3.
    ASSERT_EQ(sample.m_lines.size(), 3);
    if (z < 0) {
      EXPECT_EQ(sample.getStretches(), (Stretches{{-50, 50}}));
      continue;
    }
    // The nearer line keeps its place and its ends. The cut line keeps index 1 for its first
    // piece, and the second piece follows at index 2.
    EXPECT_EQ(sample.m_lines[0]->m_p0, XYZ(0, -50, 1));
    EXPECT_EQ(sample.m_lines[0]->m_p1, XYZ(0, 50, 1));
    Stretches const stretches = sample.getStretches();
    ASSERT_EQ(stretches.size(), 2u);
    EXPECT_NEAR(stretches[0].second, -2, 1e-9);
    EXPECT_NEAR(stretches[1].first, 2, 1e-9);
    // The halo of 4 takes 2 from either side of the crossing at x = 0. On a line of 100 that
    // starts at -50, the gap from -2 to 2 runs from parameter 48 / 100 to 52 / 100.
    EXPECT_NEAR(sample.m_lines[1]->m_t1, 0.48, 1e-9);
    EXPECT_NEAR(sample.m_lines[2]->m_t0, 0.52, 1e-9);
  }
}

// More gaps than a recursion may be deep.
TEST(LinePostPassesTest, ALineMayCrossBelowManyOthers) {
  constexpr int COUNT = 350;
  SampleLines sample;
  sample.add({0, 0, 0}, {10 * COUNT, 0, 0});
  for (int i = 0; i < COUNT; ++i) sample.add({10 * i + 5.0, -5, 1}, {10 * i + 5.0, 5, 1});
  processHalloedGaps(sample.m_lines, sample.m_segments, &sample.m_print.m_context);
  Stretches stretches = sample.getStretches();
  std::sort(stretches.begin(), stretches.end());
  ASSERT_EQ(stretches.size(), COUNT + 1u);
  // The first and the last stretch end at the ends of the line and are left out. Crossings lie at
  // 5, 15, 25 and so on, each with a gap of 2 to either side, so stretch 1 runs from 7 to 13.
  for (int i = 1; i < COUNT; ++i) {
    EXPECT_NEAR(stretches[i].first, 10 * i - 3, 1e-6);
    EXPECT_NEAR(stretches[i].second, 10 * i + 3, 1e-6);
  }
}

TEST(LinePostPassesTest, LinesUnderNearerOnesGo) {
  struct {
    char const* what;
    double width, z;
    int entityNumber;
    uint32_t flags;
    int style;
    bool withContext;
    Stretches expected;  // of the farther line, without the nearer one
  } const cases[] = {
      {"shortened", 1, 1, 2, 0, -1, true, {{0, 30}, {60, 100}}},
      {"of the same curve", 1, 1, 1, 0, -1, true, {{0, 100}}},
      {"at the same depth", 1, 0, 2, 0, -1, true, {{0, 100}}},
      {"by a thin one", 0.7f, 1, 2, 0, -1, true, {{0, 100}}},
      {"by a thin one, in the other engine", 0.7f, 1, 2, 0, -1, false, {{0, 30}, {60, 100}}},
      {"excluded", 1, 1, 2, GLineAttrVhlr::LF_EXCLUDED, -1, true, {{0, 100}}},
      {"styled, whatever the depths", 1, -1, 2, 0, 0, true, {{0, 30}, {60, 100}}},
  };
  for (auto const& c : cases) {
    SampleLines sample;
    GLineAttrVhlr* const farther = sample.add({0, 0, 0}, {100, 0, 0});
    farther->m_flags |= c.flags;
    farther->m_style = c.style;
    GLineAttrVhlr* const nearer = sample.add({30, 0, c.z}, {60, 0, c.z});
    nearer->m_width = c.width;
    // The farther line was added first and has number 1, so a 1 here makes both count as the same
    // curve.
    nearer->m_entityNumber = c.entityNumber;
    processInvisibleLines(sample.m_lines, c.withContext ? &sample.m_print.m_context : nullptr);
    // Both lines lie on y = 0, so getStretches() would mix them up. The attribute tells which
    // piece belongs to the farther one.
    Stretches stretches;
    for (int i = 0; i < sample.m_lines.size(); ++i)
      if (sample.m_lines[i]->m_attr.get() == farther)
        stretches.emplace_back(sample.m_lines[i]->m_p0.x, sample.m_lines[i]->m_p1.x);
    ASSERT_EQ(stretches.size(), c.expected.size()) << c.what;
    for (size_t i = 0; i < stretches.size(); ++i) {
      EXPECT_NEAR(stretches[i].first, c.expected[i].first, 1e-4) << c.what;
      EXPECT_NEAR(stretches[i].second, c.expected[i].second, 1e-4) << c.what;
    }
  }
}

// An export takes no notice of widths, but may keep elements apart.
TEST(LinePostPassesTest, ExportedLinesAreHiddenByThinOnes) {
  for (uint32_t const flags : {0u, uint32_t(GContext::CF_EXPORT_LINES)}) {
    SampleLines sample;
    sample.add({0, 0, 0}, {100, 0, 0});
    sample.add({30, 0, 1}, {60, 0, 1})->m_width = 0.1f;
    sample.m_print.m_context.setCanvasAlgoType(CANVAS_ALGO_EXPORT);
    sample.m_print.m_context.setContextFlags(flags);
    processInvisibleLines(sample.m_lines, &sample.m_print.m_context);
    // Without the flag the farther line splits into 0 to 30 and 60 to 100, which makes 3 with the
    // nearer one. With the flag both stay whole.
    EXPECT_EQ(sample.m_lines.size(), flags ? 2 : 3);
  }
}

}
