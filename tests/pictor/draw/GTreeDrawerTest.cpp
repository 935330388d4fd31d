/*
 * Checks the path from a representation to the drawing calls. GTreeDrawer walks the nodes of each
 * element, applies the element's transform and hands the geometry, texts and images to a context,
 * which logs them with their source, element and parameters. The fixture ties one view, one
 * representation and one element together; the tests attach nodes, call draw and read the log. The
 * last three go without the drawer and give render nodes straight to the context. Attached nodes
 * belong to the representation afterwards, while the tests keep plain pointers to compare with.
 */
#include "pictor/draw/GTreeDrawer.h"

#include <gtest/gtest.h>

#include "gnodeutil/visitors/SampleInstance.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GText.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GPoint.h"
#include "topology/SampleSolids.h"

namespace {

using Rec = GRecordingContext;

// Remembers the number of every object that arrives.
class NumberingContext : public GRecordingContext {
 public:
  std::vector<std::pair<GNode const*, int>> m_numbers;
  // Lets drawVisiNode answer that the point is hidden, as if something covered it.
  bool m_hidesPoints = false;

  GRenderResults drawGeomNode(GGeomRenderNode const& node) override {
    // Read before the base class draws, so it is the number the object arrived with.
    m_numbers.emplace_back(node.object, getNumEnt());
    return GRecordingContext::drawGeomNode(node);
  }
  GRenderResults drawVisiNode(GVisiRenderNode const&) override { return m_hidesPoints ? GRenderHidden : GRenderOk; }
};

class GTreeDrawerTest : public testing::Test {
 protected:
  // The viewport and the element keep the addresses of m_view and m_rep. A test may therefore
  // assign a new view to m_view or add nodes to m_rep, and the next draw uses them.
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
  // Six faces with four sides each make 24, but an edge between two faces must be drawn just once.
  EXPECT_EQ(m_context.count(Rec::POLYLINE), 12);
  Outline box;
  Arr<double[6]> lines;
  m_context.getVisibleLines(lines);
  EXPECT_EQ(lines.size(), 12);
  // Each line is six numbers, the start point followed by the end point.
  for (auto const& line : lines) box.addPoint(line), box.addPoint(line + 3);
  // The box of 2 by 3 by 4 has to show the element's shift of 10 along x.
  EXPECT_TRUE(almostEqual(box.getMinimumPoint(), {10, 0, 0}));
  EXPECT_TRUE(almostEqual(box.getMaximumPoint(), {12, 3, 4}));
  for (Rec::Entry const& entry : m_context.log()) EXPECT_EQ(entry.element, ElementId(7));
}

TEST_F(GTreeDrawerTest, ObjectsKeepTheirNumbersInBothPassesAndInEveryRun) {
  m_rep.attachSubNode(makeBox().release());
  m_rep.attachSubNode(new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0)));
  draw();
  // A copy, because the list is emptied before the second run. The comparison covers the nodes,
  // their numbers and the order in which they arrive.
  auto const first = m_context.m_numbers;
  m_context.m_numbers.clear();
  draw();
  EXPECT_EQ(m_context.m_numbers, first);
  std::set<int> numbers;
  // The insertion fails if two arrivals in one run share a number.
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
  // The line stands behind the tag and arrives last, so its number depends on how many the tag's
  // content has used up.
  auto const numberOfLine = m_context.m_numbers.back();
  // Faces below a tag are drawn with the line color, unlike those of an ordinary solid.
  for (Rec::Entry const& entry : m_context.log())
    if (entry.type == Rec::MESH) EXPECT_EQ(entry.color, m_elements[0].style.lineColor);

  m_context.clear();
  m_context.m_hidesPoints = true;
  draw();
  EXPECT_EQ(m_context.count(Rec::MESH), 0);
  // The hidden tag draws nothing but must still use up its numbers, or the line behind it would
  // get another one. Clearing the context empties the log and not m_numbers, so the last pair is
  // the one that belongs to this run.
  EXPECT_EQ(m_context.m_numbers.back(), numberOfLine);
}

