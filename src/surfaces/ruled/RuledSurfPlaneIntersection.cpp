// Where planes cut ruled surfaces, and how they leave a singular point of them.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

// The plane runs along the rulings: it holds those that start where it cuts the first profile.
Err findRulingsInPlane(RuledSurf const& surface, Plane const& plane, double const* dir, OwnerArr<GCurve>* curves) {
  GCurve const* const profile = surface.getProfileCurve(0);
  if (!profile) return ERR_NOT_APPLICABLE;
  Arr<double[3]> pnts;
  Err err = ERR_SUCCESS;
  CompareSetResult const result =
      intersectSurfWithCurve(&plane, profile, /*bounded=*/true, /*normalized=*/false, nullptr, nullptr, &pnts, &err);
  if (result == CSR_FAILURE || err) return ERR_FAILURE;
  for (auto const& pnt : pnts) curves->append(Owner<GCurve>(new GLine(/*bounded=*/false, pnt, dir)));
  return ERR_SUCCESS;
}

// Whether both profiles are straight, or both flat, and the first runs parallel to the plane.
Err checkProfilesAlongPlane(RuledSurf const& surface, Plane const& plane) {
  AffineSpan spans[2];
  for (int i = 0; i < 2; ++i)
    if (surface.getProfileCurve(i)->findAffineSpan(&spans[i])) return ERR_FAILURE;
  int const dimension = spans[0].dimension();
  if (dimension == 0 || spans[1].dimension() == 0) return ERR_SINGULAR;
  if (dimension > 2 || spans[1].dimension() != dimension) return ERR_NOT_APPLICABLE;
  for (int i = 0; i < dimension; ++i)
    if (!vecsAreOrthogonal(spans[0][i], plane.getNorm())) return ERR_NOT_APPLICABLE;
  return ERR_SUCCESS;
}

