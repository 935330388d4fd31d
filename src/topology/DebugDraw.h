// Drawing for debugging, through entries that are looked up by name. 0, or 1 when the entry is missing or throws.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class Edge;
class EdgeLoop;
class Envelope;
class Face;
class GCurve;
class GNode;
class Outline;
class Surface;

int dbgDrawGNode(GNode const* node);
int dbgDrawCurve(GCurve const* curve, int = 0);
int dbgDrawCurveLoop(CurveLoop const* loop);
int dbgDrawEdge(Edge const* edge);
int dbgDrawEdgeLoop(EdgeLoop const* loop);
int dbgDrawFace(Face const* face);
int dbgDrawOutline(Outline const* outline);
int dbgDrawPoint(double const* pnt);

// The part of the surface within the envelope, with isoparametric curves between its borders. Null: the surface's own.
Err debugDrawSurface(Surface const* surface, Envelope const* envelope, int uCount, int vCount);
