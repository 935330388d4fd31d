#include "VHLR/printing/GContextVhlr.h"

#include <gtest/gtest.h>

#include <random>

#include "VHLR/printing/PrintingModes.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GTreeDrawer.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

namespace {

using Rec = GRecordingContext;

constexpr uint32_t FACE_COLOR = 0x102030;
constexpr uint32_t LINE_COLOR = 0xC0A080;

// Things of a view that is printed on a page from (0, -size) to (size, 0). Each is an element of its own, with the ids 1,
// 2, ...
class PrintedView {
 public:
  GView m_view;
  Rec m_host;
  GContextVhlr m_context{&m_host};

  explicit PrintedView(int size = 100) : m_rect{0, 0, size, size} { m_viewports.extend().view = &m_view; }

  GDrawnElement& add(Owner<GNode> node) {
    GRep* const rep = new GRep;
    m_reps.append(rep);
    rep->attachSubNode(node.release());
    GDrawnElement& element = m_elements.extend();
    element.id = ElementId(m_elements.size());
    element.rep = rep;
    element.style.lineColor = LINE_COLOR;
    element.style.faceColor = FACE_COLOR;
    return element;
  }
  GDrawnElement& addLine(XYZ const& from, XYZ const& to) { return add(Owner<GNode>(new GLine(from, to))); }
  GDrawnElement& addRectangle(UV const& low, UV const& high, double z) {
    Owner<GPolyMesh> node(new GPolyMesh);
    FacetedTopology& mesh = *node->getFacetedTopologyForWrite();
    for (XYZ const& corner :
         {XYZ(low.u, low.v, z), XYZ(high.u, low.v, z), XYZ(high.u, high.v, z), XYZ(low.u, high.v, z)})
      mesh.addPoint(corner);
    for (auto const& facet : {std::array{0, 1, 2}, std::array{0, 2, 3}}) mesh.addFacet(facet.data());
    return add(std::move(node));
  }

  void print() {
    m_host.clear();
    drawInto(m_context);
  }
  void drawInto(GContext& context) { GTreeDrawer().draw(context, m_viewports, m_rect, m_elements); }

  Arr<Rec::Entry> getLines(ElementId id) const {
    Arr<Rec::Entry> lines;
    for (Rec::Entry const& entry : m_host.log())
      if (entry.type == Rec::POLYLINE && entry.element == id) lines.append(entry);
    return lines;
  }

  Arr<GContextViewportInfo> m_viewports;

 private:
  CRect const m_rect;
  OwnerArr<GRep> m_reps;
  Arr<GDrawnElement> m_elements;
};

TEST(GContextVhlrTest, AFaceHidesTheMiddleOfALine) {
  uint32_t const tinted = [] {
    uint32_t color = 0;
    for (int shift = 0; shift < 24; shift += 8)
      color |= ((FACE_COLOR >> shift & 0xFF) * 127 + (LINE_COLOR >> shift & 0xFF) * 128) / 255 << shift;
    return color;
  }();
  struct Piece {
    double from, to;
    uint32_t color;
  };
  struct {
    double z;
    uint32_t transparency;
    std::vector<Piece> pieces;
  } const cases[] = {
      {0, 0, {{0, 20, LINE_COLOR}, {40, 60, LINE_COLOR}}},
      {8, 0, {{0, 60, LINE_COLOR}}},
      {0, 128, {{20, 40, tinted}, {0, 20, LINE_COLOR}, {40, 60, LINE_COLOR}}},
  };
  for (auto const& c : cases) {
    PrintedView view;
    view.addRectangle({20, -60}, {40, -40}, 5).style.faceColor |= c.transparency << 24;
    view.addLine({0, -50, c.z}, {60, -50, c.z});
    view.print();
    Arr<Rec::Entry> const lines = view.getLines(ElementId(2));
    ASSERT_EQ(lines.size(), int(c.pieces.size())) << c.z << " " << c.transparency;
    for (int i = 0; i < lines.size(); ++i) {
      Piece const& piece = c.pieces[i];
      EXPECT_EQ(lines[i].color, piece.color) << c.transparency;
      EXPECT_NEAR(lines[i].pnts.front()[0], piece.from, 1e-9);
      EXPECT_NEAR(lines[i].pnts.back()[0], piece.to, 1e-9);
      EXPECT_NEAR(lines[i].params[0], piece.from / 60, 1e-9);
      EXPECT_NEAR(lines[i].params[1], piece.to / 60, 1e-9);
    }
  }
}

}
