#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class GArc;
class GLine;

// Crossings of a line and an arc of one plane, also where an end only comes near. *outcome: CSR_POINTS or CSR_DISJOINT.
// ERR_NOT_APPLICABLE: the line leaves the plane.
Err intersectCoplanarLineAndArc(GLine const* line, GArc const* arc, bool withinBounds1, bool withinBounds2, double tol,
                                CompareSetResult* outcome, Arr<double>* lineParams, Arr<double>* arcParams);
