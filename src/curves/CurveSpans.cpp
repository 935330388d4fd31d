#include "curves/CurveSpans.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveUtilInternal";

namespace {

constexpr double UNBOUND_LINE_LENGTH = 10;
constexpr double PARALLEL_SINE_SQR = 1e-9;

double getVertexEps() { return TessEpsCntrl().getVertexEps(); }

AffineSpan getSpanOfPlane(Plane const& plane) {
  AffineSpan span;
  span.m_dimension = 2;
  span.m_frame.m_origin = plane.getOrigin();
  span.m_frame.m_x = plane.getXDir();
  span.m_frame.m_y = plane.getYDir();
  vecCross(span.m_frame.m_x, span.m_frame.m_y, span.m_frame.m_z);
  return span;
}

// The part of a length that leads out of the other span, for a curve that fills its own.
Err findShareOutOfSpan(AffineSpan const& span, AffineSpan const& other, double* share) {
  int const own = span.dimension(), others = other.dimension();
  *share = 1;
  if (others < own) return ERR_SUCCESS;
  if (own == 1 && others == 2) {
    *share = std::abs(vecDot(span[0], other[2]));
    return ERR_SUCCESS;
  }
  if (own != others || own < 1) return A_FAIL(ERR_FAILURE, 8, "Unexpected dimension for affine span.");
  int const axis = own == 1 ? 0 : 2;
  double cross[3];
  vecCross(span[axis], other[axis], cross);
  double const sineSqr = vecDot(cross, cross);
  *share = sineSqr < PARALLEL_SINE_SQR ? 0 : std::sqrt(sineSqr);
  return ERR_SUCCESS;
}

void growDistance(AffineSpan const& other, double const* pnt, double* greatest) {
  double dist = 0;
  (void)projectPointToAffineSpan(pnt, other, &dist);
  *greatest = std::max(*greatest, dist);
}

// Both take the points whose hull holds the spline.
double getHullDistance(GNurbSpline const& spline, AffineSpan const& other) {
  double greatest = 0;
  for (WPoint const& pnt : spline.getCtrlPnts()) growDistance(other, XYZ(pnt.x, pnt.y, pnt.z), &greatest);
  return greatest;
}

double getHullDistance(GHermiteSpline const& spline, AffineSpan const& other) {
  Arr<double> const& nodes = spline.getParams();
  double greatest = 0;
  for (int i = 0; i < nodes.size(); ++i)
    for (int nbr = std::max(i - 1, 0); nbr <= std::min(i + 1, nodes.size() - 1); ++nbr) {
      double control[3];
      vecLinCom(1, spline.getPnts()[i], (nodes[nbr] - nodes[i]) / 3, spline.getTangents()[i], control);
      growDistance(other, control, &greatest);
    }
  return greatest;
}

template <class Spline>
Err findHullDistance(GCurve const& curve, AffineSpan const& other, double* dist) {
  if (!curve.isKindOf(Spline::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 8, "Inconsistency between curveType() and downcast().");
  *dist = getHullDistance(static_cast<Spline const&>(curve), other);
  return ERR_SUCCESS;
}

}

Err curveLiesInPlane(GCurve const* curve, Plane const& plane, bool* lies, double* maxDist) {
  static char const A_SOURCE[] = "CurveUtil";
  if (lies) *lies = false;
  if (maxDist) *maxDist = 0;
  if (!curve || !lies) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curveLiesInPlane.");
  AffineSpan span;
  if (curve->findAffineSpan(&span) || curveWithSpanLiesInPlane(curve, span, plane, lies, maxDist)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err curveWithSpanLiesInPlane(GCurve const* curve, AffineSpan const& span, Plane const& plane, bool* lies,
                             double* maxDist) {
  if (lies) *lies = false;
  if (maxDist) *maxDist = 0;
  if (!curve || !lies) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for curveWithSpanLiesInPlane.");
  if (span.dimension() == 3) return ERR_SUCCESS;
  double const originDist = planePntDist(span.origin(), plane.getOrigin(), plane.getNorm());
  if (originDist > getVertexEps()) return ERR_SUCCESS;

  bool isExact = span.dimension() == 0 || originDist < DOUBLE_EPS;
  for (int i = 0; i < span.dimension(); ++i) isExact = isExact && vecsAreOrthogonalExact(span[i], plane.getNorm());
  if (isExact) {
    *lies = true;
    return ERR_SUCCESS;
  }
  double dist;
  if (estimateDistOfCrvWithSpanToOtherSpan(curve, span, getSpanOfPlane(plane), &dist)) return ERR_FAILURE;
  *lies = dist <= getVertexEps();
  if (maxDist && *lies) *maxDist = dist;
  return ERR_SUCCESS;
}

Err curvesAreCoplanar(GCurve const* c1, GCurve const* c2, bool* coplanar, bool* collinear, Plane* plane,
                      double* maxDist) {
  static char const A_SOURCE[] = "CurveUtil";
  if (coplanar) *coplanar = false;
  if (collinear) *collinear = false;
  if (maxDist) *maxDist = 0;
  if (!c1 || !c2 || !coplanar) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curvesAreCoplanar.");
  GCurve const* const curves[2] = {c1, c2};
  AffineSpan spans[2], combined;
  for (int i = 0; i < 2; ++i) {
    if (curves[i]->findAffineSpan(&spans[i])) return ERR_FAILURE;
    if (spans[i].dimension() == 3) return ERR_SUCCESS;
  }
  for (AffineSpan const& span : spans)
    if (combineAffineSpans(getVertexEps(), &combined, span)) return ERR_FAILURE;
  if (combined.dimension() == 3) return ERR_SUCCESS;

  double greatest = 0;
  for (int i = 0; i < 2; ++i) {
    double dist;
    if (estimateDistOfCrvWithSpanToOtherSpan(curves[i], spans[i], combined, &dist)) return ERR_FAILURE;
    if (dist > getVertexEps()) return ERR_SUCCESS;
    greatest = std::max(greatest, dist);
  }
  *coplanar = true;
  if (maxDist) *maxDist = greatest;
  if (collinear) *collinear = combined.dimension() < 2;
  if (plane && combined.dimension() == 2) plane->setVecs(combined[0], combined[1], nullptr, combined.origin());
  return ERR_SUCCESS;
}

Err estimateDistOfCrvWithSpanToOtherSpan(GCurve const* curve, AffineSpan const& span, AffineSpan const& other,
                                         double* dist) {
  if (dist) *dist = 0;
  if (!curve || !dist) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for estimateDistOfCrvWithSpanToOtherSpan.");
  if (span.dimension() == 3)
    return A_FAIL(
        ERR_FAILURE, 8,
        "estimateDistOfCrvWithSpanToOtherSpan requires the dimension of the curve's affine span to be at most two.");
  if (other.dimension() == 3) return ERR_SUCCESS;
  double originDist;
  if (projectPointToAffineSpan(span.origin(), other, &originDist)) return ERR_FAILURE;
  if (span.dimension() == 0) {
    *dist = originDist;
    return ERR_SUCCESS;
  }

  switch (curve->curveType()) {
    case GCT_LINE:
    case GCT_ARC:
    case GCT_ELLIPSE:
    case GCT_HELIX: {  // a flat one, which is an arc, or one without a radius
      double share;
      if (Err const err = findShareOutOfSpan(span, other, &share)) return err;
      bool const isInfinite = curve->curveType() == GCT_LINE && !curve->isBound();
      *dist = originDist;
      if (share > 0) *dist += (isInfinite ? UNBOUND_LINE_LENGTH : curve->approxLength()) * share;
      return ERR_SUCCESS;
    }
    case GCT_HERMITE:
      return findHullDistance<GHermiteSpline>(*curve, other, dist);
    case GCT_NURBS:
      return findHullDistance<GNurbSpline>(*curve, other, dist);
    default:
      A_WARN(8, "Unhandled curve type in curveLiesInPlane.");
      return ERR_FAILURE;
  }
}

Err estimateDistOfCrvWithSpanToOtherSpanStrata(GCurve const* curve, AffineSpan const& span, AffineSpan const& other,
                                               Arr<double>* dists) {
  if (dists) dists->clear();
  if (!curve || !dists || other.dimension() < 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for estimateDistOfCrvWithSpanToOtherSpanStrata.");
  if (span.dimension() == 3)
    return A_FAIL(
        ERR_FAILURE, 8,
        "estimateDistOfCrvWithSpanToOtherSpanStrata requires the dimension of the curve's affine span to be at most "
        "two.");
  dists->resize(4 - other.dimension());
  AffineSpan stratum = other;
  for (double& dist : *dists) {
    if (estimateDistOfCrvWithSpanToOtherSpan(curve, span, stratum, &dist)) return ERR_FAILURE;
    ++stratum.m_dimension;
  }
  return ERR_SUCCESS;
}
