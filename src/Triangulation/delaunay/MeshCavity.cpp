#include "Triangulation/delaunay/MeshCavity.h"

#include <algorithm>

namespace {

// The side of the starting triangle through which the ray from inside it to the point leaves, or NONE.
int findExit(PlanarMesh const& mesh, int start, double const* from, double const* point) {
  int const sides[3] = {start, mesh.next(start), mesh.prev(start)};
  for (int i = 0; i < 3; ++i) {
    if (mesh.orientationOf(sides[i], point) >= 0) continue;
    int const after = sides[(i + 1) % 3], before = sides[(i + 2) % 3];
    if (mesh.orientationOf(after, point) < 0) {
      return orientation(from, point, mesh.getPoint(mesh.origin(after))) > 0 ? sides[i] : after;
    }
    if (mesh.orientationOf(before, point) < 0) {
      return orientation(from, point, mesh.getPoint(mesh.origin(sides[i]))) > 0 ? before : sides[i];
    }
    return sides[i];
  }
  return PlanarMesh::NONE;
}

}

MeshLocation walkToPoint(PlanarMesh const& mesh, int start, double const* point, bool stopAtConstrained) {
  double const* const a = mesh.getPoint(mesh.origin(start));
  double const* const b = mesh.getPoint(mesh.destination(start));
  double const* const c = mesh.getPoint(mesh.apex(start));
  double const from[2] = {(a[0] + b[0] + c[0]) / 3, (a[1] + b[1] + c[1]) / 3};
  if (orientation(a, b, from) <= 0 || orientation(b, c, from) <= 0 || orientation(c, a, from) <= 0) {
    return {PlanarMesh::NONE, false};
  }
  int e = findExit(mesh, start, from, point);
  if (e == PlanarMesh::NONE) return {start, true};
  for (;;) {
    int const beyond = e ^ 1;
    if (!mesh.hasFace(beyond) || (stopAtConstrained && mesh.isConstrained(e))) return {e, false};
    // A corner on the ray counts as right of it, which leads around it in one direction.
    bool const cornerIsLeft = orientation(from, point, mesh.getPoint(mesh.apex(beyond))) > 0;
    e = cornerIsLeft ? mesh.next(beyond) : mesh.prev(beyond);
    if (mesh.orientationOf(e, point) >= 0) return {beyond, true};
  }
}

void MeshCavity::findAround(int e, PlanarMesh::Point const& point) {
  m_rim.clear();
  m_inner.clear();
  for (int const side : {e, m_mesh.next(e), m_mesh.prev(e)}) spread(side, point);
}

// Crosses the side e of the cavity as far as circles hold the point, and lists the rim found there in its order.
void MeshCavity::spread(int e, PlanarMesh::Point const& point) {
  m_open.assign(1, e);
  while (!m_open.empty()) {
    int const side = m_open.back(), beyond = side ^ 1;
    m_open.pop_back();
    if (m_mesh.isConstrained(side) || !m_mesh.hasFace(beyond) || !m_mesh.circleHolds(beyond, point.data())) {
      m_rim.push_back(side);
    } else {
      m_inner.push_back(side);
      m_open.push_back(m_mesh.prev(beyond));
      m_open.push_back(m_mesh.next(beyond));
    }
  }
}

int MeshCavity::fill(PlanarMesh::Point const& point) {
  int const vertex = m_mesh.addVertex(point, 0);
  removeInner();
  int const first = m_mesh.addEdge(m_mesh.origin(m_rim.front()), vertex);
  fillFan(0, m_rim.size(), vertex, first, first);
  return vertex;
}

int MeshCavity::divide(int e, PlanarMesh::Point const& point) {
  m_rim.clear();
  m_inner.clear();
  size_t endOfSide[2];
  for (int const i : {0, 1}) {
    int const side = e ^ i;
    if (m_mesh.hasFace(side)) {
      spread(m_mesh.next(side), point);
      spread(m_mesh.prev(side), point);
    }
    endOfSide[i] = m_rim.size();
  }
  if (!isRimVisible(point)) return PlanarMesh::NONE;
  int const vertex = m_mesh.addVertex(point, m_mesh.getMark(e));
  int const rest = m_mesh.divide(e, vertex);
  removeInner();
  fillFan(0, endOfSide[0], vertex, rest ^ 1, e);
  fillFan(endOfSide[0], endOfSide[1], vertex, e, rest ^ 1);
  return rest;
}

bool MeshCavity::isRimVisible(PlanarMesh::Point const& point) const {
  return std::all_of(m_rim.begin(), m_rim.end(),
                     [&](int side) { return m_mesh.orientationOf(side, point.data()) > 0; });
}

void MeshCavity::removeInner() {
  for (int const e : m_inner) m_mesh.removeEdge(e);
}

// Joins a run of the rim to the vertex. The edges from its first and last point to the vertex are given.
void MeshCavity::fillFan(size_t begin, size_t end, int vertex, int first, int last) {
  int from = first;
  for (size_t i = begin; i < end; ++i) {
    int const side = m_rim[i];
    int const to = i + 1 == end ? last : m_mesh.addEdge(m_mesh.destination(side), vertex);
    m_mesh.setTriangle(side, to, from ^ 1);
    from = to;
  }
}
