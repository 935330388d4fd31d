// What marks the nodes of texts for the host.
#pragma once

#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

inline void clearCarriedBitOfEdges(GFace const& face) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge* edge : LoopEdges(*loop)) edge->setFlag(GF_CARRIED_9, false);
}
