// The offset of ruled surfaces: between displaced profiles where the rulings are parallel, else exact or fitted.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/projection/IsoparametricCurves.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/offset/OffsetSurf.h"
#include "surfaces/offset/OffsetSurfaceApproximator.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

// How far the profiles can be followed beyond the surface's domain in u. The offset is made a little longer than the
// surface, so that neighbouring offsets meet.
class OffsetRange {
 public:
  OffsetRange(RuledSurf const& surface, double const (*corners)[2])
      : m_surface(surface), m_corners{{corners[0][0], corners[0][1]}, {corners[1][0], corners[1][1]}} {}

  // Low and high u; unchanged where a side can't be extended.
  Err find(double* range) const;

 private:
  static constexpr double SHARE_OF_SPAN = 0.15;
  static constexpr double MOST_TURN = 1.3962634015954623;  // just under 80 degrees

  double getSpan() const { return m_corners[1][0] - m_corners[0][0]; }
  static double getLength(GCurve const& curve) { return curve.getEndParam(1) - curve.getEndParam(0); }
  double limitToPeriod(GCurve const& curve, double extension) const;
  double limitOvershoot(GCurve const& curve, int side, double extension) const;
  double limitTurn(int side, double extension) const;

  RuledSurf const& m_surface;
  double const m_corners[2][2];
};

