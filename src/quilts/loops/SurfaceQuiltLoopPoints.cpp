/*
 * Turns places on a loop into points and surface coordinates, projects points back onto the loop,
 * and prints loops. The patch indices kept for each curve decide which surface is asked for the
 * uv: the quilt's seed surface or a single patch. evaluateWithUv builds on evaluate, whereas
 * findQuiltUVforPointOnLoop works with raw parameters only and can take a point that is already
 * known. The projection onto the loop uses the same indices to leave out curves of other patches.
 */
#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/TextDumps.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchCurve.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err SurfaceQuiltLoop::evaluate(bool normalized, PolycurveParam p, double* pnt) const {
  // Gives null for an index out of range as well as for a missing curve, so one test covers both.
  GCurve const* const curve = getCurve(p.curve);
  if (!pnt || !curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  double const start = normalized ? 0 : curve->getEndParam(0), end = normalized ? 1 : curve->getEndParam(1);
  // The negated form also refuses a NaN. An overshoot of up to DOUBLE_EPS is allowed and clamped
  // below, so that the curve isn't evaluated outside its bounds.
  if (!(p.param >= start - DOUBLE_EPS && p.param <= end + DOUBLE_EPS))
    return A_FAIL(ERR_OUTSIDE, 8, "Out of curve boundaries");
  curve->evaluate(normalized, p.param < start ? start : std::min(p.param, end), pnt);
  return ERR_SUCCESS;
}

