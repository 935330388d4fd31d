/*
 * Walks the node trees of elements and sends their parts to a context as render nodes. Each
 * viewport is drawn in two passes, polygons then lines; within a pass the elements are sorted by
 * layer, and a TreeWalker handles one layer at a time. The walker carries the transform down the
 * tree, sends the style before the geometry and brackets groups with begin and end calls. The
 * entity number lives in the context and must advance identically in both passes, so a thing is
 * counted before it is decided whether it is sent. Transforms are passed to the context by pointer
 * and must outlive their use.
 */
#include "pictor/draw/GTreeDrawer.h"

#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/GArray.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

namespace {

// The tree of one element in one pass. Things that don't belong to the pass are counted, but not sent: each has the same
// number in every pass.
class TreeWalker {
 public:
  // The viewport needs a view: it is dereferenced here. Direction and eye point are read once, in
  // model coordinates, for the tests of the filters.
  TreeWalker(GContext& context, GContextViewportInfo const& viewport, SiftLayer layer, bool isPolygonPass)
      : m_context(context), m_view(*viewport.view), m_layer(layer), m_isPolygonPass(isPolygonPass) {
    m_view.getViewDir(m_viewDir);
    m_view.getEyePoint(m_viewOrigin);
  }

  void drawElement(GDrawnElement const& element) {
    RefPtr<GContextElementInfo> info = new GContextElementInfo;
    info->elementId = element.id;
    info->gRep = element.rep;
    info->passThrough = element.passThrough;
    GElementRenderNode const node(info);
    (void)m_context.drawElementNodeBegin(node);
    // The style goes out before the tree because attributes hold for what follows them. It is sent
    // even if the element has no tree.
    drawStyle(element.style);
    if (element.rep) drawNode(*element.rep, element.trf);
    // The pointer may still lead to the transform of this element, so it is cleared before the
    // next element begins.
    m_context.getGeomContext()->localTrf = nullptr;
    (void)m_context.drawElementNodeEnd(node);
  }

 private:
  // Only the colour depends on the pass: polygons take the face colour, everything in the line
  // pass the line colour.
  void drawStyle(GElementStyle const& style) {
    (void)m_context.drawColorNode(GColorRenderNode(m_isPolygonPass ? style.faceColor : style.lineColor));
    (void)m_context.drawLineWidthNode(GLineWidthRenderNode(style.width));
    GLinePatternRenderNode pattern;
    pattern.id = style.pattern;
    pattern.dashes = style.dashes;
    (void)m_context.drawLinePatternNode(pattern);
    GStyleRenderNode styleNode;
    styleNode.style = style.styleWord;
    styleNode.flags = style.styleFlags;
    (void)m_context.drawStyleNode(styleNode);
  }

  void drawSubNodes(GNode const& group, Trf const& trf) {
    for (int i = 0; i < group.numSubNodes(); ++i)
      if (GNode const* node = group.getSubNode(i)) drawNode(*node, trf);
  }

  // The context refers to it.
  void setPlace(Trf const& trf) { m_context.getGeomContext()->localTrf = trf.isIdentity(/*tol=*/0) ? nullptr : &trf; }

  // Draws a node and what is below it; trf takes the node's space to the model. A node that is
  // skipped gets no number, which is allowed only because the conditions for skipping are the same
  // in both passes. Any new condition that depends on the pass would shift the numbers of all
  // later objects.
  void drawNode(GNode const& node, Trf const& trf) {
    GNodeType const type = node.getGNodeType();
    VisibleType const visible = node.getVisibleType();
    // A node marked VT_TAG is drawn only if it is itself a tag.
    if (visible != VT_VISIBLE && !(type == GNT_TAG && visible == VT_TAG)) return;

    setPlace(trf);
    switch (type) {
      // A filter that fails drops its whole subtree, numbers included.
      case GNT_FILTER:
        return isGoodView(static_cast<GFilter const&>(node), trf) ? drawGroup(GGroupRenderNode::PLAIN, node, trf)
                                                                  : void();
      case GNT_ARRAY:
      case GNT_INSTANCE:
        return drawInstance(static_cast<GInstance const&>(node), trf);
      case GNT_TAG:
        return drawTag(static_cast<GGTag const&>(node), trf);
      // The faces get group brackets of their own in drawFace, so the solid adds none and takes no
      // number.
      case GNT_BREP:
        return drawSubNodes(node, trf);
      case GNT_FACE:
        return drawFace(static_cast<GFace const&>(node));
      // A mesh takes four numbers in this order, whichever of its parts the pass sends. Changing
      // the order would break the lookup by number.
      case GNT_POLYMESH:
        send(GPolymeshRenderNode(&node, m_layer));
        send(GPolymeshBoundaryRenderNode(&node, m_layer));
        send(GPolymeshInternalEdgesRenderNode(&node, m_layer));
        return send(GPolymeshSilhouettesRenderNode(&node, m_layer));
      case GNT_CURVE:
        return send(GCurveRenderNode(&node, m_layer));
      case GNT_POLYCURVE:
        return send(GPolyCurveRenderNode(&node, m_layer));
      case GNT_POLYLINE:
        return send(GPolylineRenderNode(&node, m_layer));
      case GNT_POINT:
        return send(GPointRenderNode(&node, m_layer));
      case GNT_BITMAP:
        return send(GBitmapRenderNode(&node, m_layer));
      // Texts and images name their handler, since send would otherwise pass them to drawGeomNode.
      case GNT_TEXT:
        return send(GTextRenderNode(&node, m_layer), &GRenderOutput::drawTextNode);
      case GNT_RICHTEXT:
        return send(GRichTextRenderNode(&node, m_layer), &GRenderOutput::drawRichTextNode);
      case GNT_IMAGE:
        return send(GImageRenderNode(&node, m_layer), &GRenderOutput::drawImageNode);
      // Other types count as plain groups if they have children; a leaf of such a type draws
      // nothing and takes no number.
      default:
        if (node.numSubNodes() > 0) drawGroup(GGroupRenderNode::PLAIN, node, trf);
    }
  }

