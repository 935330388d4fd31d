// A mesh of vertices, edges and faces, most of them triangles.
#pragma once

#include <array>
#include <initializer_list>
#include <vector>

#include "Triangulation/delaunay/ExactPredicates.h"

// Each edge is stored as two half-edges with the numbers e and e ^ 1, which run in opposite directions. A half-edge has
// its face to the left; half-edges without one have no next and no previous half-edge.
//
// The number of a removed vertex, edge or shell edge goes to the next new one; the last one removed is taken first.
class PlanarMesh {
 public:
  static constexpr int NONE = -1;
  using Point = std::array<double, 2>;

  // Keeps the storage.
  void clear(int attributeCount);
  void reserve(int vertexCount);

  int addVertex(Point const& point, int mark);
  void removeVertex(int vertex);
  int getVertexCount() const { return static_cast<int>(m_vertices.size()); }  // removed ones included
  bool isVertexUsed(int vertex) const { return m_vertices[vertex].mark != REMOVED; }
  double const* getPoint(int vertex) const { return m_vertices[vertex].point.data(); }
  // Of the segment or the boundary that claimed the vertex first, 0 for none.
  int getMark(int vertex) const { return m_vertices[vertex].mark; }
  void markVertex(int vertex, int mark);
  // Numbers that go with the vertex.
  int getAttributeCount() const { return m_attributeCount; }
  double* getAttributes(int vertex) { return m_attributes.data() + vertex * static_cast<size_t>(m_attributeCount); }
  struct Share {
    int vertex;
    double weight;
  };
  void mixAttributes(int vertex, std::initializer_list<Share> shares);
  // A half-edge that starts at the vertex and has a face, for as long as only flips and divisions change the mesh.
  int getEdgeFrom(int vertex) const { return m_vertices[vertex].edge; }
  void findEdgesOfVertices();

  // Half-edges in use have an origin.
  int getHalfEdgeCount() const { return static_cast<int>(m_halfEdges.size()); }
  bool isUsed(int e) const { return origin(e) != NONE; }
  int origin(int e) const { return m_halfEdges[e].origin; }
  int destination(int e) const { return origin(e ^ 1); }
  int next(int e) const { return m_halfEdges[e].next; }
  int prev(int e) const { return m_halfEdges[e].prev; }
  bool hasFace(int e) const { return next(e) != NONE; }
  int apex(int e) const { return origin(prev(e)); }
  // The next edge about the origin, counter-clockwise or clockwise. It may lack a face.
  int turnLeft(int e) const { return prev(e) ^ 1; }
  int turnRight(int e) const { return next(e ^ 1); }
  // True for one of the three half-edges around each triangle.
  bool isTriangle(int e) const { return hasFace(e) && e < next(e) && e < prev(e); }

  // Shell edges are parts of segments and stay in the mesh. `shellEdge` numbers them in the order of their making.
  bool isShell(int e) const { return m_halfEdges[e].shellEdge != NONE; }
  void addShellEdge(int e, int mark);
  void removeShellEdge(int e);
  int getShellEdgeCount() const { return static_cast<int>(m_shellEdges.size()); }  // removed ones included
  int getHalfEdgeOf(int shellEdge) const { return m_shellEdges[shellEdge].edge; }  // NONE when removed
  int getMarkOf(int e) const { return m_shellEdges[m_halfEdges[e].shellEdge].mark; }
  void markShellEdge(int e, int mark);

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
  // Turns the edge between two triangles counter-clockwise to join their other two corners: it then starts at the one
  // that was beyond it.
  void flip(int e);

  double orientationOf(int e, double const* point) const {
    return orientation(getPoint(origin(e)), getPoint(destination(e)), point);
  }
  double orientationOf(int a, int b, int c) const { return orientation(getPoint(a), getPoint(b), getPoint(c)); }
  // Whether the last one lies inside the circle through the others.
  bool circleHolds(int a, int b, int c, int vertex) const {
    return inCircle(getPoint(a), getPoint(b), getPoint(c), getPoint(vertex)) > 0;
  }

 private:
  static constexpr int REMOVED = -1 << 30;

  struct Vertex {
    Point point;
    int mark, edge;
  };
  struct HalfEdge {
    int origin, next, prev;
    int shellEdge;  // the same on both sides
  };
  struct ShellEdge {
    int edge, mark;
  };

  std::vector<Vertex> m_vertices;
  std::vector<double> m_attributes;
  int m_attributeCount = 0;
  std::vector<HalfEdge> m_halfEdges;
  std::vector<ShellEdge> m_shellEdges;
  std::vector<int> m_freeVertices, m_freeEdges, m_freeShellEdges;
};
