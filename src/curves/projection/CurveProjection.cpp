/*
 * Projects curves onto lines and planes, and intersects planes. projectCurveOnLine picks a worker
 * by curve type, and boundLineByCurveProjections merges the ranges it finds over a loop.
 * findShadowOfPlanarCurve sorts a curve by the dimension of its affine span: a straight one is
 * projected by its ends, one in an upright plane goes through intersect2Planes and
 * projectCurveOnLine, other planar ones through projectCurveOnToPlane. The functions share no
 * state; a null Owner or a nonzero Err reports failure.
 */
#include "curves/projection/CurveProjection.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/projection/LineProjectionWorkers.h"
#include "intersection/projection/CurveOnPlaneProjection.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveUtil";

Err projectCurveOnLine(GCurve const* curve, GLine const* line, double* tMin, double* tMax, double* atMin,
                       double* atMax) {
  // Zeroed ahead of the checks, so both hold defined values even when the arguments are refused.
  // atMin and atMax are left to the workers.
  if (tMin) *tMin = 0;
  if (tMax) *tMax = 0;
  if (!curve || !line || !(tMin || tMax || atMin || atMax))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCurveOnLine.");
  int const type = curve->curveType();
  if (type == GCT_LINE) return projectLineOnLine(dynamic_cast<GLine const*>(curve), line, tMin, tMax, atMin, atMax);
  if (type == GCT_HELIX)
    return projectCylindricalHelixOnLine(dynamic_cast<GCylindricalHelix const*>(curve), nullptr, line, tMin, tMax,
                                         atMin, atMax);
  if (type == GCT_ARC || type == GCT_ELLIPSE)
    return projectCircleOrEllipseOnLine(curve, nullptr, line, tMin, tMax, atMin, atMax);
  // The remaining types are sampled with default tolerances. Whatever error comes back is reduced
  // to ERR_FAILURE.
  return projectGenericCurveOrEdgeOnLine(curve, nullptr, nullptr, line, TessEpsCntrl(), tMin, tMax, atMin, atMax)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

Err boundLineByCurveProjections(CurveLoop const* loop, GLine* line) {
  if (!loop || !line) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for boundLineByCurveProjections.");
  // Unbound before the loop, so that a failure further down leaves no old bounds behind. Curves
  // that cover 2 to 5 and -1 to 3 bound the line from -1 to 5.
  line->unBoundCurve();
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    double tMin, tMax;
    if (projectCurveOnLine(curve.get(), line, &tMin, &tMax)) return ERR_FAILURE;
    lowest = std::min(lowest, tMin);
    highest = std::max(highest, tMax);
  }
  // With no curves, lowest and highest still hold their start values, which must not become
  // bounds.
  if (loop->numCurves() == 0) return ERR_FAILURE;
  line->boundCurve(lowest, highest);
  return ERR_SUCCESS;
}

Owner<GCurve> projectCurveOnToPlane(GCurve const* curve, double const* origin, double const* normal, bool arcsOnly) {
  if (!curve) return A_FAIL(nullptr, 5, "Null input curve for projectCurveOnToPlane.");
  Trf projection;
  // The normal is passed twice, as that of the plane and as the direction of projection, which
  // makes the projection orthogonal.
  if (getProjectionOntoPlane(origin, normal, normal, &projection)) return nullptr;
  Plane const plane(normal, origin);
  TessEpsCntrl const tols;
  Owner<GCurve> image;
  if (curve->curveType() == GCT_HERMITE && !curve->isBound()) A_WARN(8, "Unexpected: Unbound hermite spline");
  switch (curve->curveType()) {
    case GCT_LINE:
    case GCT_HERMITE:
    case GCT_NURBS:
      image = projectLineOrSpline(*curve, nullptr, projection);
      // A bound curve without an image gives null with no report; only for an unbound one is it
      // reported as an error.
      if (!image && !curve->isBound())
        return A_FAIL(nullptr, 5, "Singular projection of line onto plane in projectCurveOnToPlane.");
      return image;
    case GCT_ARC:
    case GCT_ELLIPSE:
      (void)projectArcOrEllipseToPlane(curve, nullptr, &plane, &tols, nullptr, arcsOnly, &image, nullptr);
      // The worker's error code is dropped, so a null image is the caller's only sign that there
      // is no projection.
      return image;
    case GCT_HELIX:
      (void)projectCylindricalHelixToPlane(curve, nullptr, &plane, &tols, nullptr, /*arcOrLineOnly=*/false, &image,
                                           nullptr);
      return image;
    default:
      return A_FAIL(nullptr, 8, "Unsupported curve type for projectCurveOnToPlane.");
  }
}

Owner<GCurve> projectCurveOnToPlane(GCurve const* curve, Plane const& plane, bool arcsOnly) {
  return projectCurveOnToPlane(curve, plane.getOrigin(), plane.getNorm(), arcsOnly);
}

