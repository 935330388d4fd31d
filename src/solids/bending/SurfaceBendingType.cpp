/*
 * Sorts a surface by how it lies to the guide line. The special cases are tried in turn, first
 * planes across the line, then whatever runs along it, then surfaces with parallel rulings square
 * to it. The first that fits decides, and a surface that fits none stays Generic.
 */
#include "solids/bending/SurfaceBendingType.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "GeometryBending";

static Err warnOfInconsistentType() {
  return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
}

Err getSurfaceBendingType(Surface const* surf, GLine const* guideLine, TessEpsCntrl const* tols,
                          SurfaceBendingType* type) {
  if (type) *type = Generic;
  if (!surf || !guideLine || !guideLine->isBound() || !tols || !type)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getSurfaceBendingType.");

  double const* const lineDir = guideLine->getVec();
  SurfaceType const kind = surf->surfaceType();
  if (kind == SURF_TYPE_PLANE) {
    auto const* const plane = surfaceCast<Plane>(surf);
    if (!plane) return warnOfInconsistentType();
    // The normal may point either way along the line.
    if (vecsAreParallel(plane->getNorm(), lineDir)) {
      *type = PerpendicularToLine;
      return ERR_SUCCESS;
    }
  }
  if (surf->isParallelToVec(lineDir)) {
    *type = ParallelToLine;
    return ERR_SUCCESS;
  }

  // A plane that gets here is oblique to the line. It still holds lines square to the guide line,
  // along the cross product of its normal and the line's direction, so it needs no further test.
  bool isRuledAcrossLine = kind == SURF_TYPE_PLANE;
  if (kind == SURF_TYPE_CYLSURF) {
    auto const* const cylinder = surfaceCast<CylSurf>(surf);
    if (!cylinder) return warnOfInconsistentType();
    isRuledAcrossLine = vecsAreOrthogonal(cylinder->getAxis(), lineDir);
  } else if (kind == SURF_TYPE_RULEDSURF) {
    auto const* const ruled = surfaceCast<RuledSurf>(surf);
    if (!ruled) return warnOfInconsistentType();
    XYZ dir;
    if (ruled->rulingsAreParallel(&isRuledAcrossLine, dir)) return ERR_FAILURE;
    // The direction counts only if the rulings are parallel, so that flag is tested first.
    isRuledAcrossLine = isRuledAcrossLine && vecsAreOrthogonal(dir, lineDir);
  }
  if (isRuledAcrossLine) *type = ParallelToOrthoLine;
  return ERR_SUCCESS;
}
