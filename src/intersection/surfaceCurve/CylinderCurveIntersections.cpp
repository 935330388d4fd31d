// Cylinders with lines, circles, ellipses and helices. Seen along the axis, the cylinder is a circle.
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"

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

CompareSetResult intCylSurfWithConic(CylSurf const* cyl, GCurve const* arcOrEllipse, bool bounded, bool normalized,
                                     Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts) {
  if (!cyl || !arcOrEllipse) return CSR_FAILURE;
  SurfaceCurveHits hits(*cyl, *arcOrEllipse, bounded, normalized, uvs, params, pnts);
  Conic const conic(*arcOrEllipse);
  if (conic.getSmallerRadius() <= DOUBLE_EPS || cyl->getRadius() <= DOUBLE_EPS)
    return A_FAIL(CSR_FAILURE, 5, "Singular ellipse.");
  XYZ x, y;
  cyl->getVecs(x, y, nullptr, nullptr);
  Ellipse2d const seen = conic.project(cyl->getCenter(), x, y);
  Ellipse2d const circle = {UV(0, 0), UV(cyl->getRadius(), 0), UV(0, cyl->getRadius())};
  // A slanted circle meets the section of its plane as any two curves in a plane meet, within the vertex tolerance.
  bool const isSlantedCircle =
      arcOrEllipse->curveType() == GCT_ARC && !vecsAreParallel(conic.getNormal(), cyl->getAxis());
  double const tol = isSlantedCircle ? TessEpsCntrl().getVertexEps() : DOUBLE_EPS;
  EllipseContacts const contacts = findEllipseContacts(seen, circle, tol);
  if (contacts.coincide) return CSR_WHOLE_A;
  for (int i = 0; i < contacts.angles.size(); ++i) {
    double param = contacts.angles[i];
    arcOrEllipse->adjustParamForPeriodicities(&param);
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
