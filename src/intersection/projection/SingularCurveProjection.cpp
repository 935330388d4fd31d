// Where a curve ends at a singular point of a surface, one parameter of its projection is free there: it is the one along
// which the curve leaves.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "intersection/IsNearlyNull.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/AxialSurface.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtilInternal";

namespace {

// The line from an apex along a direction, and where it meets the curve that the rulings lead to. False: not just once. A
// second point behind the apex, as half domes have it, doesn't count.
bool findRulingParam(double const* apex, double const* dir, GCurve const& curve, bool normalized, double* param,
                     double* pnt) {
  GLine const ruling(false, apex, dir);
  Arr<double> distances, params;
  Arr<double[3]> pnts;
  if (intersectCurves(&ruling, &curve, /*withinBounds1=*/false, /*withinBounds2=*/true, /*normalized1=*/false,
                      normalized, &distances, &params, &pnts) != CSR_POINTS)
    return false;
  int found = 0;
  if (params.size() == 2 && (distances[0] > 0) != (distances[1] > 0))
    found = distances[0] > 0 ? 0 : 1;
  else if (params.size() != 1)
    return false;
  *param = params[found];
  vecScale(pnts[found], 1, pnt);
  return true;
}

Err findAxialU(AxialSurface const& surface, double const* dir, double const* dir2, double* u) {
  double x[3], y[3];
  surface.getVecs(x, y, nullptr, nullptr);
  for (double const* way : {dir, dir2}) {
    double const alongX = vecDot(way, x), alongY = vecDot(way, y);
    if (std::abs(alongX) <= DOUBLE_EPS && std::abs(alongY) <= DOUBLE_EPS) continue;
    *u = intoTurn(std::atan2(alongY, alongX));
    return ERR_SUCCESS;
  }
  return ERR_SINGULAR;
}

Err findRuledU(RuledSurf const& surface, double const* crvPnt, double const* dir, double tol, double* u) {
  GCurve const* const profiles[2] = {surface.getProfileCurve(0), surface.getProfileCurve(1)};
  if ((profiles[0] != nullptr) == (profiles[1] != nullptr))
    return A_FAIL(ERR_SINGULAR, 5, "Expected a ruled surface with only one degenerate profile curve.");
  int const pointIdx = profiles[0] ? 1 : 0;
  GCurve const& profile = *profiles[1 - pointIdx];
  double vertex[3], pnt[3], ahead[3];
  if (surface.getProfilePoint(pointIdx, vertex) || vecDist(vertex, crvPnt) > tol)
    return A_FAIL(ERR_SINGULAR, 5, "The input point doesn't lie at the vertex of the ruled surface.");
  if (!profile.isBound()) return A_FAIL(ERR_FAILURE, 5, "Profile curve of the ruled surface is null or unbounded!");
  if (!findRulingParam(vertex, dir, profile, true, u, pnt))
    return A_FAIL(ERR_SINGULAR, 5, "The vector being projected doesn't point along a ruling of the ruled surface.");
  vecSub(pnt, vertex, ahead);
  if (vecDot(ahead, dir) < DOUBLE_EPS)
    return A_FAIL(ERR_SINGULAR, 5,
                  "The vector being projected points along a ruling, but doesn't point to the non-degenerate profile "
                  "of the ruled surface.");
  return ERR_SUCCESS;
}

Err adjustOnHermiteSurf(HermiteSurf const& surface, double const* Su, double const* Sv, double const* uv,
                        double const* crvPnt, double const* dir, double tol, double* adjustedUV) {
  bool const collapses[2] = {isNearlyNull(Su), isNearlyNull(Sv)};
  if (collapses[0] == collapses[1])
    return A_FAIL(ERR_UNSUPPORTED, 5,
                  "adjustSurfSingularCrvProjectionUV doesn't handle complex singularities on Hermite surfaces.");
  int const free = collapses[0] ? 0 : 1;
  int const sense = vecsAreParallel(free == 0 ? Sv : Su, dir);

  XYZ apex;
  Owner<GHermiteSpline> generator;
  int generatorDir = 0;
  TrfParam trf;
  bool isAtStart = true;
  Err const err =
      surface.computeTangentConeGeneratorAtSingularPnt(uv, &apex, &generator, &generatorDir, &trf, &isAtStart);
  // Against the ruling at uv another one may leave the apex.
  if (sense != 0 && (err || sense == (isAtStart ? 1 : -1))) return ERR_SUCCESS;
  if (err || !generator) return ERR_FAILURE;
  if (generatorDir != free)
    return A_FAIL(ERR_FAILURE, 8, "Inconsistent singularCoordIdx in adjustSurfSingularCrvProjectionUV");
  if (vecDist(apex, crvPnt) > tol)
    return A_FAIL(ERR_FAILURE, 8,
                  "Unexpected: crvPnt is not at the singular point in adjustSurfSingularCrvProjectionUV.");
  double param = 0, pnt[3];
  if (!findRulingParam(apex, dir, *generator, false, &param, pnt)) return ERR_FAILURE;
  adjustedUV[free] = trf.transformPoint(param);
  return ERR_SUCCESS;
}

}

Err adjustSurfSingularCrvProjectionUV(Surface const* surface, double const* Su, double const* Sv, double const* uv,
                                      double const* crvPnt, double const* dir, double const* dir2, double* adjustedUV) {
  if (!surface || !Su || !Sv || !uv || !crvPnt || !dir || !dir2 || !adjustedUV)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid inputs.");
  std::copy(uv, uv + 2, adjustedUV);
  double const tol = TessEpsCntrl().getVertexEps();
  double u = 0;
  Err err = ERR_SUCCESS;
  switch (surface->surfaceType()) {
    case SURF_TYPE_CONESURF:
    case SURF_TYPE_SURFREV: {
      auto const* axial = dynamic_cast<AxialSurface const*>(surface);
      if (!axial) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistency between surfaceType() and downcast.");
      err = findAxialU(*axial, dir, dir2, &u);
      break;
    }
    case SURF_TYPE_RULEDSURF:
      if (!surface->isKindOf(RuledSurf::s_GetARunTimeClass()))
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistency between surfaceType() and downcast.");
      err = findRuledU(static_cast<RuledSurf const&>(*surface), crvPnt, dir, tol, &u);
      break;
    case SURF_TYPE_HERMITESURF:
      if (!surface->isKindOf(HermiteSurf::s_GetARunTimeClass()))
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistency between surfaceType() and downcast.");
      return adjustOnHermiteSurf(static_cast<HermiteSurf const&>(*surface), Su, Sv, uv, crvPnt, dir, tol, adjustedUV);
    default:
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unexpected surface type for adjustSurfSingularCrvProjectionUV.");
  }
  if (err) return err;
  adjustedUV[0] = u;
  surface->adjustUVForPeriodicities(adjustedUV, adjustedUV);
  return ERR_SUCCESS;
}
