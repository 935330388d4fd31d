// A kind of curve that leaves to the base whatever the base can do.
#pragma once

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

// Closed and twisted: P(t) = M (3 cos s, 2 sin s, 0.5 sin 2s) + origin with s = sense t.
class LooseLoop : public GCurve {
  A_RUNTIME(LooseLoop, GCurve)

 public:
  using GCurve::GCurve;

  void evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const override {
    // The call also rewrites t to the raw parameter, so it has to come before s is computed. The
    // sense belongs to the scale because s = sense t; it drops out of the second derivative, where
    // the scale is squared.
    double const scale = toRawParam(normalized, &t) * m_sense, s = m_sense * t;
    XYZ const p(3 * std::cos(s), 2 * std::sin(s), 0.5 * std::sin(2 * s));
    XYZ const d1(-3 * std::sin(s), 2 * std::cos(s), std::cos(2 * s));
    XYZ const d2(-3 * std::cos(s), -2 * std::sin(s), -2 * std::sin(2 * s));
    if (P) m_trf.transformPoint(p, P);
    if (D1) m_trf.transformVector(d1 * scale, D1);
    if (D2) m_trf.transformVector(d2 * (scale * scale), D2);
    if (unitTangent) {
      // Only the sign matters here, as the length is normalised away.
      m_trf.transformVector(d1 * m_sense, unitTangent);
      (void)vecUnit(unitTangent);
    }
  }
  Err move(double const* vec) override {
    if (!XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
    vecAdd(m_trf.t, vec, m_trf.t);
    return ERR_SUCCESS;
  }
  double approxLength(double const range[2], bool* exact) const override {
    if (exact) *exact = false;
    return lengthSlowlyComputed(range, 1e-6);
  }
  bool isParamCyclic(double* period) const override {
    if (period) *period = TWO_PI;
    return true;
  }
  void flip(TrfParam* oldToNew) override {
    // Sense and parameters change sign together, so a place keeps its s: t = 1 with sense 1
    // becomes t = -1 with sense -1, and s stays 1.
    m_sense = -m_sense;
    negateParams(oldToNew);
  }
  GCurve* copyVirtual() const override { return new LooseLoop(*this); }
  Err transform(Trf const& trf, TrfParam* oldToNew) override {
    if (!std::isfinite(trf.m[0][0])) return ERR_BAD_ARGUMENTS;
    Trf::concatTrf(trf, m_trf, &m_trf);
    if (oldToNew) *oldToNew = TrfParam();
    return ERR_SUCCESS;
  }
  double getDerivBound(int order) const override {
    double scale = 1;
    m_trf.isConformal(nullptr, &scale);
    // Before scaling, the first two derivatives stay below 3.4 and the third reaches 5 at s = 90°,
    // so 4 and 6 are upper bounds, not exact maxima.
    return scale * (order == 3 ? 6 : 4);
  }
  int curveType() const override { return 0; }

 private:
  Trf m_trf;
  double m_sense = 1;
};
