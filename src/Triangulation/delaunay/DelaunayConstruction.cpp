#include "Triangulation/delaunay/DelaunayConstruction.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/Codes.h"

namespace {

// Cuts the sites into strips along the first axis and each strip into halves along the second one, and joins the
// triangulations of the parts. The strips are as many as leave about this number of sites in a square of their width:
// the seams are short then.
constexpr double SITES_IN_SQUARE = 16;

// Inside, the half-edges around a part have its outside as their face, which thus lies to their left: they run
// clockwise.
class DelaunayBuilder {
 public:
  DelaunayBuilder(std::span<Site> sites, SiteSorter& sorter, PlanarMesh& mesh)
      : m_sites(sites), m_sorter(sorter), m_mesh(mesh) {}

  // Takes the sites in their order along the first axis and leaves them in that of their vertices.
  void run();

 private:
  // All return a half-edge on the outside.
  int triangulateStrips(int begin, int end);
  int triangulateStrip(int begin, int end);
  int triangulateTwo(int a);
  int triangulateThree(int a);

  int merge(int low, int high, int axis);
  int findExtreme(int outer, int axis, bool highest) const;
  int joinAtTangent(int intoLow, int outOfHigh);
  bool isOutside(int base, int vertex) const { return m_mesh.orientationOf(base, m_mesh.getPoint(vertex)) > 0; }
  bool isInCircle(int base, int vertex, int tested) const {
    int const from = m_mesh.origin(base), to = m_mesh.destination(base);
    if (tested == from || tested == to) return false;
    return inCircle(m_mesh.getPoint(from), m_mesh.getPoint(to), m_mesh.getPoint(vertex), m_mesh.getPoint(tested)) > 0;
  }
  int getStripStart(int strip) const {
    return static_cast<int>(static_cast<int64_t>(m_sites.size()) * strip / m_stripCount);
  }

  std::span<Site> m_sites;
  SiteSorter& m_sorter;
  PlanarMesh& m_mesh;
  int m_stripCount = 1;
};

void DelaunayBuilder::run() {
  m_stripCount = std::max(1, static_cast<int>(std::sqrt(m_sites.size() / SITES_IN_SQUARE)));
  int const outer = triangulateStrips(0, m_stripCount);
  for (int e = outer; m_mesh.hasFace(e);) {
    int const next = m_mesh.next(e);
    m_mesh.leaveFace(e);
    e = next;
  }
}

int DelaunayBuilder::triangulateStrips(int begin, int end) {
  if (end - begin > 1) {
    int const middle = begin + (end - begin) / 2;
    int const low = triangulateStrips(begin, middle);
    return merge(low, triangulateStrips(middle, end), 0);
  }
  int const first = getStripStart(begin), last = getStripStart(end);
  std::span<Site> const strip = m_sites.subspan(first, last - first);
  m_sorter.sort(strip, 1);
  for (Site const& site : strip) m_mesh.addVertex(site.point, 0);
  return triangulateStrip(first, last);
}

int DelaunayBuilder::triangulateStrip(int begin, int end) {
  if (end - begin == 2) return triangulateTwo(begin);
  if (end - begin == 3) return triangulateThree(begin);
  int const middle = begin + (end - begin) / 2;
  int const low = triangulateStrip(begin, middle);
  return merge(low, triangulateStrip(middle, end), 1);
}

int DelaunayBuilder::triangulateTwo(int a) {
  int const e = m_mesh.addEdge(a, a + 1);
  m_mesh.link(e, e ^ 1);
  m_mesh.link(e ^ 1, e);
  return e;
}

int DelaunayBuilder::triangulateThree(int a) {
  int const e = triangulateTwo(a);
  int const f = m_mesh.addEdge(a + 1, a + 2);
  m_mesh.link(e, f);
  m_mesh.link(f, f ^ 1);
  m_mesh.link(f ^ 1, e ^ 1);
  double const turn = m_mesh.orientationOf(e, m_mesh.getPoint(a + 2));
  if (turn > 0) return m_mesh.connect(f, e) ^ 1;
  if (turn < 0) return m_mesh.connect(e ^ 1, f ^ 1) ^ 1;
  return e;
}

// With the low half to the left of the cut and the high one to the right, joins them from the bottom upwards.
int DelaunayBuilder::merge(int low, int high, int axis) {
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

void DelaunayConstruction::run(Arr<double[2]> const& points, PlanarMesh& mesh) {
  m_sites.resize(points.size());
  for (int i = 0; i < points.size(); ++i) m_sites[i] = {{points[i][0], points[i][1]}, i};
  m_sorter.sort(m_sites, 0);
  m_vertexOfPoint.resize(points.size());
  dropDuplicates();
  if (m_sites.size() < 2) abortVoralt("divconqrecurse called itself recursively too many times.");

  mesh.reserve(getVertexCount());
  DelaunayBuilder(m_sites, m_sorter, mesh).run();
  numberVertices();
}

// Keeps one site of each group of equal ones. The others refer to it by the complement of its index.
void DelaunayConstruction::dropDuplicates() {
  m_hasDuplicates = false;
  size_t kept = 0;
  for (Site const& site : m_sites) {
    if (kept > 0) {
      Site const& last = m_sites[kept - 1];
      if (std::abs(site.point[0] - last.point[0]) < DOUBLE_EPS &&
          std::abs(site.point[1] - last.point[1]) < DOUBLE_EPS) {
        m_hasDuplicates = true;
      }
      if (site.point == last.point) {
        m_vertexOfPoint[site.index] = ~last.index;
        continue;
      }
    }
    m_vertexOfPoint[site.index] = 0;
    m_sites[kept++] = site;
  }
  m_sites.resize(kept);
}

void DelaunayConstruction::numberVertices() {
  for (int v = 0; v < getVertexCount(); ++v) m_vertexOfPoint[m_sites[v].index] = v;
  for (int& vertex : m_vertexOfPoint) {
    if (vertex < 0) vertex = m_vertexOfPoint[~vertex];
  }
}
