// Polygons in the parameters of a plane, and what they run round.
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

class CurveLoop;
class GCurve;
class Plane;

using UVPolygon = Arr<UV>;

// Fine enough to measure areas. A curve runs from the one parameter to the other.
UVPolygon makePolygon(GCurve const& curve, double start, double end, Plane const& plane);
UVPolygon makePolygon(CurveLoop const& loop, Plane const& plane);

// How often the polygon, which may cross itself, runs round the point, counter-clockwise.
int countTurns(UVPolygon const& polygon, UV const& pnt);

// The area of all places that count, as far up and down as the first polygon reaches. A place is told how many polygons of each
// kind it lies in.
struct PolygonOfKind {
  UVPolygon polygon;  // may cross itself and run either way
  int kind;
};
using NumWithin = std::array<int, 4>;
double measureArea(std::vector<PolygonOfKind> const& polygons, std::function<bool(NumWithin const&)> const& counts);
