// Functions on vectors, lines and planes in space.
#pragma once

#include "basalt/geometry/Directions.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "basalt/geometry/Periods.h"
#include "basalt/geometry/VecArithmetic.h"
#include "basalt/geometry/XYZ.h"
