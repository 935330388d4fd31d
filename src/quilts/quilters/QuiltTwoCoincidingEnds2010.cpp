// Quilts of ruled surfaces whose curves meet at both ends, like the outline of a lens. The seed is cut in two, so that each half
// has its own singular end and its own wings; beyond its ends lie chains of mirrored lenses.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/quilters/CountCells.h"
#include "quilts/quilters/MirroredRuledSurfs.h"
#include "quilts/quilters/VerticalWings.h"
#include "surfaces/ruled/RuledSurf.h"

// Lays a grid of patches over the requested range: three rows in v, and in u one column for each
// mirrored cell plus two for the seed. findMid picks where the seed is cut, the dividers then fix
// the grid, and the patches are filled row by row. Wings and mirrored patches are put in
// afterwards by index, so the dividers and the base column must be settled first. Each tip has one
// id, shared by the patches that shrink to it.
static char const A_SOURCE[] = "SurfaceQuilt";

// Where the ruling passes as far as possible from both ends.
static Err findMid(GCurve const* const (&profiles)[2], XYZ const (&tips)[2], double& mid) {
  // Starts below zero, so that the first usable sample is taken even at distance 0. If all samples
  // are skipped it stays at -1, which ends in the failure below with mid left as it was.
  double largestDist = -1;
  for (double t = 0.4; t <= 0.6; t += 0.02) {
    XYZ pnts[2];
    for (int k = 0; k < 2; ++k) profiles[k]->evaluate(/*normalized=*/true, t, pnts[k]);
    if (vecDist(pnts[0], pnts[1]) < DOUBLE_EPS) {
      A_WARN(8, "What a crazy ruled surf - profile curves touch each other in the middle");
      continue;
    }
    XYZ const ruling = pnts[0] - pnts[1];
    // The nearer tip counts: distances 3 and 1 give 1 and lose to 2 and 2. On a tie the earlier t
    // stays.
    double const dist = std::min(linePntDist(tips[0], pnts[0], ruling), linePntDist(tips[1], pnts[0], ruling));
    if (dist <= largestDist) continue;
    largestDist = dist;
    mid = t;
  }
  if (largestDist >= 0) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8,
                "Cannot find a line which does not go through one or other profile end point - this case is currently "
                "not handled");
}

Err SurfaceQuilt::quiltTwoCurveWithTwoCoincidingEndsRuledSurfForEnvelope2010(OwnerArr<GNode>* debugGraphics,
                                                                             bool debugFlag) {
  constexpr double MARGIN = 0.9;
  if (!debugFlag) debugGraphics = nullptr;
  auto const& seed = static_cast<RuledSurf const&>(*m_oSeedSurf);
  GCurve const* const profiles[2] = {seed.getProfileCurve(0), seed.getProfileCurve(1)};
  XYZ tips[2];
  profiles[0]->getEnds(tips[0], tips[1]);

  int numMirrored[2];
  if (countCells(MARGIN - m_envRequest[0][0], numMirrored[0]) ||
      countCells(m_envRequest[1][0] - 1 + MARGIN, numMirrored[1]))
    return ERR_FAILURE;
  double mid = 0;
  if (Err const err = findMid(profiles, tips, mid)) return err;
  // A request from 0 to 1 gives floor(-0.9) - 1 = -2 and ceil(1.9) + 1 = 3, so the outer rows have
  // some height even when the request ends with the seed.
  double const outerV[2] = {std::floor(m_envRequest[0][1] - MARGIN) - 1, std::ceil(m_envRequest[1][1] + MARGIN) + 1};
  m_dividersV.clear();
  for (double const v : {outerV[0], 0.0, 1.0, outerV[1]}) m_dividersV.append(v);
  m_dividersU.clear();
  // With 2 and 1 mirrored cells the dividers are -2, -1, 0, mid, 1, 2. That makes five columns, of
  // which 2 and 3 are the seed's.
  for (int i = -numMirrored[0]; i <= 0; ++i) m_dividersU.append(i);
  m_dividersU.append(mid);
  for (int i = 1; i <= numMirrored[1] + 1; ++i) m_dividersU.append(i);
  int const base = numMirrored[0];
  m_basePatchUv0[0] = base;
  m_basePatchUv1[0] = base + 1;
  m_basePatchUv0[1] = m_basePatchUv1[1] = 1;

  QuiltPatchSingularity singularities[2];
  for (int end = 0; end < 2; ++end) singularities[end].set(/*varyingIdx=*/1, makeNewUvEvaluPntId(), end, tips[end]);
  int const numColumns = m_dividersU.size() - 1;
  m_patches.clear();
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < numColumns; ++column) {
      Owner<QuiltPatch> patch(new QuiltPatch);
      int const end = column <= base ? 0 : 1;
      // Columns beyond the seed start as the point of their tip in all three rows. Rows 0 and 2 of
      // the seed's own columns stay blank until the wings fill them.
      if (column != base && column != base + 1) {
        patch->setAsPointSingularity(singularities[end].getUvEvaluPntId(), tips[end]);
      } else if (row == 1) {
        patch->setAsSeed();
        patch->addSingularity(singularities[end]);
      }
      m_patches.append(std::move(patch));
    }
  }

  Owner<QuiltPatch> wings[2][2];
  if (createVerticalWingsForRuledSurfsWithRuledSurfWithCoincidingWings(profiles, {true, true}, mid, outerV,
                                                                       /*mapU=*/nullptr, wings, debugGraphics))
    return ERR_FAILURE;
  for (int half = 0; half < 2; ++half) {
    for (int side = 0; side < 2; ++side) {
      wings[half][side]->addSingularity(singularities[half]);
      // Side 0 goes to row 0 and side 1 to row 2: with five columns and base 2 the slots are 2, 3,
      // 12 and 13.
      m_patches.slot(2 * side * numColumns + base + half) = std::move(wings[half][side]);
    }
  }

  // The index passed on is where the chain's cells begin in the middle row: 5 and 9 in a grid of
  // five columns with base 2.
  for (int end = 0; end < 2; ++end)
    if (createMirroredRuledSurfPatches(profiles, end, /*innerEdge=*/end, numMirrored[end],
                                       singularities[end].getUvEvaluPntId(), m_patches,
                                       numColumns + (end == 0 ? 0 : base + 2), debugGraphics))
      return ERR_FAILURE;
  turnPatchesToSeedSide();
  return ERR_SUCCESS;
}
