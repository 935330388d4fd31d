// Attributes go to the host first. Those that lines and faces take over are kept.
#include "VHLR/printing/GContextVhlr.h"
#include "pictor/draw/GView.h"

// Every method here passes its node to the host and, except for matrices, keeps it in m_crInfo,
// where getColorNode and its like find it for createLineAttr and createPolymeshAttr.
GRenderResults GContextVhlr::drawColorNode(GColorRenderNode const& node) {
  m_host->drawColorNode(node);
  m_crInfo.colorNode() = node;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawLineWidthNode(GLineWidthRenderNode const& node) {
  bool const isModelLength = (node.header & RF_WIDTH_IS_MODEL_LENGTH) != 0;
  // A model length is divided by the view scale: a width of 50 at scale 100 becomes 0.5. The host
  // and m_crInfo get the same converted node, so createLineAttr can take over the width without
  // knowing the flag.
  GLineWidthRenderNode const onPage =
      isModelLength ? GLineWidthRenderNode(float(node.width / getGView()->getScale())) : node;
  m_host->drawLineWidthNode(onPage);
  m_crInfo.lineWidthNode() = onPage;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawLinePatternNode(GLinePatternRenderNode const& node) {
  m_host->drawLinePatternNode(node);
  GLinePatternRenderNode& kept = m_crInfo.linePatternNode();
  // The id alone tells patterns apart; the dashes aren't compared. While it stays the same, the
  // lines go on sharing one GLinePatternVhlr.
  if (node.id == kept.id) return GRenderOk;
  kept = node;
  m_crLinePattern = nullptr;
  // An id of -1 means no pattern: m_crLinePattern stays null, and createLineAttr hands that null
  // on.
  if (node.id == -1) {
    kept.dashes.clear();
    return GRenderOk;
  }
  m_crLinePattern = new GLinePatternVhlr;
  m_crLinePattern->m_code = node.id;
  m_crLinePattern->m_dashes = node.dashes;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawCommAttrNode(GCommAttrRenderNode const& node) {
  m_host->drawCommAttrNode(node);
  m_crInfo.commAttrNode() = node;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawMaterialNode(GMaterialRenderNode const& node) {
  m_host->drawMaterialNode(node);
  m_crInfo.materialNode() = node;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawMatrixNode(GMatrixRenderNode const& node) {
  m_host->drawMatrixNode(node);
  return GRenderOk;
}

GRenderResults GContextVhlr::drawClippingNode(GClippingRenderNode const& node) {
  m_host->drawClippingNode(node);
  m_crInfo.clippingNode() = node;
  return GRenderOk;
}

GRenderResults GContextVhlr::drawStyleNode(GStyleRenderNode const& node) {
  m_host->drawStyleNode(node);
  m_crInfo.styleNode() = node;
  return GRenderOk;
}
