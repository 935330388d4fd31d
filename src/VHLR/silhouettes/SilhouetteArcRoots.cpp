// Roots of silhouette functions along circles on surfaces about an axis, in closed form.
#include "VHLR/silhouettes/SilhouetteFuncOnFace.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "basalt/geometry/Periods.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SilhouetteFuncOnFace";

namespace {

constexpr double SIDE_VALUE = 0.123456789;  // stands for the function beside a root: only its sign counts

// A circle along which one surface parameter is the angle. The surface's normal there is
// cosTilt (cos angle x + sin angle y) + sinTilt z.
struct IsoCircle {
  int constIdx = -1;
  double constValue = 0;
  XYZ centre, x, y, z;
  double radius = 0;
  double cosTilt = 1, sinTilt = 0;
};

// The angles at which the normal is square to the line of sight.
struct AngleRoots {
  int count = 0;
  double angles[2] = {0, 0};
};

// --- The circle

// The tilt of the normal, the same all around a circle about the axis.
void findTilt(Surface const* surface, double const* uv, IsoCircle* circle) {
  XYZ pnt, normal;
  surface->evaluate(uv, pnt, /*D1=*/nullptr, /*D2=*/nullptr, normal);
  circle->sinTilt = vecDot(normal, circle->z);
  circle->cosTilt = std::sqrt(std::max(0.0, 1 - circle->sinTilt * circle->sinTilt));
  double const angle = uv[1 - circle->constIdx];
  XYZ const radial = circle->x * std::cos(angle) + circle->y * std::sin(angle);
  if (vecDot(radial, normal) < 0) circle->cosTilt = -circle->cosTilt;
}

void finishCircleAboutAxis(AxialSurface const* surface, double const* uv, bool isTilted, IsoCircle* circle) {
  surface->getVecs(circle->x, circle->y, /*zVec=*/nullptr, /*center=*/nullptr);
  vecCross(circle->x, circle->y, circle->z);
  XYZ pnt;
  surface->evaluate(uv, pnt);
  projectOnLine(pnt, surface->getCenter(), circle->z, circle->centre);
  if (isTilted) findTilt(surface, uv, circle);
}

Err findMeridian(SurfRev const* surface, IsoCircle* circle) {
  GCurve const* const profile = surface->getProfile();
  if (!profile) return A_FAIL(ERR_FAILURE, 5, "Null curve.");
  if (profile->curveType() != GCT_ARC) return ERR_NOT_APPLICABLE;
  if (!profile->isKindOf(GArc::s_GetARunTimeClass())) {
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
  }
  auto const* const arc = static_cast<GArc const*>(profile);
  circle->radius = arc->getRadius();
  arc->getVecs(circle->x, circle->y, /*normal=*/nullptr, circle->centre);
  Trf turn, fromCanonical;
  if (turn.setToRotation(circle->constValue, vecGetBasis(2)) || surface->getTrfFromCanonical(&fromCanonical)) {
    return ERR_FAILURE;
  }
  Trf::concatTrf(fromCanonical, turn, &turn);
  turn.transformVector(circle->x);
  turn.transformVector(circle->y);
  turn.transformPoint(circle->centre);
  vecCross(circle->x, circle->y, circle->z);
  return ERR_SUCCESS;
}

Err findCircleOnSurfRev(PathOnFace const* path, double const* uv, IsoCircle* circle) {
  if (!path->isIsoparametric(&circle->constIdx, &circle->constValue)) return ERR_NOT_APPLICABLE;
  if (circle->constIdx < 0 || circle->constIdx > 1) return A_FAIL(ERR_FAILURE, 5, "constUVIdx was not set.");
  auto const* const surface = surfaceCast<SurfRev>(path->getSurface());
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
  if (circle->constIdx == 0) return findMeridian(surface, circle);
  circle->radius = surface->evaluateRadius(circle->constValue);
  finishCircleAboutAxis(surface, uv, /*isTilted=*/true, circle);
  return ERR_SUCCESS;
}

Err findCircle(PathOnFace const* path, double const* uv, IsoCircle* circle) {
  Surface const* const surface = path->getSurface();
  if (surface->surfaceType() == SURF_TYPE_SURFREV) return findCircleOnSurfRev(path, uv, circle);
  circle->constIdx = 1;
  circle->constValue = uv[1];
  if (surface->surfaceType() == SURF_TYPE_CYLSURF) {
    auto const* const cylinder = surfaceCast<CylSurf>(surface);
    if (!cylinder) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
    circle->radius = cylinder->getRadius();
    finishCircleAboutAxis(cylinder, uv, /*isTilted=*/false, circle);
    return ERR_SUCCESS;
  }
  auto const* const cone = surfaceCast<ConeSurf>(surface);
  if (!cone) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
  circle->radius = std::sin(cone->getHalfAngle()) * uv[1];  // negative where angles point across the axis
  finishCircleAboutAxis(cone, uv, /*isTilted=*/true, circle);
  return ERR_SUCCESS;
}

// --- The angles

// ERR_PARALLEL: all of the circle is silhouette.
Err findAngles(SilhouetteFuncOnFace const& f, IsoCircle const& circle, AngleRoots* roots) {
  ProjectionMethodType type;
  XYZ viewDir, eye;
  if (f.getViewInfo(&type, viewDir, eye)) return ERR_FAILURE;
  bool const isPerspective = type == ProjectionPerspective;
  XYZ const sight = isPerspective ? eye - circle.centre : viewDir;
  double const a = vecDot(circle.x, sight), b = vecDot(circle.y, sight), c = vecDot(circle.z, sight);
  bool const isFlat = std::abs(a) < DOUBLE_EPS && std::abs(b) < DOUBLE_EPS;
  if (isFlat && std::abs(c) < DOUBLE_EPS) return A_FAIL(ERR_NOT_APPLICABLE, 5, "vecLoc is zero.");

  // cosTilt (a cos angle + b sin angle) = rhs
  double const rhs = (isPerspective ? circle.cosTilt * circle.radius : 0) - c * circle.sinTilt;
  if (std::abs(circle.cosTilt) < DOUBLE_EPS || isFlat) return std::abs(rhs) < DOUBLE_EPS ? ERR_PARALLEL : ERR_SUCCESS;
  double const ratio = rhs / (circle.cosTilt * std::sqrt(a * a + b * b));
  if (!(std::abs(ratio) <= 1 + DOUBLE_EPS)) return ERR_SUCCESS;
  double const half = ratio < -(1 - DOUBLE_EPS) ? PI : ratio > 1 - DOUBLE_EPS ? 0 : std::acos(ratio);
  double const middle = std::atan2(b, a);
  roots->angles[0] = middle + half;
  roots->angles[1] = middle - half;
  roots->count = half < DOUBLE_EPS || half > PI - DOUBLE_EPS ? 1 : 2;
  return ERR_SUCCESS;
}

// --- The path

class RootsOnArcPath {
 public:
  RootsOnArcPath(SilhouetteFuncOnFace const& f, PathOnFace const* path, IsoCircle const& circle)
      : m_f(f), m_path(path), m_circle(circle) {}

