#include "geomops/compare/EdgeIvl.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/GEdge.h"

static char const A_SOURCE[] = "GeometryComparison";

EdgeIvl::EdgeIvl(GEdge const* edge) {
  if (!edge) {
    A_WARN(5, "Invalid input for EdgeIvl constructor.");
  } else if (edge->numPnts() < 2) {
    A_WARN(8, "Invalid edge.");
  } else {
    m_startPnt = edge->m_first;
    m_endPnt = edge->m_last;
  }
}

Err consolidateEdgeIvls(Arr<EdgeIvl>* ivls, int* numIvls) {
  if (numIvls) *numIvls = 0;
  if (!ivls) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for consolidateEdgeIvls.");
  std::stable_sort(ivls->begin(), ivls->end());
  int numKept = 0;
  for (EdgeIvl const& next : *ivls) {
    EdgeIvl* const last = numKept ? &(*ivls)[numKept - 1] : nullptr;
    if (!last || last->m_endParam < next.m_startParam - DOUBLE_EPS) {
      (*ivls)[numKept++] = next;
    } else if (last->m_endParam <= next.m_endParam) {
      last->m_endParam = next.m_endParam;
      last->m_endPnt = next.m_endPnt;
    }
  }
  ivls->resize(numKept);
  if (numIvls) *numIvls = numKept;
  return ERR_SUCCESS;
}
