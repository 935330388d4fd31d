// Points in the order in which the divide and conquer takes them.
#pragma once

#include <array>
#include <span>

#include "Triangulation/delaunay/MeshRandom.h"

// A point and the vertex that stands for it.
struct Site {
  std::array<double, 2> point;
  int vertex;
};

// The other coordinate decides ties, so that different points are always told apart.
inline bool isBefore(double const* a, double const* b, int axis) {
  return a[axis] < b[axis] || (a[axis] == b[axis] && a[1 - axis] < b[1 - axis]);
}

class SiteSorter {
 public:
  explicit SiteSorter(MeshRandom& random) : m_random(random) {}

  // By the first coordinate.
  void pointsort(std::span<Site> sites);
  // So that the sites of the lower half along the axis come first, and each half is in such order along the other axis.
  // Two or three sites end up sorted by the first coordinate.
  void alternateaxes(std::span<Site> sites, int axis);

 private:
  struct Cut {
    int left, right;  // where the scans from both sides have passed each other
  };
  Cut part(std::span<Site> sites, int axis);
  void pointmedian(std::span<Site> sites, int median, int axis);

  MeshRandom& m_random;
};
