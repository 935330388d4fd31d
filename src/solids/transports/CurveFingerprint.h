// Recognises curves.
#pragma once

#include "basalt/geometry/XYZ.h"

class GCurve;

// What is kept about a curve under its address must be checked against this: sweeps work on copies of their paths, and
// once those are freed another curve may stand there.
class CurveFingerprint {
 public:
  CurveFingerprint() = default;  // of no curve
  explicit CurveFingerprint(GCurve const& curve);
  bool operator==(CurveFingerprint const& o) const = default;

 private:
  static constexpr int NUM_SAMPLES = 4;

  int m_curveType = -1;
  double m_endParams[2] = {0, 0};
  XYZ m_pnts[NUM_SAMPLES], m_derivs[NUM_SAMPLES];
};
