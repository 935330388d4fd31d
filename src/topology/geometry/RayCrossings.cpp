#include "topology/geometry/RayCrossings.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"

Err addRayCrossings(Face const& face, GLine const& ray, double tol, RayCrossings* crossings) {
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
    if (std::abs(param) <= DOUBLE_EPS) return ERR_INVALID_RESULT;
    if (param < 0) continue;
    if (metBoundary) crossesBoundary = true;
    double const cosine = vecDot(normal, ray.getVec());
    if (std::abs(cosine) <= DOUBLE_EPS) return ERR_PARALLEL;
    int const sign = cosine > 0 ? 1 : -1;
    crossings->sum += sign;
    if (param < crossings->nearest) {
      crossings->nearest = param;
      crossings->nearestSign = sign;
    }
  }
  return crossesBoundary ? ERR_SINGULAR : ERR_SUCCESS;
}

Err sumRayCrossings(BoxedFaces const& shell, XYZ const& pnt, XYZ direction, double tol, int* sum) {
  (void)direction.unit();
  GLine const ray(/*bounded=*/false, pnt, direction);
  RayCrossings crossings;
  for (auto const& [face, box] : shell) {
    // A ray meets sides that it misses by the tolerance, and corners may lie off the plane by as much.
    double end;
    if (!lineIntersectBox(pnt, direction, 2 * tol, box.m_min, box.m_max, &end) || end < 0) continue;
    if (Err const err = addRayCrossings(*face, ray, tol, &crossings)) return err;
  }
  *sum = crossings.sum;
  return ERR_SUCCESS;
}

Err sumRayCrossings(BoxedFaces const& shell, XYZ const& pnt, double tol, int* sum) {
  Err err = ERR_FAILURE;
  for (double const* const direction : SLANTED_RAYS) {
    err = sumRayCrossings(shell, pnt, direction, tol, sum);
    if (!err || err == ERR_ON_BOUNDARY) break;
  }
  return err;
}
