// Places where a surface made of splines is less than curvature continuous.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class SplineContinuityToleranceInfo;
class Surface;

// The values of u and of v along which there is a break. checkG2: equal curvatures will do where the derivatives differ.
// ERR_NONE_FOUND: there are none, or this kind of surface has none.
Err findSurfaceC2Discontinuities(Surface const* pSurf, SplineContinuityToleranceInfo const& tolInfo,
                                 Arr<double> (&params)[2], bool checkG2Continuity);
