#include "pictor/draw/MeshSilhouettes.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <unordered_map>

// Finds vertices that lie within the tolerance of an earlier one. Points are kept by cells of a grid much coarser than the
// tolerance, so that mostly one cell must be looked at.
static Arr<int> findFirstEquals(Arr<double[3]> const& pnts, double tol) {
  double const cellSize = std::max(tol, 1e-12) * 64;
  auto const cellOf = [&](double x) { return std::floor(x / cellSize); };
  auto const hash = [](double x, double y, double z) {
    auto const part = [](double c, uint64_t prime) { return uint64_t(int64_t(std::fmod(c, 1e15))) * prime; };
    return part(x, 73856093) ^ part(y, 19349669) ^ part(z, 83492791);
  };

  Arr<int> firsts(pnts.size());
  std::unordered_multimap<uint64_t, int> cells;
  cells.reserve(pnts.size());
  for (int i = 0; i < pnts.size(); ++i) {
    double const* p = pnts[i];
    firsts[i] = i;
    for (double x = cellOf(p[0] - tol); x <= cellOf(p[0] + tol); ++x)
      for (double y = cellOf(p[1] - tol); y <= cellOf(p[1] + tol); ++y)
        for (double z = cellOf(p[2] - tol); z <= cellOf(p[2] + tol); ++z) {
          auto const [from, to] = cells.equal_range(hash(x, y, z));
          for (auto it = from; it != to; ++it)
            if (it->second < firsts[i] && vecDistSqr(p, pnts[it->second]) <= tol * tol) firsts[i] = it->second;
        }
    if (firsts[i] == i) cells.emplace(hash(cellOf(p[0]), cellOf(p[1]), cellOf(p[2])), i);
  }
  return firsts;
}

FacetedTopolSilhouettesCalculator::FacetedTopolSilhouettesCalculator(FacetedTopology const* mesh,
                                                                     ProjectionMethodType method, double const view[3],
                                                                     float tol)
    : m_mesh(mesh), m_method(method), m_view(view) {
  if (!mesh) return;
  struct Side {
    int lower, higher, facet;
    bool isVisible;
  };
  Arr<int> const firsts = findFirstEquals(mesh->getPoints(), tol);
  Arr<Side> sides;
  sides.reserve(3 * mesh->numFacets());
  for (int i = 0; i < mesh->numFacets(); ++i) {
    int facet[3];
    mesh->getFacet(i, facet);
    int const flags = mesh->getEdgeFlags(i);
    for (int k = 0; k < 3; ++k) {
      int const a = firsts[facet[k]], b = firsts[facet[(k + 1) % 3]];
      if (a != b) sides.append({std::min(a, b), std::max(a, b), i, (flags >> k & 1) != 0});
    }
  }
  auto const key = [](Side const& s) { return std::tuple(s.lower, s.higher, s.facet); };
  std::sort(sides.begin(), sides.end(), [&](Side const& a, Side const& b) { return key(a) < key(b); });

  bool const hasView = !m_view.isZero();
  for (int i = 0, next; i < sides.size(); i = next) {
    Side const& side = sides[i];
    bool isVisible = false;
    for (next = i; next < sides.size() && sides[next].lower == side.lower && sides[next].higher == side.higher; ++next)
      isVisible |= sides[next].isVisible;
    bool const isSilhouette = hasView && next - i == 2 && facesViewer(side.facet) != facesViewer(sides[i + 1].facet);
    m_edges.append({{side.lower, side.higher}, side.facet, next - i == 1, isSilhouette, isVisible});
  }
}

bool FacetedTopolSilhouettesCalculator::facesViewer(int facet) const {
  double corners[3][3];
  m_mesh->getFacetPnts(facet, corners);
  XYZ normal;
  vecCross(XYZ(corners[1]) - XYZ(corners[0]), XYZ(corners[2]) - XYZ(corners[0]), normal);
  return vecDot(normal, m_method == ProjectionPerspective ? m_view - XYZ(corners[0]) : m_view) > 0;
}

FacetedTopolBoundaryOrSilhouetteEdgeIterator::FacetedTopolBoundaryOrSilhouetteEdgeIterator(
    FacetedTopolSilhouettesCalculator const& calculator, bool alsoVisibleInner)
    : m_calculator(calculator), m_alsoVisibleInner(alsoVisibleInner) {
  skipOthers();
}

void FacetedTopolBoundaryOrSilhouetteEdgeIterator::increment() {
  ++m_idx;
  skipOthers();
}

void FacetedTopolBoundaryOrSilhouetteEdgeIterator::skipOthers() {
  while (!isDone() && !isBoundary() && !isSilhouette() && !(m_alsoVisibleInner && current().isVisible)) ++m_idx;
}

bool FacetedTopolBoundaryOrSilhouetteEdgeIterator::getData(double p0[3], double p1[3], int* facet) const {
  if (isDone()) return false;
  m_calculator.m_mesh->getPoint(current().vertices[0], p0);
  m_calculator.m_mesh->getPoint(current().vertices[1], p1);
  if (facet) *facet = current().facet;
  return true;
}
