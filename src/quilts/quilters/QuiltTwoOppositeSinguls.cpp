// Quilts of seeds with two opposite sides that are points, like a patch of a sphere from pole to pole. The seed makes two patches,
// cut by the belt, with a fin on either side. Beyond the poles lie wings, mirrored copies of the seed; all else is the pole on its
// side.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/quilters/CountCells.h"
#include "quilts/quilters/FinsAndWings.h"

// Checks the request, finds out from the corner points whether the poles lie at the ends of u or
// of v, and builds the quilt with that axis as `a` and the other as `b`. layOutBetweenPoles sets
// the dividers and the base range, which fillBetweenPoles needs to give each cell a seed or pole
// patch. Wings and fins come last, since they work on patches that are already in the grid. One
// singularity for each pole is shared by the patches on its side.
static char const A_SOURCE[] = "SurfaceQuilt";

static bool isRequestSound(Envelope const& request, double const (*corners)[2], double const (&belts)[2]) {
  for (int axis = 0; axis < 2; ++axis) {
    double const low = corners[0][axis], high = corners[1][axis];
    // Written as a negated whole so that a NaN fails too. The last condition keeps the width from
    // pole to pole away from zero, as the wing counts are divided by it.
    if (!(request[0][axis] <= low && high <= request[1][axis] && low <= belts[axis] && belts[axis] <= high &&
          high >= low + DOUBLE_EPS))
      return false;
  }
  return true;
}

Err SurfaceQuilt::quiltGenericWithTwoOppositeSinguls(double beltU, double beltV, double const (*corners)[2],
                                                     OwnerArr<GNode>* debugGraphics, bool debugFlag) {
  if (debugFlag && !debugGraphics) A_WARN(8, "this combination of parameters does not make a lot of sense");
  if (!m_oSeedSurf || !corners) return A_FAIL(ERR_FAILURE, 8, "Being abused. Failing quilting");
  double const belts[2] = {beltU, beltV};
  if (!isRequestSound(m_envRequest, corners, belts))
    return A_FAIL(ERR_FAILURE, 8, "Some mess with enevlopes and/or belts. Failing quilting");

  XYZ pnts[2][2];  // by the ends of u and v
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) m_oSeedSurf->evaluate(UV(corners[i][0], corners[j][1]), pnts[i][j]);
  // Two corners with the same v but different u fall together when the low v side is a point. Then
  // v runs from pole to pole and `a` becomes 1.
  bool const isPointAtLowV = vecDist(pnts[0][0], pnts[1][0]) < DOUBLE_EPS;
  bool const isPointAtLowU = vecDist(pnts[0][0], pnts[0][1]) < DOUBLE_EPS;
  // Both true means that the three corners tested fall together, both false that neither low side
  // is a point. In either case there is no telling which axis joins the poles.
  if (isPointAtLowV == isPointAtLowU)
    return A_FAIL(ERR_FAILURE, 8, "Was called for a seed surface it was not intended for");
  int const a = isPointAtLowV ? 1 : 0, b = 1 - a;  // from pole to pole, and along the poles

  double const width = corners[1][a] - corners[0][a];
  int wingSizes[2];
  // The room beyond the seed is measured in seed widths: a seed from 0 to 2 with a request from -3
  // asks for 1.5 cells on the low side.
  if (countCells((corners[0][a] - m_envRequest[0][a]) / width, wingSizes[0]) ||
      countCells((m_envRequest[1][a] - corners[1][a]) / width, wingSizes[1]))
    return ERR_FAILURE;
  layOutBetweenPoles(a, corners, belts[a], wingSizes);

  XYZ poles[2];
  QuiltPatchSingularity singularities[2];
  for (int end = 0; end < 2; ++end) {
    // The two corners at a pole agree within the tolerance, and their mean favours neither.
    poles[end] = (a == 1 ? pnts[0][end] + pnts[1][end] : pnts[end][0] + pnts[end][1]) * 0.5;
    singularities[end].set(b, makeNewUvEvaluPntId(), corners[end][a], poles[end]);
  }
  fillBetweenPoles(a, singularities);

  char const* const wingWarnings[2] = {"Failed to build pre- mirrored wing. Failing",
                                       "Failed to build post- mirrored wing. Failing"};
  int const numColumns = getNumPatches(0);
  for (int end = 0; end < 2; ++end) {
    if (createMirroredWing(m_oSeedSurf.get(), poles[end], poles[1 - end], getBaseRange(0, end), getBaseRange(1, end),
                           &m_patches, numColumns, b, wingSizes[end], /*after=*/end == 1, corners,
                           singularities[end].getUvEvaluPntId(), debugGraphics, debugFlag))
      return A_FAIL(ERR_FAILURE, 8, "%s", wingWarnings[end]);
  }

  bool isComplete = true;
  for (int pole = 0; pole < 2; ++pole) {
    for (int end = 0; end < 2; ++end) {
      int idxs[2];
      idxs[a] = getBaseRange(a, pole);
      // The seed has index 1 along the poles, so the fins stand at 0 and 2.
      idxs[b] = end == 0 ? 0 : 2;
      // Each fin covers one half of the seed's side: from the low pole to the belt, or from the
      // belt to the high pole.
      double const t0 = pole == 0 ? corners[0][a] : belts[a], t1 = pole == 0 ? belts[a] : corners[1][a];
      QuiltPatch* const patch = m_patches[getPatchIdx(idxs[0], idxs[1])];
      // A failed fin doesn't stop the others. The loop goes on, and the error is given once all
      // four have been tried.
      if (createFinFromCurve(m_oSeedSurf.get(), a, t0, t1, corners[end][b], pole, end == 0 ? -width : width, patch,
                             &singularities[pole], debugGraphics, debugFlag))
        isComplete = false;
    }
  }
  return isComplete ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Fa8led to create fin(s). Failing");
}

