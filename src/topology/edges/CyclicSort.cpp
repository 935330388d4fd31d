#include "topology/edges/CyclicSort.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// The nearest way round, for a difference within a period.
double wrap(double difference, double period) {
  if (difference > period / 2) return difference - period;
  if (difference < -period / 2) return difference + period;
  return difference;
}

}

Err angleGapExceedsTol(double a1, double a2, double tol, bool periodic, double period, bool* exceeds, double* gap) {
  double const difference = a2 - a1;
  if (!exceeds || (periodic && !(period > 0 && std::abs(difference) < period + DOUBLE_EPS))) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for angleGapExceedsTol.");
  }
  double const nearest = periodic ? wrap(difference, period) : difference;
  *exceeds = std::abs(nearest) >= tol;
  if (gap) *gap = nearest;
  return ERR_SUCCESS;
}

Err CyclicSort::sortCyclicallyAtVertexOnFace(int numItems, Surface const* surface, bool flip, int mode,
                                             Arr<int>* order) {
  order->clear();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for sortCyclicallyAtVertexOnFace.");
  m_values.clear();
  for (int i = 0; i < numItems; ++i) m_values.append(IdxVal{i});
  if (numItems > 2) {
    if (computeAnglesForCyclicSort(*surface, (mode == 1) != flip)) return ERR_FAILURE;
    stableInsertionSort(m_values.begin(), m_values.end(),
                        [](IdxVal const& a, IdxVal const& b) { return a.m_angle < b.m_angle; });
    if ((m_isPeriodic && startAtGap()) || sortRuns()) return ERR_FAILURE;
  }
  for (IdxVal const& value : m_values) order->append(value.m_index);
  return ERR_SUCCESS;
}

Err CyclicSort::computeAnglesForCyclicSort(Surface const& surface, bool negate) {
  double D1[2][3];
  m_isSingular = surface.isSingularPoint(getVertexUV(0), D1);
  for (int i : {0, 1})
    for (int j : {0, 1}) m_metric[i][j] = vecDot(D1[i], D1[j]);
  if (m_isSingular ? computeAnglesAtPole(surface, D1) : computeAnglesInTangentPlane(D1)) return ERR_FAILURE;
  bool const isReversed = negate == isNormalAlongParameters(surface);
  for (IdxVal& value : m_values) {
    if (isReversed) value.m_angle = -value.m_angle;
    value.m_angleTol = getAngleTol(value.m_index);
  }
  return ERR_SUCCESS;
}

// The surface's lines through the pole fan out like spokes, each with its own value of the parameter that turns about it.
Err CyclicSort::computeAnglesAtPole(Surface const& surface, double const (*D1)[3]) {
  bool const vanishes[2] = {vecIsNull(D1[0]), vecIsNull(D1[1])};
  if (vanishes[0] && vanishes[1]) return A_FAIL(ERR_FAILURE, 5, "Singularity is too severe for edge sorting.");
  if (!vanishes[0] && !vanishes[1]) {
    return A_FAIL(ERR_FAILURE, 5,
                  "computeAnglesForCyclicSort's treatment of singularities is inconsistent with "
                  "Surface::isSingularPoint.");
  }
  int const turning = vanishes[0] ? 0 : 1, outward = 1 - turning;
  double corners[2][2];
  double sense = 0;
  double const place = getVertexUV(0)[outward];
  if (!surface.getEnvelopeCorners(corners) && corners[1][outward] - corners[0][outward] > DOUBLE_EPS) {
    if (std::abs(place - corners[0][outward]) <= DOUBLE_EPS) {
      sense = turning == 0 ? -1 : 1;
    } else if (std::abs(place - corners[1][outward]) <= DOUBLE_EPS) {
      sense = turning == 0 ? 1 : -1;
    }
  }
  if (sense == 0) return A_FAIL(ERR_FAILURE, 5, "Vertex is too singular for edge sorting.");
  m_isPeriodic = surface.isParamCyclic(turning, &m_period);
  for (IdxVal& value : m_values) value.m_angle = sense * getVertexUV(value.m_index)[turning];
  return ERR_SUCCESS;
}

Err CyclicSort::computeAnglesInTangentPlane(double const (*D1)[3]) {
  XYZ xDir, yDir;
  if (!vecUnit(D1[0], xDir)) vecDecompose(D1[1], xDir, /*along=*/nullptr, yDir);
  if (yDir.unit()) return A_FAIL(ERR_FAILURE, 5, "Singular point on surface; should have been caught already.");
  for (IdxVal& value : m_values) {
    UV dir;
    if (evalDir(value.m_index, dir)) return ERR_FAILURE;
    XYZ tangent;
    vecLinCom(dir.u, D1[0], dir.v, D1[1], tangent);
    // Adding zero turns -0 into 0, so that the opposite direction is always at PI.
    value.m_angle = std::atan2(vecDot(tangent, yDir) + 0.0, vecDot(tangent, xDir));
  }
  return ERR_SUCCESS;
}

double CyclicSort::getAngleBetween(IdxVal const& a, IdxVal const& b) const {
  double const difference = b.m_angle - a.m_angle;
  return m_isPeriodic ? wrap(difference, m_period) : difference;
}

Err CyclicSort::compareAngles(IdxVal const& a, IdxVal const& b, bool* differ, double* gap) const {
  return angleGapExceedsTol(a.m_angle, b.m_angle, std::max(a.m_angleTol, b.m_angleTol), m_isPeriodic, m_period, differ,
                            gap);
}

// No run of like angles may be split between the end and the start.
Err CyclicSort::startAtGap() {
  double sum = 0;
  for (int i = 0, n = m_values.size(); i < n; ++i) {
    bool isGap = false;
    double gap = 0;
    if (compareAngles(m_values[i > 0 ? i - 1 : n - 1], m_values[i], &isGap, &gap)) return ERR_FAILURE;
    if (isGap) {
      std::rotate(m_values.begin(), m_values.begin() + i, m_values.end());
      return ERR_SUCCESS;
    }
    sum += gap;
  }
  if (std::abs(sum) > m_period / 2) return A_FAIL(ERR_FAILURE, 8, "Edges at vertex are cyclically dense.");
  return ERR_SUCCESS;
}

Err CyclicSort::sortRuns() {
  for (int start = 0, end = 0, n = m_values.size(); start < n; start = end) {
    bool isGap = false;
    for (end = start + 1; end < n; ++end) {
      if (compareAngles(m_values[start], m_values[end], &isGap, /*gap=*/nullptr)) return ERR_FAILURE;
      if (isGap) break;
    }
    if (end - start > 1 && sortRun(m_values.begin() + start, m_values.begin() + end)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
