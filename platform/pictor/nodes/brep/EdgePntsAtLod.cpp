/*
 * Thins out an edge for small drawings: one function picks how many points to show, the other maps
 * a shown point to a stored one.
 */
#include "pictor/nodes/brep/EdgePntsAtLod.h"

#include <algorithm>
#include <cmath>

#include "pictor/nodes/GLod.h"

int countPntsAtLod(GEdge const& edge, int lod) {
  constexpr int FEWEST_SEGMENTS = 3;  // else round outlines would collapse
  int const numSegments = edge.numPnts() - 1;
  if (numSegments <= FEWEST_SEGMENTS) return edge.numPnts();
  double const numPixels = std::floor(edge.approxLength() * LODManager::findLocalToPixelScale(lod));
  return numPixels < numSegments ? std::max(int(numPixels), FEWEST_SEGMENTS) + 1 : edge.numPnts();
}

int getPntAtLod(GEdge const& edge, int i, int count) {
  int const last = edge.numPnts() - 1;
  // Rounds to the nearest: 5 of 11 points are 0, 3, 5, 8 and 10.
  return count > last ? i : (2 * i * last + count - 1) / (2 * (count - 1));
}