// The seed stands in the middle column, between whole widths of the seed. The outermost may go beyond the request.
void SurfaceQuilt::layOutBetweenPoles(int a, double const (*corners)[2], double belt, int const (&wingSizes)[2]) {
  int const b = 1 - a;
  Arr<double>& along = b == 0 ? m_dividersU : m_dividersV;
  along.clear();
  // Four dividers are set even if the request ends with the seed. Two of them are then equal, but
  // the seed keeps index 1, on which the fins rely.
  for (double const value : {m_envRequest[0][b], corners[0][b], corners[1][b], m_envRequest[1][b]}) along.append(value);
  m_basePatchUv0[b] = m_basePatchUv1[b] = 1;

  double const width = corners[1][a] - corners[0][a];
  Arr<double>& across = a == 0 ? m_dividersU : m_dividersV;
  across.clear();
  // With a seed from 0 to 2, a belt at 1 and wing sizes 2 and 1, the dividers are -4, -2, 0, 1, 2,
  // 4. The base range is then 2 to 3, the two cells that meet at the belt.
  for (int i = wingSizes[0]; i >= 0; --i) across.append(corners[0][a] - i * width);
  across.append(belt);
  for (int i = 0; i <= wingSizes[1]; ++i) across.append(corners[1][a] + i * width);
  m_basePatchUv0[a] = wingSizes[0];
  m_basePatchUv1[a] = wingSizes[0] + 1;
}

void SurfaceQuilt::fillBetweenPoles(int a, QuiltPatchSingularity const (&singularities)[2]) {
  m_patches.clear();
  for (int iv = 0; iv < getNumPatches(1); ++iv) {
    for (int iu = 0; iu < getNumPatches(0); ++iu) {
      // Cells up to the first base index belong to the low pole and the rest to the high one, so
      // the change comes at the belt.
      QuiltPatchSingularity const& pole = singularities[(a == 0 ? iu : iv) <= getBaseRange(a, 0) ? 0 : 1];
      Owner<QuiltPatch> patch(new QuiltPatch);
      if (isBasePatchByIdx(iu, iv)) {
        patch->setAsSeed();
        patch->addSingularity(pole);
      } else {
        patch->setAsPointSingularity(pole.getUvEvaluPntId(), pole.getSingulPoint());
      }
      m_patches.append(std::move(patch));
    }
  }
}
