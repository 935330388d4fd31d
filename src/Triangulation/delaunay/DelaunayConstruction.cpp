#include "Triangulation/delaunay/DelaunayConstruction.h"

#include <cmath>
#include <numeric>
#include <span>

#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/Codes.h"

namespace {

// Inside, the half-edges around a part have its outside as their face, which thus lies to their left: they run
// clockwise.
class DelaunayBuilder {
 public:
  DelaunayBuilder(std::span<Site const> sites, PlanarMesh& mesh) : m_sites(sites), m_mesh(mesh) {}

  // Takes sites that stand in the order of alternating cuts.
  void run();

 private:
  // All return a half-edge on the outside.
  int divconqrecurse(int begin, int end, int axis);
  int triangulateTwo(int a);
  int triangulateThree(int a);

  int mergehulls(int low, int high, int axis);
  int findExtreme(int outer, int axis, bool highest) const;
  int joinAtTangent(int intoLow, int outOfHigh);
  bool isOutside(int base, int vertex) const { return m_mesh.orientationOf(base, m_mesh.getPoint(vertex)) > 0; }
  bool isInCircle(int base, int vertex, int tested) const {
    int const from = m_mesh.origin(base), to = m_mesh.destination(base);
    return tested != from && tested != to && m_mesh.circleHolds(from, to, vertex, tested);
  }

  std::span<Site const> m_sites;
  PlanarMesh& m_mesh;
};

void DelaunayBuilder::run() {
  int const outer = divconqrecurse(0, static_cast<int>(m_sites.size()), 0);
  for (int e = outer; m_mesh.hasFace(e);) {
    int const next = m_mesh.next(e);
    m_mesh.leaveFace(e);
    e = next;
  }
}

int DelaunayBuilder::divconqrecurse(int begin, int end, int axis) {
  if (end - begin == 2) return triangulateTwo(begin);
  if (end - begin == 3) return triangulateThree(begin);
  int const middle = begin + (end - begin) / 2;
  int const low = divconqrecurse(begin, middle, 1 - axis);
  return mergehulls(low, divconqrecurse(middle, end, 1 - axis), axis);
}

int DelaunayBuilder::triangulateTwo(int a) {
  int const e = m_mesh.addEdge(m_sites[a].vertex, m_sites[a + 1].vertex);
  m_mesh.link(e, e ^ 1);
  m_mesh.link(e ^ 1, e);
  return e;
}

int DelaunayBuilder::triangulateThree(int a) {
  int const e = triangulateTwo(a);
  int const f = m_mesh.addEdge(m_sites[a + 1].vertex, m_sites[a + 2].vertex);
  m_mesh.link(e, f);
  m_mesh.link(f, f ^ 1);
  m_mesh.link(f ^ 1, e ^ 1);
  double const turn = m_mesh.orientationOf(e, m_sites[a + 2].point.data());
  if (turn > 0) return m_mesh.connect(f, e) ^ 1;
  if (turn < 0) return m_mesh.connect(e ^ 1, f ^ 1) ^ 1;
  return e;
}

// With the low half to the left of the cut and the high one to the right, joins them from the bottom upwards.
int DelaunayBuilder::mergehulls(int low, int high, int axis) {
  int base = joinAtTangent(m_mesh.prev(findExtreme(low, axis, true)), findExtreme(high, axis, false));
  for (;;) {
    // The next vertices on both sides are candidates if they lie above the base. An edge to one of them goes when the
    // vertex behind it lies in the circle through the base and the candidate.
    int left = m_mesh.prev(base), right = m_mesh.next(base);
    bool const leftIsOpen = isOutside(base, m_mesh.origin(left));
    bool const rightIsOpen = isOutside(base, m_mesh.destination(right));
    if (!leftIsOpen && !rightIsOpen) return base;
    if (leftIsOpen) {
      while (isInCircle(base, m_mesh.origin(left), m_mesh.apex(left ^ 1))) {
        m_mesh.disconnect(left);
        left = m_mesh.prev(base);
      }
    }
    if (rightIsOpen) {
      while (isInCircle(base, m_mesh.destination(right), m_mesh.destination(m_mesh.next(right ^ 1)))) {
        m_mesh.disconnect(right);
        right = m_mesh.next(base);
      }
    }
    bool const takeRight =
        !leftIsOpen || (rightIsOpen && isInCircle(base, m_mesh.origin(left), m_mesh.destination(right)));
    base = takeRight ? m_mesh.connect(left, m_mesh.next(right)) : m_mesh.connect(m_mesh.prev(left), right);
  }
}

// The outer half-edge that starts at the last (or first) vertex along the axis. Coordinates rise and fall once around a
// convex outline.
int DelaunayBuilder::findExtreme(int outer, int axis, bool highest) const {
  auto const leadsOn = [&](int from, int to) {
    double const* const a = m_mesh.getPoint(m_mesh.origin(from));
    double const* const b = m_mesh.getPoint(m_mesh.origin(to));
    return highest ? isBefore(a, b, axis) : isBefore(b, a, axis);
  };
  int e = outer;
  while (leadsOn(e, m_mesh.next(e))) e = m_mesh.next(e);
  while (leadsOn(e, m_mesh.prev(e))) e = m_mesh.prev(e);
  return e;
}

// Slides both ends down until nothing lies below the edge between them, and makes that edge.
int DelaunayBuilder::joinAtTangent(int intoLow, int outOfHigh) {
  for (;;) {
    double const* const left = m_mesh.getPoint(m_mesh.destination(intoLow));
    double const* const right = m_mesh.getPoint(m_mesh.origin(outOfHigh));
    int const afterLeft = m_mesh.next(intoLow), beforeRight = m_mesh.prev(outOfHigh);
    if (orientation(left, right, m_mesh.getPoint(m_mesh.destination(afterLeft))) < 0) {
      intoLow = afterLeft;
    } else if (orientation(left, right, m_mesh.getPoint(m_mesh.origin(beforeRight))) < 0) {
      outOfHigh = beforeRight;
    } else {
      return m_mesh.connect(intoLow, outOfHigh);
    }
  }
}

}

