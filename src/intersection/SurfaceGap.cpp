/*
 * Measures how far a point lies from a surface, and in which direction. The constructor sorts the
 * surface into a kind and, where there is an axis, describes its profile by x, the distance from
 * the axis, and z, the height along it. Measuring turns the point into that half-plane, compares
 * it with a line, circle or general curve, and turns the direction back into space; other kinds go
 * through projection. A gap is signed by the side of the surface, but is a plain distance marked
 * as at the border when the nearest place is an end or apex.
 */
#include "intersection/SurfaceGap.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GLine.h"
#include "surfaces/ConeSurf.h"
#include "surfaces/CylSurf.h"
#include "surfaces/Plane.h"
#include "surfaces/SurfRev.h"

namespace {

// Directions at right angles, but for rounding.
constexpr double SQUARE_COSINE = 0.9999;

}

SurfaceGap::SurfaceGap(Surface const& surface) : m_surface(surface) {
  auto const is = [&](ARuntimeClass const* kind) { return surface.isKindOf(kind); };
  if (is(Plane::s_GetARunTimeClass())) {
    auto const& plane = static_cast<Plane const&>(surface);
    m_kind = Kind::plane;
    m_origin = plane.getOrigin();
    m_axis = plane.getNorm();
    return;
  }
  bool const isCylinder = is(CylSurf::s_GetARunTimeClass()), isCone = is(ConeSurf::s_GetARunTimeClass());
  if (!isCylinder && !isCone && !is(SurfRev::s_GetARunTimeClass())) return;
  auto const& axial = static_cast<AxialSurface const&>(surface);
  m_origin = axial.getCenter();
  m_axis = axial.getAxis();
  m_kind = Kind::straightProfile;
  if (isCylinder) {
    // A line parallel to the axis: with radius 2, a point at x = 5 gets the direction (1, 0) and
    // the gap 3.
    m_start = {static_cast<CylSurf const&>(surface).getRadius(), 0};
    m_dir = {0, 1};
  } else if (isCone) {
    double const halfAngle = static_cast<ConeSurf const&>(surface).getHalfAngle();
    m_start = {0, 0};
    // The absolute value makes x grow along the line, so places before the start, the apex, have a
    // negative x.
    m_dir = {std::abs(std::sin(halfAngle)), std::cos(halfAngle)};
  } else {
    auto const& revolved = static_cast<SurfRev const&>(surface);
    m_profile = revolved.getProfile();
    if (m_profile && m_profile->isKindOf(GLine::s_GetARunTimeClass())) {
      auto const& line = static_cast<GLine const&>(*m_profile);
      m_start = {line.getOrigin()[0], line.getOrigin()[2]};
      m_dir = {line.getVec()[0], line.getVec()[2]};
    } else {
      // A nonzero result means that no circle was found, and the profile is then searched as a
      // general curve.
      m_kind = revolved.getTorusAttributes(&m_start.x, &m_radius, &m_start.z) ? Kind::profile : Kind::roundProfile;
    }
  }
  findApexes();
}

// Where the profile meets the axis, unless it is sure to do so at a right angle.
void SurfaceGap::findApexes() {
  // A start of (3, 5) and a direction of (0.6, 0.8) meet the axis at 5 - 3 * 0.8 / 0.6 = 1. The
  // tests also keep the division from meeting a zero.
  if (m_kind == Kind::straightProfile && std::abs(m_dir.x) > DOUBLE_EPS && std::abs(m_dir.z) > DOUBLE_EPS)
    m_apexes.append(m_start.z - m_start.x * m_dir.z / m_dir.x);
  // A centre 3 from the axis and a radius of 5 give apexes 4 below and 4 above the centre. The
  // lower comes first, and measureFromCircle relies on that order.
  if (m_kind == Kind::roundProfile && std::abs(m_start.x) > DOUBLE_EPS && std::abs(m_start.x) < m_radius) {
    double const half = std::sqrt(m_radius * m_radius - m_start.x * m_start.x);
    m_apexes = {m_start.z - half, m_start.z + half};
  }
  if (m_kind != Kind::profile || !m_profile) return;
  for (int const end : {0, 1}) {
    XYZ pnt;
    m_profile->getEnd(end, pnt);
    // The angle at which a general profile reaches the axis isn't examined, so an end there counts
    // as an apex.
    if (pnt.x <= DOUBLE_EPS) m_apexes.append(pnt.z);
  }
}

bool SurfaceGap::isApexWithin(XYZ const& pnt, double reach) const {
  for (int i = 0; i < m_apexes.size(); ++i)
    if (vecDist(pnt, m_origin + m_axis * m_apexes[i]) <= reach) return true;
  return false;
}

