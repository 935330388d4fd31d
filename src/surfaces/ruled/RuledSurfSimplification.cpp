// Which plane, cylinder or cone a ruled surface is, and whether its rulings are parallel.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "curves/CurveSpans.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

using GeomType = RuledSurf::RuledSurfGeomType;

GeomType getPointCurveSurfaceType(double const* pnt, GCurve const& curve) {
  double dist = 0;
  bool isInside = false;
  Err const err = curve.projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &dist, &isInside);
  if (err && err != ERR_SINGULAR)
    return A_FAIL(RuledSurf::RuledSurfBad, 5, "GCurve::projectPoint failed in getPointCurveSurfaceType.");
  // On the circle beside an arc there still is an area between them.
  if (dist <= DOUBLE_EPS && (isInside || curve.curveType() == GCT_LINE)) return RuledSurf::RuledSurfSingular;
  if (curve.curveType() == GCT_LINE) return RuledSurf::RuledSurfPlane;
  if (curve.curveType() != GCT_ARC) return RuledSurf::RuledSurfOther;
  auto const* const arc = curveCast<GArc>(&curve);
  if (!arc) return A_FAIL(RuledSurf::RuledSurfBad, 5, "curveType() may be mistaken.");
  double normal[3], toApex[3];
  arc->getVecs(nullptr, nullptr, normal, nullptr);
  vecSub(pnt, arc->getCenter(), toApex);
  return vecsAreParallel(normal, toApex) && linePntDist(pnt, arc->getCenter(), normal) <= DOUBLE_EPS
             ? RuledSurf::RuledSurfCone
             : RuledSurf::RuledSurfOther;
}

// What holds for both kinds before their geometry is looked at. Other: go on.
template <class Kind>
GeomType checkProfiles(Kind const& curve1, Kind const& curve2, char const* invalid) {
  if (!curve1.isBound() || !curve2.isBound()) return A_FAIL(RuledSurf::RuledSurfBad, 5, "%s", invalid);
  if (!curve1.isDegenerate(DOUBLE_EPS) && !curve2.isDegenerate(DOUBLE_EPS)) return RuledSurf::RuledSurfOther;
  return A_FAIL(RuledSurf::RuledSurfSingular, 5, "A ruled surface should not use degenerate profile curves.");
}

GeomType getLineLineSurfaceType(GLine const& line1, GLine const& line2) {
  GeomType const checked = checkProfiles(line1, line2, "Invalid input for RuledSurfGeomType getLineLineSurfaceType.");
  if (checked != RuledSurf::RuledSurfOther) return checked;
  int const sense = vecsAreParallel(line1.getVec(), line2.getVec());
  if (sense < 0 || (sense > 0 && line1.pntLineDist(line2.getOrigin()) < TessEpsCntrl().getVertexEps()))
    return RuledSurf::RuledSurfSingular;
  double between[3];
  vecSub(line2.getOrigin(), line1.getOrigin(), between);
  return std::abs(vecVolume(line1.getVec(), line2.getVec(), between)) <= DOUBLE_EPS ? RuledSurf::RuledSurfPlane
                                                                                    : RuledSurf::RuledSurfOther;
}