  // The conditions of a filter are those of its own space.
  bool isGoodView(GFilter const& filter, Trf const& trf) const {
    // If the transform can't be inverted, the test is skipped and the content is drawn.
    Trf back = trf;
    if (back.invert()) return true;
    XYZ dir = m_viewDir, origin = m_viewOrigin;
    // The direction is turned without the shift, then brought back to unit length: under a place
    // that scales by 2, the inverse would leave it at length 1/2. The eye point below needs the
    // shift as well.
    back.transformVector(dir);
    (void)dir.unit();
    back.transformPoint(origin);
    return filter.isGoodView({m_view.getViewType(), /*detailLevel=*/2, dir, origin, nullptr, nullptr});
  }

  // The group takes its number even when hidden, and draw still runs then, so that its contents
  // are counted. The begin and end calls stay paired because a nested tag restores m_isHidden
  // before draw returns.
  template <class Draw>
  void drawInGroup(uint32_t header, GNode const& node, Draw const& draw) {
    m_context.incNumEnt();
    GGroupRenderNode const group(header, m_layer, &node);
    if (!m_isHidden) (void)m_context.drawGroupNodeBegin(group);
    draw();
    if (!m_isHidden) (void)m_context.drawGroupNodeEnd(group);
  }
  void drawGroup(uint32_t header, GNode const& node, Trf const& trf) {
    drawInGroup(header, node, [&] { drawSubNodes(node, trf); });
  }

  // Draws the symbol once, or once for each copy of an array, and each copy takes fresh numbers.
  // An instance without a symbol draws nothing.
  void drawInstance(GInstance const& instance, Trf const& trf) {
    GNode const* symbol = instance.getSymbolGRep(nullptr);
    if (!symbol) return;
    bool const isArray = instance.getGNodeType() == GNT_ARRAY;
    int const count = isArray ? static_cast<GArray const&>(instance).getNumCopies() : 1;
    Trf place;
    // The instance's own transform applies first, then that of its parent. If the combined place
    // scales by 2 and the step is a shift of 10, three copies lie at 0, 20 and 40 from the first.
    Trf::concatTrf(trf, instance.getTrf(), &place);
    for (int i = 0; i < count; ++i) {
      drawNode(*symbol, place);
      // A step is one of the symbol's space.
      if (isArray) Trf::concatTrf(place, static_cast<GArray const&>(instance).getStepTrf(), &place);
    }
    // The context may still point to the local place, which ends with this method, so it is set
    // back to the caller's transform.
    setPlace(trf);
  }

  // A tag is drawn in front of the sorted model: all of it belongs to the line pass, its meshes too.
  void drawTag(GGTag const& tag, Trf const& trf) {
    // Both setters put the old values back on return, so the state of a tag reaches its subtree
    // and nothing after it.
    TemporaryValueSetter<bool> const inTag(m_isInTag, true);
    // Inside a hidden tag the anchor of a nested one is not asked for, as the outer state already
    // decides.
    TemporaryValueSetter<bool> const hidden(m_isHidden, m_isHidden || isAnchorHidden(tag, trf));
    drawGroup(GGroupRenderNode::TAG, tag, trf);
  }

  bool isAnchorHidden(GGTag const& tag, Trf const& trf) {
    // Nothing inside a tag is sent as geometry in the polygon pass, so the question would be
    // pointless there. The query takes no number, which keeps the passes in step although only one
    // of them asks.
    if (m_isPolygonPass || !tag.shouldCheckVisibility()) return false;
    GVisiRenderNode node;
    tag.getAnchor(node.point);
    // The anchor is in the tag's space, while the context expects model coordinates.
    trf.transformPoint(node.point);
    return m_context.drawVisiNode(node) == GRenderHidden;
  }

