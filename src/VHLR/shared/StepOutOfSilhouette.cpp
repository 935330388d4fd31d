#include "VHLR/shared/StepOutOfSilhouette.h"

#include "VHLR/shared/CurvePoints.h"
#include "topology/faces/Face.h"

// The chords of silhouettes lie within the tolerance beside the surface. The middle of one, put onto the surface, may lie
// behind the silhouette: the surface first rises in front of it, as high as its curvature tells.
bool stepOutOfSilhouette(Face const& face, XYZ toViewer, XYZ& pnt) {
  UV uv, along;
  double curvature;
  if (toViewer.unit() || face.projectPntToSurf(pnt, uv) || face.projectVec(uv, toViewer, along) ||
      face.computeFaceNormalCurvature(uv, along, &curvature) || !(curvature < 0))
    return false;
  XYZ normal;
  face.evaluate(uv, pnt, nullptr, nullptr, normal);
  double const cosine = vecCross(normal, toViewer).length();
  if (cosine < DOUBLE_EPS) return false;
  double const rise = (1 / cosine - 1) / -curvature;
  pnt = pnt + normal * (getDefaultTessTol() + rise);
  return true;
}
