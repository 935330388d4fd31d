// Regions for tests.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

using Region = Arr<Arr<double[2]>>;

// Points are stored as given, neither closed nor checked, so that open, empty or invalid polygons
// can be made.
inline Region makeRegion(std::vector<std::vector<UV>> const& polygons) {
  Region region;
  for (std::vector<UV> const& points : polygons) {
    Arr<double[2]>& polygon = region.extend();
    for (UV const& pnt : points) polygon.append(pnt);
  }
  return region;
}

// Counter-clockwise and closed.
inline std::vector<UV> makeRectangle(double left, double bottom, double right, double top) {
  return {{left, bottom}, {right, bottom}, {right, top}, {left, top}, {left, bottom}};
}
inline std::vector<UV> makeSquare(double low, double high) { return makeRectangle(low, low, high, high); }

// Clockwise polygons count as negative.
inline double getArea(Arr<double[2]> const& polygon) {
  // Triangles fan out from the first point. For makeSquare(0, 2) they add 4 and 4, and the closing
  // point adds nothing.
  double twice = 0;
  for (int i = 2; i < polygon.size(); ++i)
    twice += vecCross2d(UV(polygon[i - 1]) - UV(polygon[0]), UV(polygon[i]) - UV(polygon[0]));
  return twice / 2;
}
// Holes must run clockwise to be subtracted; if both run counter-clockwise, their areas add up.
inline double getArea(Region const& region) {
  double sum = 0;
  for (Arr<double[2]> const& polygon : region) sum += getArea(polygon);
  return sum;
}
