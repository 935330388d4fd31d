#include "basalt/Debug.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/intersectors/SurfaceQuiltIntersectorGen.h"

void SurfaceQuiltIntersectorGen::dump(ADumpContext& context) const {
  context.printf("SurfaceQuiltIntersectorGen\n");
  if (!m_quilt) return context.printf("   without quilt!!!\n");
  context.changeIndent(6);
  SurfaceQuiltIntersector::dump(context);
  context.changeIndent(-6);
  context.printf("   base domain :: ");
  context.printf(m_oBaseDomain ? "      is present\n" : "      is absent!!!\n");

  int const nU = getNumDividers(0), nV = getNumDividers(1);
  if (m_patchDomains.size() != (nV - 1) * (nU - 1)) return context.printf("   wrong size of patch domain arrays!!!\n");
  if (m_vBoundCurves.size() != (nV - 2) * (nU - 1) || m_uBoundCurves.size() != (nV - 1) * (nU - 2) ||
      m_cornerTypes.size() != nV * nU)
    return context.printf("   wrong size of v- bounding curves arrays!!!\n");
  context.printf("'P' - patch domain is present, ' ' - is absent\n");
  context.printf("'|' and '=' - bounding curve is present, ':' and '...' - is absent\n");
  context.printf("'r' - corner point is a regular one, 's' - singularity, ' ' - absent\n\n");
  dumpColumns(context);
  context.printf("\n");
  dumpCornerRow(context, nV - 1);
  for (int iv = nV - 2; iv >= 0; --iv) {
    dumpPatchRow(context, iv);
    dumpCornerRow(context, iv);
  }
  dumpColumns(context);
  context.printf("\n\n");
}

void SurfaceQuiltIntersectorGen::dumpColumns(ADumpContext& context) const {
  context.printf("          :");
  for (int iu = 0; iu < getNumDividers(0) - 1; ++iu) context.printf(" %d :", iu);
}

// The outermost rows have no bounding curves between their corners.
void SurfaceQuiltIntersectorGen::dumpCornerRow(ADumpContext& context, int row) const {
  constexpr char MARKS[] = {' ', 'r', 's'};
  int const numColumns = getNumDividers(0) - 1;
  bool const isOutermost = row == 0 || row == getNumDividers(1) - 1;
  context.printf("          ");
  for (int iu = 0; iu <= numColumns; ++iu) {
    context.printf("%c", MARKS[m_cornerTypes[getCornerIdx(iu, row)]]);
    if (isOutermost)
      context.printf("   ");
    else if (iu < numColumns)
      context.printf(m_vBoundCurves[getBoundCurveIdx(1, iu, row - 1)] ? " = " : "...");
  }
  context.printf("\n");
}

void SurfaceQuiltIntersectorGen::dumpPatchRow(ADumpContext& context, int iv) const {
  int const numColumns = getNumDividers(0) - 1;
  context.printf("      %d)   ", iv);
  for (int iu = 0; iu < numColumns; ++iu) {
    context.printf(m_patchDomains[getPatchIdx(iu, iv)] ? " P " : " * ");
    if (iu < numColumns - 1) context.printf(m_uBoundCurves[getBoundCurveIdx(0, iu, iv)] ? "|" : ":");
  }
  context.printf("    (%d\n", iv);
}
