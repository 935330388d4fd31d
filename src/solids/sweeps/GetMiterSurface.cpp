/*
 * Sweeps the mitre curve along a straight line to both sides of the path's plane. getMiterSurface
 * checks the input and settles the plane normal, through findPathNormal if the caller gives none
 * and planeOnly is off. getMiterCurve then yields the curve, the extrusion direction and a
 * parameter on the curve. From these extrudeAcrossPath builds the surface, after choosing the sign
 * of the extrusion so that the normal follows the path.
 */
#include "solids/sweeps/GetMiterSurface.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/surfaceCurve/SurfaceFromCurves.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/GetMiterCurve.h"
#include "solids/sweeps/PathTangent.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

// Needs both curves, as a single straight one lies in many planes. At an open end of the path the
// caller must therefore give normVec, unless planeOnly is set.
Err findPathNormal(GCurve const* pPrevPath, GCurve const* pPath, double* normal) {
  if (!pPrevPath || !pPath) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "pPrevPath and pPath are needed for getMiterSurface.");
  CurveLoop path;
  path.appendCopy(pPrevPath);
  path.appendCopy(pPath);
  Plane plane;
  if (path.getPlane(&plane, /*tols=*/nullptr, /*isDegenerate=*/nullptr, /*useStrata=*/false))
    return A_FAIL(ERR_FAILURE, 5, "Cannot determine path plane; caller should provide normVec for getMiterSurface.");
  plane.getNorm(normal);
  return ERR_SUCCESS;
}

// The normal of the surface, mitre tangent x extrusion, must not look back along the path.
Owner<Surface> extrudeAcrossPath(GCurve& miterCurve, double param, XYZ extrusion, XYZ const& pathTangent,
                                 double halfHeight) {
  XYZ joint, tangent, normal;
  miterCurve.evaluate(/*normalized=*/false, param, joint, nullptr, nullptr, tangent);
  vecCross(tangent, extrusion, normal);
  double const along = vecDot(normal, pathTangent);
  // Reversing the extrusion reverses the cross product too. Tangent (0, 1, 0) and extrusion (0, 0,
  // 1) give the normal (1, 0, 0); for a path along (-1, 0, 0) along is -1, and the extrusion
  // becomes (0, 0, -1).
  if (along < -DOUBLE_EPS) extrusion = -extrusion;
  if (std::abs(along) <= DOUBLE_EPS) A_WARN(5, "Miter surface is tangent to incoming curve.");

  XYZ const reach = halfHeight * extrusion;
  // The joint was evaluated before this move, so joint - reach lies on the moved curve, and the
  // line can start there.
  if (miterCurve.move(-reach)) return nullptr;
  GLine const line(joint - reach, joint + reach);
  return createSurfaceFromCurves(&miterCurve, &line, /*setEnvelope=*/true, /*allowPlaneOfLineAndArc=*/false);
}

}

Err getMiterSurface(GCurve const* pPrevPath, GCurve const* pPath, Owner<Surface>* pMiterSurf, bool planeOnly,
                    double radius1, double radius2, double const* const normVec, double halfHeight,
                    TessEpsCntrl const* pTol, bool* pAccurate, double* pPrevPathParam, double* pPathParam) {
  // Outputs are reset before the checks, so they hold defined values after bad input too.
  if (pAccurate) *pAccurate = false;
  if (pPrevPathParam) *pPrevPathParam = 0;
  if (pPathParam) *pPathParam = 0;
  if (pMiterSurf) pMiterSurf->reset();
  if ((!pPrevPath && !pPath) || !pMiterSurf || (pPrevPath && !pPrevPath->isBound()) || (pPath && !pPath->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getMiterSurface");
  if (pAccurate && planeOnly)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "getMiterSurface does not currently support pAccurate if planeOnly is true.");

  XYZ pathNormal;
  double const* normal = normVec;
  if (!planeOnly) {
    if (!(radius1 > DOUBLE_EPS || radius2 > DOUBLE_EPS) || !(halfHeight > DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid radius input for getMiterSurface");
    if (!normVec) {
      // The normal's sign decides which side gets radius1, and a plane found from the curves
      // leaves that sign open. With equal radii it doesn't matter.
      if (std::abs(radius1 - radius2) >= DOUBLE_EPS)
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Different offset radii: normVec required for getMiterSurface");
      if (Err const err = findPathNormal(pPrevPath, pPath, pathNormal)) return err;
      normal = pathNormal;
    }
  }

  TessEpsCntrl const defaultTol;
  Owner<GCurve> miterCurve;
  XYZ extrusion;
  double miterParam = 0;
  if (Err const err = getMiterCurve(pPrevPath, pPath, radius1, radius2, normal, pTol ? pTol : &defaultTol, planeOnly,
                                    &miterCurve, pAccurate, extrusion, &miterParam, pPrevPathParam, pPathParam))
    return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  // Either way the tangent is that at the joint: the start of the next curve or, at the end of an
  // open path, the end of the previous one.
  XYZ const pathTangent = pPath ? getPathTangent(*pPath, 0) : getPathTangent(*pPrevPath, 1);
  *pMiterSurf = extrudeAcrossPath(*miterCurve, miterParam, extrusion, pathTangent, halfHeight);
  return *pMiterSurf ? ERR_SUCCESS : ERR_FAILURE;
}
