// Curves cut in two.
#pragma once

#include "basalt/Codes.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GGroup.h"

// The two parts take the place of the curve, which is deleted: at the end of the group, or, without a group, with the
// caller, who then asks for them. r runs from 0 to 1 and is below 1 for a polyline.
Err splitGCurveAtRelativeParam(GCurve* curve, double r, GGroup* group, GCurve** first = nullptr,
                               GCurve** second = nullptr);
Err splitGPolyLineAtRelativeParam(GPolyLine* polyline, double r, GGroup* group, GPolyLine** first = nullptr,
                                  GPolyLine** second = nullptr);
