/*
 * Merges points within the tolerance into one numbered vertex, with a hash table over square
 * cells. findOrAdd looks through the four cells that can hold a near vertex and appends the point
 * when it finds none; grow rebuilds all chains once there are as many vertices as buckets.
 */
#include "regions/polygons/VertexTable.h"

namespace {

// Cells are twice as wide as the tolerance, so that the points around one lie in two columns and two rows.
std::int64_t toCell(double coordinate, double tol) {
  // Keeps the cast, and the + 1 in findOrAdd, within 64 bits.
  constexpr double FARTHEST = 4e18;
  return static_cast<std::int64_t>(std::clamp(std::floor(coordinate / (2 * tol)), -FARTHEST, FARTHEST));
}

}

int VertexTable::findOrAdd(UV const& pnt) {
  // Must come first: getBucket needs buckets, and its mask needs their number to be a power of two
  // (16, 32 and so on).
  if (m_points.size() >= static_cast<int>(m_buckets.size())) grow();
  // With a tolerance of 0.5 cells are 1 wide, and u = 3.2 reaches from 2.7 to 3.7, so columns 2
  // and 3.
  std::int64_t const column = toCell(pnt.u - m_tol, m_tol), row = toCell(pnt.v - m_tol, m_tol);
  int closest = -1;
  double least = m_tol * m_tol;
  for (int k = 0; k < 4; ++k) {
    for (int i = getBucket(column + (k & 1), row + (k >> 1)); i >= 0; i = m_nextInBucket[i]) {
      double const dist = vecDist2dSqr(pnt, m_points[i]);
      if (dist > least) continue;
      least = dist;
      closest = i;
    }
  }
  if (closest >= 0) return closest;
  m_points.append(pnt);
  link(m_points.size() - 1);
  return m_points.size() - 1;
}

int& VertexTable::getBucket(std::int64_t column, std::int64_t row) {
  std::uint64_t hash = std::uint64_t(column) * 0x9E3779B97F4A7C15 + std::uint64_t(row);
  hash = (hash ^ hash >> 32) * 0xD6E8FEB86659FD93;
  return m_buckets[(hash ^ hash >> 32) & (m_buckets.size() - 1)];
}

void VertexTable::link(int vertex) {
  int& bucket = getBucket(toCell(m_points[vertex][0], m_tol), toCell(m_points[vertex][1], m_tol));
  m_nextInBucket.push_back(bucket);
  bucket = vertex;
}

void VertexTable::grow() {
  m_buckets.assign(std::max<std::size_t>(16, 2 * m_buckets.size()), -1);
  m_nextInBucket.clear();
  // In ascending order, because link appends to m_nextInBucket, which goes by vertex.
  for (int i = 0; i < m_points.size(); ++i) link(i);
}
