// Which sides of a loop of lines are left when it is offset, however many of them vanish at once.
#pragma once

#include <vector>

#include "basalt/Geometry.h"

class CurveLoop;
class LoopSurroundings;

// By how much walls that go on in one line may be off: an eighth of an inch.
constexpr double OUT_OF_LINE = 1.0 / 96;

// The numbers of the lines that the sides come from, in the order in which the sides meet. Empty when several loops are left,
// or none.
std::vector<int> findSidesBeyondStrips(CurveLoop const& lines, double distance, XYZ const& normal,
                                       LoopSurroundings const& surroundings);