Err OffsetRange::find(double* range) const {
  double extension = SHARE_OF_SPAN * getSpan();
  for (int i = 0; i < 2; ++i) {
    GCurve const* const curve = m_surface.getProfileCurve(i);
    if (!curve) continue;
    if (!curve->isBound()) return A_FAIL(ERR_FAILURE, 8, "RuledSurf has an unbounded profile curve.");
    if (!(getLength(*curve) > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 8, "RuledSurf has a degenerate profile curve.");
    if (extension >= DOUBLE_EPS) extension = limitToPeriod(*curve, extension);
  }
  for (int side = 0; side < 2; ++side) {
    double ofSide = extension;
    for (int i = 0; i < 2 && extension > DOUBLE_EPS; ++i)
      if (GCurve const* curve = m_surface.getProfileCurve(i)) ofSide = limitOvershoot(*curve, side, ofSide);
    ofSide = limitTurn(side, ofSide);
    range[side] = m_corners[side][0];
    if (ofSide > DOUBLE_EPS) range[side] += side == 0 ? -ofSide : ofSide;
  }
  return ERR_SUCCESS;
}

// Both sides share the free part of a period, and a gap must remain.
double OffsetRange::limitToPeriod(GCurve const& curve, double extension) const {
  constexpr double GAP = 0.01, GAP_IN_VERTEX_EPS = 10;
  double period = 0;
  if (!curve.isParamCyclic(&period)) return extension;
  double const length = getLength(curve), covered = length * getSpan(), free = period - covered;
  if (free < DOUBLE_EPS) return 0;
  double gap = GAP * period, D1[3];
  curve.evaluate(false, curve.getEndParam(0) - free / 2, nullptr, D1);
  double const speed = vecLength(D1);
  if (speed < DOUBLE_EPS)
    A_WARN(5, "Singular point of periodic curve; proceeding with a heuristic curve extension approach.");
  else
    gap = std::max(gap, GAP_IN_VERTEX_EPS * TessEpsCntrl().getVertexEps() / speed);
  return std::min(extension, std::max(0.0, (period - gap - covered) / 2) / length);
}

// Far beyond their ends the polynomials of a spline run astray.
double OffsetRange::limitOvershoot(GCurve const& curve, int side, double extension) const {
  constexpr double MAX_OVERSHOOT = 2;  // as a length
  if (curve.curveType() != GCT_HERMITE && curve.curveType() != GCT_NURBS) return extension;
  double D1[3];
  curve.evaluate(false, curve.getEndParam(side), nullptr, D1);
  double const length = getLength(curve), speed = vecLength(D1);
  double const coveredBeyond = side == 0 ? -m_corners[0][0] : m_corners[1][0] - 1;
  double const overshoot = length * (coveredBeyond + extension);
  if (overshoot < DOUBLE_EPS || speed < DOUBLE_EPS || overshoot <= MAX_OVERSHOOT / speed) return extension;
  return MAX_OVERSHOOT / speed / length - coveredBeyond;
}

double OffsetRange::limitTurn(int side, double extension) const {
  constexpr int NUM_STEPS = 9;
  double const end = m_corners[side][0], step = (side == 0 ? -extension : extension) / NUM_STEPS;
  if (extension < DOUBLE_EPS) return extension;
  for (double const v : {m_corners[0][1], m_corners[1][1]})
    if (m_surface.isSingularPoint(UV(end, v))) return 0;

  double allowed = extension;
  for (int k = 0; k < 2; ++k) {
    GCurve const* const curve = m_surface.getProfileCurve(k);
    if (!curve || curve->curveType() == GCT_LINE || curve->curveType() == GCT_ARC) continue;
    double first[3], tangent[3];
    curve->evaluate(true, end, nullptr, nullptr, nullptr, first);
    for (int i = 1; i <= NUM_STEPS; ++i) {
      curve->evaluate(true, end + i * step, nullptr, nullptr, nullptr, tangent);
      if (vecAngle(first, tangent) <= MOST_TURN) continue;
      allowed = std::min(allowed, (i - 1) * std::abs(step));
      break;
    }
  }
  return allowed;
}

// Between the displaced isolines at both ends of v; a profile that is a point stays. Empty: an isoline can't be displaced.
Owner<RuledSurf> ruleBetweenOffsetIsolines(RuledSurf const& surface, double const (*corners)[2], double const* range,
                                           double distance, Err* err) {
  Owner<GCurve> curves[2];
  double points[2][3] = {};
  for (int i = 0; i < 2; ++i) {
    if (!surface.getProfilePoint(i, points[i])) continue;
    Err isolineErr = ERR_SUCCESS;
    curves[i] =
        createOffsetIsolineCurve(&surface, /*firstParamVaries=*/true, corners[i][1], range, distance, &isolineErr);
    if (curves[i]) continue;
    *err = isolineErr == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
    return nullptr;
  }
  *err = ERR_SUCCESS;
  return Owner<RuledSurf>(new RuledSurf(curves[0].get(), points[0], curves[1].get(), points[1]));
}

// The envelope's image, or an unset one.
Envelope mapEnvelope(RuledSurf const& surface, TrfUV const& map, bool setsEnvelope) {
  Envelope envelope, mapped;
  if (!setsEnvelope || surface.getEnvelope(&envelope)) return mapped;
  if (!transformUVDomainIfPossible(map, envelope, &mapped)) return mapped;
  return A_FAIL(Envelope(), 8,
                "transformUVDomainIfPossible failed unexpectedly in RuledSurf::offsetByOffsettingProfileCurves.");
}

// ERR_NOT_APPLICABLE: the rulings aren't parallel, so that the result would only look like an offset.
Err offsetByOffsettingProfileCurves(RuledSurf const& surface, double distance, SurfaceOffsetOptions const& options,
                                    Owner<RuledSurf>* out, TrfUV* map) {
  if (!options.getAllowFakeOffset()) {
    bool areParallel = false;
    if (surface.rulingsAreParallel(&areParallel))
      return A_FAIL(ERR_NOT_APPLICABLE, 8,
                    "rulingsAreParallel failed in RuledSurf::offsetByOffsettingProfileCurves; RuledSurf::offset will "
                    "resort to generic branch.");
    if (!areParallel || surface.isPoint(0) || surface.isPoint(1)) return ERR_NOT_APPLICABLE;
  }
  if (surface.isPoint(0) && surface.isPoint(1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "RuledSurf::offsetByOffsettingProfileCurves: invalid RuledSurf.");
  if (surface.isPoint(0) || surface.isPoint(1))
    A_WARN(5, "RuledSurf::offsetByOffsettingProfileCurves is incorrectly offsetting a curve-to-point ruled surface.");

  double corners[2][2], range[2];
  (void)surface.getWorkingCorners(corners);  // a ruled surface always has some
  if (Err const err = OffsetRange(surface, corners).find(range)) return err;
  Err err = ERR_SUCCESS;
  Owner<RuledSurf> result = ruleBetweenOffsetIsolines(surface, corners, range, distance, &err);
  if (!result && range[1] - range[0] > corners[1][0] - corners[0][0]) {
    range[0] = corners[0][0];
    range[1] = corners[1][0];
    result = ruleBetweenOffsetIsolines(surface, corners, range, distance, &err);
  }
  if (!result) return err;

  // The displaced isolines are the new profiles.
  double const span = range[1] - range[0];
  double const bottom = surface.isPoint(0) ? 0 : corners[0][1], top = surface.isPoint(1) ? 1 : corners[1][1];
  map->setVectors(UV(1 / span, 0), UV(0, 1 / (top - bottom)), UV(-range[0] / span, -bottom / (top - bottom)));
  result->setEnvelope(mapEnvelope(surface, *map, options.getSetEnvelope()));
  result->setOrientFlag(surface.getOrientFlag());
  *out = std::move(result);
  return ERR_SUCCESS;
}

}

Owner<Surface> RuledSurf::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                                 TrfUV* trf) const {
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  auto const fail = [&](Err code) {
    if (err) *err = code;
    return nullptr;
  };
  if ((hasMap != nullptr) != (trf != nullptr))
    return A_FAIL(fail(ERR_BAD_ARGUMENTS), 8, "Invalid input for RuledSurf::offset.");
  SurfaceOffsetOptions const defaults;
  SurfaceOffsetOptions const& used = options ? *options : defaults;
  if (std::abs(distance) <= DOUBLE_EPS) return copy(used.getSetEnvelope());
  if (offsetFolds(*this, distance))
    return A_FAIL(fail(ERR_FAILURE), 5, "offset distance is more than radius of curvature at some point");

  TrfUV map;
  Owner<RuledSurf> ruled;
  Err const ruledErr = offsetByOffsettingProfileCurves(*this, distance, used, &ruled, &map);
  if (ruledErr && ruledErr != ERR_NOT_APPLICABLE) return fail(ruledErr);
  Owner<Surface> result = std::move(ruled);
  if (!result) {
    bool isExact = false;
    Owner<OffsetSurf> exact(new OffsetSurf(this, distance, used.getSetEnvelope(), &isExact));
    if (isExact) result = std::move(exact);
  }
  if (!result) {
    double corners[2][2];
    (void)getWorkingCorners(corners);
    result = OffsetSurfaceApproximator(distance, this, corners).fitSurface(used.getSetEnvelope());
    if (!result) return A_FAIL(fail(ERR_FAILURE), 5, "Cannot approximate the offset of a Hermite surface.");
  }
  if (hasMap) *hasMap = true;
  if (trf) *trf = map;
  return result;
}
