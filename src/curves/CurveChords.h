// A curve as a chain of chords, for searches that come near all of it.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/crossings/IntersectCurves.h"

struct IntersectedCurve;

// Chords stay within the tessellation tolerance of the curve. A tree of boxes tells which of them lie near something;
// points are made only for those.
class CurveChords {
 public:
  // Part of the chain and where its box stands in the tree.
  struct Part {
    int box, first, count;

    bool isLeaf() const { return count <= MAX_CHORDS_IN_LEAF; }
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

  Part getWhole() const { return {0, 0, m_numChords}; }
  Outline const& getBox(Part const& part) const { return m_boxes[part.box]; }
  double getParam(double chord) const { return std::lerp(m_range[0], m_range[1], chord / m_numChords); }
  double getStep() const { return (m_range[1] - m_range[0]) / m_numChords; }
  double const* getRange() const { return m_range; }

  // The points of a leaf's chords, one more than these. They stay until the next leaf is asked for.
  double const (*getPoints(Part const& leaf))[3];

  bool isClosed(double tol) const { return vecDist(m_ends[0], m_ends[1]) <= tol; }
  // Whether the chain reaches a place on the curve, to the tolerance beyond its ends.
  bool holds(double param, double tol) const;

 private:
  static constexpr int MAX_CHORDS_IN_LEAF = 16;

  Err findRange(IntersectedCurve const& side, Outline const* reach);
  void extendRange();
  void findEnds();
  void findKeptPoints(CurvePointsMap const& kept);
  void keepPoints(CurvePointsMap* pMapForPoints);
  void buildBox(Part const& part);

  GCurve const* m_curve = nullptr;
  double m_range[2] = {0, 0};  // raw
  XYZ m_ends[2];
  bool m_isWhole = false;  // all of the curve that matters, whatever its parameters
  int m_numChords = 0;
  Arr<Outline> m_boxes;
  Arr<double[3]> const* m_keptPoints = nullptr;  // all of them, else those of some leaves:
  Arr<double[3]> m_points;
  Arr<int> m_firstPoints;  // for the box of each leaf; -1: not made yet
};
