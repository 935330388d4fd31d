// Functions on vectors, lines and polygons in the plane.
#pragma once

#include "basalt/Intervals.h"
#include "basalt/Lines2d.h"
#include "basalt/PointSets.h"
#include "basalt/Polygons.h"
#include "basalt/VecArithmetic2d.h"
