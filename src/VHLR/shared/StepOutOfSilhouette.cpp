#include "VHLR/shared/StepOutOfSilhouette.h"

#include <algorithm>
#include <cmath>

#include "VHLR/shared/CurvePoints.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

namespace {

struct Bend {
  XYZ normal;
  double size = 0;
  UV uv, way;  // the place, and how that changes towards the viewer with each foot
};

}

// Puts the point onto the surface. False where that doesn't bend away from the line of sight.
static bool findBend(Face const& face, XYZ& toViewer, XYZ& pnt, Bend* bend) {
  double curvature;
  if (toViewer.unit() || face.projectPntToSurf(pnt, bend->uv) || face.projectVec(bend->uv, toViewer, bend->way) ||
      face.computeFaceNormalCurvature(bend->uv, bend->way, &curvature) || !(curvature < 0))
    return false;
  face.evaluate(bend->uv, pnt, nullptr, nullptr, bend->normal);
  bend->size = -curvature;
  return true;
}

// How far the face goes on from there towards the viewer: beside a seam, only the one in front. Along a side of the face the
// way may lean out of it by a rounding error.
static double findLengthInFront(Face const& face, Bend const& bend) {
  double corners[2][2], length = UNSET_DOUBLE;
  UV uv;
  if (face.getEnvelopeCorners(corners)) return length;
  face.getSurface()->adjustUVForPeriodicities(bend.uv, uv);
  for (int i = 0; i < 2; ++i) {
    double const way = bend.way[i], left = way > 0 ? corners[1][i] - uv[i] : uv[i] - corners[0][i];
    if (way != 0) length = std::min(length, (std::max(left, 0.) + DOUBLE_EPS) / std::abs(way));
  }
  return length;
}

// The chords of silhouettes lie within the tolerance beside the surface. The middle of one, put onto the surface, may lie
// behind the silhouette: the surface first rises in front of it, as high as its curvature tells.
bool stepOutOfSilhouette(Face const& face, XYZ toViewer, XYZ& pnt) {
  Bend bend;
  if (!findBend(face, toViewer, pnt, &bend)) return false;
  double const cosine = vecCross(bend.normal, toViewer).length();
  if (cosine < DOUBLE_EPS) return false;
  double const rise = (1 / cosine - 1) / bend.size;
  pnt = pnt + bend.normal * (getDefaultTessTol() + rise);
  return true;
}

// Along the line of sight the surface falls by slope * x + bend * x^2 / 2. This is the x at which that is as much as the chords
// of the seam and the facets may be apart, each within the tolerance.
double findReachBesideSeam(Face const& face, XYZ toViewer, XYZ pnt) {
  Bend bend;
  if (!findBend(face, toViewer, pnt, &bend)) return 0;
  double const slope = std::abs(vecDot(bend.normal, toViewer)), gap = 2 * getDefaultTessTol();
  double const reach = 2 * gap / (slope + std::sqrt(slope * slope + 2 * bend.size * gap));
  return std::min(reach, findLengthInFront(face, bend));
}
