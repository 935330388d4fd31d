// The transform between two frames.
#pragma once

#include "basalt/Codes.h"

class Trf;

// Takes the coordinates that a point has in the first frame to those that it has in the second. A frame is its x and y
// axis and its origin.
Err setTrfBetweenCoordSystems(double const* x1, double const* y1, double const* origin1, double const* x2,
                              double const* y2, double const* origin2, Trf* trf);
