/*
 * Keeps what is needed to hatch a face: flags, pattern id, placement, the pattern's grids and
 * explicit lines. placeFaceHatching stores the placement in space and copies the grids.
 * getFaceHatchingPlacement gives it back and finds the face parameters anew by projection, so it
 * needs a face and an earlier placing.
 */
#include "pictor/nodes/GFilling.h"

#include <algorithm>

#include "pictor/nodes/brep/GFace.h"

A_VALUE_CLASS(GFillingLine,
              ADDTable{8, 0, {A_FIELD(GFillingLine, family), A_FIELD(GFillingLine, a), A_FIELD(GFillingLine, b)}})
A_VALUE_CLASS(FillGrid, ADDTable{8,
                                 0,
                                 {A_FIELD(FillGrid, angle), A_FIELD(FillGrid, origin), A_FIELD(FillGrid, spacing),
                                  A_FIELD(FillGrid, shift), A_FIELD(FillGrid, dashes)}})
A_CLASS(GFilling,
        ADDTable{8,
                 0,
                 {A_FIELD(GFilling, m_pFace), A_FIELD(GFilling, m_flags), A_FIELD(GFilling, m_patternId),
                  A_FIELD(GFilling, m_patternExtra), A_FIELD(GFilling, m_gStyleId), A_FIELD(GFilling, m_isPlaced),
                  A_FIELD(GFilling, m_origin), A_FIELD(GFilling, m_dir), A_FIELD(GFilling, m_scale),
                  A_FIELD(GFilling, m_placementFlag), A_FIELD(GFilling, m_lines), A_FIELD(GFilling, m_families)}})

void GFilling::assign(GFilling const& o) {
  // m_pFace is left out on purpose: the target goes on pointing at its own face.
  m_flags = o.m_flags;
  m_patternId = o.m_patternId;
  m_patternExtra = o.m_patternExtra;
  m_gStyleId = o.m_gStyleId;
  m_isPlaced = o.m_isPlaced;
  m_placementFlag = o.m_placementFlag;
  m_origin = o.m_origin;
  m_dir = o.m_dir;
  m_scale = o.m_scale;
  m_lines = o.m_lines;
  m_families = o.m_families;
}

Err GFilling::getFaceHatchingPlacement(double origin[3], double dir[3], double* scale, bool* flag, double uv[2]) const {
  if (!m_isPlaced || !m_pFace) return ERR_FAILURE;
  double foot[2];
  // Projects before any output is written, so a failure leaves the caller's variables as they
  // were. It runs even when uv is null.
  if (m_pFace->projectPntToSurf(m_origin, foot, nullptr)) return ERR_FAILURE;
  if (origin) std::copy_n(&m_origin.x, 3, origin);
  if (dir) std::copy_n(&m_dir.x, 3, dir);
  if (scale) *scale = m_scale;
  if (flag) *flag = m_placementFlag;
  if (uv) std::copy_n(foot, 2, uv);
  return ERR_SUCCESS;
}

Err GFilling::placeFaceHatching(double const origin[3], double const dir[3], double scale, bool flag,
                                FillPattern const* pattern, ElementId patternId, uint32_t patternExtra, bool) {
  // Checked before the first assignment, so a refused call changes nothing.
  if (!origin || !dir) return ERR_BAD_ARGUMENTS;
  m_origin = XYZ(origin);
  m_dir = XYZ(dir);
  m_scale = scale;
  m_placementFlag = flag;
  // Must come before m_patternId is overwritten, as it compares with the old id. With id 7 stored
  // and no pattern given, 7 keeps the grids and 9 clears them.
  if (pattern)
    m_families = pattern->m_grids;
  else if (patternId != m_patternId)
    m_families.clear();
  m_patternId = patternId;
  m_patternExtra = patternExtra;
  m_isPlaced = true;
  return ERR_SUCCESS;
}

// Lines gather in calling order, and placeFaceHatching leaves them alone, so they outlast a change
// of pattern.
void GFilling::addFillingLine(int family, double const uvStart[2], double const uvEnd[2]) {
  Line& line = m_lines.extend();
  line.family = family;
  std::copy_n(uvStart, 2, line.a);
  std::copy_n(uvEnd, 2, line.b);
}

GFilling* GFillingHolder::getFilling() const { return m_filling; }
