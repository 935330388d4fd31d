#include "solids/sweptSurfaces/SweepFolds.h"

#include "pictor/curves/GCurve.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"

Err checkForFold(GCurve const& path, double pathParam, double const* offset, CreateSweptSolidOptions const* options) {
  if ((options && options->getSingularityCheckLevel() < 2) || path.curveType() == GCT_LINE) return ERR_SUCCESS;
  XYZ d1, d2, curvatureVec;
  path.evaluate(false, pathParam, nullptr, d1, d2);
  double curvature = 0;
  if (GCurve::curvature(d1, d2, nullptr, &curvature, curvatureVec)) return ERR_FAILURE;
  bool const isBeyondCentre = curvature > DOUBLE_EPS && vecDot(offset, curvatureVec) - 1 > DOUBLE_EPS * curvature;
  return isBeyondCentre ? ERR_SINGULAR : ERR_SUCCESS;
}
