// From which angle on directions are told apart.
#pragma once

class TessEpsCntrl;

// Added to the type of a tolerance set. All other tolerances stay those of the type.
constexpr int FINE_ANGLES = 1 << 16;

// A tenth of a degree. In a set with fine angles it is so small that over 5 feet it adds up to a vertex tolerance.
double getAngleTol(TessEpsCntrl const& tols);
