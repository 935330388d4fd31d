/*
 * Maps UV values to patch indices and on to stored patches, and answers range questions about the
 * grid. Patch i of an axis lies between dividers i and i + 1, which must ascend, and the base
 * range names its first and last patch, both included. A lookup goes from a value through
 * getRowColumnIdxForParam() to an index and through getPatchByIndices() to the patch. Failures
 * come back as a negative index, a null pointer or an error code.
 */
#include <cstdint>

#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err SurfaceQuilt::getAxisRange(int axis, double& first, double& last) const {
  Arr<double> const& dividers = getDividers(axis);
  if (!m_isSet || dividers.size() < 2) return ERR_FAILURE;
  first = dividers.front();
  last = dividers.back();
  return ERR_SUCCESS;
}

bool SurfaceQuilt::isBasePatchByIdx(int iu, int iv) const {
  return m_basePatchUv0[0] <= iu && iu <= m_basePatchUv1[0] && m_basePatchUv0[1] <= iv && iv <= m_basePatchUv1[1];
}

bool SurfaceQuilt::isBaseRangeInGrid(int axis) const {
  int const first = getBaseRange(axis, 0), last = getBaseRange(axis, 1);
  return 0 <= first && first <= last && last < getNumPatches(axis);
}

int SurfaceQuilt::getPatchIdx(int iu, int iv) const {
  if (iu < 0 || iv < 0 || iu >= getNumPatches(0) || iv >= getNumPatches(1)) return -1;
  // Stored row by row with U running fastest: with 4 columns, iu = 1 and iv = 2 give 9. A
  // U-compressed quilt keeps one patch per row, so iu is checked and then dropped. The 64-bit
  // product cannot overflow before it is compared with the array size.
  int64_t const idx = m_isUcompressed ? iv : int64_t(iv) * getNumPatches(0) + iu;
  return idx < m_patches.size() ? static_cast<int>(idx) : -1;
}

QuiltPatch const* SurfaceQuilt::getPatchByIndices(int iu, int iv) const {
  int const idx = getPatchIdx(iu, iv);
  if (idx < 0) return A_FAIL(nullptr, 8, "Wrong indices for SurfaceQuilt::getPatchByIndices()");
  // The slot itself may be null, which is not reported here, so callers must check.
  return m_patches[idx];
}

int SurfaceQuilt::getRowColumnIdxForParam(int axis, double t) const {
  // drawSlantedLine() compares with the plain numbers, so these values must not be changed on
  // their own.
  enum { ABOVE = -1, BELOW = -2, NO_GRID = -3 };
  if (!m_isSet || (axis != 0 && axis != 1) || !isBaseRangeInGrid(axis)) return NO_GRID;
  Arr<double> const& dividers = getDividers(axis);
  int const last = dividers.size() - 1;
  if (t < dividers[0] - DOUBLE_EPS) return BELOW;
  if (t > dividers[last] + DOUBLE_EPS) return ABOVE;

  // A divider belongs to the patch that begins there, but the upper end of the base range to the last base patch.
  int const firstBase = getBaseRange(axis, 0), lastBase = getBaseRange(axis, 1);
  // Chooses the dividers to search, above, below or inside the base range. With dividers 0, 1, 2,
  // 3, 4 and base patches 1 to 2, t = 3 looks at divider 2 alone and falls through to patch 2,
  // while t = 3.5 finds nothing to search and gives patch 3.
  int begin = lastBase + 2, end = last;
  if (t < dividers[firstBase] - DOUBLE_EPS) {
    begin = 1;
    end = firstBase;
  } else if (t < dividers[lastBase + 1] + DOUBLE_EPS) {
    begin = firstBase + 1;
    end = lastBase + 1;
  }
  for (int i = begin; i < end; ++i)
    if (dividers[i] > t) return i - 1;
  return end - 1;
}

QuiltPatch const* SurfaceQuilt::getPatchForUV(double const* uv, int* iu, int* iv) const {
  if (!uv) return nullptr;
  // A point outside gets a silent null and leaves iu and iv untouched. The negated test sends NaN
  // the same way.
  for (int axis = 0; axis < 2; ++axis) {
    double first, last;
    if (getAxisRange(axis, first, last) || !(uv[axis] >= first - DOUBLE_EPS && uv[axis] <= last + DOUBLE_EPS))
      return nullptr;
  }
  int const column = getRowColumnIdxForParam(0, uv[0]), row = getRowColumnIdxForParam(1, uv[1]);
  QuiltPatch const* const patch = column >= 0 && row >= 0 ? getPatchByIndices(column, row) : nullptr;
  if (!patch) A_WARN(8, "SurfaceQuilt::getPatchForUV() cannot find a patch");
  // From here on the indices are set in either case, to -1 if no patch was found.
  if (iu) *iu = patch ? column : -1;
  if (iv) *iv = patch ? row : -1;
  return patch;
}

