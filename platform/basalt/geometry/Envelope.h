// A box of two parameters.
#pragma once

#include <algorithm>
#include <cmath>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class ADumpContext;
class ARuntimeClass;

// A closed box in the parameter plane of a surface, unset at first. Points that are not finite never enter it.
class Envelope {
 public:
  Envelope() = default;
  Envelope(double const lo[2], double const hi[2]) { set(lo, hi); }
  explicit Envelope(double const corners[2][2]) { set(corners); }

  // Puts each coordinate in order; the unset corners give an unset envelope.
  void set(double const lo[2], double const hi[2]);
  void set(double const corners[2][2]) { set(corners[0], corners[1]); }
  void unset() { unsetCorners(m_corners); }
  bool isSet() const { return m_corners[0][0] <= m_corners[1][0]; }
  static void unsetCorners(double c[2][2]);

  // The corners are always written: for an unset envelope the unset ones, with ERR_FAILURE.
  Err getCorners(double c[2][2]) const { return getCorners(c[0], c[1]); }
  Err getCorners(double lo[2], double hi[2]) const;
  // 0 low corner, 1 high corner.
  double const* operator[](int i) const { return m_corners[i]; }
  // 0..3 around the box, counter-clockwise from the low corner; 2 is the high one.
  void getCorner(int k, double uv[2]) const;
  Err getCenter(double uv[2]) const;
  Err getDimensions(double d[2]) const;

  // True when the box grew.
  bool updateEnvelopeForPnt(double const uv[2]);
  bool updateEnvelopeForPnts(Arr<double[2]> const& uvs);
  bool updateEnvelopeForEnv(Envelope const& o);
  bool updateEnvelopeForEnv(double const corners[2][2]) { return updateEnvelopeForEnv(Envelope(corners)); }

  // Without a metric the tolerance is one in the parameters, with it a length in space.
  bool pntInside(double const uv[2], double tol, double const metric[2][2] = nullptr) const;
  // Boxes at most tol apart.
  bool intersect(Envelope const& o, double tol, bool = true) const;

  // Scales the extent about the centre, in one direction or (-1) both. A flat box gets a real margin too: that of the
  // other direction, or factor - 1 for a point.
  Err inflate(double factor, int direction = -1);

  void dump(ADumpContext& context) const;
  static ARuntimeClass const* s_GetARunTimeClass();

 private:
  // How far a point lies outside, as a length in the metric.
  double excessLength(double const uv[2], double const metric[2][2]) const;

  double m_corners[2][2] = {{UNSET_DOUBLE, UNSET_DOUBLE}, {-UNSET_DOUBLE, -UNSET_DOUBLE}};
};

inline bool Envelope::updateEnvelopeForPnt(double const uv[2]) {
  if (!std::isfinite(uv[0]) || !std::isfinite(uv[1])) return false;
  bool grew = false;
  for (int i = 0; i < 2; ++i) {
    grew |= uv[i] < m_corners[0][i] || uv[i] > m_corners[1][i];
    m_corners[0][i] = std::min(m_corners[0][i], uv[i]);
    m_corners[1][i] = std::max(m_corners[1][i], uv[i]);
  }
  return grew;
}

inline bool Envelope::pntInside(double const uv[2], double tol, double const metric[2][2]) const {
  if (metric) return isSet() && excessLength(uv, metric) <= tol;
  return uv[0] >= m_corners[0][0] - tol && uv[0] <= m_corners[1][0] + tol && uv[1] >= m_corners[0][1] - tol &&
         uv[1] <= m_corners[1][1] + tol;
}
