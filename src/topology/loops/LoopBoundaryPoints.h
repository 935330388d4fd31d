// The points of a loop's boundary in the parameter plane, thinned where a coarser boundary will do.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeLoop;
class Face;
struct PntOnEdge;

// In place of a step: the two ends of an edge and one point between them.
constexpr int BPI_VALUE_MEANING_USE_MIN_NUM_UVS = -123456;

// How many points are left of an edge when every bndPntIncr-th is taken, counted from both ends.
int getReducedEdgePntCount(int numEPs, int bndPntIncr);
// Whether point idx is one of them.
bool useEdgePnt(int idx, int numEPs, bool skipLastPnt, int bndPntIncr);
// The step, at most the one given, that keeps the edge's turns within the angle.
Err adjustBndPntIncrForEdge(Edge const* edge, int numEPs, double angleTol, int bndPntIncr, int* adjusted);

// Appends the start or the end of the edge as it runs on the face.
Err addPOEToArray(Face const* face, Edge const* edge, bool atStart, Arr<PntOnEdge>* pnts);
// Which of two loops, 0 or 1, the search for their crossings walks.
Err getCheckIdx(EdgeLoop const* loop0, EdgeLoop const* loop1, int* idx);
