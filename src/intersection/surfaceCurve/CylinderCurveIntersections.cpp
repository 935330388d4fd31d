// Cylinders with lines, circles, ellipses and helices. Seen along the axis, the cylinder is a circle.
#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtil";

CompareSetResult intCylSurfWithLine(CylSurf const* cyl, GLine const* line, bool bounded, bool normalized,
                                    Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts) {
  if (!cyl || !line) return CSR_FAILURE;
  SurfaceCurveHits hits(*cyl, *line, bounded, normalized, uvs, params, pnts);
  if (cyl->isParallelToVec(line->getVec()))
    return std::abs(line->pntLineDist(cyl->getCenter()) - cyl->getRadius()) < DOUBLE_EPS ? CSR_WHOLE_A : CSR_DISJOINT;

  XYZ x, y;
  cyl->getVecs(x, y, nullptr, nullptr);
  XYZ const fromCentre = XYZ(line->getOrigin()) - cyl->getCenter();
  UV const origin(vecDot(fromCentre, x), vecDot(fromCentre, y));
  UV const dir(vecDot(line->getVec(), x), vecDot(line->getVec(), y));
  double crossings[2];
  int const count = circXLine2d(cyl->getRadius(), origin, dir, DOUBLE_EPS, crossings);
  for (int i = 0; i < count; ++i)
    if (hits.add(crossings[i])) return CSR_FAILURE;
  return hits.getResult();
}

// Whether the whole circle clearly lies outside the cylinder, or inside it. Circles and cylinders without width are left to
// the intersection.
static bool isFarFromCylinder(GArc const& arc, CylSurf const& cyl) {
  double const reach = arc.getRadius(), radius = cyl.getRadius(), margin = 2 * TessEpsCntrl().getVertexEps();
  if (std::min(reach, radius) <= DOUBLE_EPS) return false;
  double const dist = linePntDist(arc.getCenter(), cyl.getCenter(), cyl.getAxis());
  return dist - reach > radius + margin || dist + reach < radius - margin;
}

CompareSetResult intCylSurfWithCircle(CylSurf const* cyl, GArc const* arc, bool bounded, bool normalized,
                                      Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts, Err* err) {
  if (err) *err = ERR_SUCCESS;
  if (!cyl || !arc) return A_FAIL(CSR_FAILURE, 5, "Invalid input for intCylSurfWithCircle.");
  SurfaceCurveHits hits(*cyl, *arc, bounded, normalized, uvs, params, pnts);
  XYZ x, y, normal, axis = cyl->getAxis(), centre;
  arc->getVecs(nullptr, nullptr, normal, nullptr);
  // A plane that hardly leans against the axis cuts a cylinder in too long an ellipse.
  double const lean = std::abs(HALF_PI - vecAngle(normal, axis));
  if (lean > DOUBLE_EPS && lean < TENTH_DEGREE)
    return intersectSurfWithCurveGeneric(cyl, arc, bounded, normalized, uvs, params, pnts, err);

  if (isFarFromCylinder(*arc, *cyl)) return CSR_DISJOINT;

  if (err) *err = ERR_FAILURE;
  // Seen from beside the arc, so that lines begin in its plane.
  cyl->getVecs(x, y, nullptr, nullptr);
  projectOnLine(arc->getCenter(), cyl->getCenter(), axis, centre);
  CylSurf const besideArc(&x.x, &y.x, &axis.x, &centre.x, cyl->getRadius());
  Plane const plane(normal, arc->getCenter());
  OwnerArr<GCurve> sections;
  if (intersectSurfaces(&besideArc, &plane, &sections, /*analyticOnly=*/true)) return CSR_FAILURE;
  for (int i = 0; i < sections.size(); ++i) {
    Arr<double> found;
    CompareSetResult const result =
        intersectCurves(arc, sections[i], bounded, /*withinBounds2=*/false, /*normalized1=*/false,
                        /*normalized2=*/false, &found, nullptr, nullptr);
    if (result == CSR_WHOLE_A || result == CSR_WHOLE_B || result == CSR_OVERLAP) {
      if (err) *err = ERR_SUCCESS;
      return CSR_WHOLE_A;
    }
    if (result != CSR_POINTS && result != CSR_DISJOINT)
      return A_FAIL(CSR_FAILURE, 5, "Intersection failure or unexpected intersection type.");
    for (double const param : found)
      if (hits.add(param)) return CSR_FAILURE;
  }
  if (err) *err = ERR_SUCCESS;
  return hits.getResult();
}

CompareSetResult intCylSurfWithEllipse(CylSurf const* cyl, GEllipse const* ellipse, bool bounded, bool normalized,
                                       Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts) {
  if (!cyl || !ellipse) return CSR_FAILURE;
  SurfaceCurveHits hits(*cyl, *ellipse, bounded, normalized, uvs, params, pnts);
  Conic const conic(*ellipse);
  if (conic.getSmallerRadius() <= DOUBLE_EPS || cyl->getRadius() <= DOUBLE_EPS)
    return A_FAIL(CSR_FAILURE, 5, "Singular ellipse.");
  XYZ x, y;
  cyl->getVecs(x, y, nullptr, nullptr);
  Ellipse2d const seen = conic.project(cyl->getCenter(), x, y);
  Ellipse2d const circle = {UV(0, 0), UV(cyl->getRadius(), 0), UV(0, cyl->getRadius())};
  EllipseContacts const contacts = findEllipseContacts(seen, circle, DOUBLE_EPS);
  if (contacts.coincide) return CSR_WHOLE_A;
  for (int i = 0; i < contacts.angles.size(); ++i) {
    double param = contacts.angles[i];
    ellipse->adjustParamForPeriodicities(&param);
    if (hits.add(param)) return CSR_FAILURE;
  }
  return hits.getResult();
}

CompareSetResult intCylSurfWithCylindricalHelix(CylSurf const* cyl, GCylindricalHelix const* helix, bool bounded,
                                                bool normalized, Arr<double[2]>* uvs, Arr<double>* params,
                                                Arr<double[3]>* pnts, Err* err) {
  if (err) *err = ERR_SUCCESS;
  if (!cyl || !helix) return A_FAIL(CSR_FAILURE, 8, "Invalid input for intCylSurfWithCylindricalHelix.");
  XYZ axis, base;
  helix->getVecs(nullptr, nullptr, axis, base);
  bool const isCoaxial =
      vecsAreParallelExact(axis, cyl->getAxis()) && linePntDist(base, cyl->getCenter(), cyl->getAxis()) < DOUBLE_EPS;
  if (!isCoaxial) return intersectSurfWithCurveGeneric(cyl, helix, bounded, normalized, uvs, params, pnts, err);
  SurfaceCurveHits const none(*cyl, *helix, bounded, normalized, uvs, params, pnts);
  return almostEqual(helix->getRadius(), cyl->getRadius()) ? CSR_WHOLE_A : none.getResult();
}
