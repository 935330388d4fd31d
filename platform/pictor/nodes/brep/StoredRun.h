// The stored points of an edge as a smooth curve.
#pragma once

#include "pictor/nodes/brep/GEdge.h"

// One side of the curve between two neighbouring points.
class RunInterval {
 public:
  // s goes from 0 at the first point to 1 at the second. Derivatives are by s and may be null.
  void eval(double s, double out[2], double* d1, double* d2) const;

 private:
  friend class StoredRun;
  double m_end[2];
  double m_coeffs[6][2];  // of the powers of s
};

// A place on the curve that runs through an edge's points, point i of n at t = i / (n - 1).
//
// Each side is interpolated for itself, by one polynomial of fifth degree an interval. Neighbouring polynomials share
// their first and second derivatives at the stored point between them; those come from the points around it, or from
// the circle through them where the edge is an arc in a plane.
class StoredRun {
 public:
  StoredRun(GEdge const& edge, double t);
  bool isValid() const { return m_numPnts > 0; }
  void eval(int side, double out[2], double* d1, double* d2) const;  // derivatives may be null
  // Around the place; there must be two points at least.
  RunInterval getInterval(int side) const;
  void moveToNextInterval();

 private:
  // First and second derivative at a stored point, per step from point to point.
  struct Derivs {
    double m[2], q[2];
  };
  // The points from which the derivatives at a stored point are taken.
  struct Window {
    int m_start, m_count;
    bool m_isUneven = false;  // the steps differ so much that they must not count as equal
    double m_steps[4];        // their relative lengths; only of an uneven window
  };

  EdgePnt const& pnt(int i) const {
    return i == 0 ? m_edge.m_first : i == m_numPnts - 1 ? m_edge.m_last : m_edge.m_pnts.data()[i - 1];
  }
  void locate(double t);
  Window windowAround(int node, int count) const;
  Window chooseWindow(int node) const;
  bool followsChords(Window const& window, int side, double const* steps) const;
  Window makeUneven(int node, Window const& window, double const* steps) const;
  int findMeasuringSide(Window const& window) const;
  bool isStraight(Window const& window, int side) const;
  double highestDifference(Window const& window, int side, double const* knots) const;
  Derivs derivsAt(int node, Window const& window, int side) const;
  Derivs polynomialDerivs(int node, Window const& window, int side) const;
  bool isWild(int node, Window const& window, int side, double const* deriv) const;
  bool getArcDerivs(int node, bool isUneven, int side, Derivs* out) const;

  GEdge const& m_edge;
  int m_numPnts;
  int m_interval = 0;   // between this point and the next
  double m_step = 0;    // 0 to 1 in the interval
  double m_beyond = 0;  // how far t lies outside 0 to 1
  bool m_isPlane[2] = {false, false};
  Window m_windows[2];  // of the interval's ends
};
