// Derivatives that speak for a surface near a side of its domain.
#pragma once

#include "basalt/Codes.h"

class Surface;

// The point and both first derivatives. On a side of the box env, where the parametrisation may stall, the derivatives keep their
// directions but get lengths extrapolated from inside. fakeIdx: the derivative, 0 by u and any other by v, that is made up where
// it vanishes on a side; -1 for none, as it must be without a box.
Err evaluateUvOnSurfAdjsutingDerivScale(Surface const* surf, double const* uv, double* pnt, double (*derivs)[3],
                                        double const (*env)[2], int fakeIdx);
