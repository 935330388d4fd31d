// Moves single curves of a closed planar loop sideways.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class GeomGenerator;

// Moves each curve by its own distance, to the side that GCurve::offset says, and trims or extends it to its neighbours. The
// new curves have the old tags or, with tagByIndex, their positions.
//
// ERR_NO_CURVE, without a warning: the distances don't suit the loop, which would lose a curve or turn inside out. The result
// is empty after every failure. There is no support for a generator yet, so the three numbers, the history of lines that
// bridge gaps, have no effect.
Err mock_partiallyOffsetPlanarClosedCurveLoop(CurveLoop const* loop, double const* normal, Owner<CurveLoop>& result,
                                              Arr<double> const& offsets, bool tagByIndex, GeomGenerator* generator,
                                              int gapHist0, int gapHist1, int gapHist2);
