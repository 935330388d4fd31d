#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

struct Request {
  GCurve const* curve;
  bool bounded, normalized;
  Arr<double[2]>* uvs;
  Arr<double>* params;
  Arr<double[3]>* pnts;
};

CompareSetResult intersectGeneric(Surface const& surface, Request const& r, Err* err) {
  return intersectSurfWithCurveGeneric(&surface, r.curve, r.bounded, r.normalized, r.uvs, r.params, r.pnts, err);
}

CompareSetResult intersectPlane(Surface const& surface, Request const& r, Err* err) {
  auto const* const plane = surfaceCast<Plane>(&surface);
  switch (r.curve->curveType()) {
    case GCT_LINE: {
      double uv[2], param, pnt[3];
      CompareSetResult const result = intersectPlaneWithLine(plane, curveCast<GLine>(r.curve), r.bounded, r.normalized,
                                                             r.uvs ? uv : nullptr, &param, r.pnts ? pnt : nullptr);
      if (result != CSR_POINTS) return result;
      if (r.uvs) r.uvs->append(uv);
      if (r.params) r.params->append(param);
      if (r.pnts) r.pnts->append(pnt);
      return result;
    }
    case GCT_ARC:
      return intPlaneWithConic(plane, curveCast<GArc>(r.curve), r.bounded, r.normalized, r.uvs, r.params, r.pnts);
    case GCT_ELLIPSE:
      return intPlaneWithConic(plane, curveCast<GEllipse>(r.curve), r.bounded, r.normalized, r.uvs, r.params, r.pnts);
    default:
      return intersectGeneric(surface, r, err);
  }
}

CompareSetResult intersectCylinder(Surface const& surface, Request const& r, Err* err) {
  auto const* const cyl = surfaceCast<CylSurf>(&surface);
  switch (r.curve->curveType()) {
    case GCT_LINE:
      return intCylSurfWithLine(cyl, curveCast<GLine>(r.curve), r.bounded, r.normalized, r.uvs, r.params, r.pnts);
    case GCT_ARC:
      return intCylSurfWithCircle(cyl, curveCast<GArc>(r.curve), r.bounded, r.normalized, r.uvs, r.params, r.pnts, err);
    case GCT_ELLIPSE:
      return intCylSurfWithEllipse(cyl, curveCast<GEllipse>(r.curve), r.bounded, r.normalized, r.uvs, r.params, r.pnts);
    case GCT_HELIX:
      return intCylSurfWithCylindricalHelix(cyl, curveCast<GCylindricalHelix>(r.curve), r.bounded, r.normalized, r.uvs,
                                            r.params, r.pnts, err);
    default:
      return intersectGeneric(surface, r, err);
  }
}

CompareSetResult intersectCone(Surface const& surface, Request const& r, Err* err) {
  if (r.curve->curveType() != GCT_LINE) return intersectGeneric(surface, r, err);
  return intConeSurfWithLine(surfaceCast<ConeSurf>(&surface), curveCast<GLine>(r.curve), r.bounded, r.normalized, r.uvs,
                             r.params, r.pnts, err);
}

// A circle about the axis lies on the surface as a whole or misses it.
CompareSetResult compareCoaxialCircle(SurfRev const& surf, GArc const& arc, Err* err) {
  *err = ERR_FAILURE;
  Owner<GCurve> profile;
  surf.getProfileCurveInSurfRevXYZ(&profile);
  Trf toCanonical;
  if (!profile || surf.getTrfToCanonical(&toCanonical)) return CSR_FAILURE;
  double place[3], dist;
  toCanonical.transformPoint(arc.getCenter(), place);
  place[0] += arc.getRadius();
  if (profile->projectPoint(place, nullptr, nullptr, /*normalized=*/false, &dist)) return CSR_FAILURE;
  *err = ERR_SUCCESS;
  return dist < TessEpsCntrl().getVertexEps() ? CSR_WHOLE_A : CSR_DISJOINT;
}

bool isCoaxial(SurfRev const& surf, GArc const& arc) {
  XYZ normal;
  arc.getVecs(nullptr, nullptr, normal, nullptr);
  return vecsAreParallel(normal, surf.getAxis()) &&
         linePntDist(arc.getCenter(), surf.getCenter(), surf.getAxis()) <= DOUBLE_EPS;
}

// The surface really is a simpler one; the parameters have to be its own.
CompareSetResult intersectSimplified(Surface const& surface, Surface const& simplified, Request const& r, Err* err) {
  Arr<double> params;
  CompareSetResult const result =
      intersectSurfWithCurve(&simplified, r.curve, r.bounded, /*normalized=*/false, nullptr, &params, nullptr, err);
  if (result != CSR_POINTS) return result;
  if (*err == ERR_SINGULAR) *err = ERR_SUCCESS;  // the apex is a good point
  SurfaceCurveHits hits(surface, *r.curve, false, r.normalized, r.uvs, r.params, r.pnts);
  for (double const param : params)
    if (hits.add(param)) {
      *err = ERR_FAILURE;
      break;
    }
  return hits.getResult();
}

