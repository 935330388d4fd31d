/*
 * Thins a path to the indices of the points that give it its shape, in the manner of Douglas and
 * Peucker: the point farthest from the chord of a range splits it if it lies beyond the tolerance,
 * otherwise the points between are dropped. Templates hold the algorithm for 2D and 3D, and a
 * chord class supplies the measure. They call the public overloads, which pick the chord by the
 * type of point and lead back into the templates.
 */
#include "faceops/queries/SimplifyPath.h"

#include <cmath>
#include <numeric>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

namespace {

char const A_SOURCE[] = "SimplifyPath";

// Measures how far points lie from the line through two others, in a unit of its own.
class Chord2d {
 public:
  Chord2d(UV const& a, UV const& b) : m_a(a), m_b(b) {}

  static constexpr int DIMENSION = 2;
  bool isUsable() const { return !(m_a == m_b); }
  // The distance times the length of the chord.
  double measure(UV const& p) const {
    return std::fabs((m_a.v - m_b.v) * p.u + (m_b.u - m_a.u) * p.v + (m_a.u * m_b.v - m_b.u * m_a.v));
  }
  bool isBeyond(double measure, double tolerance) const {
    double const du = m_b.u - m_a.u, dv = m_b.v - m_a.v;
    // Dividing by the squared chord length leaves the squared distance, and that is what the
    // tolerance applies to here. For the chord (0, 0) to (4, 0) and the point (1, 3) the measure
    // is 12, and 144 / 16 = 9.
    return measure * measure / (du * du + dv * dv) > tolerance + DOUBLE_EPS;
  }

 private:
  UV m_a, m_b;
};

class Chord3d {
 public:
  Chord3d(XYZ const& a, XYZ const& b) : m_start(a), m_dir(b - a) {
    m_isUsable = !m_dir.unit();
    if (!m_isUsable) A_WARN(5, "Can't unitize line direction vector in findDominantPoint()");
  }

  static constexpr int DIMENSION = 3;
  bool isUsable() const { return m_isUsable; }
  double measure(XYZ const& p) const { return linePntDist(p, m_start, m_dir); }
  // The direction has length 1, so the measure is the plain distance and is compared as such,
  // unlike in 2D.
  bool isBeyond(double measure, double tolerance) const { return measure > tolerance + DOUBLE_EPS; }

 private:
  XYZ m_start, m_dir;
  bool m_isUsable;
};

// Of two points equally far away the one with the larger coordinates is taken, whichever way the path runs.
template <int DIMENSION>
bool isLarger(double const* a, double const* b) {
  for (int i = 0; i < DIMENSION; ++i) {
    if (a[i] - b[i] > DOUBLE_EPS) return true;
    // A later coordinate counts only when those before it are almost equal: (1, 5) beats (1, 3).
    if (!almostEqual(a[i], b[i])) return false;
  }
  return false;
}

template <class Chord, class Point>
int findDominantPointOf(Arr<Point> const& points, int first, int last, double tolerance) {
  int const numPnts = points.size();
  // A last index before the first means that the range wraps round the end of the array. With 10
  // points, 8 to 2 becomes 8 to 12, and the points between are 9, 0 and 1. The result isn't
  // wrapped back, so it may be 11.
  int const end = last >= first ? last : last + numPnts;
  if (first < 0 || end < 0 || first >= end) return A_FAIL(-1, 8, "Wrong arguments to findDominantPoint().");
  if (first + 1 == end) return -1;

  Chord const chord(points[first % numPnts], points[end % numPnts]);
  // Ends that coincide give no line to measure from, and the range isn't split.
  if (!chord.isUsable()) return -1;
  // Below any measure, so the first point between is taken at once and dominant is set before the
  // tie rule reads it.
  double farthest = -1;
  int dominant = -1;
  for (int i = first + 1; i < end; ++i) {
    Point const& pnt = points[i % numPnts];
    double const measure = chord.measure(pnt);
    if (measure - farthest > DOUBLE_EPS ||
        (almostEqual(measure, farthest) && isLarger<Chord::DIMENSION>(pnt, points[dominant % numPnts]))) {
      farthest = measure;
      dominant = i;
    }
  }
  return chord.isBeyond(farthest, tolerance) ? dominant : -1;
}

template <class Point>
Arr<int> simplifyRangeOf(Arr<Point> const& points, int first, int last, double tolerance) {
  Arr<int> kept;
  int const numPnts = points.size();
  if (numPnts == 0) return kept;
  kept.append(first % numPnts);
  int anchor = first;
  Arr<int> ends;
  ends.append(last);
  // The stack holds the ends of ranges still to be done, the nearest on top. If 2 splits 0 to 4,
  // it goes on top of 4; once 0 to 2 needs no split, 2 is kept and becomes the anchor for 2 to 4.
  // This yields the indices in path order.
  while (!ends.empty()) {
    int const end = ends.back();
    int const dominant = findDominantPoint(points, anchor, end, tolerance);
    if (dominant != -1) {
      ends.append(dominant);
      continue;
    }
    kept.append(end % numPnts);
    anchor = end;
    ends.remove(ends.size() - 1);
  }
  return kept;
}

template <class Point>
Arr<int> simplifyClosedPathOf(Arr<Point> const& points, double tolerance) {
  constexpr int MIN_POINTS = 4;
  int const numPnts = points.size();
  // Treated as an open path from the first point to the last, so both are kept, and the segment
  // that closes the ring isn't examined. Up to three points come back whole.
  if (numPnts >= MIN_POINTS) return simplifyRange(points, 0, numPnts - 1, tolerance);
  Arr<int> all(numPnts);
  std::iota(all.begin(), all.end(), 0);
  return all;
}

}

Arr<int> simplifyPath(Arr<UV> const& points, double tolerance) {
  return simplifyRange(points, 0, points.size() - 1, tolerance);
}

Arr<int> simplifyPath3D(Arr<XYZ> const& points, double tolerance) {
  return simplifyRange(points, 0, points.size() - 1, tolerance);
}

Arr<int> simplifyClosedPath(Arr<UV> const& points, double tolerance) { return simplifyClosedPathOf(points, tolerance); }

Arr<int> simplifyClosedPath3D(Arr<XYZ> const& points, double tolerance) {
  return simplifyClosedPathOf(points, tolerance);
}

Arr<int> simplifyRange(Arr<UV> const& points, int first, int last, double tolerance) {
  return simplifyRangeOf(points, first, last, tolerance);
}

Arr<int> simplifyRange(Arr<XYZ> const& points, int first, int last, double tolerance) {
  return simplifyRangeOf(points, first, last, tolerance);
}

int findDominantPoint(Arr<UV> const& points, int first, int last, double tolerance) {
  return findDominantPointOf<Chord2d>(points, first, last, tolerance);
}

int findDominantPoint(Arr<XYZ> const& points, int first, int last, double tolerance) {
  return findDominantPointOf<Chord3d>(points, first, last, tolerance);
}