Err SurfaceQuilt::getPatchIdxsForUvRange(int axis, double t0, double t1, int& i0, int& i1) const {
  i0 = i1 = -1;
  if (t0 > t1) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  Arr<double> const& dividers = getDividers(axis);
  int const last = dividers.size() - 1;
  // Drops the patches that the range merely touches. With dividers 0, 1, 2, 3, the range 1 to 2
  // yields patch 1 alone, while an empty range at 1 gives i0 = 1 and i1 = 0 and so fails.
  i0 = 0;
  while (i0 + 1 < last && t0 > dividers[i0 + 1] - DOUBLE_EPS) ++i0;
  i1 = last - 1;
  while (i1 > 0 && dividers[i1] + DOUBLE_EPS > t1) --i1;
  return i0 <= i1 ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Very, very strange");
}

// A line is a column for axis 0 and a row for axis 1. Just its patches within the base range of
// the other axis are asked.
bool SurfaceQuilt::hasGeometryOnLine(int axis, int line) const {
  int const last = std::min(getBaseRange(1 - axis, 1), getNumPatches(1 - axis) - 1);
  for (int cross = getBaseRange(1 - axis, 0); cross <= last; ++cross) {
    QuiltPatch const* const patch = axis == 0 ? getPatchByIndices(line, cross) : getPatchByIndices(cross, line);
    if (patch && patch->hasGeometry()) return true;
  }
  return false;
}

Err SurfaceQuilt::getPatchIdxsWithGeomRange(int axis, int& i0, int& i1) const {
  if (!m_isSet || !isBaseRangeInGrid(0) || !isBaseRangeInGrid(1))
    return A_FAIL(ERR_FAILURE, 8, "Should not be called on unset quilt");
  int const last = getNumPatches(axis) - 1;
  // The columns of a U-compressed quilt all resolve to the same stored patches, so none can be
  // ruled out.
  if (axis == 0 && m_isUcompressed) {
    i0 = 0;
    i1 = last;
    return ERR_SUCCESS;
  }
  // Grows outwards from the base range and stops at the first line without geometry, so anything
  // beyond such a gap is not counted.
  i0 = getBaseRange(axis, 0);
  i1 = getBaseRange(axis, 1);
  while (i1 < last && hasGeometryOnLine(axis, i1 + 1)) ++i1;
  while (i0 > 0 && hasGeometryOnLine(axis, i0 - 1)) --i0;
  return ERR_SUCCESS;
}

bool SurfaceQuilt::pushUvIntoEnvelope(double* uv) const {
  bool isChanged = false;
  for (int axis = 0; axis < 2; ++axis) {
    Arr<double> const& dividers = getDividers(axis);
    if (dividers.empty()) continue;
    double const pushed = std::min(std::max(uv[axis], dividers.front()), dividers.back());
    isChanged = isChanged || pushed != uv[axis];
    uv[axis] = pushed;
  }
  return isChanged;
}

Err SurfaceQuilt::setAsBaseEnvelope(Envelope& env) const {
  if (!m_isSet || !isBaseRangeInGrid(0) || !isBaseRangeInGrid(1))
    return A_FAIL(ERR_FAILURE, 8, "Shoudl not be called on un-set or corrupted quilt");
  // Base indices are inclusive, so the upper corner is the divider after the last base patch: base
  // patches 1 to 2 end at divider 3.
  env.set(UV(m_dividersU[m_basePatchUv0[0]], m_dividersV[m_basePatchUv0[1]]),
          UV(m_dividersU[m_basePatchUv1[0] + 1], m_dividersV[m_basePatchUv1[1] + 1]));
  return ERR_SUCCESS;
}

int SurfaceQuilt::getSingulIdForUV(double const* uv) const {
  // Without singularities the answer is known at once, and uv is not even looked at.
  if (m_uvEvaluPntCounter < 1) return NO_SINGULARITY;
  QuiltPatch const* const patch = getPatchForUV(uv, nullptr, nullptr);
  if (!patch)
    return A_FAIL(NO_SINGULARITY, 8, "SurfaceQuilt::getSingulIdForUV() cannot find a patch for provided uv[]");
  return patch->getSingulIdForUV(uv);
}
