// The intersection of two surfaces from a point of it to the nearest of some others.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Surface;
class TessEpsCntrl;
struct EdgePnt;
struct EdgePntVec;

// Along an exact curve where the surfaces have one, else as intersectSurfacesNumeric, whose arguments these are. An end
// counts when its direction leads back along the curve, or with bIgnoreEndPntDirs always. *pIsArc: the exact curve is an arc.
Err intersectSurfacesGivenStartPnt(Surface const* pSurf1, Surface const* pSurf2, EdgePntVec const& startPnt,
                                   Arr<EdgePntVec> const& candidateEndPnts, Arr<bool> const* pActiveEndPnts,
                                   bool bIgnoreEndPntDirs, bool bCheckEnvelope1, bool bCheckEnvelope2,
                                   TessEpsCntrl const& tessEps, Arr<EdgePnt>* pIntPnts, int* pEndPntIdx = nullptr,
                                   bool* pIsArc = nullptr, bool* pStoppedAtATangencyPoint = nullptr,
                                   EdgePnt* pTangencyEP = nullptr, double* pTangencyVec = nullptr);
