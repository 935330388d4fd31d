// An order of points by height.
#pragma once

// By z, then y, then x, where differences up to the tolerance don't count. Also true for equal points, so that it is no order
// to sort with.
bool compareVec3dByZ(double const (&a)[3], double const (&b)[3]);
