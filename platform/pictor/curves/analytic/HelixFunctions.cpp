/*
 * Compares cylindrical helices as geometry and flattens one of them to an arc. The coincidence
 * test builds a linear map between the two parameters from the sense of the axes and one projected
 * point, then measures by sampling how far the mapped curves part. Results go to out-parameters,
 * some of them optional, and the given helices stay unchanged.
 */
#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"

// Equal radius, rise and x and y directions make one helix a shifted copy of the other, so the
// offset is simply the way from the first base to the second. It is zero when they aren't
// parallel. With bounded set, both must have bounds and these must agree.
Err cylindricalHelixesAreParallel(GCylindricalHelix const* c1, GCylindricalHelix const* c2, bool* parallel,
                                  double* offset, bool bounded) {
  if (!c1 || !c2 || !parallel || (bounded && !(c1->isBound() && c2->isBound()))) return ERR_BAD_ARGUMENTS;
  double x1[3], y1[3], base1[3], x2[3], y2[3], base2[3];
  c1->getVecs(x1, y1, nullptr, base1);
  c2->getVecs(x2, y2, nullptr, base2);
  *parallel = almostEqual(c1->getRadius(), c2->getRadius()) && almostEqual(c1->getRise(), c2->getRise()) &&
              vecsAreParallel(x1, x2) == 1 && vecsAreParallel(y1, y2) == 1 && (!bounded || haveSameBounds(*c1, *c2));
  if (offset) vecZero(offset);
  if (offset && *parallel) vecSub(base2, base1, offset);
  return ERR_SUCCESS;
}

// The greatest distance between the places of two helices that the map pairs, around the ends of a stretch: there the
// deviations of rise and direction have grown to their full size.
static double findDeviation(GCylindricalHelix const& h1, GCylindricalHelix const& h2, TrfParam const& t2ToT1,
                            double const stretch[2]) {
  double deviation = 0;
  for (int end = 0; end < 2; ++end) {
    for (int i = 0; i < 8; ++i) {
      double const t = stretch[end] + (end ? -i : i) * TWO_PI / 8;
      XYZ p1, p2;
      h1.evaluate(false, t2ToT1.transformPoint(t), p1);
      h2.evaluate(false, t, p2);
      deviation = std::max(deviation, vecDist(p1, p2));
    }
  }
  return deviation;
}

bool cylindricalHelixesAreCoincident(GCylindricalHelix const* h1, GCylindricalHelix const* h2, Trf const* h1Trf,
                                     bool* mapValid, TrfParam* t2ToT1, TessEpsCntrl const* tols, bool* tight) {
  if (mapValid) *mapValid = false;
  if (t2ToT1) *t2ToT1 = TrfParam();
  if (tight) *tight = false;
  if (!h1 || !h2) return false;
  Owner<GCylindricalHelix> const moved = h1->copy();
  if (h1Trf && moved->transform(*h1Trf)) return false;

  double axis1[3], axis2[3], stretch[2] = {0, TWO_PI}, anchor[3], t1;
  moved->getVecs(nullptr, nullptr, axis1, nullptr);
  h2->getVecs(nullptr, nullptr, axis2, nullptr);
  double const sense = vecDot(axis1, axis2) < 0 ? -1 : 1;
  (void)h2->getGeomParamRange(stretch);
  h2->evaluate(false, stretch[0], anchor);
  if (moved->projectPoint(anchor, nullptr, &t1)) return false;
  // Opposite axes reverse the sign. With sense -1, a stretch that starts at 2 and t1 = 5 the map
  // is 7 - t, which takes 2 to 5 and 3 to 4.
  TrfParam const map(sense, t1 - sense * stretch[0]);

  // The carriers must agree where either curve lies.
  if (moved->isBound()) {
    // The ends of the first helix, taken into the second one's parameter, widen the stretch, so
    // differing bounds don't prevent coincidence.
    TrfParam t1ToT2 = map;
    (void)t1ToT2.invert();
    for (int end = 0; end < 2; ++end) {
      double const t2 = t1ToT2.transformPoint(moved->getEndParam(end));
      stretch[0] = std::min(stretch[0], t2);
      stretch[1] = std::max(stretch[1], t2);
    }
  }
  double const deviation = findDeviation(*moved, *h2, map, stretch);
  if (deviation > (tols ? tols->getVertexEps() : DOUBLE_EPS)) return false;
  if (mapValid) *mapValid = true;
  if (t2ToT1) *t2ToT1 = map;
  if (tight) *tight = deviation <= DOUBLE_EPS;
  return true;
}

Owner<GArc> projectCylindricalHelixOntoBasePlane(GCylindricalHelix const* helix) {
  if (!helix) return nullptr;
  double x[3], y[3], base[3], range[2];
  helix->getVecs(x, y, nullptr, base);
  // Without a range, or with more than one turn, the projection covers the whole circle, so the
  // arc gets no range.
  bool const oneTurn = !helix->getGeomParamRange(range) && range[1] - range[0] <= TWO_PI + DOUBLE_EPS;
  return Owner<GArc>(new GArc(base, helix->getRadius(), x, y, oneTurn ? range : nullptr));
}
