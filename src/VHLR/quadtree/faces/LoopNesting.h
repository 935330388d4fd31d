// Which loops of a face lie inside others.
#pragma once

#include "basalt/Codes.h"
#include "faceops/queries/LoopTreeNode.h"

class Face;
class GEdgeLoop;
class LoopPolygons;

// The loops that the engine rebuilds touch each other: wholeLoops compares all their points, not just the first.
bool isLoopInsideLoop(EdgeLoop const* loop, EdgeLoop const* other, LoopPolygons& polygons);
void insertLoopIntoNestingTree(Arr<EdgeLoop*> const& loops, LoopTreeNode& root, bool wholeLoops,
                               LoopPolygons& polygons);
// Of the deepest node.
int findContainingLoopIndex(LoopTreeNode const& root, EdgeLoop const* loop, bool wholeLoops, LoopPolygons& polygons);

// For each hole the index of the innermost loop around it; -1: none. As through the tree of all the loops, but each hole
// only meets those near it.
Arr<int> findLoopsAroundHoles(Arr<EdgeLoop*> const& loops, Arr<EdgeLoop*> const& holes, bool wholeLoops);

// The closed loops. Either output may be null.
void splitLoopsByOrientation(Face const* face, Arr<EdgeLoop*>* ccw, Arr<EdgeLoop*>* cw);

// In the middle of the first stretch inside the loop, on a line across it. Fails where that is narrower than minWidth.
Err findAPointInsideLoopVHLR(GEdgeLoop const* loop, double uv[2], double minWidth);
