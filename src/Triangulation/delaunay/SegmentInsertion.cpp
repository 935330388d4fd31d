#include "Triangulation/delaunay/SegmentInsertion.h"

#include <algorithm>

#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/planar/VecArithmetic2d.h"

namespace {

// For a point on the line through the other two.
bool liesAhead(double const* from, double const* to, double const* point) {
  return (from[0] < point[0]) == (from[0] < to[0]) && (from[1] < point[1]) == (from[1] < to[1]);
}

}

SegmentInserter::SegmentInserter(PlanarMesh& mesh)
    : m_mesh(mesh), m_cavity(mesh), m_edgeOfVertex(mesh.getVertexCount(), PlanarMesh::NONE) {
  for (int e = 0; e < mesh.getHalfEdgeCount(); ++e) {
    if (!mesh.isUsed(e) || !mesh.hasFace(e)) continue;
    int& edge = m_edgeOfVertex[mesh.origin(e)];
    if (edge == PlanarMesh::NONE || !mesh.hasFace(e ^ 1)) edge = e;
  }
}

void SegmentInserter::insert(int from, int to, int mark) {
  m_pieces.push_back({from, to, mark});
  insertPieces();
}

void SegmentInserter::joinTouching() {
  bool isDone;
  do {
    isDone = true;
    for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
      if (!m_mesh.isConstrained(e) || !m_mesh.hasFace(e)) continue;
      int const apex = m_mesh.apex(e);
      if (getDistance(e, apex) >= TOUCHING || !isBetweenEnds(e, apex)) continue;
      bend(e, apex);
      insertPieces();
      isDone = false;
    }
  } while (!isDone);
}

void SegmentInserter::insertPieces() {
  int crossingsLeft = m_mesh.getHalfEdgeCount();
  while (!m_pieces.empty()) {
    Piece const piece = m_pieces.back();
    m_pieces.pop_back();
    if (piece.from == piece.to) continue;
    Start const start = findStart(piece.from, piece.to);
    int edge = start.edge;
    if (start.isWayBlocked) {
      int const constrained = findCrossed(piece.from, piece.to, start.edge);
      if (constrained != PlanarMesh::NONE) {
        if (crossingsLeft-- == 0) abortVoralt("scoutsegment called itself recursively too many times.");
        cross(piece, constrained);
        continue;
      }
      edge = digChannel();
    }
    m_mesh.constrain(edge, piece.mark);
    restoreDelaunay();
    m_pieces.push_back({m_mesh.destination(edge), piece.to, piece.mark});
  }
}

// Turns counter-clockwise about the first vertex.
SegmentInserter::Start SegmentInserter::findStart(int from, int to) const {
  double const* const a = m_mesh.getPoint(from);
  double const* const b = m_mesh.getPoint(to);
  int const first = m_edgeOfVertex[from];
  if (first == PlanarMesh::NONE) abortVoralt();
  int e = first;
  double side = orientation(a, b, m_mesh.getPoint(m_mesh.destination(e)));
  do {
    if (side == 0 && liesAhead(a, b, m_mesh.getPoint(m_mesh.destination(e)))) return {e, false};
    if (!m_mesh.hasFace(e)) break;
    int const opposite = m_mesh.next(e);
    double const nextSide = orientation(a, b, m_mesh.getPoint(m_mesh.destination(opposite)));
    if (side < 0 && nextSide > 0) return {opposite, true};
    side = nextSide;
    e = m_mesh.prev(e) ^ 1;
  } while (e != first);
  abortVoralt();
}

// Follows the line to the next vertex on it and lists the edges in the way. Returns the first constrained one, where
// the list ends, or NONE.
int SegmentInserter::findCrossed(int from, int to, int firstCrossed) {
  double const* const a = m_mesh.getPoint(from);
  double const* const b = m_mesh.getPoint(to);
  m_crossed.clear();
  for (int e = firstCrossed;;) {
    if (m_mesh.isConstrained(e)) return e;
    m_crossed.push_back(e);
    int const beyond = e ^ 1;
    double const side = orientation(a, b, m_mesh.getPoint(m_mesh.apex(beyond)));
    if (side == 0) return PlanarMesh::NONE;
    e = side > 0 ? m_mesh.next(beyond) : m_mesh.prev(beyond);
  }
}

// Finds or adds a vertex where a piece crosses a constrained edge, unless that edge just reaches an end of the piece and
// has to give way.
void SegmentInserter::cross(Piece const& piece, int crossed) {
  int const p = m_mesh.origin(crossed), q = m_mesh.destination(crossed);
  double const* const a = m_mesh.getPoint(p);
  double const* const b = m_mesh.getPoint(q);
  for (int const end : {piece.from, piece.to}) {
    if (getDistance(crossed, end) >= TOUCHING) continue;
    if (!isBetweenEnds(crossed, end)) {
      double const* const point = m_mesh.getPoint(end);
      return part(piece, vecDist2d(a, point) < vecDist2d(b, point) ? p : q);
    }
    m_pieces.push_back(piece);
    return bend(crossed, end);
  }

  double const toRight = -orientation(m_mesh.getPoint(piece.from), m_mesh.getPoint(piece.to), a);
  double const toLeft = orientation(m_mesh.getPoint(piece.from), m_mesh.getPoint(piece.to), b);
  double const t = toRight / (toRight + toLeft);
  if (std::min(t, 1 - t) * vecDist2d(a, b) < TOUCHING) return part(piece, t < 0.5 ? p : q);
  int const crossing = addCrossing(crossed, t);
  if (crossing != PlanarMesh::NONE) return part(piece, crossing);

  // Another segment runs in the same place.
  m_pieces.push_back(piece);
  int const left = m_mesh.apex(crossed), right = m_mesh.apex(crossed ^ 1);
  bend(crossed, getDistance(crossed, left) < getDistance(crossed, right) ? left : right);
}