// Arcs about one axis make a cylinder or cone only when each ruling stays in a plane through the axis: they must begin in
// the same direction from it and turn the same way by the same angle.
GeomType getArcArcSurfaceType(GArc const& arc1, GArc const& arc2) {
  GeomType const checked = checkProfiles(arc1, arc2, "Invalid input for RuledSurfGeomType getArcArcSurfaceType.");
  if (checked != RuledSurf::RuledSurfOther) return checked;
  double axes[2][3], between[3], radial[2][3];
  arc1.getVecs(nullptr, nullptr, axes[0], nullptr);
  arc2.getVecs(nullptr, nullptr, axes[1], nullptr);
  int const sense = vecsAreParallel(axes[0], axes[1]);
  if (!sense) return RuledSurf::RuledSurfOther;
  vecSub(arc2.getCenter(), arc1.getCenter(), between);
  if (vecIsNull(between) || vecsAreOrthogonal(between, axes[0])) return RuledSurf::RuledSurfPlane;

  double const sweeps[2] = {arc1.getEndParam(1) - arc1.getEndParam(0), arc2.getEndParam(1) - arc2.getEndParam(0)};
  if (sense < 0 || !almostEqual(sweeps[0], sweeps[1]) || !vecsAreParallel(between, axes[0]) ||
      linePntDist(arc2.getCenter(), arc1.getCenter(), axes[0]) > DOUBLE_EPS ||
      linePntDist(arc1.getCenter(), arc2.getCenter(), axes[1]) > DOUBLE_EPS)
    return RuledSurf::RuledSurfOther;
  arc1.getEnd(0, radial[0]);
  arc2.getEnd(0, radial[1]);
  vecSub(radial[0], arc1.getCenter(), radial[0]);
  vecSub(radial[1], arc2.getCenter(), radial[1]);
  if (vecsAreParallel(radial[0], radial[1]) != 1) return RuledSurf::RuledSurfOther;
  return almostEqual(arc1.getRadius(), arc2.getRadius()) ? RuledSurf::RuledSurfCylinder : RuledSurf::RuledSurfCone;
}

GeomType getCoplanarSurfaceType(GCurve const& curve1, GCurve const& curve2) {
  bool coplanar = false, collinear = false;
  double deviation = 0;
  if (curvesAreCoplanar(&curve1, &curve2, &coplanar, &collinear, nullptr, &deviation)) return RuledSurf::RuledSurfBad;
  if (coplanar && deviation > 0.1 * TessEpsCntrl().getVertexEps()) return RuledSurf::RuledSurfOther;
  if (collinear) return RuledSurf::RuledSurfSingular;
  return coplanar ? RuledSurf::RuledSurfPlane : RuledSurf::RuledSurfOther;
}

}

RuledSurf::RuledSurfGeomType RuledSurf::getGeomType() const {
  GCurve const *const curve1 = curveAt(0), *const curve2 = curveAt(1);
  if (!curve1 && !curve2) return RuledSurfSingular;
  if (!curve1 || !curve2)
    return curve1 ? getPointCurveSurfaceType(m_Point2, *curve1) : getPointCurveSurfaceType(m_Point1, *curve2);

  if (isLine(0) && isLine(1)) {
    auto const *const line1 = curveCast<GLine>(curve1), *const line2 = curveCast<GLine>(curve2);
    return line1 && line2 ? getLineLineSurfaceType(*line1, *line2)
                          : A_FAIL(RuledSurf::RuledSurfBad, 5, "downcast and curveType are inconsistent.");
  }
  if (isArc(0) && isArc(1)) {
    auto const *const arc1 = curveCast<GArc>(curve1), *const arc2 = curveCast<GArc>(curve2);
    return arc1 && arc2 ? getArcArcSurfaceType(*arc1, *arc2)
                        : A_FAIL(RuledSurf::RuledSurfBad, 5, "downcast and curveType are inconsistent.");
  }
  if (m_isGeneric.load(std::memory_order_relaxed)) return RuledSurfOther;
  RuledSurfGeomType const type = getCoplanarSurfaceType(*curve1, *curve2);
  if (type == RuledSurfOther) m_isGeneric.store(true, std::memory_order_relaxed);
  return type;
}

namespace {

// A profile about the axis of a cone; a point has no radius.
struct RoundProfile {
  double centre[3], start[3], radius = 0;

