// Views that are stored in one run, and drawn or exported in a later one.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <numbers>

#include "DamagedInput.h"
#include "VHLR/printing/PrintedView.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/FileNames.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GText.h"
#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/GPoint.h"
#include "topology/SampleSolids.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

namespace fs = std::filesystem;

// Finds whatever has this prefix in the temp directory, whoever wrote it. Tests that expect an
// exact number of files therefore need the directory free of others, also of those from tests that
// run at the same time.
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

// The operation has to be set before the print. Since print() clears the log first, the log
// afterwards holds what this one run gave to the host.
void run(PrintedView& view, GContextVhlrOperation operation) {
  view.m_context.setOperation(operation);
  view.print();
}

TEST(StoredViewTest, IsDrawnFromItsFile) {
  {
    // The view has a block of its own because its end is part of the test: the file must outlast
    // several runs, but be gone once the context is destroyed.
    PrintedView view;
    view.addLine({0, -50, 0}, {60, -50, 0}).style.lineColor = 0xFF;
    run(view, VhlrOpStore);
    EXPECT_TRUE(getEntries(view, {Rec::LINE, Rec::POLYLINE}).empty());

    std::vector<fs::path> const files = getListFiles();
    ASSERT_EQ(files.size(), 1u);
    // The size and the first four numbers are fixed here, so a change to the file's layout that
    // touches them makes this test fail.
    ASSERT_EQ(fs::file_size(files[0]), 112u);
    int head[4];
    std::ifstream(files[0], std::ios::binary).read(reinterpret_cast<char*>(head), sizeof(head));
    EXPECT_TRUE(std::ranges::equal(head, std::array{1904, 0, 3, 64}));

    // Restores twice, as reading must not use up the file.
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

    // Overwrites the first byte and leaves the rest: opening for output alone would empty the
    // file. In little-endian order the leading 1904 becomes 1792. The stream is a temporary, so
    // the byte is on disk before the next run reads it.
    std::fstream(files[0], std::ios::binary | std::ios::in | std::ios::out).put(0);
    DbgReportCapture const reports;
    run(view, VhlrOpRestore);
    // A file with a wrong start is reported and nothing of it is drawn.
    EXPECT_TRUE(getEntries(view, {Rec::LINE, Rec::POLYLINE}).empty());
    EXPECT_GT(reports.count("Unable to load preview file."), 0);
  }
  EXPECT_TRUE(getListFiles().empty());
}

TEST(StoredViewTest, LooksAsItWasDrawn) {
  // The things overlap on purpose. The rectangle at z = 5 covers parts of the other rectangle, of
  // the circle and of the line, so that what is stored has been cut before.
  PrintedView view;
  view.addRectangle({20, -60}, {40, -40}, 5);
  view.addRectangle({30, -80}, {70, -50}, 0).style.faceColor = 0xFF;
  // This refers into the view's growing list of elements, so it is used up before the next add.
  GElementStyle& style = view.add(Owner<GNode>(new GArc(XYZ(50, -50, 1), 30, XYZ(1, 0, 0), XYZ(0, 1, 0)))).style;
  style.width = 3;
  style.pattern = 2;
  for (double const dash : {1., 0.5}) style.dashes.append(dash);
  view.addLine({0, -45, 0}, {60, -45, 0});
  view.add(Owner<GNode>(new GPoint(90, -90, 0)));

  auto const getDrawn = [&](GContextVhlrOperation operation) {
    run(view, operation);
    return getEntries(view, {Rec::LINE, Rec::POLYLINE, Rec::REGION, Rec::POINT});
  };
  // The order matters: the first call writes the file that the second one reads. Declarators of
  // one declaration are evaluated from left to right.
  Arr<Rec::Entry> const drawn = getDrawn(VhlrOpDrawAndStore), restored = getDrawn(VhlrOpRestore);
  // Makes sure that there is something to compare, as two empty logs would match too.
  EXPECT_GT(drawn.size(), 12);
  ASSERT_EQ(restored.size(), drawn.size());
  for (int i = 0; i < drawn.size(); ++i) {
    EXPECT_EQ(restored[i].color, drawn[i].color) << i;
    EXPECT_EQ(restored[i].width, drawn[i].width) << i;
    EXPECT_EQ(restored[i].pattern, drawn[i].pattern) << i;
    EXPECT_TRUE(std::ranges::equal(restored[i].counts, drawn[i].counts)) << i;
    EXPECT_TRUE(std::ranges::equal(restored[i].pnts, drawn[i].pnts, std::equal_to<XYZ>())) << i;
  }
}

