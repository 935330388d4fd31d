/*
 * Pulls points that lie on no closed chain onto close neighbours, so that both have the same
 * coordinates. Segments are first stripped from free ends until none is left; the points this
 * leaves bare are then looked up among the others. Only coordinates change, so indices in the
 * segments stay valid.
 */
#include "Triangulation/delaunay/LoosePoints.h"

#include <algorithm>
#include <vector>

#include "basalt/planar/PointSets.h"

// Takes the ends of open chains away until only closed ones are left.
static std::vector<bool> findLoosePoints(int pointCount, Arr<int[2]> const& segments) {
  struct Neighbours {
    int count = 0;
    int combined = 0;  // by exclusive or: the last one left is known
  };
  std::vector<Neighbours> neighbours(pointCount);
  auto const change = [&](int point, int neighbour, int difference) {
    neighbours[point].count += difference;
    neighbours[point].combined ^= neighbour;
  };
  for (auto const& [a, b] : segments) {
    if (std::min(a, b) < 0 || std::max(a, b) >= pointCount || a == b) continue;
    change(a, b, 1);
    change(b, a, 1);
  }
  std::vector<bool> isLoose(pointCount);
  for (int i = 0; i < pointCount; ++i) {
    // In a chain 0-1-2, point 0 lets go of 1, which then knows only 2 and goes next.
    for (int end = i; neighbours[end].count == 1;) {
      int const next = neighbours[end].combined;
      change(end, next, -1);
      change(next, end, -1);
      end = next;
    }
  }
  for (int i = 0; i < pointCount; ++i) isLoose[i] = neighbours[i].count == 0;
  return isLoose;
}

bool joinLoosePoints(Arr<double[2]>& points, Arr<int[2]> const& segments, double tol) {
  std::vector<bool> const isLoose = findLoosePoints(points.size(), segments);
  if (std::find(isLoose.begin(), isLoose.end(), true) == isLoose.end()) return false;
  bool hasJoined = false;
  PointFinder finder(tol);
  // Points of closed chains go in first and never move. A loose one without a match is added too,
  // so later ones can join it.
  for (bool const takesLoose : {false, true}) {
    for (int i = 0; i < points.size(); ++i) {
      if (isLoose[i] != takesLoose) continue;
      double const place[3] = {points[i][0], points[i][1], 0};
      int const other = takesLoose ? finder.find(place) : -1;
      if (other < 0) {
        finder.add(place, i);
      } else {
        std::copy(points[other], points[other] + 2, points[i]);
        hasJoined = true;
      }
    }
  }
  return hasJoined;
}
