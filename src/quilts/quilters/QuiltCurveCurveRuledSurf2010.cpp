// Quilts of ruled surfaces between two curves: which rule serves depends on where the curves meet.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/ruled/RuledSurf.h"

// Picks the quilting method for a ruled surface between two curves by testing which of their ends
// coincide. Curves that meet nowhere go to the generic method; one or two meeting ends lead to a
// special one, but only if the corners stay within 0 to 1 in both directions. The orientation step
// stands apart: a method that builds constructed patches calls it once its grid is filled.
static char const A_SOURCE[] = "SurfaceQuilt";

static bool protrudes(double const (*corners)[2], int axis) {
  return corners[0][axis] < -DOUBLE_EPS || corners[1][axis] > 1 + DOUBLE_EPS;
}

Err SurfaceQuilt::quiltForCurveCurveRuledSurf2010(double const (*corners)[2], OwnerArr<GNode>* debugGraphics,
                                                  bool debugFlag) {
  if (!corners) return A_FAIL(ERR_FAILURE, 8, "Should never ever be the case");
  auto const* const seed = surfaceCast<RuledSurf>(m_oSeedSurf.get());
  if (!seed || !seed->getProfileCurve(0) || !seed->getProfileCurve(1))
    return A_FAIL(ERR_FAILURE, 8, "This functuon should not be invoked in this case");
  bool meets[2];
  for (int end = 0; end < 2; ++end) {
    XYZ pnts[2];
    for (int k = 0; k < 2; ++k) seed->getProfileCurve(k)->getEnd(end, pnts[k]);
    meets[end] = vecDist(pnts[0], pnts[1]) < DOUBLE_EPS;
  }
  // Decided ahead of the range check below, so curves that meet nowhere may have corners outside 0
  // to 1.
  if (!meets[0] && !meets[1]) return quiltForGenericSurf2010(debugGraphics, debugFlag);

  bool const isLens = meets[0] && meets[1];
  for (int axis = 0; axis < 2; ++axis) {
    if (!protrudes(corners, axis)) continue;
    return A_FAIL(
        ERR_FAILURE, 8,
        "Aha! A quilt is requested for a 'rule-rule with %s' surface protruding along %c-axis out of the 'natural' "
        "range "
        "<0, 1>. Divided surfaces for such surfaces have never been requested before and so are not currently handled "
        "by Tavro - please save the model & the journal",
        isLens ? "two merged rule ends" : "single merged rule end", axis == 0 ? 'U' : 'V');
  }
  if (isLens) return quiltTwoCurveWithTwoCoincidingEndsRuledSurfForEnvelope2010(debugGraphics, debugFlag);
  return quiltTwoCurveWithOneCoincidingEndRuledSurfForEnvelope2010(meets[0] ? 0 : 1, debugGraphics, debugFlag);
}

// Flips only patches of type ConstructedSurface, and only if the seed's flag is false. A second
// call would turn them back, so it has to run once per filled grid.
void SurfaceQuilt::turnPatchesToSeedSide() {
  if (m_oSeedSurf->getOrientFlag()) return;
  for (int i = 0; i < m_patches.size(); ++i)
    if (m_patches[i]->getPatchType() == QuiltPatch::ConstructedSurface) m_patches[i]->flipMySurface();
}
