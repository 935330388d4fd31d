// Integrals over ruled surfaces. With D = C2 - C1 the cross product of the first derivatives is a + v b, where a = C1' x D
// and b = (C2' - C1') x D, so that it integrates along a ruling in closed form.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

class RuledForm : public ParamOneForm {
 public:
  explicit RuledForm(RuledSurf const& surface) {
    for (int i = 0; i < 2; ++i) {
      m_curves[i] = surface.getProfileCurve(i);
      if (!m_curves[i]) (void)surface.getProfilePoint(i, m_pnts[i]);
    }
  }

 protected:
  // The point of the first profile and the two cross products.
  void evaluate(double u, double* C1, double* a, double* b) const {
    double C[2][3], first[2][3], ruling[3], change[3];
    for (int i = 0; i < 2; ++i) {
      vecScale(m_pnts[i], 1, C[i]);
      vecZero(first[i]);
      if (m_curves[i]) m_curves[i]->evaluate(true, u, C[i], first[i]);
    }
    vecSub(C[1], C[0], ruling);
    vecSub(first[1], first[0], change);
    vecCross(first[0], ruling, a);
    vecCross(change, ruling, b);
    vecScale(C[0], 1, C1);
  }

 private:
  GCurve const* m_curves[2];
  XYZ m_pnts[2];
};

// The integral of |a + t b| from 0 to v. Both are scaled so that the longer one is a unit vector.
double integrateLength(double const* a, double const* b, double v) {
  constexpr double NEARLY_CONSTANT = 1e-10;  // then the value halfway is right to that order
  double const A = vecDot(b, b), halfB = vecDot(a, b), C = vecDot(a, a);
  auto const lengthAt = [&](double t) {
    double sum[3];
    vecLinCom(1, a, t, b, sum);
    return vecLength(sum);
  };
  if (A * v * v <= NEARLY_CONSTANT * C) return v * lengthAt(v / 2);

  // The square root of a quadratic in t, whose lowest value is K at t = -nearest.
  double const nearest = halfB / A, K = C - halfB * nearest;
  double integral = ((v + nearest) * lengthAt(v) - nearest * lengthAt(0)) / 2;
  if (K <= DOUBLE_EPS * DOUBLE_EPS) return integral;
  double const slope = std::sqrt(A / K);
  integral += K / (2 * std::sqrt(A)) * (std::asinh(slope * (v + nearest)) - std::asinh(slope * nearest));
  return integral;
}

// Its exterior derivative is |Pu x Pv| du dv.
class Area1FormRuledSurf : public RuledForm {
 public:
  using RuledForm::RuledForm;
  int operator()(double const* uv, double* out) const override {
    double C1[3], a[3], b[3];
    evaluate(uv[0], C1, a, b);
    out[0] = out[1] = 0;
    double const scale = std::max(vecLength(a), vecLength(b));
    if (scale <= 0) return 0;
    vecScale(a, 1 / scale, a);
    vecScale(b, 1 / scale, b);
    out[0] = -scale * integrateLength(a, b, uv[1]);
    return 0;
  }
};

// Its exterior derivative is a third of (P - reference) . (Pu x Pv) du dv.
class Volume1FormRuledSurf : public RuledForm {
 public:
  Volume1FormRuledSurf(RuledSurf const& surface, XYZ const& reference) : RuledForm(surface), m_reference(reference) {}
  int operator()(double const* uv, double* out) const override {
    double C1[3], a[3], b[3], swept[3];
    evaluate(uv[0], C1, a, b);
    vecLinCom(uv[1], a, uv[1] * uv[1] / 2, b, swept);
    out[0] = vecDot(m_reference - XYZ(C1), swept) / 3;
    out[1] = 0;
    return 0;
  }

 private:
  XYZ m_reference;
};

}

Err RuledSurf::getArea1Form(Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(new Area1FormRuledSurf(*this));
  return ERR_SUCCESS;
}

Err RuledSurf::getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(new Volume1FormRuledSurf(*this, pnt ? XYZ(pnt) : XYZ()));
  return ERR_SUCCESS;
}
