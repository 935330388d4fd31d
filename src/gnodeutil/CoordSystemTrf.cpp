/*
 * Joins two rigid transforms by way of the standard axes: out of the first frame, then into the
 * second.
 */
#include "gnodeutil/CoordSystemTrf.h"

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "MockUtils";

Err setTrfBetweenCoordSystems(double const* x1, double const* y1, double const* origin1, double const* x2,
                              double const* y2, double const* origin2, Trf* trf) {
  if (!x1 || !y1 || !origin1 || !x2 || !y2 || !origin2 || !trf)
    return A_FAIL(ERR_FAILURE, 8, "Abused by bad argumnets");
  double const *const x = vecGetBasis(0), *const y = vecGetBasis(1), *const origin = vecGetZero();
  Trf fromFirst, toSecond;
  // With equal axes and origins at x = 1 and x = 3, a point at 5 in the first frame lies at 6 and
  // gets 3 in the second. trf is touched only once both parts were found.
  if (!Trf::findRigidBodyTrf(origin, x, y, origin1, x1, y1, &fromFirst) ||
      !Trf::findRigidBodyTrf(origin2, x2, y2, origin, x, y, &toSecond) || !Trf::concatTrf(toSecond, fromFirst, trf))
    return A_FAIL(ERR_FAILURE, 8, "Unecpected - bad arguments");
  return ERR_SUCCESS;
}
