// The first version of surfaces between two profiles along a path. Options of sweeps still select it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class CreateSweptSolidOptions;
class GCurve;
class Surface;
class TessEpsCntrl;
class Transport;
struct SweptBlendSurfUVData;

// The arguments are those of createMultiSectionSweptBlendSurface; the profiles stand at the ends of the path.
Err createSweptBlendSurface_OLD(GCurve const* path, double const* extendedPathParams, GCurve const* startProfile,
                                GCurve const* endProfile, Transport const& transport, TessEpsCntrl const& tols,
                                bool bSetSurfEnvelope, Owner<Surface>* ppSurface, bool* pbFlipOrient = nullptr,
                                Owner<GCurve>* poSideCurve0 = nullptr, Owner<GCurve>* poSideCurve1 = nullptr,
                                SweptBlendSurfUVData* pUVData = nullptr,
                                CreateSweptSolidOptions const* pOptions = nullptr);
