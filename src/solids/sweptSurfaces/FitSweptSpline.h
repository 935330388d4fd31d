// Splines along swept curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class GCurve;
class SplineApproximatorHelper;

// ERR_SINGULAR: the spline would fold or cross itself. A_SOURCE: who reports; failure: the warning when none can be fitted.
Err fitSweptSpline(SplineApproximatorHelper& function, char const* A_SOURCE, char const* failure,
                   Owner<GCurve>* result);
