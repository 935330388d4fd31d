// A stand-in for profiles whose curves don't hang together.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;

bool hasAnyCurve(CurveLoop const& loop);

// A chain of lines through one point of each curve, closed if the loop is closed or comes back to its start.
// ERR_BAD_ARGUMENTS: there is no curve.
Err makeFallbackPolylineLoop(CurveLoop const& loop, Owner<CurveLoop>& replacement, bool& areCurvesMissing);
