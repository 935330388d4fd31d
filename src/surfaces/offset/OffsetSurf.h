// The surface at a fixed distance from another one.
#pragma once

#include "surfaces/Surface.h"

class OffsetSurf : public Surface {
 public:
  A_RUNTIME(OffsetSurf, Surface)
};

// Two offset surfaces coincide when their basis surfaces and their distances agree. Arguments and outputs are those of
// surfacesAreCoincident.
Err offsetSurfacesAreCoincident(OffsetSurf const* pSurf1, OffsetSurf const* pSurf2, bool* pCoincident, Trf const* pTrf,
                                bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                TessEpsCntrl const* pTessEps, bool* pExactlyCoincident);
