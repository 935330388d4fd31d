#include "topology/faceting/SingularEdgeInfo.h"

#include <algorithm>

#include "Triangulation/faces/DomainMap.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faceting/FacetingInfo.h"

static char const A_SOURCE[] = "Face";

namespace {

bool isAmong(Arr<double> const& values, double value) {
  return std::any_of(values.begin(), values.end(), [&](double v) { return almostEqual(v, value); });
}

// Marks the points along lines that the map draws together, and takes them off the counts of their loops.
Err markSingularPnts(Arr<double> const singularCoords[2], Arr<int>& pntsPerLoop, TriInputBndInfo& bndInfo,
                     Arr<bool>* isSingular) {
  Arr<TriInputEdgeSegOnFace> const& segs = bndInfo.m_triInputEdgeSegsOnFace;
  int index = 0;
  for (int loop = 0; loop < pntsPerLoop.size(); ++loop) {
    TriInputEdgeSegOnFace const* line = nullptr;  // known to be singular
    for (int const end = index + pntsPerLoop[loop]; index < end; ++index) {
      if (index >= segs.size()) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in removeSingularEdgeInfo.");
      TriInputEdgeSegOnFace const& seg = segs[index];
      if (!seg.m_bIsSingularEdge) {
        line = nullptr;
        continue;
      }
      if (!line || line->m_isoDir != seg.m_isoDir || !almostEqual(line->m_isoValue, seg.m_isoValue)) {
        if (!isAmong(singularCoords[seg.m_isoDir == 0 ? 0 : 1], seg.m_isoValue)) {
          return A_FAIL(ERR_FAILURE, 5,
                        "Surface singularity does not match DomainMap singularities; not handled by "
                        "removeSingularEdgeInfo.");
        }
        line = &seg;
      }
      (*isSingular)[index] = true;
      --pntsPerLoop[loop];
      --bndInfo.m_numPntsInLoop[loop];
    }
  }
  if (index != segs.size()) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in removeSingularEdgeInfo.");
  return ERR_SUCCESS;
}

// Returns how many went.
int removeMarked(Arr<bool> const& isMarked, Arr<double[2]>& uvs, Arr<TriInputEdgeSegOnFace>& segs) {
  int numKept = 0;
  for (int i = 0; i < isMarked.size(); ++i) {
    if (isMarked[i]) continue;
    uvs[numKept][0] = uvs[i][0];
    uvs[numKept][1] = uvs[i][1];
    segs[numKept++] = segs[i];
  }
  uvs.resize(numKept);
  segs.resize(numKept);
  return isMarked.size() - numKept;
}

}

Err removeSingularEdgeInfo(DomainMap const* map, Arr<int>& pntsPerLoop, Arr<double[2]>& uvs, TriInputBndInfo* bndInfo) {
  if (!map || map->getDomainMapType() != DOMAIN_MAP_QUADRATIC || pntsPerLoop.empty() || !bndInfo)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for removeSingularEdgeInfo.");
  Arr<double> singularCoords[2];
  if (map->getSingularCoords(&singularCoords[0], &singularCoords[1])) return ERR_FAILURE;
  if (singularCoords[0].empty() && singularCoords[1].empty()) return ERR_SUCCESS;

  int numPnts, numLoops;
  if (TriInputBndInfo::getNumVertsInTriInputBndInfo(bndInfo, &numPnts, &numLoops, /*check=*/true)) return ERR_FAILURE;
  if (numLoops != pntsPerLoop.size() || bndInfo->m_triInputEdgeSegsOnFace.size() != numPnts || uvs.size() != numPnts)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for removeSingularEdgeInfo.");

  Arr<bool> isSingular(numPnts);
  if (Err err = markSingularPnts(singularCoords, pntsPerLoop, *bndInfo, &isSingular)) return err;
  int const numRemoved = removeMarked(isSingular, uvs, bndInfo->m_triInputEdgeSegsOnFace);

  int numLeft;
  if (TriInputBndInfo::getNumVertsInTriInputBndInfo(bndInfo, &numLeft, &numLoops, /*check=*/true)) return ERR_FAILURE;
  if (numLeft != numPnts - numRemoved || numLoops != pntsPerLoop.size())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in removeSingularEdgeInfo.");
  return ERR_SUCCESS;
}
