/*
 * Builds curves and debug faces on a triangle of the seed's plane that is parametrised by the unit
 * square. Lines with one constant parameter become straight segments between two evaluated ends,
 * while slanted lines of the square are approximated by a spline, which a helper feeds with points
 * and derivatives from the adapter. The debug face is bounded by curves that the seed makes along
 * a clamped box. The corner (1, 1) needs care, since it has no single image point.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "quilts/patches/BoxSides.h"
#include "quilts/patches/TriangularCrossSurfAdapter.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// Parameters above this count as 1, so that the open corner is recognised in spite of rounding
// errors.
constexpr double UPPER_END = 1 - DOUBLE_EPS;

// The result is a straight line between the images of the two ends, so nothing is approximated and
// the last flag has no effect. value is the constant parameter, at index 1 - idx.
Err TriangularCrossSurfAdapter::createIsoparametricCurve(Surface const* seed, int idx, double t0, double t1,
                                                         double value, Owner<GCurve>* curve, bool) const {
  if (!seed || (idx != 0 && idx != 1) || !curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  curve->reset();
  if (t1 - t0 < DOUBLE_EPS) return ERR_TOO_SHORT;

  XYZ pnts[2];
  Err errs[2];
  SingularityType types[2] = {NOT_SINGULAR, NOT_SINGULAR};
  for (int end = 0; end < 2; ++end) {
    UV uv;
    uv[idx] = end == 0 ? t0 : t1;
    uv[1 - idx] = value;
    errs[end] = evaluateUVa(seed, uv, pnts[end], nullptr, &types[end], nullptr);
  }
  if (errs[0] == ERR_OUTSIDE || errs[1] == ERR_OUTSIDE) return ERR_OUTSIDE;
  // An end on a collapsed side has one definite point and may bound the line. Any other
  // singularity, as at the open corner, leaves the end undetermined, and this is reported even if
  // the other end is a point.
  for (int end = 0; end < 2; ++end)
    if (errs[end] == ERR_SINGULAR && types[end] != POINT_SINGULARITY) return ERR_NO_SINGLE_POINT;
  for (Err const err : errs)
    if (err && err != ERR_SINGULAR) return A_FAIL(ERR_FAILURE, 8, "Interesting");
  // Only point singularities are left here. With one at both ends the whole stretch lies on a
  // collapsed side and has no length.
  if (errs[0] && errs[1]) return ERR_TOO_SHORT;
  if (vecDist(pnts[0], pnts[1]) < DOUBLE_EPS) return ERR_TOO_SHORT;
  curve->reset(new GLine(/*bounded=*/true, pnts[0], pnts[1], -1));
  return ERR_SUCCESS;
}

namespace {

// The image of a segment of the square, for its approximation by a spline.
class LinearParametricCurveApproximatorHelper : public SplineApproximatorHelper {
 public:
  LinearParametricCurveApproximatorHelper(TriangularCrossSurfAdapter const& adapter, Surface const& seed, UV const& q0,
                                          UV const& q1)
      : m_adapter(adapter), m_seed(seed), m_q0(q0), m_q1(q1) {
    m_InitParamSet.append(0.0);
    m_InitParamSet.append(1.0);
  }

  // t runs from 0 at the first end to 1 at the second. The derivative follows from the chain rule:
  // from (0, 0.2) to (1, 0.7) it is the derivative by the first parameter plus 0.5 times that by
  // the second.
  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    UV const uv = m_q0 * (1 - t) + m_q1 * t;
    XYZ place;
    Err const err = m_adapter.evaluateUVa(&m_seed, uv, place, nullptr, nullptr, nullptr);
    // A singular place still yields a usable point, so only other errors stop the approximation.
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
    if (pnt) vecScale(place, 1, pnt);
    if (!deriv) return ERR_SUCCESS;
    double derivs[2][3];
    if (m_adapter.computeApproximateDeriv(&m_seed, uv, derivs)) return ERR_FAILURE;
    vecLinCom(m_q1.u - m_q0.u, derivs[0], m_q1.v - m_q0.v, derivs[1], deriv);
    return ERR_SUCCESS;
  }

  Err checkFcn(double t, double const* pnt, double const*, bool* bad) override {
    XYZ exact;
    if (Err const err = evaluateFcn(t, exact, nullptr)) return err;
    double const tol = TessEpsCntrl().getVertexEps();
    *bad = vecDistSqr(pnt, exact) > tol * tol;
    return ERR_SUCCESS;
  }

 private:
  TriangularCrossSurfAdapter const& m_adapter;
  Surface const& m_seed;
  UV const m_q0, m_q1;
};

}

