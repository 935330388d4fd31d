// A curve cut into short stretches, for searches over pairs of places.
#pragma once

#include <array>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;

// Balls hold the stretch itself and its unit tangents.
struct CurveStretch {
  double start, end;
  double chordError;  // how far the stretch strays from its chord, point for point
  double smooth[2];   // no corner between these parameters
  XYZ centre, tangent;
  double radius, turn;

  CurveStretch() = default;
  CurveStretch(GCurve const& curve, double start, double end, double const smooth[2]);
  CurveStretch(CurveStretch const& a, CurveStretch const& b);  // around both

  CurveStretch getHalf(GCurve const& curve, int half) const;
  double getMiddle() const { return (start + end) / 2; }
  bool holds(double param) const { return start <= param && param <= end; }
  void getWindow(double window[2]) const;  // with a margin, but up to the next corner at most
};

// Whether the way from a place on one stretch to a place on the other can be at right angles to both.
bool mayBePerpendicular(CurveStretch const& a, CurveStretch const& b);

class StretchTree {
 public:
  // Over the bounds or the finite natural range, in stretches that turn by a few degrees each.
  explicit StretchTree(GCurve const& curve);
  // Stretches of one length.
  StretchTree(GCurve const& line, double const range[2], int numStretches);

  bool empty() const { return m_nodes.empty(); }
  int getNumStretches() const { return m_numStretches; }
  Arr<double> const& getCorners() const { return m_corners; }

  int getRoot() const { return int(m_nodes.size()) - 1; }
  bool isStretch(int node) const { return node < m_numStretches; }
  std::array<int, 2> const& getChildren(int node) const { return m_children[node - m_numStretches]; }
  CurveStretch const& operator[](int node) const { return m_nodes[node]; }

 private:
  void buildInnerNodes();
  int build(int first, int last);

  std::vector<CurveStretch> m_nodes;  // single stretches first, the root last
  std::vector<std::array<int, 2>> m_children;
  Arr<double> m_corners;
  int m_numStretches = 0;
};
