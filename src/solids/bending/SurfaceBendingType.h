// How surfaces lie to the guide line of a bending.
#pragma once

#include "basalt/Codes.h"

class GLine;
class Surface;
class TessEpsCntrl;

enum SurfaceBendingType : int {
  Generic = 0,
  PerpendicularToLine = 1,  // a plane within one cross-section
  ParallelToLine = 2,       // swept along the line
  ParallelToOrthoLine = 3   // ruled by parallel lines, each within one cross-section
};

Err getSurfaceBendingType(Surface const* surf, GLine const* guideLine, TessEpsCntrl const* tols,
                          SurfaceBendingType* type);
