/*
 * Checks the gaps that lines in front cut into lines behind them. A HaloScene runs the whole
 * hidden line computation with a provider of fixed halo widths, then reads the drawn pieces of one
 * representation as sorted x values. Only the last test calls computeHalloedLines() directly, to
 * see what happens without a provider.
 */
#include "VHLR/quadtree/run/HalloedLines.h"

#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "VHLR/quadtree/SampleView.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

// Lines in front of others leave gaps of 0.8, and of 0.4 in hidden lines.
struct HaloProvider : GDrawProvider {
  GRep const* m_caster = nullptr;  // the only one, unless null

  bool wantsHalloedLines() const override { return true; }
  bool castsHaloOn(DBView const*, GRepHolder const& caster, Overrides const*, DBView const*, GRepHolder const&,
                   Overrides const*) const override {
    return !m_caster || caster.getGRep() == m_caster;
  }
  double getHaloWidth(DBView const*, GRepHolder const&) const override { return 0.8; }
  double getHiddenLineHaloWidth(DBView const*, GRepHolder const&) const override { return 0.4; }
  double getViewHaloWidth(DBView const*) const override { return 0.8; }
  // Keeps hidden stretches among the drawn lines, so that their gaps can be measured too.
  bool showsLinesItHides(DBView const*, GRepHolder const&, Overrides const*) const override { return true; }
};

struct HaloScene {
  // Declared before m_run, as are the representations, so that they outlive the run, which is
  // given plain pointers to them.
  RefPtr<HaloProvider> m_provider{new HaloProvider};
  OwnerArr<GRep> m_reps;
  HiddenLineRun m_run;

  explicit HaloScene(GView const& view = {}) : m_run(view) { m_run.provider = m_provider.get(); }
  GRep* add(Owner<GNode> node, SiftLayer layer = SiftModelDefault) {
    m_reps.append(makeRep(std::move(node)));
    m_run.add(m_reps[m_reps.size() - 1], layer);
    return m_reps[m_reps.size() - 1];
  }
  GRep* addLine(XYZ const& start, XYZ const& end, SiftLayer layer = SiftModelDefault) {
    return add(Owner<GNode>(new GLine(start, end)), layer);
  }
  // Of lines along x: where they begin and end.
  std::vector<double> getEnds(GRep const* rep) const {
    Arr<Arr<double[3]>> lines;
    m_run.getDrawnLines(rep, lines);
    std::vector<double> ends;
    for (Arr<double[3]> const& pnts : lines) ends.insert(ends.end(), {pnts.front()[0], pnts.back()[0]});
    std::sort(ends.begin(), ends.end());
    return ends;
  }
};

void expectEnds(std::vector<double> const& ends, std::vector<double> const& expected) {
  // A failure here leaves only this helper; the calling test goes on.
  ASSERT_EQ(ends.size(), expected.size());
  for (size_t i = 0; i < ends.size(); ++i) EXPECT_NEAR(ends[i], expected[i], 1e-6);
}

TEST(HalloedLinesTest, LinesInFrontCutGaps) {
  struct {
    char const* name;
    double x0, x1;  // of the line that is cut
    double otherZ;
    SiftLayer layer;
    // The other line crosses at x = 0, and half of 0.8 is cut on each side, from -0.4 to 0.4. A
    // line from 0.1 thus starts at 0.4, one within ±0.3 vanishes, and one from 0.5 is not touched.
    // The underlay line stays whole although the other is in front.
    std::vector<double> ends;
  } const cases[] = {{"crossing", -3, 3, 5, SiftModelDefault, {-3, -0.4, 0.4, 3}},
                     {"behind", -3, 3, -5, SiftModelDefault, {-3, 3}},
                     {"end in the halo", 0.1, 3, 5, SiftModelDefault, {0.4, 3}},
                     {"whole in the halo", -0.3, 0.3, 5, SiftModelDefault, {}},
                     {"beside", 0.5, 3, 5, SiftModelDefault, {0.5, 3}},
                     {"underlay", -3, 3, 5, SiftUnderlay, {-3, 3}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    HaloScene scene;
    GRep const* const line = scene.addLine({test.x0, 0, 0}, {test.x1, 0, 0}, test.layer);
    scene.addLine({0, -3, test.otherZ}, {0, 3, test.otherZ});
    scene.m_run.run();
    expectEnds(scene.getEnds(line), test.ends);
  }
}

TEST(HalloedLinesTest, HostSaysWhoCastsHalos) {
  for (int caster : {1, 2}) {
    HaloScene scene;
    GRep const* const line = scene.addLine({-3, 0, 0}, {3, 0, 0});
    scene.addLine({-1, -3, 5}, {-1, 3, 5});
    scene.addLine({1, -3, 5}, {1, 3, 5});
    // The index is that of the order of adding, where 0 is the line being cut. The other crossing
    // line must leave no gap.
    scene.m_provider->m_caster = scene.m_reps[caster];
    scene.m_run.run();
    double const x = caster == 1 ? -1 : 1;
    expectEnds(scene.getEnds(line), {-3, x - 0.4, x + 0.4, 3});
  }
}

// The block hides the line between -2 and 2, where it stays as a hidden line.
TEST(HalloedLinesTest, HiddenLinesHaveGapsOfTheirOwn) {
  HaloScene scene;
  GRep const* const line = scene.addLine({-3, 0, 0}, {3, 0, 0});
  scene.add(makeBoxBetween({-2, -1, 4}, {2, 1, 5}));
  // As the only caster, it keeps the edges of the block from cutting gaps of their own.
  scene.m_provider->m_caster = scene.addLine({0, -3, 9}, {0, 3, 9});
  scene.m_run.run();
  // The crossing at x = 0 falls into the hidden stretch, so the gap is 0.4 wide, from -0.2 to 0.2.
  // At -2 and 2 a visible and a hidden piece meet, hence the double values.
  expectEnds(scene.getEnds(line), {-3, -2, -2, -0.2, 0.2, 2, 2, 3});
}

// In the picture the nearer line stands at twice its x in the plane of the other.
TEST(HalloedLinesTest, PerspectiveGapsStandWhereLinesCrossInThePicture) {
  double const page[2] = {0, 0};
  HaloScene scene(GView::makePerspective(XYZ(), XYZ(1, 0, 0), XYZ(0, 1, 0), 1000, 1, 10000, page));
  GRep const* const line = scene.addLine({-6, 0, -2000}, {6, 0, -2000});
  scene.addLine({2, -3, -1000}, {2, 3, -1000});
  scene.m_run.run();
  // The near line at x = 2 is seen at 4 in the plane twice as far away. The halo doubles as well,
  // from 0.8 to 1.6, so the gap runs from 3.2 to 4.8.
  expectEnds(scene.getEnds(line), {-6, 3.2, 4.8, 6});
}

TEST(HalloedLinesTest, NothingIsCutWithoutAProvider) {
  SampleView const view;
  GRep rep;
  HolderVHLR holder(&rep, SiftModelDefault, &view.getRecord());
  Arr<HolderVHLR*> holders;
  holders.append(&holder);
  // Has to exist before the call to catch its report.
  DbgReportCapture const reports;
  // The view's record has no provider here; the call must report that once and return.
  computeHalloedLines(holders, view.getRecord(), Outline(), /*progress=*/nullptr);
  EXPECT_EQ(reports.count("Invalid info provider to calculate Halloed Lines."), 1);
}

}
