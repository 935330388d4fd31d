// Where an edge of the intersection graph comes from.
#pragma once

// Also the number of the list of a vertex that holds it.
enum POEType : int {
  PoeGeom0Edge = 0,
  PoeGeom1Edge = 1,
  PoeIntersectionEdge = 2,  // made by the Boolean: face 0 belongs to the first operand, face 1 to the second
};
