/*
 * Prepares sorted lists of line coordinates and looks up the entry nearest to a given value.
 */
#include "regions/grid/GridCoordinates.h"

#include <algorithm>
#include <cmath>

#include "basalt/Codes.h"

void sortAndMergeCoordinates(Arr<double>* list, double tol) {
  if (list->size() < 2) return;
  std::sort(list->begin(), list->end());
  double const gap = std::max(DOUBLE_EPS, tol);
  int kept = 1;
  double previous = list->front();
  for (int i = 1; i < list->size(); ++i) {
    double const value = (*list)[i];
    // The gap is measured from the previous value, kept or not: with tolerance 1, the list 0, 0.6,
    // 1.2, 3 becomes 0, 3.
    if (previous + gap <= value) (*list)[kept++] = value;
    previous = value;
  }
  list->resize(kept);
}

int findClosestCoordinate(double value, Arr<double> const& list) {
  int closest = -1;
  for (int i = 0; i < list.size(); ++i)
    if (closest < 0 || std::abs(value - list[i]) < std::abs(value - list[closest])) closest = i;
  return closest;
}
