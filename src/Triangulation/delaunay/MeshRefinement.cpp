#include "Triangulation/delaunay/MeshRefinement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Triangulation/delaunay/MeshCavity.h"
#include "Triangulation/delaunay/TriangleCriteria.h"
#include "Triangulation/delaunay/VoraltException.h"
#include "Triangulation/delaunay/VoraltTriangle.h"
#include "basalt/Codes.h"
#include "basalt/planar/VecArithmetic2d.h"

namespace {

// Some wishes can't be fulfilled, such as angles above 34 degrees in most domains or those of a tester that refuses all
// triangles. Without a limit, the refinement would go on until there is no memory left.
constexpr int MOST_VERTICES = 500000;

// First in, first out.
template <class T>
class WorkQueue {
 public:
  bool isEmpty() const { return m_items.empty(); }
  void add(T const& item) { m_items.push_back(item); }
  T take() {
    T const item = m_items[m_next++];
    if (2 * m_next >= m_items.size()) {
      m_items.erase(m_items.begin(), m_items.begin() + static_cast<std::ptrdiff_t>(m_next));
      m_next = 0;
    }
    return item;
  }

 private:
  std::vector<T> m_items;
  size_t m_next = 0;
};

struct BadTriangle {
  int edge;
  int corners[3];  // tell whether the triangle still exists
  double sharpness;
};

// Gives the sharpest triangles first, sorted roughly.
class BadTriangleQueue {
 public:
  void add(BadTriangle const& triangle) {
    int const level = std::clamp(static_cast<int>((triangle.sharpness - 0.6) * 160), 0, LEVELS - 1);
    m_levels[level].add(triangle);
    m_top = std::max(m_top, level);
  }
  bool isEmpty() {
    while (m_top > 0 && m_levels[m_top].isEmpty()) --m_top;
    return m_levels[m_top].isEmpty();
  }
  BadTriangle take() { return m_levels[m_top].take(); }

 private:
  static constexpr int LEVELS = 64;
  WorkQueue<BadTriangle> m_levels[LEVELS];
  int m_top = 0;
};

PlanarMesh::Point findCircleCentre(PlanarMesh const& mesh, int const corners[3]) {
  double const* const a = mesh.getPoint(corners[0]);
  double const* const b = mesh.getPoint(corners[1]);
  double const* const c = mesh.getPoint(corners[2]);
  double const bx = b[0] - a[0], by = b[1] - a[1];
  double const cx = c[0] - a[0], cy = c[1] - a[1];
  double const bSqr = bx * bx + by * by, cSqr = cx * cx + cy * cy;
  double const scale = 0.5 / orientation(b, c, a);
  return {a[0] + (cy * bSqr - by * cSqr) * scale, a[1] + (bx * cSqr - cx * bSqr) * scale};
}

// A segment is encroached when a vertex lies inside the circle that has it as its diameter. Such segments are divided
// first. Then the centre of each bad triangle's circle becomes a vertex, unless it encroaches upon segments: they are
// divided instead, and the triangle waits for its next turn.
class MeshRefiner {
 public:
  MeshRefiner(PlanarMesh& mesh, MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester, int budget)
      : m_mesh(mesh),
        m_cavity(mesh),
        m_criteria(switches, tester),
        m_budget(budget),
        m_firstAdded(mesh.getVertexCount()) {}

  bool run();

 private:
  struct Segment {
    int edge;
    int end;  // tells whether the edge was divided since
  };

  // Of the segment on which an added vertex lies, before it was divided. Inside there is none.
  using SegmentEnds = std::array<int, 2>;
  static constexpr SegmentEnds NO_SEGMENT = {PlanarMesh::NONE, PlanarMesh::NONE};
  SegmentEnds const& getSegmentEnds(int vertex) const { return m_segmentEnds[vertex - m_firstAdded]; }
  SegmentEnds findSegmentEnds(int e) const;

  void queueSegment(int e) { m_segments.add({e, m_mesh.destination(e)}); }
  void queueIfEncroached(int e);
  void queueIfBad(int e);
  bool isCurrent(Segment const& segment) const { return m_mesh.destination(segment.edge) == segment.end; }
  bool isCurrent(BadTriangle const& triangle) const;
  bool cutsSharpCorner(int e) const;

