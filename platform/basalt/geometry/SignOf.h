// On which side of zero a number lies.
#pragma once

// 1 or -1, and 0 up to the tolerance.
inline int signOf(double value, double tol) { return value > tol ? 1 : value < -tol ? -1 : 0; }