// Stores what is visible, and hands it to the host as nodes.
Arr<Rec::Entry> exportView(PrintedView& view) {
  // This stays set on the view's context, so later runs of the same view are exports too. The log
  // is left as the last run filled it, and callers may read more from it than the nodes returned
  // here.
  view.m_context.setCanvasAlgoType(CANVAS_ALGO_EXPORT);
  run(view, VhlrOpStore);
  EXPECT_TRUE(getEntries(view, {Rec::LINE, Rec::POLYLINE, Rec::REGION, Rec::GEOMETRY}).empty());
  run(view, VhlrOpRestore);
  return getEntries(view, {Rec::GEOMETRY});
}

TEST(StoredViewTest, AnExportTrimsCurves) {
  XYZ const centre(50, -50, 0), x(1, 0, 0), y(0, 1, 0);
  // The arc starts at (80, -50), passes (50, -20) and ends at (20, -50). The rectangle spans x
  // from 10 to 50 and so lies over its second half.
  double const range[] = {0, std::numbers::pi};
  for (bool const isHidden : {true, false}) {
    PrintedView view;
    view.addRectangle({10, -60}, {50, -10}, isHidden ? 5 : -5);
    view.add(Owner<GNode>(new GArc(centre, 30, x, y, range)));
    Arr<Rec::Entry> nodes;
    for (Rec::Entry const& node : exportView(view))
      if (node.element == ElementId(2)) nodes.append(node);
    ASSERT_EQ(nodes.size(), 1);
    // A curve that nothing hides is handed over whole, as a node of another kind.
    if (!isHidden) {
      EXPECT_EQ(nodes[0].header, GCurveRenderNode::HEADER);
      continue;
    }
    EXPECT_EQ(nodes[0].header, GTrimmedCurveRenderNode::HEADER);
    EXPECT_EQ(nodes[0].color, LINE_COLOR);
    // The parameters are shares of the arc's own range and not angles: the visible part ends at
    // half of pi, which is 0.5 of the range.
    EXPECT_EQ(nodes[0].params[0], 0);
    EXPECT_NEAR(nodes[0].params[1], 0.5, 0.01);
  }
}

// The area of a region, or the length of a line.
double getMeasure(Rec::Entry const& node) {
  // Regions have a count for each loop, lines have none. A node with one point or without points
  // measures 0.
  if (!node.counts.empty()) return getRegionArea(node);
  double length = 0;
  for (int i = 0; i + 1 < node.pnts.size(); ++i) length += (XYZ(node.pnts[i + 1]) - XYZ(node.pnts[i])).length();
  return length;
}

GDrawnElement& addFilledFace(PrintedView& view, UV const& low, UV const& high) {
  Owner<Geometry> sheet = makeSheet({makeRectangle(low, high)});
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(GFilling::Solid);
  return view.add(std::move(sheet));
}

// The elements get the ids 1 to 6 in this order, and the expectations refer to them. The fourth
// lies wholly behind the first. The third shows its filling but, by its style, not its face.
void addThingsOfAllKinds(PrintedView& view) {
  view.addRectangle({20, -60}, {40, -40}, 5);
  addFilledFace(view, {10, -70}, {50, -30});
  addFilledFace(view, {30, -90}, {70, -50}).style.styleFlags = GStyleRenderNode::SF_KEEP_BACKGROUND;
  view.addRectangle({25, -55}, {35, -45}, -5);
  Owner<GPolyLine> polyline(new GPolyLine);
  Arr<XYZ> corners;
  for (XYZ const& corner : {XYZ(0, -45, 1), XYZ(10, -45, 1), XYZ(60, -45, 1)}) corners.append(corner);
  polyline->setCoord(corners);
  view.add(std::move(polyline));
  view.add(Owner<GNode>(new GPoint(90, -90, 0)));
}

