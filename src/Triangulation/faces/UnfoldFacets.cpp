#include "Triangulation/faces/UnfoldFacets.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "pictor/nodes/brep/FacetedTopology.h"

namespace {

// Between a facet and the normals at its corners. Beyond 37 degrees it stands more than it lies, and thin rails look crumpled.
constexpr double LEAST_COSINE = 0.8;

constexpr double UPSIDE_DOWN = -2;  // no facet that lies so is better

class FacetUnfolder {
 public:
  FacetUnfolder(FacetedTopology& topology, bool isClockwise) : m_topology(topology), m_sense(isClockwise ? -1 : 1) {}

  void run() {
    for (int i = 0; i < m_topology.numFacets(); ++i)
      if (leans(i)) m_leaning.append(i);
    if (m_leaning.empty()) return;
    m_isSettled.assign(m_topology.numFacets(), false);
    m_isKnown.assign(m_topology.numFacets(), false);
    m_isListed.assign(m_topology.numFacets(), false);
    m_firstSide.assign(m_topology.numPoints(), -1);
    m_nextSide.resize(3 * m_topology.numFacets());
    for (int i = 0; i < m_topology.numFacets(); ++i) addSides(i);
    // This comes to an end, since each exchange makes the worse of two facets better. A leaning facet may reach beyond
    // thin neighbours: then these need a better shape first.
    do {
      Arr<int> const known = std::move(m_leaning);
      m_leaning.clear();
      for (int const facet : known) m_isListed[facet] = false;
      for (int const facet : known) {
        if (std::exchange(m_isListed[facet], true)) continue;
        if (!m_isKnown[facet]) m_isKnown[facet] = leans(facet) && !isAtBoundary(facet);
        if (m_isKnown[facet]) m_leaning.append(facet);
      }
    } while (improveAny(Arr<int>(m_leaning)) || improveAny(getNeighbours()));
  }

 private:
  // Side 3 i + k runs from corner k of facet i to the next one. Those that start at one point are chained.
  void addSides(int facet) {
    int const* const corners = m_topology.getFacets()[facet];
    for (int k = 0; k < 3; ++k) m_nextSide[3 * facet + k] = std::exchange(m_firstSide[corners[k]], 3 * facet + k);
  }
  void removeSides(int facet) {
    int const* const corners = m_topology.getFacets()[facet];
    for (int k = 0; k < 3; ++k) {
      int* link = &m_firstSide[corners[k]];
      while (*link != 3 * facet + k) link = &m_nextSide[*link];
      *link = m_nextSide[*link];
    }
  }

  // On the other side of a line between two corners; -1 on the boundary.
  int getNeighbour(int from, int to) const {
    int side = m_firstSide[to];
    while (side >= 0 && m_topology.getFacets()[side / 3][(side + 1) % 3] != from) side = m_nextSide[side];
    return side < 0 ? -1 : side / 3;
  }

  Arr<int> getNeighbours() const {
    Arr<int> neighbours;
    for (int const facet : m_leaning) {
      int const* const corners = m_topology.getFacets()[facet];
      for (int k = 0; k < 3; ++k)
        if (int const found = getNeighbour(corners[k], corners[(k + 1) % 3]); found >= 0) neighbours.append(found);
    }
    return neighbours;
  }

  XYZ getSide(int from, int to) const { return XYZ(m_topology.getPoints()[to]) - XYZ(m_topology.getPoints()[from]); }

  // Of the angle between a facet and the normals, below 0 where it lies upside down. Whichever corner comes first, also where
  // rounding decides: else the search would turn in circles.
  double getCosine(int a, int b, int c) const {
    if (b < a && b < c) return getCosine(b, c, a);
    if (c < a && c < b) return getCosine(c, a, b);
    Arr<double[3]> const& normals = m_topology.getNormals();
    XYZ const across = vecCross(getSide(a, b), getSide(a, c));
    XYZ const normal = XYZ(normals[a]) + XYZ(normals[b]) + XYZ(normals[c]);
    double const size = std::sqrt(vecDot(across, across) * vecDot(normal, normal));
    return size > 0 ? vecDot(across, normal) / size : 1;
  }
  bool leans(int facet) const {
    int const* const corners = m_topology.getFacets()[facet];
    return getCosine(corners[0], corners[1], corners[2]) < LEAST_COSINE;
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

  // The smallest angle. Facets that lean come behind all others, by how much they lean, and those upside down behind them, the
  // thinnest first. Whichever corner is given first, also where a point is not a number.
  double getQuality(int a, int b, int c) const {
    double const cosine = getCosine(a, b, c);
    if (cosine >= 0 && cosine < LEAST_COSINE) return cosine - 1;
    double const angles[] = {vecAngle(getSide(a, b), getSide(a, c)), vecAngle(getSide(b, c), getSide(b, a)),
                             vecAngle(getSide(c, a), getSide(c, b))};
    if (std::isnan(angles[0] + angles[1] + angles[2])) return 0;
    double const smallest = std::min({angles[0], angles[1], angles[2]});
    return cosine < 0 ? UPSIDE_DOWN - smallest : smallest;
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
    auto const [worse, better] = std::minmax({getQuality(a, d, c), getQuality(d, b, c)});
    if (better <= UPSIDE_DOWN) return false;
    double const before = std::min(getQuality(a, b, c), getQuality(b, a, d));
    if (!(worse > before + DOUBLE_EPS)) return false;

    removeSides(facet);
    removeSides(neighbour);
    int const first[3] = {a, d, c}, second[3] = {d, b, c};
    m_topology.setFacet(facet, first);
    m_topology.setFacet(neighbour, second);
    addSides(facet);
    addSides(neighbour);
    unsettleAround(facet);
    unsettleAround(neighbour);
    m_isKnown[facet] = m_isKnown[neighbour] = false;
    if (before < 0) m_leaning.append(neighbour);
    return true;
  }

  FacetedTopology& m_topology;
  double const m_sense;  // of the facets in the parameter plane
  Arr<int> m_leaning;
  // For each facet: that no exchange helps until one beside it has changed, that it is a leaning one to be changed, and that it
  // has been looked at in this round.
  std::vector<char> m_isSettled, m_isKnown, m_isListed;
  std::vector<int> m_firstSide, m_nextSide;  // by their start, and by the side before; -1 for none
};

}

void unfoldFacets(FacetedTopology* topology, bool isClockwise) {
  if (topology->getDistributionOfNormals() == FacetedTopology::OnePerFace) return;  // flat
  FacetUnfolder(*topology, isClockwise).run();
}
