/*
 * Takes render nodes and routes each to a handler by its kind. The handlers here draw nothing and
 * report GRenderOk, so a derived class overrides those it has a use for and inherits a harmless
 * answer for the rest. One attribute has state: the z-buffer node is copied into a member and
 * handed back by its getter. The other attribute getters return shared default nodes, whatever was
 * drawn before. Nodes with a begin and an end have pairs of handlers that drawRenderNode does not
 * reach; the caller that walks the tree calls them directly.
 */
#include "pictor/draw/GRenderOutput.h"

GRenderOutput::~GRenderOutput() = default;

// The kind alone decides the cast, and static_cast checks nothing at run time. A node must
// therefore really be of the class that belongs to its kind, and a new kind with a handler of its
// own needs a case here.
GRenderResults GRenderOutput::drawRenderNode(GRenderNode const& node) {
  switch (node.getKind()) {
    case RK_COLOR:
      return drawColorNode(static_cast<GColorRenderNode const&>(node));
    case RK_LINE_WIDTH:
      return drawLineWidthNode(static_cast<GLineWidthRenderNode const&>(node));
    case RK_LINE_PATTERN:
      return drawLinePatternNode(static_cast<GLinePatternRenderNode const&>(node));
    case RK_COMM_ATTR:
      return drawCommAttrNode(static_cast<GCommAttrRenderNode const&>(node));
    case RK_MATERIAL:
      return drawMaterialNode(static_cast<GMaterialRenderNode const&>(node));
    case RK_MATRIX:
      return drawMatrixNode(static_cast<GMatrixRenderNode const&>(node));
    case RK_CLIPPING:
      return drawClippingNode(static_cast<GClippingRenderNode const&>(node));
    case RK_ZBUFFER_ATTR:
      return drawZBufferAttrNode(static_cast<GZBufferAttrRenderNode const&>(node));
    case RK_STYLE:
      return drawStyleNode(static_cast<GStyleRenderNode const&>(node));
    case RK_CUSTOM_ATTR:
      return drawCustomAttrNode(static_cast<GCustomAttrRenderNode const&>(node));
    case RK_VISI:
      return drawVisiNode(static_cast<GVisiRenderNode const&>(node));
    case RK_TEXT:
      return drawTextNode(static_cast<GTextRenderNode const&>(node));
    case RK_RICH_TEXT:
      return drawRichTextNode(static_cast<GRichTextRenderNode const&>(node));
    case RK_IMAGE:
      return drawImageNode(static_cast<GImageRenderNode const&>(node));
    case RK_IMPOSTER:
      return drawImposterNode(static_cast<GImposterRenderNode const&>(node));
    case RK_DIRECT_CONTEXT:
      return drawDirectContext3DNode(static_cast<GDirectContext3DRenderNode const&>(node));
    case RK_CUSTOM_GEOM:
      return drawCustomGeomNode(static_cast<GCustomGeomRenderNode const&>(node));
    // Geometry kinds without a case share drawGeomNode: an RK_POLYLINE node whose header has
    // RC_GEOMETRY ends up there. Text, images and the other kinds listed above must keep their
    // cases, or they would miss their own handlers. A node without that bit is accepted and
    // ignored.
    default:
      // Brackets have a begin and an end, which only their caller knows.
      return node.header & RC_GEOMETRY ? drawGeomNode(static_cast<GGeomRenderNode const&>(node)) : GRenderOk;
  }
}

GRenderResults GRenderOutput::drawColorNode(GColorRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawLineWidthNode(GLineWidthRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawLinePatternNode(GLinePatternRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawCommAttrNode(GCommAttrRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawMaterialNode(GMaterialRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawMatrixNode(GMatrixRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawClippingNode(GClippingRenderNode const&) { return GRenderOk; }
// The node is copied, so the caller may destroy its own right after the call.
GRenderResults GRenderOutput::drawZBufferAttrNode(GZBufferAttrRenderNode const& node) {
  m_zBufferAttrNode = node;
  return GRenderOk;
}
GRenderResults GRenderOutput::drawStyleNode(GStyleRenderNode const&) { return GRenderOk; }
// The begin and end handlers keep no nesting depth. A derived class that needs to know which
// canvas, viewport, element or group is open has to track it itself.
GRenderResults GRenderOutput::drawCanvasNodeBegin(GCanvasRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawCanvasNodeEnd(GCanvasRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawViewportPassNodeBegin(GViewportPassRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawViewportPassNodeEnd(GViewportPassRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawViewportNodeBegin(GViewportRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawViewportNodeEnd(GViewportRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawElementNodeBegin(GElementRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawElementNodeEnd(GElementRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawGroupNodeBegin(GGroupRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawGroupNodeEnd(GGroupRenderNode const&) { return GRenderOk; }
// GRenderOk is not GRenderHidden, so a caller that asks whether a point is hidden, as the tree
// walker does for the anchors of tags, takes it as visible unless this is overridden.
GRenderResults GRenderOutput::drawVisiNode(GVisiRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawGeomNode(GGeomRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawTextNode(GTextRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawRichTextNode(GRichTextRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawImageNode(GImageRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawImposterNode(GImposterRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawDirectContext3DNode(GDirectContext3DRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawCustomGeomNode(GCustomGeomRenderNode const&) { return GRenderOk; }
GRenderResults GRenderOutput::drawCustomAttrNode(GCustomAttrRenderNode const&) { return GRenderOk; }

// One constant node for each type, built at the first call and kept until the program ends. The
// getters can thus return a reference without a member for each attribute.
template <class Node>
static Node const& getDefaultNode() {
  static Node const node;
  return node;
}

// A derived class that overrides drawColorNode to keep the colour must override this too, or
// readers still get the default. The same holds for the other getters that use getDefaultNode.
GColorRenderNode const& GRenderOutput::getColorNode() const { return getDefaultNode<GColorRenderNode>(); }
GLineWidthRenderNode const& GRenderOutput::getLineWidthNode() const { return getDefaultNode<GLineWidthRenderNode>(); }
GLinePatternRenderNode const& GRenderOutput::getLinePatternNode() const {
  return getDefaultNode<GLinePatternRenderNode>();
}
GCommAttrRenderNode const& GRenderOutput::getCommAttrNode() const { return getDefaultNode<GCommAttrRenderNode>(); }
GMaterialRenderNode const& GRenderOutput::getMaterialNode() const { return getDefaultNode<GMaterialRenderNode>(); }
GClippingRenderNode const& GRenderOutput::getClippingNode() const { return getDefaultNode<GClippingRenderNode>(); }
// Refers to the member itself: a reference held by a caller shows the new values after the next
// drawZBufferAttrNode.
GZBufferAttrRenderNode const& GRenderOutput::getZBufferAttrNode() const { return m_zBufferAttrNode; }
GStyleRenderNode const& GRenderOutput::getStyleNode() const { return getDefaultNode<GStyleRenderNode>(); }

// Null says that there is no such output, so callers have to test the result before they use it.
GOutput* GRenderOutput::output() { return nullptr; }
GOutput* GRenderOutput::solidOutput() { return nullptr; }
uint32_t GRenderOutput::getAuxOperations() const { return 0; }
