/*
 * Scales surface parameters so that lengths in the triangulation plane come close to those in
 * space. An init samples how fast the surface moves along u and v and derives the scales; points,
 * steps and sizes are then converted with them, and a stretch multiplies them further. The maps
 * differ in what they do to points: nothing, two fixed factors, or a u factor that follows a
 * parabola in v. That parabola and the shared scales describe the same map, so they have to change
 * together.
 */
#include "Triangulation/faces/DomainMap.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "Triangulation\\FacetMap";

static constexpr double LARGEST_SCALE = 999999999.9999999;

Err DomainMap::init(Surface const* surface, bool) {
  m_initialized = false;
  Envelope env;
  if (surface->getEnvelope(&env) || !env.isSet()) return ERR_FAILURE;
  m_corners[0] = env[0];
  m_corners[1] = env[1];

  XYZ derivs[2];
  surface->evaluate(getCentre(), nullptr, reinterpret_cast<double(*)[3]>(derivs));
  double const uSpeed = derivs[0].length(), vSpeed = derivs[1].length();
  double speed = guardedSqrt(uSpeed * vSpeed);
  if (uSpeed <= DOUBLE_EPS || vSpeed <= DOUBLE_EPS || speed <= DOUBLE_EPS) {
    A_WARN(5, "Singular point  at the center of the envelope, something's wrong");
    speed = 1;
  }
  // Dividing by the geometric mean makes the product of the scales 1, which keeps areas as they
  // are in the parameters. Speeds 4 and 1 give the scales 2 and 0.5 and a size factor of 0.5: a u
  // step of 1 is 4 long in space and 2 in the plane.
  m_uScale = uSpeed / speed;
  m_vScale = vSpeed / speed;
  if (m_uScale >= LARGEST_SCALE || m_vScale >= LARGEST_SCALE) {
    A_WARN(5, "Triangulation scale factor is too big.");
    m_uScale = m_vScale = 1;
  }
  m_worldToPSScale = guardedSqrt(m_uScale * m_vScale) / speed;
  m_initialized = true;
  return ERR_SUCCESS;
}

Err DomainMap::mapDeltaUV(double* du, double* dv) const {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "Map called without calling the init function");
  // A quadratic map keeps its middle scale in m_uScale, so a u step is converted as on the middle
  // line of constant v.
  if (du && *du < UNSET_DOUBLE) *du *= m_uScale;
  if (dv && *dv < UNSET_DOUBLE) *dv *= m_vScale;
  return ERR_SUCCESS;
}

Err DomainMap::mapWorldSizeToPS(double* size) const {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "Map called without calling the init function");
  if (size) *size *= m_worldToPSScale;
  return ERR_SUCCESS;
}

bool DomainMap::canStretch(double uFactor, double vFactor) const {
  auto const isFactor = [](double factor) { return factor > DOUBLE_EPS && factor < UNSET_DOUBLE; };
  return m_initialized && isFactor(uFactor) && isFactor(vFactor);
}

Err DomainMap::stretch(double uFactor, double vFactor) {
  if (!canStretch(uFactor, vFactor)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to DomainMap::stretch.");
  m_uScale *= uFactor;
  m_vScale *= vFactor;
  // A size has one factor for both directions, so it grows by the geometric mean: factors 4 and 1
  // double it.
  m_worldToPSScale *= guardedSqrt(uFactor * vFactor);
  return ERR_SUCCESS;
}

Err DomainMap::getSingularCoords(Arr<double>* uCoords, Arr<double>* vCoords) const {
  if (!uCoords && !vCoords) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for DomainMap::getSingularCoords.");
  if (uCoords) uCoords->clear();
  if (vCoords) vCoords->clear();
  return ERR_SUCCESS;
}

Err IdentityMap::mapPoints(Arr<double[2]>&) const { return m_initialized ? ERR_SUCCESS : ERR_FAILURE; }

Err IdentityMap::reverseMapPoints(Arr<double[2]>&) const { return m_initialized ? ERR_SUCCESS : ERR_FAILURE; }

// Steps stay as they are, but sizes don't: mapWorldSizeToPS is inherited and uses the factor that
// init found.
Err IdentityMap::mapDeltaUV(double*, double*) const { return ERR_SUCCESS; }

Err IdentityMap::stretch(double uFactor, double vFactor) {
  if (!canStretch(uFactor, vFactor)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to IdentityMap::stretch.");
  return A_FAIL(ERR_FAILURE, 5, "Cannot stretch an identity map");
}

Err ScaleMap::mapPoints(Arr<double[2]>& points) const {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "Map called without calling the init function");
  for (auto& point : points) {
    point[0] *= m_uScale;
    point[1] *= m_vScale;
  }
  return ERR_SUCCESS;
}

Err ScaleMap::reverseMapPoints(Arr<double[2]>& points) const {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "Map called without calling the init function");
  if (m_uScale <= DOUBLE_EPS || m_vScale <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "ScaleMap is corrupt.");
  for (auto& point : points) {
    point[0] /= m_uScale;
    point[1] /= m_vScale;
  }
  return ERR_SUCCESS;
}

