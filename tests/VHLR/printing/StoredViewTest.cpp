// Views that are stored in one run, and drawn or exported in a later one.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <numbers>

#include "VHLR/printing/PrintedView.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/FileNames.h"
#include "pictor/curves/analytic/GArc.h"

namespace {

namespace fs = std::filesystem;

std::vector<fs::path> getListFiles() {
  std::vector<fs::path> files;
  for (fs::directory_entry const& entry : fs::directory_iterator(AutoName::tempDirectory().str()))
    if (entry.path().filename().string().starts_with("tavroprintpreview")) files.push_back(entry.path());
  return files;
}

Arr<Rec::Entry> getEntries(PrintedView const& view, std::initializer_list<int> types) {
  Arr<Rec::Entry> entries;
  for (Rec::Entry const& entry : view.m_host.log())
    if (std::find(types.begin(), types.end(), entry.type) != types.end()) entries.append(entry);
  return entries;
}

void run(PrintedView& view, GContextVhlrOperation operation) {
  view.m_context.setOperation(operation);
  view.print();
}

TEST(StoredViewTest, IsDrawnFromItsFile) {
  {
    PrintedView view;
    view.addLine({0, -50, 0}, {60, -50, 0}).style.lineColor = 0xFF;
    run(view, VhlrOpStore);
    EXPECT_TRUE(getEntries(view, {Rec::LINE, Rec::POLYLINE}).empty());

    std::vector<fs::path> const files = getListFiles();
    ASSERT_EQ(files.size(), 1u);
    ASSERT_EQ(fs::file_size(files[0]), 112u);
    int head[4];
    std::ifstream(files[0], std::ios::binary).read(reinterpret_cast<char*>(head), sizeof(head));
    EXPECT_TRUE(std::ranges::equal(head, std::array{1904, 0, 3, 64}));

    for (int repeat = 0; repeat < 2; ++repeat) {
      run(view, VhlrOpRestore);
      Arr<Rec::Entry> const lines = getEntries(view, {Rec::LINE, Rec::POLYLINE});
      ASSERT_EQ(lines.size(), 1);
      EXPECT_EQ(lines[0].color, 0xFFu);
      EXPECT_EQ(lines[0].width, 1);
      EXPECT_EQ(lines[0].pattern, -1);
      EXPECT_EQ(XYZ(lines[0].pnts[0]), XYZ(0, -50, 0));
      EXPECT_EQ(XYZ(lines[0].pnts[1]), XYZ(60, -50, 0));
    }

    std::fstream(files[0], std::ios::binary | std::ios::in | std::ios::out).put(0);
    DbgReportCapture const reports;
    run(view, VhlrOpRestore);
    EXPECT_TRUE(getEntries(view, {Rec::LINE, Rec::POLYLINE}).empty());
    EXPECT_GT(reports.count("Unable to load preview file."), 0);
  }
  EXPECT_TRUE(getListFiles().empty());
}

// Stores what is visible, and hands it to the host as nodes.
Arr<Rec::Entry> exportView(PrintedView& view) {
  view.m_context.setCanvasAlgoType(CANVAS_ALGO_EXPORT);
  run(view, VhlrOpStore);
  EXPECT_TRUE(getEntries(view, {Rec::LINE, Rec::POLYLINE, Rec::REGION, Rec::GEOMETRY}).empty());
  run(view, VhlrOpRestore);
  return getEntries(view, {Rec::GEOMETRY});
}

TEST(StoredViewTest, AnExportTrimsCurves) {
  XYZ const centre(50, -50, 0), x(1, 0, 0), y(0, 1, 0);
  double const range[] = {0, std::numbers::pi};
  for (bool const isHidden : {true, false}) {
    PrintedView view;
    view.addRectangle({10, -60}, {50, -10}, isHidden ? 5 : -5);
    view.add(Owner<GNode>(new GArc(centre, 30, x, y, range)));
    Arr<Rec::Entry> nodes;
    for (Rec::Entry const& node : exportView(view))
      if (node.element == ElementId(2)) nodes.append(node);
    ASSERT_EQ(nodes.size(), 1);
    if (!isHidden) {
      EXPECT_EQ(nodes[0].header, GCurveRenderNode::HEADER);
      continue;
    }
    EXPECT_EQ(nodes[0].header, GTrimmedCurveRenderNode::HEADER);
    EXPECT_EQ(nodes[0].color, LINE_COLOR);
    EXPECT_EQ(nodes[0].params[0], 0);
    EXPECT_NEAR(nodes[0].params[1], 0.5, 0.01);
  }
}

}
