// Areas that polygons have in common, or not.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "basalt/geometry/UV.h"

class CurveLoop;
class GCurve;
class Plane;

// Measures along lines askew to most sides. The polygons may cross themselves and run either way.
class AreaScan {
 public:
  static constexpr int MAX_KINDS = 5;
  // The kinds are the caller's: a place is told by how many polygons of each kind it lies in.
  void add(std::vector<UV> const& polygon, int kind);
  double measure(std::function<bool(int const* numWithin)> const& counts);

 private:
  struct Side {
    UV m_low, m_high;
    int m_kind, m_polygon;
  };
  double measureLine(std::vector<Side const*> const& sides, double height,
                     std::function<bool(int const*)> const& counts);

  std::vector<Side> m_sides;
  std::vector<double> m_heights;  // of the corners
  int m_numPolygons = 0;
  // Along the last line:
  std::vector<std::pair<double, Side const*>> m_passages;
  std::vector<bool> m_isWithin;
};

// Polygons that are fine enough for this, in the parameters of the plane. A curve runs from the one parameter to the other.
std::vector<UV> makePolygon(GCurve const& curve, double start, double end, Plane const& plane);
std::vector<UV> makePolygon(CurveLoop const& loop, Plane const& plane);