namespace {

// The curve's plane stands upright on the target: what it covers of their common line.
Owner<GCurve> findShadowOnTrace(GCurve const& curve, AffineSpan const& span, Plane const& plane) {
  GLine trace;
  if (intersect2Planes(span.origin(), span[2], plane.getOrigin(), plane.getNorm(), &trace))
    return A_FAIL(nullptr, 8, "intersect2Planes failed for two transverse planes in findShadowOfPlanarCurve.");
  double tMin, tMax;
  if (projectCurveOnLine(&curve, &trace, &tMin, &tMax)) return nullptr;
  // Negated so that NaN parameters fail too, along with a shadow that shrinks to a point.
  if (!(tMax > tMin + DOUBLE_EPS))
    return A_FAIL(nullptr, 8, "Invalid line parameters returned by projectCurveOnLine in findShadowOfPlanarCurve.");
  trace.boundCurve(tMin, tMax);
  return trace.copy();
}

}

Owner<GCurve> findShadowOfPlanarCurve(GCurve const* curve, Plane const& plane) {
  if (!curve || !curve->isBound()) return A_FAIL(nullptr, 8, "Invalid input for findShadowOfPlanarCurve.");
  AffineSpan span;
  if (curve->findAffineSpan(&span)) return nullptr;
  // The dimension counts the independent directions of the curve: 0 for a point, 1 for a straight
  // curve of whatever type, 2 for a planar one. Only with 2 is span[2] used, as the normal of its
  // plane.
  switch (span.dimension()) {
    case 0:
      return A_FAIL(nullptr, 8, "Invalid input for findShadowOfPlanarCurve: the input curve is degenerate.");
    case 1: {
      double ends[2][3];
      curve->getEnds(ends[0], ends[1]);
      for (double* end : ends) (void)plane.projectPntToPlane(end, end);
      return Owner<GCurve>(new GLine(ends[0], ends[1]));
    }
    case 2:
      // Orthogonal normals mean that the curve is seen edge-on: its image is a segment, which the
      // general projection of an arc or spline isn't made for.
      return vecsAreOrthogonal(span[2], plane.getNorm()) ? findShadowOnTrace(*curve, span, plane)
                                                         : projectCurveOnToPlane(curve, plane, false);
    default:
      return A_FAIL(nullptr, 8, "Invalid input for findShadowOfPlanarCurve: the input curve is not planar.");
  }
}

Err intersect2Planes(Plane const& plane1, Plane const& plane2, GLine* line) {
  return intersect2Planes(plane1.getOrigin(), plane1.getNorm(), plane2.getOrigin(), plane2.getNorm(), line);
}

Err intersect2Planes(double const* origin1, double const* normal1, double const* origin2, double const* normal2,
                     GLine* line) {
  if (!line) return ERR_BAD_ARGUMENTS;
  XYZ dir;
  vecCross(normal1, normal2, dir);
  // The sine of the angle between the planes, provided that both normals have unit length.
  double const sine = dir.length();
  if (dir.unit()) return ERR_PARALLEL;
  // For nearly opposite normals the sum would almost vanish, so the difference stands in for the
  // mean: (0, 0, 1) and (0, 0.001, -1) give about (0, -0.001, 2).
  if (sine < TENTH_DEGREE) {
    // Rounding tilts the product of nearly parallel normals; the line is orthogonal to their mean.
    XYZ const mean = vecDot(normal1, normal2) > 0 ? XYZ(normal1) + XYZ(normal2) : XYZ(normal1) - XYZ(normal2);
    vecDecompose(dir, mean, nullptr, dir);
    if (dir.unit()) return ERR_PARALLEL;
  }

  // The point where the line crosses the coordinate plane that it meets most steeply.
  int k = 0;
  // The determinant below is component k of the cross product, so the largest component gives the
  // best conditioned division.
  for (int const i : {1, 2})
    if (std::abs(dir[i]) > std::abs(dir[k])) k = i;
  int const i = (k + 1) % 3, j = (k + 2) % 3;
  // Cramer's rule for the two plane equations without coordinate k, which hold only if pnt[k] is
  // zero. For z = 2 and x = 3 with normals along +z and +x, dir is (0, 1, 0), k = 1, i = 2, j = 0
  // and det = 1, so the point is (3, 0, 2).
  double const height1 = vecDot(normal1, origin1), height2 = vecDot(normal2, origin2);
  double const det = normal1[i] * normal2[j] - normal1[j] * normal2[i];
  // The line is written only after this last check, so on each error it keeps its former place and
  // bounds.
  if (det == 0) return ERR_FAILURE;
  XYZ pnt;
  pnt[i] = (height1 * normal2[j] - height2 * normal1[j]) / det;
  pnt[j] = (height2 * normal1[i] - height1 * normal2[i]) / det;
  (void)line->changeVec(dir);
  line->setOrigin(pnt);
  line->unBoundCurve();
  return ERR_SUCCESS;
}
