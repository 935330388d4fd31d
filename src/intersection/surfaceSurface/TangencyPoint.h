// The places where two surfaces that cross also touch.
#pragma once

#include "basalt/Codes.h"

class Surface;
class TessEpsCntrl;
struct EdgePnt;

// Looks near a common point for one where branches of the intersection meet (*pOnTangency false) or the surfaces cling to
// each other (true). ERR_SUCCESS also when there is none. pDist: from the given point, UNSET_DOUBLE when none; pGap: between
// the surfaces where the search ended, UNSET_DOUBLE when there was no need to search or it didn't converge.
Err locateNearbyTangencyPoint(Surface const* surf1, Surface const* surf2, double const* uv1, double const* uv2,
                              TessEpsCntrl const& tol, bool* pFound, bool* pOnTangency, EdgePnt* pTangencyEP,
                              double* pTangencyPnt, double* pDist, double* pGap);
