// A curve as a chain of chords, for searches that come near all of it.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/IntersectCurves.h"

class GCurve;
struct IntersectedCurve;

// Chords stay within the tessellation tolerance of the curve. A tree of boxes tells which of them lie near something.
class CurveChords {
 public:
  // Part of the chain and where its box stands in the tree.
  struct Part {
    int box, first, count;

    bool isLeaf() const { return count <= 4; }
    Part getHalf(int k) const {
      int const half = count / 2;
      return k == 0 ? Part{2 * box + 1, first, half} : Part{2 * box + 2, first + half, count - half};
    }
  };

  // A curve that goes on beyond its ends is followed once around or, where it never closes, a little way. One without
  // ends is followed through the box that it has to come near. ERR_OUTSIDE: it doesn't.
  Err init(IntersectedCurve const& side, Outline const* reach = nullptr);

  // A line or helix whose bounds don't count.
  static bool isEndless(IntersectedCurve const& side);

  Part getWhole() const { return {0, 0, m_points.size() - 1}; }
  Outline const& getBox(Part const& part) const { return m_boxes[part.box]; }
  double const* getPoint(int i) const { return m_points[i]; }
  double getParam(int i) const { return m_params[i]; }
  double const* getEnd(int end) const { return end ? m_points.back() : m_points.front(); }
  double getEndParam(int end) const { return end ? m_params.back() : m_params.front(); }
  double getLongest() const { return m_longest; }
  bool isClosed(double tol) const { return vecDist(m_points.front(), m_points.back()) <= tol; }
  // Whether the chain reaches a place on the curve, to the tolerance beyond its ends.
  bool holds(double param, double tol) const;

 private:
  Err findRange(IntersectedCurve const& side, Outline const* reach, double range[2]) const;
  void sample(CurvePointsMap* pMapForPoints, double const range[2]);
  void extend();
  void buildBox(Part const& part);

  GCurve const* m_curve = nullptr;
  bool m_isWhole = false;  // all of the curve that matters, whatever its parameters
  Arr<double[3]> m_points;
  Arr<double> m_params;  // raw
  Arr<Outline> m_boxes;
  double m_longest = 0;
};
