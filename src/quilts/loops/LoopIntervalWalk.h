// The pieces of an interval of a loop of curves, in the order in which a walk meets them.
#pragma once

#include "pictor/curves/GCurve.h"
#include "pictor/curves/PolycurveFunctions.h"

// Forward it starts at the start's curve, backward at the end's. An interval whose end lies before its start passes the end of
// the loop; when both lie on one curve, that curve comes first and last.
class LoopIntervalWalk {
 public:
  struct Piece {
    int curveIdx;
    GCurve const* curve;  // may be null in a damaged loop
    double low, high;     // the interval's part of it
  };

  LoopIntervalWalk(OwnerArr<GCurve> const& curves, bool normalized, PolycurveParam start, PolycurveParam end,
                   bool forward)
      : m_curves(curves),
        m_normalized(normalized),
        m_forward(forward),
        m_start(start),
        m_end(end),
        m_numPieces(end.curve - start.curve + 1 + (end < start ? curves.size() : 0)) {}

  int getNumPieces() const { return m_numPieces; }
  bool isForward() const { return m_forward; }
  bool comesBackToFirstCurve() const { return m_numPieces > 1 && m_start.curve == m_end.curve; }

  Piece operator[](int k) const {
    int const fromStart = m_forward ? k : m_numPieces - 1 - k;
    int const i = (m_start.curve + fromStart) % m_curves.size();
    GCurve const* const curve = m_curves[i];
    if (!curve) return {i, nullptr, 0, 0};
    double const low = fromStart == 0 ? m_start.param : m_normalized ? 0 : curve->getEndParam(0);
    double const high = fromStart == m_numPieces - 1 ? m_end.param : m_normalized ? 1 : curve->getEndParam(1);
    return {i, curve, low, high};
  }

 private:
  OwnerArr<GCurve> const& m_curves;
  bool m_normalized, m_forward;
  PolycurveParam m_start, m_end;
  int m_numPieces;
};
