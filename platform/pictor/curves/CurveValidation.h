// Predicates behind the argument checks of the public interface.
#pragma once

#include "basalt/Containers.h"

class GCurve;

namespace GNodeInputValidation {
bool isBoundCurve(GCurve const*);
bool isBoundCurve_(GCurve const*);
bool isCurveNotDegenerate(GCurve const*);
bool isCurveNotDegenerate_(GCurve const*);  // !isDegenerate(1e-9)
bool isCurveOpenOrShort_(GCurve const*);    // ends farther apart than v, or the whole curve shorter than s
bool isNonHelicalCurve(GCurve const*);
bool hasNoHelicalCurves_(Arr<GCurve const*> const&);  // null entries are skipped
bool isNotTooShortLengthForCurve_(double length);     // > 0.0026041666640625
}
namespace GNodeCreationValidation {
bool areStartEndAnglesValidForArc_(double start,
                                   double end);  // start < end, end - start at most 6.28318530717958 + 1e-9
}
