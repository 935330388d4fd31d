// The projection of curves onto the plane, along its normal or a given direction.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/CurveOnPlaneProjection.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "Plane";

namespace {

Err projectExactly(Plane const& plane, GCurve const& curve, double const* range, double const* dir,
                   Owner<GCurve>* projected) {
  Trf projection;
  if (getProjectionOntoPlane(plane.getOrigin(), plane.getNorm(), dir, &projection))
    return A_FAIL(ERR_FAILURE, 5, "Projection direction parallel to plane?");
  if (!projected) return ERR_SUCCESS;
  *projected = projectLineOrSpline(curve, range, projection);
  return *projected ? ERR_SUCCESS : ERR_FAILURE;
}

// The image of a curve that has one in closed form; others leave the outputs empty.
Err makeExactCurve(Plane const& plane, GCurve const& curve, double const* range, double const* dir,
                   TessEpsCntrl const& tols, bool* isArc, Owner<GCurve>* projected) {
  switch (curve.curveType()) {
    case GCT_LINE:
    case GCT_HERMITE:
    case GCT_NURBS:
      return projectExactly(plane, curve, range, dir, projected);
    case GCT_ARC:
    case GCT_ELLIPSE: {
      Err const err = projectArcOrEllipseToPlane(&curve, range, &plane, &tols, dir, false, projected, isArc);
      return err && err != ERR_SINGULAR ? ERR_FAILURE : err;
    }
    case GCT_HELIX:
      return projectCylindricalHelixToPlane(&curve, range, &plane, &tols, dir, false, projected, isArc) ? ERR_FAILURE
                                                                                                        : ERR_SUCCESS;
    default:
      return ERR_SUCCESS;
  }
}

}

Err Plane::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                        Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  clearProjection(uvs, params, isArc, projected);
  double ends[2];
  if (!findStretchToProject(curve, range, ends) || !(uvs || projected))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::projectCurve");
  if (ends[1] < ends[0]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inverted curve bounds");
  XYZ const normal = getNorm();
  XYZ projDir = dir ? XYZ(dir) : normal;
  double const slope = projDir.unit() ? 0 : std::abs(vecDot(projDir, normal));

  if (isArc || projected)
    if (Err const err = makeExactCurve(*this, *curve, ends, projDir, tols, isArc, projected)) return err;
  if (!uvs && (params || isArc)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::projectCurve");
  bool const lacksCurve = projected && !*projected;
  if (!uvs && !lacksCurve) return ERR_SUCCESS;

  Trf projection;
  if (slope <= TENTH_DEGREE || getProjectionOntoPlane(m_origin, normal, projDir, &projection))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Plane::projectCurve: projecting parallel to plane.");

  // The count is that of the curve itself, however slanted its image: faces along a common curve must agree in it.
  Arr<double[2]> samples;
  Arr<double[3]> pnts;
  if (tessellateCurve(curve, TessellationTols(tols), params, &pnts, ends)) return ERR_FAILURE;
  samples.reserve(pnts.size());
  for (auto& pnt : pnts) {
    projection.transformPoint(pnt);
    (void)projectPntToSurf_(pnt, samples.extend(), nullptr);
  }
  if (lacksCurve &&
      constructProjectedCurveFromTessellation(curve, ends, this, projDir, samples, &pnts, &tols, projected))
    return ERR_FAILURE;
  if (uvs) uvs->swap(samples);
  return ERR_SUCCESS;
}
