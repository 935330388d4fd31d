/*
 * Answers yes or no about curves, lengths and arc angles through the curves' own queries, keeping
 * no state between calls.
 */
#include "pictor/curves/CurveValidation.h"

#include <algorithm>

#include "pictor/curves/GCurve.h"

namespace GNodeInputValidation {

bool isBoundCurve(GCurve const* curve) { return curve && curve->isBound(); }

bool isBoundCurve_(GCurve const* curve) { return isBoundCurve(curve); }

bool isCurveNotDegenerate(GCurve const* curve) { return curve && !curve->isDegenerate(DOUBLE_EPS); }

bool isCurveNotDegenerate_(GCurve const* curve) { return isCurveNotDegenerate(curve); }

// A closed curve passes only when short, and a closure test that fails answers false.
bool isCurveOpenOrShort_(GCurve const* curve) {
  bool closed = false;
  return curve && !curve->computeCurveClosure(TessEpsCntrl(), &closed) && (!closed || curve->isTooShort());
}

bool isNonHelicalCurve(GCurve const* curve) { return curve && curve->curveType() != GCT_HELIX; }

bool hasNoHelicalCurves_(Arr<GCurve const*> const& curves) {
  // An empty array passes.
  return std::all_of(curves.begin(), curves.end(),
                     [](GCurve const* curve) { return !curve || isNonHelicalCurve(curve); });
}

bool isNotTooShortLengthForCurve_(double length) { return length > TessDefaults::ShortCurveTol; }

}

namespace GNodeCreationValidation {

// Equal angles fail; the slack lets a full turn pass despite rounding, as with 0 to TWO_PI +
// 1e-10.
bool areStartEndAnglesValidForArc_(double start, double end) {
  return start < end && end - start <= TWO_PI + DOUBLE_EPS;
}

}