TEST(StoredViewTest, AnExportHasNodesOfAllKinds) {
  PrintedView view;
  addThingsOfAllKinds(view);
  std::map<std::pair<int, uint32_t>, std::pair<int, double>> numbersAndMeasures;
  for (Rec::Entry const& node : exportView(view)) {
    // A key that is new starts with a count and a measure of zero.
    auto& [number, measure] = numbersAndMeasures[{int(node.element), node.header}];
    ++number;
    measure += getMeasure(node);
  }
  // The first covers 20 x 20 of the second, which leaves 1600 - 400 = 1200, and 10 x 10 of the
  // third, which leaves 1500. Two edges of the third lose 10 of 40 each, together 60. The polyline
  // is hidden from x = 20 to 40, so two pieces of 20 are left. Edges that stay whole come without
  // points and measure 0. The fourth element is hidden and has no entry.
  decltype(numbersAndMeasures) const expected = {
      {{1, GTrimmedPolymeshRenderNode::HEADER}, {1, 400}},
      {{1, GTrimmedPolymeshBoundaryRenderNode::HEADER}, {4, 80}},
      {{1, GTrimmedPolymeshInternalEdgesRenderNode::HEADER}, {1, 20 * std::numbers::sqrt2}},
      {{2, GTrimmedFaceRenderNode::HEADER}, {1, 1200}},
      {{2, GFaceEdgeRenderNode::HEADER}, {4, 0}},
      {{3, GTrimmedFaceFillingRenderNode::HEADER}, {1, 1500}},
      {{3, GFaceEdgeRenderNode::HEADER}, {2, 0}},
      {{3, GTrimmedFaceEdgeRenderNode::HEADER}, {2, 60}},
      {{5, GTrimmedPolylineRenderNode::HEADER}, {2, 40}},
      {{6, GPointRenderNode::HEADER}, {1, 0}},
  };
  // With equal sizes, and each expected key found below, there can be no unexpected nodes either.
  ASSERT_EQ(numbersAndMeasures.size(), expected.size());
  for (auto const& [key, value] : expected) {
    auto const& [number, measure] = numbersAndMeasures[key];
    EXPECT_EQ(number, value.first) << key.first << " " << std::hex << key.second;
    EXPECT_NEAR(measure, value.second, 1e-6) << key.first << " " << std::hex << key.second;
  }
}

// They are clear, so that their fillings are seen, but no panes: what one of them covers of another isn't set apart.
TEST(StoredViewTest, ExportedFacesWithFillingsStayWhole) {
  PrintedView view;
  addFilledFace(view, {10, -70}, {50, -30});
  // Lifts the second face in front of the first. They overlap in a square of 20 x 20, yet each
  // must come as one piece.
  addFilledFace(view, {30, -90}, {70, -50}).trf.t[2] = 1;
  int numPieces = 0;
  for (Rec::Entry const& node : exportView(view)) numPieces += node.header == GTrimmedFaceRenderNode::HEADER;
  EXPECT_EQ(numPieces, 2);
}

// Chains and the outlines of curved faces have no trimmed nodes.
TEST(StoredViewTest, AnExportDrawsWhatHasNoNodes) {
  PrintedView view;
  view.addRectangle({10, -20}, {20, -10}, 5);
  OwnerArr<GCurve> curves;
  curves.append(new GLine(XYZ(0, -15, 0), XYZ(30, -15, 0)));
  curves.append(new GLine(XYZ(30, -15, 0), XYZ(30, -5, 0)));
  view.add(Owner<GNode>(new GPolyCurve(curves)));
  // Turned by a right angle about x, the cylinder runs from y = -50 to y = -90 around x = 80,
  // clear of the other things.
  Trf& place = view.add(makeCylinder(10, 40)).trf;  // lies along y
  ASSERT_EQ(place.setToRotation(HALF_PI, XYZ(1, 0, 0)), ERR_SUCCESS);
  for (int const i : {0, 1}) place.t[i] = i ? -50 : 80;
  view.add(makeMeshBox({10, -90, 0}, {30, -60, 10}));

  std::map<int, std::pair<int, double>> drawn;  // lines that don't belong to a node
  // The outline of the mesh box does have a node, so it is measured apart from the lines that are
  // drawn directly.
  double silhouetteLength = 0;
  (void)exportView(view);
  for (Rec::Entry const& entry : view.m_host.log()) {
    if (entry.header == GTrimmedPolymeshSilhouettesRenderNode::HEADER) silhouetteLength += getMeasure(entry);
    // Lines with a source were drawn on behalf of a node and would be counted twice.
    if ((entry.type != Rec::LINE && entry.type != Rec::POLYLINE) || entry.source) continue;
    auto& [number, length] = drawn[int(entry.element)];
    ++number;
    length += getMeasure(entry);
    EXPECT_EQ(entry.color, LINE_COLOR);
  }
  EXPECT_NEAR(silhouetteLength, 2 * (20 + 30), 1e-6);
  EXPECT_EQ(drawn.size(), 2u);
  // The rectangle hides the chain from x = 10 to 20. One piece runs from 0 to 10; the other goes
  // from 20 to the corner at 30 and 10 further up, 30 in all.
  EXPECT_EQ(drawn[2].first, 2);  // one goes round the corner
  EXPECT_NEAR(drawn[2].second, 10 + 10 + 10, 1e-6);
  EXPECT_EQ(drawn[3].first, 2);
  // Two straight outlines, each as long as the cylinder.
  EXPECT_NEAR(drawn[3].second, 2 * 40, 1e-6);
}

