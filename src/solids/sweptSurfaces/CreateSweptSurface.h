// Surfaces that a profile sweeps along a path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class CreateSweptSolidOptions;
class GCurve;
class Surface;
class TessEpsCntrl;
class Transport;
struct SweptBlendSurfUVData;

// The profile stands at the start of the path; both are bounded and open. extendedPathParams, unless null, contain the
// path's range. A side curve that is given is used, an empty holder receives the one made here, null asks for none.
// pbFlipOrient: whether a face on the surface must flip its orientation. ERR_SINGULAR: the surface would fold.
Err createSweptSurface(GCurve const* pPathCurve, double const* extendedPathParams, GCurve const* pProfileCurve,
                       Transport const* transport, TessEpsCntrl const* tessEpsCntrl, bool bSetSurfEnvelope,
                       Owner<Surface>* ppSurface, bool* pbFlipOrient, Owner<GCurve>* poSideCurve0 = nullptr,
                       Owner<GCurve>* poSideCurve1 = nullptr, SweptBlendSurfUVData* pUVData = nullptr,
                       CreateSweptSolidOptions const* pOptions = nullptr);