TEST_F(GTreeDrawerTest, CurvedFacesShowTheirOutlinesWhereverTheyStand) {
  m_rep.attachSubNode(makeCylinder(1, 2).release());
  XYZ const right(0.6, 0.8, 0), up(0, 0, 1), axis(0, 0, 1);
  double const page[2] = {0, 0};
  // The view looks at right angles to right and up. The outlines of an upright cylinder of radius
  // 1 therefore stand where the product with right is 1 or -1.
  m_view = GView::makeParallel(right, up, XYZ(), 100, page);
  // A turn about the cylinder's own axis changes nothing to be seen but moves its faces against
  // the view. The outlines have to be found with the view direction in the element's space, or
  // they would turn along with it.
  for (double const turn : {0., 1.}) {
    m_context.clear();
    ASSERT_EQ(m_elements[0].trf.setToRotation(turn, axis), ERR_SUCCESS);
    draw();
    int count = 0;
    for (Rec::Entry const& entry : m_context.log()) {
      // Edges are polylines too, so the source has to tell the outlines of a face from them.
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
      // Point i of n must lie at i / (n - 1) of the curve, so that a parameter can be worked out
      // from an index. The element isn't moved, which is why the circle's own points can be
      // compared directly.
      circle->evaluate(/*normalized=*/true, double(i) / (entry.pnts.size() - 1), pnt);
      EXPECT_TRUE(almostEqual(pnt, entry.pnts[i]));
    }
  }
}

TEST_F(GTreeDrawerTest, TextsImagesAndChainsArriveInTheirPlaces) {
  XYZ const x(1, 0, 0), y(0, 1, 0);
  auto* const text = new GRichText;
  text->addRun(Owner<GText>(new GText(1, 1, 0, x, y, 0, false, false, false, 0, 0)));
  // Carries no picture data and must reach the context all the same.
  auto* const image = new GImage(Trf(), x, y, 2, 1, /*hasData=*/false);
  OwnerArr<GCurve> curves;
  curves.append(new GLine(XYZ(), x));
  curves.append(new GLine(x, x + y));
  auto* const chain = new GPolyCurve(curves);
  auto* const bitmap = new GBitmap(y);
  for (GNode* const node : std::initializer_list<GNode*>{text, image, chain, bitmap}) m_rep.attachSubNode(node);
  m_elements[0].trf.t[0] = 10;
  draw();

  ASSERT_EQ(m_context.count(Rec::TEXT), 1);
  ASSERT_EQ(m_context.count(Rec::LINE), 2);
  int lineCount = 0;
  for (Rec::Entry const& entry : m_context.log()) {
    if (entry.type == Rec::TEXT) EXPECT_EQ(entry.source, text);
    if (entry.type == Rec::IMAGE) {
      EXPECT_TRUE(entry.source == image || entry.source == bitmap);
      if (entry.source == bitmap) EXPECT_TRUE(vecAlmostEqual(entry.pnts[0], XYZ(10, 1, 0)));
    }
    if (entry.type != Rec::LINE) continue;
    // Both lines name the chain as their source and not the curves it was made from. Parameters
    // run on through the chain: the first line starts at x = 10 and covers 0 to 1, the second
    // starts at x = 11 and covers 1 to 2.
    EXPECT_EQ(entry.source, chain);
    EXPECT_TRUE(vecAlmostEqual(entry.pnts[0], XYZ(10 + lineCount, 0, 0)));
    EXPECT_EQ(entry.params[0], lineCount);
    EXPECT_EQ(entry.params[1], ++lineCount);
  }
  EXPECT_EQ(m_context.count(Rec::IMAGE), 2);
}

