/*
 * Models a surface swept by turning a profile curve about an axis. The profile is stored in the
 * surface's own frame, where z runs along the axis and x is the distance from it; u is the turning
 * angle in radians and v is the profile's own parameter. Evaluation reads the profile at v and
 * turns the result by u, while lengths, bounds and mesh steps combine the profile with its radius.
 * The frame and the profile therefore have to change together. A surface can exist without a
 * profile, which hasProfile reports for the queries that call it.
 */
#include "surfaces/revolved/SurfRev.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/ProfilePosition.h"
#include "solids/revolve/RevolveUtils.h"
#include "surfaces/ProfileCurve.h"

static char const A_SOURCE[] = "SurfRev";

A_CLASS(SurfRev, ADDTable{8,
                          1,
                          {A_FIELD(SurfRev, m_center), A_FIELD(SurfRev, m_xVec), A_FIELD(SurfRev, m_yVec),
                           A_FIELD(SurfRev, m_zVec), A_FIELD(SurfRev, m_pProfileCurve)}})

void SurfRev::constructor_(double const* xVec, double const* yVec, double const* zVec, double const* center,
                           GCurve const* profile) {
  // The frame has to be stored first, because getTrfToCanonical below reads it.
  storeVecs(xVec, yVec, zVec, center);
  // Without a profile the surface keeps just its frame.
  if (!profile) return;
  // Works on a copy, so the caller's curve stays as it was.
  Owner<GCurve> canonical = copyAsProfile(*profile);
  A_REQUIRE(canonical);
  Trf toCanonical;
  if (getTrfToCanonical(&toCanonical)) {
    A_WARN(5, "getTrfToCanonical failed in SurfRev constructor.");
    // With a frame that cannot be inverted, the profile keeps the coordinates it came with.
    toCanonical.identity();
  }
  (void)canonical->transform(toCanonical);
  // With the center at (5,0,0) and the frame along the world axes, a profile point (7,0,3) is
  // stored as (2,0,3): radius 2, height 3.
  m_pProfileCurve = std::move(canonical);
}

namespace {

// A null angles pointer means that no angular range is given, and the flag passed along says so.
Owner<Surface> revolve(Frame const& frame, GCurve const* profile, double const* angles) {
  Err err = ERR_SUCCESS;
  Owner<Surface> surface(
      createRevolvedSurface(frame, profile, TessEpsCntrl(), angles != nullptr, angles, nullptr, nullptr, &err));
  // A surface that arrives together with an error is discarded and null is returned.
  if (surface && !err) return surface;
  return A_FAIL(nullptr, 5, "Failed to create a surface of revolution");
}

// Derives the frame from the axis and the profile, then continues as the overload above. The
// profile is dereferenced here, so it must not be null.
Owner<Surface> revolve(XYZ const& axisPoint, XYZ const& axisDir, GCurve const* profile, double const* angles) {
  Frame frame;
  if (!computeFrameForSurfRev(axisPoint, axisDir, *profile, &frame) && frame.canDefineTavroGeometry())
    return revolve(frame, profile, angles);
  return A_FAIL(nullptr, 8, "Failed to compute frame");
}

}

Owner<Surface> SurfRev::create_(Frame const& frame, GCurve const* profile) { return revolve(frame, profile, nullptr); }

Owner<Surface> SurfRev::create_(Frame const& frame, GCurve const* profile, double startAngle, double endAngle) {
  // The temporary UV provides the pair of angles and lives until the full expression ends, so the
  // pointer stays good throughout the call.
  return revolve(frame, profile, UV(startAngle, endAngle));
}

Owner<Surface> SurfRev::create_(XYZ const& axisPoint, XYZ const& axisDir, GCurve const* profile) {
  return revolve(axisPoint, axisDir, profile, nullptr);
}

Owner<Surface> SurfRev::create_(XYZ const& axisPoint, XYZ const& axisDir, GCurve const* profile, double startAngle,
                                double endAngle) {
  return revolve(axisPoint, axisDir, profile, UV(startAngle, endAngle));
}

