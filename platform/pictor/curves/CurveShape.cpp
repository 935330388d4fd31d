// Curvature, torsion, offsets and affine spans of any curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

// Takes the central difference of the second derivatives on both sides of t, in the raw parameter.
Err GCurve::evaluateThirdDerivative(bool normalized, double t, double* d3) const {
  if (!d3 || !std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  double const scale = toRawParam(normalized, &t);
  double range[2] = {0, 1};
  (void)getGeomParamRange(range);
  // Balances the cut-off error of the difference against the rounding of the second derivative.
  double const step = 1e-5 * std::max(range[1] - range[0], DOUBLE_EPS);
  double before[3], behind[3];
  evaluate(false, t - step, nullptr, nullptr, before);
  evaluate(false, t + step, nullptr, nullptr, behind);
  vecSub(behind, before, d3);
  // By the chain rule a third derivative grows with the cube of the scale: a scale of 2 gives a
  // factor of 8.
  vecScale(d3, scale * scale * scale / (2 * step), d3);
  return ERR_SUCCESS;
}

bool GCurve::isC3Continuous() const { return true; }

// The vector is the part of d2 across d1, divided by the squared speed, and points to the centre
// of the bend. With radius 2 and the angle as parameter both derivatives have length 2, and 2 / 4
// gives 0.5. The sign is negative where the curve bends clockwise about the normal.
Err GCurve::curvature(double const* d1, double const* d2, double const* normal, double* k, double* kVec) {
  if (!d1 || !d2 || (!k && !kVec)) return ERR_BAD_ARGUMENTS;
  double const speedSqr = vecDot(d1, d1);
  double turn[3] = {0, 0, 0};
  // Written as a negation so that a speed that isn't a number counts as singular too. The outputs
  // are then 0.
  bool const singular = !(speedSqr > DOUBLE_EPS * DOUBLE_EPS);
  if (!singular) vecLinCom(1 / speedSqr, d2, -vecDot(d1, d2) / (speedSqr * speedSqr), d1, turn);
  if (k) *k = normal && vecVolume(normal, d1, turn) < 0 ? -vecLength(turn) : vecLength(turn);
  if (kVec) std::copy_n(turn, 3, kVec);
  return singular ? ERR_SINGULAR : ERR_SUCCESS;
}

Err GCurve::curvature(bool normalized, double t, double const* normal, double* k, double* kVec) const {
  if (!std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  // Curvature doesn't depend on the parameter, but a short range would hide the derivatives by the normalised one.
  toRawParam(normalized, &t);
  double d1[3], d2[3];
  evaluate(false, t, nullptr, d1, d2);
  return curvature(d1, d2, normal, k, kVec);
}

double GCurve::torsion(double t, double const* d1, double const* d2, int, bool normalized, Err* err) const {
  double own1[3], own2[3], d3[3], binormal[3], k = 0;
  // If one derivative is missing, both are taken anew by the raw parameter. The flag is cleared
  // with them, because the third derivative must refer to the same parameter as the other two.
  if (!d1 || !d2) {
    toRawParam(normalized, &t);
    normalized = false;
    evaluate(false, t, nullptr, own1, own2);
    d1 = own1;
    d2 = own2;
  }
  Err result = curvature(d1, d2, nullptr, &k);
  // Where the curve is straight, d1 and d2 have no cross product to divide by.
  if (!result && k < DOUBLE_EPS) result = ERR_SINGULAR;
  if (!result) result = evaluateThirdDerivative(normalized, t, d3);
  if (err) *err = result;
  if (result) return 0;
  vecCross(d1, d2, binormal);
  return vecDot(binormal, d3) / vecDot(binormal, binormal);
}

Owner<GCurve> GCurve::offset(double dist, double const* normal, Err* err) const {
  Err ignored;
  Err& result = err ? *err : ignored;
  result = ERR_SUCCESS;
  // Comes before the checks, so a distance of 0 gives a copy even without a normal or a range.
  if (dist == 0) return copy();
  double range[2];
  if (!std::isfinite(dist) || !normal || vecIsNull(normal)) {
    result = ERR_BAD_ARGUMENTS;
  } else if (getGeomParamRange(range)) {
    result = ERR_FAILURE;
  }
  if (result) return nullptr;

  constexpr int stepsPerPiece = 16;
  OffsetCurveApproximator moved(dist, normal, this);
  // These are the parameters the approximation starts from. Half a turn of an arc has two pieces
  // and gets 2 * 16 + 1 = 33.
  moved.m_InitParamSet = getParamsByPiece(*this, range[0], range[1], stepsPerPiece);
  Owner<GHermiteSpline> spline(new GHermiteSpline(getTag()));
  if (spline->approximateFcn(moved)) {
    result = ERR_FAILURE;
    return nullptr;
  }
  if (!m_bound) spline->unBoundCurve();
  return spline;
}

Err GCurve::findAffineSpan(AffineSpan* span) const {
  double range[2], farthest;
  if (!span) return ERR_BAD_ARGUMENTS;
  if (getGeomParamRange(range)) return ERR_FAILURE;
  constexpr int steps = 32;
  Arr<double[3]> pnts(steps + 1);
  // The span is judged from 33 points at equal steps, both ends included.
  for (int i = 0; i <= steps; ++i) evaluate(false, std::lerp(range[0], range[1], double(i) / steps), pnts[i]);
  AffineSpan found;
  ConstVecAccessorFromArray<XYZ> const samples(pnts);
  if (Err const err = findAffineSpanOfPoints(samples, TessEpsCntrl().getVertexEps(), &found, &farthest)) return err;
  // Whatever origin the search chose, the span starts at the first point of the curve.
  found.m_frame.m_origin = XYZ(pnts[0]);
  *span = found;
  return ERR_SUCCESS;
}

Err GCurve::findAffineSpan(int* dim, double* pnt, double (*dirs)[3]) const {
  AffineSpan span;
  if (Err const err = findAffineSpan(&span)) return err;
  if (dim) *dim = span.dimension();
  if (pnt) std::copy_n(&span.origin()[0], 3, pnt);
  for (int i = 0; dirs && i < 3; ++i) std::copy_n(span[i], 3, dirs[i]);
  return ERR_SUCCESS;
}

Err GCurve::findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects, Arr<double>* params) const {
  if (singular) *singular = false;
  if (selfIntersects) *selfIntersects = false;
  if (params) params->clear();
  return isDegenerate(DOUBLE_EPS) ? ERR_SINGULAR : ERR_SUCCESS;
}

void GCurve::moveFrameTo(double t, AffineSpan* span) const {
  Frame& frame = span->m_frame;
  XYZ place, tangent, normal, bend[2];
  evaluate(false, t, place, nullptr, bend[0], tangent);
  frame.m_origin = place;
  // A single point, or a place without a direction, moves just the origin; the axes stay as they
  // were.
  if (span->dimension() == 0 || tangent.isZero()) return;
  if (span->dimension() > 1) {
    (void)evaluateThirdDerivative(false, t, bend[1]);  // where it is straight, the curve bends this way next
    // Lies in the plane of the old frame, so it must be computed before m_z is overwritten at the
    // end.
    vecCross(frame.m_z, tangent, normal);              // and all the time along its plane
    // The first candidate with a part across the tangent becomes the normal. The list holds
    // copies, so assigning normal in the loop doesn't spoil the third one.
    for (XYZ const& towards : {bend[0], bend[1], normal}) {
      normal = towards - tangent * vecDot(towards, tangent);
      if (!normal.unit()) break;
    }
  }
  // On a straight span, or if no candidate worked, any direction across the tangent will do.
  if (!normal.isUnit()) normal = getOrientedOrthoVecFrom(tangent);
  frame.m_x = tangent;
  frame.m_y = normal;
  vecCross(tangent, normal, frame.m_z);
}

Err GCurve::getPartitionRange(double const range[2], bool beyondBounds, double covered[2]) const {
  if (range && (!std::isfinite(range[0]) || !std::isfinite(range[1]))) return ERR_BAD_ARGUMENTS;
  double own[2];
  bool const open = getGeomParamRange(own) != ERR_SUCCESS;
  if (open && !range) return ERR_FAILURE;
  covered[0] = range ? std::min(range[0], range[1]) : own[0];
  covered[1] = range ? std::max(range[0], range[1]) : own[1];
  // With own bounds 0 to 1, a range given as 3 and -1 is sorted to -1 and 3, then cut to 0 and 1.
  // One that lies wholly outside shrinks to a single parameter at the nearer end.
  for (int end = 0; end < 2 && !beyondBounds && !open; ++end) covered[end] = std::clamp(covered[end], own[0], own[1]);
  return ERR_SUCCESS;
}

// Treats the curve as one segment, with a single span for all of it.
Err GCurve::findEquidimensionalPartition(TessEpsCntrl const&, Arr<EquidimensionalCurveSegment>* segments,
                                         double const range[2], bool withFrames, bool beyondBounds) const {
  double covered[2];
  if (!segments) return ERR_BAD_ARGUMENTS;
  if (Err const err = getPartitionRange(range, beyondBounds, covered)) return err;
  EquidimensionalCurveSegment segment{covered[0], covered[1], {}};
  if (findAffineSpan(&segment.span)) return ERR_FAILURE;
  if (withFrames) moveFrameTo(segment.start, &segment.span);
  // Cleared after the last step that can fail, so on an error the caller's list is unchanged.
  segments->clear();
  segments->append(segment);
  return ERR_SUCCESS;
}
