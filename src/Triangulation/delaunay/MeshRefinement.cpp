#include "Triangulation/delaunay/MeshRefinement.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <set>
#include <vector>

#include "Triangulation/delaunay/TriangleCriteria.h"
#include "Triangulation/delaunay/VertexInserter.h"
#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/Codes.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/UV.h"
#include "basalt/planar/VecArithmetic2d.h"

namespace {

// How many divisions of segments good shapes are worth: for the mesh, and for each of its points. More are asked for only
// beside segments that all but touch. Sizes are worth more.
constexpr int64_t MOST_DIVISIONS = 200000, MOST_DIVISIONS_PER_POINT = 1000, SHARE_OF_SIZES = 5;

// Half a sphere with a radius of 1,000 feet takes 4.2 million at the usual tolerance. Steps that come from damaged data may
// be as small as they like.
constexpr int MOST_VERTICES = 8000000;

// Of a segment that is divided: points that coincide are closer than 1e-9, and what lies between them helps nobody. Where the
// coordinates are large, rounding finds vertices too close to still longer ones.
constexpr double SHORTEST = 1e-11;

// Flat triangles have the centre of their circle anywhere, but the boundary is in the way there. Points from 1e10 on can't be
// located. Their determinant may be too small to be divided by.
constexpr double FARTHEST_CENTRE = 9e9, FLATTEST = 1e-200;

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
//
// It asks for two things. Sizes are the limits for steps and areas, and what a tester refuses: they can always be kept to,
// by dividing long sides. Shapes are the smallest angle and segments clear of vertices: sharp corners and places where
// segments all but touch would ask for ever smaller triangles. What is too small already is left alone. Once shapes cost
// too much all the same, or pieces of segments get too short to be divided, only sizes count, in the whole mesh.
class MeshRefiner : private MeshFlaws {
 public:
  MeshRefiner(PlanarMesh& mesh, MeshLocator& locator, TriangleCriteria const& criteria, int budget)
      : m_mesh(mesh), m_inserter(mesh, locator), m_criteria(criteria), m_budget(budget) {}

  bool run();

 private:
  bool checkEncroachment(int e) override;
  void addEncroached(int e) override {
    if (isDivisible(e)) m_encroached.add(e);
  }
  void checkTriangle(int e) override;

  bool asksForShape() const { return m_divisionsLeft > 0; }
  double countPieces() const;
  double countPiecesBeside(int e) const;
  void queueEncroachedSegments();
  void repairencs(MeshFlaws* flaws);
  void splitSegment(int e, MeshFlaws* flaws);
  bool turnsTriangle(int e, PlanarMesh::Point const& point) const;
  double chooseCut(int e) const;
  bool isDivisible(int e) const;
  bool isStanding(BadTriangle const& triangle) const;
  void splitBadTriangle(BadTriangle const& triangle);
  void keepToSize(int e);
  int addCircumcentre(int& e);

  void countDivision() {
    if (--m_divisionsLeft < -SHARE_OF_SIZES * m_mostDivisions) abortVoralt();
  }
  void spend() {
    if (m_verticesLeft-- == 0) abortVoralt();
    if (m_budget > 0) --m_budget;
  }

  PlanarMesh& m_mesh;
  VertexInserter m_inserter;
  TriangleCriteria const& m_criteria;
  int m_budget;
  int const m_givenCount = m_mesh.getVertexCount();
  int64_t const m_mostDivisions = MOST_DIVISIONS + MOST_DIVISIONS_PER_POINT * m_givenCount;
  int64_t m_divisionsLeft = m_mostDivisions;  // for the sake of shapes, which no longer count from 0 on
  int m_verticesLeft = MOST_VERTICES;
  EncroachedSegments m_encroached;
  BadTriangleQueue m_badTriangles;
};

bool MeshRefiner::run() {
  if (countPieces() > static_cast<double>(m_divisionsLeft)) m_divisionsLeft = 0;
  queueEncroachedSegments();
  while (!m_encroached.isEmpty() && m_budget != 0) {
    repairencs(nullptr);
    queueEncroachedSegments();
  }
  if (m_criteria.judgesTriangles()) {
    for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
      if (m_mesh.isTriangle(e)) checkTriangle(e);
    }
    while (!m_badTriangles.isEmpty() && m_budget != 0) {
      splitBadTriangle(m_badTriangles.take());
      repairencs(this);
    }
  }
  return m_budget == 0 && !(m_encroached.isEmpty() && m_badTriangles.isEmpty());
}

// How many pieces good shapes take at least where segments run close beside each other: vertices that encroach upon a
// segment ask for pieces as short as the two are apart, and the smallest angle for triangles in proportion.
double MeshRefiner::countPieces() const {
  double count = 0;
  for (int i = 0; i < m_mesh.getShellEdgeCount(); ++i) {
    int const e = m_mesh.getHalfEdgeOf(i);
    if (e != PlanarMesh::NONE) count += countPiecesBeside(e) + countPiecesBeside(e ^ 1);
  }
  return count;
}

