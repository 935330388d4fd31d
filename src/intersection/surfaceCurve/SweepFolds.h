#pragma once

class GCurve;

// Whether the surface that a curve sweeps along a unit vector folds, as the curve turns over the vector or runs along it all
// the way. Only turns that show between the given number of samples are found, at least two.
bool foldsWhenSwept(GCurve const& curve, double const* dir, int numSamples);
