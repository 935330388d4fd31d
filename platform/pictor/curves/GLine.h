// A line: P(t) = origin + t dir, t = signed distance.
#pragma once

#include "pictor/curves/GCurve.h"

class GLine : public GCurve {
 public:
  explicit GLine(int tag = -1);                             // through 0 along x, unbound
  GLine(double const* p0, double const* p1, int tag = -1);  // segment, [0, |p1 - p0|]
  GLine(XYZ const pnts[2], int tag = -1);                   // the same
  GLine(bool bounded, double const* p, double const* q,
        int tag = -1);  // true: segment p q; false: unbound through p with DIRECTION q
  double const* getOrigin() const;
  double const* getVec() const;                     // getVec
  void setOrigin(double const*);                    // direction and bounds stay
  Err changeVec(double const*);                     // made unit; bounds stay; zero: 6, unchanged
  Err setEnds(double const* p0, double const* p1);  // origin p0, bounds [0, |p1 - p0|]
  Err setEnd(int end, double const* p);             // setEnds with the other end kept
  double pntLineDist(double const* pnt) const;      // from the infinite line, never negative
  void assign(GLine const&);                        // geometry and bounds; tag and graphics stay
};