// Rounding puts a vertex beside the line, so that the way there may cross further edges.
void SegmentInserter::part(Piece const& piece, int vertex) {
  m_pieces.push_back({vertex, piece.to, piece.mark});
  m_pieces.push_back({piece.from, vertex, piece.mark});
}

// How far a vertex lies from the line of an edge.
double SegmentInserter::getDistance(int e, int vertex) const {
  double const length = vecDist2d(m_mesh.getPoint(m_mesh.origin(e)), m_mesh.getPoint(m_mesh.destination(e)));
  return std::abs(m_mesh.orientationOf(e, m_mesh.getPoint(vertex))) / length;
}

// For a vertex near the line.
bool SegmentInserter::isBetweenEnds(int e, int vertex) const {
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  double const* const point = m_mesh.getPoint(vertex);
  auto const [less, more] = std::minmax({vecDist2d(a, point), vecDist2d(point, b)});
  return less > TOUCHING && more < vecDist2d(a, b);
}

// Leads the segment of a constrained edge over a vertex instead. Its parts are shorter than the edge, so that this
// comes to an end.
void SegmentInserter::bend(int e, int vertex) {
  part({m_mesh.origin(e), m_mesh.destination(e), m_mesh.getMark(e)}, vertex);
  m_mesh.release(e);
  m_suspects.push_back(e);
  restoreDelaunay();
}

// Returns NONE when rounding leaves no room for a vertex.
int SegmentInserter::addCrossing(int e, double t) {
  double const* const a = m_mesh.getPoint(m_mesh.origin(e));
  double const* const b = m_mesh.getPoint(m_mesh.destination(e));
  int const rest = m_cavity.divide(e, {a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1])});
  if (rest == PlanarMesh::NONE) return PlanarMesh::NONE;

  m_edgeOfVertex.push_back(rest);
  for (int const side : m_cavity.getRim()) {
    int& edge = m_edgeOfVertex[m_mesh.origin(side)];
    if (m_mesh.origin(edge) != m_mesh.origin(side)) edge = side;
  }
  ++m_addedVertexCount;
  return m_mesh.origin(rest);
}

// Replaces the edges in the way by one along the line, which it returns, and others to both sides.
int SegmentInserter::digChannel() {
  int const before = m_mesh.prev(m_mesh.prev(m_crossed.front()));
  int const after = m_mesh.prev(m_crossed.back() ^ 1);
  for (int const e : m_crossed) {
    leaveEdge(e);
    leaveEdge(e ^ 1);
    m_mesh.disconnect(e);
  }
  int const base = m_mesh.connect(before, after);
  triangulateBeside(base);
  triangulateBeside(base ^ 1);
  return base;
}

// Cuts the convex corners off the face left of the base, each as soon as it shows. Every corner can see the base, so
// that nothing lies in the triangles cut off.
void SegmentInserter::triangulateBeside(int base) {
  int e = m_mesh.next(base);
  while (m_mesh.next(m_mesh.next(m_mesh.next(base))) != base) {
    int const after = m_mesh.next(e);
    if (after == base) abortVoralt();
    if (m_mesh.orientationOf(e, m_mesh.getPoint(m_mesh.destination(after))) > 0) {
      int const cut = m_mesh.connect(m_mesh.prev(e), m_mesh.next(after));
      m_suspects.push_back(cut);
      e = m_mesh.prev(cut) == base ? cut : m_mesh.prev(cut);
    } else {
      e = after;
    }
  }
}

void SegmentInserter::restoreDelaunay() {
  while (!m_suspects.empty()) {
    int const e = m_suspects.back();
    m_suspects.pop_back();
    if (m_mesh.isConstrained(e) || !m_mesh.hasFace(e) || !m_mesh.hasFace(e ^ 1)) continue;
    if (!m_mesh.circleHolds(e, m_mesh.getPoint(m_mesh.apex(e ^ 1)))) continue;
    for (int const side : {e, e ^ 1}) {
      leaveEdge(side);
      m_suspects.push_back(m_mesh.next(side));
      m_suspects.push_back(m_mesh.prev(side));
    }
    m_mesh.flip(e);
  }
}

// Lets the vertex at the start of an edge that goes refer to the next edge clockwise.
void SegmentInserter::leaveEdge(int e) {
  int& edge = m_edgeOfVertex[m_mesh.origin(e)];
  if (edge == e) edge = m_mesh.next(e ^ 1);
}