CompareSetResult intersectSurfRev(Surface const& surface, Request const& r, Err* err) {
  auto const* const surf = surfaceCast<SurfRev>(&surface);
  if (!surf || !surf->getProfile()) return CSR_FAILURE;
  if (r.curve->curveType() == GCT_LINE)
    return intSurfRevWithLine(surf, curveCast<GLine>(r.curve), r.bounded, r.normalized, r.uvs, r.params, r.pnts, err);
  auto const* const arc = r.curve->curveType() == GCT_ARC ? curveCast<GArc>(r.curve) : nullptr;
  if (arc && isCoaxial(*surf, *arc)) {
    CompareSetResult const result = compareCoaxialCircle(*surf, *arc, err);
    if (!*err) return result;
    *err = ERR_SUCCESS;
  }
  return intersectGeneric(surface, r, err);
}

CompareSetResult intersectRuled(Surface const& surface, Request const& r, Err* err) {
  if (r.curve->curveType() != GCT_LINE) return intersectGeneric(surface, r, err);
  auto const* const ruled = surfaceCast<RuledSurf>(&surface);
  auto const* const line = curveCast<GLine>(r.curve);
  if (!ruled || !line) return CSR_FAILURE;

  Owner<Surface> simplified;
  switch (ruled->getSimplifiedSurface(&simplified, true)) {
    case RuledSurf::RuledSurfPlane:
    case RuledSurf::RuledSurfCylinder:
    case RuledSurf::RuledSurfCone:
      return simplified ? intersectSimplified(surface, *simplified, r, err) : CSR_FAILURE;
    case RuledSurf::RuledSurfOther:
      return ruled->intWithLine(line, r.bounded, r.normalized, r.uvs, r.params, r.pnts);
    default:
      A_WARN(5, "Missing case in intRuledSurfWithLine.");
      return CSR_FAILURE;
  }
}

CompareSetResult intersectFreeForm(Surface const& surface, Request const& r, Err* err) {
  if (r.curve->curveType() != GCT_LINE) return intersectGeneric(surface, r, err);
  auto const* const line = curveCast<GLine>(r.curve);
  if (!line) return A_FAIL(CSR_FAILURE, 5, "Inconsistency between curveType and downcast.");
  bool found = false;
  if (surface.intersectWithLine(line, r.bounded, r.normalized, &found, r.uvs, r.params, r.pnts)) return CSR_FAILURE;
  return found ? CSR_POINTS : CSR_DISJOINT;
}

CompareSetResult dispatch(Surface const& surface, Request const& request, Err* err) {
  switch (surface.surfaceType()) {
    case SURF_TYPE_PLANE:
      return intersectPlane(surface, request, err);
    case SURF_TYPE_CYLSURF:
      return intersectCylinder(surface, request, err);
    case SURF_TYPE_CONESURF:
      return intersectCone(surface, request, err);
    case SURF_TYPE_SURFREV:
      return intersectSurfRev(surface, request, err);
    case SURF_TYPE_RULEDSURF:
      return intersectRuled(surface, request, err);
    case SURF_TYPE_HERMITESURF:
    case SURF_TYPE_OFFSETSURF:
      return intersectFreeForm(surface, request, err);
    default:
      A_WARN(5, "Unknown surface type.");
      *err = ERR_FAILURE;
      return CSR_DISJOINT;
  }
}

}

CompareSetResult intersectSurfWithCurve(Surface const* surface, GCurve const* curve, bool bounded, bool normalized,
                                        Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts, Err* err,
                                        CurvePointsMap*, Owner<GCurve>*) {
  if (err) *err = ERR_BAD_ARGUMENTS;
  if (!surface || !curve || (normalized && !curve->isBound()))
    return A_FAIL(CSR_FAILURE, 5, "Invalid input for intersectSurfWithCurve");
  if (uvs) uvs->clear();
  if (params) params->clear();
  if (pnts) pnts->clear();
  Err inner = ERR_SUCCESS;
  CompareSetResult const result = dispatch(*surface, {curve, bounded, normalized, uvs, params, pnts}, &inner);
  // Only lines on cones and surfaces of revolution have codes of their own.
  SurfaceType const type = surface->surfaceType();
  bool const hasOwnCode = curve->curveType() == GCT_LINE && (type == SURF_TYPE_CONESURF || type == SURF_TYPE_SURFREV);
  if (hasOwnCode ? !inner && result == CSR_FAILURE : inner || result == CSR_FAILURE) inner = ERR_FAILURE;
  if (err) *err = inner;
  return result;
}

Err intersectSurfWithCurveNearEnd(Surface const* surface, GCurve const* curve, int end, double* param, double* pnt,
                                  bool bounded) {
  if (param) *param = 0;
  if (pnt) vecZero(pnt);
  if (!surface || !curve || end < 0 || end > 1 || (!param && !pnt))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for intersectSurfWithCurveNearEnd.");
  Arr<double> params;
  Arr<double[3]> pnts;
  intersectSurfWithCurve(surface, curve, bounded, false, nullptr, &params, &pnts);
  if (pnts.empty()) return ERR_FAILURE;

  double place[3];
  curve->getEnd(end, place);
  int nearest = 0;
  for (int i = 1; i < pnts.size(); ++i)
    if (vecDistSqr(pnts[i], place) < vecDistSqr(pnts[nearest], place)) nearest = i;
  if (param) {
    *param = params[nearest];
    curve->adjustParamForPeriodicities(param);
  }
  if (pnt) std::copy_n(pnts[nearest], 3, pnt);
  return ERR_SUCCESS;
}
