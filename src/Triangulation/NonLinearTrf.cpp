/*
 * Shifts points by a fixed tiny distance along their rays from an off-centre point of a box, and
 * tells whether a point sequence has the flat or mixed turns that call for this. Undoing a shift
 * takes the same corners, as the centre is computed from them anew.
 */
#include "Triangulation/NonLinearTrf.h"

#include <cmath>

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"

namespace {

constexpr double STEP = 100 * DOUBLE_EPS;

// Odd weights keep the centre off every symmetry axis that a domain is likely to have.
void findCentre(double const corners[2][2], double centre[2]) {
  constexpr double LOW_WEIGHT[2] = {0.500043219876, 0.500067894321};
  constexpr double HIGH_WEIGHT[2] = {0.499956780124, 1 - 0.500067894321};
  for (int i = 0; i < 2; ++i) {
    centre[i] = LOW_WEIGHT[i] * corners[0][i] + HIGH_WEIGHT[i] * corners[1][i];
    // A box without width here would put the centre on the line of its points, and radial moves
    // would keep them collinear. With both corners at 3 the centre goes to about 2.49996.
    if (corners[0][i] > corners[1][i] - DOUBLE_EPS) centre[i] -= LOW_WEIGHT[i];
  }
}

}

void applyNonLinearTrf(Arr<double[2]>& points, double const corners[2][2], bool inverse) {
  double centre[2];
  findCentre(corners, centre);
  double const step = inverse ? STEP : -STEP;
  for (double(&point)[2] : points) {
    double const du = point[0] - centre[0], dv = point[1] - centre[1];
    double const distanceSqr = du * du + dv * dv;
    // A point at the centre has no direction to move in.
    if (distanceSqr < DOUBLE_EPS * DOUBLE_EPS) continue;
    if (!std::isfinite(distanceSqr)) {
      reportMathProblem("applyNonLinearTrf");
      continue;
    }
    double const scale = step / std::sqrt(distanceSqr);
    point[0] += scale * du;
    point[1] += scale * dv;
  }
}

bool shouldApplyNonLinearTrf(Arr<double[2]> const& points) {
  int const n = points.size();
  bool firstTurnsRight = false;
  for (int i = 0; i < n; ++i) {
    double const* const p = points[i];
    double const* const q = points[(i + 1) % n];
    double const* const r = points[(i + 2) % n];
    double const turn = (q[1] - p[1]) * (r[0] - p[0]) - (q[0] - p[0]) * (r[1] - p[1]);
    // Repeated points end here too, as does a sequence of one or two, where the indices wrap round
    // to the same point.
    if (std::abs(turn) < DOUBLE_EPS) return true;
    if (i == 0) firstTurnsRight = turn > 0;
    if ((turn > 0) != firstTurnsRight) return true;
  }
  return false;
}

void getDefaultEnvelopeCorners(double corners[2][2]) { Envelope::unsetCorners(corners); }
