/*
 * Empties the records that tie a faceting to its boundary points, and counts those points over all
 * loops.
 */
#include "topology/faceting/FacetingInfo.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Face";

void TriInputBndInfo::clear() {
  m_numPntsInLoop.clear();
  m_triInputEdgeSegsOnFace.clear();
  m_hasArtificialEdgeSegs = m_hasTips = false;
}

Err TriInputBndInfo::getNumVertsInTriInputBndInfo(TriInputBndInfo const* bndInfo, int* numVerts, int* numLoops,
                                                  bool check) {
  if (numVerts) *numVerts = 0;
  if (numLoops) *numLoops = 0;
  if (!bndInfo || !numVerts)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for TriInputBndInfo::getNumVertsInTriInputBndInfo.");
  // Segments belong to points, so they cannot exist without loops.
  if (check && bndInfo->m_numPntsInLoop.empty() && !bndInfo->m_triInputEdgeSegsOnFace.empty()) return ERR_FAILURE;
  int sum = 0;
  for (int const numPnts : bndInfo->m_numPntsInLoop) {
    // The total stays in sum until all loops pass: with loops of 4 and 2 points, the checked call
    // fails and numVerts remains 0.
    if (check && numPnts < 3) return ERR_FAILURE;
    sum += numPnts;
  }
  *numVerts = sum;
  if (numLoops) *numLoops = bndInfo->m_numPntsInLoop.size();
  return ERR_SUCCESS;
}

void FacetingInfo::clear() {
  m_hasVertexInfos = false;
  m_vertexInfos.clear();
  m_bndInfo.clear();
}
