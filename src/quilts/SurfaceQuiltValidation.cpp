/*
 * Checks that the arrays of a quilt fit together and that neighbouring patches agree where they
 * meet. The structure is checked first, because the geometric checks use the seed surface and the
 * patches without testing them for null. Then the patches around the grid corners are evaluated
 * there, and if samples are asked for, pairs of patches are compared at points along the inner
 * edges.
 */
#include <cstdint>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GPoint.h"
#include "quilts/QuiltDebugModes.h"
#include "quilts/SurfaceQuilt.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// The answer is in valid; ERR_SUCCESS is returned for a bad quilt as well. A negative tol stands
// for DEFAULT_TOL, and samplesPerEdge = 0 leaves the edges unchecked.
Err SurfaceQuilt::validateQuilt(bool& valid, int samplesPerEdge, double tol, OwnerArr<GNode>* debugGraphics) const {
  constexpr double DEFAULT_TOL = 1e-5;
  valid = false;
  if (tol < 0) tol = DEFAULT_TOL;
  if (!validateGrid() || !validateSingularities()) return ERR_SUCCESS;
  for (int iu = m_dividersU.size() - 1; iu >= 0; --iu)
    for (int iv = m_dividersV.size() - 1; iv >= 0; --iv)
      if (!validateGridPoint(UV(m_dividersU[iu], m_dividersV[iv]), iu, iv, tol, debugGraphics)) return ERR_SUCCESS;
  valid = samplesPerEdge == 0 || validateSharedEdges(samplesPerEdge, tol);
  return ERR_SUCCESS;
}

bool SurfaceQuilt::validateGrid() const {
  if (!m_isSet) return A_FAIL(false, 8, "During validation has discovered an unset surface quilt");
  if (!m_oSeedSurf) return A_FAIL(false, 8, "During validation has discovered an unset seed surface");
  // A quilt compressed in U stores a single column of patches whatever the number of U dividers.
  // With 4 dividers in U and 3 in V, m_patches must hold 3 * 2 = 6 patches, or 1 * 2 = 2 when
  // compressed.
  int64_t const columns = m_isUcompressed ? 1 : m_dividersU.size() - 1;
  if (m_patches.size() != columns * (m_dividersV.size() - 1))
    return A_FAIL(false, 8, "During validation has discovered unmatching m_patches and m_dividersU/V size");
  if (m_dividersU.size() < 2 || m_dividersV.size() < 2)
    return A_FAIL(false, 8, "During validation has discovered too small m_dividersU/V arrays");
  for (Arr<double> const* dividers : {&m_dividersU, &m_dividersV}) {
    for (int i = 1; i < dividers->size(); ++i) {
      double const width = (*dividers)[i] - (*dividers)[i - 1];
      if (std::abs(width) < DOUBLE_EPS)
        return A_FAIL(false, 8, "During validation has discovered dividers which are too close to each other");
      // Negated so that a NaN width, which gets past the test above, is refused too.
      if (!(width > 0)) return A_FAIL(false, 8, "During validation has discovered which are not properly sorted");
    }
  }
  char const* const missingPatches = "During validation has discovered missing patches";
  for (int i = m_patches.size() - 1; i >= 0; --i)
    if (!m_patches[i]) return A_FAIL(false, 8, "%s", missingPatches);
  for (int axis = 0; axis < 2; ++axis) {
    int const first = getBaseRange(axis, 0), last = getBaseRange(axis, 1);
    if (first < 0 || first > last || first >= getDividers(axis).size()) return A_FAIL(false, 8, "%s", missingPatches);
  }
  return true;
}

bool SurfaceQuilt::validateSingularities() const {
  // The first patch met with an id stores its singularity here, and later ones with the same id
  // are compared with it.
  crs::Map<int, QuiltPatchSingularity> seen;  // by id
  for (int i = m_patches.size() - 1; i >= 0; --i) {
    Arr<QuiltPatchSingularity> const& singularities = m_patches[i]->getSingularities();
    for (int j = singularities.size() - 1; j >= 0; --j) {
      QuiltPatchSingularity const& singularity = singularities[j];
      int const id = singularity.getUvEvaluPntId();
      if (id < 0 || id >= m_uvEvaluPntCounter)
        return A_FAIL(false, 8, "Validation has discovered a patch with sigularity with illegal singularity id");
      auto const [entry, isNew] = seen.try_emplace(id);
      if (isNew)
        entry->second.set(singularity);
      else if (!entry->second.isEqual(singularity))
        return A_FAIL(
            false, 8,
            "Validation has discovered a singularity id which corresponds to different singularities in different "
            "patches");
    }
  }
  return true;
}

