// Triangles joined to quadrilaterals.
#pragma once

#include "Triangulation/quads/TriOrQuadFacet.h"
#include "basalt/Codes.h"
#include "basalt/Containers.h"

class FacetedTopology;
class TriangulationInterface;

class FacetingUtils : public ReferenceableClass {
 public:
  // One facet for each triangle that isn't degenerate. Two neighbours in one plane become a quadrilateral where it is convex:
  // the later facet is left without corners. Replaces what the array held.
  static Err convertTrianglesToQuads(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>* facets);

 private:
  static Err convertTrianglesToQuads_(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>* facets);
  static Err makeTriangles(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>* facets);
  static void mergeTriangles(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>& facets);
  static bool twoFacetsToQuad(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>& facets, int facetIdx,
                              int otherFacetIdx);
};

// The same for a mesh. After a failure there are no facets.
Err faceTriToQuad(FacetedTopology const& topology, Arr<TriOrQuadFacet>* facets);
