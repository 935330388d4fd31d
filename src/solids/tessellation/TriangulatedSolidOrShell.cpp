#include "solids/tessellation/TriangulatedSolidOrShell.h"

#include <algorithm>
#include <compare>
#include <vector>

namespace {

// As a triangle runs along it.
struct TriangleSide {
  int low, high;  // vertices
  bool isReversed;

  TriangleSide(int from, int to) : low(std::min(from, to)), high(std::max(from, to)), isReversed(from > to) {}
  auto operator<=>(TriangleSide const&) const = default;
};

std::vector<TriangleSide> getSortedSides(Arr<TriangleInShellComponent> const& triangles) {
  std::vector<TriangleSide> sides;
  sides.reserve(3 * static_cast<std::size_t>(triangles.size()));
  for (TriangleInShellComponent const& triangle : triangles) {
    int corners[3];
    triangle.getVertexIndices(corners);
    for (int k = 0; k < 3; ++k) sides.emplace_back(corners[k], corners[(k + 1) % 3]);
  }
  std::sort(sides.begin(), sides.end());
  return sides;
}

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

  std::vector<TriangleSide> const sides = getSortedSides(m_triangles);
  for (auto side = sides.begin(); side != sides.end();) {
    int counts[2] = {0, 0};
    auto const first = side;
    for (; side != sides.end() && side->low == first->low && side->high == first->high; ++side)
      ++counts[side->isReversed];
    if (counts[0] != counts[1]) m_isClosed = false;
    if (pHasRepeatedEdges) {
      if (std::max(counts[0], counts[1]) > 1) *pHasRepeatedEdges = true;
    } else if (!m_isClosed) {
      break;
    }
  }
  return m_isClosed;
}
