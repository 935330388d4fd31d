// The intersection of two surfaces of any kinds, followed step by step.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Surface;
class TessEpsCntrl;
struct EdgePnt;
struct EdgePntVec;

// Follows the branch that leaves the start in its direction, up to the first of the end points that lies on it with a
// direction that leads back, or with ignoreEndDirs any. activeEndPnts: which ends count; null: all. checkEnvelope1, 2: the
// curve must stay within the surface's envelope. With pStoppedAtATangencyPoint it may also end where the surfaces touch, and
// then needs no end points. Periodic parameters run on without a jump, so that the last point's may differ by whole periods
// from the end's.
Err intersectSurfacesNumeric(Surface const* surf1, Surface const* surf2, EdgePntVec const& startPnt,
                             Arr<EdgePntVec> const& endPnts, Arr<bool> const* activeEndPnts, bool ignoreEndDirs,
                             bool checkEnvelope1, bool checkEnvelope2, TessEpsCntrl const& tol, Arr<EdgePnt>* pPnts,
                             int* pEndPntIndex = nullptr, bool* pIsArc = nullptr,
                             bool* pStoppedAtATangencyPoint = nullptr, EdgePnt* pTangencyEP = nullptr,
                             double* pTangencyPnt = nullptr);

// To one end, from whatever side it is reached.
Err intersectSurfacesNumeric(Surface const& surf1, Surface const& surf2, EdgePntVec const& start, EdgePnt const& end,
                             TessEpsCntrl const& tol, Arr<EdgePnt>* pnts, bool* isArc = nullptr);
