// A free-form surface without any answers of its own: what is checked on it is the base class.
#pragma once

#include <cmath>

#include "basalt/Vectors.h"
#include "surfaces/Surface.h"

// Hills and hollows over the rectangle |x| <= 6, |y| <= 3: (2 u, v, height sin u cos v).
class WavySurface : public Surface {
 public:
  // Holds for u and v alike, so each parameter spans 6, while x reaches 2 * 3 = 6 and y only 3.
  static constexpr double HALF_EXTENT = 3;

  explicit WavySurface(double height = 0.5, SurfaceType type = SURF_TYPE_HERMITESURF)
      : m_height(height), m_type(type) {}

  // The caller owns the copy. It is copied whole first, and the envelope is dropped afterwards if
  // it isn't wanted.
  WavySurface* copyVirtual(bool copyEnvelope) const override {
    auto* copy = new WavySurface(*this);
    if (!copyEnvelope) copy->unsetEnvelope();
    return copy;
  }
  WavySurface* copyVirtual() const override { return new WavySurface(*this); }

  // Each output may be null. The first derivatives are computed in any case, because the normal
  // needs them even when D1 isn't asked for.
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override {
    double const su = std::sin(uv[0]), cu = std::cos(uv[0]), sv = std::sin(uv[1]), cv = std::cos(uv[1]);
    auto const write = [this](double* out, double x, double y, double z) {
      out[0] = x;
      out[1] = y;
      out[2] = m_height * z;
    };
    if (P) write(P, 2 * uv[0], uv[1], su * cv);
    double first[2][3];
    write(first[0], 2, 0, cu * cv);
    write(first[1], 0, 1, -su * sv);
    if (D1) std::copy(&first[0][0], &first[0][0] + 6, &D1[0][0]);
    if (D2) {
      write(D2[0][0], 0, 0, -su * cv);
      write(D2[0][1], 0, 0, -cu * sv);
      write(D2[1][0], 0, 0, -cu * sv);
      write(D2[1][1], 0, 0, -su * cv);
    }
    if (!N) return;
    // The cross product has z = 2 * 1 before scaling, so it can't vanish and the result of
    // vecUnit() needs no check.
    vecCross(first[0], first[1], N);
    (void)vecUnit(N);
    if (!m_orientFlag) vecScale(N, -1, N);
  }

  SurfaceType surfaceType() const override { return m_type; }
  bool isParamCyclic(int, double* period) const override {
    if (period) *period = 0;
    return false;
  }
  Err findSingularities(bool* found, Arr<UV>*, bool) const override {
    *found = false;
    return ERR_SUCCESS;
  }
  // Gives the full extent, whatever envelope is set.
  Err getWorkingCorners(double (*corners)[2]) const override {
    for (int i = 0; i < 2; ++i) {
      corners[0][i] = -HALF_EXTENT;
      corners[1][i] = HALF_EXTENT;
    }
    return ERR_SUCCESS;
  }
  Err transformWithHints(Trf const&, bool, bool, double, TrfUV*) override { return ERR_UNSUPPORTED; }
  // For the default height 0.5 the first derivatives are at most sqrt(4 + 0.25) = 2.06 long and
  // the second ones 0.5.
  Err getIsoLineDerivBound(int, double, int order, double* bound) const override {
    *bound = order == 1 ? 2.1 : 0.5;
    return ERR_SUCCESS;
  }
  // A tolerance of 0.01 gives steps of 0.2. With second derivatives up to 0.5 a chord then strays
  // by at most 0.2 * 0.2 * 0.5 / 8 = 0.0025.
  Err getMeshStep(double tolerance, double, bool, bool, double* steps, bool*) const override {
    steps[0] = steps[1] = 2 * std::sqrt(tolerance);
    return ERR_SUCCESS;
  }

  using Surface::projectGCurvePntToUV;
  using Surface::projectPntToSurfByNewton;

 protected:
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override {
    // Inverts x = 2 u and y = v, which is already the solution for a point on the surface and a
    // start close to the foot for one nearby.
    double const below[2] = {pnt[0] / 2, pnt[1]};
    return projectPntToSurfByNewton(pnt, below, uv, dist);
  }

 private:
  double m_height;
  SurfaceType m_type;
};
