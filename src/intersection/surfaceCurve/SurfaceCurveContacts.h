// The search for contacts of any curve with any surface.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/CompareSetResult.h"

class GCurve;
class Surface;

// A point of the curve within the vertex tolerance of the surface, and the surface's parameters there.
struct SurfaceCurveContact {
  double param;  // raw
  XYZ pnt;
  UV uv;
};

// The contacts between two ascending raw parameters of the curve, ends included, in their order. Where the curve touches
// the surface, or dips through it for no more than the tolerance, there is one. CSR_OVERLAP: a stretch of the curve lies on
// the surface; the contacts are those outside it.
CompareSetResult findSurfaceCurveContacts(Surface const& surface, GCurve const& curve, double const* range,
                                          Arr<SurfaceCurveContact>* contacts);
