// The surface ruled between two profiles, each a curve or a point: v = 0 on the first, v = 1 on the second.
#pragma once

#include "surfaces/Surface.h"

class RuledSurf : public Surface {
 public:
  A_RUNTIME(RuledSurf, Surface)

  GCurve const* getProfileCurve(int index) const;  // null: that profile is a point
  Err getProfilePoint(int index, double* pnt) const;
  bool isExtrudedRuledSurf() const;
};
