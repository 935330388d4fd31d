// The box around a body along the axes of a frame.
#pragma once

#include "basalt/Codes.h"

class Geometry;

// The axes must be at right angles, of any length. box receives its lowest and its highest corner: in the frame's coordinates,
// or with inModel the same two corners as points of the model. It is written on success alone.
Err computeBBoxesForCoordinateSystem(Geometry const* geom, double const* xAxis, double const* yAxis, double (*box)[3],
                                     bool inModel);