  Err findRange() {
    int const varying = 1 - m_circle.constIdx;
    UV first, last;
    if (m_path->getPoint(0, first, /*t=*/nullptr, /*offset=*/false) ||
        m_path->getPoint(m_path->getNumPoints() - 1, last, /*t=*/nullptr, /*offset=*/false)) {
      return ERR_FAILURE;
    }
    m_low = std::min(first[varying], last[varying]);
    m_high = std::max(first[varying], last[varying]);
    m_isReversed = first[varying] > last[varying];
    if (m_high - m_low <= DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Degenerate edge.");
    double period = 0;
    if (!m_path->getSurface()->isParamCyclic(varying, &period)) {
      return A_FAIL(ERR_FAILURE, 5, "Unexpected parameter to be periodic.");
    }
    return period == TWO_PI ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Unexpected period.");
  }

  Err addRoots(AngleRoots const& found, int endFilter, Arr<RootOnPath>* roots) const {
    AngleRoots onPath;
    for (int i = 0; i < found.count; ++i) {
      double const angle = putInRange(found.angles[i], (m_low + m_high) / 2, TWO_PI);
      if (angle >= m_low - DOUBLE_EPS && angle <= m_high + DOUBLE_EPS) onPath.angles[onPath.count++] = angle;
    }
    double const gap = onPath.count == 2 ? std::abs(toParam(onPath.angles[0]) - toParam(onPath.angles[1])) : 1;
    for (int i = 0; i < onPath.count; ++i) {
      if (addRoot(onPath.angles[i], gap, endFilter, roots)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

 private:
  double toParam(double angle) const {
    double const t = (angle - m_low) / (m_high - m_low);
    return std::clamp(m_path->isFlipped() != m_isReversed ? 1 - t : t, 0.0, 1.0);
  }

  // The sign of the function a sample further on tells which way it changes; a root nearer than that would hide it.
  Err addRoot(double angle, double gap, int endFilter, Arr<RootOnPath>* roots) const {
    double const t = toParam(angle), sample = 1.0 / (m_path->getNumPoints() - 1);
    double const length = gap > DOUBLE_EPS ? std::min(sample, gap / 2) : sample;
    double const probe = t > 1 - sample ? -length : length;
    UV beside;
    Err const err = m_path->evaluate(t + probe, beside, /*offset=*/false);
    if (err && err != ERR_JUST_OUTSIDE) return ERR_FAILURE;
    double const value = m_f(beside);
    bool const isAtEnd = t < DOUBLE_EPS || t > 1 - DOUBLE_EPS;
    if (isAtEnd && ((endFilter == 1 && value < -DOUBLE_EPS) || (endFilter == 2 && value > DOUBLE_EPS))) {
      return ERR_SUCCESS;
    }
    bool const fallsAlongParam = (value < 0) != (probe < 0);
    double const after = fallsAlongParam != m_path->isFlipped() ? -SIDE_VALUE : SIDE_VALUE;
    RootOnPath& root = roots->extend();
    root.m_param = t;
    root.m_uv[m_circle.constIdx] = m_circle.constValue;
    root.m_uv[1 - m_circle.constIdx] = angle;
    root.m_valueBefore = -after;
    root.m_valueAfter = after;
    return ERR_SUCCESS;
  }

  SilhouetteFuncOnFace const& m_f;
  PathOnFace const* m_path;
  IsoCircle const& m_circle;
  double m_low = 0, m_high = 0;  // of the angle
  bool m_isReversed = false;     // it falls from the first sample to the last
};

}

Err SilhouetteFuncOnFace::findRootsOnPathAnalytically(PathOnFace const* path, Arr<RootOnPath>* roots,
                                                      int endFilter) const {
  if (roots) roots->clear();
  if (!path || !roots) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilhouetteFuncOnFace::findRootsOnPathAnalytically.");
  }
  if (!mayUseAnalyticRoots()) return ERR_NOT_APPLICABLE;
  Surface const* const surface = path->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  SurfaceType const type = surface->surfaceType();
  bool const isAxial = type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF || type == SURF_TYPE_SURFREV;
  if (!isAxial || !path->is3DArc() || !path->isEdgePath()) return ERR_NOT_APPLICABLE;

  if (path->getNumPoints() < 2) return A_FAIL(ERR_FAILURE, 5, "PathOnFace has too few tessellation points.");
  UV uv;
  if (path->getPoint(0, uv, /*t=*/nullptr, /*offset=*/false)) return ERR_FAILURE;
  IsoCircle circle;
  AngleRoots angles;
  if (Err const err = findCircle(path, uv, &circle)) return err;
  if (Err const err = findAngles(*this, circle, &angles)) return err;
  if (angles.count == 0) return ERR_SUCCESS;
  RootsOnArcPath onPath(*this, path, circle);
  if (Err const err = onPath.findRange()) return err;
  return onPath.addRoots(angles, endFilter, roots);
}
