/*
 * Brings the triangulations of several faces into one structure, makes vertices that coincide
 * stand for one, and writes out a single compact mesh. Triangles hold indices into m_outVertRefs,
 * so a merge redirects one entry there and leaves the triangles alone. Pairs to merge are first
 * gathered into classes, and each class is drawn onto its lowest index. The read-out follows the
 * same references and numbers the vertices that are still active. Both initializers clear the
 * structure, so merging has to come between them and the read-out.
 */
#include "solids/tessellation/TriangulationStructure.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "regions/DisjointIntSets.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "SolidUtils";

Err TriangulationJoiningInfo::addInsertionList(int startOutVertRefIdx, int endOutVertRefIdx,
                                               Arr<int> const* insertionVerts) {
  if (startOutVertRefIdx < 0 || endOutVertRefIdx < 0 || !insertionVerts)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationJoiningInfo::addInsertionList.");
  m_insertionList.append({startOutVertRefIdx, endOutVertRefIdx, *insertionVerts});
  return ERR_SUCCESS;
}

Err TriangulationJoiningInfo::addToMergeList(int outVertRefIdx0, int outVertRefIdx1) {
  // No structure is at hand to give the upper bound, so only negative indices are refused here and
  // mergeOutVertRefs tests the rest. Two equal indices pass, but collectEquivalenceClasses fails
  // on such a pair.
  if (outVertRefIdx0 < 0 || outVertRefIdx1 < 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationJoiningInfo::addToMergeList.");
  int const pair[2] = {outVertRefIdx0, outVertRefIdx1};
  m_mergeList.append(pair);
  return ERR_SUCCESS;
}

void TriangulationStructure::clear() {
  m_faceVerts.clear();
  m_outVertRefs.clear();
  m_triangles.clear();
}

Err TriangulationStructure::initialize(Arr<TriangulationData> const* faceData) {
  clear();
  if (!faceData) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::initialize.");
  int numVerts = 0, numTriangles = 0;
  // Every face is checked before the first is appended, so a bad one leaves the structure empty
  // rather than half filled.
  for (TriangulationData const& data : *faceData) {
    if (data.m_vertexPoints.size() < 3)
      return A_FAIL(ERR_FAILURE, 5, "Expected at least three triangulation vertices for a face.");
    if (data.m_triangleVertIndices.empty()) return A_FAIL(ERR_FAILURE, 5, "No triangles.");
    numVerts += data.m_vertexPoints.size();
    numTriangles += data.m_triangleVertIndices.size();
  }
  m_faceVerts.reserve(faceData->size());
  m_outVertRefs.reserve(numVerts);
  m_triangles.reserve(numTriangles);
  for (TriangulationData const& data : *faceData) appendFace(data);
  return ERR_SUCCESS;
}

Err TriangulationStructure::initializeOneFaceStructure(TriangulationData const* faceData) {
  clear();
  if (!faceData)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::initializeOneFaceStructure.");
  if (faceData->m_vertexPoints.size() < 3 || faceData->m_triangleVertIndices.empty())
    return A_FAIL(ERR_FAILURE, 5, "Expected at least three triangulation vertices and at least one triangle.");
  appendFace(*faceData);
  return ERR_SUCCESS;
}

void TriangulationStructure::appendFace(TriangulationData const& data) {
  // Both are read before anything is appended, which makes firstVert the global index of this
  // face's vertex 0. After one face of 4 vertices the next gets firstVert 4, and its triangle {0,
  // 2, 1} is stored as {4, 6, 5}.
  int const faceIdx = m_faceVerts.size(), firstVert = m_outVertRefs.size();
  Arr<TriangulationVertex>& verts = m_faceVerts.extend();
  verts.reserve(data.m_vertexPoints.size());
  for (int i = 0; i < data.m_vertexPoints.size(); ++i) {
    verts.append({data.m_vertexPoints[i], true});
    m_outVertRefs.append({faceIdx, i, false});
  }
  for (int const(&corners)[3] : data.m_triangleVertIndices)
    m_triangles.append({{corners[0] + firstVert, corners[1] + firstVert, corners[2] + firstVert}, true});
}

XYZ TriangulationStructure::getOutVertRefPosition(int outVertRefIdx) const {
  if (!isOutVertRefIdx(outVertRefIdx))
    return A_FAIL(XYZ(), 8, "Invalid input for TriangulationStructure::getOutVertRefPosition.");
  // After a merge the reference names the target's vertex, so a merged index gives the target's
  // position.
  OutVertRef const& ref = m_outVertRefs[outVertRefIdx];
  return m_faceVerts[ref.m_faceIdx][ref.m_outVIdxForFace].m_position;
}

Err collectEquivalenceClasses(Arr<int[2]> const* pairs, OwnerArr<crs::Set<int>>* classes) {
  if (classes) classes->clear();
  if (!pairs || !classes) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for collectEquivalenceClasses.");
  if (pairs->empty()) return ERR_SUCCESS;
  // The values in use set the range of the disjoint sets: pairs {2, 5}, {5, 9} and {3, 4} give the
  // range 2 to 9 and the classes {2, 5, 9} and {3, 4}.
  int minVal = (*pairs)[0][0], maxVal = minVal;
  for (int const(&pair)[2] : *pairs) {
    if (pair[0] == pair[1])
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for collectEquivalenceClasses: curPair[0] == curPair[1].");
    minVal = std::min({minVal, pair[0], pair[1]});
    maxVal = std::max({maxVal, pair[0], pair[1]});
  }
  DisjointIntSets sets(minVal, maxVal);
  for (int const(&pair)[2] : *pairs) sets.makeUnion(pair[0], pair[1]);
  sets.getAllSets(*classes, DisjointIntSets::UnionSetsOnly);
  return ERR_SUCCESS;
}

Err TriangulationStructure::mergeVertices(Arr<int[2]> const* mergeList) {
  if (!mergeList) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::mergeVertices.");
  OwnerArr<crs::Set<int>> classes;
  if (collectEquivalenceClasses(mergeList, &classes))
    return A_FAIL(ERR_FAILURE, 8, "collectEquivalenceClasses failed in solid faceting.");
  for (int i = 0; i < classes.size(); ++i) {
    crs::Set<int> const& same = *classes[i];
    // The set runs in ascending order, so this is the lowest index. In {2, 5, 9} first 5 and then
    // 9 are redirected to the vertex of 2.
    int const target = *same.begin();
    if (target < 0) {
      return A_FAIL(ERR_FAILURE, 8,
                    "Inconsistency in TriangulationStructure::mergeVertices: targetOutVertRefIdx is invalid.");
    }
    for (auto other = std::next(same.begin()); other != same.end(); ++other)
      if (mergeOutVertRefs(*other, target)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err TriangulationStructure::mergeOutVertRefs(int outVertRefIdxToMerge, int targetOutVertRefIdx) {
  if (!isOutVertRefIdx(outVertRefIdxToMerge) || !isOutVertRefIdx(targetOutVertRefIdx))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::mergeOutVertRefs.");
  OutVertRef& merged = m_outVertRefs[outVertRefIdxToMerge];
  OutVertRef& target = m_outVertRefs[targetOutVertRefIdx];
  // References merged into a target do not follow it when it moves. If 5 went into 2 and 2 then
  // into 1, 5 would still name the vertex of 2, by then inactive, and the read-out would find no
  // index for it.
  if (merged.m_isMergeTarget) return A_FAIL(ERR_FAILURE, 8, "Merging a vertex that was a merge target.");
  if (s_dbgDrawSolidFaceting) {
    (void)dbgDrawPoint(getOutVertRefPosition(outVertRefIdxToMerge));
    (void)dbgDrawPoint(getOutVertRefPosition(targetOutVertRefIdx));
  }
  // This has to come before the reference is overwritten, since afterwards it would switch off the
  // target's vertex.
  m_faceVerts[merged.m_faceIdx][merged.m_outVIdxForFace].m_active = false;
  merged.m_faceIdx = target.m_faceIdx;
  merged.m_outVIdxForFace = target.m_outVIdxForFace;
  target.m_isMergeTarget = true;
  return ERR_SUCCESS;
}

Err TriangulationStructure::getTriangulationData(TriangulationData* out) const {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::getTriangulationData.");
  out->m_vertexPoints.clear();
  out->m_triangleVertIndices.clear();

  // Indexed by face and by the vertex's place in that face. With two faces of three vertices,
  // where vertex 0 of the second was merged away, the rows are 0, 1, 2 and -1, 3, 4.
  Arr<Arr<int>> newIndices(m_faceVerts.size());  // -1: inactive
  for (int face = 0; face < m_faceVerts.size(); ++face) {
    newIndices[face].reserve(m_faceVerts[face].size());
    for (TriangulationVertex const& vert : m_faceVerts[face]) {
      newIndices[face].append(vert.m_active ? out->m_vertexPoints.size() : -1);
      if (vert.m_active) out->m_vertexPoints.append(vert.m_position);
    }
  }
  if (out->m_vertexPoints.size() < 3) return A_FAIL(ERR_FAILURE, 8, "Expected at least three triangulation vertices.");

  out->m_triangleVertIndices.reserve(m_triangles.size());
  for (TriangulationTriangle const& triangle : m_triangles) {
    if (!triangle.m_active) continue;
    int corners[3];
    for (int k = 0; k < 3; ++k) {
      if (!isOutVertRefIdx(triangle.m_outVertRefIdx[k]))
        return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: outVertRefIdx is out of range.");
      OutVertRef const& ref = m_outVertRefs[triangle.m_outVertRefIdx[k]];
      corners[k] = newIndices[ref.m_faceIdx][ref.m_outVIdxForFace];
      // A merged corner arrives here at its target's vertex, which is active, so -1 means that a
      // reference was left on a vertex that has been switched off.
      if (corners[k] < 0)
        return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: activeVertIdx is out of range.");
    }
    out->m_triangleVertIndices.append(corners);
  }
  return out->m_triangleVertIndices.empty() ? A_FAIL(ERR_FAILURE, 5, "No triangles.") : ERR_SUCCESS;
}
