// Drawing for debugging.

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/tessellation/TriangulationStructure.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "SolidUtils";

bool s_dbgDrawSolidFaceting = false;

void TriangulationStructure::debugDrawTriangle(int triIdx) const {
  if (triIdx < 0 || triIdx >= m_triangles.size() || !m_triangles[triIdx].m_active) {
    A_WARN(8, "Invalid input for TriangulationStructure::debugDrawTriangle: null or inactive triangle.");
    return;
  }
  int const* const corners = m_triangles[triIdx].m_outVertRefIdx;
  for (int k = 0; k < 3; ++k) {
    XYZ const from = getOutVertRefPosition(corners[k]), to = getOutVertRefPosition(corners[(k + 1) % 3]);
    (void)dbgDrawPoint(from);
    GLine const side(from, to);
    (void)dbgDrawGNode(&side);
  }
}

void TriangulationStructure::debugDrawVertexInsertionsForOneSeg(InsertionSegment const* segment) const {
  if (!segment || !isOutVertRefIdx(segment->m_startOutVertRefIdx) || !isOutVertRefIdx(segment->m_endOutVertRefIdx) ||
      segment->m_insertionVerts.empty()) {
    A_WARN(8, "Invalid input for TriangulationStructure::debugDrawVertexInsertionsForOneSeg.");
    return;
  }
  (void)dbgDrawPoint(getOutVertRefPosition(segment->m_startOutVertRefIdx));
  (void)dbgDrawPoint(getOutVertRefPosition(segment->m_endOutVertRefIdx));
  for (int const vert : segment->m_insertionVerts) (void)dbgDrawPoint(getOutVertRefPosition(vert));
}

void TriangulationStructure::debugDrawTriangulationJoiningInfo(TriangulationJoiningInfo const* joiningInfo) const {
  if (!joiningInfo) {
    A_WARN(8, "Invalid input for TriangulationStructure::debugDrawTriangulationJoiningInfo");
    return;
  }
  for (int const(&pair)[2] : joiningInfo->m_mergeList)
    for (int const vert : pair) (void)dbgDrawPoint(getOutVertRefPosition(vert));
  for (InsertionSegment const& segment : joiningInfo->m_insertionList) debugDrawVertexInsertionsForOneSeg(&segment);
}