// Where all rulings have one direction. ERR_NOT_APPLICABLE: the section has no closed form.
Err intersectExtrudedRuledSurfWithPlane(RuledSurf const& surface, Plane const& plane, OwnerArr<GCurve>* curves) {
  Envelope env;
  if (surface.getEnvelope(&env))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectExtrudedRuledSurfWithPlane.");
  bool areParallel = false, areTranslates = false;
  double dir[3], translation[3], start[3];
  if (surface.rulingsAreParallel(&areParallel, dir, &areTranslates, translation)) return ERR_FAILURE;
  if (!areParallel) return ERR_NOT_APPLICABLE;
  if (vecsAreOrthogonal(dir, plane.getNorm())) return findRulingsInPlane(surface, plane, dir, curves);

  GCurve const *const curve1 = surface.getProfileCurve(0), *const curve2 = surface.getProfileCurve(1);
  if (!curve1 || !curve2) return ERR_NOT_APPLICABLE;
  if (!areTranslates && curvesAreParallel(curve1, curve2, &areTranslates, translation, /*bounded=*/true))
    return ERR_FAILURE;
  if (!areTranslates) return ERR_NOT_APPLICABLE;
  if (vecIsNull(translation, TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  double const rise = vecDot(translation, plane.getNorm());
  if (!vecsAreParallel(translation, dir) || std::abs(rise) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectExtrudedRuledSurfWithPlane.");
  if (Err const err = checkProfilesAlongPlane(surface, plane)) return err;

  surface.evaluate(UV(), start);
  double const v = vecDot(XYZ(plane.getOrigin()) - XYZ(start), plane.getNorm()) / rise;
  Owner<GCurve> section;
  if (surface.createIsoparametricCurve(/*varyingIndex=*/0, env[0][0], env[1][0], v, &section))
    return A_FAIL(ERR_FAILURE, 5, "Cannot create an isoparametric curve.");
  curves->append(std::move(section));
  return ERR_SUCCESS;
}

}

Err RuledSurf::intersectWithPlane(Plane const* plane, OwnerArr<GCurve>* curves, bool analyticOnly) const {
  if (curves) curves->clear();
  if (!plane || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::intersectWithPlane.");
  if (!intersectExtrudedRuledSurfWithPlane(*this, *plane, curves)) return ERR_SUCCESS;
  curves->clear();
  return analyticOnly ? ERR_FAILURE : intersectFaceWithPlane(*plane, curves);
}

Err RuledSurf::intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const {
  if (out) out->clear();
  if (!uv || !plane || !out || (isPoint(0) && isPoint(1)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input to RuledSurf::intersectTangentConeWithPlane.");
  if (!isSingularPoint(uv)) return Surface::intersectTangentConeWithPlane(uv, plane, out);
  Arr<UV> starts;
  UV dir;
  if (Err const err = isPoint(0) || isPoint(1) ? findRulingsFromApex(*plane, &starts, &dir)
                                               : findWayFromCommonEnd(uv[0], *plane, &starts, &dir))
    return err;
  if (starts.empty()) return ERR_SUCCESS;

  double pnt[3], planeUV[2], dist = 0;
  evaluate(uv, pnt);
  if (plane->projectPntToSurf(pnt, planeUV, &dist)) return ERR_FAILURE;
  if (dist >= TessEpsCntrl().getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for RuledSurf::intersectTangentConeWithPlane - plane does not pass through the ruled "
                  "surface's singular point.");
  for (UV& start : starts) {
    double tangent[3], planeDir[2];
    if (evaluateVec(start, dir, tangent) || plane->projectVec(planeUV, tangent, planeDir)) {
      out->clear();
      return ERR_FAILURE;
    }
    adjustUVForPeriodicities(start, start);
    out->extend().set(EdgePnt(start, planeUV), dir, planeDir);
  }
  return ERR_SUCCESS;
}

// The tangent cone is the surface itself: the plane holds the rulings that end where it cuts the other profile.
Err RuledSurf::findRulingsFromApex(Plane const& plane, Arr<UV>* starts, UV* dir) const {
  int const apex = isPoint(0) ? 0 : 1;
  Arr<double> params;
  Err err = ERR_SUCCESS;
  CompareSetResult const result = intersectSurfWithCurve(&plane, curveAt(1 - apex), /*bounded=*/true,
                                                         /*normalized=*/true, nullptr, &params, nullptr, &err);
  if (result == CSR_WHOLE_A) return ERR_SINGULAR;
  if (err || (result != CSR_DISJOINT && result != CSR_POINTS)) return ERR_FAILURE;
  for (double const u : params) starts->append(UV(u, apex));
  *dir = UV(0, apex == 0 ? 1 : -1);
  return ERR_SUCCESS;
}

// Where both profiles start, or end, in one point, each ruling has shrunk to it, and (1 - v) C1' + v C2' leads away.
Err RuledSurf::findWayFromCommonEnd(double u, Plane const& plane, Arr<UV>* starts, UV* dir) const {
  bool const atStart = almostEqual(u, 0);
  if (!atStart && !almostEqual(u, 1))
    return A_FAIL(ERR_FAILURE, 8,
                  "Invalid ruled surface (interior singularity) in RuledSurf::intersectTangentConeWithPlane.");
  double pnts[2][3], slopes[2];
  for (int i = 0; i < 2; ++i) {
    if (!curveAt(i)->isBound()) return A_FAIL(ERR_FAILURE, 8, "Invalid ruled surface: unbounded profile curve(s).");
    if (curveAt(i)->getEndParam(1) - curveAt(i)->getEndParam(0) <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 8, "Invalid ruled surface: degenerate parameter range for profile curve(s).");
    double D1[3];
    curveAt(i)->evaluate(/*normalized=*/true, u, pnts[i], D1);
    slopes[i] = vecDot(plane.getNorm(), D1);
  }
  if (vecDist(pnts[0], pnts[1]) > TessEpsCntrl().getVertexEps() || std::abs(slopes[0] - slopes[1]) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity in RuledSurf::intersectTangentConeWithPlane.");
  starts->append(UV(u, slopes[0] / (slopes[0] - slopes[1])));
  *dir = UV(atStart ? 1 : -1, 0);
  return ERR_SUCCESS;
}
