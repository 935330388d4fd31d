#include "Triangulation/delaunay/SegmentInsertion.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/planar/VecArithmetic2d.h"

void SegmentInserter::insertsegment(int from, int to, int mark) {
  m_crossingsLeft = m_mesh.getHalfEdgeCount();
  m_pieces.push_back({from, to, mark});
  while (!m_pieces.empty()) {
    Piece const piece = m_pieces.back();
    m_pieces.pop_back();
    if (piece.from != piece.to) insertPiece(piece.from, piece.to, piece.mark);
  }
}

void SegmentInserter::insertPiece(int from, int to, int mark) {
  int e = m_mesh.getEdgeFrom(from);
  if (e == PlanarMesh::NONE) abortVoralt();
  if (scoutsegment(e, to, mark)) return;
  // Something is in the way. Comes from the other end as far as it gets, and then digs.
  from = m_mesh.origin(e);
  e = m_mesh.getEdgeFrom(to);
  if (e == PlanarMesh::NONE) abortVoralt();
  if (scoutsegment(e, from, mark)) return;
  to = m_mesh.origin(e);
  e = m_mesh.getEdgeFrom(from);
  if (!scoutsegment(e, to, mark)) constrainededge(e, to, mark);
}

// Follows the segment along edges, over vertices and across other segments. False where it meets an edge that has to
// give way: `e` then starts at the last vertex reached, and the edge is across from it.
bool SegmentInserter::scoutsegment(int& e, int to, int mark) {
  for (;;) {
    Direction const direction = finddirection(e, to);
    if (m_mesh.destination(e) == to) {
      insertShellEdge(e, mark);
      return true;
    }
    if (m_mesh.apex(e) == to) {
      insertShellEdge(m_mesh.prev(e), mark);
      return true;
    }
    if (direction == ALONG_LEFT) {
      e = m_mesh.prev(e);
      insertShellEdge(e, mark);
    } else if (direction == ALONG_RIGHT) {
      insertShellEdge(e, mark);
      e = m_mesh.next(e);
    } else {
      int const crossed = m_mesh.next(e);
      if (!m_mesh.isShell(crossed)) return false;
      segmentintersection(crossed, {m_mesh.origin(e), to, mark});
      return true;
    }
  }
}

// Turns the edge about its origin until its triangle lies in the direction of the vertex. Tells whether the triangle's
// left or right side at the origin runs along the way there.
SegmentInserter::Direction SegmentInserter::finddirection(int& e, int to) const {
  int const from = m_mesh.origin(e);
  auto const getLeft = [&] { return m_mesh.orientationOf(to, from, m_mesh.apex(e)); };
  auto const getRight = [&] { return m_mesh.orientationOf(from, to, m_mesh.destination(e)); };
  double left = getLeft(), right = getRight();
  bool turnsLeft = left > 0, turnsRight = right > 0;
  if (turnsLeft && turnsRight) {
    turnsLeft = m_mesh.hasFace(m_mesh.turnLeft(e));
    turnsRight = !turnsLeft;
  }
  while (turnsLeft) {
    e = m_mesh.turnLeft(e);
    if (!m_mesh.hasFace(e)) abortVoralt();
    right = left;
    left = getLeft();
    turnsLeft = left > 0;
  }
  while (turnsRight) {
    if (!m_mesh.hasFace(e ^ 1)) abortVoralt();
    e = m_mesh.turnRight(e);
    left = right;
    right = getRight();
    turnsRight = right > 0;
  }
  return left == 0 ? ALONG_LEFT : right == 0 ? ALONG_RIGHT : WITHIN;
}

