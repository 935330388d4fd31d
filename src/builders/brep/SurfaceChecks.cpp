// Which surfaces and envelopes faces of the builder may have.
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "builders/brep/BRepBuilderSwitches.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"

static char const A_SOURCE[] = "BRepBuilder";

namespace DebugModes {

DebugMode const BRBMapFacesToNurbsSurfaces("BRBMapFacesToNurbsSurfaces", 2,
                                           "Have BRepBuilder map faces to the original Nurbs surface (if any) "
                                           "associated to the face. This mapping is meant for "
                                           "use while debugging.");
DebugMode const InformOfC2Discontinuities("InformOfC2Discontinuities", 2,
                                          "When using TavroZQP and/or BRepBuilder, check for C2-discontinuities in "
                                          "curves and surfaces and DBG_WARN if any are found.");
DebugMode const InformOfG2Discontinuities("InformOfG2Discontinuities", 2,
                                          "When using TavroZQP and/or BRepBuilder, check for G2-discontinuities in "
                                          "surfaces (but not curves) and DBG_WARN if any are found.");

}

bool BRepBuilder::isPermittedSurfaceType_(Surface const& surface) {
  SurfaceType const type = surface.surfaceType();
  return type >= SURF_TYPE_PLANE && type <= SURF_TYPE_RULEDSURF;
}

bool BRepBuilder::envelopeCoversAFullPeriod_(Surface const* surf, Envelope const& envelope) {
  for (int const i : {0, 1}) {
    double period = 0;
    if (surf->isParamCyclic(i, &period) && envelope[1][i] - envelope[0][i] > period - DOUBLE_EPS)
      return A_FAIL(true, 5,
                    "Pre-defined face envelope for BRepBuilder covers a full period of a periodic coordinate; we will "
                    "not use the envelope.");
  }
  return false;
}

static Surface const* getSurface(BRepBuilderSurfaceGeometry const& surfaceGeom) {
  switch (surfaceGeom.getSurfaceGeomType()) {
    case BRepBuilderSurfaceGeomType::TavroSurface:
      return static_cast<BRepBuilderTavroSurfaceGeometry const&>(surfaceGeom).getSurface();
    case BRepBuilderSurfaceGeomType::NurbsSurface:
      return static_cast<BRepBuilderNurbsSurfaceGeometry const&>(surfaceGeom).getSurface();
  }
  return A_FAIL(
      nullptr, 8,
      "Unexpected BRepBuilderSurfaceGeomType in BRepBuilder::findC2DiscontinuitiesInSurf - the function needs "
      "to be updated.");
}

Err BRepBuilder::findC2DiscontinuitiesInSurf(BRepBuilderSurfaceGeometry const& surfaceGeom,
                                             Arr<ContinuityInfo> (&infos)[2], int* minContinuity, bool checkG2,
                                             SplineContinuityToleranceInfo const* tols) {
  Surface const* const surf = getSurface(surfaceGeom);
  if (!surf) return ERR_FAILURE;
  auto const* const imported = surfaceCast<TempImportNurbsSurf>(surf);
  if (!imported)
    return A_FAIL(ERR_SUCCESS, 5,
                  "BRepBuilder::findC2DiscontinuitiesInSurf is not yet implemented for analytic surfaces.");
  Err const err = imported->findC2Discontinuities(infos, minContinuity, checkG2, tols);
  return err && err != ERR_NONE_FOUND ? ERR_FAILURE : ERR_SUCCESS;
}
