#include "intersection/surfaceSurface/SurfaceGap.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

// Directions at right angles, but for rounding.
constexpr double SQUARE_COSINE = 0.9999;

// From the two principal curvatures. Where the parameters say nothing about the shape, the surface counts as flat.
double getSmallestRadius(double const (*D1)[3], double const (*D2)[2][3], double const* normal) {
  double first[2][2], second[2][2];
  if (computeFundamentalForms(D1, D2, normal, first, second)) return UNSET_DOUBLE;
  double const det = first[0][0] * first[1][1] - first[0][1] * first[0][1];
  double const mean =
      (first[0][0] * second[1][1] - 2 * first[0][1] * second[0][1] + first[1][1] * second[0][0]) / (2 * det);
  double const gauss = (second[0][0] * second[1][1] - second[0][1] * second[0][1]) / det;
  double const curvature = std::abs(mean) + std::sqrt(std::max(0.0, mean * mean - gauss));
  return curvature > 0 ? 1 / curvature : UNSET_DOUBLE;
}

}

SurfaceGap::SurfaceGap(Surface const& surface) : m_surface(surface) {
  if (surface.isKindOf(Plane::s_GetARunTimeClass())) {
    auto const& plane = static_cast<Plane const&>(surface);
    m_kind = Kind::plane;
    m_origin = plane.getOrigin();
    m_axis = plane.getNorm();
  } else if (surface.isKindOf(CylSurf::s_GetARunTimeClass())) {
    auto const& cylinder = static_cast<CylSurf const&>(surface);
    readStraightProfile(cylinder, {cylinder.getRadius(), 0}, {0, 1});
  } else if (surface.isKindOf(ConeSurf::s_GetARunTimeClass())) {
    auto const& cone = static_cast<ConeSurf const&>(surface);
    double const rise = std::cos(cone.getHalfAngle());
    readStraightProfile(cone, {0, 0}, {std::abs(std::sin(cone.getHalfAngle())), cone.isBelowApex() ? -rise : rise});
  } else if (surface.isKindOf(SurfRev::s_GetARunTimeClass())) {
    readProfile(static_cast<SurfRev const&>(surface));
  }
}

void SurfaceGap::readStraightProfile(AxialSurface const& surface, ProfilePnt const& start, ProfilePnt const& dir) {
  m_kind = Kind::straightProfile;
  m_origin = surface.getCenter();
  m_axis = surface.getAxis();
  m_start = start;
  m_dir = dir;
  if (std::abs(dir.x) > DOUBLE_EPS && std::abs(dir.z) > DOUBLE_EPS) m_apexes.append(start.z - start.x * dir.z / dir.x);
}

void SurfaceGap::readProfile(SurfRev const& surface) {
  m_profile = surface.getProfile();
  if (m_profile && m_profile->isKindOf(GLine::s_GetARunTimeClass())) {
    auto const& line = static_cast<GLine const&>(*m_profile);
    return readStraightProfile(surface, {line.getOrigin()[0], line.getOrigin()[2]},
                               {line.getVec()[0], line.getVec()[2]});
  }
  m_origin = surface.getCenter();
  m_axis = surface.getAxis();
  m_kind = surface.getTorusAttributes(&m_start.x, &m_radius, &m_start.z) ? Kind::profile : Kind::roundProfile;
  if (m_kind != Kind::roundProfile || std::abs(m_start.x) <= DOUBLE_EPS || std::abs(m_start.x) >= m_radius) return;
  double const half = std::sqrt(m_radius * m_radius - m_start.x * m_start.x);
  m_apexes = {m_start.z - half, m_start.z + half};
}

