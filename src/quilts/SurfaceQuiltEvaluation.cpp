/*
 * Evaluates the quilt at a UV point by finding the patch there and passing the work on to it. If
 * the patch delivers a null normal at a singularity, a substitute can be taken a little inside a
 * patch that has the singular point on its side. The substitute is sought across V first and then
 * across U. evaluateUVq() succeeds even if none is found, so a caller who needs a normal has to
 * check it for null.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err SurfaceQuilt::evaluateUVq(double const* uv, double* pnt, int& singulId, double* normal,
                              bool approximateNormal) const {
  int iu, iv;
  QuiltPatch const* const patch = getPatchForUV(uv, &iu, &iv);
  if (!patch) {
    if (uv && uv[0] > 0.5 * UNSET_DOUBLE)
      A_WARN(8, "Function was called for a uv[] which was probably intentionally set as meaningless");
    return ERR_OUTSIDE;
  }
  UV const place = uv;  // the point may overwrite it
  if (Err const err = patch->evaluateUVp(getSeedSurface(), place, pnt, singulId, normal)) return err;
  if (!normal || !approximateNormal || !vecIsNull(normal) || !getSeedSurface()) return ERR_SUCCESS;
  if (singulId == NO_SINGULARITY)
    A_WARN(8, "Was not able to evaluate normal in a non-singularity? Strange.");
  else if (singulId >= m_uvEvaluPntCounter)
    A_WARN(8, "Illegal singularity id. Surface quilt is inconsistent. Trouble");
  else
    this->approximateNormal(place, iu, iv, singulId, normal);
  return ERR_SUCCESS;
}

void SurfaceQuilt::approximateNormal(double const* uv, int iu, int iv, int singulId, double* normal) const {
  // True means that the matter is closed, even by a reported error; false means that the other
  // axis is worth a try.
  if (approximateNormalAcross(1, uv, iu, iv, singulId, normal)) return;
  if (approximateNormalAcross(0, uv, iu, iv, singulId, normal)) return;
  A_WARN(8, "Interesting - still did not manage to approximate normal");
}

// Looks for the patch that has the singular point on one of its sides: from the border of the base patches outwards. The normal
// is taken a little inside of it.
bool SurfaceQuilt::approximateNormalAcross(int axis, double const* uv, int iu, int iv, int singulId,
                                           double* normal) const {
  constexpr double STEP_INTO_PATCH = 0.0005;  // of its width
  constexpr char const* WRONG_LOGIC = "Unexpected. Wrong logic in this function?";
  Arr<double> const& dividers = getDividers(axis);
  int const firstBase = getBaseRange(axis, 0), lastBase = getBaseRange(axis, 1);
  // Points outwards from the middle of the base range, to the side on which uv lies.
  int const dir = uv[axis] > (dividers[lastBase + 1] + dividers[firstBase]) * 0.5 ? 1 : -1;

  int idxs[2] = {iu, iv};
  int& idx = idxs[axis];
  int const border = std::clamp(idx, firstBase, lastBase);
  // With base patches 2 to 4 and idx 6, border is 4 and the walk visits patches 4, 5 and 6.
  int const numPatches = std::abs(idx - border) + 1;
  if (firstBase < idx && idx < lastBase) return A_FAIL(true, 8, WRONG_LOGIC);
  idx = border;
  for (int i = 0; i < numPatches; ++i, idx += dir) {
    QuiltPatch const* const patch = getPatchByIndices(idxs[0], idxs[1]);
    if (!patch) return A_FAIL(true, 8, "Missing seed patch. Surface quilt is inconsistent. Trouble");
    QuiltPatchSingularity const* const singularity = patch->getSingulDesc(singulId);
    if (!singularity) continue;
    // The singularity extends along this axis, so a step this way would follow it instead of
    // leaving it.
    if (singularity->getVaryingIdx() == axis) return false;

    double const side = dividers[dir > 0 ? idx + 1 : idx];
    if (std::abs(singularity->getConstQuiltParam() - side) > DOUBLE_EPS) return A_FAIL(true, 8, WRONG_LOGIC);
    UV inside = uv;
    // For a patch from 2 to 4 this gives 3.999 when dir is 1 and 2.001 when it is -1.
    inside[axis] = side - (dividers[idx + 1] - dividers[idx]) * dir * STEP_INTO_PATCH;
    // Local results keep the caller's point and singularity id as the exact evaluation left them.
    XYZ pnt;
    int id;
    if (patch->evaluateUVp(getSeedSurface(), inside, pnt, id, normal)) {
      vecZero(normal);
      A_WARN(8, "Unexpected");
    } else if (vecIsNull(normal)) {
      A_WARN(8, "Interesting - still zero despite our best efforts");
    }
    return true;
  }
  return false;
}
