#include "surfaces/parameters/SurfCoordinateTrf.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

static char const A_SOURCE[] = "SurfParamTrf";

A_CLASS_NO_FACTORY(SurfCoordinateTrf)
A_CLASS_NO_FACTORY(SurfCoordinateTrfAffine)
A_CLASS_NO_FACTORY(SurfCoordinateTrfEvalThenInvert)

namespace {

void getRange(GCurve const& curve, bool normalized, double* range) {
  range[0] = 0;
  range[1] = 1;
  if (!normalized) curve.getEndParams(range);
}

}

Owner<SurfCoordinateTrf> SurfCoordinateTrf::create(TrfParam const& trfParam) {
  if (!(std::abs(trfParam.m_scale) > DOUBLE_EPS))
    return A_FAIL(nullptr, 8, "Invalid input for SurfCoordinateTrf::create.");
  return Owner<SurfCoordinateTrf>(new SurfCoordinateTrfAffine(&trfParam));
}

Owner<SurfCoordinateTrf> SurfCoordinateTrf::createIdentity() { return create(TrfParam()); }

Owner<SurfCoordinateTrf> SurfCoordinateTrf::create(GCurve const& source, bool sourceNormalized, GCurve const& target,
                                                   bool targetNormalized, TessEpsCntrl const& tol) {
  if (!source.isBound() || !target.isBound()) return A_FAIL(nullptr, 8, "Invalid input for SurfCoordinateTrf::create.");
  if (!isCurveLinearForSurfCoordinateTrf(&source) || !isCurveLinearForSurfCoordinateTrf(&target)) {
    bool ok = false;
    Owner<SurfCoordinateTrf> result(
        new SurfCoordinateTrfEvalThenInvert(&source, sourceNormalized, &target, targetNormalized, tol, &ok));
    if (!ok) return nullptr;
    return result;
  }
  double from[2], to[2];
  getRange(source, sourceNormalized, from);
  getRange(target, targetNormalized, to);
  if (from[1] - from[0] <= DOUBLE_EPS || to[1] - to[0] <= DOUBLE_EPS)
    return A_FAIL(nullptr, 8, "Invalid input for SurfCoordinateTrf::create - degenerate curve bounds.");
  double const scale = (to[1] - to[0]) / (from[1] - from[0]);
  if (std::abs(scale) <= DOUBLE_EPS)
    return A_FAIL(nullptr, 5, "SurfCoordinateTrf::create: the input defines a singular transform.");
  return create(TrfParam(scale, to[0] - scale * from[0]));
}

SurfCoordinateTrfAffine::SurfCoordinateTrfAffine(TrfParam const* map) {
  m_isValid = map && std::abs(map->m_scale) > DOUBLE_EPS;
  if (m_isValid)
    m_map = *map;
  else
    A_WARN(8, "Invalid input for SurfCoordinateTrfAffine constructor.");
}

Owner<SurfCoordinateTrf> SurfCoordinateTrfAffine::copy() const {
  return Owner<SurfCoordinateTrf>(new SurfCoordinateTrfAffine(&m_map));
}

Err SurfCoordinateTrfAffine::transformSurfCoord(double s, double* t) const {
  if (t) *t = 0;
  if (!m_isValid || !t)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfCoordinateTrfAffine::transformSurfCoord.");
  *t = m_map.transformPoint(s);
  return ERR_SUCCESS;
}

Err SurfCoordinateTrfAffine::transformSurfVec(double s, double ds, double* t, double* dt) const {
  if (t) *t = 0;
  if (dt) *dt = 0;
  if (!m_isValid || !t || !dt)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfCoordinateTrfAffine::transformSurfVec.");
  *t = m_map.transformPoint(s);
  *dt = m_map.transformVector(ds);
  return ERR_SUCCESS;
}

