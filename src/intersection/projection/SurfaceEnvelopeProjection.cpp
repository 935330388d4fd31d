#include "intersection/projection/SurfaceEnvelopeProjection.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

XYZ getPoint(Surface const& surface, UV const& uv) {
  XYZ P;
  surface.evaluate(uv, P);
  return P;
}

// Along the normal, so that a point of the curve comes to lie in the plane.
Err moveIntoPlane(XYZ const& pnt, Plane const& plane, GCurve* curve) {
  double height[3];
  vecDecompose(pnt - plane.getOrigin(), plane.getNorm(), height);
  return curve->move(-XYZ(height));
}

Err projectCorners(Surface const& surface, Plane const& plane, Envelope const& env, Owner<GCurve>* curve) {
  curve->reset(new GLine(plane.projectPntToPlane(getPoint(surface, env[0])),
                         plane.projectPntToPlane(getPoint(surface, env[1]))));
  return ERR_SUCCESS;
}

Err projectArc(AxialSurface const& surface, double radius, Plane const& plane, Envelope const& env,
               Owner<GCurve>* curve) {
  XYZ x, y;
  surface.getVecs(x, y, nullptr, nullptr);
  double const range[2] = {env[0][0], env[1][0]};
  curve->reset(new GArc(plane.projectPntToPlane(surface.getCenter()), radius, x, y, range));
  return ERR_SUCCESS;
}

Err projectRuledSurf(RuledSurf const& ruled, Plane const& plane, Envelope const& env, Owner<GCurve>* curve) {
  auto const isStraight = [&](int i) {
    GCurve const* const profile = ruled.getProfileCurve(i);
    return !profile || profile->curveType() == GCT_LINE;
  };
  if (isStraight(0) && isStraight(1)) return projectCorners(ruled, plane, env, curve);
  double D1[2][3];
  ruled.evaluate(UV(0, 0), nullptr, D1);
  if (!vecsAreParallel(D1[1], plane.getNorm()))
    return A_FAIL(ERR_FAILURE, 5, "Unhandled case of projectSurfEnvToCurve: rulings are not perpendicular to plane");

  GCurve const* const first = ruled.getProfileCurve(0);
  *curve = (first ? first : ruled.getProfileCurve(1))->copy();
  double const range[2] = {(*curve)->rawParam(env[0][0]), (*curve)->rawParam(env[1][0])};
  if (range[1] < range[0]) return A_FAIL(ERR_FAILURE, 5, "Inverted curve parameters in projectSurfEnvToCurve.");
  (*curve)->boundCurve(range);
  XYZ start;
  (*curve)->getEnd(0, start);
  return moveIntoPlane(start, plane, curve->get());
}

Err projectHermiteSurf(HermiteSurf const& surface, Plane const& plane, Envelope const& env, Owner<GCurve>* curve) {
  XYZ const corner = getPoint(surface, env[0]), normal = plane.getNorm();
  bool const uIsUpright = vecsAreParallel(getPoint(surface, UV(env[1][0], env[0][1])) - corner, normal);
  bool const vIsUpright = vecsAreParallel(getPoint(surface, UV(env[0][0], env[1][1])) - corner, normal);
  if (uIsUpright == vIsUpright) return A_FAIL(ERR_FAILURE, 5, "Unhandled case of parallelism for HermiteSurf.");

  int const varying = uIsUpright ? 1 : 0;
  Owner<GCurve> isoline;
  if (surface.createIsoparametricCurve(varying, env[0][varying], env[1][varying], env[0][1 - varying], &isoline) ||
      !isoline)
    return A_FAIL(ERR_FAILURE, 5, "Cannot create an isoparametric curve for a Hermite surface.");
  if (Err const err = moveIntoPlane(corner, plane, isoline.get())) return err;
  if (isoline->isKindOf(GHermiteSpline::s_GetARunTimeClass()))
    if (Owner<GLine> line = static_cast<GHermiteSpline const&>(*isoline).convertToLine()) isoline = std::move(line);
  *curve = std::move(isoline);
  return ERR_SUCCESS;
}

}

Err projectSurfEnvToCurve(Surface const* pSurf, Plane const* pPlane, Owner<GCurve>* pCurve, Envelope const* pEnvelope) {
  if (pCurve) pCurve->reset();
  if (!pSurf || !pPlane || !pCurve || (pEnvelope && !pEnvelope->isSet()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectSurfEnvToCurve.");
  if (!pSurf->isParallelToVec(pPlane->getNorm())) return ERR_BAD_ARGUMENTS;
  Envelope env;
  if (pEnvelope)
    env = *pEnvelope;
  else if (pSurf->getEnvelope(&env))
    return ERR_FAILURE;

  if (surfaceCast<Plane>(pSurf)) return projectCorners(*pSurf, *pPlane, env, pCurve);
  if (auto const* ruled = surfaceCast<RuledSurf>(pSurf)) return projectRuledSurf(*ruled, *pPlane, env, pCurve);
  if (auto const* cyl = surfaceCast<CylSurf>(pSurf)) return projectArc(*cyl, cyl->getRadius(), *pPlane, env, pCurve);
  if (auto const* surf = surfaceCast<SurfRev>(pSurf))
    return projectArc(*surf, surf->evaluateRadius(env[0][1]), *pPlane, env, pCurve);
  if (auto const* surf = surfaceCast<HermiteSurf>(pSurf)) return projectHermiteSurf(*surf, *pPlane, env, pCurve);
  return A_FAIL(ERR_FAILURE, 5, "projectSurfEnvToCurve not yet implemented for input surface type.");
}
