/*
 * Finds the curves common to two surfaces for certain pairs of types: a plane with several kinds
 * of surface, parallel cylinders, and a cylinder with a surface of revolution about the same axis.
 * intersectSurfaces picks the function from the two types, in either order. Several of these
 * functions reduce the task to crossing two curves in one plane, and turn the points found into
 * lines or circles. Surfaces that don't meet give ERR_SUCCESS with an empty list, whereas
 * unsupported types or positions return ERR_FAILURE.
 */
#include "intersection/surfaceSurface/IntersectSurfaces.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/analytic/GArc.h"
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

Err intersectWithPlane(Surface const* s, Plane const* plane, OwnerArr<GCurve>* curves, bool analyticOnly) {
  if (auto const* other = surfaceCast<Plane>(s)) return intersectPlanes(plane, other, curves);
  if (auto const* cyl = surfaceCast<CylSurf>(s)) return intersectCylSurfPlane(cyl, plane, curves);
  if (auto const* cone = surfaceCast<ConeSurf>(s)) return intersectConeSurfPlane(cone, plane, curves);
  if (auto const* surf = surfaceCast<SurfRev>(s)) return intersectPlaneSurfRev(plane, surf, curves);
  if (s->surfaceType() != SURF_TYPE_RULEDSURF) return ERR_FAILURE;
  auto const* const ruled = surfaceCast<RuledSurf>(s);
  return ruled ? ruled->intersectWithPlane(plane, curves, analyticOnly)
               : A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType and downcast.");
}

}

