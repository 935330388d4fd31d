// The surface ruled between two profiles, each a curve or a point: v = 0 on the first, v = 1 on the second.
#pragma once

#include "surfaces/Surface.h"

class RuledSurf : public Surface {
 public:
  A_RUNTIME(RuledSurf, Surface)

  enum RuledSurfGeomType : int {
    RuledSurfBad = -1,
    RuledSurfPlane = 0,
    RuledSurfCylinder = 1,
    RuledSurfCone = 2,
    RuledSurfOther = 3,
    RuledSurfSingular = 4
  };

  RuledSurfGeomType getGeomType() const;
  GCurve const* getProfileCurve(int index) const;  // null: that profile is a point
  Err getProfilePoint(int index, double* pnt) const;
  bool isExtrudedRuledSurf() const;
};