// Accepts a bounded curve of real extent that is planar with respect to the frame and lies on the
// positive side of the axis.
bool SurfRev::isValidProfileCurve_(Frame const& frame, GCurve const* curve) {
  if (!curve || !curve->isBound() || curve->isDegenerate(DOUBLE_EPS)) return false;
  bool planar = false;
  PositionOverAxis position = PositionOverAxis::PositionUnknown;
  // The two results count only if the computation succeeded. Any position other than PositiveSide
  // is refused, including the initial unknown one.
  return !computeCurvePlanarityAndPositionOverAxis(frame, curve, &planar, &position) && planar &&
         position == PositionOverAxis::PositiveSide;
}

bool SurfRev::isValidProfileCurve_(XYZ const& origin, XYZ const& axisDir, GCurve const* curve) {
  Frame frame;
  // The null test must stay first, since computing the frame dereferences the curve.
  return curve && !computeFrameForSurfRev(origin, axisDir, *curve, &frame) && frame.canDefineTavroGeometry() &&
         isValidProfileCurve_(frame, curve);
}

Owner<SurfRev> SurfRev::copy(bool copyEnvelope) const {
  // The downcast holds as long as each override of copyVirtual returns a SurfRev or a class
  // derived from it.
  return Owner<SurfRev>(static_cast<SurfRev*>(copyVirtual(copyEnvelope)));
}
Owner<SurfRev> SurfRev::copySurfRev() const { return Owner<SurfRev>(new SurfRev(*this)); }
Surface* SurfRev::copyVirtual() const { return new SurfRev(*this); }