  void drawFace(GFace const& face) {
    if (!face.isActive()) return;
    drawInGroup(GGroupRenderNode::FACE, face, [&] {
      send(GFaceRenderNode(&face, m_layer));
      if (face.getFilling()) send(GFaceFillingRenderNode(&face, m_layer));
      if (!face.isPlanar()) send(GFaceSilhouettesRenderNode(&face, m_layer));
      // An edge between two faces turns up in the loops of both; the test for the preferred face
      // keeps it from being sent for the other one. Edges left out here take no number, in either
      // pass.
      for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
        for (GEdge const* edge : LoopEdges(*loop))
          if (edge->isPreferredFace(&face) && edge->isActive() && edge->getVisibleType() == VT_VISIBLE)
            send(GFaceEdgeRenderNode(edge, m_layer));
    });
  }

  // Triangles go to the polygon pass, unless they are inside a tag or come from a filled polyline;
  // everything else goes to the line pass. A mesh is thus sent with the polygons in the model, but
  // with the lines in a tag.
  bool belongsToPass(GObjRenderNode const& node) const {
    // The kind is tested first because only then is the object known to be a polyline.
    bool const isFilled = node.getKind() == RK_POLYLINE && static_cast<GPolyLine const*>(node.object)->m_filled;
    bool const isForPolygons = (node.header & RC_TRIANGLES) && !m_isInTag && !isFilled;
    return isForPolygons == m_isPolygonPass;
  }

  template <class Node, class Handler = GGeomRenderNode>
  void send(Node const& node, GRenderResults (GRenderOutput::*draw)(Handler const&) = &GRenderOutput::drawGeomNode) {
    // The count must stay ahead of the test: otherwise an object would get different numbers in
    // the two passes.
    m_context.incNumEnt();
    if (!m_isHidden && belongsToPass(node)) (void)(m_context.*draw)(node);
  }

  GContext& m_context;
  GView const& m_view;
  SiftLayer const m_layer;
  bool const m_isPolygonPass;
  bool m_isInTag = false;
  // Set below a tag whose anchor is hidden: things are still counted, but neither they nor their
  // brackets are sent.
  bool m_isHidden = false;
  XYZ m_viewDir, m_viewOrigin;
};

}

// The order of drawing. An element whose layer is not listed here is not drawn at all.
static constexpr SiftLayer LAYERS[] = {SiftDetailBackground, SiftUnderlay,  SiftModelDefault,
                                       SiftModelDefaultAux,  SiftRetouched, SiftDetailForeground};

void GTreeDrawer::draw(GContext& context, Arr<GContextViewportInfo> const& viewports, CRect const& rect,
                       Arr<GDrawnElement> const& elements) {
  GCanvasRenderNode const canvas;
  context.drawBegin();
  (void)context.drawCanvasNodeBegin(canvas);
  Arr<GContextViewportInfo> infos = viewports;  // the context refers to them until the end
  for (GContextViewportInfo& viewport : infos) {
    // The provider is put into the local copy, so the caller's viewports stay unchanged.
    if (!viewport.drawProvider) viewport.drawProvider = new GDrawProvider;
    for (SiftLayer const pass : {SiftPolygonPass, SiftLinePass}) {
      GViewportPassRenderNode const passNode({viewport.viewportId, pass, PASS_KIND_HIDDEN_LINES, rect, &viewport});
      (void)context.drawViewportPassNodeBegin(passNode);
      // Reset once for each pass, not for each layer: the numbers run on through all layers, so
      // they are unique within the pass and equal between the two.
      context.setNumEnt(0);
      for (SiftLayer const layer : LAYERS) drawLayer(context, viewport, layer, pass, elements);
      (void)context.drawViewportPassNodeEnd(passNode);
    }
  }
  (void)context.drawCanvasNodeEnd(canvas);
  context.drawEnd();
}

static void switchClipping(GContext& context, bool on) {
  GClippingRenderNode node;
  // The node without this flag switches clipping off.
  if (on) node.header |= RF_CLIPPING_ON;
  (void)context.drawClippingNode(node);
}

// A thing takes its layer from the viewport, so each layer has a viewport node of its own.
void GTreeDrawer::drawLayer(GContext& context, GContextViewportInfo const& viewport, SiftLayer layer, SiftLayer pass,
                            Arr<GDrawnElement> const& elements) {
  auto const isInLayer = [&](GDrawnElement const& element) { return element.layer == layer; };
  // A layer without elements gets no viewport node, and no clipping is switched for it.
  if (std::none_of(elements.begin(), elements.end(), isInLayer)) return;
  GViewportRenderNode node(viewport);
  node.info.siftFlags = layer;
  (void)context.drawViewportNodeBegin(node);
  // Switched on after the viewport begins and off before it ends, so the clipping doesn't leak
  // into the next layer.
  if (viewport.view->getClipper()) switchClipping(context, /*on=*/true);
  TreeWalker walker(context, viewport, layer, pass == SiftPolygonPass);
  // Within a layer the elements keep the order of the caller's list.
  for (GDrawnElement const& element : elements)
    if (isInLayer(element)) walker.drawElement(element);
  if (viewport.view->getClipper()) switchClipping(context, /*on=*/false);
  (void)context.drawViewportNodeEnd(node);
}
