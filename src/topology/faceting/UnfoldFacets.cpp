#include "topology/faceting/UnfoldFacets.h"

#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <unordered_set>

#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "pictor/nodes/brep/FacetedTopology.h"

namespace {

// Around the folded facets. What lies further away keeps its sides in any case.
constexpr int NUM_RINGS = 20;

class FacetUnfolder {
 public:
  FacetUnfolder(int firstFacet, FacetedTopology& topology) : m_topology(topology) {
    for (int i = firstFacet; i < topology.numFacets(); ++i)
      if (isFolded(i)) m_folded.append(i);
    if (m_folded.empty()) return;
    for (int i = firstFacet; i < topology.numFacets(); ++i) {
      int const* const corners = topology.getFacets()[i];
      addSides(i);
      m_sense += getParameterArea(corners[0], corners[1], corners[2]);
    }
  }

  // This comes to an end, since the folded area only shrinks, and while it stays the smallest angles only grow.
  void run() {
    while (unfoldSome() || reshapeNeighbours()) {
    }
  }

 private:
  // The facet a, b, c and its neighbour b, a, d. With the other diagonal they become a, d, c and d, b, c.
  struct Pair {
    int facet = 0, neighbour = 0, a = 0, b = 0, c = 0, d = 0;
  };
  struct Quality {
    double foldedArea, smallestAngle;
  };

  static uint64_t getKey(int from, int to) { return uint64_t(uint32_t(from)) << 32 | uint32_t(to); }

  void addSides(int facet) {
    int const* const corners = m_topology.getFacets()[facet];
    for (int k = 0; k < 3; ++k) m_facetAt[getKey(corners[k], corners[(k + 1) % 3])] = facet;
  }

  // Twice the area, below 0 for a facet that looks against the normals at its corners.
  double getArea(int const (&corners)[3]) const {
    XYZ pnts[3], normal, cross;
    for (int k = 0; k < 3; ++k) {
      pnts[k] = XYZ(m_topology.getPoints()[corners[k]]);
      normal = normal + XYZ(m_topology.getNormals()[corners[k]]);
    }
    vecCross(pnts[1] - pnts[0], pnts[2] - pnts[0], cross);
    return vecDot(cross, normal) < 0 ? -cross.length() : cross.length();
  }
  bool isFolded(int facet) const { return getArea(m_topology.getFacets()[facet]) < 0; }

  double getSmallestAngle(int const (&corners)[3]) const {
    double smallest = PI;
    for (int k = 0; k < 3; ++k) {
      XYZ const pnt(m_topology.getPoints()[corners[k]]);
      smallest = std::min(smallest, vecAngle(XYZ(m_topology.getPoints()[corners[(k + 1) % 3]]) - pnt,
                                             XYZ(m_topology.getPoints()[corners[(k + 2) % 3]]) - pnt));
    }
    return smallest;
  }

  Quality judge(int const (&first)[3], int const (&second)[3]) const {
    return {std::max(0.0, -getArea(first)) + std::max(0.0, -getArea(second)),
            std::min(getSmallestAngle(first), getSmallestAngle(second))};
  }

  // How far the surface rises over a straight line, by the normals at its ends.
  double estimateRise(int a, int b) const {
    XYZ const along = XYZ(m_topology.getPoints()[b]) - XYZ(m_topology.getPoints()[a]);
    return std::abs(vecDot(along, XYZ(m_topology.getNormals()[b]) - XYZ(m_topology.getNormals()[a]))) / 8;
  }

  // The other diagonal may leave the surface no further than a side does.
  bool keepsShape(Pair const& pair) const {
    int const ring[] = {pair.a, pair.d, pair.b, pair.c, pair.a};
    double largest = estimateRise(pair.a, pair.b);
    for (int i = 0; i < 4; ++i) largest = std::max(largest, estimateRise(ring[i], ring[i + 1]));
    return estimateRise(pair.c, pair.d) <= largest;
  }

  double getParameterArea(int a, int b, int c) const {
    Arr<double[2]> const& uvs = m_topology.getInternalUVsDouble();
    return vecCross2d(UV(uvs[b]) - UV(uvs[a]), UV(uvs[c]) - UV(uvs[a]));
  }

