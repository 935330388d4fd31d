/*
 * Keeps a curve of a surface's parameter plane as an owned 3D curve and answers questions in u and
 * v by adding or dropping a zero z. createFrom3DCurve is the single gate: copy and transform both
 * end in it, so their results have passed the plane test too. The queries hand the work to the
 * held curve and turn its points back into UV. Outputs are cleared before the work starts, so a
 * failed call does not leave old values behind. The isoline test reads the curve through a small
 * accessor that hides whether its points are control points or samples.
 */
#include "surfaces/parameters/SurfParamSpaceCurve.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/analytic/Plane.h"
#include "topology/DebugDraw.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SurfParamSpaceCurve";

A_CLASS_NO_FACTORY(SurfParamSpaceCurve)

SurfParamSpaceCurve::SurfParamSpaceCurve() = default;
// Defined here, where GCurve is a complete type; the header only declares it, and m_curve owns
// one.
SurfParamSpaceCurve::~SurfParamSpaceCurve() = default;

// Lying in the plane by the looser answer of curveLiesInPlane is not enough: the largest distance
// must also be below DOUBLE_EPS, because later code drops z without looking at it. The input is
// copied, so the caller keeps its curve.
Owner<SurfParamSpaceCurve> SurfParamSpaceCurve::createFrom3DCurve(GCurve const& curve) {
  if (!curve.isBound()) return A_FAIL(nullptr, 8, "Invalid input for SurfParamSpaceCurve::createFrom3DCurve.");
  bool lies = false;
  double maxDist = 0;
  if (curveLiesInPlane(&curve, Plane(), &lies, &maxDist))
    return A_FAIL(nullptr, 8, "SurfParamSpaceCurve::createFrom3DCurve cannot validate the input curve.");
  if (!lies)
    return A_FAIL(
        nullptr, 8,
        "Invalid input for SurfParamSpaceCurve::createFrom3DCurve: the input curve does not lie in the XY plane.");
  // The negated comparison also refuses a NaN distance, which a plain >= would let through.
  if (!(maxDist < DOUBLE_EPS))
    return A_FAIL(nullptr, 8,
                  "Invalid input for SurfParamSpaceCurve::createFrom3DCurve: the input curve does not accurately lie "
                  "in the XY plane.");
  Owner<SurfParamSpaceCurve> result(new SurfParamSpaceCurve);
  result->m_curve = curve.copy();
  if (!result->m_curve) return A_FAIL(nullptr, 8, "SurfParamSpaceCurve::createFrom3DCurve cannot copy the curve.");
  return result;
}

Owner<SurfParamSpaceCurve> SurfParamSpaceCurve::copy() const {
  if (!m_curve) return A_FAIL(nullptr, 8, "Invalid SurfParamSpaceCurve.");
  // Goes through the factory rather than copying the members, so a copy repeats the plane test and
  // can fail where a bare clone would not.
  Owner<SurfParamSpaceCurve> result = createFrom3DCurve(*m_curve);
  if (!result) return A_FAIL(nullptr, 8, "SurfParamSpaceCurve::copy: cannot copy the curve.");
  return result;
}

void SurfParamSpaceCurve::evaluate(bool normalized, double t, UV* pnt, UV* d1, UV* d2, UV* unitTangent) const {
  UV* const outputs[4] = {pnt, d1, d2, unitTangent};
  for (UV* out : outputs)
    if (out) *out = UV();
  if (!m_curve) {
    A_WARN(8, "Invalid SurfParamSpaceCurve.");
    return;
  }
  // Rows stand in the order of outputs. A row whose output is null may stay uninitialised, and the
  // loop below skips it; the point is computed even when pnt is null.
  double values[4][3];
  m_curve->evaluate(normalized, t, values[0], d1 ? values[1] : nullptr, d2 ? values[2] : nullptr,
                    unitTangent ? values[3] : nullptr);
  for (int i = 0; i < 4; ++i)
    if (outputs[i]) *outputs[i] = UV(values[i]);
}