Err SurfaceGap::measure(XYZ const& pnt, Gap* gap) const {
  XYZ const fromOrigin = pnt - m_origin;
  double const height = vecDot(fromOrigin, m_axis);
  if (m_kind == Kind::other) return measureByProjection(pnt, gap);
  if (m_kind == Kind::plane) {
    *gap = {height, m_axis, false};
    return ERR_SUCCESS;
  }
  // Turned about the axis into the half-plane of the profile.
  XYZ const radial = fromOrigin - m_axis * height;
  double const radius = radial.length();
  ProfilePnt const turned = {radius, height};
  ProfileGap inPlane;
  if (m_kind == Kind::straightProfile)
    inPlane = measureFromLine(turned);
  else if (m_kind == Kind::roundProfile)
    inPlane = measureFromCircle(turned);
  else if (Err const err = measureFromProfile(turned, &inPlane))
    return err;
  // On the axis there is no radial direction to scale, and dividing by the radius would fail.
  XYZ const outwards = radius > 0 ? radial * (1 / radius) : XYZ();
  *gap = {inPlane.size, outwards * inPlane.way.x + m_axis * inPlane.way.z, inPlane.atBorder};
  return ERR_SUCCESS;
}

SurfaceGap::ProfileGap SurfaceGap::measureFromEnd(ProfilePnt const& pnt, ProfilePnt const& end) {
  double const dist = std::hypot(pnt.x - end.x, pnt.z - end.z);
  // At the end itself all directions are equally good; a fixed one avoids dividing by zero.
  if (!(dist > 0)) return {0, {1, 0}, true};
  return {dist, {(pnt.x - end.x) / dist, (pnt.z - end.z) / dist}, true};
}

SurfaceGap::ProfileGap SurfaceGap::measureFromLine(ProfilePnt const& pnt) const {
  // The profile's direction turned by a right angle, which decides the sign. The results are
  // lengths only if m_dir has unit length.
  ProfilePnt const way = {m_dir.z, -m_dir.x}, fromStart = {pnt.x - m_start.x, pnt.z - m_start.z};
  double const along = fromStart.x * m_dir.x + fromStart.z * m_dir.z;
  // The foot would lie across the axis, where the profile doesn't go on. For a cone with direction
  // (0.6, 0.8), the point (1, -2) has its foot at x = -0.6, so the distance to the apex is taken.
  if (m_start.x + along * m_dir.x < 0 && m_apexes.size() > 0) return measureFromEnd(pnt, {0, m_apexes[0]});
  return {fromStart.x * way.x + fromStart.z * way.z, way, false};
}

SurfaceGap::ProfileGap SurfaceGap::measureFromCircle(ProfilePnt const& pnt) const {
  ProfilePnt const fromCentre = {pnt.x - m_start.x, pnt.z - m_start.z};
  double const dist = std::hypot(fromCentre.x, fromCentre.z);
  // From the centre the whole circle is equally far, so the direction is a free choice; the point
  // is a full radius inside.
  if (!(dist > 0)) return {-m_radius, {1, 0}, false};
  ProfilePnt const way = {fromCentre.x / dist, fromCentre.z / dist};
  if (m_start.x + m_radius * way.x >= 0 || m_apexes.size() == 0) return {dist - m_radius, way, false};
  // Beyond the axis the circle doesn't count; it ends in two apexes.
  return measureFromEnd(pnt, {0, m_apexes[fromCentre.z > 0]});
}

Err SurfaceGap::measureFromProfile(ProfilePnt const& pnt, ProfileGap* gap) const {
  double t = 0, dist = 0;
  if (!m_profile || m_profile->invertPoint(XYZ(pnt.x, 0, pnt.z), &t, &dist)) return ERR_FAILURE;
  XYZ foot, tangent;
  m_profile->evaluate(false, t, foot, nullptr, nullptr, tangent);
  ProfilePnt const way = {tangent.z, -tangent.x};
  double const height = (pnt.x - foot.x) * way.x + (pnt.z - foot.z) * way.z;
  // At an inner foot the offset runs along the normal, so its height nearly equals the distance.
  // An offset of length 5 with height 4 is slanted: the foot is an end of the curve.
  bool const isSquare = dist <= DOUBLE_EPS || std::abs(height) > SQUARE_COSINE * dist;
  *gap = isSquare ? ProfileGap{std::copysign(dist, height), way, false} : measureFromEnd(pnt, {foot.x, foot.z});
  return ERR_SUCCESS;
}

Err SurfaceGap::measureByProjection(XYZ const& pnt, Gap* gap) const {
  double uv[2];
  Err const err = m_surface.projectPntToSurf(pnt, uv);
  // A singular place is accepted, and its parameters are evaluated like others.
  if (err && err != ERR_SINGULAR) return err;
  XYZ foot, normal;
  m_surface.evaluate(uv, foot, nullptr, nullptr, normal);
  XYZ const way = pnt - foot;
  double const dist = way.length(), height = vecDot(way, normal);
  // The same test as for a profile, with the surface's normal: a slanted offset means that the
  // projection stopped at a border.
  if (dist <= DOUBLE_EPS || std::abs(height) > SQUARE_COSINE * dist)
    *gap = {std::copysign(dist, height), normal, false};
  else
    *gap = {dist, way * (1 / dist), true};
  return ERR_SUCCESS;
}