Err intersectSurfaces(Surface const* s1, Surface const* s2, OwnerArr<GCurve>* curves, bool analyticOnly) {
  if (!s1 || !s2 || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to intersectSurfaces.");
  if (auto const* plane = surfaceCast<Plane>(s1)) return intersectWithPlane(s2, plane, curves, analyticOnly);
  if (auto const* plane = surfaceCast<Plane>(s2)) return intersectWithPlane(s1, plane, curves, analyticOnly);
  auto const *cyl1 = surfaceCast<CylSurf>(s1), *cyl2 = surfaceCast<CylSurf>(s2);
  if (cyl1 && cyl2) return intersectCylSurfs(cyl1, cyl2, curves);
  CylSurf const* const cyl = cyl1 ? cyl1 : cyl2;
  auto const* const surf = surfaceCast<SurfRev>(cyl1 ? s2 : s1);
  // At most one of the two is a cylinder here, on either side. A pair that is refused at this
  // point leaves curves as it was.
  return cyl && surf ? intersectCylSurfSurfRev(cyl, surf, curves) : ERR_FAILURE;
}

Err intersectPlanes(Plane const* plane1, Plane const* plane2, OwnerArr<GCurve>* curves) {
  // Emptied before the checks, here and in the other functions for a given pair, so that a refused
  // call leaves no old curves behind.
  if (curves) curves->clear();
  if (!plane1 || !plane2 || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to intersectPlanes.");
  Owner<GLine> line(new GLine);
  if (!intersect2Planes(*plane1, *plane2, line.get())) curves->append(std::move(line));
  return ERR_SUCCESS;
}

namespace {

void appendLine(double const* pnt, double const* dir, OwnerArr<GCurve>* curves) {
  curves->append(new GLine(false, pnt, dir));
}

// Solves for the distance along the axis at which the plane is met, so axis and normal must not be
// perpendicular. With the centre at the origin, the axis (0, 0, 1) and a plane through (0, 0, 5)
// with normal (0, 0.6, 0.8), it is 4 / 0.8 = 5.
XYZ getPntOfAxisInPlane(CylSurf const& cyl, Plane const& plane) {
  XYZ const axis = cyl.getAxis(), normal = plane.getNorm();
  return cyl.getCenter() + axis * (vecDot(plane.getOrigin() - cyl.getCenter(), normal) / vecDot(axis, normal));
}

// The base circle slid along the axis into the plane, which cuts the cylinder square. The plane may lean by a trace: the foot
// of a distant centre would lie beside the axis.
Err appendSquareSection(CylSurf const& cyl, Plane const& plane, OwnerArr<GCurve>* curves) {
  XYZ x, y;
  cyl.getVecs(x, y, nullptr, nullptr);
  XYZ const normal = plane.getNorm();
  // Takes out the part along the normal, so that the arc lies in the plane even if that leans a
  // little.
  vecDecompose(x, normal, nullptr, x);
  vecDecompose(y, normal, nullptr, y);
  curves->append(new GArc(getPntOfAxisInPlane(cyl, plane), cyl.getRadius(), x, y));
  return ERR_SUCCESS;
}

Err appendObliqueSection(CylSurf const& cyl, Plane const& plane, OwnerArr<GCurve>* curves) {
  XYZ const axis = cyl.getAxis(), normal = plane.getNorm();
  double const steepness = vecDot(axis, normal), radius = cyl.getRadius();
  XYZ const centre = getPntOfAxisInPlane(cyl, plane);
  XYZ major, minor;
  // The ellipse is longest where the axis leans over the plane. Across that direction its half
  // width stays the radius; along it the radius is divided by the cosine between axis and normal,
  // so radius 2 and steepness 0.5 give 4 by 2.
  vecDecompose(axis, normal, nullptr, major);
  if (major.unit()) return ERR_FAILURE;
  vecCross(normal, major, minor);
  double const range[2] = {0, TWO_PI};
  curves->append(new GEllipse(centre, major * (radius / std::abs(steepness)), minor * radius, range));
  return ERR_SUCCESS;
}

// The rulings through the points where the plane crosses the base circle.
Err appendRulings(CylSurf const& cyl, Plane const& plane, OwnerArr<GCurve>* curves) {
  XYZ const axis = cyl.getAxis();
  GLine trace;
  // The plane runs along the axis here, so it meets the plane of the base circle in a line. With
  // radius 5 and a distance of 3 from the axis, that line crosses the circle 4 to either side,
  // giving two rulings.
  if (intersect2Planes(plane.getOrigin(), plane.getNorm(), cyl.getCenter(), axis, &trace)) return ERR_FAILURE;
  GArc circle;
  cyl.getBaseCircle(&circle, false);
  Arr<double[3]> pnts;
  if (intersectCurves(&circle, &trace, /*withinBounds1=*/false, /*withinBounds2=*/false, /*normalized1=*/false,
                      /*normalized2=*/false, nullptr, nullptr, &pnts) == CSR_POINTS)
    for (auto const& pnt : pnts) appendLine(pnt, axis, curves);
  return ERR_SUCCESS;
}

}

Err intersectCylSurfPlane(CylSurf const* cyl, Plane const* plane, OwnerArr<GCurve>* curves) {
  if (curves) curves->clear();
  if (!cyl || !plane || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to intersectCylSurfPlane");
  XYZ const axis = cyl->getAxis(), normal = plane->getNorm();
  // Parallel comes first, as the oblique case would find no direction for its long axis. Below
  // DOUBLE_EPS the divisions by the cosine would blow up, so the plane is then taken as running
  // along the axis.
  if (vecsAreParallel(axis, normal)) return appendSquareSection(*cyl, *plane, curves);
  return std::abs(vecDot(axis, normal)) >= DOUBLE_EPS ? appendObliqueSection(*cyl, *plane, curves)
                                                      : appendRulings(*cyl, *plane, curves);
}

Err intersectCylSurfs(CylSurf const* cyl1, CylSurf const* cyl2, OwnerArr<GCurve>* curves) {
  if (curves) curves->clear();
  if (!cyl1 || !cyl2 || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectCylSurfs.");
  XYZ const axis = cyl1->getAxis();
  if (!vecsAreParallel(axis, cyl2->getAxis())) return ERR_FAILURE;
  GArc circles[2];
  cyl1->getBaseCircle(&circles[0], false);
  cyl2->getBaseCircle(&circles[1], false);
  // Brings the second circle into the plane of the first, so that the two can cross. With the axis
  // along z and the centres at heights 7 and 2, it moves by 5.
  double slide[3];
  vecScale(axis, vecDot(cyl1->getCenter() - cyl2->getCenter(), axis), slide);
  (void)circles[1].move(slide);
  Arr<double[3]> pnts;
  if (intersectCurves(&circles[0], &circles[1], /*withinBounds1=*/false, /*withinBounds2=*/false, /*normalized1=*/false,
                      /*normalized2=*/false, nullptr, nullptr, &pnts) == CSR_POINTS)
    for (auto const& pnt : pnts) appendLine(pnt, axis, curves);
  return ERR_SUCCESS;
}

Err intersectCylSurfSurfRev(CylSurf const* cyl, SurfRev const* surf, OwnerArr<GCurve>* curves) {
  if (curves) curves->clear();
  if (!cyl || !surf || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectCylSurfSurfRev.");
  XYZ const axis = cyl->getAxis(), centre = cyl->getCenter();
  if (!vecsAreParallel(axis, surf->getAxis()) || linePntDist(surf->getCenter(), centre, axis) > DOUBLE_EPS ||
      !surf->getProfile())
    return ERR_FAILURE;

  // In the frame of the surface of revolution the cylinder passes through its profile's plane along a line.
  GLine const ruling(false, XYZ(cyl->getRadius(), 0, 0), vecGetBasis(2));
  Arr<double[3]> pnts;
  if (intersectCurves(surf->getProfile(), &ruling, /*withinBounds1=*/false, /*withinBounds2=*/false,
                      /*normalized1=*/false, /*normalized2=*/false, nullptr, nullptr, &pnts) == CSR_FAILURE)
    return ERR_FAILURE;
  for (auto const& pnt : pnts) {
    // The third coordinate in the profile's frame is the height along the axis of the surface of
    // revolution, counted from its centre, and the cylinder's centre may be elsewhere on that
    // axis.
    XYZ const onAxis = surf->getCenter() + surf->getAxis() * pnt[2];
    Owner<GArc> circle(new GArc);
    cyl->getBaseCircle(circle.get(), false);
    XYZ foot;
    // Removes the small offset allowed above, so that the circle is centred on the cylinder's own
    // axis.
    projectOnLine(onAxis, centre, axis, foot);
    circle->setCenter(foot);
    curves->append(std::move(circle));
  }
  return ERR_SUCCESS;
}

Err intersectPlaneSurfRev(Plane const* plane, SurfRev const* surf, OwnerArr<GCurve>* curves) {
  if (curves) curves->clear();
  if (!plane || !surf || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectPlaneSurfRev.");
  XYZ x, axis, centre;
  surf->getVecs(x, nullptr, axis, centre);
  if (!vecsAreParallel(plane->getNorm(), axis) || !surf->getProfile()) return ERR_FAILURE;
  double const height = vecDot(plane->getOrigin() - centre, axis);
  // Starts on the axis with a unit direction, so the parameters found along it are radii.
  GLine const radius(false, XYZ(0, 0, height), vecGetBasis(0));
  Arr<double> radii;
  CompareSetResult const result =
      intersectCurves(&radius, surf->getProfile(), /*withinBounds1=*/false, /*withinBounds2=*/true,
                      /*normalized1=*/false, /*normalized2=*/false, &radii, nullptr, nullptr);
  if (result == CSR_DISJOINT) return ERR_SUCCESS;
  if (result != CSR_POINTS) return ERR_FAILURE;
  // Negative values lie beyond the axis and zero is a mere point on it: of -2, 0 and 3 only 3
  // makes a circle.
  for (double const r : radii)
    if (r > DOUBLE_EPS) curves->append(new GArc(centre + axis * height, axis, x, r));
  return ERR_SUCCESS;
}
