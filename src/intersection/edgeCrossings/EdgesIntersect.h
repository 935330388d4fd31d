// Whether two edges of a face cross.
#pragma once

#include "basalt/Codes.h"

class Edge;
class EdgesIntersectVersion;
class Face;
class TessEpsCntrl;

// Finds one crossing on the face. Parameters and ends are counted along the face's loop; whereOnA and whereOnB take values
// of WhichEnd.
//   ignoreEnds: no crossings at the start or end of an edge
//   simpleTest: by the stored points alone
//   ignoreSharedVertices: not where one edge follows the other
// The last rule, and the confirmation by tangents, count only if one of the last four outputs is asked for.
bool edgesIntersect(Edge const* edgeA, Edge const* edgeB, Face const* face, double* paramA, double* paramB,
                    bool ignoreEnds, bool simpleTest, bool ignoreSharedVertices, bool* crossesInsideA,
                    bool* crossesInsideB, int* whereOnA, int* whereOnB, EdgesIntersectVersion const* version);

// A quick test that answers false only for edges which can't meet.
Err edgesMayIntersect(Edge const* edgeA, int sideA, Edge const* edgeB, int sideB, TessEpsCntrl const* tols,
                      bool* mayIntersect);

// Whether B follows A in the loop of the face, or comes before it. skipDegenerate: past edges that are points on the face.
bool edgesAreAdjacent(Edge const* edgeA, Edge const* edgeB, bool before, Face const* face, bool skipDegenerate);
