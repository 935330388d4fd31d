/*
 * Chooses the parameter values at which a face is cut into strips. The extremes of a boundary
 * polygon are collected and near ones averaged; a sorted list can take in values one by one, and
 * the gaps of an ascending list are then filled in steps.
 */
#include "Triangulation/faces/IsolineValues.h"

#include <cmath>

#include "Triangulation/faces/StripTolerance.h"

static void mergeNearValues(Arr<double>* values) {
  for (int i = 0; i < values->size(); ++i) {
    double const value = (*values)[i];
    double sum = value;
    int numMerged = 1, numKept = i + 1;
    for (int j = i + 1; j < values->size(); ++j) {
      double const other = (*values)[j];
      // Compared with the first value of the group, not with the running mean, so a group can't
      // drift along a row of close values.
      if (std::fabs(other - value) < STRIP_TOL) {
        sum += other;
        ++numMerged;
      } else {
        (*values)[numKept++] = other;
      }
    }
    values->resize(numKept);
    (*values)[i] = sum / numMerged;
  }
}

Arr<double> collectTurningValues(LoopPolygon const& polygon, int d) {
  Arr<double> values;
  int const numPnts = polygon.size();
  // A level side counts as not running down. For v values 0, 0, 1, 1 only the last side runs down,
  // which gives the turning values 1 and 0.
  auto const runsDown = [&](int i) { return polygon[(i + 1) % numPnts].uv[d] - polygon[i].uv[d] < 0; };
  for (int i = 1; i < numPnts; ++i)
    if (runsDown(i) != runsDown(i - 1)) values.append(polygon[i].uv[d]);
  if (numPnts > 0 && runsDown(0) != runsDown(numPnts - 1)) values.append(polygon[0].uv[d]);
  mergeNearValues(&values);
  return values;
}

void insertSortedWithTolerance(double value, Arr<double>* values) {
  if (values->empty() || value > values->back() + STRIP_TOL) {
    values->append(value);
    return;
  }
  if (value < values->front() - STRIP_TOL) {
    values->insert(0, value);
    return;
  }
  if (value < values->front() + STRIP_TOL) {
    values->front() = value;
    return;
  }
  for (int i = 1; i < values->size(); ++i) {
    if (std::fabs(value - (*values)[i]) < STRIP_TOL) {
      (*values)[i] = value;
      return;
    }
    if ((*values)[i - 1] < value && value < (*values)[i]) {
      values->insert(i, value);
      return;
    }
  }
}

Arr<double> makeIsolineValues(Arr<double> const& turningValues, double step) {
  constexpr double MIN_SHARE = 0.1;  // of a step, before a turning value
  Arr<double> values;
  for (int i = 0; i < turningValues.size(); ++i) {
    if (i > 0) {
      // Avoids a sliver before the turning value: from 0 to 1 with step 0.33, 0.99 is dropped and
      // the last gap is 0.34.
      double const end = turningValues[i] - step * MIN_SHARE;
      for (double x = turningValues[i - 1] + step; x < end; x += step) values.append(x);
    }
    values.append(turningValues[i]);
  }
  return values;
}