  void divideSegments();
  void divideSegment(int e);
  PlanarMesh::Point chooseCut(int e) const;
  void improve(BadTriangle const& triangle);
  bool encroaches(PlanarMesh::Point const& point, int e) const;
  bool isCorner(int e, PlanarMesh::Point const& point) const;
  void finishInsertion();
  bool hasWorkLeft();

  PlanarMesh& m_mesh;
  MeshCavity m_cavity;
  TriangleCriteria m_criteria;
  int m_budget;
  WorkQueue<Segment> m_segments;
  BadTriangleQueue m_badTriangles;
  int const m_firstAdded;
  std::vector<SegmentEnds> m_segmentEnds;  // for each added vertex
  bool m_hasGivenUp = false;               // something is too small to be divided
};

bool MeshRefiner::run() {
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (m_mesh.isTriangle(e)) queueIfBad(e);
    if ((e & 1) == 0 && m_mesh.isConstrained(e)) queueIfEncroached(e);
  }
  divideSegments();
  while (m_budget != 0 && !m_badTriangles.isEmpty()) {
    BadTriangle const triangle = m_badTriangles.take();
    if (isCurrent(triangle)) improve(triangle);
  }
  return !m_hasGivenUp && !hasWorkLeft();
}

void MeshRefiner::queueIfEncroached(int e) {
  for (int const side : {e, e ^ 1}) {
    if (!m_mesh.hasFace(side)) continue;
    double const* const apex = m_mesh.getPoint(m_mesh.apex(side));
    if (encroaches({apex[0], apex[1]}, e)) return queueSegment(e);
  }
}

bool MeshRefiner::encroaches(PlanarMesh::Point const& point, int e) const {
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  return (a[0] - point[0]) * (b[0] - point[0]) + (a[1] - point[1]) * (b[1] - point[1]) < 0;
}

void MeshRefiner::queueIfBad(int e) {
  TriangleShape const shape(m_mesh, e);
  if (m_criteria.isTooSmallToDivide(shape)) return;
  if (m_criteria.isTooLarge(shape) || (m_criteria.isTooSharp(shape) && !cutsSharpCorner(shape.shortestSide)) ||
      m_criteria.isRefused(shape)) {
    m_badTriangles.add({e, {m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e)}, shape.sharpness});
  }
}

// Whether the edge joins two segments at one distance from a sharp corner between them. It has to: at any other edge
// there the angles across from it would be as small.
bool MeshRefiner::cutsSharpCorner(int e) const {
  int const a = m_mesh.origin(e), b = m_mesh.destination(e);
  if (std::min(a, b) < m_firstAdded) return false;
  SegmentEnds const &endsA = getSegmentEnds(a), &endsB = getSegmentEnds(b);
  if (endsA == endsB) return false;
  auto const corner = std::find_first_of(endsA.begin(), endsA.end(), endsB.begin(), endsB.end());
  if (corner == endsA.end()) return false;
  auto const getDistance = [this](int from, int to) { return vecDist2d(m_mesh.getPoint(from), m_mesh.getPoint(to)); };
  double const distance = getDistance(*corner, a);
  constexpr double TOLERANCE = 1e-3;  // the distances are powers of two
  return getDistance(a, b) < distance && std::abs(getDistance(*corner, b) - distance) < TOLERANCE * distance;
}

bool MeshRefiner::isCurrent(BadTriangle const& triangle) const {
  int const e = triangle.edge;
  return m_mesh.hasFace(e) && m_mesh.origin(e) == triangle.corners[0] && m_mesh.destination(e) == triangle.corners[1] &&
         m_mesh.apex(e) == triangle.corners[2];
}

void MeshRefiner::divideSegments() {
  while (m_budget != 0 && !m_segments.isEmpty()) {
    Segment const segment = m_segments.take();
    if (isCurrent(segment)) divideSegment(segment.edge);
  }
}

void MeshRefiner::divideSegment(int e) {
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  SegmentEnds const ends = findSegmentEnds(e);
  bool const isTooShort = std::hypot(b[0] - a[0], b[1] - a[1]) < DOUBLE_EPS;
  int const rest = isTooShort ? PlanarMesh::NONE : m_cavity.divide(e, chooseCut(e));
  if (rest == PlanarMesh::NONE) {
    m_hasGivenUp = true;
    return;
  }
  m_segmentEnds.push_back(ends);
  queueIfEncroached(e);
  queueIfEncroached(rest);
  finishInsertion();
}