void DelaunayConstruction::run(PlanarMesh& mesh, MeshRandom& random) {
  int const vertexCount = mesh.getVertexCount();
  m_sites.resize(vertexCount);
  for (int i = 0; i < vertexCount; ++i) m_sites[i] = {{mesh.getPoint(i)[0], mesh.getPoint(i)[1]}, i};
  SiteSorter sorter(random);
  sorter.pointsort(m_sites);
  dropDuplicates(vertexCount);
  if (m_sites.size() < 2) abortVoralt("divconqrecurse called itself recursively too many times.");

  std::span<Site> const sites = m_sites;
  size_t const middle = sites.size() / 2;
  sorter.alternateaxes(sites.first(middle), 1);
  sorter.alternateaxes(sites.subspan(middle), 1);
  DelaunayBuilder(sites, mesh).run();
}

// Keeps the first site of each group of equal ones.
void DelaunayConstruction::dropDuplicates(int vertexCount) {
  m_hasDuplicates = false;
  m_twins.clear();
  size_t kept = 1;
  for (size_t i = 1; i < m_sites.size(); ++i) {
    Site const &last = m_sites[kept - 1], &site = m_sites[i];
    if (std::abs(site.point[0] - last.point[0]) < DOUBLE_EPS && std::abs(site.point[1] - last.point[1]) < DOUBLE_EPS) {
      m_hasDuplicates = true;
    }
    if (site.point != last.point) {
      m_sites[kept++] = site;
      continue;
    }
    if (m_twins.empty()) {
      m_twins.resize(vertexCount);
      std::iota(m_twins.begin(), m_twins.end(), 0);
    }
    m_twins[site.vertex] = last.vertex;
  }
  m_sites.resize(kept);
}
