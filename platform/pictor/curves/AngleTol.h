// From which angle on directions are told apart.
#pragma once

class TessEpsCntrl;

// A type of tolerance set that differs from the default in this angle alone.
constexpr int FINE_ANGLES = 2;

// A tenth of a degree. In a set with fine angles it is so small that over 5 feet they add up to a vertex tolerance.
double getAngleTol(TessEpsCntrl const& tols);
