#include "builders/brep/BRepBuilderSurfaceGeometry.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilderSwitches.h"
#include "builders/brep/SplineTolInfoForBRepBuilder.h"
#include "intersection/faceSplitting/SurfaceDiscontinuities.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceTypeName.h"
#include "surfaces/nurbs/NurbsSurfaceData.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamTrf.h"

static char const A_SOURCE[] = "BRepBuilderSurfaceGeometry";

A_CLASS_NO_FACTORY(BRepBuilderSurfaceGeometry)

BRepBuilderSurfaceGeometry::BRepBuilderSurfaceGeometry() = default;
BRepBuilderSurfaceGeometry::~BRepBuilderSurfaceGeometry() = default;

// --- The module's own surfaces

Owner<BRepBuilderSurfaceGeometry> BRepBuilderSurfaceGeometry::create_(Surface const& surface,
                                                                      Envelope const* envelope) {
  return createInternal(getImplementationId(A_SOURCE), surface, /*trfToSurface=*/nullptr, envelope);
}

Owner<BRepBuilderSurfaceGeometry> BRepBuilderSurfaceGeometry::create_(Surface const& surface,
                                                                      SurfParamTrf const& trfToSurface,
                                                                      Envelope const* envelope) {
  return createInternal(getImplementationId(A_SOURCE), surface, &trfToSurface, envelope);
}

// From the caller's parameters to those of the simpler surface. Empty: there is no such transform, and curves of co-edges
// can't be used.
static Owner<SurfParamTrf> composeTrf(SurfParamTrf const& trfToSurface, SurfParamTrf const* trfToSimplified) {
  if (!trfToSimplified) return nullptr;
  Owner<SurfParamTrf> result = trfToSurface.copy();
  if (!result) return A_FAIL(nullptr, 8, "BRepBuilderSurfaceGeometry::createInternal_() cannot copy a SurfParamTrf.");
  if (result->appendSurfParamTrf(*trfToSimplified)) return nullptr;
  return result;
}

Owner<BRepBuilderSurfaceGeometry> BRepBuilderSurfaceGeometry::createInternal_(FunctionId const&, Surface const& surface,
                                                                              SurfParamTrf const* trfToSurface,
                                                                              Envelope const* envelope) {
  Owner<Surface> const copy = surface.copy(/*copyEnvelope=*/false);
  if (!copy)
    return A_FAIL(nullptr, 8, "BRepBuilderSurfaceGeometry::createInternal_() failed to copy the input surface.");
  copy->unsetEnvelope();
  if (envelope) copy->updateEnvelopeForEnv(*envelope);

  Owner<SurfParamTrf> trfToSimplified, composed;
  Owner<Surface> const simplified =
      simplifySurface(*copy, /*setEnvelope=*/true, trfToSurface ? &trfToSimplified : nullptr);
  if (areCoEdgeCurvesDisabled()) trfToSurface = nullptr;
  if (simplified && trfToSurface) {
    composed = composeTrf(*trfToSurface, trfToSimplified.get());
    trfToSurface = composed.get();
  }
  return Owner<BRepBuilderSurfaceGeometry>(
      new BRepBuilderTavroSurfaceGeometry(simplified ? *simplified : *copy, trfToSurface));
}

// --- NURBS surfaces

Owner<BRepBuilderSurfaceGeometry> BRepBuilderSurfaceGeometry::createNURBSSurface_(
    int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
    Arr<double> const& weights, bool reverseOrientation, Envelope const* envelope) {
  return createNURBSSurfaceInternal(getImplementationId(A_SOURCE), degreeU, degreeV, knotsU, knotsV, controlPoints,
                                    reverseOrientation, &weights, envelope);
}

Owner<BRepBuilderSurfaceGeometry> BRepBuilderSurfaceGeometry::createNURBSSurface_(
    int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
    bool reverseOrientation, Envelope const* envelope) {
  return createNURBSSurfaceInternal(getImplementationId(A_SOURCE), degreeU, degreeV, knotsU, knotsV, controlPoints,
                                    reverseOrientation, /*weights=*/nullptr, envelope);
}

Owner<BRepBuilderSurfaceGeometry> BRepBuilderSurfaceGeometry::createNURBSSurfaceInternal_(
    FunctionId const& id, int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
    Arr<XYZ> const& controlPoints, bool reverseOrientation, Arr<double> const* weights, Envelope const* envelope) {
  Arr<double> equalWeights;
  if (!weights) {
    equalWeights.resize(controlPoints.size());
    for (double& weight : equalWeights) weight = 1;
    weights = &equalWeights;
  }
  Owner<NurbsSurfaceData> const data =
      NurbsSurfaceData::create(degreeU, degreeV, knotsU, knotsV, controlPoints, *weights, reverseOrientation);
  return Owner<BRepBuilderSurfaceGeometry>(new BRepBuilderNurbsSurfaceGeometry(id, *data, envelope));
}

// --- Debug reports

void BRepBuilderSurfaceGeometry::debugInformOfDiscontinuitiesIfAsked(Surface const* surf) const {
  if (DebugModes::InformOfC2Discontinuities.isSet()) debugInformOfDiscontinuities(surf, /*checkG2=*/false);
  if (DebugModes::InformOfG2Discontinuities.isSet()) debugInformOfDiscontinuities(surf, /*checkG2=*/true);
}

bool BRepBuilderSurfaceGeometry::debugInformOfDiscontinuities_(Surface const* surf, bool checkG2) const {
  if (!surf) return A_FAIL(false, 8, "Invalid input for BRepBuilderSurfaceGeometry::debugInformOfC2Discontinuities_.");
  SplineTolInfoForBRepBuilder const tols(SPLINE_TOL_FINE, TessEpsCntrl());
  Arr<double> params[2];
  Err const err = findSurfaceC2Discontinuities(surf, tols, params, checkG2);
  if (err && err != ERR_NONE_FOUND)
    return A_FAIL(false, 8,
                  "BRepBuilderSurfaceGeometry::debugInformOfC2Discontinuities_: cannot determine if this Tavro surface "
                  "has discontinuities.");
  if (params[0].empty() && params[1].empty()) return false;
  char const* const kind = getSurfTypeStr(surf->surfaceType());
  if (checkG2)
    A_WARN(8, "G2-discontinuities (hence also C2-discontinuities or singularities) found in a surface of type %s.",
           kind);
  else
    A_WARN(8, "C2-discontinuities found in a surface of type %s", kind);
  return true;
}
