#include "Triangulation/delaunay/MeshCarving.h"

#include <vector>

#include "Triangulation/delaunay/MeshCavity.h"

namespace {

class Carver {
 public:
  explicit Carver(PlanarMesh& mesh) : m_mesh(mesh), m_isOutside(mesh.getHalfEdgeCount(), false) {}

  void markFromHull() {
    for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
      if (m_mesh.hasFace(e) && !m_mesh.hasFace(e ^ 1) && !m_mesh.isConstrained(e)) markFrom(e);
    }
  }

  // The mesh still fills its convex hull, so that nothing is in the way.
  void markFromPoint(double const* point) {
    int const count = m_mesh.getHalfEdgeCount();
    for (int i = 0; i < count; ++i) {
      int const e = (m_start + i) % count;
      if (!m_mesh.hasFace(e)) continue;
      MeshLocation const found = walkToPoint(m_mesh, e, point, false);
      if (found.edge == PlanarMesh::NONE) continue;
      if (found.isInTriangle) markFrom(found.edge);
      m_start = found.edge;
      return;
    }
  }

  void remove() {
    int const count = m_mesh.getHalfEdgeCount();
    for (int e = 0; e < count; ++e) {
      if (m_isOutside[e]) m_mesh.leaveFace(e);
    }
    for (int e = 0; e < count; e += 2) {
      if (m_mesh.isUsed(e) && !m_mesh.hasFace(e) && !m_mesh.hasFace(e + 1)) m_mesh.removeEdge(e);
    }
  }

 private:
  void markFrom(int start) {
    m_open.assign(1, start);
    while (!m_open.empty()) {
      int const e = m_open.back();
      m_open.pop_back();
      if (m_isOutside[e]) continue;
      for (int const side : {e, m_mesh.next(e), m_mesh.prev(e)}) {
        m_isOutside[side] = true;
        if (!m_mesh.isConstrained(side) && m_mesh.hasFace(side ^ 1)) m_open.push_back(side ^ 1);
      }
    }
  }

  PlanarMesh& m_mesh;
  std::vector<char> m_isOutside;  // for each half-edge
  std::vector<int> m_open;
  int m_start = 0;
};

}

void carveMesh(PlanarMesh& mesh, Arr<double[2]> const& holePoints) {
  Carver carver(mesh);
  carver.markFromHull();
  for (double const(&point)[2] : holePoints) carver.markFromPoint(point);
  carver.remove();
}
