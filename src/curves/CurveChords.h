// A curve as a chain of chords between points at equal steps of the parameter.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/crossings/IntersectCurves.h"

class GLine;
struct IntersectedCurve;

// Chords stay within the tessellation tolerance of the curve.
class CurveChords {
 public:
  // An arc or ellipse whose bounds don't count is followed once around. A line or helix that goes on endlessly is followed
  // through the box that it has to come near. ERR_OUTSIDE: it doesn't.
  Err init(IntersectedCurve const& side, Outline const* reach = nullptr);

  // A line or helix whose bounds don't count.
  static bool isEndless(IntersectedCurve const& side);

  int size() const { return m_points->size() - 1; }
  double const* getPoint(int i) const { return (*m_points)[i]; }
  double getParam(double chord) const { return std::lerp(m_range[0], m_range[1], chord / size()); }
  double getStep() const { return (m_range[1] - m_range[0]) / size(); }
  double const* getRange() const { return m_range; }
  double findLongest() const;
  Outline getBox() const;

 private:
  Err findRange(IntersectedCurve const& side, Outline const* reach);
  bool findKeptPoints(CurvePointsMap const& kept);

  GCurve const* m_curve = nullptr;
  Owner<GCurve> m_standIn;     // where the bounds aren't those of the curve
  double m_range[2] = {0, 0};  // raw
  Arr<double[3]> m_ownPoints;
  Arr<double[3]> const* m_points = &m_ownPoints;
};
