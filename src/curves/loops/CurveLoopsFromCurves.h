// Loops from curves in any order and of any sense.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class GCurve;

// Joins curves whose ends coincide. The loops hold copies with the tags, reversed where the chain needs it, and each curve
// is in one of them. Where more than two curves meet, those that close a loop are joined, others end there.
// tooShort: the index of a curve that is refused as too short, else -1.
Err getCurveLoopsFromCurves(Arr<GCurve const*> const& curves, OwnerArr<CurveLoop>* loops, int* tooShort = nullptr);

struct ShortCurveRequest {
  bool m_allowShortCurves = false;
};
// The rule that older results stand on: where more than two curves meet, they are joined in pairs in the order of the input.
// ERR_TOO_SHORT for a short curve; curves without any length are left out.
Err getCurveLoopsFromCurvesOLD(Arr<GCurve const*> const& curves, OwnerArr<CurveLoop>* loops, int* tooShort = nullptr,
                               ShortCurveRequest const* request = nullptr);
