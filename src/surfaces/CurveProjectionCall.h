// How every projection of a curve onto a surface begins.
#pragma once

#include "basalt/Containers.h"

class GCurve;

// Each output may be null.
void clearProjection(Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected);

// The stretch of the curve to project: the range if there is one, else the curve's bounds. False when there is neither.
bool findStretchToProject(GCurve const* curve, double const* range, double* ends);
