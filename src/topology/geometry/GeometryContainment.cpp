// Whether a point lies in a body: by the crossings of a ray from it with the faces.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/RayCrossings.h"

// Shoots rays from the point along the SLANTED_RAYS directions and turns the summed face crossings
// into inside, outside or on boundary. isPntWithin tries one direction after another: a boundary
// hit or a sum of 0 or 1 decides, and a ray that fails or gives another sum leads on to the next.
static char const A_SOURCE[] = "Geometry";

namespace {

Err intersectRayWithGeom(Geometry const& geom, double const* origin, XYZ direction, int* crossingSum) {
  *crossingSum = 0;
  (void)direction.unit();
  GLine const ray(/*bounded=*/false, origin, direction);
  RayCrossings crossings;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    Err const err = addRayCrossings(*it.data(), ray, geom.getVertexTol(), &crossings);
    if (err == ERR_INVALID_RESULT)
      return A_FAIL(ERR_FAILURE, 5, "Point-on-boundary missed during ray/geometry intersection.");
    if (err) return err;
  }
  *crossingSum = crossings.sum;
  return ERR_SUCCESS;
}

}

Err Geometry::isPntWithin(double const* point, PntWithinState* state) const {
  // Set before the checks, so a failed call also leaves PNT_OUTSIDE. Callers must look at the
  // returned error first.
  if (state) *state = PNT_OUTSIDE;
  if (!point || !state) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::isPntWithin.");
  for (double const* const direction : SLANTED_RAYS) {
    int sum;
    Err const err = intersectRayWithGeom(*this, point, direction, &sum);
    if (err == ERR_ON_BOUNDARY) {
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    // The error is tested first because a failed ray leaves the sum at 0, which would read as
    // outside. A sum of 2 or -1 fits neither answer.
    if (!err && (sum == 0 || sum == 1)) {
      *state = sum == 1 ? PNT_INSIDE : PNT_OUTSIDE;
      return ERR_SUCCESS;
    }
  }
  return A_FAIL(ERR_FAILURE, 5, "Geometry::isPntWithin cannot get a good intersection count.");
}
