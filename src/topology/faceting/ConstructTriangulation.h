// The triangulation of one component of a face, ready to run.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class DelaunayEdgeIter;
class DomainMap;
class EdgeLoop;
class Face;
class FacetCntrl;
class Triangulation;

// Takes the points over into the plane of the map, which may be stretched for that. The triangulation refers to the arrays
// and the iterator: they must outlive it.
Err constructTriangulationObject(Face const* face, FacetCntrl const& facetCntrl, int triangulationType,
                                 Owner<DomainMap>* map, EdgeLoop const* outerLoop, Arr<int>& pntsPerLoop,
                                 Arr<double[2]>& uvs, Owner<DelaunayEdgeIter> const& edgeIter,
                                 Owner<Triangulation>* triangulation);

// The segments that a Delaunay triangulation must respect. Other triangulations need none and get none.
Err constructDelaunayEdgeIter(FacetCntrl const& facetCntrl, int triangulationType, Arr<int>& pntsPerLoop,
                              Arr<double[2]>& uvs, Owner<DelaunayEdgeIter>* iter);
