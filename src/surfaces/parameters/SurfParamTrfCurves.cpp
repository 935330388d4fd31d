// Curves of one parameter plane carried into another: exactly where every constituent can, else fitted.
#include <algorithm>

#include "basalt/Host.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/parameters/SurfParamTrfConstituent.h"

static char const A_SOURCE[] = "SurfParamTrf";

namespace {

// Presents the mapped curve to the spline fitter as a function of the input curve's parameter. It
// keeps references, so the map and the curve must both outlive it; approximateTransformedCurve
// uses it within a single call.
class TransformedSurfParamCurveApproximatorHelper : public SplineApproximatorHelper {
 public:
  TransformedSurfParamCurveApproximatorHelper(SurfParamTrf const& trf, SurfParamSpaceCurve const& curve)
      : m_trf(trf), m_curve(curve) {
    double range[2];
    (void)curve.getEndParams(range);
    // Seeds the parameter set with the two ends of the curve's range.
    for (double const t : range) m_InitParamSet.append(t);
  }

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    // The fitter works with three coordinates but the map yields two. Clearing first leaves the
    // third at zero, so the spline lies in the plane z = 0.
    if (pnt) vecZero(pnt);
    if (deriv) vecZero(deriv);
    UV P, D;
    m_curve.evaluate(false, t, &P, deriv ? &D : nullptr);
    // P and D serve as input and output at once, so both transform methods must read their inputs
    // before overwriting them. The vector version is needed when a derivative is wanted, and it
    // moves the point too.
    if (deriv ? m_trf.transformSurfParamSpaceVec(P, D, P, D) : m_trf.transformSurfParamSpacePoint(P, P))
      return ERR_FAILURE;
    // Copies two doubles starting at u, which relies on v following u directly in UV.
    if (pnt) std::copy(&P.u, &P.u + 2, pnt);
    if (deriv) std::copy(&D.u, &D.u + 2, deriv);
    return ERR_SUCCESS;
  }

 private:
  SurfParamTrf const& m_trf;
  SurfParamSpaceCurve const& m_curve;
};

}

Owner<SurfParamSpaceCurve> SurfParamTrf::transformSurfParamSpaceCurve(SurfParamSpaceCurve const* curve) const {
  // A chain without links is reported as an invalid object, not treated as the identity.
  if (!curve || m_constituents.empty())
    return A_FAIL(
        nullptr, 8, "%s",
        curve ? "Invalid SurfParamTrf object." : "Invalid input for SurfParamTrf::transformSurfParamSpaceCurve.");
  Owner<SurfParamSpaceCurve> result = transformCurveExactly(*curve);
  // Fitting is the fallback when the exact route gives null. Both routes start from the unchanged
  // input curve.
  if (!result) result = approximateTransformedCurve(*curve);
  if (!result)
    A_WARN(8, "oTransformedCurve was not set in SurfParamTrf::transformSurfParamSpaceCurve.");
  else if (DebugModes::ZQPBRepBuilderValidateAll.isSet())
    (void)dbgValidateTransformSurfParamSpaceCurve(curve, result.get());
  return result;
}

Owner<SurfParamSpaceCurve> SurfParamTrf::transformCurveExactly(SurfParamSpaceCurve const& curve) const {
  Owner<SurfParamSpaceCurve> image;
  for (int i = 0; i < m_constituents.size(); ++i) {
    // The first link reads the caller's curve and each later one reads the image before it. That
    // image stays alive during the call, because the assignment replaces it after the new curve
    // has been returned.
    image = m_constituents[i]->transformSurfParamSpaceCurve(i == 0 ? &curve : image.get());
    // One link without an exact image ends the exact route, and the partial image is dropped.
    if (!image) return nullptr;
  }
  return image;
}

// Fits the whole chain in one go, so fitting error enters once and does not build up from link to
// link.
Owner<SurfParamSpaceCurve> SurfParamTrf::approximateTransformedCurve(SurfParamSpaceCurve const& curve) const {
  TransformedSurfParamCurveApproximatorHelper approximator(*this, curve);
  GHermiteSpline spline(-1);
  if (spline.approximateFcn(approximator))
    return A_FAIL(nullptr, 5, "Cannot approximate transformed surface parameter space curve by a Hermite spline.");
  return SurfParamSpaceCurve::createFrom3DCurve(spline);
}

