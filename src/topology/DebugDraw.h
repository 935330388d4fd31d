// Drawing for debugging, through entries that are looked up by name. 0, or 1 when the entry is missing or throws.
#pragma once

class Edge;
class GNode;

int dbgDrawGNode(GNode const* node);
int dbgDrawEdge(Edge const* edge);
int dbgDrawPoint(double const* pnt);
