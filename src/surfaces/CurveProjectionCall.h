// How every projection of a curve onto a surface begins, and the way out of kinds that have no better one.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Surface;
class TessEpsCntrl;

// Each output may be null.
void clearProjection(Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected);

// The stretch of the curve to project: the range if there is one, else the curve's bounds. False when there is neither.
bool findStretchToProject(GCurve const* curve, double const* range, double* ends);

// Surface::projectCurve as it is for any kind. Failures are ERR_SINGULAR or ERR_FAILURE.
Err projectCurveInGeneral(Surface const& surface, GCurve const* curve, double const* range, double const* dir,
                          TessEpsCntrl const& tols, Arr<double[2]>* uvs, Arr<double>* params, bool* isArc,
                          Owner<GCurve>* projected);