namespace {

// What an end of the domain gets for a u scale that vanishes there, as a share of that in the middle.
constexpr double LEAST_END_SHARE = 0.02857142857142857;

// Lifts a vanishing end off 0. A middle that was not below the mean of the ends must not come to lie below it: then the
// parabola would bulge inwards, and the domain's image with it.
void liftEnd(double const& otherEnd, double* end, double* middle) {
  if (std::fabs(*end) > DOUBLE_EPS) return;
  // Must be taken before the end moves. With scales 0, 1 and 2, as on a cone, the end becomes
  // 0.0286 and the mean 1.0143; the middle is raised from 1 to that mean, and the parabola stays a
  // straight line.
  bool const wasBelow = *middle < (otherEnd + *end) / 2 - DOUBLE_EPS;
  *end = *middle * LEAST_END_SHARE;
  double const mean = (otherEnd + *end) / 2;
  if (!wasBelow && *middle < mean - DOUBLE_EPS) *middle = mean;
}

// The parabola through three points with the abscissae centre - half, centre, centre + half.
Err getCoeffForQuadraticMap(double centre, double half, double const y[3], double coeffs[3]) {
  coeffs[0] = coeffs[1] = coeffs[2] = 0;
  if (half * half <= DOUBLE_EPS) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Squared length of parameter domain is almost zero in getCoeffForQuadraticMap");
  }
  // The second difference of the values is twice this coefficient times half squared; the other
  // two build on it, so the order matters. Centre 1, half 1 and values 0, 1, 0 give -1, 2 and 0,
  // which is 2v - v * v.
  coeffs[0] = (y[0] + y[2] - 2 * y[1]) / (2 * half * half);
  coeffs[1] = (y[2] - y[0] - 4 * coeffs[0] * centre * half) / (2 * half);
  coeffs[2] = y[1] - coeffs[0] * centre * centre - coeffs[1] * centre;
  return ERR_SUCCESS;
}

Err getQuadraticCoeff(double const x[3], double const y[3], double coeffs[3]) {
  coeffs[0] = coeffs[1] = coeffs[2] = 0;
  Matrix matrix(3, 3);
  Arr<double> values(3);
  for (int i = 0; i < 3; ++i) {
    matrix[i][0] = x[i] * x[i];
    matrix[i][1] = x[i];
    matrix[i][2] = 1;
    values[i] = y[i];
  }
  if (!matrix.solveLU(values, &values)) {
    std::copy(values.begin(), values.end(), coeffs);
    return ERR_SUCCESS;
  }
  // The closed form needs evenly spaced abscissae. QuadraticMap::init meets that, as it passes the
  // ends and the middle of the envelope.
  if (!almostEqual(x[1], (x[0] + x[2]) / 2)) return ERR_FAILURE;
  A_WARN(5, "solveLU failed in getQuadraticCoeff. Using a closed form solution");
  return getCoeffForQuadraticMap(x[1], x[1] - x[0], y, coeffs);
}

}

