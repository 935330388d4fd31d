// The directions in which two surfaces that touch go on intersecting.
#pragma once

#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"

struct SurfacePnt {
  Surface const* surface;
  double const* uv;
};

// Whether the surfaces touch at a common point, where they have these normals.
bool areSurfacesTangent(SurfacePnt const (&pnts)[2], double const* normal0, double const* normal1);

// At most one of the two points is singular. ERR_SINGULAR: the surfaces agree to second order; the info is valid.
Err findTangentSurfIntDirs(SurfacePnt const (&pnts)[2], Arr<EdgePntVec>* pntVecs, Arr<double[3]>* dirs,
                           TangentSurfIntInfo* info);
