#include "surfaces/SimplifySurface.h"

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SimplifySurface";

static DebugModes::DebugMode const s_disableCoEdgeCurves(
    "DisableCoEdgeCurves", 2,
    "Disable the use of parameter space curves for a co-edge by BRepBuilder and Tavro/ZQP code.");

bool areCoEdgeCurvesDisabled() { return s_disableCoEdgeCurves.isSet(); }

static Owner<Surface> simplifySurfRev(SurfRev const& surface, bool setEnvelope, Owner<SurfParamTrf>* trf) {
  Owner<Surface> result;
  surface.getSimplifiedSurface(&result, setEnvelope, trf);
  return result;
}

static Owner<Surface> simplifyRuledSurf(RuledSurf const& surface, bool setEnvelope, Owner<SurfParamTrf>* trf) {
  Owner<Surface> result;
  int const kind = surface.getSimplifiedSurface(&result, setEnvelope, trf);
  if (!result || (kind >= RuledSurf::RuledSurfPlane && kind <= RuledSurf::RuledSurfCone)) return result;
  return A_FAIL(nullptr, 8, "Unexpected return type from RuledSurf::getSimplifiedSurface.");
}

Owner<Surface> simplifySurface(Surface const& surface, bool setEnvelope, Owner<SurfParamTrf>* trf) {
  if (trf) trf->reset();
  switch (surface.surfaceType()) {
    case SURF_TYPE_SURFREV:
      return simplifySurfRev(static_cast<SurfRev const&>(surface), setEnvelope, trf);
    case SURF_TYPE_RULEDSURF:
      return simplifyRuledSurf(static_cast<RuledSurf const&>(surface), setEnvelope, trf);
    case SURF_TYPE_TEMPIMPORTNURBSSURF:
      return static_cast<TempImportNurbsSurf const&>(surface).getSimplifiedSurface(setEnvelope, trf);
    default:
      return nullptr;
  }
}
