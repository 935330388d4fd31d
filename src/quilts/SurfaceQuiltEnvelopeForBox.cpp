/*
 * Widens a UV envelope until it covers the part of the quilt that may meet a given box in space. V
 * is grown first and then U, each from the edge of the envelope towards the outermost patch with
 * geometry. The search bisects on iso-lines, built as polycurves and compared with the box by
 * their bounding boxes. An iso-line that cannot be tested ends the search with the value reached
 * so far.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchIsoCurve.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err SurfaceQuilt::findUvEnvelopeForBBox(Outline const& box, Envelope const& in, Envelope& out) const {
  if (!m_isSet) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Should not be called for unset quilt");
  if (box.isEmpty() || !in.isSet()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  Envelope const start = in;  // may be the output
  out = start;
  // Both directions are searched from start, so what V has gained does not affect the search along
  // U.
  if (Err const err = growEnvelopeTowardsBox(1, box, start, out)) return err;
  if (!m_isUcompressed) return growEnvelopeTowardsBox(0, box, start, out);
  // All around the axis.
  double const v = out[0][1];
  // Covers a full turn from either edge of the start: U from 1 to 2 becomes about -4.28 to 7.28. v
  // already lies in the envelope, so V does not grow.
  out.updateEnvelopeForPnt(UV(start[1][0] - TWO_PI, v));
  out.updateEnvelopeForPnt(UV(start[0][0] + TWO_PI, v));
  return ERR_SUCCESS;
}

Err SurfaceQuilt::growEnvelopeTowardsBox(int axis, Outline const& box, Envelope const& start, Envelope& out) const {
  int first, last;
  if (getPatchIdxsWithGeomRange(axis, first, last)) return ERR_FAILURE;
  double const across[2] = {start[0][1 - axis], start[1][1 - axis]};
  for (int side = 1; side >= 0; --side) {
    double const border = getDividers(axis)[side == 1 ? last + 1 : first], bound = start[side][axis];
    double reach = border;
    if (std::abs(border - bound) >= DOUBLE_EPS) {
      if (side == 1 ? border < bound : border > bound) return A_FAIL(ERR_FAILURE, 8, "Logic error");
      reach = findReachOfBox(axis, bound, border, across, box);
    }
    // Takes the start's low value across the axis, so that the envelope grows along the axis
    // alone.
    UV uv;
    uv[axis] = reach;
    uv[1 - axis] = across[0];
    out.updateEnvelopeForPnt(uv);
  }
  return ERR_SUCCESS;
}

// The value, from the bound to the border, behind which the iso-lines no longer meet the box.
double SurfaceQuilt::findReachOfBox(int axis, double bound, double border, double const (&across)[2],
                                    Outline const& box) const {
  // The border is tried first, and a hit there ends the search. Otherwise up to five halvings
  // follow; the bound counts as a hit untested. From bound 0 to border 32 with hits up to 9.5, the
  // tries are 32, 16, 8, 12, 10 and 9, and the nearest miss, 10, is returned.
  constexpr int MAX_ITERATIONS = 6;
  double inside = bound, reach = border, t = border;
  for (int i = 0; i < MAX_ITERATIONS; ++i) {
    bool isHit;
    if (!isoLineMeetsBox(axis, t, across, box, isHit)) break;
    if (isHit && i == 0) break;
    (isHit ? inside : reach) = t;
    t = (inside + reach) / 2;
  }
  return reach;
}

bool SurfaceQuilt::isoLineMeetsBox(int constIdx, double value, double const (&range)[2], Outline const& box,
                                   bool& isHit) const {
  OwnerArr<QuiltPatchIsoCurve> chain;
  Err const err = setIsoParametricPolyCurve(1 - constIdx, range, value, chain, /*asBelt=*/false, nullptr);
  if (err && err != ERR_SINGULAR) return A_FAIL(false, 8, "Starnge. Persevering");
  // A degenerate iso-line has no curve, so its single point is tested instead, and it has to
  // evaluate as a singularity.
  if (err || chain.empty()) {
    UV uv;
    uv[constIdx] = value;
    uv[1 - constIdx] = (range[0] + range[1]) / 2;
    XYZ pnt;
    int singulId;
    if (evaluateUVq(uv, pnt, singulId, /*normal=*/nullptr, /*approximateNormal=*/false) || singulId < 0)
      return A_FAIL(false, 8, "Non critical - but interesting - need to take a look");
    isHit = box.contains(pnt);
    return true;
  }

  Outline outline;
  for (int i = 0; i < chain.size(); ++i) {
    GCurve const* const curve = chain[i]->getCurve();
    if (!curve) return A_FAIL(false, 8, "Strange. Persevering");
    XYZ low, high;
    if (curve->computeSegmentBBox(curve->getEndParam(0), curve->getEndParam(1), low, high)) continue;
    outline.addPoint(low);
    outline.addPoint(high);
  }
  isHit = box.intersects(outline);
  // Without any bounding box there is no verdict, and false tells the caller not to read isHit.
  return !outline.isEmpty();
}
