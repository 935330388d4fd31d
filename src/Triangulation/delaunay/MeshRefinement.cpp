#include "Triangulation/delaunay/MeshRefinement.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "Triangulation/delaunay/CornerWatch.h"
#include "Triangulation/delaunay/TriangleCriteria.h"
#include "Triangulation/delaunay/VertexInserter.h"
#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/Codes.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/UV.h"
#include "basalt/planar/VecArithmetic2d.h"

namespace {

// Twice the area of inner triangles that only a refinement without end gets to, as it may be for smallest angles above some 30
// degrees.
constexpr double MIN_DETERMINANT = 1e-14;

// Strips a million times as long as wide take fewer. Segments that all but touch would take far more.
constexpr int MOST_DIVISIONS = 2000000;

// Half a sphere with a radius of 1,000 feet takes 4.2 million at the usual tolerance. Steps that come from damaged data may
// be as small as they like.
constexpr int MOST_CENTRES = 8000000;

// Flat triangles have the centre of their circle anywhere, but the boundary is in the way there. The locator takes
// coordinates up to 1e10.
constexpr double FARTHEST_CENTRE = 9e9;

// Shell edges with a vertex too close to them, each as the half-edge on the side of that vertex. The place of one that
// was taken out goes to the next one that comes in.
class EncroachedSegments {
 public:
  static constexpr int END = -1;

  bool isEmpty() const { return m_taken.empty(); }
  int operator[](int place) const { return m_edges[place]; }
  void add(int e) {
    int place = static_cast<int>(m_edges.size());
    if (m_free.empty()) {
      m_edges.push_back(e);
    } else {
      place = m_free.back();
      m_free.pop_back();
      m_edges[place] = e;
    }
    m_taken.insert(place);
  }
  void remove(int place) {
    m_taken.erase(place);
    m_free.push_back(place);
  }
  int findNext(int place) const {
    auto const next = m_taken.upper_bound(place);
    return next == m_taken.end() ? END : *next;
  }

 private:
  std::vector<int> m_edges, m_free;
  std::set<int> m_taken;
};

struct BadTriangle {
  int edge;
  int corners[3];  // tell whether the triangle still exists
};

// Gives the sharpest triangles first, sorted roughly, and those of one level in the order in which they came.
class BadTriangleQueue {
 public:
  void add(BadTriangle const& triangle, double sharpness) {
    // That of a triangle without measurable sides may be no number: the maximum turns it into 0.
    int const level = static_cast<int>(std::min(std::max(0.0, 160 * (sharpness - 0.6)), LEVELS - 1.0));
    m_levels[level].triangles.push_back(triangle);
    m_top = std::max(m_top, level);
  }
  bool isEmpty() {
    while (m_top > 0 && m_levels[m_top].isEmpty()) --m_top;
    return m_levels[m_top].isEmpty();
  }
  BadTriangle take() {
    Level& level = m_levels[m_top];
    BadTriangle const triangle = level.triangles[level.first++];
    if (2 * level.first >= level.triangles.size()) {
      level.triangles.erase(level.triangles.begin(),
                            level.triangles.begin() + static_cast<std::ptrdiff_t>(level.first));
      level.first = 0;
    }
    return triangle;
  }

 private:
  struct Level {
    std::vector<BadTriangle> triangles;
    size_t first = 0;
    bool isEmpty() const { return first == triangles.size(); }
  };
  static constexpr int LEVELS = 64;
  Level m_levels[LEVELS];
  int m_top = 0;
};

// Shell edges are divided first, until no vertex lies inside the circle that has one as its diameter. Then the centre of
// each bad triangle's circle becomes a vertex, unless it encroaches upon segments: they are divided instead.
class MeshRefiner : private MeshFlaws {
 public:
  MeshRefiner(PlanarMesh& mesh, MeshLocator& locator, MeshGenSwitches const& switches,
              FaceFacetingTriangleTester const* tester, int budget)
      : m_mesh(mesh),
        m_inserter(mesh, locator),
        m_watch(mesh),
        m_criteria(switches, tester, m_watch),
        m_budget(budget) {}

  bool run();

 private:
  bool checkEncroachment(int e) override;
  void addEncroached(int e) override { m_encroached.add(e); }
  void checkTriangle(int e) override;

  bool isEncroachedUpon(int e) const;
  void queueEncroachedSegments();
  void queueBadTriangles();
  void repairencs(MeshFlaws* flaws);
  void splitSegment(int e, MeshFlaws* flaws);
  double chooseCut(int e) const;
  void splitBadTriangle(BadTriangle const& triangle);
  int addCircumcentre(int& e);

