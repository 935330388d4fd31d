#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/TextDumps.h"
#include "quilts/patches/QuiltPatch.h"

static char const A_SOURCE[] = "SurfaceQuilt";

constexpr int DETAIL_INDENT = 12;

void QuiltPatch::dump(ADumpContext& context) const {
  bool const isKnown = m_patchType >= 0 && m_patchType < std::ssize(PatchTypeNames);  // a stored number may be anything
  if (isKnown)
    context.printf("QuiltPatch - %s\n", PatchTypeNames[m_patchType]);
  else
    context.printf("QuiltPatch - %d\n", m_patchType);
  context.printf("      u/v flip = %d\n", m_uvFlipped);
  context.printf("      u_c = u_s * %.4f + %.4f\n", m_coefU, m_shiftU);
  context.printf("      v_c = v_s * %.4f + %.4f\n", m_coefV, m_shiftV);
  if (m_patchType == PointSingularityWithBeltOnly && !m_oBeltCurve)
    context.printf("   does NOT have a belt curve while it should!!!!!!!!!!!!!!!!!!!!");
  else if (m_patchType != PointSingularityWithBeltOnly && m_oBeltCurve)
    context.printf("   does have a belt curve while it should NOT!!!!!!!!!!!!!!!!!!!!");
  dumpSurface(context);
  if (m_patchType == PointSingularity || m_patchType == PointSingularityWithBeltAndSurface ||
      m_patchType == PointSingularityWithBeltOnly)
    context.printf("   evaluates as singularity #%d at <%.4f %.4f %.4f> \n", m_evaluPntId, m_uvEvaluPnt[0],
                   m_uvEvaluPnt[1], m_uvEvaluPnt[2]);
  dumpSingularities(context);
  if (!m_oAdapter) return context.printf("   does not have a surface adapter.\n");
  context.printf("   has a surface adapter:\n");
  context.changeIndent(DETAIL_INDENT);
  m_oAdapter->dumpSurfaceAdapter(context, m_oSurf.get());
  context.changeIndent(-DETAIL_INDENT);
}

void QuiltPatch::dumpSurface(ADumpContext& context) const {
  bool const ownsSurface = m_patchType == ConstructedSurface || m_patchType == PointSingularityWithBeltAndSurface;
  if (!ownsSurface) {
    if (m_oSurf) context.printf("   has its own surface when it should NOT!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!\n");
  } else if (!m_oSurf) {
    context.printf("   does NOT have its own surface when it should !!!!!!!!!!!!!!!!!!!!!!!!!\n");
  } else {
    context.printf("   owns surface:\n");
    context.changeIndent(DETAIL_INDENT);
    m_oSurf->dump(context);
    context.changeIndent(-DETAIL_INDENT);
  }
}

void QuiltPatch::dumpSingularities(ADumpContext& context) const {
  int const count = m_singularities.size();
  if (count == 0) return context.printf("   without stnad-alonesingularities\n");
  context.printf("   with %d stand-alone singularities:\n", count);
  for (int i = 0; i < count; ++i) {
    context.printf("      %d/%d) ", i, count);
    m_singularities[i].dump(context);
  }
}

void QuiltPatch::dumpCorners(ADumpContext& context, Surface const* seed, double umin, double vmin, double umax,
                             double vmax, bool withNormal) const {
  if (!seed || umax < umin + DOUBLE_EPS || vmax < vmin + DOUBLE_EPS) return A_WARN(8, "Abused by bad arguments");
  context.printf("patch corners for <%.2f, %.2f> - <%.2f, %.2f> :\n", umin, vmin, umax, vmax);
  constexpr double FRACTIONS[8][2] = {{0, 0}, {0.5, 0}, {1, 0}, {1, 0.5}, {1, 1}, {0.5, 1}, {0, 1}, {0, 0.5}};
  for (auto const& [s, t] : FRACTIONS) {
    UV const uv((1 - s) * umin + s * umax, (1 - t) * vmin + t * vmax);
    context.printf("   <%.1f %.1f> = <%.2f %.2f> -- ", s, t, uv.u, uv.v);
    XYZ pnt, normal;
    int singulId;
    switch (evaluateUVp(seed, uv, pnt, singulId, withNormal ? static_cast<double*>(normal) : nullptr)) {
      case ERR_SUCCESS:
        if (singulId >= 0) context.printf("singularity %d, ", singulId);
        dumpVec2S(context, pnt, nullptr, nullptr);
        if (withNormal)
          dumpVec2S(context, normal, ", normal ", "\n");
        else
          context.printf("\n");
        break;
      case ERR_NO_SINGLE_POINT:
        context.printf("bad singularity %d\n", singulId);
        break;
      case ERR_FAILURE:
        context.printf("failed!\n");
        break;
      default:
        A_WARN(8, "Should not be a case");
        context.printf("???\n");
    }
  }
}
