/*
 * Turns everything drawn into entries of one log, in drawing order. Attribute nodes replace the
 * attribute in force and are logged too; each later entry copies colour, width and pattern from
 * there. Geometry comes in two ways: a node gets a GEOMETRY entry, and an untrimmed one is then
 * drawn through the Recorder, which adds its lines and meshes behind it. Trimmed nodes carry what
 * is left of them in their own entry.
 */
#include "pictor/draw/GRecordingContext.h"

#include <algorithm>

#include "pictor/curves/GCurve.h"
#include "pictor/draw/GImage.h"
#include "pictor/nodes/brep/GEdge.h"

// The output behind the context. It does not override drawOutline and drawPointCloud, so the empty
// base versions take those and nothing is logged.
class GRecordingContext::Recorder : public GOutput {
 public:
  explicit Recorder(GRecordingContext& context) : m_context(context) {}

  void drawPolymesh(FacetedTopology const* mesh) override {
    Entry& entry = add(MESH);
    entry.pnts = mesh->getPoints();
    // One number, the facet count, goes into counts. A single triangle is a MESH as well, but has
    // three points and empty counts.
    entry.counts.append(mesh->numFacets());
  }
  void drawTriangle(double const a[3], double const b[3], double const c[3]) override { add(MESH, {a, b, c}); }
  void drawPolyline(Arr<double[3]> const& pnts, double const params[2], double const*, bool filled) override {
    Entry& entry = add(filled ? FILLED_POLYLINE : POLYLINE);
    entry.pnts = pnts;
    std::copy_n(params, 2, entry.params);
  }
  void drawRegion(Arr<int> const& counts, Arr<double[3]> const& pnts) override {
    Entry& entry = add(REGION);
    entry.counts = counts;
    entry.pnts = pnts;
  }
  void drawLine(double const p0[3], double const p1[3], double const params[2]) override {
    std::copy_n(params, 2, add(LINE, {p0, p1}).params);
  }
  void drawPoint(double const p[3]) override { add(POINT, {p}); }
  void drawBitmap(GContextBitmapDrawInfo const& info) override {
    double anchor[3];
    info.bitmap->getCoord(anchor);
    // The anchor is the only point. An IMAGE entry from drawImageNode has no points but has a
    // header, which is 0 here.
    add(IMAGE, {anchor});
  }

 private:
  Entry& add(int type, std::initializer_list<double const*> pnts = {}) {
    Entry& entry = m_context.add(type);
    // The node that drawGeomNode has pushed, so a line can be traced to its node; null if nothing
    // is being drawn from a node.
    entry.source = m_context.topRenderObject();
    for (double const* pnt : pnts) entry.pnts.append(pnt);
    return entry;
  }

  GRecordingContext& m_context;
};

GRecordingContext::GRecordingContext() { m_output = std::make_unique<Recorder>(*this); }
GRecordingContext::~GRecordingContext() = default;

GRecordingContext::Entry& GRecordingContext::add(int type, uint32_t header) {
  // The log may grow with the next entry, so callers finish with the returned reference before
  // anything else is logged.
  Entry& entry = m_log.extend();
  entry.type = type;
  entry.element = m_element;
  entry.color = getColorNode().color;
  entry.width = getLineWidthNode().width;
  entry.pattern = getLinePatternNode().id;
  entry.header = header;
  return entry;
}

int GRecordingContext::count(int type) const {
  return int(std::count_if(m_log.begin(), m_log.end(), [&](Entry const& entry) { return entry.type == type; }));
}

void GRecordingContext::getVisibleLines(Arr<double[6]>& out) const {
  out.clear();
  for (Entry const& entry : m_log) {
    if (entry.type != LINE && entry.type != POLYLINE && entry.type != GEOMETRY) continue;
    // Entries with counts hold loops of trimmed meshes or faces. Joining their points in sequence
    // would invent segments from one loop to the next.
    if (!entry.counts.empty()) continue;
    // Copying six doubles takes point i and the one stored right after it. Four points give three
    // segments; none or one gives nothing.
    for (int i = 0; i + 1 < entry.pnts.size(); ++i) std::copy_n(entry.pnts[i], 6, out.extend());
  }
}

// Attributes

GRenderResults GRecordingContext::drawColorNode(GColorRenderNode const& node) {
  return keep(m_attributes.colorNode(), node);
}
GRenderResults GRecordingContext::drawLineWidthNode(GLineWidthRenderNode const& node) {
  return keep(m_attributes.lineWidthNode(), node);
}
GRenderResults GRecordingContext::drawLinePatternNode(GLinePatternRenderNode const& node) {
  return keep(m_attributes.linePatternNode(), node);
}
GRenderResults GRecordingContext::drawCommAttrNode(GCommAttrRenderNode const& node) {
  // Entries have no field for this attribute, nor for material, clipping and style; just the
  // header in the ATTRIBUTE entry shows that one was set.
  return keep(m_attributes.commAttrNode(), node);
}
GRenderResults GRecordingContext::drawMaterialNode(GMaterialRenderNode const& node) {
  return keep(m_attributes.materialNode(), node);
}
GRenderResults GRecordingContext::drawClippingNode(GClippingRenderNode const& node) {
  return keep(m_attributes.clippingNode(), node);
}
GRenderResults GRecordingContext::drawStyleNode(GStyleRenderNode const& node) {
  return keep(m_attributes.styleNode(), node);
}

// Elements and nodes

