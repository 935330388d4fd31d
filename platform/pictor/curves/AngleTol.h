// From which angle on directions are told apart.
#pragma once

class TessEpsCntrl;

// One of them may be added to the type of a tolerance set. All other tolerances stay those of the type.
constexpr int FINE_ANGLES = 1 << 16, FINEST_ANGLES = 3 << 16;
// The finest angles, and a vertex tolerance of 1e-8.
constexpr int FINE_VERTICES = 7 << 16;

// A tenth of a degree. In a set with fine angles it is so small that over 5 feet it adds up to a vertex tolerance, and over 50
// feet with the finest.
double getAngleTol(TessEpsCntrl const& tols);
