// Values at equal steps.
#pragma once

// Whether t is one of n equally spaced values from 0 to 1, within the tolerance. A single value makes no grid.
bool isOnUniformGrid(int n, double t);