// Texts aren't stored. In later runs the host is given those whose anchor was seen.
TEST(StoredViewTest, TextsOfTagsFollowTheirAnchors) {
  // The anchor lies below the middle of a rectangle at z = 5: at 0 it is hidden, at 9 it is seen.
  for (double const z : {0., 9.}) {
    PrintedView view;
    view.addRectangle({20, -60}, {60, -20}, 5);
    auto* const tag = new GGTag(XYZ(40, -40, z));
    tag->attachSubNode(new GText);
    tag->attachSubNode(new GRichText);
    view.add(Owner<GNode>(tag));
    for (GContextVhlrOperation const operation : {VhlrOpStore, VhlrOpRestore}) {
      run(view, operation);
      // Both texts of the tag depend on its one anchor, so they come together or not at all. The
      // storing run already hands them to the host, although it draws nothing else.
      EXPECT_EQ(view.m_host.count(Rec::TEXT), z > 5 ? 2 : 0) << operation;
    }
  }
}

// Keeps the places of exported fillings on the page, with their parameters.
class FillingHost : public Rec {
 public:
  std::vector<std::pair<XYZ, UV>> m_corners;

  GRenderResults drawGeomNode(GGeomRenderNode const& node) override {
    // The header tells the type of the node, so it must be checked before the cast below. Other
    // nodes go to the log as usual.
    if (node.header != GTrimmedFaceFillingRenderNode::HEADER) return Rec::drawGeomNode(node);
    auto const& filling = static_cast<GTrimmedFaceFillingRenderNode const&>(node);
    EXPECT_EQ(filling.uvs.size(), filling.points.size());
    for (int i = 0; i < filling.uvs.size(); ++i) m_corners.emplace_back(filling.points[i], filling.uvs[i]);
    return GRenderOk;
  }
};

TEST(StoredViewTest, ExportedFillingsKnowTheirParameters) {
  for (bool const isPerspective : {false, true}) {
    SCOPED_TRACE(isPerspective);
    PrintedView view;
    if (isPerspective)
      view.m_view =
          GView::makePerspective(XYZ(50, -50, 100), XYZ(1, 0, 0), XYZ(0, 1, 0), /*f=*/100, 10, 190, XYZ(50, -50, 0));
    view.addRectangle({30, -60}, {60, -30}, 40);  // covers a corner
    Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {30, 30})});
    // Adding the sheet passes on its ownership and doesn't copy it, so this pointer stays good as
    // long as the view lives.
    Face const* const face = getFace(*sheet, 0);
    getFace(*sheet, 0)->getFillingForWrite()->setFlags(GFilling::Solid);
    GDrawnElement& element = view.add(std::move(sheet));
    element.style.styleFlags = GStyleRenderNode::SF_KEEP_BACKGROUND;
    ASSERT_EQ(element.trf.setToRotation(0.7, XYZ(1, 0, 0)), ERR_SUCCESS);
    element.trf.t[0] = 20;
    element.trf.t[1] = -70;
    // A copy of the final placement, taken after both the turn and the shift are set.
    Trf const place = element.trf;

    FillingHost host;
    // The view's own context writes to the view's own host, so this host needs another one. Both
    // runs share it, since the second reads what the first stored.
    GContextVhlr context(&host);
    context.setCanvasAlgoType(CANVAS_ALGO_EXPORT);
    for (GContextVhlrOperation const operation : {VhlrOpStore, VhlrOpRestore}) {
      context.setOperation(operation);
      view.drawInto(context);
    }
    // The whole square has 4 corners, so more than 5 show that it was cut and that new corners got
    // parameters too.
    EXPECT_GT(host.m_corners.size(), 5u);
    for (auto const& [onPage, uv] : host.m_corners) {
      // The parameters, evaluated on the face and moved to its place, must lead back to the
      // exported point, in depth as well. New corners in perspective pass this only if their
      // parameters allow for the depth.
      XYZ pnt;
      face->evaluate(uv, pnt);
      place.transformPoint(pnt);
      EXPECT_LT(vecDist(pnt, onPage), 1e-3);
    }
  }
}

