/*
 * Continues a surface of revolution past one end of its profile, by rows that are added outwards
 * until the bound is reached. The work is done in the canonical frame, where x is the distance
 * from the axis; only finished profiles are moved into space. First comes a row that brings the
 * profile's speed to the average, then a straight one, then one beyond the axis if the axis was
 * met. Point, dividers, remaining room and pole are shared state that each row updates for the
 * next, so the order is fixed.
 */
#include "quilts/quilters/ProfileExtension.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/quilters/LineOfLinearSpeed.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfaceQuilt";

static char const MISSING_SINGULARITY[] = "Something is wrong the logic - singularity should already been set";

ProfileExtension::ProfileExtension(SurfRev const& seed, int end, double averageSpeed, int& idCounter)
    : m_seed(seed), m_end(end), m_sign(end == 0 ? -1 : 1), m_idCounter(idCounter), m_averageSpeed(averageSpeed) {
  GCurve const& profile = *seed.getProfile();
  profile.getEndParams(m_params);
  profile.evaluate(/*normalized=*/false, getEndParam(), m_pnt, m_deriv, nullptr, m_tangent);
  m_speed = m_deriv.length();
  m_dividers.append(getEndParam());
}

Err ProfileExtension::extendTo(double bound, QuiltPatch& seedPatch) {
  // Needed first, as a pole is stored in world coordinates.
  if (m_seed.getTrfFromCanonical(&m_toWorld)) return ERR_FAILURE;
  if (std::abs(m_pnt.x) < DOUBLE_EPS) {
    m_pnt.x = 0;
    startPole(seedPatch);
  }
  // The room is measured outwards in v, so it is positive for both ends; a bound that isn't beyond
  // the end adds nothing.
  m_room = m_sign * (bound - getEndParam());
  if (m_room < DOUBLE_EPS) return ERR_SUCCESS;

  bool const isAxial = std::abs(m_tangent.x) < TENTH_DEGREE;
  // Snapping an almost axial direction keeps the radius exactly constant along the extension.
  if (isAxial) m_tangent = XYZ(0, 0, m_tangent.z < 0 ? -1 : 1);
  if (m_isAtPole && isAxial) {
    addRay(bound);
    return ERR_SUCCESS;
  }
  // At end 1 the extension follows growing v, so it nears the axis if x and its derivative have
  // opposite signs. At end 0 it runs against v and the test is reversed.
  bool const approachesAxis = (m_pnt.x * m_deriv.x < 0) == (m_end == 1);
  m_headsForAxis = m_isAtPole || (!isAxial && approachesAxis);
  if (Err const err = addSpeedEqualizer()) return err;
  if (Err const err = addStraightRow()) return err;
  return addRowBeyondAxis(bound);
}

ProfileExtension::Stretch ProfileExtension::findStretch(double plannedLength) const {
  constexpr double FAR = 10;  // times as far as needed: the axis is out of reach
  // With x = 3 and a tangent x of -0.6 the axis is 5 away: a plan of 8 is cut to 5, a plan of 4
  // stays whole.
  double const toAxis = m_headsForAxis ? std::abs(m_pnt.x / m_tangent.x) : FAR * plannedLength;
  if (std::abs(plannedLength - toAxis) < DOUBLE_EPS) return {toAxis, /*meetsAxis=*/true, /*isCut=*/false};
  if (plannedLength > toAxis) return {toAxis, /*meetsAxis=*/true, /*isCut=*/true};
  return {plannedLength, /*meetsAxis=*/false, /*isCut=*/false};
}

// At the present point, which is the last divider's.
void ProfileExtension::startPole(QuiltPatch& patch) {
  m_toWorld.transformPoint(m_pnt, m_pole);
  // The counter is held by reference, so its owner sees the increment and the next pole gets
  // another id.
  m_singulId = m_idCounter++;
  m_isAtPole = true;
  patch.addSingularity(QuiltPatchSingularity(/*varyingIdx=*/0, m_singulId, m_dividers.back(), m_pole));
}

