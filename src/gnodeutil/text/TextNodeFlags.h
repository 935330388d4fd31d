// What marks the nodes of texts for the host.
#pragma once

#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

constexpr uint32_t CARRIED_BIT_9 = 0x200;  // of the node's flag word; only handed on

inline void clearCarriedBitOfEdges(GFace const& face) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge* edge : LoopEdges(*loop)) edge->setFlag(CARRIED_BIT_9, false);
}
