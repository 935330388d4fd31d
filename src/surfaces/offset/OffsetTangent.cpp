#include "surfaces/offset/OffsetTangent.h"

#include "basalt/Vectors.h"
#include "surfaces/Surface.h"

void computeOffsetTangentByDifference(Surface const& basis, double const* uv, int dir, XYZ const& normalAtUV,
                                      double distance, double* tangent) {
  constexpr double STEP = 1e-5, INVERSE_OF_TWO_STEPS = 49999.99999999999;
  XYZ pnts[2];
  for (int side = 0; side < 2; ++side) {
    UV beside(uv);
    beside[dir] += side == 0 ? -STEP : STEP;
    XYZ pnt, normal;
    basis.evaluate(beside, pnt, nullptr, nullptr, normal);
    if (vecDot(normal, normalAtUV) < -TENTH_DEGREE) normal = -normal;
    pnts[side] = pnt + normal * distance;
  }
  vecScale(pnts[1] - pnts[0], INVERSE_OF_TWO_STEPS, tangent);
}
