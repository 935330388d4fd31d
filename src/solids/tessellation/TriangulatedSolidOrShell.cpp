#include "solids/tessellation/TriangulatedSolidOrShell.h"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <vector>

namespace {

// The sides of all triangles, grouped by their lower vertex: sorting them as a whole would take a good part of the time
// that the mesh took.
class SidesAtVertices {
 public:
  // Twice the number of the higher vertex, and 1 more where the triangle runs from there to the lower one.
  using Side = std::uint32_t;

  SidesAtVertices(int numVertices, Arr<TriangleInShellComponent> const& triangles)
      : m_firsts(numVertices + 1), m_sides(3 * static_cast<std::size_t>(triangles.size())) {
    visit(triangles, [&](int from, int to) { ++m_firsts[std::min(from, to)]; });
    std::partial_sum(m_firsts.begin(), m_firsts.end(), m_firsts.begin());
    visit(triangles, [&](int from, int to) {
      m_sides[--m_firsts[std::min(from, to)]] = 2 * static_cast<Side>(std::max(from, to)) + (from > to);
    });
    for (int i = 0; i < numVertices; ++i) std::sort(begin(i), begin(i + 1));
  }

  Side* begin(int vertex) { return m_sides.data() + m_firsts[vertex]; }
  Side* end(int vertex) { return begin(vertex + 1); }

 private:
  template <class Visit>
  static void visit(Arr<TriangleInShellComponent> const& triangles, Visit const& visit) {
    for (TriangleInShellComponent const& triangle : triangles) {
      int corners[3];
      triangle.getVertexIndices(corners);
      for (int k = 0; k < 3; ++k) visit(corners[k], corners[(k + 1) % 3]);
    }
  }

  std::vector<std::size_t> m_firsts;  // of each vertex, and behind the last one
  std::vector<Side> m_sides;
};

}

TriangulatedShellComponent::TriangulatedShellComponent(Arr<XYZ> vertices, Arr<int[3]> const& triangles)
    : m_vertices(std::move(vertices)) {
  m_triangles.reserve(triangles.size());
  for (int const(&corners)[3] : triangles) m_triangles.append(TriangleInShellComponent(corners));
}

void TriangulatedShellComponent::clear() {
  m_isClosed = false;
  m_vertices.clear();
  m_triangles.clear();
}

bool TriangulatedShellComponent::computeClosedFlag(bool* pHasRepeatedEdges) {
  if (pHasRepeatedEdges) *pHasRepeatedEdges = false;
  m_isClosed = m_triangles.size() >= 2;
  if (!m_isClosed) return false;

  SidesAtVertices sides(m_vertices.size(), m_triangles);
  for (int i = 0; i < m_vertices.size(); ++i) {
    for (auto const* side = sides.begin(i); side != sides.end(i);) {
      int counts[2] = {0, 0};
      auto const vertex = *side / 2;
      for (; side != sides.end(i) && *side / 2 == vertex; ++side) ++counts[*side % 2];
      if (counts[0] != counts[1]) m_isClosed = false;
      if (pHasRepeatedEdges) {
        if (std::max(counts[0], counts[1]) > 1) *pHasRepeatedEdges = true;
      } else if (!m_isClosed) {
        return false;
      }
    }
  }
  return m_isClosed;
}
