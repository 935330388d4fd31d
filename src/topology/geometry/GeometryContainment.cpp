// Whether a point lies in a body: by the crossings of a ray from it with the faces.

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

namespace {

constexpr double RAY_DIRECTIONS[][3] = {{1, 2.1, 3.2}, {1, 2.1, -3.2}, {1, -2.1, 3.2}, {1, -2.1, -3.2}};

// Adds 1 where the ray leaves the body through the face, -1 where it enters. ERR_ON_BOUNDARY: the ray starts on the face.
// ERR_PARALLEL and ERR_SINGULAR: it grazes the face, or meets its boundary, and another ray must tell.
Err countCrossings(Face const& face, GLine const& ray, double tol, int* sum) {
  static thread_local Arr<double[2]> uvs;
  static thread_local Arr<GEdge*> bndEdges;
  if (!intersectFaceWithLine(&face, &ray, &uvs, tol, /*checkContainment=*/true, &bndEdges)) return ERR_SUCCESS;

  bool metBoundary = false, crossesBoundary = false;
  for (int i = 0; i < uvs.size(); ++i) {
    if (bndEdges[i]) metBoundary = true;
    XYZ pnt, normal;
    face.evaluate(uvs[i], pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    if (vecDist(pnt, ray.getOrigin()) <= tol) return ERR_ON_BOUNDARY;
    double param;
    if (ray.projectPoint(pnt, /*foot=*/nullptr, &param)) return ERR_FAILURE;
    if (std::fabs(param) <= DOUBLE_EPS) {
      return A_FAIL(ERR_FAILURE, 5, "Point-on-boundary missed during ray/geometry intersection.");
    }
    if (param < 0) continue;
    if (metBoundary) crossesBoundary = true;
    double const cosine = vecDot(normal, ray.getVec());
    if (std::fabs(cosine) <= DOUBLE_EPS) return ERR_PARALLEL;
    *sum += cosine > 0 ? 1 : -1;
  }
  return crossesBoundary ? ERR_SINGULAR : ERR_SUCCESS;
}

Err intersectRayWithGeom(Geometry const& geom, double const* origin, XYZ direction, int* crossingSum) {
  *crossingSum = 0;
  (void)direction.unit();
  GLine const ray(/*bounded=*/false, origin, direction);
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    if (Err err = countCrossings(*it.data(), ray, geom.getVertexTol(), crossingSum)) return err;
  }
  return ERR_SUCCESS;
}

}

Err Geometry::isPntWithin(double const* point, PntWithinState* state) const {
  if (state) *state = PNT_OUTSIDE;
  if (!point || !state) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::isPntWithin.");
  for (double const* const direction : RAY_DIRECTIONS) {
    int sum;
    Err const err = intersectRayWithGeom(*this, point, direction, &sum);
    if (err == ERR_ON_BOUNDARY) {
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    if (!err && (sum == 0 || sum == 1)) {
      *state = sum == 1 ? PNT_INSIDE : PNT_OUTSIDE;
      return ERR_SUCCESS;
    }
  }
  return A_FAIL(ERR_FAILURE, 5, "Geometry::isPntWithin cannot get a good intersection count.");
}