  // False on the boundary, and where the other diagonal doesn't lie within the two.
  bool findPair(int facet, int side, Pair* pair) const {
    int const* const corners = m_topology.getFacets()[facet];
    int const a = corners[side], b = corners[(side + 1) % 3], c = corners[(side + 2) % 3];
    auto const found = m_facetAt.find(getKey(b, a));
    if (found == m_facetAt.end()) return false;
    int const* const others = m_topology.getFacets()[found->second];
    int const d = *std::find_if(others, others + 2, [=](int corner) { return corner != a && corner != b; });
    *pair = {facet, found->second, a, b, c, d};
    return getParameterArea(a, d, c) * m_sense > 0 && getParameterArea(d, b, c) * m_sense > 0;
  }

  void exchangeDiagonal(Pair const& pair) {
    m_facetAt.erase(getKey(pair.a, pair.b));
    m_facetAt.erase(getKey(pair.b, pair.a));
    int const first[3] = {pair.a, pair.d, pair.c}, second[3] = {pair.d, pair.b, pair.c};
    m_topology.setFacet(pair.facet, first);
    m_topology.setFacet(pair.neighbour, second);
    addSides(pair.facet);
    addSides(pair.neighbour);
  }

  bool unfoldSome() {
    Arr<int> left;
    bool isChanged = false;
    for (int const facet : m_folded) {
      if (!isFolded(facet)) continue;
      Pair best;
      double leastFolded = UNSET_DOUBLE;
      for (int side = 0; side < 3; ++side) {
        Pair pair;
        if (!findPair(facet, side, &pair)) continue;
        Quality const before = judge({pair.a, pair.b, pair.c}, {pair.b, pair.a, pair.d});
        Quality const after = judge({pair.a, pair.d, pair.c}, {pair.d, pair.b, pair.c});
        if (after.foldedArea >= before.foldedArea * (1 - DOUBLE_EPS) || after.foldedArea >= leastFolded) continue;
        leastFolded = after.foldedArea;
        best = pair;
      }
      left.append(facet);
      if (leastFolded == UNSET_DOUBLE) continue;
      exchangeDiagonal(best);
      left.append(best.neighbour);
      isChanged = true;
    }
    m_folded = std::move(left);
    return isChanged;
  }

  // A folded facet may reach beyond thin neighbours: looks for some that can get a better shape, the nearest first.
  bool reshapeNeighbours() {
    std::unordered_set<int> visited(m_folded.begin(), m_folded.end());
    Arr<int> ring = m_folded;
    for (int i = 0; i < NUM_RINGS && !ring.empty(); ++i) {
      ring = getNewNeighbours(ring, &visited);
      bool isChanged = false;
      for (int const facet : ring) isChanged |= reshape(facet);
      if (isChanged) return true;
    }
    return false;
  }

  Arr<int> getNewNeighbours(Arr<int> const& facets, std::unordered_set<int>* visited) const {
    Arr<int> neighbours;
    for (int const facet : facets) {
      int const* const corners = m_topology.getFacets()[facet];
      for (int side = 0; side < 3; ++side) {
        auto const found = m_facetAt.find(getKey(corners[(side + 1) % 3], corners[side]));
        if (found != m_facetAt.end() && visited->insert(found->second).second) neighbours.append(found->second);
      }
    }
    return neighbours;
  }

  bool reshape(int facet) {
    for (int side = 0; side < 3; ++side) {
      Pair pair;
      if (!findPair(facet, side, &pair)) continue;
      Quality const before = judge({pair.a, pair.b, pair.c}, {pair.b, pair.a, pair.d});
      Quality const after = judge({pair.a, pair.d, pair.c}, {pair.d, pair.b, pair.c});
      if (before.foldedArea > 0 || after.foldedArea > 0 ||
          after.smallestAngle <= before.smallestAngle * (1 + DOUBLE_EPS) || !keepsShape(pair)) {
        continue;
      }
      exchangeDiagonal(pair);
      return true;
    }
    return false;
  }

  FacetedTopology& m_topology;
  Arr<int> m_folded;
  double m_sense = 0;  // its sign tells how facets turn in the parameter plane; one alone may have no area there
  std::unordered_map<uint64_t, int> m_facetAt;  // by its sides, as they run
};

}

void unfoldFacets(int firstFacet, FacetedTopology* topology) {
  if (topology->getNormals().size() != topology->numPoints() || !topology->hasUVs()) return;  // flat
  FacetUnfolder(firstFacet, *topology).run();
}
