#include "Triangulation/SegmentInsertion.h"

#include <algorithm>

#include "Triangulation/VoraltException.h"
#include "basalt/VecArithmetic2d.h"

namespace {

// How near to each other an edge and the end of a segment, or two crossings, count as one point. A radial move of all
// points that was made to avoid special cases puts up to this distance between a line and a point on it.
constexpr double TOUCHING = 2e-7;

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
  // Rounding puts a crossing beside the line, so that the way there may cross further edges, whose crossings come
  // first.
  std::vector<int> targets(1, to);
  int crossingsLeft = m_mesh.getHalfEdgeCount();
  while (!targets.empty()) {
    int const target = targets.back();
    if (from == target) {
      targets.pop_back();
      continue;
    }
    Start const start = findStart(from, target);
    int edge = start.edge;
    if (start.isWayBlocked) {
      int const constrained = findCrossed(from, target, start.edge);
      if (constrained != PlanarMesh::NONE) {
        if (crossingsLeft-- == 0) abortVoralt("scoutsegment called itself recursively too many times.");
        int const crossing = makeCrossing(from, target, constrained);
        if (crossing != PlanarMesh::NONE) targets.push_back(crossing);
        continue;
      }
      edge = digChannel();
    }
    m_mesh.constrain(edge, mark);
    restoreDelaunay();
    from = m_mesh.destination(edge);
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

// Finds or adds a vertex where a segment crosses a constrained edge. Returns NONE when the edge had to give way
// instead: it then leads over an end of the segment that just reaches it.
int SegmentInserter::makeCrossing(int from, int to, int crossed) {
  int const p = m_mesh.origin(crossed), q = m_mesh.destination(crossed);
  double const* const a = m_mesh.getPoint(p);
  double const* const b = m_mesh.getPoint(q);
  double const length = vecDist2d(a, b);
  auto const getHeight = [&](int side) {
    return m_mesh.orientationOf(side, m_mesh.getPoint(m_mesh.apex(side))) / length;
  };
  for (int const side : {crossed, crossed ^ 1}) {
    int const apex = m_mesh.apex(side);
    if ((apex == from || apex == to) && getHeight(side) < TOUCHING) return bend(side);
  }

  double const toRight = -orientation(m_mesh.getPoint(from), m_mesh.getPoint(to), a);
  double const toLeft = orientation(m_mesh.getPoint(from), m_mesh.getPoint(to), b);
  double const t = toRight / (toRight + toLeft);
  if (std::min(t, 1 - t) * length < TOUCHING) return t < 0.5 ? p : q;

  int const rest = m_cavity.divide(crossed, {a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1])});
  if (rest == PlanarMesh::NONE) return bend(getHeight(crossed) < getHeight(crossed ^ 1) ? crossed : crossed ^ 1);

  m_edgeOfVertex.push_back(rest);
  for (int const e : m_cavity.getRim()) {
    int& edge = m_edgeOfVertex[m_mesh.origin(e)];
    if (m_mesh.origin(edge) != m_mesh.origin(e)) edge = e;
  }
  ++m_addedVertexCount;
  return m_mesh.origin(rest);
}

// Lets the other two sides of the flat triangle left of a constrained edge take its place.
int SegmentInserter::bend(int e) {
  int const mark = m_mesh.getMark(e);
  m_mesh.release(e);
  m_mesh.constrain(m_mesh.next(e), mark);
  m_mesh.constrain(m_mesh.prev(e), mark);
  m_suspects.push_back(e);
  restoreDelaunay();
  return PlanarMesh::NONE;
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
