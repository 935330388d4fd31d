// Whether loops run through the same points, or meet.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class TessEpsCntrl;
class Trf;

struct CurveLoopCoincidenceOptions {
  bool m_allowDifferentCounts = false;  // compares as many curves as the shorter loop has
  bool m_reserved = true;
};

// Curve for curve, whichever curve each loop starts with; reversed: they run in opposite senses. The transform, which may be
// null, moves loop 1 before the comparison.
Err curveLoopsAreCoincident(CurveLoop const* loop1, CurveLoop const* loop2, Trf const* trf,
                            CurveLoopCoincidenceOptions const* options, TessEpsCntrl const& tols, bool* coincident,
                            bool* reversed);

Err curveLoopsIntersect(CurveLoop const& loop1, CurveLoop const& loop2, bool* intersect);
bool curveLoopsIntersect(CurveLoop const* loop1, CurveLoop const* loop2);  // true also when it can't be told
