// The boundary of a swept surface in its parameters.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

// Filled by the makers of swept and swept blend surfaces, for the edges of the faces on them. Points run with their
// boundary curves.
struct SweptBlendSurfUVData {
  Arr<UV> m_profileUVs[2];  // of the profiles at the path's start and end
  Arr<UV> m_sideUVs[2];     // of the curves that the profile's start and end points sweep
  bool m_profileIsArc[2] = {false, false};
  bool m_sideIsArc[2] = {false, false};

  void clear() { *this = SweptBlendSurfUVData(); }
};
