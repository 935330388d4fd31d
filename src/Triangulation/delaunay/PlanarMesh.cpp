#include "Triangulation/delaunay/PlanarMesh.h"

void PlanarMesh::clear() {
  m_points.clear();
  m_vertexMarks.clear();
  m_halfEdges.clear();
  m_freeEdges.clear();
}

void PlanarMesh::reserve(int vertexCount) {
  m_points.reserve(vertexCount);
  m_vertexMarks.reserve(vertexCount);
  m_halfEdges.reserve(6 * static_cast<size_t>(vertexCount));
}

int PlanarMesh::addVertex(Point const& point, int mark) {
  m_points.push_back(point);
  m_vertexMarks.push_back(mark);
  return getVertexCount() - 1;
}

void PlanarMesh::constrain(int e, int mark) {
  for (int* const found :
       {&m_halfEdges[e].mark, &m_halfEdges[e ^ 1].mark, &m_vertexMarks[origin(e)], &m_vertexMarks[destination(e)]}) {
    if (*found == 0 || mark < *found) *found = mark;
  }
}

int PlanarMesh::addEdge(int from, int to) {
  if (m_freeEdges.empty()) {
    m_halfEdges.push_back({from, NONE, NONE, 0});
    m_halfEdges.push_back({to, NONE, NONE, 0});
    return getHalfEdgeCount() - 2;
  }
  int const e = m_freeEdges.back();
  m_freeEdges.pop_back();
  m_halfEdges[e] = {from, NONE, NONE, 0};
  m_halfEdges[e + 1] = {to, NONE, NONE, 0};
  return e;
}

void PlanarMesh::removeEdge(int e) {
  m_halfEdges[e] = m_halfEdges[e ^ 1] = {NONE, NONE, NONE, 0};
  m_freeEdges.push_back(e & ~1);
}

int PlanarMesh::connect(int before, int after) {
  int const e = addEdge(destination(before), origin(after));
  int const behind = next(before), ahead = prev(after);
  link(before, e);
  link(e, after);
  link(ahead, e ^ 1);
  link(e ^ 1, behind);
  return e;
}

void PlanarMesh::disconnect(int e) {
  link(prev(e), next(e ^ 1));
  link(prev(e ^ 1), next(e));
  removeEdge(e);
}

int PlanarMesh::divide(int e, int vertex) {
  int const rest = addEdge(vertex, destination(e));
  m_halfEdges[rest].mark = m_halfEdges[rest ^ 1].mark = getMark(e);
  m_halfEdges[e ^ 1].origin = vertex;
  if (hasFace(e)) {
    link(rest, next(e));
    link(e, rest);
  }
  if (hasFace(e ^ 1)) {
    link(prev(e ^ 1), rest ^ 1);
    link(rest ^ 1, e ^ 1);
  }
  return rest;
}

void PlanarMesh::flip(int e) {
  int const t = e ^ 1;
  int const eNext = next(e), ePrev = prev(e), tNext = next(t), tPrev = prev(t);
  m_halfEdges[e].origin = origin(tPrev);
  m_halfEdges[t].origin = origin(ePrev);
  setTriangle(e, ePrev, tNext);
  setTriangle(t, tPrev, eNext);
}
