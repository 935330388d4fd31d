/*
 * Compares the parameter range of a triangle with the surface's envelope, which is read once at
 * construction. Only the parameter directions flagged by the caller are tested.
 */
#include "solids/tessellation/TriangleTesterToAvoidSpanningTriangles.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SolidUtils";

TriangleTesterToAvoidSpanningTriangles::TriangleTesterToAvoidSpanningTriangles(Surface const* surface,
                                                                               bool const avoidSpanning[2], Err* err) {
  // Set first, so that an early return reports failure; success is written only once all members
  // are filled.
  if (err) *err = ERR_BAD_ARGUMENTS;
  if (!surface || !avoidSpanning || !err || surface->getEnvelopeCorners(m_envCorners)) {
    A_WARN(5, "Invalid input for TriangleTesterToAvoidSpanningTriangles constructor.");
    return;
  }
  m_pSurface = surface;
  std::copy_n(avoidSpanning, 2, m_avoidSpanning);
  m_isValid = true;
  *err = ERR_SUCCESS;
}

Owner<FaceFacetingTriangleTester> TriangleTesterToAvoidSpanningTriangles::copy() const {
  if (!m_isValid)
    return A_FAIL(Owner<FaceFacetingTriangleTester>(), 8, "Invalid TriangleTesterToAvoidSpanningTriangles.");
  Err err;
  // Goes through the constructor, so the envelope is read again from the same surface, which both
  // testers then point to.
  Owner<FaceFacetingTriangleTester> twin(new TriangleTesterToAvoidSpanningTriangles(m_pSurface, m_avoidSpanning, &err));
  if (!err) return twin;
  return A_FAIL(Owner<FaceFacetingTriangleTester>(), 8,
                "TriangleTesterToAvoidSpanningTriangles::copy() created an invalid object; please file a SPR.");
}

bool TriangleTesterToAvoidSpanningTriangles::triangleIsAcceptable(UV const points[3]) const {
  if (!m_isValid || !points) {
    return A_FAIL(true, 8, "Invalid input for TriangleTesterToAvoidSpanningTriangles::triangleIsAcceptable().");
  }
  for (int i = 0; i < 2; ++i) {
    if (!m_avoidSpanning[i]) continue;
    auto const [low, high] = std::minmax({points[0][i], points[1][i], points[2][i]});
    // Both ends must be reached: with an envelope from 0 to 6, corners at 0, 2, 6 are refused,
    // while 0, 2, 5 pass.
    if (m_envCorners[0][i] + DOUBLE_EPS > low && high > m_envCorners[1][i] - DOUBLE_EPS) return false;
  }
  return true;
}
