#include "pictor/draw/GTreeDrawer.h"

#include <gtest/gtest.h>

#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GView.h"
#include "topology/SampleSolids.h"

namespace {

using Rec = GRecordingContext;

// Remembers the number of every object that arrives.
class NumberingContext : public GRecordingContext {
 public:
  std::vector<std::pair<GNode const*, int>> m_numbers;
  bool m_hidesPoints = false;

  GRenderResults drawGeomNode(GGeomRenderNode const& node) override {
    m_numbers.emplace_back(node.object, getNumEnt());
    return GRecordingContext::drawGeomNode(node);
  }
  GRenderResults drawVisiNode(GVisiRenderNode const&) override { return m_hidesPoints ? GRenderHidden : GRenderOk; }
};

class GTreeDrawerTest : public testing::Test {
 protected:
  GTreeDrawerTest() {
    GContextViewportInfo& viewport = m_viewports.extend();
    viewport.view = &m_view;
    GDrawnElement& element = m_elements.extend();
    element.id = ElementId(7);
    element.rep = &m_rep;
  }
  void draw() { GTreeDrawer().draw(m_context, m_viewports, {0, 0, 100, 100}, m_elements); }

  GView m_view;
  GRep m_rep;
  Arr<GContextViewportInfo> m_viewports;
  Arr<GDrawnElement> m_elements;
  NumberingContext m_context;
};

TEST_F(GTreeDrawerTest, ACubeHasTwelveEdgesAndSixFaces) {
  m_rep.attachSubNode(makeBox({2, 3, 4}).release());
  m_elements[0].trf.t[0] = 10;
  draw();
  EXPECT_EQ(m_context.count(Rec::MESH), 6);
  EXPECT_EQ(m_context.count(Rec::POLYLINE), 12);
  Outline box;
  Arr<double[6]> lines;
  m_context.getVisibleLines(lines);
  EXPECT_EQ(lines.size(), 12);
  for (auto const& line : lines) box.addPoint(line), box.addPoint(line + 3);
  EXPECT_TRUE(almostEqual(box.getMinimumPoint(), {10, 0, 0}));
  EXPECT_TRUE(almostEqual(box.getMaximumPoint(), {12, 3, 4}));
  for (Rec::Entry const& entry : m_context.log()) EXPECT_EQ(entry.element, ElementId(7));
}

TEST_F(GTreeDrawerTest, ObjectsKeepTheirNumbersInBothPassesAndInEveryRun) {
  m_rep.attachSubNode(makeBox().release());
  m_rep.attachSubNode(new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0)));
  draw();
  auto const first = m_context.m_numbers;
  m_context.m_numbers.clear();
  draw();
  EXPECT_EQ(m_context.m_numbers, first);
  std::set<int> numbers;
  for (auto const& [node, number] : first) EXPECT_TRUE(numbers.insert(number).second) << number;
}

TEST_F(GTreeDrawerTest, TagsBelongToTheLinePassUnlessTheirAnchorIsHidden) {
  GGTag* tag = new GGTag(XYZ(1, 2, 3));
  tag->attachSubNode(makeBox().release());
  m_rep.attachSubNode(tag);
  GLine* after = new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0));
  m_rep.attachSubNode(after);
  draw();
  EXPECT_EQ(m_context.count(Rec::MESH), 6);
  auto const numberOfLine = m_context.m_numbers.back();
  for (Rec::Entry const& entry : m_context.log())
    if (entry.type == Rec::MESH) EXPECT_EQ(entry.color, m_elements[0].style.lineColor);

  m_context.clear();
  m_context.m_hidesPoints = true;
  draw();
  EXPECT_EQ(m_context.count(Rec::MESH), 0);
  EXPECT_EQ(m_context.m_numbers.back(), numberOfLine);
}

TEST_F(GTreeDrawerTest, CurvedFacesShowTheirOutlinesWhereverTheyStand) {
  m_rep.attachSubNode(makeCylinder(1, 2).release());
  XYZ const right(0.6, 0.8, 0), up(0, 0, 1), axis(0, 0, 1);
  double const page[2] = {0, 0};
  m_view = GView::makeParallel(right, up, XYZ(), 100, page);
  for (double const turn : {0., 1.}) {
    m_context.clear();
    ASSERT_EQ(m_elements[0].trf.setToRotation(turn, axis), ERR_SUCCESS);
    draw();
    int count = 0;
    for (Rec::Entry const& entry : m_context.log()) {
      if (entry.type != Rec::POLYLINE || entry.source->getGNodeType() != GNT_FACE) continue;
      ++count;
      for (auto const& pnt : entry.pnts) EXPECT_NEAR(std::fabs(vecDot(pnt, right)), 1, 1e-9);
      EXPECT_NEAR(std::fabs(entry.pnts.front()[2] - entry.pnts.back()[2]), 2, 1e-9);
    }
    EXPECT_EQ(count, 2) << turn;
  }
}

TEST_F(GTreeDrawerTest, CurvesKeepTheirParametersEven) {
  GArc* circle = new GArc;
  m_rep.attachSubNode(circle);
  m_rep.attachSubNode(new GLine);  // without ends there is nothing to draw
  draw();
  ASSERT_EQ(m_context.count(Rec::POLYLINE), 1);
  EXPECT_EQ(m_context.count(Rec::LINE), 0);
  for (Rec::Entry const& entry : m_context.log()) {
    if (entry.type != Rec::POLYLINE) continue;
    for (int i = 0; i < entry.pnts.size(); ++i) {
      XYZ pnt;
      circle->evaluate(/*normalized=*/true, double(i) / (entry.pnts.size() - 1), pnt);
      EXPECT_TRUE(almostEqual(pnt, entry.pnts[i]));
    }
  }
}

}
