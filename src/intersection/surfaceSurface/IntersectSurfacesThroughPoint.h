// The exact intersection of two surfaces through a point of it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;
class Surface;
class TessEpsCntrl;

// Fails unless just one curve passes through the point, and through the other one if that is given. pParam: where.
// bAnalyticOnly as for intersectSurfaces.
Err intersectSurfacesThroughPoint(Surface const* pSurf1, Surface const* pSurf2, XYZ const& pnt,
                                  TessEpsCntrl const& tessEps, bool bAnalyticOnly, Owner<GCurve>* pCurve,
                                  double* pParam = nullptr, XYZ const* pOtherPnt = nullptr);
