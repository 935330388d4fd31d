#include "booleans/solid/FindNearlyCoplanarFaces.h"

#include <cmath>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

static constexpr double SAME = 1e-9;  // a difference that is rounding

static Err collectPlanes(Geometry const& geom, Arr<Plane const*>* planes) {
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    Surface const* const surface = it.data()->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null active face or missing surface!");
    if (surface->surfaceType() != SURF_TYPE_PLANE) continue;
    auto const* const plane = dynamic_cast<Plane const*>(surface);
    if (!plane) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in surface type.");
    planes->append(plane);
  }
  return ERR_SUCCESS;
}

// Whichever way they look.
static bool areNearlyCoplanar(Plane const& first, Plane const& second, double tol) {
  double angle = vecAngle(first.getNorm(), second.getNorm());
  if (angle > HALF_PI) angle = std::abs(PI - angle);
  if (angle > TENTH_DEGREE) return false;
  double const dist = std::abs(vecDot(second.getOrigin() - first.getOrigin(), first.getNorm()));
  return dist <= tol && (dist > SAME || angle > SAME);
}

Err findNearlyCoplanarFaces(Geometry const* first, Geometry const* second, bool* found) {
  if (found) *found = false;
  if (!first || !second || !found) return ERR_BAD_ARGUMENTS;
  Arr<Plane const*> firstPlanes, secondPlanes;
  if (collectPlanes(*first, &firstPlanes) || collectPlanes(*second, &secondPlanes)) return ERR_FAILURE;
  for (Plane const* plane : firstPlanes)
    for (Plane const* other : secondPlanes) {
      if (!areNearlyCoplanar(*plane, *other, first->getVertexTol())) continue;
      *found = true;
      return ERR_SUCCESS;
    }
  return ERR_SUCCESS;
}

Err BooleanController::checkInputAccuracy(bool* isInaccurate) {
  *isInaccurate = false;
  if (findNearlyCoplanarFaces(m_pGeom0, getGeom1(), isInaccurate)) return ERR_FAILURE;
  if (*isInaccurate)
    A_WARN(
        8,
        "Geometric inaccuracy detected between inputs to Boolean. You may ignore this warning if you are working with "
        "an old file and no Boolean (e.g., Join) errors occur. If this warning appears in a new file or a Boolean "
        "error occurs, please file a SPR.");
  return ERR_SUCCESS;
}
