// Whether faces lie on one surface, have collapsed, or fill a hole of a neighbour.
#pragma once

#include "basalt/Codes.h"

class Face;
class PlaneDataCache;
class TessEpsCntrl;
class Trf;
class TrfUV;

// Whether the surfaces of the faces are the same in space, wherever their loops are.
//
// orientationsAgree: the faces' normals point the same way. second2first takes parameters of the second face to those of
// the first; it is valid when foundTrf says so. trf, tol, exact and the caches are those of surfacesAreCoincident.
bool facesAreCoincident(Face const* first, Face const* second, bool* orientationsAgree = nullptr,
                        bool* foundTrf = nullptr, TrfUV* second2first = nullptr, TessEpsCntrl const* tol = nullptr,
                        Trf const* trf = nullptr, bool* exact = nullptr, PlaneDataCache* cache1 = nullptr,
                        PlaneDataCache* cache2 = nullptr);

// Whether the boundary runs out along one edge and back along another in the same place.
bool faceIsDegenerate(Face const* face, TessEpsCntrl const& tol);

// Whether an edge of the face lies on a hole of the face beyond it.
Err faceIsOnInnerLoopOfAnAdjacentFace(Face const* face, bool* isOnInnerLoop);
