// Planes with lines, circles and ellipses.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtil";

CompareSetResult intersectPlaneWithLine(Plane const* plane, GLine const* line, bool bounded, bool normalized,
                                        double* uv, double* param, double* pnt) {
  if (!plane || !line) return CSR_FAILURE;
  XYZ const normal = plane->getNorm();
  double const steepness = vecDot(normal, line->getVec());
  double const height = vecDot(normal, plane->getOrigin() - XYZ(line->getOrigin()));
  if (std::abs(steepness) <= DOUBLE_EPS) return std::abs(height) <= DOUBLE_EPS ? CSR_WHOLE_A : CSR_DISJOINT;

  double const crossing = height / steepness;
  if (bounded && !line->isParamWithin(crossing)) return CSR_DISJOINT;
  if (uv || pnt) {
    XYZ place;
    line->evaluate(false, crossing, place);
    if (uv && plane->projectPntToSurf(place, uv))
      return A_FAIL(CSR_FAILURE, 5, "projectPntToSurf failed in intersectPlaneWithLine");
    if (pnt) std::copy_n(&place.x, 3, pnt);
  }
  if (param) *param = normalized ? line->normalizeParam(crossing) : crossing;
  return CSR_POINTS;
}

CompareSetResult intPlaneWithConic(Plane const* plane, GCurve const* arcOrEllipse, bool bounded, bool normalized,
                                   Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts) {
  if (!plane || !arcOrEllipse) return CSR_FAILURE;
  SurfaceCurveHits hits(*plane, *arcOrEllipse, bounded, normalized, uvs, params, pnts);
  Conic const conic(*arcOrEllipse);
  XYZ const normal = plane->getNorm();
  if (vecsAreParallel(conic.getNormal(), normal))
    return planePntDist(conic.getCentre(), plane->getOrigin(), normal) <= DOUBLE_EPS ? CSR_WHOLE_A : CSR_DISJOINT;

  double crossings[2];
  int const count = conic.crossPlane(plane->getOrigin(), normal, crossings);
  for (int i = 0; i < count; ++i)
    if (hits.add(crossings[i]))
      return A_FAIL(CSR_FAILURE, 5, "projectPntToSurf failed in intPlaneWith%s.",
                    arcOrEllipse->curveType() == GCT_ARC ? "Circle" : "Ellipse");
  return hits.getResult();
}
