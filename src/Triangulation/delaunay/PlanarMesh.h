// A triangle mesh in the plane that can be changed edge by edge.
#pragma once

#include <array>
#include <vector>

#include "Triangulation/delaunay/ExactPredicates.h"

// Each edge is stored as two half-edges with the numbers e and e ^ 1, which run in opposite directions. A half-edge has
// its face to the left; half-edges without one have no next and no previous half-edge.
class PlanarMesh {
 public:
  static constexpr int NONE = -1;
  using Point = std::array<double, 2>;

  void clear();  // keeps the storage
  void reserve(int vertexCount);

  int addVertex(Point const& point, int mark);
  int getVertexCount() const { return static_cast<int>(m_points.size()); }
  double const* getPoint(int vertex) const { return m_points[vertex].data(); }
  // The first of the segments that lead over the vertex, 0 for none.
  int getVertexMark(int vertex) const { return m_vertexMarks[vertex]; }

  // Half-edges in use have an origin; the numbers of removed ones are used again.
  int getHalfEdgeCount() const { return static_cast<int>(m_halfEdges.size()); }
  bool isUsed(int e) const { return origin(e) != NONE; }
  int origin(int e) const { return m_halfEdges[e].origin; }
  int destination(int e) const { return origin(e ^ 1); }
  int next(int e) const { return m_halfEdges[e].next; }
  int prev(int e) const { return m_halfEdges[e].prev; }
  bool hasFace(int e) const { return next(e) != NONE; }
  int apex(int e) const { return origin(prev(e)); }
  // True for one of the three half-edges around each triangle.
  bool isTriangle(int e) const { return hasFace(e) && e < next(e) && e < prev(e); }

  // Constrained edges stay: they belong to the segment of their mark. Of several marks, edges and their ends keep the
  // lowest one.
  bool isConstrained(int e) const { return getMark(e) != 0; }
  int getMark(int e) const { return m_halfEdges[e].mark; }
  void constrain(int e, int mark);
  void release(int e) { m_halfEdges[e].mark = m_halfEdges[e ^ 1].mark = 0; }

  // Single steps, after which the caller sets the faces beside the edge.
  int addEdge(int from, int to);
  void removeEdge(int e);
  void link(int e, int next) {
    m_halfEdges[e].next = next;
    m_halfEdges[next].prev = e;
  }
  void setTriangle(int a, int b, int c) {
    link(a, b);
    link(b, c);
    link(c, a);
  }
  void leaveFace(int e) { m_halfEdges[e].next = m_halfEdges[e].prev = NONE; }

  // A new edge from the end of `before` to the start of `after`, which lie on one face or join two of them.
  int connect(int before, int after);
  // Takes an edge out of the faces beside it, which become one.
  void disconnect(int e);
  // Ends an edge at a new vertex and returns its rest, which leads from there to the former end.
  int divide(int e, int vertex);
  // Turns the edge between two triangles counter-clockwise to join their other two corners.
  void flip(int e);

  double orientationOf(int e, double const* point) const {
    return orientation(getPoint(origin(e)), getPoint(destination(e)), point);
  }
  // Whether the point lies inside the circle through the triangle's corners.
  bool circleHolds(int e, double const* point) const {
    return inCircle(getPoint(origin(e)), getPoint(destination(e)), getPoint(apex(e)), point) > 0;
  }

 private:
  struct HalfEdge {
    int origin, next, prev;
    int mark;  // the same on both sides
  };

  std::vector<Point> m_points;
  std::vector<int> m_vertexMarks;
  std::vector<HalfEdge> m_halfEdges;
  std::vector<int> m_freeEdges;
};
