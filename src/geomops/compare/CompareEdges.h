// Edges of two geometries that are compared face by face. Geometry 0 is the first, 1 the second.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "geomops/compare/EdgeIvl.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Edge;
class Face;
class TessEpsCntrl;
class TrfUV;

using FacesByTag = crs::Map<int, Face const*>;
using EdgesByTag = crs::Map<int, Edge const*>;

// Where an edge of the first geometry and one of the second coincide. Both of the faces of an edge ask for it.
using EdgePairOverlapMap = crs::Map<std::pair<Edge const*, Edge const*>, Arr<EdgeOverlap>>;

// The edges of the other geometry that may be this edge of geometry geomIdx: the one with its tag if that runs between the
// same faces, else, unless byTagOnly, all edges of the other face that do. The faces are a pair with one tag, and the edge
// lies on its geometry's one. Each array of maps has an entry for either geometry.
Err findComparisonEdges(Edge const* edge, int geomIdx, Face const* face0, Face const* face1, EdgesByTag const* edgeMaps,
                        FacesByTag const* faceMaps, bool byTagOnly, Arr<Edge const*>* edges, bool* foundByTag);

// Whether two edges have the same points on their faces. uvMap leads from the parameters of face B to those of face A; the
// flags say that it is the identity or a translation.
//
// With collectIvls the stretches where they coincide are appended to the lists. Those of edge B have their points in the
// parameters of face A, but for a translation in those of face B.
Err compareEdgeGeoms(Edge const* edgeA, Face const* faceA, Edge const* edgeB, Face const* faceB,
                     TessEpsCntrl const* tol, TrfUV const* uvMap, bool isIdentity, bool isTranslation, bool collectIvls,
                     EdgePairOverlapMap* overlaps, bool* edgesDiffer, Arr<EdgeIvl>* ivlsA, Arr<EdgeIvl>* ivlsB);