namespace {

// Samples per check, both ends included, which makes 99 equal intervals.
constexpr int NUM_CHECKS = 100;

// The two curves at one place of the input: the mapped input, and the transformed curve there.
struct Comparison {
  double dist = 0;
  double angle = 0;
};

// Unsigned angle between two directions, folded to at most half a turn: 350 degrees becomes 10. A
// vector of nearly zero length has no direction and counts as agreeing. Opposite tangents give PI,
// so a reversed curve shows up.
double getAngle(UV const& a, UV const& b) {
  if (vecLength2d(a) <= DOUBLE_EPS || vecLength2d(b) <= DOUBLE_EPS) return 0;
  double const angle = vecAngle2d(a, b);
  return std::min(angle, TWO_PI - angle);
}

// Used when the two curves cannot be compared at equal parameters: the mapped point is projected
// onto the transformed curve, and distance and tangent are taken there.
Err compareByProjection(SurfParamSpaceCurve const& transformed, UV const& pnt, UV const& deriv, double eps,
                        Comparison* out) {
  double param = 0, range[2];
  bool inside = false;
  if (transformed.projectPoint(pnt, nullptr, &param, false, &out->dist, &inside)) {
    A_WARN(8,
           "GCurve::projectPoint failed in dbgValidateTransformSurfParamSpaceCurve; cannot accurately validate the "
           "surface parameter space curve.");
    return ERR_FAILURE;
  }
  // A projection that falls outside the curve's range is tolerated while the mapped point lies
  // within eps of the nearer end. A parameter below range[0] selects the start, any other the
  // finish.
  if (!inside && !transformed.getEndParams(range)) {
    UV end;
    transformed.evaluate(false, param < range[0] ? range[0] : range[1], &end);
    if (vecDist2d(end, pnt) > eps)
      A_WARN(8,
             "Debugging check: transformed surface parameter space curve may be inaccurate; a projected point from the "
             "original curve is not within the transformed curve's bounds.");
  }
  UV tangent;
  transformed.evaluate(false, param, nullptr, &tangent);
  // Direction alone is compared, since differently parameterized curves may have tangents of
  // different length.
  out->angle = getAngle(tangent, deriv);
  return ERR_SUCCESS;
}

}

// Findings about accuracy are issued as warnings. An error is returned when the comparison itself
// could not be carried out.
Err SurfParamTrf::dbgValidateTransformSurfParamSpaceCurve(SurfParamSpaceCurve const* input,
                                                          SurfParamSpaceCurve const* transformed) const {
  if (!input || !transformed)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for dbgValidateTransformSurfParamSpaceCurve.");
  double const eps = TessEpsCntrl().getVertexEps();
  double range[2], mappedRange[2];
  if (input->getEndParams(range) || transformed->getEndParams(mappedRange)) return ERR_FAILURE;
  // Without this, the samples would all fall on practically the same point.
  if (range[1] - range[0] <= DOUBLE_EPS)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for dbgValidateTransformSurfParamSpaceCurve: degenerate curve parameter range.");
  // Lines take their parameter along when they are scaled, so that an affine map may change the range after all.
  bool const sameParams = isAffine() && almostEqual(range[0], mappedRange[0]) && almostEqual(range[1], mappedRange[1]);
  if (isAffine() && !sameParams)
    A_WARN(8,
           "dbgValidateTransformSurfParamSpaceCurve expected a SurfParamTrfConstituentAffine to preserve the curve "
           "parameterization.");

  Comparison worst;
  for (int i = 0; i < NUM_CHECKS; ++i) {
    // For a range from 0 to 2, i = 0 gives 0, i = 1 gives 2/99 and i = 99 gives 2.
    double const t = range[0] + (range[1] - range[0]) * i / (NUM_CHECKS - 1);
    UV pnt, deriv;
    input->evaluate(false, t, &pnt, &deriv);
    if (transformSurfParamSpaceVec(pnt, deriv, pnt, deriv)) {
      A_WARN(8,
             "SurfParamTrf::transformSurfParamSpaceVec failed in dbgValidateTransformSurfParamSpaceCurve; cannot "
             "accurately validate the surface parameter space curve.");
      return ERR_FAILURE;
    }
    Comparison here;
    // Comparing at the same t also catches a shift along the curve, which projection would not
    // notice.
    if (sameParams) {
      UV mapped, mappedDeriv;
      transformed->evaluate(false, t, &mapped, &mappedDeriv);
      here = {vecDist2d(mapped, pnt), getAngle(mappedDeriv, deriv)};
    } else if (Err const err = compareByProjection(*transformed, pnt, deriv, eps, &here)) {
      return err;
    }
    // Distance and angle are maximized separately, so the two values may come from different
    // samples.
    worst = {std::max(worst.dist, here.dist), std::max(worst.angle, here.angle)};
  }
  // The warning prints a multiple of the tolerance: a distance of 0.03 with eps 0.01 is shown as
  // 3.
  if (worst.dist > eps)
    A_WARN(8, "Debugging check: transformed surface parameter space curve is inaccurate; maxDistRatio = %lf.",
           worst.dist / eps);
  if (worst.angle > TENTH_DEGREE)
    A_WARN(8,
           "Debugging check: transformed surface parameter space curve is inaccurate; the tangent vectors of the two "
           "curves have noticeably different directions at at least one point; maxAngleRatio = %lf.",
           worst.angle / TENTH_DEGREE);
  return ERR_SUCCESS;
}
