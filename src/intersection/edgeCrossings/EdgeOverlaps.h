// Edges that coincide, and neighbours that are one edge but for their division.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Edge;
class Face;
class TessEpsCntrl;
class Trf;
struct EdgeDataCache;

// The stretches where the edges are within tol of each other. trf maps edge A into B's space.
Err findEdgeOverlaps(Edge const* edgeA, Edge const* edgeB, double tol, Arr<EdgeOverlap>* overlaps,
                     Trf const* trf = nullptr, EdgeDataCache* cacheA = nullptr, EdgeDataCache* cacheB = nullptr);
bool areEdgesCoincident(Edge const* edgeA, Edge const* edgeB, double tol, bool* sameDirection = nullptr);

// Tells whether two edges that follow each other in a loop may become one.
class CEdgesAreEquivalent {
 public:
  virtual ~CEdgesAreEquivalent() = default;
  virtual bool areEdgesEquivalent(Edge const* first, Edge const* second, bool surfacesCoincide) const = 0;
};

// The runs of at least two equivalent edges in the loops of the face, each as its first and last edge. Without a test:
// edges between the same two faces that join smoothly.
Err findCoincidentEdgeChains(Face const* face, TessEpsCntrl const& tols, CEdgesAreEquivalent const* test,
                             Arr<std::pair<Edge const*, Edge const*>>* chains);
