/*
 * Finds where two lines come closest, by triple products divided by the squared sine of their
 * angle, and reports the length and the middle of the gap.
 */
#include "basalt/Vectors.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"

Err lineXline(GLine const* line1, GLine const* line2, double* s1, double* s2, double* dist, double* pnt) {
  if (!line1 || !line2) return ERR_BAD_ARGUMENTS;
  double const *d1 = line1->getVec(), *d2 = line2->getVec();
  double between[3], cross[3];
  vecSub(line2->getOrigin(), line1->getOrigin(), between);
  vecCross(d1, d2, cross);
  double const sineSqr = vecDot(cross, cross);
  bool const parallel = sineSqr <= DOUBLE_EPS * DOUBLE_EPS;
  // Lines along x through 0 and along y through (3, -2, 4) give t1 = 3, t2 = 2 and distance 4. For
  // parallel ones the first origin is dropped onto the second line.
  double const t1 = parallel ? 0 : vecVolume(between, d2, cross) / sineSqr;
  double const t2 = parallel ? -vecDot(between, d2) : vecVolume(between, d1, cross) / sineSqr;

  double place1[3], place2[3];
  line1->evaluate(false, t1, place1);
  line2->evaluate(false, t2, place2);
  if (s1) *s1 = t1;
  if (s2) *s2 = t2;
  if (dist) *dist = vecDist(place1, place2);
  if (pnt) vecLinCom(0.5, place1, 0.5, place2, pnt);
  return parallel ? ERR_PARALLEL : ERR_SUCCESS;
}