SurfCoordinateTrfEvalThenInvert::SurfCoordinateTrfEvalThenInvert(GCurve const* source, bool sourceNormalized,
                                                                 GCurve const* target, bool targetNormalized,
                                                                 TessEpsCntrl const& tol, bool* ok)
    : m_sourceNormalized(sourceNormalized),
      m_targetNormalized(targetNormalized),
      m_tol(tol),
      m_vertexEps(tol.getVertexEps()) {
  if (ok) *ok = false;
  if (!source || !target || !source->isBound() || !target->isBound() || !ok) {
    A_WARN(8, "Invalid input for SurfCoordinateTrfEvalThenInvert constructor.");
    return;
  }
  if (source->isDegenerate(DOUBLE_EPS) || target->isDegenerate(DOUBLE_EPS)) {
    A_WARN(8, "Invalid input for SurfCoordinateTrfEvalThenInvert constructor - degenerate curve(s).");
    return;
  }
  if (!matchAtMiddle(*source, *target)) return;
  m_source = source->copy();
  m_target = target->copy();
  *ok = m_isValid = true;
}

SurfCoordinateTrfEvalThenInvert::~SurfCoordinateTrfEvalThenInvert() = default;

// The curves coincide when the source's middle lies on the target, and run together or against each other there.
bool SurfCoordinateTrfEvalThenInvert::matchAtMiddle(GCurve const& source, GCurve const& target) {
  double range[2], pnt[3], sourceDeriv[3], targetDeriv[3], t = 0, dist = 0;
  getRange(source, m_sourceNormalized, range);
  source.evaluate(m_sourceNormalized, (range[0] + range[1]) / 2, pnt, sourceDeriv);
  bool inside = false;
  if (target.projectPoint(pnt, nullptr, &t, m_targetNormalized, &dist, &inside))
    return A_FAIL(false, 5,
                  "SurfCoordinateTrfEvalThenInvert constructor failed due to a failure of GCurve::projectPoint.");
  if (dist > m_vertexEps)
    return A_FAIL(false, 5, "SurfCoordinateTrfEvalThenInvert constructor: projection distance is unexpectedly large.");
  if (!inside)
    return A_FAIL(
        false, 5,
        "SurfCoordinateTrfEvalThenInver constructor: projected point is not within the target curve's parameter "
        "bounds.");
  target.evaluate(m_targetNormalized, t, nullptr, targetDeriv);
  int const sense = vecsAreParallelApprox(sourceDeriv, targetDeriv);
  if (sense == 0)
    return A_FAIL(
        false, 8,
        "Source and target curve derivatives are not parallel in SurfCoordinateTrfEvalThenInvert constructor.");
  m_sameDirection = sense == 1;
  return true;
}

Owner<SurfCoordinateTrf> SurfCoordinateTrfEvalThenInvert::copy() const {
  bool ok = false;
  Owner<SurfCoordinateTrf> result(new SurfCoordinateTrfEvalThenInvert(m_source.get(), m_sourceNormalized,
                                                                      m_target.get(), m_targetNormalized, m_tol, &ok));
  if (!ok) return nullptr;
  return result;
}

bool SurfCoordinateTrfEvalThenInvert::mapEnd(double s, double* t) const {
  int end = determineWhichEndOfCurve(m_source.get(), s, m_sourceNormalized);
  if (end == 2) return false;
  if (!m_sameDirection) end = 1 - end;
  *t = m_targetNormalized ? end : m_target->getEndParam(end);
  return true;
}

Err SurfCoordinateTrfEvalThenInvert::project(double const* pnt, char const* operation, double* t) const {
  double param = 0, dist = 0;
  bool inside = false;
  if (m_target->projectPoint(pnt, nullptr, &param, m_targetNormalized, &dist, &inside)) return ERR_FAILURE;
  if (dist > m_vertexEps)
    return A_FAIL(ERR_FAILURE, 5, "SurfCoordinateTrfEvalThenInvert::%s: projection distance is unexpectedly large.",
                  operation);
  if (!inside)
    A_WARN(5, "SurfCoordinateTrfEvalThenInvert::%s: projected point is not within the target curve's parameter bounds.",
           operation);
  *t = param;
  return ERR_SUCCESS;
}