// The line is a * u + b * v + c = 0 in the square, and idx names the parameter that runs from t0
// to t1. The other one is solved for, so its coefficient must not vanish.
Err TriangularCrossSurfAdapter::createLinearParametricCurve(Surface const* seed, int idx, double t0, double t1,
                                                            double a, double b, double c, Owner<GCurve>* curve,
                                                            bool exactOnly) const {
  if ((idx != 0 && idx != 1) || !(std::abs(idx == 0 ? b : a) > DOUBLE_EPS) || !curve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "TriangularCrossSurfAdapter::createLinearParametricCurve() is being abused by bad arguments");
  curve->reset();
  if (t0 < -DOUBLE_EPS || t1 > 1 + DOUBLE_EPS)
    return A_FAIL(ERR_OUTSIDE, 8,
                  "TriangularCrossSurfAdapter::createLinearParametricCurve() is called for a bad range");
  // With a vanishing first coefficient the test above leaves only idx = 0, so the second parameter
  // is constant: 2 * v - 1 = 0 gives 0.5.
  if (std::abs(a) <= DOUBLE_EPS) return createIsoparametricCurve(seed, idx, t0, t1, -c / b, curve, exactOnly);
  if (std::abs(b) <= DOUBLE_EPS) return createIsoparametricCurve(seed, idx, t0, t1, -c / a, curve, exactOnly);
  if (exactOnly)
    A_WARN(8,
           "TriangularCrossSurfAdapter::createLinearParametricCurve() currently does not support 'exactOnly' mode. The "
           "non-exatc curev will be constructed. Do you really need an exact one?");

  // For idx = 0 and the line u + 2 * v - 1 = 0, t = 0.5 gives -(0.5 - 1) / 2 = 0.25.
  auto const getOther = [=](double t) { return idx == 0 ? -(a * t + c) / b : -(b * t + c) / a; };
  double const s0 = getOther(t0), s1 = getOther(t1);
  if (s0 < -DOUBLE_EPS || s1 > 1 + DOUBLE_EPS)
    return A_FAIL(ERR_OUTSIDE, 8,
                  "TriangularCrossSurfAdapter::createLinearParametricCurve() is called for a bad secondary range");
  UV const ends[2] = {idx == 0 ? UV(t0, s0) : UV(s0, t0), idx == 0 ? UV(t1, s1) : UV(s1, t1)};
  UV pulledIn[2];
  for (int i = 0; i < 2; ++i) {  // the corner (1, 1) has no point
    bool const isOpenCorner = ends[i].u > UPPER_END && ends[i].v > UPPER_END;
    pulledIn[i] = isOpenCorner ? ends[i] * 0.99 + ends[1 - i] * 0.005 : ends[i];
  }

  if (!seed)
    return A_FAIL(ERR_FAILURE, 8,
                  "TriangularCrossSurfAdapter::createLinearParametricCurve() cannot initialize a healthy helper");
  LinearParametricCurveApproximatorHelper helper(*this, *seed, pulledIn[0], pulledIn[1]);
  Owner<GHermiteSpline> spline(new GHermiteSpline);
  if (spline->approximateFcn(helper))
    return A_FAIL(ERR_FAILURE, 8,
                  "TriangularCrossSurfAdapter::createLinearParametricCurve()'s helper cannot generate a curve");
  *curve = std::move(spline);
  return ERR_SUCCESS;
}

// The seed's own iso-lines around the box, counter-clockwise. At the open corner a line takes the place of the side there.
static Err makeBoundary(Surface const& seed, double const (&box)[2][2], OwnerArr<GCurve>& boundary) {
  std::array<SideOfBox, 4> const sides = getSidesOfBox(box[0], box[1]);
  Owner<GCurve> curves[4];
  bool const reachesOpenCorner = box[1][0] > UPPER_END && box[1][1] > UPPER_END;
  for (int i = 0; i < 4; ++i) {
    if (reachesOpenCorner && i % 2 == 1) continue;
    auto const& [varyingIdx, start, end, value] = sides[i];
    if (seed.createIsoparametricCurve(varyingIdx, start, end, value, &curves[i]) || !curves[i])
      return A_FAIL(ERR_FAILURE, 8, "Strange");
  }
  if (reachesOpenCorner) {
    XYZ bottomEnd, topStart;
    curves[0]->getEnd(1, bottomEnd);
    curves[2]->getEnd(0, topStart);
    curves[1].reset(new GLine(/*bounded=*/true, bottomEnd, topStart, -1));
  }
  for (Owner<GCurve>& curve : curves)
    if (curve) boundary.append(std::move(curve));
  return ERR_SUCCESS;
}

// nodes receives copies of the boundary curves, and geometry a face made with the curves
// themselves. Either may be null, but not both. If adding the face fails, the copies already
// appended stay in nodes.
Err TriangularCrossSurfAdapter::generateDebugGraphicsForFaces(Surface const* seed, double const (*envelope)[2],
                                                              int hist0, int hist2, Geometry* geometry,
                                                              OwnerArr<GNode>* nodes) const {
  if (!seed || !envelope || (!geometry && !nodes) || !(envelope[1][0] >= envelope[0][0] + DOUBLE_EPS) ||
      !(envelope[1][1] >= envelope[0][1] + DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "TriangularCrossSurfAdapter::generateDebugGraphicsForFaces() is abused by bad arguments");
  double box[2][2];
  for (int i = 0; i < 2; ++i) {
    if (envelope[0][i] < -DOUBLE_EPS || envelope[1][i] > 1 + DOUBLE_EPS)
      return A_FAIL(ERR_OUTSIDE, 8,
                    "TriangularCrossSurfAdapter::generateDebugGraphicsForFaces() is called for a misplaced envelope");
    // A bound up to DOUBLE_EPS outside the square passes the test above and is moved onto 0 or 1,
    // so the seed is not asked for curves beyond it.
    for (int end = 0; end < 2; ++end) box[end][i] = std::clamp(envelope[end][i], 0.0, 1.0);
  }

  OwnerArr<GCurve> boundary;
  if (Err const err = makeBoundary(*seed, box, boundary)) return err;
  CurveLoop loop(/*open=*/false);
  for (int i = 0; i < boundary.size(); ++i) {
    boundary[i]->setTag(i);
    // The copy has to come first, as release() in the next step gives the curve up.
    if (nodes) nodes->append(boundary[i]->copy());
    if (geometry) loop.append(boundary.release(i));
  }
  if (!geometry) return ERR_SUCCESS;
  FaceHist const hist(hist0, 0, hist2);
  Face* const face = geometry->addFace(&loop, *seed, &hist);
  if (!face)
    return A_FAIL(ERR_FAILURE, 8,
                  "Geometry::addFace() failed in TriangularCrossSurfAdapter::generateDebugGraphicsForFaces()");
  face->setFlag(GF_TWO_SIDED, true);
  face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}
