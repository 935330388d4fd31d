/*
 * Builds an iso-line of the quilt as a chain of curves, one per patch it passes, in ascending
 * order of the running parameter. setIsoParametricPolyCurve() picks the row or column for the
 * constant value and the patches for the range, has appendIsoPiece() fetch each curve and finally
 * closes gaps between neighbours. Degenerate pieces add nothing to the chain and are accepted only
 * at its two ends. A belt is the stricter form: its constant value must fall in the base range,
 * its patches must be able to carry it, and it must not end up empty.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/curves/QuiltPatchIsoCurve.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// A value on a divider belongs to the patch on the side of the base patches.
int SurfaceQuilt::getPatchIdxForIsoValue(int constIdx, double value) const {
  Arr<double> const& dividers = getDividers(constIdx);
  int const last = dividers.size() - 2;
  // With dividers 0, 1, 2, 3, 4 and base patches 1 to 2, value 3 goes to patch 2 and value 1 to
  // patch 1. On a divider within the base range, such as 2, the upper patch is taken.
  for (int i = 1; i <= last; ++i) {
    if (value < dividers[i] - DOUBLE_EPS) return i - 1;
    if (value < dividers[i] + DOUBLE_EPS && i > getBaseRange(constIdx, 1)) return i - 1;
  }
  return last;
}

// Consulted for belts alone, before a curve is requested, so that an unsuitable patch fails the
// belt at once.
static bool canCarryBelt(QuiltPatch const& patch) {
  QuiltPatch::PatchType const type = patch.getPatchType();
  return patch.hasGeometry() || type == QuiltPatch::PointSingularityWithBeltAndSurface ||
         type == QuiltPatch::PointSingularityWithBeltOnly;
}

// Moves the ends of lines, the only curves that can be bent to fit, onto their neighbours.
static Err closeGaps(OwnerArr<QuiltPatchIsoCurve>& chain) {
  // Up to BIG_GAP a gap is tolerated and simply stays open if neither side is a line: 0.005
  // between two other curves gives just a warning. Beyond it the chain fails unless there is a
  // line to move.
  constexpr double NOTABLE_GAP = 1e-4, BIG_GAP = 0.01;
  for (int i = 1; i < chain.size(); ++i) {
    GCurve &before = *chain[i - 1]->getCurveFW(), &after = *chain[i]->getCurveFW();
    XYZ end, start;
    before.getEnd(1, end);
    after.getEnd(0, start);
    double const gap = vecDist(end, start);
    if (gap <= DOUBLE_EPS) continue;
    auto *const lineBefore = dynamic_cast<GLine*>(&before), *const lineAfter = dynamic_cast<GLine*>(&after);
    if (gap > BIG_GAP && !lineBefore && !lineAfter)
      return A_FAIL(ERR_FAILURE, 8,
                    "Quilt constructed an iso-parametric polycurve with surprisingly big gaps which cannot be patched. "
                    "Failing.");
    if (gap > BIG_GAP)
      A_WARN(8, "Quilt constructed an iso-parametric polycurve with surprisingly big gaps which will be patched");
    else if (gap > NOTABLE_GAP)
      A_WARN(8,
             "Quilt constructed an iso-parametric polycurve has a bit too big gap. Still proceeding (with or without "
             "patching teh gap)");
    // Two lines meet half way, so ends at 0 and 0.02 both move to 0.01. A single line goes all the
    // way to its neighbour, whose end is left alone.
    if (lineBefore && lineAfter) start = end = (start + end) * 0.5;
    if (lineBefore) (void)lineBefore->setEnd(1, start);
    if (lineAfter) (void)lineAfter->setEnd(0, end);
  }
  return ERR_SUCCESS;
}

Err SurfaceQuilt::setIsoParametricPolyCurve(int varIdx, double const* range, double isoValue,
                                            OwnerArr<QuiltPatchIsoCurve>& chain, bool asBelt,
                                            OwnerArr<GNode>* debugGraphics) const {
  // Cleared ahead of the checks, so that no old curves survive a refused call. Pieces built before
  // a later failure stay in it, so the chain is of use only after success.
  chain.clear();
  if (!m_isSet || m_dividersU.size() < 2 || m_dividersV.size() < 2)
    return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::setIsoParametricPolyCurve() is caled for unset quilt");
  // The range must be at least DOUBLE_EPS long, and the negated test refuses NaN as well.
  if ((varIdx != 0 && varIdx != 1) || !range || !(range[0] + DOUBLE_EPS <= range[1]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "SurfaceQuilt::setIsoParametricPolyCurve() is called with bad arguments");
  int const constIdx = 1 - varIdx;
  Arr<double> const &dividers = getDividers(varIdx), &constDividers = getDividers(constIdx);
  if (!(dividers.front() - DOUBLE_EPS <= range[0] && range[1] <= dividers.back() + DOUBLE_EPS &&
        constDividers.front() - DOUBLE_EPS <= isoValue && isoValue <= constDividers.back() + DOUBLE_EPS))
    return A_FAIL(ERR_OUTSIDE, 8,
                  "SurfaceQuilt::setIsoParametricPolyCurve() finally has encountered a case where the requested range "
                  "is not completely inside the quilted envelope");

  int idxs[2];
  // The constant index holds for the whole line, while the loop below fills in the running one.
  int const line = idxs[constIdx] = getPatchIdxForIsoValue(constIdx, isoValue);
  if (asBelt && (line < getBaseRange(constIdx, 0) || line > getBaseRange(constIdx, 1)))
    return A_FAIL(
        ERR_FAILURE, 8,
        "An isoparametric curve was requested as a belt but it does not go through the seed patch(es). Should "
        "not be a case. Failing");
  int first, last;
  if (getPatchIdxsForUvRange(varIdx, range[0], range[1], first, last))
    return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::setIsoParametricPolyCurve() - error in the logic");

  for (int i = first; i <= last; ++i) {
    idxs[varIdx] = i;
    // Cuts the range at the dividers: 0.5 to 2.5 over dividers 0, 1, 2, 3 gives 0.5 to 1, 1 to 2
    // and 2 to 2.5.
    double const piece[2] = {std::max(range[0], dividers[i]), std::min(range[1], dividers[i + 1])};
    Err const err = appendIsoPiece(varIdx, piece, isoValue, idxs, chain, asBelt);
    if (err == ERR_SINGULAR) {  // a belt may end in a singular point
      // Leaving out an end piece merely shortens the chain. Without a middle piece, closeGaps()
      // would treat two curves as neighbours that are not.
      if (i == first || i == last) continue;
      return A_FAIL(ERR_FAILURE, 8,
                    "SurfaceQuilt::setIsoParametricPolyCurve() has encountered a singularity while generated non-first "
                    "and non-last belt curve. Failing.");
    }
    if (err) return err;
    // Singular pieces do not get this far, so the last entry is the piece just added. It is copied
    // before closeGaps() moves any ends.
    if (debugGraphics) debugGraphics->append(chain[chain.size() - 1]->getCurve()->copy());
  }
  if (!chain.empty()) return closeGaps(chain);
  // This lets a caller tell a degenerate line from a failure: isoLineMeetsBox() then tests a point
  // instead.
  if (!asBelt) return ERR_SINGULAR;
  return A_FAIL(
      ERR_FAILURE, 8,
      "SurfaceQuilt::setIsoParametricPolyCurve() was asked to create a belt which consists only of degenerate "
      "curves. Failing.");
}

Err SurfaceQuilt::appendIsoPiece(int varIdx, double const (&range)[2], double isoValue, int const (&patchIdxs)[2],
                                 OwnerArr<QuiltPatchIsoCurve>& chain, bool asBelt) const {
  QuiltPatch const* const patch = getPatchByIndices(patchIdxs[0], patchIdxs[1]);
  if (!patch) return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::setIsoParametricPolyCurve() has encountered an unset patch");
  if (asBelt && !canCarryBelt(*patch))
    return A_FAIL(ERR_FAILURE, 8,
                  "An isoparametric curve was requested as a belt but it goes through a belt incapable singularity "
                  "patch. Should not be a case. Failing");
  Owner<QuiltPatchIsoCurve> piece(new QuiltPatchIsoCurve);
  bool isFlipped = false;
  Err const err = patch->createIsoParametricCurve(piece->getCurveFW(), getSeedSurface(), varIdx, range[0], range[1],
                                                  isoValue, &isFlipped);
  // Passed on without a report, since the caller decides by the position in the chain whether a
  // degenerate piece is acceptable.
  if (err == ERR_SINGULAR) return err;
  if (err) return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::createIsoParametricCurve() failed");
  if (!piece->getCurve())
    return A_FAIL(ERR_FAILURE, 8, "Strange. Patch has successfully created an isoparametric curve but it is empty");
  // Records the range cut to this patch, not that of the whole line, together with the flag the
  // patch has filled in.
  piece->setValues(patchIdxs[0], patchIdxs[1], isoValue, range[0], range[1], varIdx, isFlipped);
  chain.append(std::move(piece));
  return ERR_SUCCESS;
}

Err SurfaceQuilt::setIsoParametricPrePostPolyCurves(int varIdx, bool post, double value, double isoValue,
                                                    OwnerArr<QuiltPatchIsoCurve>& chain, double* usedRange,
                                                    OwnerArr<GNode>* debugGraphics) const {
  Arr<double> const& dividers = getDividers(varIdx);
  // Checked ahead of the call below because front() and back() need dividers to read.
  if (dividers.size() < 2)
    return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::setIsoParametricPrePostPolyCurves() is caled for unset quilt");
  // With outer dividers 0 and 3 and value 1, post covers 1 to 3 and its opposite 0 to 1. A value
  // on the outer divider itself leaves an empty range, which the call below refuses.
  double const range[2] = {post ? value : dividers.front(), post ? dividers.back() : value};
  // Handed out before the curves are built, so the caller gets the range even if that fails. The
  // target needs room for two values.
  if (usedRange) std::copy_n(range, 2, usedRange);
  return setIsoParametricPolyCurve(varIdx, range, isoValue, chain, /*asBelt=*/true, debugGraphics);
}