// Gives the segment and the shell edge that it crosses a common vertex. The parts of the segment wait among the pieces.
void SegmentInserter::segmentintersection(int crossed, Piece const& piece) {
  if (m_crossingsLeft-- == 0) abortVoralt("scoutsegment called itself recursively too many times.");
  int const a = m_mesh.origin(crossed), b = m_mesh.destination(crossed);
  double const toRight = -m_mesh.orientationOf(piece.from, piece.to, a);
  double const toLeft = m_mesh.orientationOf(piece.from, piece.to, b);
  double const t = toRight / (toRight + toLeft);
  double const *start = m_mesh.getPoint(a), *end = m_mesh.getPoint(b);
  PlanarMesh::Point const point = {start[0] + t * (end[0] - start[0]), start[1] + t * (end[1] - start[1])};
  bool const hasRoom = seesCorner(crossed, point.data()) && seesCorner(crossed ^ 1, point.data());
  if (share(crossed, piece, /*mustShare=*/!hasRoom)) return;

  int const vertex = m_mesh.addVertex(point, m_mesh.getMarkOf(crossed));
  m_mesh.mixAttributes(vertex, {{a, 1 - t}, {b, t}});
  m_vertexInserter.divide(vertex, crossed ^ 1, nullptr);
  ++m_addedVertexCount;
  leadOver(vertex, piece);
}

// Whether the point on the edge can be joined to the corner across from it.
bool SegmentInserter::seesCorner(int e, double const* point) const {
  return !m_mesh.hasFace(e) ||
         (m_mesh.orientationOf(m_mesh.next(e), point) > 0 && m_mesh.orientationOf(m_mesh.prev(e), point) > 0);
}

// Leads the segment over an end of the shell edge that it crosses, or that edge over a corner beside it, if they lie on
// each other but for rounding.
bool SegmentInserter::share(int crossed, Piece const& piece, bool mustShare) {
  auto const [from, to, mark] = piece;
  int const a = m_mesh.origin(crossed), b = m_mesh.destination(crossed);
  int const end = getDistance(a, from, to) < getDistance(b, from, to) ? a : b;
  int corner = m_mesh.apex(crossed);
  if (m_mesh.hasFace(crossed ^ 1)) {
    int const other = m_mesh.apex(crossed ^ 1);
    if (getDistance(other, a, b) < getDistance(corner, a, b)) corner = other;
  }
  double const toEnd = getDistance(end, from, to), toCorner = getDistance(corner, a, b);
  if (!mustShare && std::min(toEnd, toCorner) > getRounding(a, b)) return false;
  if (toEnd <= toCorner) {
    leadOver(end, piece);
    return true;
  }
  m_pieces.push_back(piece);
  leadOver(corner, {a, b, m_mesh.getMarkOf(crossed)});
  releaseShellEdge(crossed);
  return true;
}

// How far a point computed between the two may lie beside their line.
double SegmentInserter::getRounding(int a, int b) const {
  double const *p = m_mesh.getPoint(a), *q = m_mesh.getPoint(b);
  double const largest = std::max({std::abs(p[0]), std::abs(p[1]), std::abs(q[0]), std::abs(q[1])});
  return 4 * std::numeric_limits<double>::epsilon() * largest;
}

void SegmentInserter::leadOver(int vertex, Piece const& piece) {
  m_pieces.push_back({vertex, piece.to, piece.mark});
  m_pieces.push_back({piece.from, vertex, piece.mark});
}

// From the line between two others, or from its nearer end.
double SegmentInserter::getDistance(int vertex, int from, int to) const {
  double const *point = m_mesh.getPoint(vertex), *a = m_mesh.getPoint(from), *b = m_mesh.getPoint(to);
  double const toA = vecDist2d(point, a), toB = vecDist2d(point, b), length = vecDist2d(a, b);
  if (std::max(toA, toB) >= length) return std::min(toA, toB);
  return std::abs(m_mesh.orientationOf(from, to, vertex)) / length;
}

