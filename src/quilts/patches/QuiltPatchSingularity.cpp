#include "quilts/patches/QuiltPatchSingularity.h"

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "SurfaceQuilt";

A_CLASS(QuiltPatchSingularity,
        ADDTable{8,
                 1,
                 {A_FIELD(QuiltPatchSingularity, m_constQuiltParam), A_FIELD(QuiltPatchSingularity, m_varyingIdx),
                  A_FIELD(QuiltPatchSingularity, m_uvEvaluPntId), A_FIELD(QuiltPatchSingularity, m_singulPnt)}})

QuiltPatchSingularity::QuiltPatchSingularity(int varyingIdx, int uvEvaluPntId, double constQuiltParam,
                                             double const* pnt) {
  set(varyingIdx, uvEvaluPntId, constQuiltParam, pnt);
}

void QuiltPatchSingularity::set(int varyingIdx, int uvEvaluPntId, double constQuiltParam, double const* pnt) {
  m_varyingIdx = varyingIdx;
  m_uvEvaluPntId = uvEvaluPntId;
  m_constQuiltParam = constQuiltParam;
  vecScale(pnt, 1, m_singulPnt);
}

void QuiltPatchSingularity::set(QuiltPatchSingularity const& other) {
  if (!other.isSet()) A_WARN(8, "Strange - QuiltPatchSingularity is being set in an unset state");
  *this = other;
}

bool QuiltPatchSingularity::isEqual(QuiltPatchSingularity const& other) const {
  return std::abs(m_constQuiltParam - other.m_constQuiltParam) < DOUBLE_EPS && m_varyingIdx == other.m_varyingIdx &&
         m_uvEvaluPntId == other.m_uvEvaluPntId && vecAlmostEqual(m_singulPnt, other.m_singulPnt);
}

bool QuiltPatchSingularity::matchUV(double const* uv) const {
  return isSet() && std::abs(m_constQuiltParam - uv[1 - m_varyingIdx]) < DOUBLE_EPS;
}

void QuiltPatchSingularity::dump(ADumpContext& context) const {
  context.printf("QuiltPatchSingularity: ");
  if (!isSet()) return context.printf("is not set (illegal m_varyingIdx value)\n");
  context.printf("varyingIdx=%d m_uvEvaluPntId=%d constParam=%.4f pnt=<%.4f %.4f %.4f>\n", m_varyingIdx, m_uvEvaluPntId,
                 m_constQuiltParam, m_singulPnt[0], m_singulPnt[1], m_singulPnt[2]);
}
