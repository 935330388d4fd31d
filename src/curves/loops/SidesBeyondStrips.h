// Which sides of a loop of lines are left when it is offset, however many of them vanish at once.
#pragma once

#include <vector>

#include "basalt/Geometry.h"

class CurveLoop;
class LoopSurroundings;

// The numbers of the lines that the sides come from, in the order in which the sides meet. Empty when several loops are left,
// or none.
std::vector<int> findSidesBeyondStrips(CurveLoop const& lines, double distance, XYZ const& normal,
                                       LoopSurroundings const& surroundings);