  RoundProfile(RuledSurf const& surface, int index) {
    if (auto const* arc = curveCast<GArc>(surface.getProfileCurve(index))) {
      vecScale(arc->getCenter(), 1, centre);
      arc->getEnd(0, start);
      radius = arc->getRadius();
    } else {
      (void)surface.getProfilePoint(index, centre);
      vecScale(centre, 1, start);
    }
  }
};

Owner<Surface> makeCone(RuledSurf const& surface) {
  RoundProfile const profiles[2] = {{surface, 0}, {surface, 1}};
  int const smaller = profiles[0].radius < profiles[1].radius ? 0 : 1;
  RoundProfile const &small = profiles[smaller], &large = profiles[1 - smaller];
  double axis[3];
  vecSub(large.centre, small.centre, axis);
  if (vecUnit(axis)) return nullptr;
  GLine generator(small.start, large.start);
  if (small.radius > 0) {
    GLine const axisLine(false, small.centre, axis);
    double param = 0, apex[3];
    if (lineXline(&generator, &axisLine, &param, nullptr)) return nullptr;
    generator.evaluate(false, param, apex);
    generator.setOrigin(apex);
  }
  return Owner<Surface>(new ConeSurf(&generator, axis));
}

Owner<Surface> makeCylinder(RuledSurf const& surface) {
  auto const* const arc = curveCast<GArc>(surface.getProfileCurve(0));
  if (arc) return Owner<Surface>(new CylSurf(arc));
  return A_FAIL(nullptr, 8, "Invalid arc as profile curve 1.");
}

// Null without a normal: the surface has no area.
Owner<Surface> makePlane(double const* pnt, double const* normal) {
  return vecIsNull(normal) ? nullptr : Owner<Surface>(new Plane(normal, pnt));
}

// Between lines of different lengths the parameter lines aren't parallel: no affine map takes them to a plane's.
bool isParallelogram(GCurve const* curve1, GCurve const* curve2) {
  auto const *const line1 = curveCast<GLine>(curve1), *const line2 = curveCast<GLine>(curve2);
  return line1 && line2 && vecsAreParallel(line1->getVec(), line2->getVec()) == 1 &&
         almostEqual(line1->approxLength(), line2->approxLength());
}

}

void RuledSurf::findPlaneNormal(double* N) const {
  evaluate(UV(0.5, 0.5), nullptr, nullptr, nullptr, N);
  // Coplanar profiles may touch in the middle, or their rulings cross there.
  if (vecIsNull(N)) evaluate(UV(0.25, 0.25), nullptr, nullptr, nullptr, N);
}

RuledSurf::RuledSurfGeomType RuledSurf::getSimplifiedSurface(Owner<Surface>* simplified, bool setEnvelope,
                                                             Owner<SurfParamTrf>* trf) const {
  if (trf) trf->reset();
  if (simplified) simplified->reset();
  RuledSurfGeomType const type = getGeomType();
  if (!simplified) return A_FAIL(type, 8, "Invalid input for RuledSurf::getSimplifiedSurface.");
  if (type != RuledSurfPlane && type != RuledSurfCylinder && type != RuledSurfCone) return type;

  // The map is affine, so that one place fixes it, and the normal keeps its side.
  UV const middle(0.5, 0.5);
  XYZ pnt, normal, twinNormal, D1[2], twinD1[2];
  evaluate(middle, pnt, reinterpret_cast<double(*)[3]>(D1), nullptr, normal);
  if (type == RuledSurfPlane) findPlaneNormal(normal);
  Owner<Surface> twin = type == RuledSurfPlane      ? makePlane(pnt, normal)
                        : type == RuledSurfCylinder ? makeCylinder(*this)
                                                    : makeCone(*this);
  if (!twin) return type;
  UV twinUV;
  double dist = 0;
  Err const err = twin->projectPntToSurf(pnt, twinUV, &dist);
  twin->evaluate(twinUV, nullptr, reinterpret_cast<double(*)[3]>(twinD1), nullptr, twinNormal);
  if (vecDot(normal, twinNormal) < 0) twin->reverseOrientation();
  *simplified = std::move(twin);

  bool const isRound = type != RuledSurfPlane;
  bool const mapsEnvelope = isRound && setEnvelope && isEnvelopeSet();
  bool const givesMap = trf && !areCoEdgeCurvesDisabled() && (isRound || isParallelogram(curveAt(0), curveAt(1)));
  if (!mapsEnvelope && !givesMap) return type;
  TrfUV map;
  char const* const problem =
      err                                    ? "projectPntToSurf failed in RuledSurf::getSimplifiedSurface"
      : dist > TessEpsCntrl().getVertexEps() ? "In RuledSurf::getSimplifiedSurface, the sample point was not on "
                                               "both surfaces"
      : computeUVTransformBetweenSurfsAtPnt(middle, D1[0], D1[1], twinUV, twinD1[0], twinD1[1], &map)
          ? "computeUVTransformBetweenSurfsAtPnt failed in RuledSurf::getSimplifiedSurface"
          : nullptr;
  if (problem) {
    A_WARN(8, "%s; proceeding without setting the simplified surface's envelope or the parameter space transform.",
           problem);
    return type;
  }
  Envelope mapped;
  if (mapsEnvelope && !transformUVDomainIfPossible(map, m_Envelope, &mapped))
    (*simplified)->updateEnvelopeForEnv(mapped);
  if (givesMap) *trf = SurfParamTrf::create(map);
  return type;
}

