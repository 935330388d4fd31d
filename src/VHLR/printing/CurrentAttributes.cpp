// The state of the draw context as the attributes of what is drawn next.
#include "VHLR/printing/GContextVhlr.h"
#include "pictor/nodes/brep/GFace.h"

// A hidden style.
static constexpr int SHOWS_THROUGH_OWN_ELEMENT = 1;

RefPtr<GLineAttrVhlr> GContextVhlr::getOrCreateLineAttr() {
  if (m_crLineAttr) return m_crLineAttr;
  bool const isFilling = m_crLineType == VhlrLineFaceFilling;
  RefPtr<GLineAttrVhlr> const attr = createLineAttr(isFilling ? m_solidLinePattern.get() : m_crLinePattern.get());
  // Only these come in crowds, and what ends them or changes their state drops the attribute.
  if (isFilling || m_crLineType == VhlrLinePolymesh) m_crLineAttr = attr;
  return attr;
}

RefPtr<GLineAttrVhlr> GContextVhlr::createLineAttr(GLinePatternVhlr* pattern, bool isCoveredByOwnFace) const {
  RefPtr<GLineAttrVhlr> const attr(new GLineAttrVhlr(m_crElementAttr.get()));
  GStyleRenderNode const& style = getStyleNode();
  // A face never hides the lines that have its id. Those of a bent one may lie behind it, as the far rim of a tube. Lines
  // that show through their own element keep the id: only the outlines of faces hide them.
  bool const isOnBentFace =
      (m_crLineType == VhlrLineEdge || m_crLineType == VhlrLineFaceFilling) && m_crFace && !m_crFace->isPlanar();
  attr->m_faceId = (isOnBentFace || isCoveredByOwnFace) && style.style != SHOWS_THROUGH_OWN_ELEMENT ? 0 : m_crFaceId;
  attr->m_entityNumber = getNumEnt();
  attr->m_object = topRenderObject();
  attr->m_pattern = pattern;
  attr->m_color = getColorNode().color;
  attr->m_width = getLineWidthNode().width;
  attr->m_style = style.style;
  attr->m_flags = m_crLineType;
  if (style.flags & GStyleRenderNode::SF_EXCLUDED) attr->m_flags |= GLineAttrVhlr::LF_EXCLUDED;
  if (m_horizon) attr->m_flags |= GLineAttrVhlr::LF_HORIZON;
  return attr;
}

RefPtr<GPolymeshAttrVhlr> GContextVhlr::createPolymeshAttr() const {
  RefPtr<GPolymeshAttrVhlr> const attr(new GPolymeshAttrVhlr(m_crElementAttr.get()));
  GStyleRenderNode const& style = getStyleNode();
  attr->m_faceId = m_crFaceId;
  attr->m_entityNumber = getNumEnt();
  attr->m_color = getColorNode().color | (m_forceTransparent ? ~COLOR_MASK : 0);
  if (m_forceTransparent) attr->m_flags |= GPolymeshAttrVhlr::PF_FILLED;
  attr->m_isCutFace = m_crFace && m_crFace->m_cutType >= GFace::CT_FrontCut && m_crFace->m_cutType <= GFace::CT_SideCut;
  if (style.flags & GStyleRenderNode::SF_FACE_STYLE) attr->m_flags |= GPolymeshAttrVhlr::PF_FACE_STYLE;
  if (style.flags & GStyleRenderNode::SF_KEEP_BACKGROUND) attr->m_flags |= GPolymeshAttrVhlr::PF_KEEP_BACKGROUND;
  return attr;
}
