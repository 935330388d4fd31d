/*
 * Eats away the triangles outside a domain by spreading an infection from the open hull and the
 * hole points until shell edges stop it. Starting triangles are collected first, the list then
 * grows through their neighbours, and vertices, faces and edges are taken out only at the end. The
 * hull must be scanned before the holes, because that scan finds the edge from which hole points
 * are located.
 */
#include "Triangulation/delaunay/MeshCarving.h"

#include <utility>
#include <vector>

#include "Triangulation/delaunay/VoraltException.h"

namespace {

class Carver {
 public:
  Carver(PlanarMesh& mesh, MeshLocator& locator)
      : m_mesh(mesh), m_locator(locator), m_isInfected(mesh.getHalfEdgeCount(), false) {}

  void infecthull();
  void infectHole(PlanarMesh::Point const& point);
  void spreadInfection();
  void remove();

 private:
  void infect(int e) {
    // All three half-edges get the flag, so a look across any side tells of the whole triangle,
    // while the list takes it once.
    m_isInfected[e] = m_isInfected[m_mesh.next(e)] = m_isInfected[m_mesh.prev(e)] = true;
    m_viri.push_back(e);
  }

  PlanarMesh& m_mesh;
  MeshLocator& m_locator;
  std::vector<char> m_isInfected;  // for each half-edge
  std::vector<int> m_viri;         // a half-edge of each infected triangle
  int m_hullEdge = PlanarMesh::NONE;
};

void Carver::infecthull() {
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.hasFace(e) || m_mesh.hasFace(e ^ 1)) continue;
    if (m_hullEdge == PlanarMesh::NONE) m_hullEdge = e;
    if (m_mesh.isShell(e)) {
      markBoundary(m_mesh, e);
    } else if (!m_isInfected[e]) {
      infect(e);
    }
  }
  if (m_hullEdge == PlanarMesh::NONE) abortVoralt();
}

// The mesh still fills its convex hull, so that nothing is in the way.
void Carver::infectHole(PlanarMesh::Point const& point) {
  if (m_mesh.orientationOf(m_hullEdge, point.data()) <= 0) return;
  MeshPlace const place = m_locator.locatePoint(point, m_hullEdge);
  if (place.kind != MeshPlace::OUTSIDE && !m_isInfected[place.edge]) infect(place.edge);
}

void Carver::spreadInfection() {
  // Counts by index because infect() appends to the list while it is being read.
  for (size_t i = 0; i < m_viri.size(); ++i) {
    int const e = m_viri[i];
    for (int const side : {e, m_mesh.next(e), m_mesh.prev(e)}) {
      int const beyond = side ^ 1;
      bool const isOpen = m_mesh.hasFace(beyond) && !m_isInfected[beyond];
      if (!m_mesh.isShell(side)) {
        if (isOpen) infect(beyond);
      } else if (isOpen) {
        // The far side may still be infected later; its own turn then removes the shell edge.
        markBoundary(m_mesh, side);
      } else {
        m_mesh.removeShellEdge(side);
      }
    }
  }
}

void Carver::remove() {
  std::vector<char> isKept(m_mesh.getVertexCount(), false);
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (m_mesh.hasFace(e) && !m_isInfected[e]) isKept[m_mesh.origin(e)] = true;
  }
  for (int const e : m_viri) {
    for (int const side : {e, m_mesh.next(e), m_mesh.prev(e)}) {
      // The exchange sets the flag at the first visit, so a vertex shared by several infected
      // triangles is removed once.
      if (!std::exchange(isKept[m_mesh.origin(side)], true)) m_mesh.removeVertex(m_mesh.origin(side));
    }
  }
  for (int const e : m_viri) {
    for (int const side : {m_mesh.next(e), m_mesh.prev(e), e}) {
      m_mesh.leaveFace(side);
      // An edge between two infected triangles outlasts the first, as its twin still has a face,
      // and goes with the second.
      if (!m_mesh.hasFace(side ^ 1)) m_mesh.removeEdge(side);
    }
  }
}

}

void markBoundary(PlanarMesh& mesh, int e) {
  mesh.markShellEdge(e, BOUNDARY_MARK);
  mesh.markVertex(mesh.origin(e), BOUNDARY_MARK);
  mesh.markVertex(mesh.destination(e), BOUNDARY_MARK);
}

void carveHoles(PlanarMesh& mesh, MeshLocator& locator, double const* holePoints, int holeCount) {
  Carver carver(mesh, locator);
  carver.infecthull();
  for (int i = 0; i < holeCount; ++i) carver.infectHole({holePoints[2 * i], holePoints[2 * i + 1]});
  carver.spreadInfection();
  carver.remove();
}
