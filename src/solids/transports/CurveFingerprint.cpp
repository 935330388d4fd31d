#include "solids/transports/CurveFingerprint.h"

#include <cmath>

#include "pictor/curves/GCurve.h"

CurveFingerprint::CurveFingerprint(GCurve const& curve) : m_curveType(curve.curveType()) {
  curve.getEndParams(m_endParams);
  double range[2] = {0, 1};  // an endless curve is known by any stretch
  (void)curve.getGeomParamRange(range);
  // Uneven shares, since curves that are alike in their middles and quarters are common.
  constexpr double SHARES[NUM_SAMPLES] = {0, 0.29, 0.67, 1};
  for (int i = 0; i < NUM_SAMPLES; ++i)
    curve.evaluate(false, std::lerp(range[0], range[1], SHARES[i]), m_pnts[i], m_derivs[i]);
}
