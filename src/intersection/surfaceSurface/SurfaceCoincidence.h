// Whether two surfaces are the same in space.
#pragma once

class PlaneDataCache;
class Surface;
class TessEpsCntrl;
class Trf;
class TrfUV;

// pTrf moves the first surface beforehand. pFoundTransform: there is a map between the parameters, from the second
// surface's to the first's; it may be true for surfaces that are parallel only. No tolerances: within 1e-9. The caches are
// filled for planes.
bool surfacesAreCoincident(Surface const* pSurf1, Surface const* pSurf2, Trf const* pTrf = nullptr,
                           bool* pFoundTransform = nullptr, TrfUV* pTrfUV2ToUV1 = nullptr,
                           bool* pOrientationsAgree = nullptr, TessEpsCntrl const* pTessEps = nullptr,
                           bool* pExactlyCoincident = nullptr, PlaneDataCache* pPlaneCache1 = nullptr,
                           PlaneDataCache* pPlaneCache2 = nullptr);

// Coincident with the same parameters.
bool surfacesAreEquivalent(Surface const* pSurf1, Surface const* pSurf2, Trf const* pTrf = nullptr,
                           TessEpsCntrl const* pTessEps = nullptr);
