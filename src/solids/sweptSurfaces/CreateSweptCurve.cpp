#include "solids/sweptSurfaces/CreateSweptCurve.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendCurve.h"
#include "solids/sweptSurfaces/FitSweptSpline.h"
#include "solids/sweptSurfaces/TravellingFrame.h"
#include "solids/transports/AdaptedFrame.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils";

namespace {

struct PointSweep {
  GCurve const& path;
  XYZ pnt;
  double pntParam;
  double range[2];
  Transport const& transport;
  TessEpsCntrl const& tols;
};

// The path of the point in the profile plane: how far it lies off that plane doesn't count.
class SweptCurveApproximator : public SplineApproximatorHelper {
 public:
  explicit SweptCurveApproximator(PointSweep const& sweep) : m_sweep(sweep) { m_constructedOK = !construct(); }
  bool isConstructed() const { return m_constructedOK; }

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    double const start = m_sweep.range[0], end = m_sweep.range[1];
    if (!(t >= start - DOUBLE_EPS && t <= end + DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameter for SweptCurveApproximator.");
    Frame frame, velocity;
    if (getTravellingFrame(m_sweep.transport, m_sweep.path, m_startFrame, start, std::clamp(t, start, end), &frame,
                           deriv ? &velocity : nullptr))
      return ERR_FAILURE;
    auto const place = [this](Frame const& f, double* out) {
      vecAdd(f.m_origin, m_localPnt.x * f.m_x + m_localPnt.z * f.m_z, out);
    };
    if (pnt) place(frame, pnt);
    if (deriv) place(velocity, deriv);
    return ERR_SUCCESS;
  }

 private:
  Err construct() {
    double const start = m_sweep.range[0];
    if (!(m_sweep.range[1] > start + DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SweptCurveApproximator constructor.");
    if (Err const err = getAdaptedFrame(&m_sweep.path, start, &m_startFrame)) return err;
    Trf toStart, toLocal;
    if (m_sweep.transport.getCurveTransportTrf(&m_sweep.path, m_sweep.pntParam, start, &toStart, nullptr))
      return A_FAIL(ERR_FAILURE, 8, "Cannot transport swept point to start of sweep.");
    if (m_startFrame.getTransformToCanonical_(&toLocal))
      return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile frame.");
    toStart.transformPoint(m_sweep.pnt, m_localPnt);
    toLocal.transformPoint(m_localPnt);
    for (double const param : m_sweep.range) m_InitParamSet.append(param);
    return ERR_SUCCESS;
  }

  PointSweep const& m_sweep;
  Frame m_startFrame;
  XYZ m_localPnt;
  bool m_constructedOK = false;
};

Err movePath(PointSweep const& sweep, XYZ const& offset, Owner<GCurve>* result) {
  Owner<GCurve> curve = sweep.path.copy();
  if (!curve) return A_FAIL(ERR_FAILURE, 5, "Cannot copy curve.");
  curve->boundCurve(sweep.range);
  if (!vecIsNull(offset) && curve->move(offset)) return ERR_FAILURE;
  *result = std::move(curve);
  return ERR_SUCCESS;
}

// About the path's axis and with its parameter.
Err makeCoaxialArc(PointSweep const& sweep, XYZ const& pathTangent, Owner<GCurve>* result) {
  if (!sweep.path.isKindOf(GArc::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
  XYZ x, normal, centre, outward;
  static_cast<GArc const&>(sweep.path).getVecs(x, nullptr, normal, centre);
  vecCross(pathTangent, normal, outward);
  XYZ const fromCentre = sweep.pnt - centre;
  double const radius = vecDot(fromCentre, outward);
  if (radius <= -DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Swept curve would be \"inverted\".");
  Owner<GCurve> arc(new GArc(centre + vecDot(fromCentre, normal) * normal, normal, x, std::max(0.0, radius)));
  arc->boundCurve(sweep.range);
  *result = std::move(arc);
  return ERR_SUCCESS;
}

// As the blend between two sections at the ends. Leaves the result empty when there is none.
Err sweepAlongHelix(PointSweep const& sweep, Owner<GCurve>* result) {
  Arr<double> params;
  Arr<double[3]> pnts;
  for (double const end : sweep.range) {
    Trf trf;
    if (sweep.transport.getCurveTransportTrf(&sweep.path, sweep.pntParam, end, &trf, nullptr))
      return A_FAIL(ERR_FAILURE, 8, "Failure while calling transporter.getCurveTransportTrf()");
    params.append(end);
    trf.transformPoint(sweep.pnt, pnts.extend());
  }
  if (createMultiSectionSweptBlendCurve(&sweep.path, sweep.range, params, pnts, sweep.transport, sweep.tols, result))
    result->reset();
  return ERR_SUCCESS;
}

Err approximate(PointSweep const& sweep, Owner<GCurve>* result) {
  SweptCurveApproximator approximator(sweep);
  if (!approximator.isConstructed()) return ERR_FAILURE;
  return fitSweptSpline(approximator, A_SOURCE, "Cannot approximate swept curve by a Hermite spline.", result);
}

}

Err createSweptCurve(GCurve const* pPathCurve, double const* sweptPnt, double sweptPntParam, double const* sweepParams,
                     Transport const* transport, TessEpsCntrl const* tessEpsCntrl, Owner<GCurve>* poSweptCurve) {
  if (poSweptCurve) poSweptCurve->reset();
  if (!pPathCurve || !sweptPnt || !transport || !tessEpsCntrl || !poSweptCurve ||
      (sweepParams ? sweepParams[1] < sweepParams[0] : !pPathCurve->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweptCurve.");
  PointSweep sweep{*pPathCurve, sweptPnt, sweptPntParam, {0, 0}, *transport, *tessEpsCntrl};
  if (sweepParams)
    std::copy_n(sweepParams, 2, sweep.range);
  else
    pPathCurve->getEndParams(sweep.range);

  XYZ pathPnt, pathTangent;
  pPathCurve->evaluate(false, sweptPntParam, pathPnt, nullptr, nullptr, pathTangent);
  XYZ const offset = sweep.pnt - pathPnt;
  int const pathType = pPathCurve->curveType();
  if (offset.length() < DOUBLE_EPS || pathType == GCT_LINE) return movePath(sweep, offset, poSweptCurve);
  if (pathType == GCT_ARC) {
    bool isParallel = false;
    if (transport->isParallel(pPathCurve, &isParallel)) return ERR_FAILURE;
    if (isParallel) return makeCoaxialArc(sweep, pathTangent, poSweptCurve);
  }
  if (pathType == GCT_HELIX && transport->transportType() == TRANSPORT_FRENET) {
    if (Err const err = sweepAlongHelix(sweep, poSweptCurve)) return err;
    if (*poSweptCurve) return ERR_SUCCESS;
  }
  return approximate(sweep, poSweptCurve);
}
