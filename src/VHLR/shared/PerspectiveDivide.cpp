#include "VHLR/shared/PerspectiveDivide.h"

#include <algorithm>
#include <cmath>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VhlrUtil";

static double getDivisor(double z) {
  if (std::fabs(z) >= DOUBLE_EPS) return z * -0.001;
  A_WARN(8, "Invalid z-coordinate of the vhlr-line");
  return DOUBLE_EPS;
}

void perspectiveDivide(double pnt[3]) {
  double const w = getDivisor(pnt[2]);
  pnt[0] /= w;
  pnt[1] /= w;
}

void perspectiveUndivide(double pnt[3]) {
  double const w = getDivisor(pnt[2]);
  pnt[0] *= w;
  pnt[1] *= w;
}

void perspectiveDividePoints(Arr<double[3]>& pnts) {
  for (int i = pnts.size() - 1; i >= 0; --i) perspectiveDivide(pnts[i]);
}

// Boxes

// The maximum in x, y or z where bit 0, 1 or 2 of k is set.
static XYZ getCorner(double const box[6], int k) {
  return {box[k & 1 ? 3 : 0], box[k & 2 ? 4 : 1], box[k & 4 ? 5 : 2]};
}

static void copyBox(Outline const& from, double out[6]) {
  std::copy_n(from.m_min, 3, out);
  std::copy_n(from.m_max, 3, out + 3);
}

void perspectiveUndivideBox(double const box[6], double out[6]) {
  Outline undivided;
  for (int k = 0; k < 8; ++k) {
    XYZ corner = getCorner(box, k);
    perspectiveUndivide(corner);
    undivided.addPoint(corner);
  }
  copyBox(undivided, out);
}

bool projectBoxInFrontOfPlane(double box[6], double const planePnt[3], double const planeNormal[3]) {
  static constexpr int EDGES[12][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {5, 4}, {4, 6},
                                       {6, 7}, {7, 5}, {3, 7}, {1, 5}, {0, 4}, {2, 6}};
  XYZ corners[8];
  double dists[8];
  int sides[8];
  for (int k = 0; k < 8; ++k) {
    corners[k] = getCorner(box, k);
    dists[k] = vecDot(corners[k] - XYZ(planePnt), planeNormal);
    sides[k] = dists[k] < -DOUBLE_EPS ? -1 : dists[k] > DOUBLE_EPS;
  }
  Outline kept;
  auto const add = [&](XYZ pnt) {
    perspectiveDivide(pnt);
    kept.addPoint(pnt);
  };
  for (auto const& [i, j] : EDGES) {
    if (sides[i] * sides[j] < 0) {
      double const t = dists[j] / (dists[j] - dists[i]);
      add(corners[i] * t + corners[j] * (1 - t));
    }
    if (sides[i] >= 0) add(corners[i]);
    if (sides[j] >= 0) add(corners[j]);
  }
  copyBox(kept, box);
  return kept.m_max[0] >= kept.m_min[0];
}

// Parameters

void perspectiveCorrectParams(Arr<double[3]> const& viewPnts, Arr<double>& params) {
  int const numSegments = viewPnts.size() - 1;
  A_REQUIRE(numSegments >= 1);
  for (double& t : params) {
    double const place = numSegments * t;
    int const i = std::clamp(int(place), 0, numSegments - 1);
    double const s = place - i, near = s * viewPnts[i][2], far = (1 - s) * viewPnts[i + 1][2];
    t = (near / (near + far) + i) / numSegments;
  }
}
