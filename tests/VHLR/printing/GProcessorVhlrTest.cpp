/*
 * Sends lines, points and triangles through a GProcessorVhlr into a print output and checks what
 * stays visible. Faces are added first, updateTriangles sorts them, and after that lines can be
 * traced; calls out of this order are reported. A viewport begins with preDrawViewport of the
 * output and then of the processor, which receives the output's pump, and ends with
 * postDrawViewport in the opposite order. The larger tests trace thousands of lines to check that
 * their order holds and that no task outlives an abandoned viewport.
 */
#include "VHLR/printing/GProcessorVhlr.h"

#include <gtest/gtest.h>

#include "VHLR/printing/GOutputVhlrPrint.h"
#include "VHLR/printing/PrintingModes.h"
#include "VHLR/printing/SamplePrint.h"
#include "basalt/diagnostics/Reports.h"

namespace {

// Keeps the parameters of the pieces of each line, and sends nothing on.
class RecordingPrint : public GOutputVhlrPrint {
 public:
  std::vector<std::vector<std::pair<double, double>>> m_flushed;

  explicit RecordingPrint(GContextVhlr* context) : GOutputVhlrPrint(context, /*combinePolygons=*/true) {}
  void flushLines(OwnerArr<GLineVhlr>& pieces) override {
    // A line with no visible piece leaves no entry, so tests that count entries need lines that
    // are visible somewhere.
    if (pieces.empty()) return;
    auto& line = m_flushed.emplace_back();
    for (int i = 0; i < pieces.size(); ++i) line.emplace_back(pieces[i]->m_t0, pieces[i]->m_t1);
  }
};

Outline makePage(double size) { return Outline(XYZ(-size, -size, 0), XYZ(size, size, 0)); }

// Adds a square with one corner at x = y = 0, parallel to the page at height z, as two triangles
// that share the diagonal from corner 0 to corner 2.
void addSquare(GProcessorVhlr& processor, GElementAttrVhlr* element, double size, double z) {
  FacetedTopology mesh;
  for (XYZ const& point : {XYZ(0, 0, z), XYZ(size, 0, z), XYZ(size, size, z), XYZ(0, size, z)}) mesh.addPoint(point);
  for (auto const& facet : {std::array{0, 1, 2}, std::array{0, 2, 3}}) mesh.addFacet(facet.data());
  processor.addPolymesh(makePolymeshAttr(element).get(), &mesh, mesh.getPoints(), {}, /*hasUVs=*/false,
                        /*twoSided=*/false, /*reversed=*/false);
}

TEST(GProcessorVhlrTest, LinesAreTracedAgainstSurfaces) {
  SamplePrint print;
  GOutputVhlrPrint output(&print.m_context, /*combinePolygons=*/true);
  GProcessorVhlr processor(&output, makePage(200));
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr(RefPtr<GDrawProvider>(new GDrawProvider).get());
  addSquare(processor, makeElementAttr(viewport.get(), 1).get(), 100, 10);

  // Draws one whole viewport with two lines across the square: number 1 at z = 0 lies below it,
  // number 2 at z = 20 above it. It runs once before the triangles are sorted and once after.
  auto const trace = [&] {
    output.preDrawViewport(SiftModelDefault, false, false, false);
    processor.preDrawViewport(output.getOutputPump());
    RefPtr<GElementAttrVhlr> const element = makeElementAttr(viewport.get(), 2);
    for (int const number : {1, 2}) {
      RefPtr<GLineAttrVhlr> const attr = makeLineAttr(element.get());
      // Gives the two lines different numbers within the same element.
      attr->m_entityNumber = number;
      processor.traceLine(attr.get(), XYZ(-50, 50, number == 1 ? 0 : 20), XYZ(150, 50, number == 1 ? 0 : 20), 0, 1);
    }
    processor.postDrawViewport();
    output.postDrawViewport();
    return print.getPolylines();
  };
  DbgReportCapture reports;
  EXPECT_TRUE(trace().empty());
  // One report for each of the two lines, neither of which reaches the host.
  EXPECT_EQ(reports.count("Invalid call. Triangles are not sorted yet."), 2);

  processor.updateTriangles(/*paintObjects=*/false);
  std::vector<SamplePrint::Polyline> const lines = trace();
  ASSERT_EQ(lines.size(), 3u);
  // The lines run from x = -50 to 150, so the square from 0 to 100 hides the lower one between 50
  // / 200 = 0.25 and 150 / 200 = 0.75. The upper one stays whole.
  double const expected[][2] = {{0, 0.25}, {0.75, 1}, {0, 1}};
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 2; ++k) EXPECT_NEAR(lines[i].m_params[k], expected[i][k], 1e-9);

  // The triangles have been sorted by now, so another face must be reported.
  addSquare(processor, makeElementAttr(viewport.get(), 1).get(), 10, 10);
  EXPECT_EQ(reports.count("Triangles are already sorted."), 1);
}

TEST(GProcessorVhlrTest, WithoutATreeNothingIsHiddenOrPainted) {
  SamplePrint print;
  GOutputVhlrPrint output(&print.m_context, /*combinePolygons=*/true);
  GProcessorVhlr processor(&output, makePage(200));
  RefPtr<GElementAttrVhlr> const element = makeElementAttr();
  DbgReportCapture reports;
  // Without sorted triangles a point counts as visible, but the call is reported. The polygon
  // below gives the second report.
  EXPECT_TRUE(processor.getPointVisible(new GPointVhlr(makeLineAttr(element.get()).get(), XYZ()), SiftModelDefault));
  Arr<double[3]> triangle;
  for (XYZ const& corner : {XYZ(), XYZ(9, 0, 0), XYZ(0, 9, 0)}) triangle.append(corner);
  processor.tracePolygon(makePolymeshAttr(element.get()).get(), triangle, XYZ(0, 0, 1));
  EXPECT_EQ(reports.count("Invalid call. Triangles are not sorted yet."), 2);

  // Sorting no faces at all is allowed, and points are still visible afterwards.
  processor.updateTriangles(/*paintObjects=*/false);  // without faces
  EXPECT_EQ(print.m_host.log().size(), 0);
  EXPECT_TRUE(processor.getPointVisible(new GPointVhlr(makeLineAttr(element.get()).get(), XYZ()), SiftModelDefault));
}

