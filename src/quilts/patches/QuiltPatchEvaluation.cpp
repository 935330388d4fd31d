#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/patches/QuiltPatch.h"

static char const A_SOURCE[] = "SurfaceQuilt";

QuiltPatchSingularity const* QuiltPatch::getSingulDesc(int evaluPntId) const {
  for (int i = m_singularities.size() - 1; i >= 0; --i)
    if (m_singularities[i].getUvEvaluPntId() == evaluPntId) return &m_singularities[i];
  return nullptr;
}

QuiltPatchSingularity const* QuiltPatch::findSingularityAt(double const* uv) const {
  for (int i = m_singularities.size() - 1; i >= 0; --i)
    if (m_singularities[i].matchUV(uv)) return &m_singularities[i];
  return nullptr;
}

int QuiltPatch::getSingulIdForUV(double const* uv) const {
  if (!uv) return A_FAIL(NO_SINGULARITY, 8, "QuiltPatch::getSingulIdForUV() is called with bad arguments");
  switch (m_patchType) {
    case NonPointSingularity:
      return SINGULARITY_WITHOUT_POINT;
    case SeedSurface:
    case ConstructedSurface: {
      QuiltPatchSingularity const* const singularity = findSingularityAt(uv);
      return singularity ? singularity->getUvEvaluPntId() : NO_SINGULARITY;
    }
    case PointSingularity:
      if (findSingularityAt(uv)) return SINGULARITY_WITHOUT_POINT;
      [[fallthrough]];
    case PointSingularityWithBeltAndSurface:
    case PointSingularityWithBeltOnly:
      if (m_evaluPntId == -1)
        A_WARN(8,
               "QuiltPatch::getSingulIdForUV() encountered inconsistend patch - patches of this type has to have an "
               "evaluation singularity");
      return m_evaluPntId;
    default:
      return A_FAIL(NO_SINGULARITY, 8, "QuiltPatch::getSingulIdForUV() is invoked for a patch which was not set");
  }
}

UV QuiltPatch::toPatchUV(double const* quiltUV) const {
  int const f = m_uvFlipped ? 1 : 0;
  return {quiltUV[f] * m_coefU + m_shiftU, quiltUV[1 - f] * m_coefV + m_shiftV};
}

void QuiltPatch::translateIntoPatchUV(double const (*box)[2], Envelope& out) const {
  out.set(toPatchUV(box[0]), toPatchUV(box[1]));
}

Err QuiltPatch::evaluateUVp(Surface const* seed, double const* uv, double* pnt, int& singulId, double* normal) const {
  if (!seed || !uv || !pnt) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by arguments");
  vecZero(pnt);
  if (normal) vecZero(normal);
  singulId = NO_SINGULARITY;
  switch (m_patchType) {
    case NonPointSingularity:
      singulId = SINGULARITY_WITHOUT_POINT;
      return ERR_NO_SINGLE_POINT;
    case PointSingularity:
    case PointSingularityWithBeltAndSurface:
    case PointSingularityWithBeltOnly:
      singulId = m_evaluPntId;
      if (singulId < 0) return A_FAIL(ERR_FAILURE, 8, "singularity patch does not have a properly set singularity id.");
      if (m_patchType == PointSingularity && findSingularityAt(uv)) {
        singulId = SINGULARITY_WITHOUT_POINT;
        return ERR_NO_SINGLE_POINT;
      }
      vecScale(m_uvEvaluPnt, 1, pnt);
      return ERR_SUCCESS;
    case SeedSurface:
    case ConstructedSurface:
      return evaluateOnSurface(seed, uv, pnt, singulId, normal);
    default:
      return A_FAIL(ERR_FAILURE, 8, "was called for an unexpected patch type");
  }
}

Err QuiltPatch::evaluateOnSurface(Surface const* seed, double const* uv, double* pnt, int& singulId,
                                  double* normal) const {
  if (m_evaluPntId != -1) return A_FAIL(ERR_FAILURE, 8, "patch of this type should not claim a general singularity.");
  QuiltPatchSingularity const* match = nullptr;
  for (int i = m_singularities.size() - 1; i >= 0; --i) {
    if (!m_singularities[i].matchUV(uv)) continue;
    if (match) {  // two singular lines meet here
      singulId = SINGULARITY_WITHOUT_POINT;
      return ERR_NO_SINGLE_POINT;
    }
    match = &m_singularities[i];
  }
  if (match) {
    singulId = match->getUvEvaluPntId();
    vecScale(match->getSingulPoint(), 1, pnt);
    return ERR_SUCCESS;
  }

  Surface const* const surface = m_patchType == SeedSurface ? seed : m_oSurf.get();
  if (!surface) return A_FAIL(ERR_FAILURE, 8, "QuiltPatch of ConstructedSurface type but without the surface");
  UV const patchUV = toPatchUV(uv);
  if (m_oAdapter) return evaluateOnAdapter(*surface, patchUV, pnt, singulId, normal);
  surface->evaluate(patchUV, pnt, nullptr, nullptr, normal);
  return ERR_SUCCESS;
}

Err QuiltPatch::evaluateOnAdapter(Surface const& surface, UV const& uv, double* pnt, int& singulId,
                                  double* normal) const {
  SurfaceAdapter::SingularityType type;
  Err const err = m_oAdapter->evaluateUVa(&surface, uv, pnt, normal, &type, nullptr);
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  if (type == SurfaceAdapter::SEGMENT_SINGULARITY) {
    singulId = SINGULARITY_WITHOUT_POINT;
    return ERR_NO_SINGLE_POINT;
  }
  // A side that collapses into a point must stand among the patch's own singularities.
  if (type != SurfaceAdapter::NOT_SINGULAR)
    return A_FAIL(ERR_FAILURE, 8, "All singularities shoudl be processed earlier");
  return ERR_SUCCESS;
}
