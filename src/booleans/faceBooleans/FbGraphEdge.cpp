/*
 * Numbers graph edges and puts the points of an edge in order of their parameter on it. A point
 * has one parameter for each edge through it, and the comparator sees nothing but two points, so
 * sortPoints() lends every point the edge in question through m_pSortEdge and takes it back
 * afterwards.
 */
#include "booleans/faceBooleans/FbGraphEdge.h"

#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/VecArithmetic.h"
#include "booleans/faceBooleans/FaceBooleanController.h"

static char const A_SOURCE[] = "FaceBooleanOps";

FbGraphEdge::FbGraphEdge(Edge* edge, int operand)
    : m_pEdge(edge), m_nGeom(operand), m_id(getThreadLocalDataForFaceBooleanOps()->m_nextGraphEdgeId++) {}

Arr<FbGraphPoint*> const& FbGraphEdge::sortPoints() {
  for (FbGraphPoint* pnt : m_points) pnt->m_pSortEdge = this;
  // Stable, so points whose parameters are almost equal stay in the order they had.
  stableInsertionSort(m_points.begin(), m_points.end(),
                      [](FbGraphPoint const* a, FbGraphPoint const* b) { return comparePointParams(a, b) < 0; });
  for (FbGraphPoint* pnt : m_points) pnt->m_pSortEdge = nullptr;
  return m_points;
}

int FbGraphEdge::comparePointParams(FbGraphPoint const* a, FbGraphPoint const* b) {
  constexpr int NO_ANSWER = -99;
  if (!a || !b) return A_FAIL(NO_ANSWER, 5, "Unexpectedly a FbGraphPoint* is missing in FGE::comparePointParams().");
  if (!a->m_pSortEdge) return A_FAIL(NO_ANSWER, 5, "Unexpectedly, no pGe.");
  auto const paramA = a->m_edgeParams.find(a->m_pSortEdge), paramB = b->m_edgeParams.find(a->m_pSortEdge);
  if (paramA == a->m_edgeParams.end() || paramB == b->m_edgeParams.end())
    return A_FAIL(NO_ANSWER, 5, "Unexpectedly a point is missing an edge in FGE::comparePointParams().");
  if (almostEqual(paramA->second, paramB->second)) return 0;
  return paramA->second < paramB->second ? -1 : 1;
}