// Looks at the segments that lead from the corner across from the edge back beside it, to its ends or to other corners.
double MeshRefiner::countPiecesBeside(int e) const {
  if (!m_mesh.hasFace(e)) return 0;
  int const from = m_mesh.origin(e), to = m_mesh.destination(e), apex = m_mesh.apex(e);
  UV const a = m_mesh.getPoint(from), b = m_mesh.getPoint(to), c = m_mesh.getPoint(apex);
  double const length = vecDist2d(a, b), slope = m_criteria.getSmallestSlope();
  // Corners across from each other need no pieces: it counts from 135 degrees.
  bool const isObtuse = vecDot2d(a - c, b - c) < -vecCross2d(a - c, b - c);
  double count = 0;
  for (bool const isAhead : {false, true}) {
    int const side = isAhead ? m_mesh.next(e) : m_mesh.prev(e), beyond = side ^ 1;
    int end = isAhead ? to : from;
    bool const meets = m_mesh.isShell(side);
    if (!meets) {
      if (!m_mesh.isShell(isAhead ? m_mesh.prev(beyond) : m_mesh.next(beyond))) continue;
      end = m_mesh.apex(beyond);
    }
    double const distance =
        std::max(m_mesh.orientationOf(from, to, apex), m_mesh.orientationOf(from, to, end)) / length;
    double const pieces = std::min(length, vecDist2d(c, m_mesh.getPoint(end))) / distance;
    count += isObtuse && !meets ? pieces : slope * pieces;
  }
  return count;
}

void MeshRefiner::queueEncroachedSegments() {
  for (int i = 0; i < m_mesh.getShellEdgeCount(); ++i) {
    if (int const e = m_mesh.getHalfEdgeOf(i); e != PlanarMesh::NONE) checkEncroachment(e ^ 1);
  }
}

// Whether the angle at the corner across from the edge is obtuse, on either side.
bool MeshRefiner::checkEncroachment(int e) {
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  bool isEncroached[2] = {false, false};
  for (int const i : {0, 1}) {
    if (!m_mesh.hasFace(e ^ i)) continue;
    double const* const apex = m_mesh.getPoint(m_mesh.apex(e ^ i));
    isEncroached[i] = apex[0] * (a[0] + b[0]) + apex[1] * (a[1] + b[1]) >
                      apex[0] * apex[0] + a[0] * b[0] + apex[1] * apex[1] + a[1] * b[1];
  }
  if ((!isEncroached[0] && !isEncroached[1]) || !asksForShape()) return false;
  if (!isDivisible(e)) {
    // Given points may nearly coincide, but pieces get that short only where there is no end to it.
    if (std::max(m_mesh.origin(e), m_mesh.destination(e)) >= m_givenCount) m_divisionsLeft = 0;
    return false;
  }
  m_encroached.add(isEncroached[1] ? e ^ 1 : e);
  return true;
}

bool MeshRefiner::isDivisible(int e) const {
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const shortest = SHORTEST * std::max(1.0, vecLength2d(a));
  return vecDist2dSqr(a, m_mesh.getPoint(m_mesh.destination(e))) >= shortest * shortest;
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

// Whether rounding puts a point of the edge across a neighbouring one.
bool MeshRefiner::turnsTriangle(int e, PlanarMesh::Point const& point) const {
  return m_mesh.hasFace(e) && (m_mesh.orientationOf(m_mesh.next(e), point.data()) <= 0 ||
                               m_mesh.orientationOf(m_mesh.prev(e), point.data()) <= 0);
}

void MeshRefiner::splitSegment(int e, MeshFlaws* flaws) {
  int const from = m_mesh.destination(e), to = m_mesh.origin(e);
  countDivision();
  double const t = chooseCut(e);
  double const *a = m_mesh.getPoint(from), *b = m_mesh.getPoint(to);
  PlanarMesh::Point const point = {(1 - t) * a[0] + t * b[0], (1 - t) * a[1] + t * b[1]};
  if ((point[0] == a[0] && point[1] == a[1]) || (point[0] == b[0] && point[1] == b[1])) abortVoralt();
  if (turnsTriangle(e, point) || turnsTriangle(e ^ 1, point)) {  // it has to stay, so that shapes can't be had there
    m_divisionsLeft = std::min<int64_t>(m_divisionsLeft, 0);
    return;
  }
  int const vertex = m_mesh.addVertex(point, m_mesh.getMarkOf(e));
  m_mesh.mixAttributes(vertex, {{from, 1 - t}, {to, t}});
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
  double power = 1;
  while (length > 1.4142135623730951 * power) power *= 2;
  while (0.7071067811865476 * power > length) power *= 0.5;
  double const t = 0.5 * power / length;
  return isEndShared ? t : 1 - t;
}

void MeshRefiner::checkTriangle(int e) {
  double sharpness;
  if (!m_criteria.isBad(m_mesh, e, asksForShape(), &sharpness)) return;
  m_badTriangles.add({e, {m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e)}}, sharpness);
}

