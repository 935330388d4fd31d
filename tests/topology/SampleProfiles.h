// Loops of curves from which tests make faces and prisms. Every curve has its own id.
#pragma once

#include <vector>

#include "curves/loops/CurveLoop.h"

// Lines from corner to corner and back to the first, with the ids from firstId on.
Owner<CurveLoop> makePolygonLoop(std::vector<XYZ> const& corners, int firstId = 11);

// Two half circles about the origin on z = 0, counter-clockwise from (radius, 0, 0).
Owner<CurveLoop> makeCircleLoop(double radius, int firstId = 11);
