#include "Triangulation/faces/UnfoldFacets.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "pictor/nodes/brep/FacetedTopology.h"

namespace {

class FacetUnfolder {
 public:
  FacetUnfolder(FacetedTopology& topology, bool isClockwise) : m_topology(topology), m_sense(isClockwise ? -1 : 1) {}

  void run() {
    for (int i = 0; i < m_topology.numFacets(); ++i)
      if (isFolded(i)) m_folded.append(i);
    if (m_folded.empty()) return;
    m_isSettled.assign(m_topology.numFacets(), false);
    m_isKnown.assign(m_topology.numFacets(), false);
    for (int i = 0; i < m_topology.numFacets(); ++i) addSides(i);
    // This comes to an end, since each exchange makes the worst angle of two facets better. A folded facet may reach beyond
    // thin neighbours: then these need a better shape first.
    do {
      Arr<int> const known = std::move(m_folded);
      m_folded.clear();
      for (int const facet : known) {
        if (!m_isKnown[facet]) m_isKnown[facet] = isFolded(facet) && !isAtBoundary(facet);
        if (m_isKnown[facet]) m_folded.append(facet);
      }
    } while (improveAny(Arr<int>(m_folded)) || improveAny(getNeighbours()));
  }

 private:
  static uint64_t getKey(int from, int to) { return uint64_t(uint32_t(from)) << 32 | uint32_t(to); }

  void addSides(int facet) {
    int const* const corners = m_topology.getFacets()[facet];
    for (int k = 0; k < 3; ++k) m_facetAt[getKey(corners[k], corners[(k + 1) % 3])] = facet;
  }

  // On the other side of a line between two corners; -1 on the boundary.
  int getNeighbour(int from, int to) const {
    auto const found = m_facetAt.find(getKey(to, from));
    return found == m_facetAt.end() ? -1 : found->second;
  }

  Arr<int> getNeighbours() const {
    Arr<int> neighbours;
    for (int const facet : m_folded) {
      int const* const corners = m_topology.getFacets()[facet];
      for (int k = 0; k < 3; ++k)
        if (int const found = getNeighbour(corners[k], corners[(k + 1) % 3]); found >= 0) neighbours.append(found);
    }
    return neighbours;
  }

  XYZ getSide(int from, int to) const { return XYZ(m_topology.getPoints()[to]) - XYZ(m_topology.getPoints()[from]); }

  // Whichever corner comes first, also where rounding decides: else the search would turn in circles.
  bool isFolded(int a, int b, int c) const {
    if (b < a && b < c) return isFolded(b, c, a);
    if (c < a && c < b) return isFolded(c, a, b);
    Arr<double[3]> const& normals = m_topology.getNormals();
    XYZ cross;
    vecCross(getSide(a, b), getSide(a, c), cross);
    return vecDot(cross, XYZ(normals[a]) + XYZ(normals[b]) + XYZ(normals[c])) < 0;
  }
  bool isFolded(int facet) const {
    int const* const corners = m_topology.getFacets()[facet];
    return isFolded(corners[0], corners[1], corners[2]);
  }

  // Such a facet lies beyond the boundary, where it has no neighbour to change with.
  bool isAtBoundary(int facet) const {
    int const* const corners = m_topology.getFacets()[facet];
    auto const getLength = [&](int k) { return getSide(corners[k], corners[(k + 1) % 3]).length(); };
    int longest = 0;
    for (int const k : {1, 2})
      if (getLength(k) > getLength(longest)) longest = k;
    return getNeighbour(corners[longest], corners[(longest + 1) % 3]) < 0;
  }

  // The smallest one, below 0 in a folded facet. Whichever corner comes first, also where a point is not a number.
  double getAngle(int a, int b, int c) const {
    double const angles[] = {vecAngle(getSide(a, b), getSide(a, c)), vecAngle(getSide(b, c), getSide(b, a)),
                             vecAngle(getSide(c, a), getSide(c, b))};
    if (std::isnan(angles[0] + angles[1] + angles[2])) return 0;
    double const smallest = std::min({angles[0], angles[1], angles[2]});
    return isFolded(a, b, c) ? -smallest : smallest;
  }

  bool isRightInParameters(int a, int b, int c) const {
    Arr<double[2]> const& uvs = m_topology.getInternalUVsDouble();
    return m_sense * vecCross2d(UV(uvs[b]) - UV(uvs[a]), UV(uvs[c]) - UV(uvs[a])) > 0;
  }

  bool improveAny(Arr<int> const& facets) {
    bool isChanged = false;
    for (int const facet : facets) isChanged |= improve(facet);
    return isChanged;
  }

  bool improve(int facet) {
    if (m_isSettled[facet]) return false;
    for (int k = 0; k < 3; ++k)
      if (exchangeSide(facet, k)) return true;
    m_isSettled[facet] = true;
    return false;
  }

  void unsettleAround(int facet) {
    m_isSettled[facet] = false;
    int const* const corners = m_topology.getFacets()[facet];
    for (int k = 0; k < 3; ++k)
      if (int const found = getNeighbour(corners[k], corners[(k + 1) % 3]); found >= 0) m_isSettled[found] = false;
  }

  // The facet a, b, c and its neighbour b, a, d become a, d, c and d, b, c if that is better.
  bool exchangeSide(int facet, int side) {
    int const* const corners = m_topology.getFacets()[facet];
    int const a = corners[side], b = corners[(side + 1) % 3], c = corners[(side + 2) % 3];
    int const neighbour = getNeighbour(a, b);
    if (neighbour < 0) return false;
    int const* const others = m_topology.getFacets()[neighbour];
    int const d = *std::find_if(others, others + 2, [=](int corner) { return corner != a && corner != b; });
    if (!isRightInParameters(a, d, c) || !isRightInParameters(d, b, c)) return false;
    // Where chords on both sides of a thin face pass each other, long chains lie upside down: no other sides would help.
    if (isFolded(a, d, c) && isFolded(d, b, c)) return false;
    double const before = std::min(getAngle(a, b, c), getAngle(b, a, d));
    if (!(std::min(getAngle(a, d, c), getAngle(d, b, c)) > before + DOUBLE_EPS)) return false;

    m_facetAt.erase(getKey(a, b));
    m_facetAt.erase(getKey(b, a));
    int const first[3] = {a, d, c}, second[3] = {d, b, c};
    m_topology.setFacet(facet, first);
    m_topology.setFacet(neighbour, second);
    addSides(facet);
    addSides(neighbour);
    unsettleAround(facet);
    unsettleAround(neighbour);
    m_isKnown[facet] = m_isKnown[neighbour] = false;
    if (before < 0) m_folded.append(neighbour);
    return true;
  }

  FacetedTopology& m_topology;
  double const m_sense;  // of the facets in the parameter plane
  Arr<int> m_folded;
  // For each facet: that no exchange helps until one beside it has changed, and that it is a folded one to be changed.
  std::vector<char> m_isSettled, m_isKnown;
  std::unordered_map<uint64_t, int> m_facetAt;  // by its sides, as they run
};

}

void unfoldFacets(FacetedTopology* topology, bool isClockwise) {
  if (topology->getDistributionOfNormals() == FacetedTopology::OnePerFace) return;  // flat
  FacetUnfolder(*topology, isClockwise).run();
}
