// Which edges were made from which chain, and how often each has been walked.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
struct PreEdgeChain;

struct ChainEdgeMaps {
  crs::Map<Edge const*, PreEdgeChain const*> m_edgeToChain;
  crs::Map<PreEdgeChain const*, Arr<Edge*>*> m_chainToEdges;  // in the order of the chain; not owned
};

// A chain, or an edge, that is known already is a failure.
Err associateChainWithEdges(ChainEdgeMaps* maps, PreEdgeChain const* chain, Arr<Edge*>* edges);
Err associateEdgeWithChain(ChainEdgeMaps* maps, Edge const* edge, PreEdgeChain const* chain);
// Null when there is none.
PreEdgeChain const* getAssociatedChain(ChainEdgeMaps const* maps, Edge const* edge);
Arr<Edge*>* getAssociatedEdgeArr(ChainEdgeMaps const* maps, PreEdgeChain const* chain);

int getEdgeUseCount(crs::Map<Edge const*, int> const& uses, Edge const* edge);
void incrementEdgeUseCount(crs::Map<Edge const*, int>& uses, Edge const* edge);
