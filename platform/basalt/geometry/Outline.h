// Boxes along the axes, in space and in the plane.
#pragma once

#include <algorithm>
#include <cmath>

#include "basalt/geometry/XYZ.h"

class Trf;

// A closed box in space, empty at first; boxes that only touch count as meeting. Empty means that the maximum is below
// the minimum in some coordinate. Points that are not finite never enter it.
class Outline {
 public:
  double m_min[3] = {UNSET_DOUBLE, UNSET_DOUBLE, UNSET_DOUBLE};
  double m_max[3] = {-UNSET_DOUBLE, -UNSET_DOUBLE, -UNSET_DOUBLE};

  Outline() = default;
  Outline(double const lo[3], double const hi[3]);

  bool isEmpty() const { return !(m_min[0] <= m_max[0] && m_min[1] <= m_max[1] && m_min[2] <= m_max[2]); }
  void makeEmpty() { *this = Outline(); }
  void addPoint(double const p[3]);
  void add(Outline const& o);
  // On both sides; a negative margin may empty the box.
  void addMargin(double m);
  void addMargins(double const m[3]);

  XYZ getMinimumPoint() const { return m_min; }
  XYZ getMaximumPoint() const { return m_max; }
  double getDiagonalLength() const { return isEmpty() ? 0.0 : vecDist(m_min, m_max); }
  // 0..3 around the bottom, counter-clockwise from the minimum; k + 4 lies above k.
  XYZ getCorner(int k) const;

  // With a negative tolerance: strictly inside.
  bool contains(double const p[3], double tol = 0) const;
  bool containsOtherOutline(Outline const& o, double tol) const;
  // With a negative tolerance: the overlap is deeper than its size.
  bool intersects(Outline const& o, double tol = 0) const { return intersects(*this, o, tol); }
  static bool intersects(Outline const& a, Outline const& b, double tol);

  // Intersects in the first `dims` coordinates; the others stay as they are in the first box. False when nothing is
  // left, and the box is empty then. A gap up to tol leaves a flat box; with tol < 0 an overlap thinner than |tol| is
  // none.
  bool setToIntersection(Outline const& o, int dims, double tol) { return setToIntersection(*this, o, dims, tol); }
  bool setToIntersection(Outline const& a, Outline const& b, int dims, double tol);

  // The box of the eight mapped corners.
  void transform(Trf const& trf);
};

// A box in the plane, empty at first.
class Outline2d {
 public:
  double m_min[2] = {UNSET_DOUBLE, UNSET_DOUBLE};
  double m_max[2] = {-UNSET_DOUBLE, -UNSET_DOUBLE};

  Outline2d() = default;

  bool isEmpty() const { return !(m_min[0] <= m_max[0] && m_min[1] <= m_max[1]); }
  void addPoint(double const uv[2]);
  // The margin goes on each side.
  void inflate(double margin);
  // Strictly inside.
  bool contains(double const uv[2]) const;
  bool containsOtherOutline(Outline2d const& o, double tol) const;
};

inline void Outline::addPoint(double const p[3]) {
  if (!std::isfinite(p[0]) || !std::isfinite(p[1]) || !std::isfinite(p[2])) return;
  for (int i = 0; i < 3; ++i) {
    m_min[i] = std::min(m_min[i], p[i]);
    m_max[i] = std::max(m_max[i], p[i]);
  }
}

inline bool Outline::contains(double const p[3], double tol) const {
  for (int i = 0; i < 3; ++i) {
    if (!(p[i] >= m_min[i] - tol && p[i] <= m_max[i] + tol)) return false;
  }
  return true;
}

inline bool Outline::intersects(Outline const& a, Outline const& b, double tol) {
  for (int i = 0; i < 3; ++i) {
    if (!(a.m_min[i] - tol <= b.m_max[i] && b.m_min[i] - tol <= a.m_max[i])) return false;
  }
  return true;
}

inline void Outline2d::addPoint(double const uv[2]) {
  if (!std::isfinite(uv[0]) || !std::isfinite(uv[1])) return;
  for (int i = 0; i < 2; ++i) {
    m_min[i] = std::min(m_min[i], uv[i]);
    m_max[i] = std::max(m_max[i], uv[i]);
  }
}

inline bool Outline2d::contains(double const uv[2]) const {
  return uv[0] > m_min[0] && uv[0] < m_max[0] && uv[1] > m_min[1] && uv[1] < m_max[1];
}