Surface* SurfRev::copyVirtual(bool copyEnvelope) const {
  auto* result = new SurfRev(*this);
  // The envelope is cleared on the copy, so this surface keeps its own.
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

// The operation name serves the warning text. Callers react to false with a neutral value such as
// 0 or with an error.
bool SurfRev::hasProfile(char const* operation) const {
  if (!m_pProfileCurve) A_WARN(5, "SurfRev::%s: the surface has no profile curve.", operation);
  return m_pProfileCurve.get() != nullptr;
}

// Takes (x, y, z) of the frame to center + x * m_xVec + y * m_yVec + z * m_zVec.
Err SurfRev::getTrfFromCanonical(Trf* out) const {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::getTrfFromCanonical.");
  *out = Trf(m_xVec, m_yVec, m_zVec, m_center);
  return ERR_SUCCESS;
}

Err SurfRev::getTrfToCanonical(Trf* out) const {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::getTrfToCanonical.");
  (void)getTrfFromCanonical(out);
  // The forward map can be taken without checking its result, as it fails only for a null pointer,
  // which is ruled out above.
  return out->invert() ? ERR_FAILURE : ERR_SUCCESS;
}

// Hands out a copy in the surface's own coordinates, or null without a profile. Changing the copy
// does not affect the surface.
Owner<GCurve> SurfRev::getProfileCurve_() const { return m_pProfileCurve ? m_pProfileCurve->copy() : nullptr; }

void SurfRev::getProfileCurveInSurfRevXYZ(Owner<GCurve>* out) const {
  if (out) *out = getProfileCurve_();
}

// Sets problem to a message on failure and to null on success, so that the two callers can share
// the work and differ in reporting: one warns and returns null, the other throws.
Owner<GCurve> SurfRev::buildProfileCurveInWorldCoordinates(char const** problem) const {
  Owner<GCurve> profile = getProfileCurve_();
  Trf fromCanonical;
  (void)getTrfFromCanonical(&fromCanonical);
  *problem = !profile                            ? "Invalid profile curve"
             : profile->transform(fromCanonical) ? "Failed to transform profile curve"
                                                 : nullptr;
  if (*problem) return nullptr;
  return profile;
}

Owner<GCurve> SurfRev::getProfileCurveInWorldCoordinates_() const {
  char const* problem = nullptr;
  Owner<GCurve> profile = buildProfileCurveInWorldCoordinates(&problem);
  if (problem) A_WARN(8, "%s", problem);
  return profile;
}

Owner<GCurve> SurfRev::getProfileCurveInWorldCoordinatesForAPI_() const {
  char const* problem = nullptr;
  Owner<GCurve> profile = buildProfileCurveInWorldCoordinates(&problem);
  if (problem)
    throw InternalException(
        getImplementationId(A_SOURCE),
        "Invalid revolved surface, possibly due to invalid profile curve or invalid local coordinates");
  return profile;
}

int SurfRev::getProfileCurveType() const {
  return hasProfile("getProfileCurveType") ? m_pProfileCurve->curveType() : 0;
}

double SurfRev::getProfileEndParam(int end) const {
  return hasProfile("getProfileEndParam") ? m_pProfileCurve->getEndParam(end) : 0;
}

// The distance from the axis is the size of the profile's x, so a point (-2,0,3) gives 2.
double SurfRev::evaluateRadius(double v) const {
  if (!hasProfile("evaluateRadius")) return 0;
  double pnt[3];
  m_pProfileCurve->evaluate(false, v, pnt);
  return std::abs(pnt[0]);
}

// Each output may be null and is then skipped. Without a profile, the requested outputs are set to
// zero.
void SurfRev::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  if (!hasProfile("evaluate")) {
    for (double* out : {P, N})
      if (out) vecZero(out);
    if (D1) std::fill(&D1[0][0], &D1[0][0] + 6, 0.0);
    if (D2) std::fill(&D2[0][0][0], &D2[0][0][0] + 12, 0.0);
    return;
  }
  double pnt[3], first[3], second[3], tangent[3];
  // Second derivatives of the surface need the profile's first derivative too, hence it is
  // requested for D1 or D2. The tangent for the normal is requested separately.
  m_pProfileCurve->evaluate(false, uv[1], pnt, D1 || D2 ? first : nullptr, D2 ? second : nullptr,
                            N ? tangent : nullptr);
  XYZ radial, turning;
  // radial points away from the axis at angle u, and turning is its derivative by u.
  getDirs(uv[0], radial, turning);
  if (P) {
    // A profile point (2,0,3) ends up 2 along radial and 3 along the axis, counted from the
    // center.
    vecLinCom(pnt[0], radial, pnt[2], m_zVec, P);
    vecAdd(m_center, P, P);
  }
  if (D1) {
    // Moving in u follows a circle of radius x, so this derivative vanishes on the axis.
    vecScale(turning, pnt[0], D1[0]);
    vecLinCom(first[0], radial, first[2], m_zVec, D1[1]);
  }
  if (D2) {
    // The second derivative along a circle points back to its center. The two mixed derivatives
    // that follow are equal.
    vecScale(radial, -pnt[0], D2[0][0]);
    vecScale(turning, first[0], D2[0][1]);
    vecScale(turning, first[0], D2[1][0]);
    vecLinCom(second[0], radial, second[2], m_zVec, D2[1][1]);
  }
  if (!N) return;
  // Without the factor X, so that the normal stays defined at the poles.
  double along[3];
  vecLinCom(tangent[0], radial, tangent[2], m_zVec, along);
  vecCross(turning, along, N);
  // along has no part in the turning direction, so the product vanishes only where the profile's
  // tangent does. The normal is then set to zero.
  if (vecUnit(N)) {
    A_WARN(5, "SurfRev::evaluate: singular point, normal incorrect.");
    vecZero(N);
  } else if (!m_orientFlag) {
    // The flag reverses the normal alone; the derivatives stay as they are.
    vecScale(N, -1, N);
  }
}

SurfaceType SurfRev::surfaceType() const { return SURF_TYPE_SURFREV; }

bool SurfRev::isParamCyclic(int index, double* period) const {
  if (period) *period = 0;
  if (index < 0 || index > 1) return A_FAIL(false, 5, "Invalid input paramIdx for SurfRev::isParamCyclic.");
  // In v the surface closes exactly when its profile does, and with the same period. In u the
  // period is a full turn, whatever the envelope.
  if (index == 1) return hasProfile("isParamCyclic") && m_pProfileCurve->isParamCyclic(period);
  if (period) *period = TWO_PI;
  return true;
}

bool SurfRev::isParallelToVec(double const* vec) const {
  if (!vecsAreParallel(vec, m_zVec) || !hasProfile("isParallelToVec")) return false;
  // The given vector is compared with the axis as m_zVec, but the line with the plain z basis
  // vector, because the profile is stored in the frame's coordinates. Profiles that are not a
  // GLine give false.
  return m_pProfileCurve->isKindOf(GLine::s_GetARunTimeClass()) &&
         vecsAreParallel(static_cast<GLine const&>(*m_pProfileCurve).getVec(), vecGetBasis(2)) != 0;
}