Err SurfaceQuiltLoop::evaluateWithUv(bool normalized, PolycurveParam p, double* pnt, double* uv,
                                     SurfaceQuilt const* quilt, bool useBaseColumn, double tol,
                                     OwnerArr<GNode>* dbg) const {
  // The quilt and tol matter only when uv is wanted; `pnt` is checked by evaluate.
  if (uv && (!quilt || !quilt->getSeedSurface() || !(tol >= DOUBLE_EPS)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (Err const err = evaluate(normalized, p, pnt)) return err;
  if (!uv) return ERR_SUCCESS;

  auto [iu, iv] = getPatchIdxs(p.curve);
  // Only the column is replaced, the row stays. A curve with -1 in either index keeps its indices.
  if (useBaseColumn && iu != -1 && iv != -1) iu = quilt->getBaseRange(0, 0);
  bool const isOnSeed = iu == -1 && iv == -1;
  // Catches pairs that are negative in one index only: (-1, 2) is neither the seed surface nor a
  // patch.
  if (!isOnSeed && (iu < 0 || iv < 0))
    return A_FAIL(ERR_FAILURE, 8,
                  "This case is not currently handled (special SurfRev/CylSurf case?) - failing the point evaluation");
  double dist = UNSET_DOUBLE;
  Err err;
  if (isOnSeed) {
    err = quilt->getSeedSurface()->projectPntToSurf(pnt, uv, &dist);
  } else {
    QuiltPatch const* const patch = quilt->getPatchByIndices(iu, iv);
    if (!patch) return A_FAIL(ERR_FAILURE, 8, "Patch is missing!");
    XYZ foot;
    err = patch->findUvForPnt(quilt->getSeedSurface(), pnt, uv, foot, /*usedSurf=*/nullptr, tol, dbg);
    if (!err) dist = vecDist(pnt, foot);
  }
  // ERR_SINGULAR counts as an answer too, but it still has to pass the distance test.
  bool const isAnswered = !err || err == ERR_SINGULAR;
  // A far point has its own error code, whether the projection reported it or the distance
  // measured here shows it, so that callers can tell it from other failures.
  if (err == ERR_FAR_POINT || (isAnswered && dist > tol))
    return A_FAIL(ERR_FAR_POINT, 8, "Unexpectedly big projection distance. Failing");
  return isAnswered ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Projection failed");
}

Err SurfaceQuiltLoop::findQuiltUVforPointOnLoop(SurfaceQuilt const* quilt, PolycurveParam const& p, double* uv,
                                                double tol, double const* pnt, OwnerArr<GNode>* dbg) const {
  GCurve const* const curve = getCurve(p.curve);
  if (!quilt || !quilt->getSeedSurface() || !uv || !curve || !curve->isParamWithin(p.param))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments or inconsistent data");
  XYZ point;
  // A given point spares the evaluation, but `p` must still be valid because its curve selects the
  // patch.
  if (pnt)
    point = pnt;
  else
    curve->evaluate(/*normalized=*/false, p.param, point);

  auto const [iu, iv] = getPatchIdxs(p.curve);
  Err err;
  // Base patches are treated like the seed surface and projected onto it directly. Testing the
  // column first keeps -1 out of isBasePatchByIdx.
  if (iu != -1 && !quilt->isBasePatchByIdx(iu, iv)) {
    QuiltPatch const* const patch = quilt->getPatchByIndices(iu, iv);
    if (!patch) return A_FAIL(ERR_FAILURE, 8, "Surprisingle cannot find a patch");
    err = patch->findUvForPnt(quilt->getSeedSurface(), point, uv, /*projPnt=*/nullptr, /*usedSurf=*/nullptr, tol, dbg);
    // Here an ambiguous answer is a failure, and it is returned without a report.
    if (err == ERR_SINGULAR || err == ERR_NO_SINGLE_POINT) return ERR_FAILURE;
  } else {
    err = quilt->getSeedSurface()->projectPntToSurf(point, uv);
  }
  if (err == ERR_FAR_POINT) {
    // The loop is copied out for debugging only. Whether that works is ignored, as the call fails
    // in either case.
    if (dbg) (void)copyWhole(dbg);
    return A_FAIL(ERR_FAILURE, 8, "Unexpectedly bug projection distance. Failing");
  }
  return err ? A_FAIL(ERR_FAILURE, 8, "Failure. Unexpected") : ERR_SUCCESS;
}

bool SurfaceQuiltLoop::isOnPatch(int i, int patchU, int patchV, SurfaceQuilt const* quilt) const {
  auto const [iu, iv] = getPatchIdxs(i);
  if (patchU == QuiltPatchCurve::ANY_PATCH) return true;
  // The seed surface takes in curves without a patch and those on base patches. This is the only
  // case that uses the quilt, so it may be null for the others.
  if (patchU == QuiltPatchCurve::ON_SEED) return (iu == -1 && iv == -1) || quilt->isBasePatchByIdx(iu, iv);
  return iu == patchU && iv == patchV;
}

Err SurfaceQuiltLoop::projectPointOnLoop(double const* pnt, double* projPnt, PolycurveParam& param, double* dist,
                                         int patchU, int patchV, SurfaceQuilt const* quilt) const {
  bool const isOnSeed = patchU == QuiltPatchCurve::ON_SEED;
  // A negative column is accepted only as one of the two special values, and then the row must be
  // the same value.
  if (!pnt || !projPnt || (patchU < 0 && !(patchV == patchU && (isOnSeed || patchU == QuiltPatchCurve::ANY_PATCH))) ||
      (isOnSeed && !quilt))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  XYZ const target = pnt;  // the outputs may overwrite it
  param = {-1, 0};
  double best = UNSET_DOUBLE;
  bool isAnyOnPatch = false;
  // Stops early once a foot is practically on the point, since no other curve could be noticeably
  // nearer.
  for (int i = m_curves.size() - 1; i >= 0 && best >= DOUBLE_EPS; --i) {
    if (!m_curves[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad, bad loop");
    if (!isOnPatch(i, patchU, patchV, quilt)) continue;
    isAnyOnPatch = true;
    XYZ foot;
    double t, footDist;
    bool isFound = false;
    if (m_curves[i]->projectPoint(target, foot, &t, /*normalized=*/false, &footDist, &isFound, /*extended=*/true))
      return A_FAIL(ERR_FAILURE, 8, "Utility misbehaves");
    // The extended projection can land beyond the curve, and such a foot doesn't count. The strict
    // comparison keeps the curve visited first: at equal distances on curves 1 and 2, the answer
    // is curve 2.
    if (!isFound || !(footDist < best)) continue;
    best = footDist;
    param = {i, t};
    vecScale(foot, 1, projPnt);
  }
  // Success says only that some curve of the patch was looked at. If none of them had a foot, the
  // index in `param` is still -1 and the distance is unset.
  if (dist) *dist = isAnyOnPatch ? best : 0;
  return isAnyOnPatch ? ERR_SUCCESS : ERR_NONE_FOUND;
}

static void dumpQuiltUvOfEnds(ADumpContext& context, GCurve const& curve, SurfaceQuilt const& quilt,
                              std::pair<int, int> const& patchIdxs) {
  constexpr double PROJECTION_TOL = 0.001;
  QuiltPatch const* const patch = quilt.getPatchByIndices(patchIdxs.first, patchIdxs.second);
  if (!patch) return context.printf("         surprisingly no patch for these indices!!!!!!!\n");
  context.printf("         ");
  XYZ ends[2];
  curve.getEnds(ends[0], ends[1]);
  for (int e = 0; e < 2; ++e) {
    UV uv;
    XYZ foot;
    // The search runs with DOUBLE_EPS, but its foot is judged by the looser tolerance: one 0.0005
    // away is printed, one 0.002 away counts as not found.
    if (!patch->findUvForPnt(quilt.getSeedSurface(), ends[e], uv, foot, /*usedSurf=*/nullptr, DOUBLE_EPS, nullptr) &&
        vecDist(foot, ends[e]) < PROJECTION_TOL)
      context.printf("end %d - uv=<%.4f, %.4f>,  ", e, uv.u, uv.v);
    else
      context.printf("end %d - uv cannot be found,  ", e);
  }
}

void SurfaceQuiltLoop::dump(ADumpContext& context, SurfaceQuilt const* quilt, bool full) const {
  // The indices are read by curve number below, so arrays of different length must not get past
  // this point.
  if (m_curves.size() != m_loopPatchIdxs.size()) return context.printf("SurfaceQuiltLoop - is out of synch!!!\n");
  context.printf("SurfaceQuiltLoop : open=%d with %d curves\n", m_open, m_curves.size());
  for (int i = 0; i < m_curves.size(); ++i) {
    context.printf("   %d) at <%d, %d> ", i, m_loopPatchIdxs[i].first, m_loopPatchIdxs[i].second);
    GCurve const* const curve = m_curves[i];
    if (!curve) {
      context.printf("   no curves!!!\n");
      continue;
    }
    if (full) {
      context.printf("\n");
      context.changeIndent(9);
      curve->dump(context);
      context.changeIndent(-9);
    } else {
      dumpGCurveEnds(context, curve);
    }
    if (quilt) dumpQuiltUvOfEnds(context, *curve, *quilt, m_loopPatchIdxs[i]);
  }
}
