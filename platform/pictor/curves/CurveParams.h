// Lists and bounds of curve parameters.
#pragma once

#include "basalt/Containers.h"

class GCurve;

// Finite, and each above the one before.
bool areAscending(Arr<double> const& params);

// Raw parameters from t0 to t1, both included, at equal steps within each smooth piece of the curve.
Arr<double> getParamsByPiece(GCurve const& curve, double t0, double t1, int stepsPerPiece);

// Adds the points at raw parameters.
void evaluatePoints(GCurve const& curve, Arr<double> const& params, Arr<double[3]>* pnts);

// Both ends agree within 1e-9.
bool haveSameBounds(GCurve const& c1, GCurve const& c2);
