#include "intersection/faceSplitting/EdgeRunsAlongSurface.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "surfaces/Surface.h"
#include "topology/PntWithinState.h"
#include "topology/edges/Edge.h"

// With the sign of the side, where the surface tells sides.
static double getHeight(XYZ const& pnt, Surface const& surface) {
  double foot[2], dist = 0;
  PntWithinState side = PNT_ON_BOUNDARY;
  if (surface.projectPntToSurf(pnt, foot, &dist)) return UNSET_DOUBLE;
  return !surface.getPointPositionWithRespectToSurface(pnt, &side) && side == PNT_INSIDE ? -dist : dist;
}

// The sine of the angle at which the edge leaves the surface, or what is parallel to it. Its sign tells to which side.
static double getSlope(Edge const& edge, double param, Surface const& surface) {
  XYZ pnt, dir, normal;
  double foot[2];
  if (edge.evalxyz(param, pnt, dir, nullptr) || dir.unit() || surface.projectPntToSurf(pnt, foot)) return UNSET_DOUBLE;
  surface.evaluate(foot, nullptr, nullptr, nullptr, normal);
  return vecDot(dir, normal);
}

bool edgeRunsAlongSurface(Edge const& edge, Surface const& surface, double vertexTol) {
  constexpr double LARGEST_SAG = 0.25;  // in chords: how far the edge may leave them
  constexpr double LARGEST_SLOPE = 0.1;
  int const numChords = edge.numPnts() - 1;
  double const sag = numChords > 1 ? LARGEST_SAG : 0;
  double const reach = 2 * vertexTol;  // of two edges that touch
  // The few chords of a small circle lean more than the edge itself does where it touches.
  auto const turnsAlongSurface = [&](int chord) {
    double const start = getSlope(edge, static_cast<double>(chord) / numChords, surface);
    double const end = getSlope(edge, static_cast<double>(chord + 1) / numChords, surface);
    return start * end < 0 || std::min(std::abs(start), std::abs(end)) < LARGEST_SLOPE;
  };
  XYZ before, after;
  (void)edge.getEdgePntXyz(0, 0, before);
  double low = getHeight(before, surface);
  for (int i = 1; i <= numChords; ++i) {
    (void)edge.getEdgePntXyz(i, 0, after);
    double const high = getHeight(after, surface), length = vecDist(before, after);
    double const nearest = low * high < 0 ? 0 : std::min(std::abs(low), std::abs(high));
    if (nearest <= reach + sag * length &&
        (std::abs(high - low) < LARGEST_SLOPE * length || (numChords > 1 && turnsAlongSurface(i - 1)))) {
      return true;
    }
    before = after;
    low = high;
  }
  return false;
}
