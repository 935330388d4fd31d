// Profiles that a surface can't replace by smooth splines.
#pragma once

#include <vector>

#include "pictor/curves/splines/GNurbSpline.h"

// A polyline whose raw parameter is the number of the corner. At corner 1 it jumps up by a hundredth.
inline Owner<GCurve> makeBrokenCurve(std::vector<XYZ> const& corners) {
  Arr<WPoint> pnts;
  Arr<double> knots;
  knots.append(0);
  for (int i = 0; i < int(corners.size()); ++i) {
    XYZ const& pnt = corners[i];
    pnts.append({pnt.x, pnt.y, pnt.z});
    knots.append(i);
    if (i != 1) continue;
    pnts.append({pnt.x, pnt.y, pnt.z + 0.01});
    knots.append(i);
  }
  double const last = double(corners.size() - 1);
  knots.append(last);
  Owner<GCurve> curve(new GNurbSpline(/*degree=*/1, /*rational=*/false, /*periodic=*/false, pnts, knots));
  curve->boundCurve(0, last);
  return curve;
}
