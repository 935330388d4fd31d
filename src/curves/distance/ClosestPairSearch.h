// The search for the closest points of any two curves but two lines.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;

// Raw parameters.
struct ClosestPair {
  double params[2];
  XYZ pnts[2];
  double dist;

  ClosestPair(GCurve const& curve1, GCurve const& curve2, double param1, double param2);
};

// Within the bounds that the curves have: an unbound one is searched on all its natural range, which only a line may not
// have. Critical: all pairs at right angles to both curves, the farthest ones included, and those at the ends; else those
// of them that are as near as the closest, within the vertex tolerance. Ends count where the originals have them, even where
// they don't bound the search. ERR_PARALLEL when all places on one of the curves are equally near, ERR_SINGULAR when many
// are.
Err findClosestPairs(GCurve const* const curves[2], GCurve const* const originals[2], bool critical,
                     Arr<ClosestPair>* pairs);

// No places on two stretches, each between ascending raw parameters, are nearer to each other.
Err getLowerBoundOfMinDistBetweenCrvSegs(GCurve const* curve1, GCurve const* curve2, double const window1[2],
                                         double const window2[2], double* lowerBound);

// Sorted by distance, then along the first curve, behind the first numSettled pairs, which stay as they are. Repeats count
// once; without `critical` only the closest ones are left.
void selectClosestPairs(GCurve const& curve1, GCurve const& curve2, bool critical, int numSettled,
                        Arr<ClosestPair>* pairs);
