// How many cells of a grid a stretch of parameters takes.
#pragma once

#include <algorithm>
#include <climits>
#include <cmath>

#include "basalt/Codes.h"

// Rounds up, below 0 towards 0. Fails when a grid with as many on both sides of the seed, in three rows, would have more patches
// than can be counted, as for a request without bounds.
inline Err countCells(double widths, int& count) {
  constexpr double MAX_CELLS = (INT_MAX / 3 - 2) / 2;
  if (!(widths <= MAX_CELLS)) return ERR_FAILURE;
  count = static_cast<int>(std::ceil(std::max(widths, 0.0)));
  return ERR_SUCCESS;
}
