#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"

#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "Edge";

EdgeProjectPntCurveCacheInfo::EdgeProjectPntCurveCacheInfo() = default;
EdgeProjectPntCurveCacheInfo::EdgeProjectPntCurveCacheInfo(EdgeProjectPntCurveCacheInfo&& o) noexcept = default;
EdgeProjectPntCurveCacheInfo::~EdgeProjectPntCurveCacheInfo() = default;

EdgeProjectPntCurveCacheInfo::EdgeProjectPntCurveCacheInfo(EdgeProjectPntCurveCacheInfo const& o) : m_pEdge(o.m_pEdge) {
  if (!o.m_pCurve) return;
  m_pCurve = o.m_pCurve->copy();
  if (!m_pCurve) A_WARN(8, "Curve copy failed in EdgeProjectPntCurveCacheInfo copy constructor.");
}

EdgeProjectPntCurveCacheInfo& EdgeProjectPntCurveCacheInfo::operator=(EdgeProjectPntCurveCacheInfo o) noexcept {
  std::swap(m_pEdge, o.m_pEdge);
  m_pCurve.swap(o.m_pCurve);
  return *this;
}

void EdgeProjectPntCurveCacheInfo::clear() { *this = EdgeProjectPntCurveCacheInfo(); }