// Fixing u leaves a copy of the profile, which may be straight. Fixing v leaves a circle, reported
// as not linear.
Err SurfRev::isIsoparametricCurveLinear(int fixedIndex, double, bool* linear) const {
  if (linear) *linear = false;
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::isIsoparametricCurveLinear.");
  *linear = fixedIndex == 0 && getProfileCurveType() == 1;
  return ERR_SUCCESS;
}

Err SurfRev::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  if (bound) *bound = 0;
  if (fixedIndex < 0 || fixedIndex > 1 || order < 1 || !hasProfile("getIsoLineDerivBound"))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to SurfRev::getIsoLineDerivBound.");
  // With v fixed, the curve is a circle run through by angle, whose derivatives of every order
  // have the length of its radius. That is why order matters just for the profile.
  if (bound) *bound = fixedIndex == 0 ? m_pProfileCurve->getDerivBound(order) : evaluateRadius(value);
  return ERR_SUCCESS;
}

// Negative when the end lies before the start.
Err SurfRev::getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                         double value) const {
  length = 0;
  exact = varyingIndex;
  if (!hasProfile("getIsoparametricCurveLength")) return ERR_FAILURE;
  if (varyingIndex) {
    double const range[2] = {std::min(start, end), std::max(start, end)};
    // The profile is measured over an ordered range and the sign is put back afterwards: from 3 to
    // 1 it measures [1, 3] and returns the negative length.
    length = std::copysign(m_pProfileCurve->exactLengthSlowlyComputed(range), end - start);
  } else {
    // A radius of 2 from 0 to HALF_PI gives PI, and the sign follows from the difference.
    length = evaluateRadius(value) * (end - start);
  }
  return ERR_SUCCESS;
}

// Reads the radii as the x extent of the profile's bounding box between v0 and v1. They keep their
// sign, which callers use to detect a profile across the axis. The caller must have checked that
// there is a profile.
Err SurfRev::getRadiusRange(double v0, double v1, double* radii) const {
  double lo[3], hi[3];
  if (m_pProfileCurve->computeSegmentBBox(v0, v1, lo, hi)) return ERR_FAILURE;
  radii[0] = lo[0];
  radii[1] = hi[0];
  return ERR_SUCCESS;
}

// By how much a surface turns its normal for each unit of u, at most: rolled out flat, a cone turns it by less than u.
static double getTurningPerU(GCurve const& profile) {
  if (!profile.isKindOf(GLine::s_GetARunTimeClass())) return 1;
  // The clamp keeps acos defined when rounding lifts the component slightly above 1.
  double const alongAxis = std::min(1.0, std::abs(static_cast<GLine const&>(profile).getVec()[2]));
  // A line along the axis gives 1, one at 45 degrees 0.5 and one across the axis 0.
  return 1 - 2 * std::acos(alongAxis) / PI;
}

Err SurfRev::getMeshStep(double tolerance, double maxAngle, bool, bool, double* steps, bool* straight) const {
  if (straight) straight[0] = straight[1] = false;
  // Written as negated comparisons so that a NaN is refused as well.
  if (!steps || !(tolerance > DOUBLE_EPS) || !(maxAngle > DOUBLE_EPS)) return ERR_BAD_ARGUMENTS;
  steps[0] = steps[1] = UNSET_DOUBLE;
  double range[2], radii[2];
  if (!hasProfile("getMeshStep") || m_pProfileCurve->getGeomParamRange(range)) return ERR_FAILURE;
  // A set envelope narrows the v range in which the radius is sought, so distant wide parts do not
  // refine the mesh.
  bool const isBounded = isEnvelopeSet();
  if (getRadiusRange(isBounded ? m_Envelope[0][1] : range[0], isBounded ? m_Envelope[1][1] : range[1], radii))
    return ERR_FAILURE;
  if (radii[1] < -DOUBLE_EPS) A_WARN(8, "Invalid profile curve for SurfRev.");

  bool const limitsAngle = maxAngle < TWO_PI - DOUBLE_EPS;
  // A chord over angle h on radius r departs from the arc by about r * h * h / 8. Tolerance 0.01
  // and radius 2 give a step of 0.2. The largest radius decides, and one near zero gets a quarter
  // turn to avoid the division.
  steps[0] = radii[1] <= DOUBLE_EPS ? HALF_PI : std::sqrt(8 * tolerance / radii[1]);
  double const turning = getTurningPerU(*m_pProfileCurve);
  // With turning 0.5, a limit of 0.1 and a step of 0.5, the normal would turn by 0.25, so the step
  // drops to 0.2. A turning of 0 does not meet the condition and so does not divide.
  if (limitsAngle && turning * steps[0] > maxAngle) steps[0] = maxAngle / turning;

  int count = 0;
  if (m_pProfileCurve->getNumTessPnts(TessellationTols(tolerance, 0, limitsAngle ? maxAngle : 0), &count) || count < 2)
    return A_FAIL(ERR_FAILURE, 5, "Fewer than two tessellation points?.");
  // Five points over a range from 0 to 10 give a step of 2.5. At least two points are required
  // above, which keeps the divisor positive.
  steps[1] = (range[1] - range[0]) / (count - 1);
  if (steps[1] <= DOUBLE_EPS) A_WARN(5, "Very small uvStep[1] in SurfRev::getMeshStep.");
  return ERR_SUCCESS;
}