Err QuadraticMap::init(Surface const* surface, bool requireConvex) {
  if (Err err = DomainMap::init(surface, requireConvex)) return err;
  // Withdraws what the base has just set, so that a failure below leaves the map unusable instead
  // of without its parabola.
  m_initialized = false;

  double const v[3] = {m_corners[0].v, getCentre().v, m_corners[1].v};
  double uSpeeds[3], vSpeed = 0;
  for (int i = 0; i < 3; ++i) {
    XYZ derivs[2];
    surface->evaluate(UV(getCentre().u, v[i]), nullptr, reinterpret_cast<double(*)[3]>(derivs));
    uSpeeds[i] = derivs[0].length();
    if (i == 1) vSpeed = derivs[1].length();
  }
  if (vSpeed <= DOUBLE_EPS) {
    A_WARN(5, "Singular point at center of envelope");
    vSpeed = 1;
  }
  // All are relative to the v speed in the middle, which lets the v scale be 1. The u speeds 0, 4,
  // 0 with a v speed of 2 give 0, 2, 0 and a size factor of 0.5.
  double scales[3] = {uSpeeds[0] / vSpeed, uSpeeds[1] / vSpeed, uSpeeds[2] / vSpeed};
  if (requireConvex) {
    // The second call sees the end that the first has lifted, and either may raise the middle,
    // which becomes m_uScale. A parabola that bulged inwards before isn't mended here.
    liftEnd(scales[2], &scales[0], &scales[1]);
    liftEnd(scales[0], &scales[2], &scales[1]);
  }
  if (getQuadraticCoeff(v, scales, m_coeffs)) return A_FAIL(ERR_FAILURE, 5, "Error in getQuadraticCoeff");
  m_uScale = scales[1];
  m_vScale = 1;
  m_worldToPSScale = 1 / vSpeed;
  m_initialized = true;
  return ERR_SUCCESS;
}

Err QuadraticMap::mapPoints(Arr<double[2]>& points) const {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "Map function called without calling the init function");
  for (auto& point : points) {
    UV const image = mapPoint(point);
    point[0] = image.u;
    point[1] = image.v;
  }
  return ERR_SUCCESS;
}

Err QuadraticMap::reverseMapPoints(Arr<double[2]>& points) const {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "Map called without calling the init function");
  if (m_vScale <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "m_vScale is too small.");
  double const centre = getCentre().u;
  for (auto& point : points) {
    point[1] /= m_vScale;
    // The parabola takes the parameter v, so that is restored first. Where the scale vanishes, a
    // whole line was drawn into one point and its u is lost; the middle stands in for it.
    double const scale = scaleAt(point[1]);
    point[0] = std::fabs(scale) > DOUBLE_EPS ? centre + point[0] / scale : centre;
  }
  return ERR_SUCCESS;
}

bool QuadraticMap::isConvex() const {
  if (!m_initialized) return A_FAIL(false, 5, "Bad input to QuadraticMap::isConvex.");
  // The sides of the image follow the parabola, so they bulge inwards only if the square's
  // coefficient is positive.
  return m_coeffs[0] <= DOUBLE_EPS;
}

Err QuadraticMap::stretch(double uFactor, double vFactor) {
  if (!canStretch(uFactor, vFactor)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to QuadraticMap::stretch.");
  // The v factor has no part in this, because the parabola is evaluated at v before scaling.
  for (double& coeff : m_coeffs) coeff *= uFactor;
  return DomainMap::stretch(uFactor, vFactor);
}

Err QuadraticMap::getSingularCoords(Arr<double>* uCoords, Arr<double>* vCoords) const {
  if (!uCoords && !vCoords) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for QuadraticMap::getSingularCoords.");
  if (uCoords) uCoords->clear();
  if (!vCoords) return ERR_SUCCESS;
  vCoords->clear();
  double roots[2];
  // Where the parabola is 0, u no longer matters. The constant term goes first here, the reverse
  // of the order in m_coeffs. The tolerance below keeps a root at the envelope's edge that
  // rounding has put just outside.
  int const numRoots = quadraticEqnRoots(m_coeffs[2], m_coeffs[1], m_coeffs[0], roots);
  for (int i = 0; i < numRoots; ++i)
    if (roots[i] > m_corners[0].v - DOUBLE_EPS && roots[i] < m_corners[1].v + DOUBLE_EPS) vCoords->append(roots[i]);
  return ERR_SUCCESS;
}

double QuadraticMap::getLean() const {
  auto const slopeAt = [&](double v) { return std::fabs(2 * m_coeffs[0] * v + m_coeffs[1]); };
  // The slope is linear in v, so it is steepest at an end. For 2v - v * v from 0 to 2 it is 2 at
  // both ends; a u width of 6 and a v scale of 1 then give 2 * 6 / 2 = 6.
  double const slope = std::max(slopeAt(m_corners[0].v), slopeAt(m_corners[1].v));
  return slope * (m_corners[1].u - m_corners[0].u) / (2 * m_vScale);
}
