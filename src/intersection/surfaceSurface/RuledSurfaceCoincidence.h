// Whether two ruled surfaces are the same in space: three tests, each for cases that the one before declines.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class GCurve;
class RuledSurf;
class TessEpsCntrl;

// The arguments mean what they mean to surfacesAreCoincident. ERR_NOT_APPLICABLE: the test can't decide.

// The profiles coincide in pairs.
Err ruledSurfsAreCoincWithCoincEnds(RuledSurf const* pRuled1, RuledSurf const* pRuled2, Trf const* pTrf,
                                    bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                    TessEpsCntrl const* pTessEps, bool* pCoincident, bool* pExactlyCoincident);
// Both are swept along one direction, and the profiles coincide when slid along it into one plane across.
Err ruledSurfsAreCoincWithParallelRulings(RuledSurf const* pRuled1, RuledSurf const* pRuled2, Trf const* pTrf,
                                          bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                          TessEpsCntrl const* pTessEps, bool* pCoincident, bool* pExactlyCoincident);
// Between straight lines and points: samples of the second surface lie on the first.
Err ruledSurfsAreCoincGeometrically(RuledSurf const* pRuled1, RuledSurf const* pRuled2, Trf const* pTrf,
                                    bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                    TessEpsCntrl const* pTessEps, bool* pCoincident, bool* pExactlyCoincident);

// From a map between the parameters of two bounded curves, second to first, the one between their normalised parameters.
// The output may be the input.
Err normalizeTrfParam(GCurve const* pCurve1, GCurve const* pCurve2, TrfParam const& trfParam, TrfParam* pNormalized);
