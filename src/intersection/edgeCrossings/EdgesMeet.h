// Junctions of edges in the loops of a face.
#pragma once

enum GeomValidateWarnType : int;

class Edge;
class Face;
class TessEpsCntrl;

// Whether the first edge, as it runs in the loop of the face, ends where the second starts. Points that differ in the
// parameter plane are one only at a singular point of the surface, such as an apex; atSingularPnt tells that they lie on
// one.
bool twoEdgesMeetOnFace(Edge const* first, Edge const* second, Face const* face, TessEpsCntrl const& tols,
                        GeomValidateWarnType warnType, bool* atSingularPnt = nullptr);
