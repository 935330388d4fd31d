// What the projection of a curve covers of a line.
#pragma once

#include <utility>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"

inline double getLineParam(GLine const& line, double const* pnt) {
  double fromOrigin[3];
  vecSub(pnt, line.getOrigin(), fromOrigin);
  return vecDot(fromOrigin, line.getVec());
}

// Where a point of another line falls on this one.
inline double getLineParam(GLine const& line, GLine const& other, double paramOnOther) {
  double pnt[3];
  other.evaluate(false, paramOnOther, pnt);
  return getLineParam(line, pnt);
}

// The lowest and the highest line parameter, each with the parameter at which the curve reaches it.
struct LineExtent {
  double lowest = 0, highest = 0, atLowest = 0, atHighest = 0;

  LineExtent() = default;
  // From the two ends of a curve. A projection to one point has its lowest at the end and its highest at the start.
  LineExtent(double start, double atStart, double end, double atEnd)
      : lowest(start), highest(end), atLowest(atStart), atHighest(atEnd) {
    if (end > start) return;
    std::swap(lowest, highest);
    std::swap(atLowest, atHighest);
  }

  void include(double lineParam, double at) {
    if (lineParam < lowest) {
      lowest = lineParam;
      atLowest = at;
    }
    if (lineParam > highest) {
      highest = lineParam;
      atHighest = at;
    }
  }

  // Each output may be null.
  void write(double* tMin, double* tMax, double* atMin, double* atMax) const {
    if (tMin) *tMin = lowest;
    if (tMax) *tMax = highest;
    if (atMin) *atMin = atLowest;
    if (atMax) *atMax = atHighest;
  }
};
