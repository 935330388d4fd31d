/*
 * Removes the singular sides from a face's boundary records first, which yields a table from old
 * to new boundary points. With it the vertices are renumbered, and those that land on the same
 * corner become one. The triangles come last, since they need the new vertex numbers. Everything
 * is changed in place, and the vertex infos and vertex points must run parallel.
 */
#include "solids/tessellation/JoinVerticesAtTips.h"

#include <vector>

#include "solids/tessellation/TriangulationStructure.h"
#include "topology/faceting/FacetingInfo.h"

namespace {

// Returns the new index of each given point. Those along a side that goes get that of the corner behind it.
std::vector<int> removeTipPnts(TriInputBndInfo& bndInfo) {
  Arr<TriInputEdgeSegOnFace>& segs = bndInfo.m_triInputEdgeSegsOnFace;
  std::vector<int> newIndices(segs.size());
  int numKept = 0, first = 0;
  for (int& numPnts : bndInfo.m_numPntsInLoop) {
    int const firstKept = numKept, end = first + numPnts;
    for (int i = first; i < end; ++i) {
      newIndices[i] = numKept;
      // Compacts in place; numKept never gets ahead of i, so no unread entry is overwritten.
      if (!segs[i].m_bIsSingularEdge) segs[numKept++] = segs[i];
    }
    // In a first loop of four points with the last side singular, point 3 gets 3, one past the
    // kept ones, and is turned back to 0.
    for (int i = first; i < end; ++i)
      if (newIndices[i] == numKept) newIndices[i] = firstKept;  // the corner where the loop began
    numPnts = numKept - firstKept;
    first = end;
  }
  segs.resize(numKept);
  return newIndices;
}

}

void joinVerticesAtTips(FacetingInfo& info, TriangulationData& data) {
  std::vector<int> const newPnts = removeTipPnts(info.m_bndInfo);
  std::vector<int> vertAtPnt(newPnts.size(), -1), newVerts;
  int numKept = 0;
  for (int i = 0; i < info.m_vertexInfos.size(); ++i) {
    FacetingVertexInfo vert = info.m_vertexInfos[i];
    int* known = nullptr;
    if (vert.m_kind != FacetingVertexInfo::OTHER_POINT) {
      vert.m_prevOrigVertIdx = newPnts[vert.m_prevOrigVertIdx];
      vert.m_nextOrigVertIdx = newPnts[vert.m_nextOrigVertIdx];
      // Both ends of the vertex's side are now one corner, so its place between them no longer
      // matters.
      if (vert.m_prevOrigVertIdx == vert.m_nextOrigVertIdx) vert.m_param = 0;
      if (vert.m_param < DOUBLE_EPS) known = &vertAtPnt[vert.m_prevOrigVertIdx];
      if (vert.m_param > 1 - DOUBLE_EPS) known = &vertAtPnt[vert.m_nextOrigVertIdx];
    }
    if (known && *known >= 0) {
      newVerts.push_back(*known);
      continue;
    }
    if (known) *known = numKept;
    newVerts.push_back(numKept);
    info.m_vertexInfos[numKept] = vert;
    data.m_vertexPoints[numKept++] = data.m_vertexPoints[i];
  }
  info.m_vertexInfos.resize(numKept);
  data.m_vertexPoints.resize(numKept);

  Arr<int[3]> triangles;
  for (int const(&corners)[3] : data.m_triangleVertIndices) {
    int const joined[3] = {newVerts[corners[0]], newVerts[corners[1]], newVerts[corners[2]]};
    // A triangle with two corners in one vertex has no area left.
    if (joined[0] != joined[1] && joined[1] != joined[2] && joined[2] != joined[0]) triangles.append(joined);
  }
  data.m_triangleVertIndices = std::move(triangles);
}
