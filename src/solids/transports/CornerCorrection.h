// What hosts ask about the corners of sweep paths.
#pragma once

#include "basalt/Codes.h"

class Plane;
class Trf;

// How far the frame with tangent T1 and normal N1 behind a corner is twisted against the frame with T0 and N0 before it,
// once the corner is turned by the smallest angle. All four are unit vectors. ERR_NOT_APPLICABLE, with both outputs zero,
// when there is no twist.
Err getCornerTranportCorrectionCondition(double const* T0, double const* T1, double const* N0, double const* N1,
                                         double* vec, double* scalar);

void setMirrorTrf(Plane const& plane, Trf* trf);
