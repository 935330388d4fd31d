// Traces of imprecise input in loops.
#pragma once

#include "basalt/Codes.h"
#include "curves/loops/CheckAndFlipCurveLoopsOptions.h"

class CurveLoop;
class TessEpsCntrl;

// Where this session checks accuracy: warns of the first small gap, tiny curve or line that is almost parallel to an axis.
// Only a debug mode makes it a failure; then the curves at fault are appended to refData, which may be null.
Err reportInaccurateCurveLoops(OwnerArr<CurveLoop> const& loops, TessEpsCntrl const& tols, bool isAskedFor,
                               Arr<GeomRefData>* refData);
