// The directions in which two surfaces that touch go on intersecting.
#pragma once

#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"

struct SurfacePnt {
  Surface const* surface;
  double const* uv;
};

// At most one of the two points is singular. ERR_SINGULAR: the surfaces agree to second order; the info is valid.
Err findTangentSurfIntDirs(SurfacePnt const (&pnts)[2], Arr<EdgePntVec>* pntVecs, Arr<double[3]>* dirs,
                           TangentSurfIntInfo* info);
