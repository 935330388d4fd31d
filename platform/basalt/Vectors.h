// Functions on vectors, lines and planes in space.
#pragma once

#include "basalt/Directions.h"
#include "basalt/LinesAndPlanes.h"
#include "basalt/Periods.h"
#include "basalt/VecArithmetic.h"
#include "basalt/XYZ.h"
