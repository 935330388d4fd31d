#include "intersection/faceSurface/FaceSurfXSeg.h"

#include <algorithm>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Crash.h"

static char const A_SOURCE[] = "FaceInt";

void FaceSurfXSeg::flip() {
  std::swap(m_pntsOnEdge[0], m_pntsOnEdge[1]);
  std::reverse(m_edgePnts.begin(), m_edgePnts.end());
}

PntOnEdge const& FaceSurfXSeg::getPntOnEdge(int i) const {
  A_REQUIRE(i == 0 || i == 1, m_pntsOnEdge[0]);
  return m_pntsOnEdge[i];
}

void FaceSurfXSeg::dump(ADumpContext& context) const {
  context.printf("FaceSurfXSeg with %d EdgePnts, tag=%d, is3DArc=%d\n", m_edgePnts.size(), m_tag, m_is3DArc ? 1 : 0);
  context.printf("   [0] =");
  m_pntsOnEdge[0].dump(context);
  context.printf("   [1] =");
  m_pntsOnEdge[1].dump(context);
  context.printf("m_bOriented = %s\n", m_bOriented ? "true" : "false");
}