// All patches around a corner of the grid must see it in one place, or as one singularity.
bool SurfaceQuilt::validateGridPoint(double const* uv, int iu, int iv, double tol,
                                     OwnerArr<GNode>* debugGraphics) const {
  // The first patch that answers sets the reference: either a point with its singularity id, or
  // the fact that there is no single point. Later patches must match it.
  bool isFirst = true, isWithoutPoint = false;
  XYZ reference;
  int referenceId = NO_SINGULARITY;
  // Corner (iu, iv) touches the patches in columns iu - 1 and iu and rows iv - 1 and iv. On the
  // border some of them do not exist and are skipped: for corner (0, 0) only patch (0, 0) is left.
  constexpr int NEIGHBOURS[4][2] = {{-1, -1}, {-1, 0}, {0, -1}, {0, 0}};
  for (auto const& [du, dv] : NEIGHBOURS) {
    int const column = iu + du, row = iv + dv;
    if (column < 0 || row < 0 || column >= getNumPatches(0) || row >= getNumPatches(1)) continue;
    QuiltPatch const* const patch = getPatchByIndices(column, row);
    QuiltPatch::PatchType const type = patch->getPatchType();
    if (type == QuiltPatch::NonPointSingularity || type == QuiltPatch::UndefinedPatch) continue;

    XYZ pnt;
    int id;
    Err const err = patch->evaluateUVp(getSeedSurface(), uv, pnt, id, nullptr);
    // Having no single point is an answer of its own and matches only the same answer.
    // ERR_SINGULAR, in contrast, goes on to the comparison of point and id.
    if (err == ERR_NO_SINGLE_POINT) {
      if (!isFirst && !isWithoutPoint)
        return A_FAIL(false, 8, "Non-matching evaluation of a grid point (bad singularity case) by different patches");
      isWithoutPoint = true;
    } else if (err && err != ERR_SINGULAR) {
      return A_FAIL(
          false, 8,
          "During validation has encountered a patch which cannot evaluate one of the corners of its bounding box");
    } else if (isFirst) {
      reference = pnt;
      referenceId = id;
    } else if (isWithoutPoint || id != referenceId || !(vecDist(pnt, reference) <= tol)) {
      if (debugGraphics && DebugModes::SurfaceQuilt_ShowProblems.isSet()) {
        debugGraphics->append(new GPoint(pnt));
        debugGraphics->append(new GPoint(reference));
      }
      return A_FAIL(false, 8, "Non-matching evaluation of a uv by different patches");
    }
    isFirst = false;
  }
  return true;
}

bool SurfaceQuilt::validateSharedEdges(int samplesPerEdge, double tol) const {
  for (int across = 1; across >= 0; --across) {  // the parameter that is constant along the edges
    int const along = 1 - across;
    for (int line = getNumPatches(across) - 1; line > 0; --line) {
      for (int segment = getNumPatches(along) - 1; segment >= 0; --segment) {
        int idxs[2];
        idxs[along] = segment;
        idxs[across] = line;
        QuiltPatch const* const above = getPatchByIndices(idxs[0], idxs[1]);
        idxs[across] = line - 1;
        QuiltPatch const* const below = getPatchByIndices(idxs[0], idxs[1]);
        if (!above->hasGeometry() || !below->hasGeometry()) continue;

        double const start = getDividers(along)[segment], end = getDividers(along)[segment + 1];
        for (int k = 1; k <= samplesPerEdge; ++k) {
          UV uv;
          uv[across] = getDividers(across)[line];
          // The samples split the edge evenly and leave out its ends, which are corners for
          // validateGridPoint. On an edge from 0 to 1 with 3 samples they are 0.25, 0.5 and 0.75.
          uv[along] = start + k * (end - start) / (samplesPerEdge + 1);
          XYZ pntAbove, pntBelow;
          int idAbove, idBelow;
          Err const errAbove = above->evaluateUVp(getSeedSurface(), uv, pntAbove, idAbove, nullptr);
          Err const errBelow = below->evaluateUVp(getSeedSurface(), uv, pntBelow, idBelow, nullptr);
          if (errAbove == ERR_FAILURE || errBelow == ERR_FAILURE)
            return A_FAIL(false, 8, "During validation - patches cannot evaluate a uv[]");
          // Errors other than ERR_FAILURE are accepted as long as both patches give the same one
          // with the same singularity id.
          if (errAbove != errBelow || idAbove != idBelow)
            return A_FAIL(false, 8, "During validcation patches cannot agree on evaluation of singularities");
          // Returns true, so the difference is reported while the quilt still counts as valid, and
          // the walk over the edges ends here.
          if (errAbove == ERR_SUCCESS && !(vecDist(pntAbove, pntBelow) <= tol))
            return A_FAIL(
                true, 8,
                "During validation has discovered differences in parametrisation of bounding curves of the "
                "adjacent patches. This should not happen, but temporally - before some utilities are plugged in "
                "- it is allowed (though the resulting mesh can be quite disturbing)");
        }
      }
    }
  }
  return true;
}
