#include "solids/sweptSurfaces/CoaxialArc.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"

Err makeCoaxialArc(GCurve const& path, double const* start, double const* end, double eps, char const* A_SOURCE,
                   Owner<GArc>* result) {
  if (!path.isKindOf(GArc::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
  auto const& pathArc = static_cast<GArc const&>(path);
  XYZ normal, centre, startFoot, endFoot;
  pathArc.getVecs(nullptr, nullptr, normal, centre);
  projectOnLine(start, centre, normal, startFoot);
  projectOnLine(end, centre, normal, endFoot);
  double const radius = vecDist(start, startFoot);
  if (!(vecDist(startFoot, endFoot) < eps && almostEqual(radius, vecDist(end, endFoot)))) return ERR_SUCCESS;

  Owner<GArc> arc = pathArc.copy();
  if (!arc) return A_FAIL(ERR_FAILURE, 5, "Cannot copy and downcast curve.");
  arc->setRadius(radius);
  if (arc->move(startFoot - centre)) return ERR_FAILURE;
  *result = std::move(arc);
  return ERR_SUCCESS;
}
