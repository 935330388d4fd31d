// The algorithms that cut faces into triangles.
#pragma once

enum FacetingAlgorithm : int {
  FA_TRAPEZOIDS = 0,        // trapezoidation of the boundary polygon
  FA_DELAUNAY = 1,          // constrained, without refinement
  FA_REFINED_DELAUNAY = 2,  // constrained, with points added for the quality of the triangles
};