// Lines below a row of squares, and a polyline among them.
struct SampleTracing {
  static constexpr int NUM_LINES = 10000;

  SamplePrint m_print;
  // The output takes the context of m_print and the processor takes the output, so the order of
  // these members matters: the processor is destroyed before the output, and the output before the
  // print.
  RecordingPrint m_output{&m_print.m_context};
  GProcessorVhlr m_processor{&m_output, makePage(NUM_LINES)};
  RefPtr<GViewportAttrVhlr> const m_viewport = makeViewportAttr(RefPtr<GDrawProvider>(new GDrawProvider).get());
  RefPtr<GLineAttrVhlr> const m_attr = makeLineAttr(makeElementAttr(m_viewport.get(), 2).get());

  // Leaves the viewport open, so that a test can trace lines at once and then either finish or
  // abandon it.
  SampleTracing() {
    addSquare(m_processor, makeElementAttr(m_viewport.get(), 1).get(), 100, 10);
    m_processor.updateTriangles(/*paintObjects=*/false);
    m_output.preDrawViewport(SiftModelDefault, false, false, false);
    m_processor.preDrawViewport(m_output.getOutputPump());
  }

  void traceLines() {
    PumpFork& pump = m_processor.getForkPump();
    for (int i = 0; i < NUM_LINES; ++i) {
      // Runs from -50 to 149 over and over, so lines that the square cuts in two alternate with
      // lines that pass it by. All of them are visible from x = -50 to 0.
      double const y = i % 200 - 50;
      if (i == NUM_LINES / 2) {
        // Halfway through, 300 short lines go straight into the fork pump, as many as are
        // reserved. At y = -10 they miss the square.
        pump.reserve(300);
        for (int k = 0; k < 300; ++k)
          m_processor.forkLineToTrace(pump, m_attr.get(), XYZ(k, -10, 0), XYZ(k + 1, -10, 0), k, k + 1);
      }
      // The parameters start at i, so the first piece of a result tells which line it came from.
      m_processor.traceLine(m_attr.get(), XYZ(-50, y, 0), XYZ(150, y, 0), i, i + 1);
    }
  }
};

TEST(GProcessorVhlrTest, ResultsKeepTheOrderOfTheLines) {
  std::vector<std::vector<std::pair<double, double>>> flushed[2];
  DbgReportCapture reports;
  for (bool const isSerial : {false, true}) {
    // Set before the processor exists, so that the whole run is in one mode. It outlasts the run
    // and is therefore reset after the loop.
    DebugModes::VhlrForceSerial.set(isSerial);
    SampleTracing tracing;
    tracing.traceLines();
    tracing.m_processor.postDrawViewport();
    tracing.m_output.postDrawViewport();
    flushed[isSerial] = tracing.m_output.m_flushed;
  }
  DebugModes::VhlrForceSerial.set(false);
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_EQ(flushed[0], flushed[1]);
  // One entry for each line, so none may be lost, merged or wholly hidden.
  ASSERT_EQ(flushed[0].size(), SampleTracing::NUM_LINES + 300u);
  for (int i = 0; i < int(flushed[0].size()); ++i) {
    int const start = SampleTracing::NUM_LINES / 2;
    // Entry 4999 starts at 4999, entries 5000 to 5299 at 0 to 299 for the short lines, and entry
    // 5300 goes on at 5000.
    int const expected = i < start ? i : i < start + 300 ? i - start : i - 300;
    EXPECT_EQ(flushed[0][i].front().first, expected);
  }
}

// Whatever is still under way ends before the tree goes, in either order of destruction.
TEST(GProcessorVhlrTest, AViewportMayBeAbandoned) {
  for (bool const outputFirst : {false, true}) {
    SampleTracing tracing;
    tracing.traceLines();
    // Begins the output anew while lines may still be under way. Otherwise the processor is the
    // first of the two to go, by the order of the members.
    if (outputFirst) tracing.m_output.preDrawViewport(SiftModelDefault, false, false, false);
  }
  // Looked at after the tracing has been destroyed, when no task may be left in the pool.
  EXPECT_EQ(getThreadPoolMonitor().getNumTasks(), 0);
}

TEST(GOutputVhlrPrintTest, LinesThatNeedNoTracingAreDrawnAtTheEnd) {
  SamplePrint print;
  GOutputVhlrPrint output(&print.m_context, /*combinePolygons=*/true);
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr(RefPtr<GDrawProvider>(new GDrawProvider).get());
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr(viewport.get(), 1).get());
  output.preDrawViewport(SiftModelDefault, false, false, false);
  // Given to the output directly, without a processor. It is held back until postDrawViewport.
  output.addLine(new GLineVhlr(attr.get(), XYZ(1, 0, 0), XYZ(2, 0, 0), 0, 1));
  EXPECT_TRUE(print.getPolylines().empty());
  output.postDrawViewport();
  EXPECT_EQ(getXs(print.getPolylines()), (std::vector<std::vector<double>>{{1, 2}}));
}

}
