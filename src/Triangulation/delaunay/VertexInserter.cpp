#include "Triangulation/delaunay/VertexInserter.h"

#include "Triangulation/delaunay/VoraltException.h"

static constexpr size_t MOST_STEPS = 100000;  // that may wait at a time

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
  triangulatepolygon(base, flaws);
}

// Triangulates the face left of the base. The base gets the corner whose circle with it holds no other one; the pieces on
// both sides of that triangle follow in the same way. A star can have more corners than the call stack has room for.
void VertexInserter::triangulatepolygon(int base, MeshFlaws& flaws) {
  m_steps.clear();
  for (;;) {
    if (m_steps.size() > MOST_STEPS) abortVoralt("triangulatepolygon called itself recursively too many times.");
    m_steps.push_back({base, PlanarMesh::NONE});
    int const first = m_mesh.next(base), last = m_mesh.prev(base);
    if (m_mesh.next(first) != last) {
      int const best = findBestCorner(base), afterBest = m_mesh.next(best);
      if (afterBest != last) m_steps.push_back({last, afterBest});
      if (best != first) m_steps.push_back({best, first});
    }
    for (; m_steps.back().to == PlanarMesh::NONE; m_steps.pop_back()) {
      flaws.checkTriangle(m_steps.back().from);
      if (m_steps.size() == 1) return;
    }
    base = m_mesh.connect(m_steps.back().from, m_steps.back().to);
    m_steps.pop_back();
  }
}

// The edge that leads to the corner.
int VertexInserter::findBestCorner(int base) const {
  auto const isBetter = [&](int corner, int best) {
    return m_mesh.orientationOf(base, m_mesh.getPoint(best)) <= 0 ||
           m_mesh.circleHolds(m_mesh.origin(base), m_mesh.destination(base), best, corner);
  };
  int const last = m_mesh.prev(base);
  int best = m_mesh.next(base);
  for (int e = m_mesh.next(best); e != last; e = m_mesh.next(e)) {
    if (isBetter(m_mesh.destination(e), m_mesh.destination(best))) best = e;
  }
  return best;
}
