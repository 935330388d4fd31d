// Predicates behind the argument checks of the public interface, which makes the messages. A null curve answers false.
#pragma once

#include "basalt/Containers.h"

class GCurve;

namespace GNodeInputValidation {
bool isBoundCurve(GCurve const* curve);
bool isBoundCurve_(GCurve const* curve);
bool isCurveNotDegenerate(GCurve const* curve);
bool isCurveNotDegenerate_(GCurve const* curve);
bool isCurveOpenOrShort_(GCurve const* curve);  // ends apart by more than the vertex tolerance, or a short curve
bool isNonHelicalCurve(GCurve const* curve);
bool hasNoHelicalCurves_(Arr<GCurve const*> const& curves);  // null entries are skipped
bool isNotTooShortLengthForCurve_(double length);
}

namespace GNodeCreationValidation {
bool areStartEndAnglesValidForArc_(double start, double end);  // ascending, at most a full turn
}
