/*
 * Prints the state of a quilt as indented text: counts, base patch range, dividers, seed surface,
 * requested envelope and then patch after patch. dump() drives the helpers, while the seed
 * surface, the envelope and the patches print themselves into the same context. A missing seed
 * surface or patch gets a line of its own instead of stopping the dump.
 */
#include "basalt/Debug.h"
#include "quilts/SurfaceQuilt.h"

constexpr int DETAIL_INDENT = 12;

// Values beyond half of UNSET_DOUBLE count as unbounded, so one that differs a little from the
// exact marker still prints as infinite.
void SurfaceQuilt::dumpDouble(ADumpContext& context, double value) {
  if (value < -0.5 * UNSET_DOUBLE)
    context.printf("-inf");
  else if (value > 0.5 * UNSET_DOUBLE)
    context.printf("+inf");
  else
    context.printf("%.4f", value);
}

void SurfaceQuilt::dump(ADumpContext& context) const {
  context.printf("SurfaceQuilt with %d patches (isUcompressed = %d) and %d singularities\n\n", m_patches.size(),
                 m_isUcompressed, m_uvEvaluPntCounter);
  context.printf("   base patches : U-range <%d %d>, V-range <%d %d>\n", m_basePatchUv0[0], m_basePatchUv1[0],
                 m_basePatchUv0[1], m_basePatchUv1[1]);
  dumpDividers(context, 'U', m_dividersU);
  context.printf("\n");
  dumpDividers(context, 'V', m_dividersV);
  context.printf("\n\n");
  if (m_oSeedSurf) {
    context.printf("   seed surface\n");
    // Each indent must be taken back by the same amount, or the text that follows shifts.
    context.changeIndent(DETAIL_INDENT);
    m_oSeedSurf->dump(context);
    context.changeIndent(-DETAIL_INDENT);
    context.printf("\n");
  } else {
    context.printf("   seed surface is not set\n\n");
  }
  context.printf("   requested envelope...\n");
  // Halves to 6 here and to -6 below, so the two cancel exactly.
  context.changeIndent(DETAIL_INDENT / 2);
  m_envRequest.dump(context);
  context.changeIndent(-DETAIL_INDENT / 2);
  dumpPatches(context);
}

void SurfaceQuilt::dumpDividers(ADumpContext& context, char axisName, Arr<double> const& dividers) const {
  context.printf("   %d %c-dividers:", dividers.size(), axisName);
  for (int i = 0; i < dividers.size(); ++i) {
    context.printf("  %d) ", i);
    dumpDouble(context, dividers[i]);
    context.printf(",");
  }
}

void SurfaceQuilt::dumpPatches(ADumpContext& context) const {
  context.printf("   patches start----------------------------------------------------------------\n");
  // Rows go from high V to low and columns from low U to high, so the listing reads like a map
  // with V pointing up.
  for (int iv = getNumPatches(1) - 1; iv >= 0; --iv) {
    for (int iu = 0; iu < getNumPatches(0); ++iu) {
      context.printf("      patch <%d %d> :: <", iu, iv);
      dumpDouble(context, m_dividersU[iu]);
      context.printf(" ");
      dumpDouble(context, m_dividersV[iv]);
      context.printf("> - <");
      dumpDouble(context, m_dividersU[iu + 1]);
      context.printf(" ");
      dumpDouble(context, m_dividersV[iv + 1]);
      context.printf("> . . . . . . . . . . . . .\n");
      context.changeIndent(DETAIL_INDENT);
      // A U-compressed quilt stores one patch per row, which getPatchByIndices() returns for each
      // column, so just column 0 prints it.
      if (m_isUcompressed && iu >= 1)
        context.printf("SEE ABOVE - patch is compressed\n");
      else if (QuiltPatch const* const patch = getPatchByIndices(iu, iv))
        patch->dump(context);
      else
        context.printf("patch is NOT set !!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!\n");
      context.changeIndent(-DETAIL_INDENT);
    }
  }
  context.printf("   patches end-------------------------------------------------------------------\n");
}
