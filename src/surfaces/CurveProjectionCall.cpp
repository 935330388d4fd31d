#include "surfaces/CurveProjectionCall.h"

#include <algorithm>

#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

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

Err projectCurveInGeneral(Surface const& surface, GCurve const* curve, double const* range, double const* dir,
                          TessEpsCntrl const& tols, Arr<double[2]>* uvs, Arr<double>* params, bool* isArc,
                          Owner<GCurve>* projected) {
  Err const err = surface.Surface::projectCurve(curve, range, dir, tols, uvs, params, isArc, projected);
  return err && err != ERR_SINGULAR ? ERR_FAILURE : err;
}
