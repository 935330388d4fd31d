// The projection of each kind of curve onto a line.
//
// All fill the lowest and the highest line parameter reached and the curve parameters where that happens. One output at
// least is given. A range replaces the curve's own bounds.
#pragma once

#include "basalt/Codes.h"

class GCurve;
class GCylindricalHelix;
class GLine;

Err projectLineOnLine(GLine const* boundLine, GLine const* line, double* tMin, double* tMax, double* atMin,
                      double* atMax);
Err projectCircleOrEllipseOnLine(GCurve const* curve, double const* range, GLine const* line, double* tMin,
                                 double* tMax, double* atMin, double* atMax);
// An unbound helix has an extent only along lines that its axis crosses at a right angle.
Err projectCylindricalHelixOnLine(GCylindricalHelix const* helix, double const* range, GLine const* line, double* tMin,
                                  double* tMax, double* atMin, double* atMax);