Err RuledSurf::rulingsAreParallel(bool* parallel, double* dir, bool* curvesAreTranslates, double* translation) const {
  if (parallel) *parallel = false;
  if (curvesAreTranslates) *curvesAreTranslates = false;
  if (translation) vecZero(translation);
  if (dir) vecScale(vecGetBasis(0), 1, dir);
  if (!parallel) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::rulingsAreParallel.");
  GCurve const *const curve1 = curveAt(0), *const curve2 = curveAt(1);
  if (!curve1 || !curve2) return ERR_SUCCESS;
  if (!curve1->isBound() || !curve2->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Ruled surface has unbounded profile curve(s).");

  double centre[2] = {0, 0}, D1[2][3], common[3];
  if (isEnvelopeSet()) (void)getCenterOfEnvelope(centre);
  evaluate(centre, nullptr, D1);
  if (vecUnit(D1[1], common)) return ERR_SUCCESS;
  auto const isAlongCommon = [&](double const* ruling) {
    return vecIsNull(ruling) || vecsAreParallel(ruling, common) != 0;
  };
  if (isLine(0) && isLine(1)) {
    for (int end = 0; end < 2; ++end) {
      double ruling[3], pnts[2][3];
      for (int i = 0; i < 2; ++i) evaluateProfile(i, end, pnts[i]);
      vecSub(pnts[1], pnts[0], ruling);
      if (!isAlongCommon(ruling)) return ERR_SUCCESS;
    }
    *parallel = true;
  } else {
    bool areTranslates = false;
    double between[3];
    if (curvesAreParallel(curve1, curve2, &areTranslates, between, true)) return ERR_FAILURE;
    if (!areTranslates) return ERR_SUCCESS;
    *parallel = isAlongCommon(between);
    if (curvesAreTranslates) *curvesAreTranslates = true;
    if (translation) vecScale(between, 1, translation);
  }
  if (*parallel && dir) vecScale(common, 1, dir);
  return ERR_SUCCESS;
}

Err RuledSurf::isExtrudedRuledSurf(bool* extruded, double* dir, double* translation) const {
  if (extruded) *extruded = false;
  if (translation) vecZero(translation);
  if (!extruded) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to RuledSurf::isExtrudedRuledSurf.");
  bool areParallel = false, areTranslates = false;
  double between[3];
  if (rulingsAreParallel(&areParallel, dir, &areTranslates, between)) return ERR_FAILURE;
  if (!areParallel) return ERR_SUCCESS;
  if (!areTranslates && curvesAreParallel(curveAt(0), curveAt(1), &areTranslates, between, true)) return ERR_FAILURE;
  *extruded = areTranslates;
  if (translation && areTranslates) vecScale(between, 1, translation);
  return ERR_SUCCESS;
}