Err SurfaceGap::measure(XYZ const& pnt, Gap* gap) const {
  XYZ const fromOrigin = pnt - m_origin;
  double const height = vecDot(fromOrigin, m_axis);
  if (m_kind == Kind::other) return measureByProjection(pnt, gap);
  if (m_kind == Kind::plane) {
    *gap = {height, m_axis};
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
  XYZ const outwards = radius > 0 ? radial * (1 / radius) : XYZ();
  // Across the profile the surface bends about the axis, and an end of it is a circle.
  double const footRadius = std::abs(radius - inPlane.size * inPlane.way.x), slope = std::abs(inPlane.way.x);
  double const bend = inPlane.atBorder ? footRadius : slope > 0 ? footRadius / slope : UNSET_DOUBLE;
  *gap = {inPlane.size, outwards * inPlane.way.x + m_axis * inPlane.way.z, inPlane.atBorder,
          std::min(bend, inPlane.radius)};
  return ERR_SUCCESS;
}

SurfaceGap::ProfileGap SurfaceGap::measureFromEnd(ProfilePnt const& pnt, ProfilePnt const& end) {
  double const dist = std::hypot(pnt.x - end.x, pnt.z - end.z);
  if (!(dist > 0)) return {0, {1, 0}, true};
  return {dist, {(pnt.x - end.x) / dist, (pnt.z - end.z) / dist}, true};
}

SurfaceGap::ProfileGap SurfaceGap::measureFromLine(ProfilePnt const& pnt) const {
  ProfilePnt const way = {m_dir.z, -m_dir.x}, fromStart = {pnt.x - m_start.x, pnt.z - m_start.z};
  double const along = fromStart.x * m_dir.x + fromStart.z * m_dir.z;
  if (m_start.x + along * m_dir.x < 0 && m_apexes.size() > 0) return measureFromEnd(pnt, {0, m_apexes[0]});
  return {fromStart.x * way.x + fromStart.z * way.z, way, false};
}

SurfaceGap::ProfileGap SurfaceGap::measureFromCircle(ProfilePnt const& pnt) const {
  ProfilePnt const fromCentre = {pnt.x - m_start.x, pnt.z - m_start.z};
  double const dist = std::hypot(fromCentre.x, fromCentre.z);
  if (!(dist > 0)) return {-m_radius, {1, 0}, false, m_radius};
  ProfilePnt const way = {fromCentre.x / dist, fromCentre.z / dist};
  if (m_start.x + m_radius * way.x >= 0 || m_apexes.size() == 0) return {dist - m_radius, way, false, m_radius};
  // Beyond the axis the circle doesn't count; it ends in two apexes.
  return measureFromEnd(pnt, {0, m_apexes[fromCentre.z > 0]});
}

Err SurfaceGap::measureFromProfile(ProfilePnt const& pnt, ProfileGap* gap) const {
  double t = 0, dist = 0;
  if (!m_profile || m_profile->invertPoint(XYZ(pnt.x, 0, pnt.z), &t, &dist)) return ERR_FAILURE;
  XYZ foot, D1, D2, tangent;
  double curvature = 0;
  m_profile->evaluate(false, t, foot, D1, D2, tangent);
  (void)GCurve::curvature(D1, D2, nullptr, &curvature);
  ProfilePnt const way = {tangent.z, -tangent.x};
  double const height = (pnt.x - foot.x) * way.x + (pnt.z - foot.z) * way.z;
  bool const isSquare = dist <= DOUBLE_EPS || std::abs(height) > SQUARE_COSINE * dist;
  *gap = isSquare ? ProfileGap{std::copysign(dist, height), way, false, 1 / curvature}
                  : measureFromEnd(pnt, {foot.x, foot.z});
  return ERR_SUCCESS;
}

Err SurfaceGap::measureByProjection(XYZ const& pnt, Gap* gap) const {
  double uv[2], nearest = UNSET_DOUBLE;
  Err const err = m_surface.projectPntToSurf(pnt, uv, &nearest);
  // A point far beside a free-form surface may have no foot: the nearest place of its grid will do.
  if (err && err != ERR_SINGULAR && nearest >= UNSET_DOUBLE) return err;
  XYZ foot, normal;
  double D1[2][3], D2[2][2][3];
  m_surface.evaluate(uv, foot, D1, D2, normal);
  XYZ const way = pnt - foot;
  double const dist = way.length(), height = vecDot(way, normal), radius = getSmallestRadius(D1, D2, normal);
  if (dist <= DOUBLE_EPS || std::abs(height) > SQUARE_COSINE * dist)
    *gap = {std::copysign(dist, height), normal, false, radius};
  else
    *gap = {dist, way * (1 / dist), true, radius};
  return ERR_SUCCESS;
}
