// Boxes and polylines of loops, and loops that enclose nothing.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class DBView;
class GPolyLine;
class TessEpsCntrl;
class TessellationTols;

// box: the lowest and the highest corner. False when no curve has a box. Curves have the same one in all views.
bool computeCurveLoopBBox(CurveLoop const* loop, double (*box)[3], DBView const* view = nullptr);
// endsOnly: the box of the vertices.
Err estimateCurveLoopBBox(CurveLoop const* loop, double* minCorner, double* maxCorner, bool endsOnly);

// Seen along the normal, the loop encloses less than a square with the short-curve tolerance as its side.
bool isCurveLoopDegenerate(CurveLoop const& loop, double const* normal, TessEpsCntrl const& tols);
// All curves are lines on one line.
bool isCurveLoopDegenerateHack(CurveLoop const& loop);

// Shared ends of neighbours come twice.
Err polyLineFromCurveLoop(CurveLoop const* loop, TessellationTols const& tols, Owner<GPolyLine>* out);

extern "C" Err dbgDrawCurveLoopInternal(CurveLoop const* loop);  // for the host's debug drawing
