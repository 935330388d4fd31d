#include "VHLR/shared/StepOutOfSilhouette.h"

#include <algorithm>
#include <cmath>

#include "VHLR/shared/CurvePoints.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

// Puts the point onto the surface. False where that doesn't bend away from the line of sight.
static bool findBend(Face const& face, XYZ& toViewer, XYZ& pnt, XYZ& normal, double* bend) {
  UV uv, along;
  double curvature;
  if (toViewer.unit() || face.projectPntToSurf(pnt, uv) || face.projectVec(uv, toViewer, along) ||
      face.computeFaceNormalCurvature(uv, along, &curvature) || !(curvature < 0))
    return false;
  face.evaluate(uv, pnt, nullptr, nullptr, normal);
  *bend = -curvature;
  return true;
}

// The chords of silhouettes lie within the tolerance beside the surface. The middle of one, put onto the surface, may lie
// behind the silhouette: the surface first rises in front of it, as high as its curvature tells.
bool stepOutOfSilhouette(Face const& face, XYZ toViewer, XYZ& pnt) {
  XYZ normal;
  double bend;
  if (!findBend(face, toViewer, pnt, normal, &bend)) return false;
  double const cosine = vecCross(normal, toViewer).length();
  if (cosine < DOUBLE_EPS) return false;
  double const rise = (1 / cosine - 1) / bend;
  pnt = pnt + normal * (getDefaultTessTol() + rise);
  return true;
}

// Along the line of sight the surface falls by slope * x + bend * x^2 / 2. This is the x at which that is as much as the chords
// of the seam and the facets may be apart, each within the tolerance.
double findReachBesideSeam(Face const& face, XYZ toViewer, XYZ pnt) {
  XYZ normal;
  double bend;
  if (!findBend(face, toViewer, pnt, normal, &bend)) return 0;
  double const slope = std::abs(vecDot(normal, toViewer)), gap = 2 * getDefaultTessTol();
  return 2 * gap / (slope + std::sqrt(slope * slope + 2 * bend * gap));
}

// The way runs on in the parameters until it leaves their box, and then along its side: at an end of the seam it leaves at once.
// The face may turn back on it, as the half of a ring does. One that ends close beside the line of sight is too narrow to tell:
// the next face goes on from there.
double findDepthInFront(Face const& face, XYZ toViewer, XYZ const& pnt) {
  constexpr int NUM_STEPS = 4;
  UV uv, way;
  double corners[2][2];
  if (toViewer.unit() || face.projectPntToSurf(pnt, uv) || face.projectVec(uv, toViewer, way) ||
      face.getEnvelopeCorners(corners))
    return UNSET_DOUBLE;
  face.getSurface()->adjustUVForPeriodicities(uv, uv);
  double const gap = 2 * getDefaultTessTol();
  double lengths[2] = {0, 0}, depth = 0, fall = 0;
  for (int i = 0; i < 2; ++i)
    if (way[i] != 0) lengths[i] = std::max((corners[way[i] > 0][i] - uv[i]) / way[i], 0.);
  auto const [first, last] = std::minmax(lengths[0], lengths[1]);
  for (int i = 1; i <= 2 * NUM_STEPS; ++i) {
    double const length = i <= NUM_STEPS ? first * i / NUM_STEPS : std::lerp(first, last, double(i) / NUM_STEPS - 1);
    UV place;
    for (int k = 0; k < 2; ++k) place[k] = uv[k] + way[k] * std::min(length, lengths[k]);
    XYZ inFront;
    face.evaluate(place, inFront);
    double const newDepth = vecDot(inFront - pnt, toViewer);
    if (newDepth <= depth) continue;
    depth = newDepth;
    fall = vecDist(inFront, pnt + toViewer * depth);
  }
  return depth > gap && fall < gap ? UNSET_DOUBLE : depth;
}