// A profile that leaves the axis along the axis sweeps nothing: a plane carries the ray, along its y axis.
void ProfileExtension::addRay(double bound) {
  // Any direction not parallel to the ray will do to start the frame; the axis with the smaller
  // component avoids a vanishing cross product.
  XYZ const e = std::abs(m_tangent.x) < std::abs(m_tangent.y) ? XYZ(1, 0, 0) : XYZ(0, 1, 0);
  XYZ x, y = m_tangent, normal;
  vecCross(m_tangent, e, x);
  (void)x.unit();
  vecCross(x, m_tangent, normal);
  for (XYZ* dir : {&x, &y, &normal}) m_toWorld.transformVector(*dir);
  Owner<Surface> plane(new Plane(x, y, normal, m_pole));

  double coef, shift;
  // The tangent points to growing v, so distances at end 0 are negative. With the end at 1, the
  // bound at -1 and speed 3, the bound goes to -6 and the factor is 3: the ray keeps the seed's
  // speed.
  QuiltPatch::findCoefs(getEndParam(), bound, coef, shift, 0, m_sign * m_room * m_speed);
  m_patches.append(new QuiltPatch);
  // u has the factor 0, so every u gives the same ray. Index 0 relies on no row having been added
  // before.
  m_patches[0]->setAsPointWithBeltAndSurface(plane, m_pole, m_singulId, 0, coef, 0, shift, /*uvFlipped=*/false);
  m_dividers.append(bound);
}

// It takes as much of v as the whole profile. One that meets the axis goes on behind it as a pole.
Err ProfileExtension::addSpeedEqualizer() {
  if (!(std::abs(m_averageSpeed - m_speed) > DOUBLE_EPS)) return ERR_SUCCESS;
  double const range = m_params[1] - m_params[0];
  // The mean speed times the range: from speed 2 to 4 over a range of 1, the row is 3 long.
  double const length = (m_speed + m_averageSpeed) * range / 2;
  double const lastDivider = getEndParam() + m_sign * range;
  double built = 0, speed = m_speed;
  if (!m_isAtPole) {
    Stretch const stretch = findStretch(length);
    // A cut row reaches only part of the speed change, in proportion to its length. If the row of
    // length 3 is cut at 1.5, its far speed is 3 and it takes 2 * 1.5 / (3 + 2) = 0.6 of v.
    double const farSpeed =
        stretch.isCut ? m_speed + (m_averageSpeed - m_speed) * stretch.length / length : m_averageSpeed;
    double const divider =
        stretch.isCut ? getEndParam() + m_sign * 2 * stretch.length / (farSpeed + m_speed) : lastDivider;
    if (Err const err = addEqualizerRow(stretch, m_speed, farSpeed, divider)) return err;
    built = stretch.length;
    speed = farSpeed;
  }
  if (m_isAtPole && length - built > DOUBLE_EPS) {
    if (m_singulId < 0) return A_FAIL(ERR_FAILURE, 8, "%s", MISSING_SINGULARITY);
    Stretch const rest = {length - built, /*meetsAxis=*/false, /*isCut=*/false};
    if (Err const err = addEqualizerRow(rest, speed, m_averageSpeed, lastDivider)) return err;
    // The rest has left the axis and moves away from it, so the straight row may follow as an
    // ordinary one.
    m_isAtPole = false;
    m_headsForAxis = false;
  }
  // This may drop below zero if the bound is nearer than one range; the later rows then add
  // nothing.
  m_room -= range;
  return ERR_SUCCESS;
}

