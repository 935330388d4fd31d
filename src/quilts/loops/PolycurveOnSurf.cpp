#include "quilts/loops/PolycurveOnSurf.h"

char const* const PolycurveOnSurf::LoopTypeNames[4] = {"NotSetYet", "DegenPoint", "OpenLoop", "ClosedLoop"};

char const* const PolycurveOnSurf::IntervalLocationNames[7] = {
    "Unknown", "Outside", "OuterMostBoundary", "InnerBoundary", "OuterBoundary", "Inside", "Hole"};
