/*
 * Merges the crossings seen from both sides into one ascending row of points and fills the gaps
 * between them with evenly stepped ones.
 */
#include "Triangulation/faces/IsolinePoints.h"

#include <algorithm>

Arr<IsolinePoint> tessellateIsoline(Arr<IsolineCrossing> const& fromAbove, Arr<IsolineCrossing> const& fromBelow,
                                    double step) {
  Arr<double> coordinates;
  for (Arr<IsolineCrossing> const* crossings : {&fromAbove, &fromBelow})
    for (IsolineCrossing const& crossing : *crossings) coordinates.append(crossing.coordinate);
  std::sort(coordinates.begin(), coordinates.end());

  Arr<IsolinePoint> pnts;
  for (int i = 0; i < coordinates.size(); ++i) {
    double const coordinate = coordinates[i];
    if (i > 0) {
      if (coordinate - coordinates[i - 1] < STRIP_TOL) continue;
      // The step must be positive for this to end. Crossings at 0 and 1 with step 0.4 get 0.4 and
      // 0.8 between them.
      for (double x = pnts.back().coordinate + step; x < coordinate - STRIP_TOL; x += step) pnts.append({x, false});
    }
    pnts.append({coordinate, true});
  }
  return pnts;
}