void SegmentInserter::releaseShellEdge(int e) {
  m_mesh.removeShellEdge(e);
  m_suspects.assign(1, e);
  while (!m_suspects.empty()) {
    e = m_suspects.back();
    m_suspects.pop_back();
    if (m_mesh.isShell(e) || !m_mesh.hasFace(e) || !m_mesh.hasFace(e ^ 1)) continue;
    if (!m_mesh.circleHolds(m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e), m_mesh.apex(e ^ 1))) continue;
    for (int const side : {m_mesh.next(e), m_mesh.prev(e), m_mesh.next(e ^ 1), m_mesh.prev(e ^ 1)}) {
      m_suspects.push_back(side);
    }
    m_mesh.flip(e);
  }
}

// Flips the edges in the way, so that all of them start at the first end, up to the other end or a vertex on the way
// there, after which the rest waits. Flips leave triangles turned over for a while: another segment that the way crosses
// must be divided before.
void SegmentInserter::constrainededge(int e, int to, int mark) {
  int const from = m_mesh.origin(e);
  if (int const crossed = findShellEdge(e, to); crossed != PlanarMesh::NONE) {
    segmentintersection(crossed, {from, to, mark});
    return;
  }
  int front = m_mesh.next(e);
  for (;;) {
    m_mesh.flip(front);
    int const far = m_mesh.origin(front);
    double const side = far == to ? 0 : m_mesh.orientationOf(from, to, far);
    if (side <= 0) delaunayfixup(front, /*isLeftOfSegment=*/false);
    if (side >= 0) delaunayfixup(m_mesh.turnRight(front), /*isLeftOfSegment=*/true);
    if (side == 0) break;
    front = side > 0 ? m_mesh.prev(front) : m_mesh.turnRight(front);
  }
  insertShellEdge(front, mark);
  m_pieces.push_back({m_mesh.origin(front), to, mark});
}

// The first one across the way to the next vertex on it, from the right to the left, or NONE.
int SegmentInserter::findShellEdge(int e, int to) const {
  int const from = m_mesh.origin(e);
  for (int crossed = m_mesh.next(e);;) {
    if (m_mesh.isShell(crossed)) return crossed;
    int const beyond = crossed ^ 1, far = m_mesh.apex(beyond);
    double const side = far == to ? 0 : m_mesh.orientationOf(from, to, far);
    if (side == 0) return PlanarMesh::NONE;
    crossed = side > 0 ? m_mesh.next(beyond) : m_mesh.prev(beyond);
  }
}

// Makes the triangles Delaunay that a flip has left on one side of the segment: those beyond the next edge, seen from
// the origin.
void SegmentInserter::delaunayfixup(int e, bool isLeftOfSegment) {
  m_suspects.assign(1, e);
  while (!m_suspects.empty()) {
    e = m_suspects.back();
    int const edge = m_mesh.next(e), beyond = edge ^ 1;
    int const near = m_mesh.origin(e), left = m_mesh.destination(e), right = m_mesh.apex(e);
    bool isFinal = !m_mesh.hasFace(beyond) || m_mesh.isShell(edge);
    if (!isFinal) {
      int const far = m_mesh.apex(beyond);
      isFinal =
          isLeftOfSegment ? m_mesh.orientationOf(near, left, far) <= 0 : m_mesh.orientationOf(far, right, near) <= 0;
      if (!isFinal && m_mesh.orientationOf(right, left, far) > 0) isFinal = !m_mesh.circleHolds(left, far, right, near);
    }
    if (isFinal) {
      m_suspects.pop_back();
      continue;
    }
    m_mesh.flip(edge);
    m_suspects.back() = edge ^ 1;
    m_suspects.push_back(e);
  }
}

void SegmentInserter::insertShellEdge(int e, int mark) {
  m_mesh.markVertex(m_mesh.origin(e), mark);
  m_mesh.markVertex(m_mesh.destination(e), mark);
  if (m_mesh.isShell(e)) {
    m_mesh.markShellEdge(e, mark);
  } else {
    m_mesh.addShellEdge(e ^ 1, mark);
  }
}