// In perspective the middle of a line isn't the middle of what is drawn of it.
TEST(StoredViewTest, ExportedLinesEndWhereTheyAreHidden) {
  PrintedView view;
  view.m_view =
      GView::makePerspective(XYZ(50, -50, 100), XYZ(1, 0, 0), XYZ(0, 1, 0), /*f=*/100, 10, 190, XYZ(50, -50, 0));
  view.addRectangle({40, -70}, {60, -30}, 70);
  // The line comes from z = 60 down to 0, so equal steps along it are unequal steps on the page,
  // and a cut found on the page must be carried back to the line.
  view.addLine({20, -50, 60}, {55, -50, 0});
  GDrawnElement& element = view.add(makeSheet({makeRectangle({0, 0}, {60, 10})}));
  ASSERT_EQ(element.trf.setToRotation(0.8, XYZ(0, 1, 0)), ERR_SUCCESS);
  for (int const i : {0, 1, 2}) element.trf.t[i] = i == 0 ? 15 : i == 1 ? -55 : 40;

  std::map<int, double> lengths[2];
  // Adds up the lengths for each element: polylines where lines are drawn, nodes without loops
  // where they are exported. Regions are left out, as their measure is an area.
  auto const measure = [&](std::map<int, double>& out) {
    for (Rec::Entry const& entry : view.m_host.log())
      if (entry.type == Rec::POLYLINE || (entry.type == Rec::GEOMETRY && entry.counts.empty()))
        out[int(entry.element)] += getMeasure(entry);
  };
  run(view, VhlrOpDraw);
  measure(lengths[0]);
  (void)exportView(view);
  measure(lengths[1]);
  for (int const id : {2, 3}) {
    // Without this, two lengths of zero would pass as equal.
    EXPECT_GT(lengths[0][id], 10);
    EXPECT_NEAR(lengths[0][id], lengths[1][id], 1e-3) << id;
  }
}

std::string readFile(fs::path const& path) {
  std::ifstream file(path, std::ios::binary);
  // Reads byte by byte up to the end, which the empty braces stand for. Unlike >>, this doesn't
  // skip bytes that look like blanks.
  return {std::istreambuf_iterator<char>(file), {}};
}

// Opening empties the file, so a shorter content leaves no tail of the one before.
void writeFile(fs::path const& path, std::string const& bytes) { std::ofstream(path, std::ios::binary) << bytes; }

TEST(StoredViewTest, DamagedFilesDoNoHarm) {
  PrintedView view;
  addThingsOfAllKinds(view);
  // This run also writes the files that are damaged below, and its number of nodes is what the
  // last run must reach again.
  int const numExported = exportView(view).size();
  std::map<fs::path, std::string> files;
  for (fs::path const& path : getListFiles()) files[path] = readFile(path);
  ASSERT_EQ(files.size(), 2u);

  InputDamager damage;
  for (int i = getNumDamagedInputs(); i > 0; --i) {
    // Damages the kept bytes and not the file as it is, so the damage of one round doesn't add to
    // that of the next.
    for (auto const& [path, bytes] : files) writeFile(path, damage(bytes));
    // Takes turns between exporting and drawing, so that both ways of reading meet damaged files.
    view.m_context.setCanvasAlgoType(i % 2 ? CANVAS_ALGO_EXPORT : 0);
    // What comes out is left open, as damage may hit a harmless byte. The run has to return.
    run(view, VhlrOpRestore);
  }

  // With the intact bytes back, the same context must export as many nodes as at first: the failed
  // runs may leave nothing behind in it.
  for (auto const& [path, bytes] : files) writeFile(path, bytes);
  view.m_context.setCanvasAlgoType(CANVAS_ALGO_EXPORT);
  run(view, VhlrOpRestore);
  EXPECT_EQ(getEntries(view, {Rec::GEOMETRY}).size(), numExported);
}

}