  void spend() {
    if (m_budget > 0) --m_budget;
  }

  PlanarMesh& m_mesh;
  VertexInserter m_inserter;
  CornerWatch m_watch;
  TriangleCriteria m_criteria;
  int m_budget;
  int m_divisionsLeft = MOST_DIVISIONS, m_centresLeft = MOST_CENTRES;
  EncroachedSegments m_encroached;
  BadTriangleQueue m_badTriangles;
};

bool MeshRefiner::run() {
  queueEncroachedSegments();
  while (!m_encroached.isEmpty() && m_budget != 0) {
    repairencs(nullptr);
    queueEncroachedSegments();
  }
  if (m_criteria.judgesTriangles()) {
    queueBadTriangles();
    while (!m_badTriangles.isEmpty() && m_budget != 0) {
      splitBadTriangle(m_badTriangles.take());
      repairencs(this);
    }
  }
  return m_budget == 0 && !(m_encroached.isEmpty() && m_badTriangles.isEmpty());
}

void MeshRefiner::queueEncroachedSegments() {
  for (int i = 0; i < m_mesh.getShellEdgeCount(); ++i) {
    if (int const e = m_mesh.getHalfEdgeOf(i); e != PlanarMesh::NONE) checkEncroachment(e ^ 1);
  }
}

void MeshRefiner::queueBadTriangles() {
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (m_mesh.isTriangle(e)) checkTriangle(e);
  }
}

bool MeshRefiner::checkEncroachment(int e) {
  for (int const side : {e ^ 1, e}) {
    if (!isEncroachedUpon(side)) continue;
    m_encroached.add(side);
    return true;
  }
  return false;
}

// Whether the angle across from the edge is obtuse, but for corners that can't be helped.
bool MeshRefiner::isEncroachedUpon(int e) const {
  if (!m_mesh.hasFace(e)) return false;
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  double const* const apex = m_mesh.getPoint(m_mesh.apex(e));
  // Below this share of the squared coordinates, the rounding of their products is as large as the angle's own part.
  bool const isShort = vecDist2dSqr(a, b) < 1e-15 * (a[0] * a[0] + a[1] * a[1]);
  bool const isObtuse = isShort ? vecDot2d(UV(a) - UV(apex), UV(b) - UV(apex)) < 0
                                : apex[0] * (a[0] + b[0]) + apex[1] * (a[1] + b[1]) >
                                      apex[0] * apex[0] + a[0] * b[0] + apex[1] * apex[1] + a[1] * b[1];
  return isObtuse && !m_watch.isTouched(e);
}

void MeshRefiner::repairencs(MeshFlaws* flaws) {
  while (!m_encroached.isEmpty() && m_budget != 0) {
    int place = m_encroached.findNext(EncroachedSegments::END);
    for (; place != EncroachedSegments::END && m_budget != 0; place = m_encroached.findNext(place)) {
      splitSegment(m_encroached[place], flaws);
      m_encroached.remove(place);
    }
  }
}

void MeshRefiner::splitSegment(int e, MeshFlaws* flaws) {
  int const from = m_mesh.destination(e), to = m_mesh.origin(e);
  if (m_divisionsLeft-- == 0) abortVoralt();
  double const t = chooseCut(e);
  double const *a = m_mesh.getPoint(from), *b = m_mesh.getPoint(to);
  PlanarMesh::Point const point = {(1 - t) * a[0] + t * b[0], (1 - t) * a[1] + t * b[1]};
  if ((point[0] == a[0] && point[1] == a[1]) || (point[0] == b[0] && point[1] == b[1])) abortVoralt();
  int const vertex = m_mesh.addVertex(point, m_mesh.getMarkOf(e));
  m_mesh.mixAttributes(vertex, {{from, 1 - t}, {to, t}});
  m_watch.addVertex(vertex, e);
  int const rest = m_inserter.divide(vertex, e ^ 1, flaws);
  spend();
  checkEncroachment(e);
  checkEncroachment(rest ^ 1);
}

