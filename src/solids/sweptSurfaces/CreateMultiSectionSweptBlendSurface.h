// Surfaces through several profiles along a path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CreateSweptSolidOptions;
class GCurve;
class Surface;
class TessEpsCntrl;
class Transport;
struct SweptBlendSurfUVData;

// At least two bounded profiles, with the ascending parameters of a bounded path at which they stand. pbFlipOrient: whether
// a face on the surface must flip its orientation. A side curve that is given is used, an empty holder receives the one
// made here; the first runs through the profiles' starts. With `interpolate` the surface is laid through a grid at these
// path parameters instead of being refined. What ppSurface held is deleted in any case.
Err createMultiSectionSweptBlendSurface(GCurve const* path, double const* extendedPathParams,
                                        Arr<double> const& sectionParams, Arr<GCurve const*> const& profiles,
                                        Transport const& transport, TessEpsCntrl const& tols, bool bSetSurfEnvelope,
                                        Owner<Surface>* ppSurface, bool* pbFlipOrient = nullptr,
                                        Owner<GCurve>* poSideCurve0 = nullptr, Owner<GCurve>* poSideCurve1 = nullptr,
                                        SweptBlendSurfUVData* pUVData = nullptr,
                                        CreateSweptSolidOptions const* pOptions = nullptr, bool interpolate = false,
                                        Arr<double> const* interpolationParams = nullptr);
