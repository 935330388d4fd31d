// Functions on vectors, lines and polygons in the plane.
#pragma once

#include "basalt/planar/Intervals.h"
#include "basalt/planar/Lines2d.h"
#include "basalt/planar/PointSets.h"
#include "basalt/planar/Polygons.h"
#include "basalt/planar/VecArithmetic2d.h"
