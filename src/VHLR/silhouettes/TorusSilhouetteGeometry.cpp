#include "VHLR/silhouettes/TorusSilhouetteGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "topology/faces/Face.h"

namespace {

constexpr double SEEN_FROM_SIDE = 0.7;  // below this |cosine| of view and axis the range is traced from its far end

// Along a circle: the angle whose chord stays within tol.
Err getAngleStep(double radius, double tol, double* step) {
  if (!step) return ERR_BAD_ARGUMENTS;
  if (std::abs(radius) <= DOUBLE_EPS) return ERR_FAILURE;
  double const ratio = 8 * tol / radius;
  *step = ratio < DOUBLE_EPS ? 0 : std::sqrt(ratio);
  return ERR_SUCCESS;
}

}

TorusSilhouetteGeometry::TorusSilhouetteGeometry(Face const* face, double const viewVec[3], GArc const* profileArc,
                                                 SilhouetteViewInfo const* view, double majorRadius, double minorRadius)
    : SilhouetteGeometry(face, viewVec, view), m_majorRadius(majorRadius), m_minorRadius(minorRadius) {
  XYZ x, y, normal;
  profileArc->getVecs(x, y, /*normal=*/nullptr, /*centre=*/nullptr);
  vecCross(x, y, normal);
  m_phase = std::atan2(x.z, x.x);
  m_sign = normal.y > 0 ? -1 : 1;
  TorusSilhouetteGeometry::computeSplitParams();
}

