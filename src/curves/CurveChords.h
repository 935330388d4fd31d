// A curve as a chain of chords between points at equal steps of the parameter, and at its corners and gaps.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/crossings/IntersectCurves.h"

struct IntersectedCurve;

// Chords stay within the tessellation tolerance of the curve. Few of them come near another curve, so points are made when
// they are first asked for.
class CurveChords {
 public:
  // An arc or ellipse whose bounds don't count is followed once around. A helix that goes on endlessly is followed as far
  // as the box reaches along its axis.
  Err init(IntersectedCurve const& side, Outline const* reach = nullptr);

  // A helix whose bounds don't count.
  static bool isEndless(IntersectedCurve const& side);

  int size() const { return m_points->size() - 1; }
  double const* getPoint(int i) const;
  double getParam(double chord) const;
  double getStep() const { return (m_range[1] - m_range[0]) / size(); }
  double const* getRange() const { return m_range; }
  bool haveLength() const;  // at least one of them
  Outline getBox() const;
  Outline getBox(int first, int end) const;  // holds this run of chords

  // Without corners and gaps the ends of a run tell how far it may be from the straight way between them.
  bool isSmooth() const { return m_isSmooth; }
  double getStray(int first, int end) const;

 private:
  Err findRange(IntersectedCurve const& side, Outline const* reach);
  bool findKeptPoints(CurvePointsMap const& kept);
  Err makePoints(GCurve const& curve, bool isUnbroken, CurvePointsMap* pMapForPoints);
  void addBreaks(GCurve const& curve);

  GCurve const* m_curve = nullptr;
  Owner<GCurve> m_standIn;             // where the bounds aren't those of the curve
  double m_range[2] = {0, 0};          // raw
  bool m_isSmooth = false;             // known to have neither corners nor gaps
  Arr<double> m_params;                // of the points; empty when they are at equal steps
  mutable Arr<double[3]> m_ownPoints;  // not a number: to be made
  Arr<double[3]> const* m_points = &m_ownPoints;
};