// The share of the way from the edge's end back to its start: half of it, or a power of two from an end that another
// segment shares, so that segments which meet at a small angle are divided at the same distances and don't encroach upon
// each other for ever.
double MeshRefiner::chooseCut(int e) const {
  bool isEndShared = false, isStartShared = false;
  if (m_mesh.hasFace(e)) {
    isEndShared = m_mesh.isShell(m_mesh.next(e));
    isStartShared = m_mesh.isShell(m_mesh.prev(e));
  }
  if (m_mesh.hasFace(e ^ 1)) {
    isStartShared = isStartShared || m_mesh.isShell(m_mesh.next(e ^ 1));
    isEndShared = isEndShared || m_mesh.isShell(m_mesh.prev(e ^ 1));
  }
  if (isEndShared == isStartShared) return 0.5;
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  double const length = guardedSqrt(vecDist2dSqr(a, b));
  if (length < DOUBLE_EPS) abortVoralt();
  double power = 1;
  while (length > 1.4142135623730951 * power) power *= 2;
  while (0.7071067811865476 * power > length) power *= 0.5;
  double const t = 0.5 * power / length;
  return isEndShared ? t : 1 - t;
}

void MeshRefiner::checkTriangle(int e) {
  double sharpness;
  if (!m_criteria.isBad(m_mesh, e, &sharpness)) return;
  m_badTriangles.add({e, {m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e)}}, sharpness);
}

void MeshRefiner::splitBadTriangle(BadTriangle const& triangle) {
  int e = triangle.edge;
  if (!m_mesh.hasFace(e) || m_mesh.origin(e) != triangle.corners[0] || m_mesh.destination(e) != triangle.corners[1] ||
      m_mesh.apex(e) != triangle.corners[2]) {
    return;
  }
  int const vertex = addCircumcentre(e);
  if (vertex == PlanarMesh::NONE) return;
  switch (m_inserter.insertsite(vertex, e, this)) {
    case VertexInserter::SUCCESSFUL:
      if (m_centresLeft-- == 0) abortVoralt();
      spend();
      break;
    case VertexInserter::ENCROACHING:
      m_inserter.removeVertex(e, *this);
      break;
    default:
      m_mesh.removeVertex(vertex);
  }
}

// Gives the centre of the circle through the triangle's corners, and turns the edge to the shortest one, which has it to
// its left. NONE when the centre falls on a corner, or when a flat triangle has none.
int MeshRefiner::addCircumcentre(int& e) {
  int const o = m_mesh.origin(e), d = m_mesh.destination(e), a = m_mesh.apex(e);
  double const *origin = m_mesh.getPoint(o), *destination = m_mesh.getPoint(d), *apex = m_mesh.getPoint(a);
  double const xdo = destination[0] - origin[0], ydo = destination[1] - origin[1];
  double const xao = apex[0] - origin[0], yao = apex[1] - origin[1];
  double const toDestinationSqr = xdo * xdo + ydo * ydo, toApexSqr = xao * xao + yao * yao;
  double const determinant = m_mesh.orientationOf(d, a, o);
  if (determinant < MIN_DETERMINANT && m_watch.isInnerTriangle(e)) abortVoralt();
  double const scale = 0.5 / determinant;
  double dx = (yao * toDestinationSqr - ydo * toApexSqr) * scale;
  double dy = (xdo * toApexSqr - xao * toDestinationSqr) * scale;
  double const distance = std::hypot(dx, dy);
  if (!std::isfinite(distance)) return PlanarMesh::NONE;
  if (distance > FARTHEST_CENTRE) {
    dx *= FARTHEST_CENTRE / distance;
    dy *= FARTHEST_CENTRE / distance;
  }
  PlanarMesh::Point const centre = {origin[0] + dx, origin[1] + dy};
  for (double const* const corner : {origin, destination, apex}) {
    if (corner[0] == centre[0] && corner[1] == centre[1]) return PlanarMesh::NONE;
  }

  double const acrossSqr = vecDist2dSqr(destination, apex);
  double const xi = (yao * dx - xao * dy) * 2 * scale, eta = (xdo * dy - ydo * dx) * 2 * scale;
  int const vertex = m_mesh.addVertex(centre, 0);
  m_mesh.mixAttributes(vertex, {{o, 1 - xi - eta}, {d, xi}, {a, eta}});
  m_watch.addVertex(vertex);
  if (acrossSqr < toDestinationSqr && acrossSqr < toApexSqr) {
    e = m_mesh.next(e);
  } else if (toApexSqr <= toDestinationSqr) {
    e = m_mesh.prev(e);
  }
  return vertex;
}

}

bool refineMesh(PlanarMesh& mesh, MeshLocator& locator, MeshGenSwitches const& switches,
                FaceFacetingTriangleTester const* tester, int budget) {
  return MeshRefiner(mesh, locator, switches, tester, budget).run();
}
