/*
 * Projects two curves onto a plane, crosses their images there and leads the crossings back to
 * parameters on the curves themselves. In projectedCurvesIntersect, projectCurveOntoPlaneOrChord
 * makes the images, buildCurveOffsetBand turns the second one into the border of a band if there
 * is a width, and intersectCurvesWithEndTouches finds the points on each piece of that border.
 * findParamOverPoint then follows the normal of the plane from a point back to the original curve.
 * The band is built in the plane, so projection has to come first.
 */
#include "gnodeutil/visitors/ProjectedCurvesIntersect.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "FirstRayIntersector";

// The raw parameter of the curve over a point of the plane.
static Err findParamOverPoint(GCurve const* curve, bool withinBounds, double const* pnt, Plane const& plane,
                              double* param) {
  // The image of the curve passes through the point just where the curve itself meets this line
  // along the normal.
  GLine const upright(/*bounded=*/false, pnt, plane.getNorm());
  Arr<double> params;
  if (intersectCurves(&upright, curve, /*withinBounds1=*/false, withinBounds, /*normalized1=*/false,
                      /*normalized2=*/false, nullptr, &params, nullptr) != CSR_POINTS)
    return A_FAIL(ERR_FAILURE, 5, "Unexpected intersection in projectedCurvesIntersect.");
  if (params.empty()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent output from intersectCurves.");
  // The curve passes over the point more than once, and nothing here tells which place is meant.
  if (params.size() > 1) return ERR_FAILURE;
  *param = params[0];
  return ERR_SUCCESS;
}

Err projectedCurvesIntersect(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                             Plane const& plane, CompareSetResult* result, bool normalized1, bool normalized2,
                             Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points, double bandHalfWidth) {
  // Set ahead of the checks, so that the early returns below leave a failure in it.
  if (result) *result = CSR_FAILURE;
  if (!curve1 || !curve2 || !result) return A_FAIL(ERR_FAILURE, 5, "Invalid input for projectedCurvesIntersect");
  Owner<GCurve> const projected1 = projectCurveOntoPlaneOrChord(curve1, plane);
  Owner<GCurve> projected2 = projectCurveOntoPlaneOrChord(curve2, plane);
  if (!projected1 || !projected2) return A_FAIL(ERR_FAILURE, 5, "Cannot project curve to plane.");
  if (params1) params1->clear();
  if (params2) params2->clear();

  bool const hasWidth = std::abs(bandHalfWidth) > DOUBLE_EPS;
  OwnerArr<GCurve> targets;
  buildCurveOffsetBand(projected2.get(), targets, plane, bandHalfWidth);
  // Without a band, the image of the second curve is itself the only target.
  if (targets.empty()) targets.append(std::move(projected2));

  for (int i = 0; i < targets.size(); ++i) {
    // Only points are asked for. Parameters on the images need not be those of the original
    // curves, so they are found anew over each point.
    Arr<double[3]> found;
    *result = intersectCurvesWithEndTouches(projected1.get(), targets[i], withinBounds1, withinBounds2, normalized1,
                                            normalized2, nullptr, nullptr, &found);
    if (*result == CSR_FAILURE) return ERR_FAILURE;
    // Points are added piece by piece, with one parameter each in the same order. The caller's
    // array isn't cleared here, so it must come in empty for the indices to match.
    if (points) points->appendAll(found);
    for (int j = 0; params1 && j < found.size(); ++j) {
      double param;
      if (Err const err = findParamOverPoint(curve1, withinBounds1, found[j], plane, &param)) return err;
      // Moves on along the curve by the half width, forwards if it is positive and backwards if
      // negative. On a line of unit speed, a crossing at 3 becomes 3.5 with 0.5, and 2.5 with
      // -0.5.
      if (hasWidth)
        if (Err const err = curve1->findNextParamGivenDist(param, std::abs(bandHalfWidth), bandHalfWidth >= 0,
                                                           /*tol=*/1e-6, &param))
          return err;
      // Normalizing comes last, as the steps above work on raw parameters.
      params1->append(normalized1 ? curve1->normalizeParam(param) : param);
    }
    if (!params2 || found.empty()) continue;
    A_WARN(8, "Code coverage: Getting pCurve2Params in projectedCurvesIntersect");
    for (auto const& pnt : found) {
      double param;
      if (Err const err = findParamOverPoint(curve2, withinBounds2, pnt, plane, &param)) return err;
      params2->append(normalized2 ? curve2->normalizeParam(param) : param);
    }
  }
  return ERR_SUCCESS;
}

// --- The band

namespace {

// Angles are counted from the first axis given to the arc, so the half circle lies evenly to both
// sides of that axis.
constexpr double FULL_CIRCLE[2] = {-PI, PI}, HALF_CIRCLE[2] = {-HALF_PI, HALF_PI};

void addLines(GLine const& line, OwnerArr<GCurve>& band, Plane const& plane, double halfWidth) {
  XYZ across;
  vecCross(line.getVec(), plane.getNorm(), across);
  // The offsets below are as long as the half width only if this vector has length 1.
  if (!almostEqual(across.length(), 1)) A_WARN(8, "Norm is not a unit");
  for (double const dist : {halfWidth, -halfWidth}) {
    Owner<GLine> copy = line.copy();
    (void)copy->move(across * dist);
    band.append(std::move(copy));
  }
}

void addArcs(GArc const& arc, OwnerArr<GCurve>& band, double halfWidth) {
  for (double const dist : {halfWidth, -halfWidth}) {
    // An inner arc exists only while its radius stays positive. Radius 2 with half width 0.5 gives
    // 2.5 and 1.5; with half width 3 it gives 5 alone, since -1 is dropped.
    if (!(arc.getRadius() + dist > DOUBLE_EPS)) continue;
    Owner<GArc> copy = arc.copy();
    copy->setRadius(arc.getRadius() + dist);
    band.append(std::move(copy));
  }
}

void addEllipses(GEllipse const& ellipse, OwnerArr<GCurve>& band, double halfWidth) {
  double a, b, x[3], y[3], centre[3], range[2];
  ellipse.getRadii(&a, &b);
  ellipse.getVecs(x, y, centre);
  ellipse.getEndParams(range);
  for (double const dist : {halfWidth, -halfWidth}) {
    // Both radii must stay positive: 3 and 1 with half width 2 give 5 and 3, while 1 and -1 are
    // dropped. The new ellipses are at the exact distance on the axes and only near it between
    // them.
    if (!(a + dist > DOUBLE_EPS && b + dist > DOUBLE_EPS)) continue;
    band.append(new GEllipse(centre, a + dist, b + dist, x, y, ellipse.isBound() ? range : nullptr));
  }
}

void addCap(GCurve const& curve, int end, OwnerArr<GCurve>& band, Plane const& plane, double radius) {
  XYZ pnt, outward;
  curve.evaluate(/*normalized=*/true, end, pnt, nullptr, nullptr, outward);
  // The direction at the start points into the curve, so it is turned round to face away from it.
  if (end == 0) outward = -outward;
  // Without a direction there is no outer side to choose, so the whole circle is taken.
  if (outward.length() < DOUBLE_EPS) {
    band.append(new GArc(pnt, radius, plane.getXDir(), plane.getYDir(), FULL_CIRCLE));
  } else {
    XYZ across;
    vecCross(outward, plane.getNorm(), across);
    // Angle 0 points away from the curve, so the half circle bulges outwards and its ends meet
    // those of the two offset curves.
    band.append(new GArc(pnt, radius, outward, across, HALF_CIRCLE));
  }
}

}

void buildCurveOffsetBand(GCurve const* curve, OwnerArr<GCurve>& band, Plane const& plane, double halfWidth) {
  double const radius = std::abs(halfWidth);
  if (radius <= DOUBLE_EPS) return;
  // A curve shrunk to a point, such as the chord made for a line along the normal, has a circle
  // for its band.
  if (curve->isDegenerate(DOUBLE_EPS)) {
    XYZ start;
    curve->getEnd(0, start);
    band.append(new GArc(start, radius, plane.getXDir(), plane.getYDir(), FULL_CIRCLE));
    return;
  }
  // The caller's array may already hold curves, so the check below compares with this count
  // instead of zero.
  int const before = band.size();
  switch (curve->curveType()) {
    case GCT_LINE:
      A_REQUIRE(curve->isKindOf(GLine::s_GetARunTimeClass()));
      addLines(static_cast<GLine const&>(*curve), band, plane, halfWidth);
      break;
    case GCT_ARC:
      A_REQUIRE(curve->isKindOf(GArc::s_GetARunTimeClass()));
      addArcs(static_cast<GArc const&>(*curve), band, halfWidth);
      break;
    case GCT_ELLIPSE:
      A_REQUIRE(curve->isKindOf(GEllipse::s_GetARunTimeClass()));
      addEllipses(static_cast<GEllipse const&>(*curve), band, halfWidth);
      break;
    default:
      return;
  }
  // Caps close the band at the ends, which an unbounded curve doesn't have.
  if (band.size() == before || !curve->isBound()) return;
  for (int const end : {0, 1}) addCap(*curve, end, band, plane, radius);
}

// --- Touching ends

CompareSetResult intersectCurvesWithEndTouches(GCurve const* curve1, GCurve const* curve2, bool withinBounds1,
                                               bool withinBounds2, bool normalized1, bool normalized2,
                                               Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points) {
  CompareSetResult const result =
      intersectCurves(curve1, curve2, withinBounds1, withinBounds2, normalized1, normalized2, params1, params2, points);
  if (result == CSR_FAILURE) return result;
  A_REQUIRE(points, CSR_FAILURE);
  // The ends are tried only if the curves aren't disjoint and yet no point was found.
  if (!points->empty() || result == CSR_DISJOINT) return result;

  struct Side {
    GCurve const* curve;
    bool normalized;
    Arr<double>* params;
  } const sides[2] = {{curve1, normalized1, params1}, {curve2, normalized2, params2}};
  for (int const i : {0, 1}) {
    Side const &own = sides[i], &other = sides[1 - i];
    if (!own.curve->isBound()) continue;
    for (int const end : {0, 1}) {
      double pnt[3], foot[3], param, dist;
      bool isInside;
      own.curve->getEnd(end, pnt);
      // A nonzero return is a failure. The negated comparison also turns down a distance that is
      // not a number.
      if (other.curve->projectPoint(pnt, foot, &param, other.normalized, &dist, &isInside) || !isInside ||
          !(dist < DOUBLE_EPS))
        continue;
      // In normalized form, the ends of a curve are at 0 and 1, which are the end indices
      // themselves.
      if (own.params) own.params->append(own.normalized ? end : own.curve->getEndParam(end));
      if (other.params) other.params->append(param);
      points->append(foot);
    }
  }
  return result;
}

Owner<GCurve> projectCurveOntoPlaneOrChord(GCurve const* curve, Plane const& plane) {
  if (Owner<GCurve> projected = projectCurveOnToPlane(curve, plane.getOrigin(), plane.getNorm(), /*arcsOnly=*/false))
    return projected;
  double range[2];
  // Without a parameter range there are no ends to draw a chord between.
  if (curve->getGeomParamRange(range)) return nullptr;
  XYZ ends[2];
  for (int const i : {0, 1}) {
    curve->evaluate(/*normalized=*/false, range[i], ends[i]);
    ends[i] = plane.projectPntToPlane(ends[i]);
  }
  Owner<GLine> chord(new GLine(ends));
  // Both ends fall on one point. The line gets a direction in the plane so that it has a valid
  // one, then its range is closed to a single parameter, which keeps it a point.
  if (chord->isDegenerate(DOUBLE_EPS)) {
    (void)chord->changeVec(plane.getXDir());
    chord->setEndParam(1, chord->getEndParam(0));
  }
  return chord;
}