Err SurfRev::getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const {
  if (steps) steps[0] = steps[1] = 0;
  if (!sizeBound || !steps || !(sizeBound[0] > DOUBLE_EPS) || !(sizeBound[1] > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::getUVGridDimsFor3DSizeBound.");
  Envelope used;
  double extent[2], range[2], radii[2];
  if (getEnvToUse(this, env, &used, extent)) return ERR_BAD_ARGUMENTS;
  if (extent[0] <= DOUBLE_EPS || extent[1] <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate SurfRev.");
  if (!hasProfile("getUVGridDimsFor3DSizeBound") || m_pProfileCurve->getGeomParamRange(range) ||
      getRadiusRange(range[0], range[1], radii))
    return ERR_FAILURE;
  if (radii[0] < -DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Invalid SurfRev? Profile curve should lie in the x >= 0 half-plane.");
  // The largest circle needs the smallest angle, so the step found for it also suits the narrower
  // ones.
  if (getCircleGridDimFor3DSizeBound(radii[1], sizeBound[0], extent[0], &steps[0])) return ERR_FAILURE;
  double const speed = m_pProfileCurve->getDerivBound(1);
  // The derivative bound limits how far a step in v can travel: size 2 with bound 4 gives 0.5. If
  // the bound is almost zero, the whole v extent becomes one step.
  steps[1] = speed >= DOUBLE_EPS ? sizeBound[1] / speed : extent[1];
  return ERR_SUCCESS;
}

// conformal, mirrors and scale must describe trf correctly, since they are used here without being
// compared with it.
Err SurfRev::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!conformal || !(scale > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::transformWithHints");
  // A motion moves only the frame; the profile changes with the scale alone.
  Owner<GCurve> scaled;
  TrfParam vMap;
  if (m_pProfileCurve && !almostEqual(scale, 1.0)) {
    Trf growth;
    growth.scaleLeft(scale);
    // Scaling a copy means that a failure here leaves the surface unchanged. A scale of 2 takes
    // the profile point (2,0,3) to (4,0,6).
    scaled = m_pProfileCurve->copy();
    if (scaled->transform(growth, &vMap)) return ERR_FAILURE;
  }
  if (transformFrame(trf, scale))
    return A_FAIL(ERR_FAILURE, 8, "Degenerate transform? Transformed SurfRev will be incorrect.");
  // The scaled profile is installed once the frame has been transformed, so a failed frame does
  // not get a new profile.
  if (scaled) m_pProfileCurve = std::move(scaled);
  // A mirror turns the frame's hand over as well, so that the flag keeps the normal on its side.
  if (mirrors) m_orientFlag = !m_orientFlag;
  // v follows the parameter change reported by the profile's own transform, while u gets a default
  // TrfParam because scaling does not alter angles.
  if (trfUV) (void)trfUV->setFromTrfParams(TrfParam(), vMap);
  return ERR_SUCCESS;
}

void SurfRev::dump(ADumpContext& context) const {
  context.printf("Surface type = SurfRev:\n");
  dumpFrame(context);
  if (m_pProfileCurve) m_pProfileCurve->dump(context);
  Surface::dump(context);
}