Err ProfileExtension::addEqualizerRow(Stretch const& stretch, double speed, double farSpeed, double nextDivider) {
  XYZ const farPnt = getFarPnt(stretch);
  Owner<GCurve> profile;
  // The curve must run along growing v. At end 0 it therefore starts at the far point, and the
  // ratio, start speed by end speed, is inverted too.
  Err const err = m_end == 1 ? makeLineCurveWithLinearFirstDerivative(m_pnt, farPnt, speed / farSpeed, profile)
                             : makeLineCurveWithLinearFirstDerivative(farPnt, m_pnt, farSpeed / speed, profile);
  if (err)
    return A_FAIL(
        ERR_FAILURE, 8,
        "makeLineCurveWithLinearFirstDerivative() failed in SurfaceQuilt::quiltRotationSurfacesForEnvelope() while "
        "constructing a profile curve for a scale equalizer surface in the 'cylinder' case");
  addRow(stretch, *profile, nextDivider);
  return ERR_SUCCESS;
}

Err ProfileExtension::addStraightRow() {
  // At a pole the remaining room is left to addRowBeyondAxis.
  if (!(m_room > DOUBLE_EPS) || m_isAtPole) return ERR_SUCCESS;
  Stretch const stretch = findStretch(m_room * m_averageSpeed);
  if (stretch.meetsAxis && m_singulId >= 0)
    return A_FAIL(ERR_FAILURE, 8, "Something is wrong the logic - singularity should not already been set");
  double const used = stretch.isCut ? stretch.length / m_averageSpeed : m_room;
  GLine profile = makeLine(stretch);
  addRow(stretch, profile, m_dividers.back() + m_sign * used);
  m_room -= used;
  return ERR_SUCCESS;
}

Err ProfileExtension::addRowBeyondAxis(double bound) {
  if (!(m_room > DOUBLE_EPS)) return ERR_SUCCESS;
  if (m_singulId < 0) return A_FAIL(ERR_FAILURE, 8, "%s", MISSING_SINGULARITY);
  Stretch const stretch = {m_room * m_averageSpeed, /*meetsAxis=*/false, /*isCut=*/false};
  GLine profile = makeLine(stretch);
  addRow(stretch, profile, bound);
  return ERR_SUCCESS;
}

XYZ ProfileExtension::getFarPnt(Stretch const& stretch) const {
  XYZ pnt = m_pnt + m_tangent * (m_sign * stretch.length);
  // Removes rounding errors, so that the pole lies exactly on the axis.
  if (stretch.meetsAxis) pnt.x = 0;
  return pnt;
}

// Along growing v.
GLine ProfileExtension::makeLine(Stretch const& stretch) const {
  XYZ const farPnt = getFarPnt(stretch);
  return GLine(/*bounded=*/true, m_end == 1 ? m_pnt : farPnt, m_end == 1 ? farPnt : m_pnt);
}

// The profile moves to its place in space.
void ProfileExtension::addRow(Stretch const& stretch, GCurve& profile, double nextDivider) {
  double range[2], coef, shift;
  profile.getEndParams(range);
  // At end 0 the next divider is the smaller one, while the profile runs along growing v, hence
  // the sorting.
  QuiltPatch::findCoefs(std::min(m_dividers.back(), nextDivider), std::max(m_dividers.back(), nextDivider), coef, shift,
                        range[0], range[1]);
  (void)profile.transform(m_toWorld);  // a rigid motion
  XYZ x, y, z, center;
  m_seed.getVecs(x, y, z, center);
  Owner<Surface> surface(new SurfRev(x, y, z, center, &profile));
  surface->setOrientFlag(m_seed.getOrientFlag());

  Owner<QuiltPatch> patch(new QuiltPatch);
  // A negative id means that no pole has been met yet. From then on the rows collapse into the
  // pole.
  if (m_singulId < 0)
    patch->setAsConstructed(surface.get(), nullptr, 1, coef, 0, shift, /*uvFlipped=*/false);
  else
    patch->setAsPointWithBeltAndSurface(surface, m_pole, m_singulId, 1, coef, 0, shift, /*uvFlipped=*/false);
  m_pnt = getFarPnt(stretch);
  m_dividers.append(nextDivider);
  // Only now do the present point and the last divider belong to the far end, where the pole is to
  // be placed. The row itself was still set up as an ordinary surface.
  if (stretch.meetsAxis) startPole(*patch);
  m_patches.append(std::move(patch));
}
