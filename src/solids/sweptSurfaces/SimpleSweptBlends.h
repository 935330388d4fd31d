// Swept blends that are lines, arcs, helices, ruled surfaces, surfaces of revolution or planes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CreateSweptSolidOptions;
class GCurve;
class MultiSectionSweptBlendSurfApproximator;
class Surface;
class SweptBlendSurfApproximator;
class TessEpsCntrl;
class Transport;
class TrfUV;

// All three answer ERR_NOT_APPLICABLE when there is no simple form, and ERR_SINGULAR when there can't be any blend. After
// any error the output must not be used.

// Through points that stand at these parameters of the path.
Err createMultiSectionSimpleSweptBlendCurve(GCurve const* path, Arr<double> const& sectionParams,
                                            Arr<double[3]> const& sectionPnts, Transport const* transport,
                                            TessEpsCntrl const* tols, Owner<GCurve>* result);

// flipOrient: the normal is opposite to that of the approximator. When paramsAreKnown is set, paramMap takes the
// approximator's parameters to those of the surface.
Err createMultiSectionSimpleSweptBlendSurface(GCurve const* path, double const* extendedPathParams,
                                              Arr<double> const& sectionParams, Arr<GCurve const*> const& profiles,
                                              MultiSectionSweptBlendSurfApproximator const* approximator,
                                              Transport const* transport, TessEpsCntrl const* tols, bool setEnvelope,
                                              CreateSweptSolidOptions const* options, Owner<Surface>* result,
                                              bool* flipOrient, bool* paramsAreKnown, TrfUV* paramMap);

// Between profiles at the ends of the path.
Err createSimpleSweptBlendSurface(GCurve const* path, double const* extendedPathParams, GCurve const* startProfile,
                                  GCurve const* endProfile, SweptBlendSurfApproximator const* approximator,
                                  Transport const* transport, TessEpsCntrl const* tols, bool setEnvelope,
                                  Owner<Surface>* result, bool* flipOrient, bool* paramsAreKnown, TrfUV* paramMap);