// params must have room for two values, start and end. They are zeroed first, so a curve that is
// missing or unbounded yields 0 and 0 together with the error.
Err SurfParamSpaceCurve::getEndParams(double* params) const {
  if (params) params[0] = params[1] = 0;
  if (!params || !m_curve || !m_curve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamSpaceCurve::getEndParams.");
  m_curve->getEndParams(params);
  return ERR_SUCCESS;
}

Err SurfParamSpaceCurve::projectPoint(UV const& pnt, UV* projPnt, double* param, bool normalized, double* dist,
                                      bool* withinBounds, bool extended) const {
  // Taken before the outputs are cleared, so that projPnt may point to pnt itself.
  XYZ const lifted(pnt.u, pnt.v, 0);
  if (projPnt) *projPnt = UV();
  if (param) *param = 0;
  if (dist) *dist = 0;
  if (withinBounds) *withinBounds = false;
  if (!m_curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamSpaceCurve::projectPoint.");
  double foot[3];
  Err const err = m_curve->projectPoint(lifted, foot, param, normalized, dist, withinBounds, extended);
  // ERR_SINGULAR is passed on so that a caller can tell it apart; other errors become ERR_FAILURE.
  // By then param, dist and withinBounds hold what the curve's own projection left in them, while
  // projPnt is still zero.
  if (err) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  if (projPnt) *projPnt = UV(foot);
  return ERR_SUCCESS;
}

namespace {

// Acts in the plane z = 0 as the map of the parameter plane does. z gets the same scale, so that a similarity stays one.
Trf convertTrfUVToTrf3D(TrfUV const& trfUV) {
  // For columns (2, 0) and (0, 2) the scale is 2 and z is stretched by 2 as well, which makes the
  // 3D map a uniform scaling. For (2, 0) and (0, 1) there is no common scale, and z keeps 1
  // whatever isConformal wrote.
  double scale = 1;
  if (!trfUV.isConformal(&scale)) scale = 1;
  return Trf(XYZ(trfUV.m_u.u, trfUV.m_u.v, 0), XYZ(trfUV.m_v.u, trfUV.m_v.v, 0), XYZ(0, 0, scale),
             XYZ(trfUV.m_t.u, trfUV.m_t.v, 0));
}

}

// Maps a copy of the curve, since this object must not change. The lifted map has no z part in its
// u, v and translation columns, so points with z = 0 stay there and the result can pass the
// factory's plane test.
Owner<SurfParamSpaceCurve> SurfParamSpaceCurve::transform(TrfUV const& trfUV) const {
  if (!m_curve) return A_FAIL(nullptr, 8, "Invalid input for SurfParamSpaceCurve::transform.");
  if (trfUV.isIdentity()) return copy();
  Trf const trf = convertTrfUVToTrf3D(trfUV);
  int const type = m_curve->curveType();
  bool const takesAnyMap = type == GCT_LINE || type == GCT_HERMITE || type == GCT_NURBS;
  // Stretching only u turns a circle into an ellipse, which a curve kind made for circles cannot
  // hold; hence the kinds not listed need a conformal map. This null comes without a report,
  // unlike the failures around it.
  if (!takesAnyMap && !trf.isConformal()) return nullptr;
  Owner<GCurve> mapped = m_curve->copy();
  if (!mapped) return A_FAIL(nullptr, 8, "SurfParamSpaceCurve::transform cannot copy the input curve.");
  if (mapped->transform(trf))
    return A_FAIL(nullptr, 8, "GCurve::transform failed unexpectedly in SurfParamSpaceCurve::transform.");
  return createFrom3DCurve(*mapped);
}

namespace {

// Points that tell whether a parameter-space curve is an isoline: control points where it has them, else samples.
class UVPointAccessorForSurfParamSpaceCurveIsoparametricityCheck : public VecAccessorByValue<UV> {
 public:
  UVPointAccessorForSurfParamSpaceCurveIsoparametricityCheck(GCurve const& curve, double uvTol) : m_curve(curve) {
    TessEpsCntrl const tols;
    if (curve.curveType() == GCT_NURBS) {
      m_ctrlPnts = &static_cast<GNurbSpline const&>(curve).getCtrlPnts();
      m_count = m_ctrlPnts->size();
      // Only a warning: the check goes on with the tolerance it was given.
      if (uvTol >= tols.getVertexEps())
        A_WARN(8,
               "A suspiciously large uv-tolerance is being used for SurfParamSpaceCurve::isIsoparametric; the result "
               "may be incorrect.");
      if (m_count < 2)
        A_WARN(8, "Invalid GNurbSpline in UVPointAccessorForSurfParamSpaceCurveIsoparametricityCheck constructor.");
    } else if (curve.getNumTessPnts(TessellationTols(tols), &m_count) || m_count < 2) {
      // A count of zero makes isValid false, which stops isIsoparametric before it reads a point.
      m_count = 0;
      A_WARN(8,
             "Error tessellating uv-curve in UVPointAccessorForSurfParamSpaceCurveIsoparametricityCheck constructor.");
    }
  }
  virtual ~UVPointAccessorForSurfParamSpaceCurveIsoparametricityCheck() = default;

  bool isValid() const { return m_count >= 2; }
  int size() const override { return m_count; }
  UV operator[](int i) const override {
    if (m_ctrlPnts) return UV((*m_ctrlPnts)[i].x, (*m_ctrlPnts)[i].y);
    double pnt[3];
    // Spreads the samples over the normalised range: with 5 points, i = 0 to 4 gives 0, 0.25, 0.5,
    // 0.75 and 1. A count of 1 would divide by zero, so isValid has to be asked first.
    m_curve.evaluate(true, static_cast<double>(i) / (m_count - 1), pnt);
    return UV(pnt);
  }

 private:
  // Borrowed, as are the control points below: the accessor must not outlive the curve.
  GCurve const& m_curve;
  // Null for curves that are not NURBS, which makes operator[] evaluate samples instead.
  Arr<WPoint> const* m_ctrlPnts = nullptr;
  int m_count = 0;
};

}

// A line from (2, 0) to (2, 3) has constant u, so which is 0 and value is 2. Both outputs are also
// 0 when the answer is false, so they mean something only after a true result.
bool SurfParamSpaceCurve::isIsoparametric(int* which, double* value, double uvTol) const {
  int constant = 0;
  double level = 0;
  if (which) *which = 0;
  if (value) *value = 0;
  if (!m_curve) return A_FAIL(false, 8, "Invalid input for SurfParamSpaceCurve::isIsoparametric.");
  UVPointAccessorForSurfParamSpaceCurveIsoparametricityCheck const points(*m_curve, uvTol);
  if (!points.isValid()) return A_FAIL(false, 5, "Invalid uvAccessor in SurfParamSpaceCurve::isIsoparametric.");
  bool degenerate = false;
  bool const isIsoline = uvPntSequenceIsIsoparametric(points, &constant, &level, &degenerate, uvTol);
  if (degenerate) A_WARN(8, "SurfParamSpaceCurve::isIsoparametric: the SurfParamSpaceCurve is degenerate.");
  if (isIsoline && which) *which = constant;
  if (isIsoline && value) *value = level;
  return isIsoline;
}

Err SurfParamSpaceCurve::debugDraw(Surface const* surface) const {
  constexpr int MIN_POINTS = 100;
  if (!m_curve || !surface) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamSpaceCurve::debugDraw.");
  // The face built below is given this copy through release, so the caller's surface stays out of
  // its hands.
  Owner<Surface> surfaceCopy = surface->copy(true);
  if (!surfaceCopy) return A_FAIL(ERR_FAILURE, 8, "SurfParamSpaceCurve::debugDraw cannot copy the input surface.");
  int count = 0;
  if (m_curve->getNumTessPnts(TessellationTols(TessEpsCntrl()), &count)) return ERR_FAILURE;
  // Also keeps count - 1 above zero for the division in the loop.
  count = std::max(count, MIN_POINTS);
  double ends[2];
  m_curve->getEndParams(ends);
  Arr<EdgePnt> pnts;
  pnts.reserve(count);
  for (int i = 0; i < count; ++i) {
    UV uv;
    // The end parameters are raw ones, hence normalized is false. At the last point the fraction
    // is exactly 1 and lerp returns ends[1] itself.
    evaluate(false, std::lerp(ends[0], ends[1], static_cast<double>(i) / (count - 1)), &uv);
    pnts.append(EdgePnt(uv, nullptr));
  }
  Face face(nullptr, surfaceCopy.release(), nullptr, /*normalFlipped=*/false);
  Edge edge(nullptr, nullptr, &face, nullptr, /*flip=*/false, /*is3DArc=*/false);
  edge.setEdgePnts(pnts, false);
  dbgDrawEdge(&edge);
  return ERR_SUCCESS;
}