// Filters compare the view with a direction of their own space.
TEST_F(GTreeDrawerTest, FiltersAndArraysStandWhereTheirElementDoes) {
  XYZ viewDir;
  m_view.getViewDir(viewDir);
  auto* const filter = new GFilter;
  // The condition is met by the view's own direction, so the line passes while the element stands
  // unturned. Turning the element changes that direction as seen from the filter's space, and the
  // line must drop out.
  filter->addDirectionCondition(4, /*comparison=*/8, viewDir);
  filter->attachSubNode(new GLine(XYZ(), XYZ(1, 0, 0)));
  m_rep.attachSubNode(filter);
  GRep symbol;
  symbol.attachSubNode(new GPoint(0, 0, 0));
  Trf turn;  // the steps along x lead along y
  ASSERT_EQ(turn.setToRotation(HALF_PI, XYZ(0, 0, 1)), ERR_SUCCESS);
  // The copies stand at 0, 2 and 4 along x. The quarter turn about z takes them to y, and the
  // element's turn about x takes them on from y to z.
  m_rep.attachSubNode(new GArray(new SampleInstanceInfo(&symbol, turn), /*numCopies=*/3, makeTranslation({2, 0, 0})));
  for (bool const isTurned : {false, true}) {
    SCOPED_TRACE(isTurned);
    m_context.clear();
    if (isTurned) ASSERT_EQ(m_elements[0].trf.setToRotation(HALF_PI, XYZ(1, 0, 0)), ERR_SUCCESS);
    draw();
    EXPECT_EQ(m_context.count(Rec::LINE), isTurned ? 0 : 1);
    int count = 0;
    for (Rec::Entry const& entry : m_context.log()) {
      if (entry.type != Rec::POINT) continue;
      // Relies on the copies arriving in order, which gives 0, 2 and 4.
      double const along = 2 * count++;
      EXPECT_TRUE(vecAlmostEqual(entry.pnts[0], isTurned ? XYZ(0, 0, along) : XYZ(0, along, 0)));
    }
    EXPECT_EQ(count, 3);
  }
}

TEST_F(GTreeDrawerTest, FillingLinesLieOnTheirFace) {
  Owner<Geometry> sheet = makeSheet({{{0, 0}, {2, 0}, {2, 1}, {0, 1}}});
  Face* const face = getFace(*sheet, 0);
  GFilling* const filling = face->getFillingForWrite();
  filling->addFillingLine(0, UV(0, 0.25), UV(2, 0.25));
  filling->addFillingLine(0, UV(0, 0.5), UV(2, 0.5));
  m_rep.attachSubNode(sheet.release());
  draw();
  EXPECT_EQ(m_context.count(Rec::LINE), 2);
  for (Rec::Entry const& entry : m_context.log())
    if (entry.type == Rec::LINE) EXPECT_DOUBLE_EQ(vecDist(entry.pnts[0], entry.pnts[1]), 2);

  Owner<Geometry> column = makeCylinder();
  // From u = 0 to pi at the height 0.5, which is a half circle on the cylinder.
  getFace(*column, 0)->getFillingForWrite()->addFillingLine(0, UV(0, 0.5), UV(PI, 0.5));
  m_rep.attachSubNode(column.release());
  m_context.clear();
  draw();
  bool isDrawn = false;
  // A first point at exactly 0.5 tells the filling line from the edges. The loop tests the size
  // first, so an empty entry is never indexed.
  for (Rec::Entry const& entry : m_context.log())
    for (int i = 0; i < entry.pnts.size() && entry.type == Rec::POLYLINE && entry.pnts[0][2] == 0.5; ++i) {
      EXPECT_NEAR(std::hypot(entry.pnts[i][0], entry.pnts[i][1]), 1, 1e-9);
      // A point near x = 0 shows that the line runs over the middle of the face, and the check
      // above that it stays on the radius of 1. A straight chord between its ends would fail
      // there.
      isDrawn = isDrawn || std::fabs(entry.pnts[i][0]) < 0.1;
    }
  EXPECT_TRUE(isDrawn);
}

// A drafting pattern runs along the paper, however its element is turned.
TEST_F(GTreeDrawerTest, DraftingPatternsLieOnThePaper) {
  Owner<Geometry> sheet = makeSheet({makeRectangle({-2, -2}, {2, 2})});
  FillPattern pattern;
  // Multiplied by the view's scale this is one unit of the model, so the sheet from -2 to 2 gets
  // lines at -1.5, -0.5, 0.5 and 1.5.
  double const spacing = 1 / m_view.getScale();
  pattern.m_grids.append(FillGrid{0, {0, spacing / 2}, spacing, 0, {}});
  GFilling* const filling = getFace(*sheet, 0)->getFillingForWrite();
  // Without the ModelPattern flag the pattern is measured on the paper and aligned with it.
  filling->setFlags(0);
  ASSERT_EQ(filling->placeFaceHatching(XYZ(), XYZ(1, 0, 0), 1, false, &pattern, ElementId(3), 0, false), ERR_SUCCESS);
  m_rep.attachSubNode(sheet.release());
  for (double const turn : {0., HALF_PI}) {
    m_context.clear();
    ASSERT_EQ(m_elements[0].trf.setToRotation(turn, XYZ(0, 0, 1)), ERR_SUCCESS);
    draw();
    EXPECT_EQ(m_context.count(Rec::LINE), 4);
    // The lines have to span 4 in x at both turns. If they turned with the element, the second run
    // would give 0.
    for (Rec::Entry const& entry : m_context.log())
      if (entry.type == Rec::LINE) EXPECT_NEAR(std::fabs(entry.pnts[0][0] - entry.pnts[1][0]), 4, 1e-9) << turn;
  }
}