Err SurfCoordinateTrfEvalThenInvert::transformSurfCoord(double s, double* t) const {
  if (t) *t = 0;
  if (!m_isValid || !t)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfCoordinateTrfEvalThenInvert::transformSurfCoord.");
  double pnt[3];
  m_source->evaluate(m_sourceNormalized, s, pnt);
  if (!mapEnd(s, t)) return project(pnt, "transformSurfCoord", t);
  double mapped[3];
  m_target->evaluate(m_targetNormalized, *t, mapped);
  if (vecDist(pnt, mapped) > m_vertexEps)
    A_WARN(8,
           "An end point does not match between the source and target curves in "
           "SurfCoordinateTrfEvalThenInvert::transformSurfCoord");
  return ERR_SUCCESS;
}

Err SurfCoordinateTrfEvalThenInvert::transformSurfVec(double s, double ds, double* t, double* dt) const {
  if (t) *t = 0;
  if (dt) *dt = 0;
  if (!m_isValid || !t || !dt)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfCoordinateTrfEvalThenInvert::transformSurfVec.");
  double pnt[3], sourceDeriv[3], targetDeriv[3];
  m_source->evaluate(m_sourceNormalized, s, pnt, sourceDeriv);
  if (!mapEnd(s, t))
    if (Err const err = project(pnt, "transformSurfVec", t)) return err;
  m_target->evaluate(m_targetNormalized, *t, nullptr, targetDeriv);
  double const targetSpeed = vecLength(targetDeriv);
  if (targetSpeed <= DOUBLE_EPS)
    return A_FAIL(ERR_SINGULAR, 8, "SurfCoordinateTrfEvalThenInvert::transformSurfVec: the target curve is singular.");
  *dt = (m_sameDirection ? 1 : -1) * ds * vecLength(sourceDeriv) / targetSpeed;
  return ERR_SUCCESS;
}

namespace {

// One span that is passed at constant speed.
bool isLinear(GHermiteSpline const& spline) {
  if (spline.getNumParams() != 2) return false;
  Arr<double[3]> const &pnts = spline.getPnts(), &tangents = spline.getTangents();
  if (pnts.size() != 2 || tangents.size() != 2)
    return A_FAIL(false, 8, "isCurveLinearForSurfCoordinateTrf: inconsistent data for a GHermiteSpline curve.");
  double const span = spline.getParams()[1] - spline.getParams()[0];
  XYZ const chord = XYZ(pnts[1]) - XYZ(pnts[0]), speed = chord * (1 / span);
  double const tol = DIRECTION_TOL * speed.length();
  return chord.length() > DOUBLE_EPS && vecDist(tangents[0], speed) <= tol && vecDist(tangents[1], speed) <= tol;
}

}

bool isCurveLinearForSurfCoordinateTrf(GCurve const* curve) {
  if (!curve) return A_FAIL(false, 8, "Invalid input for isCurveLinearForSurfCoordinateTrf.");
  switch (curve->curveType()) {
    case GCT_LINE:
      return true;
    case GCT_ARC:
    case GCT_ELLIPSE:
    case GCT_HELIX:
      return false;
    case GCT_HERMITE:
      return isLinear(static_cast<GHermiteSpline const&>(*curve));
    case GCT_NURBS: {
      Arr<WPoint> const& pnts = static_cast<GNurbSpline const&>(*curve).getCtrlPnts();
      return pnts.size() == 2 && almostEqual(pnts[0].w, pnts[1].w);
    }
    default:
      A_WARN(8, "Unexpected curve type; SurfCoordinateTrf::create needs to be updated.");
      return false;
  }
}

int determineWhichEndOfCurve(GCurve const* curve, double param, bool normalized) {
  if (!curve || !curve->isBound()) return A_FAIL(2, 8, "Invalid input for determineWhichEndOfCurve");
  double ends[2];
  getRange(*curve, normalized, ends);
  return almostEqual(param, ends[0]) ? 0 : almostEqual(param, ends[1]) ? 1 : 2;
}