bool MeshRefiner::isStanding(BadTriangle const& triangle) const {
  int const e = triangle.edge;
  return m_mesh.hasFace(e) && m_mesh.origin(e) == triangle.corners[0] && m_mesh.destination(e) == triangle.corners[1] &&
         m_mesh.apex(e) == triangle.corners[2];
}

void MeshRefiner::splitBadTriangle(BadTriangle const& triangle) {
  int e = triangle.edge;
  if (!isStanding(triangle)) return;
  if (asksForShape() && m_mesh.orientationOf(e, m_mesh.getPoint(triangle.corners[2])) < SMALLEST_DETERMINANT) {
    // Not some corners, but the whole domain has no such angles.
    if (m_mesh.getVertexCount() > m_mostDivisions) abortVoralt();
    m_divisionsLeft = 0;
  }
  if (!asksForShape()) return keepToSize(e);
  int const vertex = addCircumcentre(e);
  if (vertex == PlanarMesh::NONE) return;
  switch (m_inserter.insertsite(vertex, e, this)) {
    case VertexInserter::SUCCESSFUL:
      spend();
      break;
    case VertexInserter::ENCROACHING:
      if (m_inserter.isRemovable(e)) {
        m_inserter.removeVertex(e, *this);
      } else {
        m_divisionsLeft = std::min<int64_t>(m_divisionsLeft, 0);
      }
      break;
    default:
      m_mesh.removeVertex(vertex);
  }
  // A segment that is too short to be divided was in the way.
  if (m_encroached.isEmpty() && isStanding(triangle)) keepToSize(triangle.edge);
}

// Divides the longest side of a triangle that is too large. Where segments aren't kept clear of vertices, the centre of
// its circle may lie beyond one, far from it.
void MeshRefiner::keepToSize(int e) {
  double sharpness;
  if (!m_criteria.isBad(m_mesh, e, /*asksForShape=*/false, &sharpness)) return;
  auto const getLengthSqr = [this](int side) {
    return vecDist2dSqr(m_mesh.getPoint(m_mesh.origin(side)), m_mesh.getPoint(m_mesh.destination(side)));
  };
  int longest = std::max({e, m_mesh.next(e), m_mesh.prev(e)},
                         [&](int side, int other) { return getLengthSqr(side) < getLengthSqr(other); });
  if (m_mesh.isShell(longest)) return addEncroached(longest);
  countDivision();
  int const from = m_mesh.origin(longest), to = m_mesh.destination(longest);
  UV const middle = (UV(m_mesh.getPoint(from)) + UV(m_mesh.getPoint(to))) * 0.5;
  int const vertex = m_mesh.addVertex({middle.u, middle.v}, 0);
  m_mesh.mixAttributes(vertex, {{from, 0.5}, {to, 0.5}});
  if (m_mesh.orientationOf(longest, middle) < 0) longest ^= 1;
  if (m_inserter.insertsite(vertex, longest, this) == VertexInserter::SUCCESSFUL) {
    spend();
  } else {
    m_mesh.removeVertex(vertex);
  }
}

// Gives the centre of the circle through the triangle's corners, and turns the edge to the shortest one, which has it to
// its left. NONE when the centre falls on a corner.
int MeshRefiner::addCircumcentre(int& e) {
  int const o = m_mesh.origin(e), d = m_mesh.destination(e), a = m_mesh.apex(e);
  double const *origin = m_mesh.getPoint(o), *destination = m_mesh.getPoint(d), *apex = m_mesh.getPoint(a);
  double const xdo = destination[0] - origin[0], ydo = destination[1] - origin[1];
  double const xao = apex[0] - origin[0], yao = apex[1] - origin[1];
  double const toDestinationSqr = xdo * xdo + ydo * ydo, toApexSqr = xao * xao + yao * yao;
  double const determinant = m_mesh.orientationOf(d, a, o);
  double const scale = 0.5 / std::max(determinant, FLATTEST);
  double dx = (yao * toDestinationSqr - ydo * toApexSqr) * scale;
  double dy = (xdo * toApexSqr - xao * toDestinationSqr) * scale;
  if (double const distance = std::hypot(dx, dy); distance > FARTHEST_CENTRE) {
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
  return MeshRefiner(mesh, locator, TriangleCriteria(switches, tester), budget).run();
}
