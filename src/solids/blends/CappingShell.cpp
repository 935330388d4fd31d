/*
 * Closes an open end of a shell, on request first with a single face over all loops, and with the
 * faces of a CappingShellBuilder if that isn't wanted or fails. The first attempt works on copies
 * and leaves no face behind, so the builder can start afresh from the caller's loops.
 */
#include "solids/blends/CappingShell.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "solids/blends/CapFace.h"
#include "solids/blends/CappingShellBuilder.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CappingShell";

static Err makeSingleFaceCap(Arr<CurveLoop const*> const& loops, Geometry* geometry, GeomGenerator& generator,
                             CappingHistInfo const& histInfo, Face** cap) {
  OwnerArr<CurveLoop> bounds;
  for (CurveLoop const* loop : loops) {
    bounds.append(loop->copy(/*keepTags=*/true));
    // The edge's tag is reserved from the curve's own, which it then replaces. That happens on the
    // copies because the builder needs the original tags.
    for (Owner<GCurve> const& curve : bounds[bounds.size() - 1]->getCurves())
      curve->setTag(reserveCapEdgeTag(generator, histInfo, curve->getTag()));
  }
  return makeCapFace(bounds, histInfo, /*faceSubKey=*/-1, geometry, cap);
}

Err computeCappingShell(Arr<CurveLoop const*> const& loops, double const (*normal)[3], Geometry* geometry,
                        CappingHistInfo const& histInfo, bool reversedLoops, bool trySingleFaceFirst, Face** cap,
                        AutoCreasingVersion const* version) {
  if (cap) *cap = nullptr;
  if (trySingleFaceFirst) {
    GeomGenerator* const generator = geometry ? geometry->getCurGeomGenerator() : nullptr;
    if (!generator) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Geom Generator");
    // An error here is dropped, and the builder takes over with *cap still null.
    if (!makeSingleFaceCap(loops, geometry, *generator, histInfo, cap)) return ERR_SUCCESS;
  }
  CappingShellBuilder builder(loops, normal, geometry, histInfo, reversedLoops, version);
  return !builder.isValid() || builder.buildFaces() ? ERR_FAILURE : ERR_SUCCESS;
}
