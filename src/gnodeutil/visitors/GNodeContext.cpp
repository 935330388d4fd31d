/*
 * Derives the styles at a node from its parent's context and the node itself.
 */
#include "gnodeutil/visitors/GNodeContext.h"

#include "pictor/nodes/brep/GFace.h"

GNodeContext::GNodeContext(GNodeContext const& parent, GNode const& node)
    : m_gStyleId(parent.m_gStyleId), m_bRepGStyleId(parent.m_bRepGStyleId) {
  GNodeType const type = node.getGNodeType();
  // Comes before the node's own style, which can still replace the body's.
  if (type == GNT_EDGE || type == GNT_FACE) m_gStyleId = m_bRepGStyleId;
  if (node.getGStyleId() != -1) m_gStyleId = node.getGStyleId();
  if (type == GNT_BREP) {
    m_bRepGStyleId = m_gStyleId;
  } else if (type == GNT_FACE) {
    m_materialId = static_cast<GFace const&>(node).getRenderStyleId();
  }
}
