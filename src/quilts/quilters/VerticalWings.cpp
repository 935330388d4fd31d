/*
 * Builds patches that carry a ruled surface on below v = 0 and above v = 1, each of them ruled
 * between a profile, or a part of it, and an outer curve. For profiles that meet, the outer curve
 * is a copy of half a profile, scaled and turned about the tip; for straight ones it is a line
 * through the prolonged rulings. Both ways first check that the outer v leaves room, and both end
 * in makeWing, which ties the curves to the quilt's v.
 */
#include "quilts/quilters/VerticalWings.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/quilters/ShiftedBoundingCurve.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

static bool hasRoomForWings(double const (&outerV)[2]) {
  // Without this gap the map of v in makeWing would start from a range of no length.
  return outerV[0] + DOUBLE_EPS <= 0 && outerV[1] >= 1 + DOUBLE_EPS;
}

// side: 0 below the ruled surface, 1 above.
static Owner<QuiltPatch> makeWing(int side, GCurve const& inner, GCurve const& outer, double outerV,
                                  ParamMap const& mapU) {
  // The curve with the lower v comes first, so that v grows the same way in the wing as in the
  // quilt. Below, with outerV = -2, the outer curve is at v = -2 and the profile at 0; above, with
  // outerV = 3, the profile is at 1 and the outer curve at 3.
  RuledSurf const surface(side == 0 ? &outer : &inner, nullptr, side == 0 ? &inner : &outer, nullptr);
  ParamMap const mapV(side == 0 ? outerV : 1, side == 0 ? 0 : outerV, 0, 1);
  Owner<QuiltPatch> wing(new QuiltPatch);
  wing->setAsConstructed(&surface, nullptr, mapU.coef, mapV.coef, mapU.shift, mapV.shift, /*uvFlipped=*/false);
  return wing;
}

Err createVerticalWingsForRuledSurfsWithRuledSurfWithCoincidingWings(GCurve const* const (&profiles)[2],
                                                                     bool const (&halves)[2], double mid,
                                                                     double const (&outerV)[2], ParamMap const* mapU,
                                                                     Owner<QuiltPatch> (&wings)[2][2],
                                                                     OwnerArr<GNode>* debugGraphics) {
  if (!(halves[0] || halves[1]) || !(mid >= 0 && mid <= 1) || !hasRoomForWings(outerV))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad arguments!");
  XYZ midPnts[2], tips[2];
  for (int k = 0; k < 2; ++k) {
    profiles[k]->evaluate(/*normalized=*/true, mid, midPnts[k]);
    // Profile 0 gives the start and profile 1 the end. Either would do, since the profiles meet at
    // the tip of a half that is asked for.
    profiles[k]->evaluate(/*normalized=*/true, k, tips[k]);
  }
  XYZ const ruling = midPnts[1] - midPnts[0];
  if (debugGraphics) debugGraphics->append(new GLine(/*bounded=*/true, midPnts[0], midPnts[1]));
  if (ruling.length() < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "Bad mid point parameter in createVerticalWingsForRuledSurfsWithRuledSurfWithCoincidingWings()");
  for (int j = 1; j >= 0; --j) {
    XYZ normal;
    // A tip in line with the ruling would leave its fan flat, as the tip and both middle points
    // would then lie on one line.
    if (halves[j] && vecCrossUnit(midPnts[0] - tips[j], midPnts[1] - tips[j], normal))
      return A_FAIL(ERR_FAILURE, 8,
                    "Line connecting midpoints cannot go through any of the end points. Midpoint selection algorithm "
                    "in the calling function should be changed");
  }

  for (int k = 1; k >= 0; --k) {
    // The ruling runs from v = 0 at profile 0 to v = 1 at profile 1, so v = 3 lies three rulings
    // from the first middle point. Both halves use this one point, and so their wings meet at mid.
    XYZ const outerPnt = midPnts[0] + ruling * outerV[k];
    if (debugGraphics) debugGraphics->append(new GLine(/*bounded=*/true, midPnts[k], outerPnt));
    for (int j = 1; j >= 0; --j) {
      if (!halves[j]) continue;
      // turnAboutEnd divides by this distance to get its scale.
      if (vecDist(midPnts[k], tips[j]) < DOUBLE_EPS)
        return A_FAIL(
            ERR_FAILURE, 8,
            "'middle' point of a ruled surface's profile curve coincides with its end - it should not be the case and "
            "the calling function should check this condition");
      double const range[2] = {j == 0 ? 0 : mid, j == 0 ? mid : 1};
      Owner<GCurve> inner = profiles[k]->copy(), outer;
      if (!inner || inner->trim(/*normalized=*/true, range))
        return A_FAIL(ERR_FAILURE, 8, "Strange - cannot scale a curve");
      // The first half runs from its tip to mid and the second from mid to its tip, so the end to
      // keep has the number of the half.
      if (Err const err = turnAboutEnd(*inner, j, outerPnt, outer)) return err;
      // Without a map from the caller, the half's own range becomes 0 to 1: with mid = 0.4 the
      // second half takes u = 0.4 to 0 and u = 1 to 1.
      wings[j][k] = makeWing(k, *inner, *outer, outerV[k], mapU ? *mapU : ParamMap(range[0], range[1], 0, 1));
      if (!debugGraphics) continue;
      debugGraphics->append(std::move(inner));
      debugGraphics->append(std::move(outer));
    }
  }
  return ERR_SUCCESS;
}

// Nothing but the ends of the profiles is read, and lines are drawn between them. A profile that
// isn't straight would therefore not fit its wing.
Err createVertWingsForRuledSurfsWithStraightRules(GCurve const* const (&profiles)[2], double const (&outerV)[2],
                                                  ParamMap const& mapU, Owner<QuiltPatch> (&wings)[2],
                                                  OwnerArr<GNode>* debugGraphics) {
  if (!hasRoomForWings(outerV)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad arguments!");
  XYZ ends[2][2], rulings[2];  // ends by profile
  for (int t = 1; t >= 0; --t) {
    for (int k = 0; k < 2; ++k) profiles[k]->getEnd(t, ends[k][t]);
    rulings[t] = ends[1][t] - ends[0][t];
    if (rulings[t].length() < DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 8,
                    "Bad mid point parameter in createVerticalWingsForRuledSurfsWithRuledSurfWithCoincidingWings()");
  }
  for (int k = 1; k >= 0; --k) {
    XYZ outerEnds[2];
    // Each ruling is prolonged by its own length, so with lengths 1 and 2 and an outer v of 3 the
    // outer ends lie 3 and 6 from profile 0.
    for (int t = 0; t < 2; ++t) outerEnds[t] = ends[0][t] + rulings[t] * outerV[k];
    GLine const inner(/*bounded=*/true, ends[k][0], ends[k][1]), outer(/*bounded=*/true, outerEnds[0], outerEnds[1]);
    wings[k] = makeWing(k, inner, outer, outerV[k], mapU);
    if (!debugGraphics) continue;
    debugGraphics->append(inner.copy());
    debugGraphics->append(outer.copy());
    for (int t = 0; t < 2; ++t) debugGraphics->append(new GLine(/*bounded=*/true, ends[k][t], outerEnds[t]));
  }
  return ERR_SUCCESS;
}