// What a host hands over without knowing the kind.
TEST_F(GTreeDrawerTest, NodesOfAnyKindFindTheirHandler) {
  // The nodes all go in through drawRenderNode, and what they leave behind, the current color or
  // an entry in the log, shows which handler took them.
  GColorRenderNode const color(0x123456);
  EXPECT_EQ(m_context.drawRenderNode(color), GRenderOk);
  EXPECT_EQ(m_context.getColorNode().color, 0x123456u);
  GLine const line(XYZ(), XYZ(1, 0, 0));
  (void)m_context.drawRenderNode(GCurveRenderNode(&line));
  GRichText const text;
  (void)m_context.drawRenderNode(GRichTextRenderNode(&text));
  GImage const image;
  (void)m_context.drawRenderNode(GImageRenderNode(&image));
  EXPECT_EQ(m_context.count(Rec::LINE), 1);
  EXPECT_EQ(m_context.count(Rec::TEXT), 1);
  EXPECT_EQ(m_context.count(Rec::IMAGE), 1);
}

TEST_F(GTreeDrawerTest, WhatIsLeftOfACurveKeepsItsParameters) {
  GLine const line(XYZ(), XYZ(8, 0, 0));
  GTrimmedCurveRenderNode part(&line);
  part.t0 = 0.25;
  part.t1 = 0.5;
  // The table is indexed by the kind of the node. Its t0 and t1 are fractions of the whole curve,
  // so on a line of length 8 they give x = 2 and x = 4, while the logged parameters remain 0.25
  // and 0.5.
  g_GRenderNode_getDrawData[part.getKind()](part, &m_context);
  ASSERT_EQ(m_context.log().size(), 1);
  Rec::Entry const& entry = m_context.log()[0];
  EXPECT_TRUE(vecAlmostEqual(entry.pnts[0], XYZ(2, 0, 0)));
  EXPECT_TRUE(vecAlmostEqual(entry.pnts[1], XYZ(4, 0, 0)));
  EXPECT_EQ(entry.params[0], 0.25);
  EXPECT_EQ(entry.params[1], 0.5);
}

// As an export hands them over. Their parameters stay those of the whole curve.
TEST_F(GTreeDrawerTest, TrimmedCurvesAreDrawnInPart) {
  GLine const line(XYZ(), XYZ(8, 0, 0));
  GArc const circle;
  for (GCurve const* const curve : std::initializer_list<GCurve const*>{&line, &circle}) {
    GTrimmedCurveRenderNode node(curve);
    node.t0 = 0.25;
    node.t1 = 0.5;
    m_context.clear();
    g_GRenderNode_getDrawData[node.getKind()](node, &m_context);
    // Each part must arrive as a single entry. The circle may need many points where the line has
    // two, so the checks below look at the first and the last point.
    ASSERT_EQ(m_context.log().size(), 1);
    Rec::Entry const& drawn = m_context.log()[0];
    EXPECT_EQ(drawn.params[0], node.t0);
    EXPECT_EQ(drawn.params[1], node.t1);
    XYZ start, end;
    curve->evaluate(/*normalized=*/true, node.t0, start);
    curve->evaluate(/*normalized=*/true, node.t1, end);
    EXPECT_TRUE(vecAlmostEqual(drawn.pnts.front(), start));
    EXPECT_TRUE(vecAlmostEqual(drawn.pnts.back(), end));
  }
}

}
