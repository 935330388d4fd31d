#include "surfaces/CurveProjectionCall.h"

#include <algorithm>

#include "pictor/curves/GCurve.h"

void clearProjection(Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) {
  if (uvs) uvs->clear();
  if (params) params->clear();
  if (isArc) *isArc = false;
  if (projected) projected->reset();
}

bool findStretchToProject(GCurve const* curve, double const* range, double* ends) {
  if (!curve || (!range && !curve->isBound())) return false;
  if (range)
    std::copy(range, range + 2, ends);
  else
    curve->getEndParams(ends);
  return true;
}
