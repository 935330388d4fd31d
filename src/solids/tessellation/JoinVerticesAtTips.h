// Faces that end in a point, on their way to one mesh with their neighbours.
#pragma once

struct FacetingInfo;
struct TriangulationData;

// Along a side that has shrunk to a point, the triangles of a face have a row of vertices in one place. Makes them the one
// vertex that the neighbours have there, and takes the side off the records of the boundary.
void joinVerticesAtTips(FacetingInfo& info, TriangulationData& data);
