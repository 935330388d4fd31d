// The part of a chain of curves between two places, as new curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/PolycurveFunctions.h"

class CurveLoop;
class GCurve;
class GNode;

// An open loop of copies. On a chain that isn't open an end before the start is reached over the chain's end. Normalised
// parameters run from 0 to 1 along each curve. An interval without length gives success and no loop.
Err makeLoopFromPolycurveInterval(bool normalized, OwnerArr<GCurve> const& chain, bool open,
                                  PolycurveParam const& start, PolycurveParam const& end, Owner<CurveLoop>& out);

// Appends copies to `curves`, or else to `nodes`. The interval can't pass the chain's end; the parameters are raw.
Err appendOpenPolycurveIntervalCurves(OwnerArr<GCurve> const& chain, PolycurveParam start, PolycurveParam end,
                                      OwnerArr<GCurve>* curves, OwnerArr<GNode>* nodes);
