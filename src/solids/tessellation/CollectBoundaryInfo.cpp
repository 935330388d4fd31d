// How many pieces each edge was cut into, as the faces on its two sides saw it. They can only be joined where these agree.

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "solids/tessellation/FacetSolidOrShellHelper.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SolidUtils";

Err FacetSolidOrShellHelper::collectBoundaryInfo() {
  for (int i = 0; i < m_faceArr.size(); ++i)
    if (Err err = collectBoundaryOfFace(i)) return err;
  for (auto& [edge, segments] : m_edgeSegments) {
    auto const& counts = segments.m_counts;
    for (int side = 0; side < 2; ++side) {
      Face const* const face = edge->getFace(side);
      if (!face || counts[side] >= 0) continue;
      if (std::find(m_faceArr.begin(), m_faceArr.end(), face) == m_faceArr.end())
        return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: pFace was not found in m_faceToFaceIdxMap.");
      return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: edgeSegCount was not set.");
    }
    if (edge->getFace(0) && edge->getFace(1) && counts[0] != counts[1]) {
      return A_FAIL(ERR_FAILURE, 8,
                    "Solid faceting: edgeSegCounts differ for the two sides of an edge; aborting solid faceting.");
    }
    segments.m_first = m_numSegments;
    m_numSegments += std::max(counts[0], counts[1]);
  }
  return ERR_SUCCESS;
}

Err FacetSolidOrShellHelper::collectBoundaryOfFace(int faceIdx) {
  FacetingInfo const& info = m_faceFacetingInfos[faceIdx];
  if (info.m_vertexInfos.size() != getOutVertRefCountForFace(faceIdx)) {
    return A_FAIL(ERR_FAILURE, 8,
                  "Invalid faceting information for solid faceting: fewer than three vertices in output triangulation, "
                  "or mismatched vertex counts.");
  }
  TriInputEdgeSegOnFace const* segs = info.m_bndInfo.m_triInputEdgeSegsOnFace.data();
  for (int const numSegs : info.m_bndInfo.m_numPntsInLoop) {
    if (Err err = countSegmentsOfLoop(m_faceArr[faceIdx], segs, numSegs)) return err;
    segs += numSegs;
  }
  return ERR_SUCCESS;
}

// Of an edge that comes up more than once on one side, the last run counts.
Err FacetSolidOrShellHelper::countSegmentsOfLoop(Face const* face, TriInputEdgeSegOnFace const* segs, int numSegs) {
  int runStart = 0;
  for (int i = 0; i < numSegs; ++i) {
    TriInputEdgeSegOnFace const& seg = segs[i];
    if (seg.m_pEdge) {
      int const side = seg.m_pEdge->getSide(face);
      if (side < 0) return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: edge does not lie on face.");
      if (side != seg.m_faceIdx) {
        return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: triInputEdgeSegOnFace.m_faceIdx != faceIdx.");
      }
    } else if (!seg.m_bIsSingularEdge) {
      return A_FAIL(ERR_FAILURE, 8, "Null edge in solid faceting.");
    }
    if (i + 1 < numSegs && segs[i + 1].m_pEdge == seg.m_pEdge) continue;
    if (seg.m_pEdge) m_edgeSegments[seg.m_pEdge].m_counts[seg.m_faceIdx] = i + 1 - runStart;
    runStart = i + 1;
  }
  return ERR_SUCCESS;
}
