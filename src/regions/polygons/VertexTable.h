// Vertices in the plane, each at a distance from all others.
#pragma once

#include <cstdint>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class VertexTable {
 public:
  // Points up to this far apart are one vertex.
  explicit VertexTable(double tol) : m_tol(tol) {}

  void reserve(int count) {
    m_points.reserve(count);
    m_nextInBucket.reserve(count);
  }

  // The vertex closest to the point, or a new one when none is close enough.
  int findOrAdd(UV const& pnt);

  UV operator[](int vertex) const { return m_points[vertex]; }
  Arr<double[2]> const& getPoints() const { return m_points; }

 private:
  int& getBucket(std::int64_t column, std::int64_t row);
  void link(int vertex);
  void grow();

  double m_tol;
  Arr<double[2]> m_points;
  // The plane is cut into cells, and each bucket holds a chain of vertices from some of them; -1 ends it.
  std::vector<int> m_buckets, m_nextInBucket;
};
