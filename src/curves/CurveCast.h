// A curve seen as one of the kinds.
#pragma once

#include "pictor/curves/GCurve.h"

// Null for a curve of another kind.
template <class Kind>
Kind const* curveCast(GCurve const* curve) {
  return curve && curve->isKindOf(Kind::s_GetARunTimeClass()) ? static_cast<Kind const*>(curve) : nullptr;
}
