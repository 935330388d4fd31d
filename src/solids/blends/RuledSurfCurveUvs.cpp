/*
 * Finds the parameters of both profiles on a ruled surface, or on the simpler surface that took
 * its place. getTopBottomEdgeUvs handles sides with a curve first, by projection or, for a general
 * ruled surface, by even steps in u without looking at the surface. A side that is a point comes
 * after, because the apex of a cone takes its angles from the side already done.
 */
#include "solids/blends/RuledSurfCurveUvs.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

Err projectProfile(Surface const& surface, GCurve const& curve, TessEpsCntrl const& tol, Arr<UV>* uvs, bool* isArc) {
  Arr<double[2]> pnts;
  if (surface.projectCurve(&curve, /*range=*/nullptr, /*dir=*/nullptr, tol, &pnts, /*params=*/nullptr, isArc))
    return ERR_FAILURE;
  uvs->clear();
  uvs->reserve(pnts.size());
  for (auto const& pnt : pnts) uvs->append(UV(pnt));
  return ERR_SUCCESS;
}

Err projectVertex(Surface const& surface, double const* pnt, TessEpsCntrl const& tol, Arr<UV>* uvs) {
  UV uv;
  double dist;
  // Any of the parameters will do for a point that has many.
  Err const err = surface.projectPntToSurf(pnt, uv, &dist);
  // ERR_SINGULAR is no failure here: uv and dist are used all the same, and the distance check
  // below applies to it too.
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  if (dist > tol.getVertexEps()) return A_FAIL(ERR_FAILURE, 5, "getTopBottomEdgeUvs: Point does not lie on surface.");
  uvs->clear();
  uvs->append(uv);
  return ERR_SUCCESS;
}

// The apex of a cone, over the angles that the other profile covers.
Err spreadApex(Arr<UV> const& other, Arr<UV>* uvs) {
  // The first and last u of the other side become the two ends, in the same direction: from 0.5 to
  // 2 gives (0.5, 0) and (2, 0).
  if (other.size() < 2) return ERR_FAILURE;
  uvs->clear();
  uvs->append(UV(other.front().u, 0));
  uvs->append(UV(other.back().u, 0));
  return ERR_SUCCESS;
}

Err spreadPointProfile(Surface const& surface, Arr<UV>* uvs) {
  auto const* const ruled = dynamic_cast<RuledSurf const*>(&surface);
  if (!ruled) return ERR_BAD_ARGUMENTS;
  // The point is on the side without a curve: v is 1 if profile 0 has one, otherwise 0.
  double const v = ruled->getProfileCurve(0) ? 1 : 0;
  uvs->clear();
  uvs->append(UV(0, v));
  uvs->append(UV(1, v));
  return ERR_SUCCESS;
}

}

Err getTopBottomEdgeUvs(RuledSurf::RuledSurfGeomType type, Surface const* surface, GCurve const* const curves[2],
                        double const points[2][3], TessEpsCntrl const& tol, Arr<UV> uvs[2], bool isArc[2]) {
  // Kept apart from isArc, which may be null and stays false unless both sides succeed.
  bool isCurveArc[2] = {false, false};
  if (isArc) std::fill_n(isArc, 2, false);
  if (!surface || (!curves[0] && !curves[1])) return ERR_FAILURE;
  if (type < RuledSurf::RuledSurfPlane || type > RuledSurf::RuledSurfOther)
    return A_FAIL(ERR_FAILURE, 5, "getTopBottomEdgeUvs: unexpected RuledSurf type.");

  for (int side : {0, 1}) {
    if (!curves[side]) continue;
    Err const err = type == RuledSurf::RuledSurfOther
                        ? getRuledSurfCurveUvs(side, curves[side], tol, &uvs[side], &isCurveArc[side])
                        : projectProfile(*surface, *curves[side], tol, &uvs[side], &isCurveArc[side]);
    if (err) return ERR_FAILURE;
  }
  for (int side : {0, 1}) {
    if (curves[side]) continue;
    Err const err = type == RuledSurf::RuledSurfOther  ? spreadPointProfile(*surface, &uvs[side])
                    : type == RuledSurf::RuledSurfCone ? spreadApex(uvs[1 - side], &uvs[side])
                                                       : projectVertex(*surface, points[side], tol, &uvs[side]);
    if (err) return err;
  }
  if (isArc) std::copy_n(isCurveArc, 2, isArc);
  return ERR_SUCCESS;
}

Err getRuledSurfCurveUvs(int side, GCurve const* curve, TessEpsCntrl const& tol, Arr<UV>* uvs, bool* isArc) {
  if (isArc) *isArc = false;
  if (!curve || (side != 0 && side != 1)) return ERR_BAD_ARGUMENTS;
  int count = 0;
  if (curve->getNumTessPnts(TessellationTols(tol), &count)) return ERR_FAILURE;
  count = std::max(count, 2);
  uvs->clear();
  uvs->reserve(count);
  // The steps add up as they do along the edges of neighbouring faces.
  double u = 0;
  for (int i = 0; i + 1 < count; ++i, u += 1.0 / (count - 1)) uvs->append(UV(u, side));
  // Written as an exact 1 since the summed steps may miss it by rounding: for count 4 the loop
  // gives 0, 1/3 and 2/3.
  uvs->append(UV(1, side));
  if (isArc) *isArc = curve->curveType() == GCT_ARC;
  return ERR_SUCCESS;
}
