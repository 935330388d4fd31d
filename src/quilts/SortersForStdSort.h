// Orders of numbers that carry an index.
#pragma once

#include <cmath>
#include <utility>

#include "basalt/Codes.h"
#include "basalt/system/ElementId.h"

namespace SortersForStdSort {

// Numbers that are equal within the tolerance go by their index. That is no strict order: sort with stableInsertionSort.
struct PairDoubleIntByDouble {
  bool operator()(std::pair<double, int> const& a, std::pair<double, int> const& b) const {
    return std::fabs(a.first - b.first) < DOUBLE_EPS ? a.second < b.second : a.first < b.first;
  }
};

struct PairDoubleElementIdByDouble {
  bool operator()(std::pair<double, ElementId> const& a, std::pair<double, ElementId> const& b) const {
    return a.first == b.first ? a.second < b.second : a.first < b.first;
  }
};

}
