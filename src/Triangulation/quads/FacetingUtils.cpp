#include "Triangulation/quads/FacetingUtils.h"

#include <algorithm>
#include <array>
#include <compare>
#include <vector>

#include "Triangulation/quads/TriangulationInterface.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FacetingUtils";

namespace {

// The first corner with a right-hand normal gives it.
bool findNormal(XYZ const (&pnts)[3], XYZ* normal) {
  XYZ const sides[3] = {pnts[2] - pnts[0], pnts[0] - pnts[1], pnts[1] - pnts[2]};
  for (int k = 0; k < 3; ++k) {
    if (vecCrossUnit(sides[k], sides[(k + 1) % 3], *normal) == ERR_SUCCESS) return true;
  }
  return false;
}

struct TriangleSide {
  int low, high;  // vertices
  int place;      // three for each facet; side k starts at corner k

  auto operator<=>(TriangleSide const&) const = default;
};

// Sides between the same vertices get the same number, whichever way they run. Answers how many numbers there are.
int numberSides(std::vector<TriangleSide>& sides, std::vector<int>& numbers) {
  std::sort(sides.begin(), sides.end());
  numbers.resize(sides.size());
  int last = -1;
  TriangleSide const* before = nullptr;
  for (TriangleSide const& side : sides) {
    if (!before || side.low != before->low || side.high != before->high) ++last;
    numbers[side.place] = last;
    before = &side;
  }
  return last + 1;
}

}

Err FacetingUtils::convertTrianglesToQuads_(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>* facets) {
  facets->clear();
  if (Err const err = makeTriangles(triangulation, facets)) return err;
  mergeTriangles(triangulation, *facets);
  return ERR_SUCCESS;
}

Err FacetingUtils::makeTriangles(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>* facets) {
  facets->reserve(triangulation.getTriangleCount());
  for (int i = 0; i < triangulation.getTriangleCount(); ++i) {
    TriOrQuadFacet facet;
    facet.m_validNum = 3;
    int(&corners)[4] = facet.m_vertices;
    XYZ pnts[3];
    if (triangulation.getTriangleData(i, corners, pnts)) return ERR_FAILURE;
    if (findNormal(pnts, &facet.m_facetNormal)) {
      facets->append(facet);
    } else if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) {
      A_WARN(8, "facet with zero length edge is ignored");
    }
  }
  return ERR_SUCCESS;
}

// Each facet is joined to the first earlier triangle across one of its sides that fits.
void FacetingUtils::mergeTriangles(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>& facets) {
  std::vector<TriangleSide> sides;
  sides.reserve(3 * static_cast<std::size_t>(facets.size()));
  for (TriOrQuadFacet const& facet : facets) {
    for (int k = 0; k < 3; ++k) {
      auto const [low, high] = std::minmax(facet.m_vertices[k], facet.m_vertices[(k + 1) % 3]);
      sides.push_back({low, high, static_cast<int>(sides.size())});
    }
  }
  std::vector<int> numbers;
  constexpr int NONE = -1;
  // The first facet that came to a side holds it until a partner across that side is found.
  std::vector<int> holders(numberSides(sides, numbers), NONE);

  for (int i = 0; i < facets.size(); ++i) {
    int const* const own = &numbers[3 * i];
    bool const isMerged = std::ranges::any_of(std::array{own[0], own[2], own[1]}, [&](int side) {
      int const other = holders[side];
      return other != NONE && facets[other].m_validNum == 3 && twoFacetsToQuad(triangulation, facets, i, other);
    });
    for (int k = 0; k < 3; ++k) {
      int& holder = holders[own[k]];
      if (isMerged) {
        holder = NONE;
      } else if (holder == NONE) {
        holder = i;
      }
    }
  }
}

// The other facet becomes the quadrilateral.
bool FacetingUtils::twoFacetsToQuad(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>& facets,
                                    int facetIdx, int otherFacetIdx) {
  TriOrQuadFacet &facet = facets[facetIdx], &other = facets[otherFacetIdx];
  int const *const own = facet.m_vertices, *const others = other.m_vertices;
  int a = 0, b = 0;
  auto const runsBack = [&] { return own[a] == others[b] && own[(a + 1) % 3] == others[(b + 2) % 3]; };
  while (!runsBack()) {
    if (++b == 3) {
      b = 0;
      if (++a == 3) return false;
    }
  }
  if (!almostEqual(facet.m_facetNormal, other.m_facetNormal)) return false;

  // The diagonal from the own tip to the other one takes the place of the common side.
  int const start = own[a], end = own[(a + 1) % 3], ownTip = own[(a + 2) % 3], otherTip = others[(b + 1) % 3];
  XYZ const tip = triangulation.getVertex(ownTip);
  XYZ const toStart = triangulation.getVertex(start) - tip;
  XYZ const diagonal = triangulation.getVertex(otherTip) - tip;
  XYZ const toEnd = triangulation.getVertex(end) - tip;
  bool const startIsOnDiagonal = vecsAreParallel(toStart, diagonal) == 1;
  bool const endIsOnDiagonal = vecsAreParallel(toEnd, diagonal) == 1;
  if (startIsOnDiagonal && endIsOnDiagonal) return false;
  if (!startIsOnDiagonal && !endIsOnDiagonal) {
    XYZ normalAtStart, normalAtEnd;
    vecCross(toStart, diagonal, normalAtStart);
    vecCross(diagonal, toEnd, normalAtEnd);
    if (vecDot(normalAtStart, normalAtEnd) < 0) return false;
  }

  int const corners[4] = {start, otherTip, end, ownTip};
  std::copy_n(corners, 4, other.m_vertices);
  other.m_validNum = 4;
  facet.m_validNum = 0;
  return true;
}

Err faceTriToQuad(FacetedTopology const& topology, Arr<TriOrQuadFacet>* facets) {
  if (!facets) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for faceTriToQuad.");
  if (FacetingUtils::convertTrianglesToQuads(TriangulationInterfaceForFacetedTopology(topology), facets)) {
    facets->clear();
    return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
