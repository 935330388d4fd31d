// Points in the order along an axis.
#pragma once

#include <array>
#include <span>
#include <vector>

// A point and its index among those given.
struct Site {
  std::array<double, 2> point;
  int index;
};

// The other coordinate decides ties, so that different points are always told apart.
inline bool isBefore(double const* a, double const* b, int axis) {
  return a[axis] < b[axis] || (a[axis] == b[axis] && a[1 - axis] < b[1 - axis]);
}

// Takes linear time where the coordinates spread evenly. Keeps its memory for the next time.
class SiteSorter {
 public:
  void sort(std::span<Site> sites, int axis);

 private:
  std::vector<Site> m_unsorted;
  std::vector<int> m_ends;
};
