/*
 * Prepares the plane, has the shadow computed and then measures between which multiples of the
 * direction the solid lies. The base and the parameters mean something only after analyze() has
 * succeeded.
 */
#include "solids/analysis/ExtrusionAnalysis.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

ExtrusionAnalysis::ExtrusionAnalysis(Geometry const* solid, Plane const& plane, XYZ const& direction)
    : m_pGeometry(solid), m_direction(direction) {
  m_plane.assign(plane, /*copyEnvelope=*/false);
  XYZ nearSolid, inPlane;
  // Without such a point the origin stays the caller's. Otherwise it only slides within the plane,
  // so heights over the plane don't change.
  if (solid->getPntNearGeom(&nearSolid)) return;
  GLine const lineOfSight(/*bounded=*/false, nearSolid, direction);
  if (intersectPlaneWithLine(&m_plane, &lineOfSight, /*bounded=*/false, /*normalized=*/false, /*uv=*/nullptr,
                             /*param=*/nullptr, inPlane) == CSR_POINTS)
    m_plane.setVecs(nullptr, nullptr, nullptr, inPlane);
}

ExtrusionAnalysis::~ExtrusionAnalysis() = default;

// The shadow comes first: it rejects a direction parallel to the plane, by whose rise the extents
// are divided.
Err ExtrusionAnalysis::analyze() { return computeShadow() || computeExtrusionExtents() ? ERR_FAILURE : ERR_SUCCESS; }

// The parameters count in directions, the heights of the solid in feet along the normal.
Err ExtrusionAnalysis::computeExtrusionExtents() {
  XYZ const normal = m_plane.getNorm();
  double const rise = vecDot(normal, m_direction);
  double heights[2];
  if (m_pGeometry->findExtremaInDirection(normal, heights, m_plane.getOrigin())) return ERR_FAILURE;
  if (!(heights[1] > heights[0]))
    return A_FAIL(ERR_FAILURE, 8, "Inconsistency in ExtrusionAnalyzer::computeExtrusionExtents_().");
  // Heights 2 and 6 with a rise of -2 give -1 and -3, which are swapped to -3 and -1.
  m_startParameter = heights[0] / rise;
  m_endParameter = heights[1] / rise;
  if (rise < 0) std::swap(m_startParameter, m_endParameter);
  return ERR_SUCCESS;
}

GFace* ExtrusionAnalysis::getExtrusionBase() const { return m_pExternalShadowFace; }