GRenderResults GRecordingContext::drawElementNodeBegin(GElementRenderNode const& node) {
  // Set before logging, so that the begin entry already bears the id. A node without info counts
  // as the default id.
  m_element = node.info ? node.info->elementId : ElementId();
  add(ELEMENT_BEGIN, node.header);
  return GRenderOk;
}

GRenderResults GRecordingContext::drawElementNodeEnd(GElementRenderNode const& node) {
  // Logged before the id is cleared, so that the end entry still names its element.
  add(ELEMENT_END, node.header);
  m_element = ElementId();
  return GRenderOk;
}

// The line or the loops that are left of a trimmed node; empty for other nodes.
static void getTrimmedPart(GGeomRenderNode const& node, GRecordingContext::Entry& entry) {
  auto const takeEnds = [&](auto const& trimmed) {
    entry.pnts.append(trimmed.p0);
    entry.pnts.append(trimmed.p1);
  };
  auto const takeParams = [&](auto const& trimmed) {
    entry.params[0] = trimmed.t0;
    entry.params[1] = trimmed.t1;
  };
  auto const takeLoops = [&](auto const& trimmed) {
    entry.counts = trimmed.counts;
    entry.pnts = trimmed.points;
  };
  // The two flags are masked out because a node that has them set would otherwise match none of
  // the HEADER constants. The casts below rely on this match alone.
  switch (node.header & ~(RF_FILLING_KEPT | RF_EDGE_KEPT)) {
    case GTrimmedCurveRenderNode::HEADER: {
      takeParams(static_cast<GTrimmedCurveRenderNode const&>(node));
      GCurve const& curve = static_cast<GCurve const&>(*node.object);
      // Starts at 2 because the result of the call is ignored; the spacing below divides by count
      // - 1.
      int count = 2;
      (void)curve.getNumTessPnts(TessellationTols(), &count);  // a line has two points
      for (int i = 0; i < count; ++i) {
        // Spreads the points evenly, both ends included: from 0.2 to 0.8 with count 4, t is 0.2,
        // 0.4, 0.6 and 0.8.
        double const t = entry.params[0] + (entry.params[1] - entry.params[0]) * i / (count - 1);
        curve.evaluate(/*normalized=*/true, t, entry.pnts.extend());
      }
      return;
    }
    case GTrimmedFaceEdgeRenderNode::HEADER:
      takeParams(static_cast<GTrimmedFaceEdgeRenderNode const&>(node));
      // A nonzero result discards the points, so the entry stays but contributes no segments.
      if (static_cast<GEdge const&>(*node.object).evaluatePnts(entry.params[0], entry.params[1], &entry.pnts))
        entry.pnts.clear();
      return;
    case GTrimmedPolylineRenderNode::HEADER:
      entry.pnts = static_cast<GTrimmedPolylineRenderNode const&>(node).points;
      return;
    case GTrimmedPolymeshSilhouettesRenderNode::HEADER:
      return takeEnds(static_cast<GTrimmedPolymeshSilhouettesRenderNode const&>(node));
    case GTrimmedPolymeshBoundaryRenderNode::HEADER:
      return takeEnds(static_cast<GTrimmedPolymeshBoundaryRenderNode const&>(node));
    case GTrimmedPolymeshInternalEdgesRenderNode::HEADER:
      return takeEnds(static_cast<GTrimmedPolymeshInternalEdgesRenderNode const&>(node));
    case GTrimmedPolymeshRenderNode::HEADER:
      return takeLoops(static_cast<GTrimmedPolymeshRenderNode const&>(node));
    case GTrimmedFaceRenderNode::HEADER:
      return takeLoops(static_cast<GTrimmedFaceRenderNode const&>(node));
    case GTrimmedFaceFillingRenderNode::HEADER:
      return takeLoops(static_cast<GTrimmedFaceFillingRenderNode const&>(node));
    default:
      return;
  }
}

// A whole node is drawn as well, so that its lines and meshes can be read.
GRenderResults GRecordingContext::drawGeomNode(GGeomRenderNode const& node) {
  Entry& entry = add(GEOMETRY, node.header);
  entry.source = node.object;
  // Must come before the node is drawn below, since drawing adds entries and the reference may not
  // outlast that.
  getTrimmedPart(node, entry);
  // Bits 8 to 13 of the header are above 4 for trimmed nodes. The element header 0x7841F, for
  // comparison, gives 0x784 & 0x3F = 4. Trimmed nodes stop here, as drawing the whole object would
  // bring back the parts that were cut away.
  bool const isTrimmed = (node.header >> 8 & 0x3F) > 4;
  if (isTrimmed) return GRenderOk;
  // Pushed so that the Recorder can name this node as the source, and popped afterwards to keep
  // the stack balanced.
  pushRenderObject(node.object);
  g_GRenderNode_getDrawData[node.getKind()](node, this);
  popRenderObject();
  return GRenderOk;
}

GRenderResults GRecordingContext::drawTextNode(GTextRenderNode const& node) {
  add(TEXT, node.header).source = node.object;
  return GRenderOk;
}
GRenderResults GRecordingContext::drawRichTextNode(GRichTextRenderNode const& node) {
  add(TEXT, node.header).source = node.object;
  return GRenderOk;
}
GRenderResults GRecordingContext::drawImageNode(GImageRenderNode const& node) {
  add(IMAGE, node.header).source = node.object;
  return GRenderOk;
}
