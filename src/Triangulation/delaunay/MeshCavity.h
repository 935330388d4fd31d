// Vertices put into a Delaunay triangulation, and the way to their place.
#pragma once

#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"

// Where a straight walk ended: at a triangle that holds the point, or at the constrained or outer edge that is in the
// way. There is no edge when rounding leaves no point inside the first triangle to walk from.
struct MeshLocation {
  int edge;
  bool isInTriangle;
};

// Walks from the middle of the triangle left of `start`. The walk ends at constrained edges if it is told so.
MeshLocation walkToPoint(PlanarMesh const& mesh, int start, double const* point, bool stopAtConstrained);

// The triangles whose circle holds a new point. Without them, the point sees the whole rim of the cavity, and edges
// from there to the point make the triangulation Delaunay again. Constrained edges bound the cavity.
class MeshCavity {
 public:
  explicit MeshCavity(PlanarMesh& mesh) : m_mesh(mesh) {}

  // Finds the cavity of a point inside the triangle left of e, or on its sides.
  void findAround(int e, PlanarMesh::Point const& point);
  // Adds the vertex of that point and returns it.
  int fill(PlanarMesh::Point const& point);

  // Divides the constrained edge e at a new vertex and returns the rest of it, which starts there. Returns NONE and
  // changes nothing when rounding has put the point beyond a constrained neighbour of the edge.
  int divide(int e, PlanarMesh::Point const& point);

  // The half-edges around the cavity, each of which has its own new triangle after the change.
  std::vector<int> const& getRim() const { return m_rim; }

 private:
  void spread(int e, PlanarMesh::Point const& point);
  bool isRimVisible(PlanarMesh::Point const& point) const;
  void removeInner();
  void fillFan(size_t begin, size_t end, int vertex, int first, int last);

  PlanarMesh& m_mesh;
  std::vector<int> m_rim, m_inner, m_open;
};
