// Lines and curves drawn in the parameter plane as the curves that they trace in space.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "Surface";

namespace {

class ParametricCurveTo3DCurveApproximatorHelper : public SplineApproximatorHelper {
 public:
  ParametricCurveTo3DCurveApproximatorHelper(Surface const* surface, GCurve const* uvCurve, bool normalized)
      : m_surface(surface), m_uvCurve(uvCurve), m_normalized(normalized) {}

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    double uv[3], uvDir[3], D1[2][3];
    m_uvCurve->evaluate(m_normalized, t, uv, deriv ? uvDir : nullptr);
    m_surface->evaluate(uv, pnt, deriv ? D1 : nullptr);
    if (deriv) vecLinCom(uvDir[0], D1[0], uvDir[1], D1[1], deriv);
    return ERR_SUCCESS;
  }

  Err checkFcn(double t, double const* pnt, double const*, bool* bad) override {
    double exact[3];
    (void)evaluateFcn(t, exact, nullptr);
    *bad = vecDist(exact, pnt) > m_tessEpsCntrl.getVertexEps();
    return ERR_SUCCESS;
  }

 private:
  Surface const* m_surface;
  GCurve const* m_uvCurve;
  bool m_normalized;
};

// The range is that of the result's parameter, normalised on the curve when the flag says so.
Err fitImage(Surface const& surface, GCurve const& uvCurve, bool normalized, double const* range, Owner<GCurve>* out) {
  ParametricCurveTo3DCurveApproximatorHelper approximator(&surface, &uvCurve, normalized);
  for (int i = 0; i < 2; ++i) approximator.m_InitParamSet.append(range[i]);
  Owner<GHermiteSpline> spline(new GHermiteSpline(-1));
  if (spline->approximateFcn(approximator)) return ERR_FAILURE;
  *out = std::move(spline);
  return ERR_SUCCESS;
}

Err convertLine(Surface const& surface, GCurve const& uvLine, Owner<GCurve>* out, bool exactOnly) {
  double a[3], b[3];
  uvLine.evaluate(true, 0, a);
  uvLine.evaluate(true, 1, b);
  double const du = b[0] - a[0], dv = b[1] - a[1];
  if (std::abs(du) > std::abs(dv)) {
    double const slope = dv / du;
    return surface.createLinearParametricCurve(0, a[0], b[0], -slope, 1, a[0] * slope - a[1], out, exactOnly);
  }
  double const slope = du / dv;
  return surface.createLinearParametricCurve(1, a[1], b[1], 1, -slope, a[1] * slope - a[0], out, exactOnly);
}

Err moveIntoPlane(Surface const& surface, GCurve const& uvCurve, Owner<GCurve>* out) {
  auto const* const plane = surfaceCast<Plane>(&surface);
  if (!plane) return A_FAIL(ERR_FAILURE, 5, "Invalid plane");
  double x[3], y[3], normal[3], origin[3];
  plane->getVecs(x, y, normal, origin);
  Owner<GCurve> curve = uvCurve.copy();
  if (!curve) return A_FAIL(ERR_FAILURE, 5, "Invalid curve copy");
  if (curve->transform(Trf(x, y, normal, origin))) return ERR_FAILURE;
  *out = std::move(curve);
  return ERR_SUCCESS;
}

}

Err Surface::convertParametricCurveTo3DCurve(GCurve const* uvCurve, Owner<GCurve>* out, bool exactOnly) const {
  if (out) out->reset();
  if (!uvCurve || !uvCurve->isBound() || uvCurve->isDegenerate(DOUBLE_EPS) || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (uvCurve->curveType() == GCT_LINE) return convertLine(*this, *uvCurve, out, exactOnly);
  if (surfaceType() == SURF_TYPE_PLANE) return moveIntoPlane(*this, *uvCurve, out);
  if (exactOnly) return ERR_FAILURE;

  double range[2];
  if (uvCurve->getGeomParamRange(range)) return ERR_FAILURE;
  return fitImage(*this, *uvCurve, false, range, out);
}

Err Surface::createLinearParametricCurve(int varyingIndex, double s0, double s1, double a, double b, double c,
                                         Owner<GCurve>* out, bool exactOnly) const {
  if (out) out->reset();
  bool const vIsFixed = std::abs(a) <= DOUBLE_EPS, uIsFixed = std::abs(b) <= DOUBLE_EPS;
  if (!out || (vIsFixed && uIsFixed) || (vIsFixed && varyingIndex == 1) || (uIsFixed && varyingIndex == 0))
    return ERR_FAILURE;
  if (vIsFixed || uIsFixed)
    return createIsoparametricCurve(varyingIndex, s0, s1, vIsFixed ? -c / b : -c / a, out, exactOnly);

  auto const pointAt = [&](double s) { return varyingIndex == 0 ? UV(s, -(a * s + c) / b) : UV(-(b * s + c) / a, s); };
  UV const uv0 = pointAt(s0), uv1 = pointAt(s1);
  if (surfaceType() == SURF_TYPE_PLANE) {
    double P0[3], P1[3];
    evaluate(uv0, P0);
    evaluate(uv1, P1);
    out->reset(new GLine(P0, P1));
    return ERR_SUCCESS;
  }
  if (exactOnly) return ERR_FAILURE;

  GLine const segment(XYZ(uv0.u, uv0.v, 0), XYZ(uv1.u, uv1.v, 0));
  double const range[2] = {0, 1};
  return fitImage(*this, segment, true, range, out);
}