MeshRefiner::SegmentEnds MeshRefiner::findSegmentEnds(int e) const {
  int const from = m_mesh.origin(e), to = m_mesh.destination(e);
  if (std::max(from, to) < m_firstAdded) return {from, to};
  return getSegmentEnds(std::max(from, to));
}

// The middle, or a power of two from an end that another segment shares, so that segments which meet at a small angle
// are divided at the same distances and don't encroach upon each other for ever.
PlanarMesh::Point MeshRefiner::chooseCut(int e) const {
  bool isStartShared = false, isEndShared = false;
  if (m_mesh.hasFace(e)) {
    isStartShared = m_mesh.isConstrained(m_mesh.prev(e));
    isEndShared = m_mesh.isConstrained(m_mesh.next(e));
  }
  if (m_mesh.hasFace(e ^ 1)) {
    isStartShared = isStartShared || m_mesh.isConstrained(m_mesh.next(e ^ 1));
    isEndShared = isEndShared || m_mesh.isConstrained(m_mesh.prev(e ^ 1));
  }
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  double t = 0.5;
  if (isStartShared != isEndShared) {
    double const length = std::hypot(b[0] - a[0], b[1] - a[1]);
    t = 0.5 * std::exp2(std::round(std::log2(length))) / length;
    if (isEndShared) t = 1 - t;
  }
  return {(1 - t) * a[0] + t * b[0], (1 - t) * a[1] + t * b[1]};
}

void MeshRefiner::improve(BadTriangle const& triangle) {
  PlanarMesh::Point const centre = findCircleCentre(m_mesh, triangle.corners);
  bool const isFinite = std::isfinite(centre[0]) && std::isfinite(centre[1]);
  MeshLocation const place =
      isFinite ? walkToPoint(m_mesh, triangle.edge, centre.data(), true) : MeshLocation{PlanarMesh::NONE, false};
  if (place.edge == PlanarMesh::NONE || (place.isInTriangle && isCorner(place.edge, centre))) {
    m_hasGivenUp = true;
    return;
  }
  if (place.isInTriangle) {
    m_cavity.findAround(place.edge, centre);
    for (int const e : m_cavity.getRim()) {
      if (m_mesh.isConstrained(e) && encroaches(centre, e)) queueSegment(e);
    }
  } else {
    queueSegment(place.edge);
  }
  if (m_segments.isEmpty()) {
    m_cavity.fill(centre);
    m_segmentEnds.push_back(NO_SEGMENT);
    finishInsertion();
    return;
  }
  int const vertexCount = m_mesh.getVertexCount();
  divideSegments();
  if (m_mesh.getVertexCount() > vertexCount) m_badTriangles.add(triangle);
}

bool MeshRefiner::isCorner(int e, PlanarMesh::Point const& point) const {
  for (int const vertex : {m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e)}) {
    double const* const corner = m_mesh.getPoint(vertex);
    if (corner[0] == point[0] && corner[1] == point[1]) return true;
  }
  return false;
}

void MeshRefiner::finishInsertion() {
  if (m_budget > 0) --m_budget;
  for (int const e : m_cavity.getRim()) {
    queueIfBad(e);
    if (m_mesh.isConstrained(e)) queueIfEncroached(e);
  }
}

bool MeshRefiner::hasWorkLeft() {
  while (!m_segments.isEmpty()) {
    if (isCurrent(m_segments.take())) return true;
  }
  while (!m_badTriangles.isEmpty()) {
    if (isCurrent(m_badTriangles.take())) return true;
  }
  return false;
}

}

bool refineMesh(PlanarMesh& mesh, MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester,
                int budget) {
  if (budget >= 0) return MeshRefiner(mesh, switches, tester, budget).run();
  int const before = mesh.getVertexCount();
  bool const isGood = MeshRefiner(mesh, switches, tester, MOST_VERTICES).run();
  if (mesh.getVertexCount() - before == MOST_VERTICES) abortVoralt("The refinement of a triangulation has no end.");
  return isGood;
}
