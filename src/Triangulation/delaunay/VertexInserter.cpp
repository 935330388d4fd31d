#include "Triangulation/delaunay/VertexInserter.h"

#include "Triangulation/delaunay/VoraltException.h"

static constexpr int MAX_DEPTH = 3000;

VertexInserter::Result VertexInserter::insertsite(int vertex, int& e, MeshFlaws* flaws) {
  double const* const point = m_mesh.getPoint(vertex);
  MeshPlace const place = m_locator.walkToPoint({point[0], point[1]}, e);
  e = place.edge;
  m_locator.remember(e);
  if (place.kind == MeshPlace::ON_VERTEX) return DUPLICATE;

  if (place.kind == MeshPlace::IN_TRIANGLE) {
    splitTriangle(vertex, e);
  } else if (m_mesh.isShell(e)) {
    if (flaws) flaws->addEncroached(e);
    return VIOLATING;
  } else {
    e = m_mesh.next(splitEdge(vertex, e));
  }
  return restoreDelaunay(e, flaws);
}

int VertexInserter::divide(int vertex, int e, MeshFlaws* flaws) {
  int const rest = splitEdge(vertex, e);
  int opposite = m_mesh.next(m_mesh.hasFace(rest) ? rest : e ^ 1);
  restoreDelaunay(opposite, flaws);
  return rest;
}

void VertexInserter::splitTriangle(int vertex, int e) {
  int const sides[3] = {e, m_mesh.next(e), m_mesh.prev(e)};
  int spokes[3];
  for (int i = 0; i < 3; ++i) spokes[i] = m_mesh.addEdge(m_mesh.origin(sides[i]), vertex);
  for (int i = 0; i < 3; ++i) m_mesh.setTriangle(sides[i], spokes[(i + 1) % 3], spokes[i] ^ 1);
}

// Joins the vertex to the corners across from the edge, and returns the rest of the edge.
int VertexInserter::splitEdge(int vertex, int e) {
  int const rest = m_mesh.divide(e, vertex);
  if (m_mesh.hasFace(e)) m_mesh.connect(e, m_mesh.prev(e));
  if (m_mesh.hasFace(e ^ 1)) m_mesh.connect(rest ^ 1, m_mesh.prev(rest ^ 1));
  return rest;
}

// Goes round the new vertex from an edge across from it, which is then one that starts there. Shell edges stay.
VertexInserter::Result VertexInserter::restoreDelaunay(int& e, MeshFlaws* flaws) {
  Result result = SUCCESSFUL;
  int const end = m_mesh.origin(e);
  for (;;) {
    if (m_mesh.isShell(e)) {
      if (flaws && flaws->checkEncroachment(e)) result = ENCROACHING;
    } else if (m_mesh.hasFace(e ^ 1) &&
               m_mesh.circleHolds(m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e), m_mesh.apex(e ^ 1))) {
      int const exposed = m_mesh.next(e ^ 1);
      m_mesh.flip(e);
      e = exposed;
      continue;
    }
    if (flaws) flaws->checkTriangle(e);
    int const spoke = m_mesh.next(e) ^ 1;
    if (m_mesh.destination(e) == end || !m_mesh.hasFace(spoke)) break;
    e = m_mesh.next(spoke);
  }
  e = m_mesh.prev(e);
  m_locator.remember(e);
  return result;
}

void VertexInserter::removeVertex(int e, MeshFlaws& flaws) {
  m_mesh.removeVertex(m_mesh.origin(e));
  int const base = m_mesh.next(e);
  for (int rim = base, next = PlanarMesh::NONE; next != base; rim = next) {
    int const spoke = m_mesh.next(rim) ^ 1;
    next = m_mesh.next(spoke);
    m_mesh.link(rim, next);
    m_mesh.removeEdge(spoke);
  }
  m_locator.remember(base);
  triangulatepolygon(base, flaws, /*depth=*/0);
}

// Triangulates the face left of the base. The base gets the corner whose circle with it holds no other one.
void VertexInserter::triangulatepolygon(int base, MeshFlaws& flaws, int depth) {
  if (depth == MAX_DEPTH) abortVoralt("triangulatepolygon called itself recursively too many times.");
  int const first = m_mesh.next(base), last = m_mesh.prev(base);
  if (m_mesh.next(first) != last) {
    auto const isBetter = [&](int corner, int best) {
      return m_mesh.orientationOf(base, m_mesh.getPoint(best)) <= 0 ||
             m_mesh.circleHolds(m_mesh.origin(base), m_mesh.destination(base), best, corner);
    };
    int best = first;
    for (int e = m_mesh.next(first); e != last; e = m_mesh.next(e)) {
      if (isBetter(m_mesh.destination(e), m_mesh.destination(best))) best = e;
    }
    int const afterBest = m_mesh.next(best);
    if (best != first) triangulatepolygon(m_mesh.connect(best, first), flaws, depth + 1);
    if (afterBest != last) triangulatepolygon(m_mesh.connect(last, afterBest), flaws, depth + 1);
  }
  flaws.checkTriangle(base);
}
