// The host's attributes are put back after lines or polygons were drawn on it.
#include "VHLR/printing/GContextVhlr.h"

// A host of this kind gets its own depth settings for what it draws here.
static constexpr int API_WITH_DEPTHS = 3;

static void drawDepthSettings(GContext& host, uint32_t cleared) {
  // This is a copy, so the host keeps its own settings until the changed node is drawn on it.
  GZBufferAttrRenderNode node = host.getZBufferAttrNode();
  node.data[2] = (node.data[2] & ~cleared) | 0x1D80000;
  host.drawZBufferAttrNode(node);
}

// Has to be followed by postDrawLines before preDrawPolygons is called: both save into the same
// members, and the second would overwrite the colour that is to be put back.
void GContextVhlr::preDrawLines() {
  if (!getDrawData()) return;
  m_savedColorNode = m_host->getColorNode();
  m_savedLineWidthNode = m_host->getLineWidthNode();
  m_savedLinePatternNode = m_host->getLinePatternNode();
  m_savedCommAttrNode = m_host->getCommAttrNode();
  // postDrawLines repeats this test, since the depth node is saved only for such a host.
  if (m_host->getAPIType() != API_WITH_DEPTHS) return;
  m_savedZBufferAttrNode = m_host->getZBufferAttrNode();
  drawDepthSettings(*m_host, 0x2270058);
}

void GContextVhlr::postDrawLines() {
  if (!getDrawData()) return;
  m_host->drawColorNode(m_savedColorNode);
  m_host->drawLineWidthNode(m_savedLineWidthNode);
  m_host->drawLinePatternNode(m_savedLinePatternNode);
  m_host->drawCommAttrNode(m_savedCommAttrNode);
  if (m_host->getAPIType() == API_WITH_DEPTHS) m_host->drawZBufferAttrNode(m_savedZBufferAttrNode);
}

void GContextVhlr::preDrawPolygons() {
  if (!getDrawData()) return;
  m_savedColorNode = m_host->getColorNode();
  m_savedCommAttrNode = m_host->getCommAttrNode();
  if (m_host->getAPIType() != API_WITH_DEPTHS) return;
  m_savedZBufferAttrNode = m_host->getZBufferAttrNode();
  // Clears one bit more than for lines, 0x20. Line widths and patterns aren't saved here, so a
  // change to them would outlast the polygons.
  drawDepthSettings(*m_host, 0x2270078);
}

void GContextVhlr::postDrawPolygons() {
  if (!getDrawData()) return;
  m_host->drawColorNode(m_savedColorNode);
  m_host->drawCommAttrNode(m_savedCommAttrNode);
  if (m_host->getAPIType() == API_WITH_DEPTHS) m_host->drawZBufferAttrNode(m_savedZBufferAttrNode);
}
