/*
 * Finds the curve on which the pieces along two neighbouring path curves meet. Outputs are first
 * set to neutral values and the input is checked; then the joint is classed as straight or curved.
 * Curved mitres go to a construction that suits the types of the two curves, with an approximation
 * for the remaining pairs. If that fails, a line takes its place, unless the failure is
 * ERR_SINGULAR, which goes to the caller.
 */
#include "solids/sweeps/GetMiterCurve.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "curves/CurveSpans.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/ConicMiterCurves.h"
#include "solids/sweeps/GetMiterCurveGeneric.h"
#include "solids/sweeps/PathSegsAreTangent.h"
#include "solids/sweeps/PathTangent.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

// Runs before the input is checked, so it must bear null and unbounded curves; both give 0.
double getJointParam(GCurve const* curve, int end) { return curve && curve->isBound() ? curve->getEndParam(end) : 0; }

enum MiterKind { STRAIGHT_MITER, CURVED_MITER };

// Whether both path curves need a curved mitre and can have one. *accurate: a straight one is exact.
Err chooseMiterKind(GCurve const* pPrevPath, GCurve const* pPath, double radius, double const* normVec,
                    TessEpsCntrl const* pTol, MiterKind* kind, bool* accurate) {
  *kind = STRAIGHT_MITER;
  *accurate = !pPrevPath || !pPath || (pPrevPath->curveType() == GCT_LINE && pPath->curveType() == GCT_LINE) ||
              pathSegsAreTangent(pPrevPath, pPath, radius, pTol);
  // A nearly tangent joint gets a line too, but *accurate stays false there, because the line is
  // only close.
  if (*accurate || pathSegsAreNearlyTangent(pPrevPath, pPath)) return ERR_SUCCESS;

  bool coplanar = false, collinear = false;
  Plane plane;
  if (curvesAreCoplanar(pPrevPath, pPath, &coplanar, &collinear, &plane)) return ERR_FAILURE;
  // Curves without a common plane, or on one line, keep the straight mitre, again not marked as
  // accurate.
  if (!coplanar || collinear) return ERR_SUCCESS;
  // The normal is needed for curved mitres only, so callers may pass null as long as the joint
  // turns out straight.
  if (!normVec) return ERR_BAD_ARGUMENTS;
  if (!vecsAreParallel(normVec, plane.getNorm()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid normVec for getMiterCurve.");
  *kind = CURVED_MITER;
  return ERR_SUCCESS;
}

// A curve that isn't of the class that its type announces is null and gets refused.
Err makeCurvedMiter(GCurve const* pPrevPath, GCurve const* pPath, double radius1, double radius2, double const* normVec,
                    TessEpsCntrl const* pTol, Owner<GCurve>* pMiterCurve, double* pMiterParam, double* pPrevPathParam,
                    double* pPathParam) {
  // The helper for a line and an arc takes them in fixed order, and arcFirst tells which comes
  // first on the path. Only the generic construction receives the path parameters; for lines and
  // arcs they keep the values at the joint that getMiterCurve has set.
  int const prevType = pPrevPath->curveType(), type = pPath->curveType();
  if (prevType == GCT_LINE && type == GCT_ARC)
    return getMiterCurveForLineArc(curveCast<GLine>(pPrevPath), curveCast<GArc>(pPath), radius1, radius2, normVec,
                                   /*arcFirst=*/false, pMiterCurve, pMiterParam);
  if (prevType == GCT_ARC && type == GCT_LINE)
    return getMiterCurveForLineArc(curveCast<GLine>(pPath), curveCast<GArc>(pPrevPath), radius1, radius2, normVec,
                                   /*arcFirst=*/true, pMiterCurve, pMiterParam);
  if (prevType == GCT_ARC && type == GCT_ARC)
    return getMiterCurveForArcArc(curveCast<GArc>(pPrevPath), curveCast<GArc>(pPath), radius1, radius2, normVec,
                                  pMiterCurve, pMiterParam);
  return getMiterCurveGeneric(pPrevPath, pPath, radius1, radius2, normVec, pTol, pMiterCurve, pMiterParam,
                              pPrevPathParam, pPathParam);
}

}

Err getMiterCurve(GCurve const* pPrevPath, GCurve const* pPath, double radius1, double radius2, double const* normVec,
                  TessEpsCntrl const* pTol, bool lineOnly, Owner<GCurve>* pMiterCurve, bool* pAccurate,
                  double* pPlaneNormal, double* pMiterParam, double* pPrevPathParam, double* pPathParam) {
  auto const resetPathParams = [&] {
    if (pPrevPathParam) *pPrevPathParam = getJointParam(pPrevPath, 1);
    if (pPathParam) *pPathParam = getJointParam(pPath, 0);
  };
  resetPathParams();
  if (pMiterCurve) pMiterCurve->reset();
  if (pAccurate) *pAccurate = false;
  if (pPlaneNormal) vecZero(pPlaneNormal);
  if (pMiterParam) *pMiterParam = 0;
  double const radius = std::max(radius1, radius2);
  // One radius may be 0 if the other isn't: 0 and 2 give 2. Written as a negation, the test also
  // refuses a maximum that is NaN.
  if ((!pPrevPath && !pPath) || !(radius > DOUBLE_EPS)) return ERR_BAD_ARGUMENTS;
  if ((pPrevPath && !pPrevPath->isBound()) || (pPath && !pPath->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getMiterCurve");
  // With lineOnly the joint is never classed, so there would be no answer to report.
  if (pAccurate && lineOnly)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "getMiterCurve does not currently support pAccurate if lineOnly is true.");

  MiterKind kind = STRAIGHT_MITER;
  bool accurate = false;
  if (!lineOnly)
    if (Err const err = chooseMiterKind(pPrevPath, pPath, radius, normVec, pTol, &kind, &accurate)) return err;
  if (kind == CURVED_MITER) {
    Err const err = makeCurvedMiter(pPrevPath, pPath, radius1, radius2, normVec, pTol, pMiterCurve, pMiterParam,
                                    pPrevPathParam, pPathParam);
    // A line would hide that the offsets fold over, so this failure gets no substitute.
    if (err == ERR_SINGULAR) return err;
    if (!err) {
      if (pAccurate) *pAccurate = true;
      // The cross product of the arriving and leaving directions. Joints found tangent, where it
      // would vanish, don't come this far.
      if (pPlaneNormal && vecCrossUnit(getPathTangent(*pPrevPath, 1), getPathTangent(*pPath, 0), pPlaneNormal))
        return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getMiterCurve.");
      return ERR_SUCCESS;
    }
    A_WARN(5, "Failed to construct a nonlinear miter curve; using a line instead.");
    resetPathParams();  // the line stands at the ends of both curves
  }
  // After a failed curved mitre this is false, since that kind is chosen only when a line isn't
  // exact.
  if (pAccurate) *pAccurate = accurate;
  return getMiterLine(pPrevPath, pPath, radius, pTol, pMiterCurve, pPlaneNormal, pMiterParam);
}

Err getMiterLine(GCurve const* pPrevPath, GCurve const* pPath, double radius, TessEpsCntrl const* pTol,
                 Owner<GCurve>* pMiterCurve, double* pPlaneNormal, double* pMiterParam) {
  if (pPlaneNormal) vecZero(pPlaneNormal);
  if (pMiterParam) *pMiterParam = 0;
  if ((!pPrevPath && !pPath) || !pMiterCurve) return ERR_BAD_ARGUMENTS;

  XYZ joint, dir, normal;
  if (pPath)
    pPath->getEnd(0, joint);
  else
    pPrevPath->getEnd(1, joint);
  if (pPrevPath && pPath) {
    XYZ const before = getPathTangent(*pPrevPath, 1), after = getPathTangent(*pPath, 0);
    // Without a turn the difference of the directions vanishes and can't give the line's
    // direction, so a perpendicular is picked instead.
    if (pathSegsAreTangent(pPrevPath, pPath, radius, pTol)) {
      vecCross(before, getOrientedOrthoVecFrom(before), dir);
      if (!dir.isUnit()) return ERR_FAILURE;
    } else {
      // Points to the inside of the corner and halves it: from (1,0,0) to (0,1,0) it is
      // (-0.5,0.5,0), which unit() makes (-0.71,0.71,0).
      dir = 0.5 * (after - before);
      if (dir.unit()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent notions of tangency in createSweptSolid.");
    }
    vecCross(before, dir, normal);
  } else {
    XYZ const tangent = pPath ? getPathTangent(*pPath, 0) : getPathTangent(*pPrevPath, 1);
    dir = getOrientedOrthoVecFrom(tangent);
    vecCross(dir, tangent, normal);
  }
  // In that example the cross product is (0,0,0.71), since the two directions aren't
  // perpendicular, so it must be brought to length 1.
  if (pPlaneNormal && vecUnit(normal, pPlaneNormal)) return ERR_FAILURE;

  Owner<GLine> line(new GLine(joint, joint + dir));
  // The parameter comes from a projection rather than an assumption about how lines are
  // parameterised. The output curve is set only after this has succeeded.
  if (pMiterParam && line->projectPoint(joint, nullptr, pMiterParam)) return ERR_FAILURE;
  *pMiterCurve = std::move(line);
  return ERR_SUCCESS;
}
