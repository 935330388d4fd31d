#include "topology/faceting/TriangleTesterWithDomainMap.h"

#include <algorithm>

#include "Triangulation/NonLinearTrf.h"
#include "Triangulation/faces/DomainMap.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Face";

TriangleTesterWithDomainMap::TriangleTesterWithDomainMap(FaceFacetingTriangleTester const* inner, DomainMap const* map,
                                                         bool nonLinear, double const corners[4])
    : m_pInner(inner), m_pMap(map), m_nonLinear(nonLinear), m_scratch(3) {
  std::fill_n(m_corners[0], 4, 0.0);
  if (!isValid()) {
    A_WARN(8, "Invalid input for TriangleTesterWithDomainMap constructor.");
    return;
  }
  if (!nonLinear) {
    getDefaultEnvelopeCorners(m_corners);
  } else if (corners) {
    std::copy_n(corners, 4, m_corners[0]);
  } else {
    A_WARN(8, "Invalid input for TriangleTesterWithDomainMap constructor.");
  }
  m_isIdentity = map->getDomainMapType() == DOMAIN_MAP_IDENTITY;
}

Owner<FaceFacetingTriangleTester> TriangleTesterWithDomainMap::copy() const {
  if (!isValid()) return A_FAIL(nullptr, 8, "Invalid TriangleTesterWithDomainMap.");
  return Owner<TriangleTesterWithDomainMap>(
      new TriangleTesterWithDomainMap(m_pInner, m_pMap, m_nonLinear, m_corners[0]));
}

bool TriangleTesterWithDomainMap::triangleIsAcceptable(UV const corners[3]) const {
  if (!isValid() || !corners)
    return A_FAIL(true, 8, "Invalid input for TriangleTesterWithDomainMap::triangleIsAcceptable.");
  if (m_isIdentity && !m_nonLinear) return m_pInner->triangleIsAcceptable(corners);

  for (int i = 0; i < 3; ++i) std::copy_n(static_cast<double const*>(corners[i]), 2, m_scratch[i]);
  if (m_nonLinear) applyNonLinearTrf(m_scratch, m_corners, /*inverse=*/true);
  if (!m_isIdentity && m_pMap->reverseMapPoints(m_scratch))
    A_WARN(5, "DomainMap::reverseMapPoints failed in TriangleTesterWithDomainMap::triangleIsAcceptable.");
  UV const original[3] = {m_scratch[0], m_scratch[1], m_scratch[2]};
  return m_pInner->triangleIsAcceptable(original);
}