double TorusSilhouetteGeometry::evaluate(double const* uv) const {
  XYZ pnt, normal;
  m_face->evaluate(uv, pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  return vecDot(normal, m_view->viewDir);
}

// The silhouette on the inner side of the tube has its cusps where the sine of the angle from the view's side squares to x.
void TorusSilhouetteGeometry::computeSplitParams() {
  m_splitParams.clear();
  double const vz = m_viewVec.z;
  if (almostEqual(vz * vz, 1) || std::abs(m_majorRadius) <= DOUBLE_EPS) return;
  double const q = std::pow(m_minorRadius * vz / m_majorRadius, 2);
  double const x = (std::pow(q, 0.3333333333333333) - vz * vz) / (1 - vz * vz);
  if (!(x >= -DOUBLE_EPS && x <= 1 + DOUBLE_EPS)) return;
  double const base = std::abs(m_viewVec.x) <= DOUBLE_EPS ? 0 : std::atan2(m_viewVec.y, m_viewVec.x) - HALF_PI;

  auto const add = [&](double u) { m_splitParams.append(u); };
  if (std::abs(x) <= DOUBLE_EPS) {
    add(base);
    add(base + PI);
  } else if (almostEqual(x, 1)) {
    add(base + HALF_PI);
    add(base + 4.712388980384685);
  } else {
    double const angle = guardedAsin(guardedSqrt(x));
    add(base + angle);
    add(base + PI - angle);
    add(base + angle + PI);
    add(base + TWO_PI - angle);
  }
}

// 1 on the inner side of the tube.
int TorusSilhouetteGeometry::getBranch(double const* uv) const {
  double const angle = getTubeAngle(uv[1]);
  double const s =
      (m_viewVec.x * std::cos(uv[0]) + m_viewVec.y * std::sin(uv[0])) * std::sin(angle) - m_viewVec.z * std::cos(angle);
  int const branch = s > 0 ? 1 : 0;
  return m_viewVec.z > 0 ? branch : 1 - branch;
}

Err TorusSilhouetteGeometry::solveOtherParam(double t, int branch, double* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  double angle = std::atan2(-(m_viewVec.x * std::cos(t) + m_viewVec.y * std::sin(t)), m_viewVec.z);
  UV const found(t, getParamOfTubeAngle(angle));
  if (getBranch(found) != branch) angle += PI;
  angle = putInRange(angle, PI, TWO_PI);
  return wrapSilhouetteParam(1, getParamOfTubeAngle(angle), out) ? ERR_FAILURE : ERR_SUCCESS;
}

// With F(u, a) = 0 for the silhouette, the curve C(t) with the parameter derivatives (-dF/da, dF/du) follows it. A chord over a
// step h of t leaves it by h^2 |C''| / 8.
Err TorusSilhouetteGeometry::getParamStep(double u, double v, int paramIdx, double tol, double* step) const {
  if (!step) return ERR_BAD_ARGUMENTS;
  double const angle = getTubeAngle(v);
  double const cosA = std::cos(angle), sinA = std::sin(angle), cosU = std::cos(u), sinU = std::sin(u);
  if (std::abs(cosA) <= DOUBLE_EPS) return ERR_FAILURE;
  double const across = m_viewVec.y * cosU - m_viewVec.x * sinU, along = m_viewVec.x * cosU + m_viewVec.y * sinU;
  double const du = -m_viewVec.z / cosA, da = across * cosA;
  double const d2u = (m_viewVec.z * sinA + along * cosA) * da + across * sinA * du;
  double const d2a = -along * cosA * du - across * sinA * da;

  double const r = m_minorRadius, radius = m_majorRadius + r * cosA;
  XYZ const Pu(-radius * sinU, radius * cosU, 0), Pa(-r * sinA * cosU, -r * sinA * sinU, r * cosA);
  XYZ const Puu(-radius * cosU, -radius * sinU, 0), Pua(r * sinA * sinU, -r * sinA * cosU, 0);
  XYZ const Paa(-r * cosA * cosU, -r * cosA * sinU, -r * sinA);
  XYZ const second = Puu * (du * du) + Pua * (2 * du * da) + Paa * (da * da) + Pu * d2u + Pa * d2a;
  double const length = second.length();
  if (length <= DOUBLE_EPS) return ERR_FAILURE;
  *step = std::abs(guardedSqrt(8 * tol / length) * (paramIdx ? da : du));
  return ERR_SUCCESS;
}

double TorusSilhouetteGeometry::orderRange(double* a, double* b, double* dir) const {
  if (std::abs(m_viewVec.z) < SEEN_FROM_SIDE) {
    double const viewAngle = std::atan2(m_viewVec.y, m_viewVec.x);
    double const nearA = putInRange(viewAngle, *a, PI), nearB = putInRange(viewAngle, *b, PI);
    if (std::abs(*b - nearB) > std::abs(*a - nearA)) std::swap(*a, *b);
  }
  return SilhouetteGeometry::orderRange(a, b, dir);
}

// --- Seen across the axis: constant u

TorusSilhouetteGeometryConstU::TorusSilhouetteGeometryConstU(Face const* face, double const viewVec[3],
                                                             GArc const* profileArc, SilhouetteViewInfo const* view,
                                                             double majorRadius, double minorRadius)
    : TorusSilhouetteGeometry(face, viewVec, profileArc, view, majorRadius, minorRadius),
      m_constants{std::atan2(-m_viewVec.x, m_viewVec.y), std::atan2(m_viewVec.x, -m_viewVec.y)} {
  // Within the turn in which the face's own parameters lie.
  for (double& u : m_constants) (void)wrapSilhouetteParam(0, u, &u);
  TorusSilhouetteGeometryConstU::computeSplitParams();
}

// Positive where the outside of the tube is turned to the viewer: of two faces that meet along the silhouette, the one in
// front has the line. The triangles of that one would hide it as a line of the other.
double TorusSilhouetteGeometryConstU::evaluate(double const* uv) const {
  return m_viewVec.x * std::cos(uv[0]) + m_viewVec.y * std::sin(uv[0]);
}

void TorusSilhouetteGeometryConstU::computeSplitParams() {
  m_splitParams.clear();
  m_splitParams.append(getParamOfTubeAngle(-HALF_PI));
  m_splitParams.append(getParamOfTubeAngle(HALF_PI));
}

Err TorusSilhouetteGeometryConstU::solveOtherParam(double, int branch, double* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  *out = m_constants[branch == 0 ? 0 : 1];
  return ERR_SUCCESS;
}

int TorusSilhouetteGeometryConstU::getBranch(double const* uv) const {
  return m_viewVec.x * std::sin(uv[0]) - m_viewVec.y * std::cos(uv[0]) > 0 ? 1 : 0;
}

Err TorusSilhouetteGeometryConstU::getParamStep(double, double, int, double tol, double* step) const {
  return getAngleStep(m_minorRadius, tol, step);
}

double TorusSilhouetteGeometryConstU::orderRange(double* a, double* b, double* dir) const {
  return SilhouetteGeometry::orderRange(a, b, dir);
}

// --- Constant v

TorusSilhouetteGeometryConstV::TorusSilhouetteGeometryConstV(Face const* face, double const viewVec[3],
                                                             GArc const* profileArc, SilhouetteViewInfo const* view,
                                                             double majorRadius, double minorRadius)
    : TorusSilhouetteGeometry(face, viewVec, profileArc, view, majorRadius, minorRadius),
      m_constants{getParamOfTubeAngle(-HALF_PI), getParamOfTubeAngle(HALF_PI)} {
  for (double& v : m_constants) (void)wrapSilhouetteParam(1, v, &v);
  if (m_constructedOk) findSide();
  TorusSilhouetteGeometryConstV::computeSplitParams();
}

// Of two faces that meet along the silhouette, the one that looks away from the axis has the line. The rounding of a hole may
// meet a level face there: it has one too.
void TorusSilhouetteGeometryConstV::findSide() {
  UV const outermost(std::atan2(m_viewVec.y, m_viewVec.x), getParamOfTubeAngle(0));  // nearest to the viewer
  m_side = TorusSilhouetteGeometry::evaluate(outermost);
  Envelope env;
  if (m_face->getEnvelope(&env)) return;
  auto const looksInwards = [&](double v) { return m_side * std::cos(getTubeAngle(v)) < TENTH_DEGREE; };
  double const low = env[0][1], high = env[1][1];
  m_isRoundingOfHole = looksInwards(low) && looksInwards((low + high) / 2) && looksInwards(high);
  if (m_isRoundingOfHole) m_side = -m_side;
}

// A circle at which the face ends counts where this is positive on the face.
double TorusSilhouetteGeometryConstV::evaluate(double const* uv) const {
  return m_side * std::cos(getTubeAngle(uv[1]));
}

// The rounding of a hole is seen on the far side only.
bool TorusSilhouetteGeometryConstV::isTurnedAway(double u) const {
  return m_isRoundingOfHole && m_viewVec.x * std::cos(u) + m_viewVec.y * std::sin(u) > 0;
}

void TorusSilhouetteGeometryConstV::computeSplitParams() {
  m_splitParams.clear();
  m_splitParams.append(std::atan2(-m_viewVec.x, m_viewVec.y));
  m_splitParams.append(std::atan2(m_viewVec.x, -m_viewVec.y));
}

Err TorusSilhouetteGeometryConstV::solveOtherParam(double, int branch, double* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  *out = m_constants[branch == 0 ? 0 : 1];
  return ERR_SUCCESS;
}

int TorusSilhouetteGeometryConstV::getBranch(double const* uv) const {
  return std::sin(getTubeAngle(uv[1])) > 0 ? 1 : 0;
}

Err TorusSilhouetteGeometryConstV::getParamStep(double, double v, int, double tol, double* step) const {
  return getAngleStep(m_majorRadius + m_minorRadius * std::cos(getTubeAngle(v)), tol, step);
}

double TorusSilhouetteGeometryConstV::orderRange(double* a, double* b, double* dir) const {
  return SilhouetteGeometry::orderRange(a, b, dir);
}
