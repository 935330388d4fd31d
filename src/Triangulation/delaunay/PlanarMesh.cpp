#include "Triangulation/delaunay/PlanarMesh.h"

// The number of the entry removed last, or of a new one.
template <class T>
static int takeNumber(std::vector<T>& entries, std::vector<int>& free) {
  if (free.empty()) {
    entries.emplace_back();
    return static_cast<int>(entries.size()) - 1;
  }
  int const number = free.back();
  free.pop_back();
  return number;
}

void PlanarMesh::clear(int attributeCount) {
  m_attributeCount = attributeCount;
  m_vertices.clear();
  m_attributes.clear();
  m_halfEdges.clear();
  m_shellEdges.clear();
  m_freeVertices.clear();
  m_freeEdges.clear();
  m_freeShellEdges.clear();
}

void PlanarMesh::reserve(int vertexCount) {
  m_vertices.reserve(vertexCount);
  m_attributes.reserve(vertexCount * static_cast<size_t>(m_attributeCount));
  m_halfEdges.reserve(6 * static_cast<size_t>(vertexCount));
}

int PlanarMesh::addVertex(Point const& point, int mark) {
  int const vertex = takeNumber(m_vertices, m_freeVertices);
  m_vertices[vertex] = {point, mark, NONE};
  m_attributes.resize(m_vertices.size() * m_attributeCount);
  return vertex;
}

void PlanarMesh::removeVertex(int vertex) {
  m_vertices[vertex].mark = REMOVED;
  m_freeVertices.push_back(vertex);
}

void PlanarMesh::markVertex(int vertex, int mark) {
  if (m_vertices[vertex].mark == 0) m_vertices[vertex].mark = mark;
}

void PlanarMesh::mixAttributes(int vertex, std::initializer_list<Share> shares) {
  double* const mixed = getAttributes(vertex);
  for (int i = 0; i < m_attributeCount; ++i) {
    mixed[i] = 0;
    for (auto const& [from, weight] : shares) mixed[i] += weight * getAttributes(from)[i];
  }
}

void PlanarMesh::findEdgesOfVertices() {
  for (int e = 0; e < getHalfEdgeCount(); ++e) {
    if (hasFace(e)) m_vertices[origin(e)].edge = e;
  }
}

void PlanarMesh::addShellEdge(int e, int mark) {
  int const shellEdge = takeNumber(m_shellEdges, m_freeShellEdges);
  m_shellEdges[shellEdge] = {e, mark};
  m_halfEdges[e].shellEdge = m_halfEdges[e ^ 1].shellEdge = shellEdge;
}

void PlanarMesh::removeShellEdge(int e) {
  int const shellEdge = m_halfEdges[e].shellEdge;
  m_shellEdges[shellEdge].edge = NONE;
  m_freeShellEdges.push_back(shellEdge);
  m_halfEdges[e].shellEdge = m_halfEdges[e ^ 1].shellEdge = NONE;
}

void PlanarMesh::markShellEdge(int e, int mark) {
  int& found = m_shellEdges[m_halfEdges[e].shellEdge].mark;
  if (found == 0) found = mark;
}

int PlanarMesh::addEdge(int from, int to) {
  if (m_freeEdges.empty()) {
    m_halfEdges.push_back({from, NONE, NONE, NONE});
    m_halfEdges.push_back({to, NONE, NONE, NONE});
    return getHalfEdgeCount() - 2;
  }
  int const e = m_freeEdges.back();
  m_freeEdges.pop_back();
  m_halfEdges[e] = {from, NONE, NONE, NONE};
  m_halfEdges[e + 1] = {to, NONE, NONE, NONE};
  return e;
}

void PlanarMesh::removeEdge(int e) {
  m_halfEdges[e] = m_halfEdges[e ^ 1] = {NONE, NONE, NONE, NONE};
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
  int const end = destination(e), rest = addEdge(vertex, end);
  m_halfEdges[e ^ 1].origin = vertex;
  if (hasFace(e)) {
    link(rest, next(e));
    link(e, rest);
  }
  if (hasFace(e ^ 1)) {
    link(prev(e ^ 1), rest ^ 1);
    link(rest ^ 1, e ^ 1);
  }
  if (isShell(e)) addShellEdge(getHalfEdgeOf(m_halfEdges[e].shellEdge) == e ? rest : rest ^ 1, getMarkOf(e));
  m_vertices[vertex].edge = hasFace(rest) ? rest : e ^ 1;
  if (m_vertices[end].edge == (e ^ 1)) m_vertices[end].edge = rest ^ 1;
  return rest;
}

void PlanarMesh::flip(int e) {
  int const t = e ^ 1;
  int const eNext = next(e), ePrev = prev(e), tNext = next(t), tPrev = prev(t);
  m_vertices[origin(e)].edge = tNext;
  m_vertices[origin(t)].edge = eNext;
  m_halfEdges[e].origin = origin(tPrev);
  m_halfEdges[t].origin = origin(ePrev);
  setTriangle(e, ePrev, tNext);
  setTriangle(t, tPrev, eNext);
}
