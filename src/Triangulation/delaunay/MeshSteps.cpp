#include "Triangulation/delaunay/MeshSteps.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/GFace.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "Triangulation\\Triangulation";

static constexpr double MAX_ASPECT_RATIO = 1000;
// Steps that are too long by a larger factor stay long: strips so narrow, as rounding leaves them, would be filled with
// triangles as small as they are narrow. Unset steps always need a bound.
static constexpr double MAX_EXCESS = 200;

Err getAspectRatioForMinAngle(double minAngle, double* ratio) {
  if (!ratio) return ERR_BAD_ARGUMENTS;
  *ratio = MAX_ASPECT_RATIO;
  if (minAngle < 0) return ERR_BAD_ARGUMENTS;
  double const tangent = std::tan(minAngle);
  if (minAngle > DOUBLE_EPS && tangent > DOUBLE_EPS) *ratio = std::clamp(1 / tangent, 1.0, MAX_ASPECT_RATIO);
  return ERR_SUCCESS;
}

Err limitDeltaUVByCurvature(GFace const* face, FacetCntrl const* control, double* maxDeltaU, double* maxDeltaV) {
  if (!face || !control || !maxDeltaU || !maxDeltaV) return ERR_BAD_ARGUMENTS;
  if (face->surfaceType() == SURF_TYPE_PLANE || control->m_maxAngle > TWO_PI - DOUBLE_EPS) return ERR_SUCCESS;

  double first[2][3], second[2][2][3];
  if (face->evaluateAtCenterOfEnvelope(nullptr, first, second, nullptr, nullptr)) return ERR_FAILURE;
  double steps[2] = {*maxDeltaU, *maxDeltaV};
  for (int i = 0; i < 2; ++i) {
    double const speed = vecLength(first[i]), bend = vecLength(second[i][i]);
    if (speed <= DOUBLE_EPS) {
      A_WARN(5, "Singular point at center of envelope.");
      return ERR_FAILURE;
    }
    // Where the second derivative outweighs the first one by far, it says little about the whole step.
    if (speed * speed > bend / 24 && bend * steps[i] > speed * control->m_maxAngle) {
      steps[i] = speed * control->m_maxAngle / bend;
    }
  }
  *maxDeltaU = steps[0];
  *maxDeltaV = steps[1];
  return ERR_SUCCESS;
}

// The longest step along a surface that is as narrow as a strip, but may be the side of a thin bar. Where that bends, triangles
// would leave it whose chords lie off the bend by more than a part of its radius.
static Err getStepWithinBar(Surface const& surface, int along, double* step) {
  constexpr double MAX_SAG = 0.1;  // in radii
  int const across = 1 - along;
  UV centre;
  if (surface.getCenterOfEnvelope(centre)) return ERR_FAILURE;
  double first[2][3], second[2][2][3], bend;
  surface.evaluate(centre, nullptr, first, second);
  if (surface.getIsoLineDerivBound(/*fixedIndex=*/across, centre[across], /*order=*/2, &bend)) return ERR_FAILURE;
  double const curvature = vecLength(second[across][across]) / vecDot(first[across], first[across]);
  *step = bend * curvature > 0 ? std::sqrt(8 * MAX_SAG / (bend * curvature)) : UNSET_DOUBLE;
  return ERR_SUCCESS;
}

Err getWorldSizesOfDeltaUV(GFace const* face, FacetCntrl const* control, double* maxDeltaU, double* maxDeltaV,
                           double* worldSizeU, double* worldSizeV) {
  if (worldSizeU) *worldSizeU = UNSET_DOUBLE;
  if (worldSizeV) *worldSizeV = UNSET_DOUBLE;
  if (!face || !control || !maxDeltaU || !maxDeltaV) return ERR_BAD_ARGUMENTS;

  bool const boundsAspect = control->m_minTriangleAngle > DOUBLE_EPS &&
                            (control->m_minAngleOnPlanes || !face->isPlanar()) &&
                            (*maxDeltaU < UNSET_DOUBLE || *maxDeltaV < UNSET_DOUBLE);
  Surface const* const surface = face->getSurface();
  if (!surface) {
    A_WARN(5, "Missing surface.");
    return ERR_FAILURE;
  }
  if (!boundsAspect && !worldSizeU && !worldSizeV) return ERR_SUCCESS;

  double first[2][3];
  if (surface->evaluateAtCenterOfEnvelope(nullptr, first)) return ERR_FAILURE;
  double const speedU = vecLength(first[0]), speedV = vecLength(first[1]);
  double sizeU = speedU * *maxDeltaU, sizeV = speedV * *maxDeltaV;
  if (boundsAspect) {
    double ratio;
    if (getAspectRatioForMinAngle(control->m_minTriangleAngle, &ratio)) {
      A_WARN(5, "Cannot determine aspect ratio.");
      return ERR_FAILURE;
    }
    bool const isLongRing = surface->surfaceType() == SURF_TYPE_SURFREV && sizeU > 50 * ratio * sizeV;
    bool const isStrip = std::max(*maxDeltaU, *maxDeltaV) < UNSET_DOUBLE &&
                         std::max(sizeU, sizeV) > MAX_EXCESS * ratio * std::min(sizeU, sizeV);
    if (!isLongRing && speedU > DOUBLE_EPS && speedV > DOUBLE_EPS) {
      double longest = 0;  // that a strip may keep in spite of the ratio
      if (isStrip && getStepWithinBar(*surface, /*along=*/sizeU > sizeV ? 0 : 1, &longest)) return ERR_FAILURE;
      if (sizeV > ratio * sizeU) {
        *maxDeltaV = std::max(speedU / speedV * ratio * *maxDeltaU, std::min(longest, *maxDeltaV));
        sizeV = speedV * *maxDeltaV;
      } else if (sizeU > ratio * sizeV) {
        *maxDeltaU = std::max(speedV / speedU * ratio * *maxDeltaV, std::min(longest, *maxDeltaU));
        sizeU = speedU * *maxDeltaU;
      }
    }
  }
  if (worldSizeU) *worldSizeU = sizeU;
  if (worldSizeV) *worldSizeV = sizeV;
  return ERR_SUCCESS;
}
