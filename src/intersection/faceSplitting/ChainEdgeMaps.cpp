/*
 * Links chains with the edges made from them, in both directions, and counts how often edges are
 * used. The lookups return null, or zero for a count, when nothing is known.
 */
#include "intersection/faceSplitting/ChainEdgeMaps.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FaceInt";

Err associateChainWithEdges(ChainEdgeMaps* maps, PreEdgeChain const* chain, Arr<Edge*>* edges) {
  // The chain is entered before its edges, so when a later edge is null or already taken, the
  // chain and the edges before it stay in the maps.
  if (!maps->m_chainToEdges.emplace(chain, edges).second) return ERR_FAILURE;
  for (Edge const* edge : *edges) {
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    if (associateEdgeWithChain(maps, edge, chain)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err associateEdgeWithChain(ChainEdgeMaps* maps, Edge const* edge, PreEdgeChain const* chain) {
  return maps->m_edgeToChain.emplace(edge, chain).second ? ERR_SUCCESS : ERR_FAILURE;
}

PreEdgeChain const* getAssociatedChain(ChainEdgeMaps const* maps, Edge const* edge) {
  if (!maps || !edge) return A_FAIL(nullptr, 5, "Bad input to getAssociatedChain.");
  auto const it = maps->m_edgeToChain.find(edge);
  return it == maps->m_edgeToChain.end() ? nullptr : it->second;
}

Arr<Edge*>* getAssociatedEdgeArr(ChainEdgeMaps const* maps, PreEdgeChain const* chain) {
  if (!maps || !chain) return A_FAIL(nullptr, 5, "Bad input to getAssociatedEdgeArr.");
  auto const it = maps->m_chainToEdges.find(chain);
  return it == maps->m_chainToEdges.end() ? nullptr : it->second;
}

int getEdgeUseCount(crs::Map<Edge const*, int> const& uses, Edge const* edge) {
  // Uses find, so asking about an unknown edge adds no entry.
  auto const it = uses.find(edge);
  return it == uses.end() ? 0 : it->second;
}

// A missing entry starts at zero, so the first call gives 1.
void incrementEdgeUseCount(crs::Map<Edge const*, int>& uses, Edge const* edge) { ++uses[edge]; }
