#include "intersection/faceSplitting/LeapsRoundPole.h"

#include <cmath>

#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/Surface.h"

bool leapsRoundPole(Arr<EdgePnt> const& pnts, int side, Surface const& surface) {
  constexpr double LARGEST_LEAP = 0.05;  // in turns
  for (int i : {0, 1}) {
    double period = 0;
    if (!surface.isParamCyclic(i, &period)) continue;
    for (int k = 1; k < pnts.size(); ++k) {
      if (std::abs(pnts[k][side][i] - pnts[k - 1][side][i]) <= LARGEST_LEAP * period) continue;
      bool hasPole = false;
      return !surface.findSingularities(&hasPole) && hasPole;
    }
  }
  return false;
}
