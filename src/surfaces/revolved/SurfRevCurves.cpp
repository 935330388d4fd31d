// Meridians and circles on surfaces of revolution, and the curves that they cut out or carry.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/parameters/IsolineCurve.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfRev";

Owner<GCurve> SurfRev::makeMeridian(double u) const {
  Owner<GCurve> curve = getProfileCurve_();
  XYZ radial, turning;
  getDirs(u, radial, turning);
  if (curve && curve->transform(Trf(radial, turning, m_zVec, m_center))) curve.reset();
  return curve;
}

Owner<GCurve> SurfRev::makeParallel(double v) const {
  double pnt[3], centre[3];
  m_pProfileCurve->evaluate(false, v, pnt);
  if (std::abs(pnt[0]) < DOUBLE_EPS) return nullptr;
  vecLinCom(1, m_center, pnt[2], m_zVec, centre);
  // Beyond a pole the profile is on the far side of the axis.
  double const side = pnt[0] < 0 ? -1 : 1;
  return Owner<GCurve>(new GArc(centre, std::abs(pnt[0]), getXDirProperty() * side, getYDirProperty() * side));
}

Err SurfRev::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                      bool, TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out || !m_pProfileCurve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::createIsoparametricCurve.");
  Owner<GCurve> curve = varyingIndex == 0 ? makeParallel(value) : makeMeridian(value);
  if (!curve) return varyingIndex == 0 ? ERR_SINGULAR : ERR_FAILURE;
  TrfParam toSurface;
  if (Err const err = orientIsoline(*curve, start, end, &toSurface)) return err;
  if (curve->isDegenerate(TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  *out = std::move(curve);
  if (origToFlipped) *origToFlipped = toSurface;
  if (exact) *exact = true;
  return ERR_SUCCESS;
}

Err SurfRev::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                          Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  clearProjection(uvs, params, isArc, projected);
  double ends[2];
  if (!m_pProfileCurve || !findStretchToProject(curve, range, ends) || (!uvs && (!projected || params || isArc)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::projectCurve.");
  if (ends[1] < ends[0]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inverted curve bounds");
  GArc const* const arc = dir ? nullptr : asCoaxialArc(*curve, DOUBLE_EPS);
  if (!arc) return Surface::projectCurve(curve, ends, dir, tols, uvs, params, isArc, projected);
  if (arc->getRadius() <= DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Degenerate arc passed to SurfRev::projectCurve.");

  // All its points have the same v, and u runs with its own parameter, forwards or backwards.
  double pnt[3], start[2], normal[3];
  arc->evaluate(false, ends[0], pnt);
  if (projectPntToSurf(pnt, start)) return ERR_FAILURE;
  arc->getVecs(nullptr, nullptr, normal, nullptr);
  double const span = std::copysign(ends[1] - ends[0], vecVolume(m_xVec, m_yVec, normal));
  Owner<GCurve> circle;
  int count = 0;
  if (createIsoparametricCurve(0, start[0], start[0] + span, start[1], &circle) ||
      circle->getNumTessPnts(TessellationTols(tols, TessEpsCntrl().getTessAngleTol()), &count))
    return ERR_FAILURE;
  for (int i = 0; i < count; ++i) {
    double const share = static_cast<double>(i) / (count - 1);
    if (uvs) uvs->append(UV(start[0] + share * span, start[1]));
    if (params) params->append(std::lerp(ends[0], ends[1], share));
  }
  if (isArc) *isArc = true;
  if (projected) *projected = std::move(circle);
  return ERR_SUCCESS;
}

namespace {

// The curve turned about the axis into the half-plane of the profile: (r, 0, z) for its point at the distance r.
class CrvInSurfRevXYZApproximator : public SplineApproximatorHelper {
 public:
  CrvInSurfRevXYZApproximator(GCurve const& curve, bool normalized, Trf const& toCanonical)
      : m_curve(curve), m_normalized(normalized), m_toCanonical(toCanonical) {}

  // Equal steps, and the place where the image may turn.
  void setSamples(double start, double end, int count, double turn) {
    for (int i = 0; i < count; ++i) m_InitParamSet.append(std::lerp(start, end, static_cast<double>(i) / (count - 1)));
    auto const next = std::lower_bound(m_InitParamSet.begin(), m_InitParamSet.end(), turn);
    if (next == m_InitParamSet.begin() || next == m_InitParamSet.end()) return;
    if (turn > *(next - 1) + DOUBLE_EPS && turn < *next - DOUBLE_EPS)
      m_InitParamSet.insert(static_cast<int>(next - m_InitParamSet.begin()), turn);
  }

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    double P[3], D1[3];
    double radius = evaluateInFrame(t, P, D1);
    if (pnt) {
      pnt[0] = radius;
      pnt[1] = 0;
      pnt[2] = P[2];
    }
    if (!deriv) return ERR_SUCCESS;
    // On the axis the radius has derivatives to either side only. At an end it is the one from inside.
    bool const isEnd = t - m_InitParamSet.front() <= DOUBLE_EPS || m_InitParamSet.back() - t <= DOUBLE_EPS;
    if (radius < DOUBLE_EPS && isEnd) {
      double const step = 1.01 * DOUBLE_EPS / std::clamp(vecLength(D1), 0.1, 1.0);
      radius = evaluateInFrame(t - m_InitParamSet.front() <= DOUBLE_EPS ? t + step : t - step, P, D1);
    }
    deriv[0] = (D1[0] * P[0] + D1[1] * P[1]) / std::max(radius, DOUBLE_EPS);
    deriv[1] = 0;
    deriv[2] = D1[2];
    return ERR_SUCCESS;
  }

 private:
  double evaluateInFrame(double t, double* pnt, double* deriv) const {
    m_curve.evaluate(m_normalized, t, pnt, deriv);
    m_toCanonical.transformPoint(pnt);
    m_toCanonical.transformVector(deriv);
    return std::hypot(pnt[0], pnt[1]);
  }

  GCurve const& m_curve;
  bool m_normalized;
  Trf m_toCanonical;
};

}

// How far a profile leads from the centre of its surface.
static Err findReach(GCurve const& profile, double* reach) {
  int count = 0;
  if (profile.getNumTessPnts(TessellationTols(TessEpsCntrl()), &count) || count < 2) return ERR_FAILURE;
  double farthestSqr = 0;
  for (int i = 0; i < count; ++i) {
    XYZ pnt;
    profile.evaluate(true, static_cast<double>(i) / (count - 1), pnt);
    farthestSqr = std::max(farthestSqr, vecDot(pnt, pnt));
  }
  *reach = std::sqrt(farthestSqr + DOUBLE_EPS);
  return ERR_SUCCESS;
}

// The image has the normalised parameter of a bounded curve, and the raw one of an unbounded line, which counts as far as
// the surface reaches from its centre.
GCurve* SurfRev::projectCrvInSurfRevXYZ(GCurve const* crv) const {
  Trf toCanonical;
  bool const isLine = crv && crv->isKindOf(GLine::s_GetARunTimeClass());
  if (!crv || !m_pProfileCurve || (!crv->isBound() && !isLine) || getTrfToCanonical(&toCanonical))
    return A_FAIL(nullptr, 8, "Error initializing CrvInSurfRevXYZApproximator.");
  double turn = 0.5, window[2] = {0, 1};
  if (isLine) {
    GLine const axis(false, m_center, m_zVec);
    if (lineXline(static_cast<GLine const*>(crv), &axis, &turn, nullptr))
      (void)crv->projectPoint(m_center, nullptr, &turn);
    if (crv->isBound()) turn = crv->normalizeParam(turn);
  } else {
    (void)crv->projectPoint(m_center, nullptr, &turn, true);
  }
  if (!crv->isBound()) {
    // Every point of the line that the surface reaches lies this near the one next to the centre.
    double middle = 0, reach = 0;
    (void)crv->projectPoint(m_center, nullptr, &middle);
    if (findReach(*m_pProfileCurve, &reach)) return nullptr;
    window[0] = middle - reach;
    window[1] = middle + reach;
  }

  int count = 3;
  if (crv->getNumTessPnts(TessellationTols(TessEpsCntrl().getVertexEps()), &count)) {
    A_WARN(8, "getNumTessPnts failed: using an arbitrary number of points.");
    count = 3;
  }
  CrvInSurfRevXYZApproximator approximator(*crv, crv->isBound(), toCanonical);
  approximator.setSamples(window[0], window[1], 2 * count, turn);
  Owner<GHermiteSpline> spline(new GHermiteSpline);
  return spline->approximateFcn(approximator) ? nullptr : spline.release();
}

bool SurfRev::addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& dirs) const {
  if (!plane || !m_pProfileCurve || m_pProfileCurve->curveType() == GCT_LINE) return false;
  XYZ const normal = plane->getNorm();
  if (vecsAreParallel(normal, m_zVec)) return false;

  // Where the axis pierces the plane between the heights of the profile's ends, the section runs round the axis.
  double const dist = vecDot(plane->getOrigin() - getCenter(), normal), slope = vecDot(normal, m_zVec);
  double ends[2][3];
  m_pProfileCurve->getEnds(ends[0], ends[1]);
  if (!vecsAreOrthogonal(normal, m_zVec)) {
    double const height = dist / slope;
    if (height > std::min(ends[0][2], ends[1][2]) + DOUBLE_EPS &&
        height < std::max(ends[0][2], ends[1][2]) - DOUBLE_EPS)
      return false;
  }

  // Within the tolerance the plane is perpendicular to the axis or holds it.
  double const vertexEps = TessEpsCntrl().getVertexEps(), lean = (normal - getAxis() * slope).length();
  if (lean * std::max(std::abs(dist), 1.0) < vertexEps ||
      (std::abs(dist) < vertexEps && vecsAreOrthogonal(normal, m_zVec)))
    return false;
  uvs.clear();
  dirs.clear();
  // The meridian that faces the plane, else the one opposite: which of them a section meets depends on where the centre lies.
  XYZ const towards = dist < 0 ? -normal : normal;
  double const facing = std::atan2(vecDot(towards, m_yVec), vecDot(towards, m_xVec));
  for (double const u : {facing, facing + PI}) {
    Owner<GCurve> const meridian = makeMeridian(u);
    if (!meridian) return false;
    Arr<double> params;
    Err err = ERR_SUCCESS;
    if (intersectSurfWithCurve(plane, meridian.get(), /*bounded=*/true, /*normalized=*/false, nullptr, &params, nullptr,
                               &err) != CSR_POINTS ||
        err) {
      continue;
    }
    for (double const v : params) {
      double uv[2] = {u, v}, surfaceNormal[3], dir[3], uvDir[2];
      if (isSingularPoint(uv)) continue;
      evaluate(uv, nullptr, nullptr, nullptr, surfaceNormal);
      if (vecCrossUnit(normal, surfaceNormal, dir)) continue;
      if (projectVec(uv, dir, uvDir)) return false;
      adjustUVForPeriodicities(uv, uv);
      uvs.append(uv);
      dirs.append(uvDir);
    }
    if (!uvs.empty()) return true;
  }
  return false;
}
