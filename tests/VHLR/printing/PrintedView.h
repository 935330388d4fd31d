// A view that is printed through the draw context for hidden lines, on a host that writes down what it is given.
#pragma once

#include <array>

#include "VHLR/printing/GContextVhlr.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GTreeDrawer.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/GRep.h"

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

// Between the loops of a region.
inline double getRegionArea(Rec::Entry const& region) {
  double area = 0;
  int first = 0;
  for (int const count : region.counts) {
    for (int i = 0; i < count; ++i) {
      double const *a = region.pnts[first + i], *b = region.pnts[first + (i + 1) % count];
      area += (a[0] * b[1] - a[1] * b[0]) / 2;
    }
    first += count;
  }
  return area;
}
