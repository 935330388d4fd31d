// Whether a bicubic spline surface is the same as another surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class HermiteSurf;
class Surface;
class TessEpsCntrl;

// All arguments but the result may be null, and mean what they mean to surfacesAreCoincident. A pair that doesn't coincide
// is no error.

// Whether the Hermite surface, which must share the other one's parameters, follows it.
Err hermiteSurfaceApproximatesSurface(Surface const* pSurf1, HermiteSurf const* pSurf2, bool* pCoincident,
                                      Trf const* pTrf = nullptr, bool* pFoundTransform = nullptr,
                                      TrfUV* pTrfUV2ToUV1 = nullptr, bool* pOrientationsAgree = nullptr,
                                      TessEpsCntrl const* pTessEps = nullptr, bool* pExactlyCoincident = nullptr);
// Only grids of nodes that correspond are compared, but either may run backwards or have u and v exchanged.
Err hermiteSurfacesAreCoincident(HermiteSurf const* pSurf1, HermiteSurf const* pSurf2, bool* pCoincident,
                                 Trf const* pTrf = nullptr, bool* pFoundTransform = nullptr,
                                 TrfUV* pTrfUV2ToUV1 = nullptr, bool* pOrientationsAgree = nullptr,
                                 TessEpsCntrl const* pTessEps = nullptr, bool* pExactlyCoincident = nullptr);
