// What every triangulation must fulfil.
#pragma once

#include <cmath>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "Triangulation/delaunay/ExactPredicates.h"
#include "basalt/containers/Arr.h"

using DirectedEdge = std::pair<int, int>;

// The sides of polygons whose points stand one after another.
inline std::set<DirectedEdge> getLoopEdges(Arr<int> const& loopSizes) {
  // Sizes 3 and 4 give 0-1, 1-2, 2-0 and then 3-4, 4-5, 5-6, 6-3: the modulo closes each loop
  // within its own points.
  std::set<DirectedEdge> edges;
  int first = 0;
  for (int const size : loopSizes) {
    for (int i = 0; i < size; ++i) edges.insert({first + i, first + (i + 1) % size});
    first += size;
  }
  return edges;
}

// Sums signed triangles between the first point and each edge. Clockwise holes count as negative,
// and an edge that is there in both directions cancels out. The edges must form closed loops, or
// the sum depends on the first point.
inline double getArea(Arr<double[2]> const& points, std::set<DirectedEdge> const& edges) {
  double area = 0;
  for (auto const& [a, b] : edges) {
    double const* const p = points[a];
    double const* const q = points[b];
    double const* const origin = points[0];
    area += 0.5 * ((p[0] - origin[0]) * (q[1] - origin[1]) - (p[1] - origin[1]) * (q[0] - origin[0]));
  }
  return area;
}

// The triangles of a run, with point numbers counted from 1, as a mesh.
class TriangulationChecker {
 public:
  // Points and triangles are kept by reference and must outlive the checker. Two triangles on the
  // same side of an edge would both claim it in the same direction, so a second insertion shows an
  // overlap.
  TriangulationChecker(Arr<double[2]> const& points, Arr<int[3]> const& triangles)
      : m_points(points), m_triangles(triangles) {
    for (int t = 0; t < triangles.size(); ++t) {
      for (int j = 0; j < 3; ++j) {
        if (!m_triangleOfEdge.insert({getEdge(t, j), t}).second) m_problem = "overlapping triangles";
      }
      if (orientation(getCorner(t, 0), getCorner(t, 1), getCorner(t, 2)) <= 0) m_problem = "a triangle turned over";
    }
  }

  // Triangles that all turn counter-clockwise and end just at the boundary cover the domain once.
  std::string findProblem(std::set<DirectedEdge> const& boundary) const {
    if (!m_problem.empty()) return m_problem;
    return getOuterEdges() == boundary ? "" : "not all of the boundary, or more than that";
  }

  // The edges beside one triangle only, which lies to their left.
  std::set<DirectedEdge> getOuterEdges() const {
    std::set<DirectedEdge> edges;
    for (auto const& [edge, triangle] : m_triangleOfEdge) {
      // An inner edge is in the map twice, once in each direction. One without its reverse has a
      // triangle on one side only.
      if (findBeyond(edge) < 0) edges.insert(edge);
    }
    return edges;
  }

  std::string findProblemOfNeighbours(Arr<int[3]> const& neighbours) const {
    if (neighbours.size() != m_triangles.size()) return "wrong number of neighbours";
    for (int t = 0; t < neighbours.size(); ++t) {
      for (int j = 0; j < 3; ++j) {
        // Entry j must be the triangle across from corner j, or -1 at the boundary.
        if (neighbours[t][j] != findBeyond(getEdge(t, j))) return "a wrong neighbour";
      }
    }
    return "";
  }

  bool isDelaunay(std::set<DirectedEdge> const& constrained = {}) const {
    for (auto const& [edge, triangle] : m_triangleOfEdge) {
      DirectedEdge const back(edge.second, edge.first);
      int const beyond = findBeyond(edge);
      // Boundary edges have no second triangle, and constrained ones needn't fulfil the circle
      // condition. A constraint may be given in either direction.
      if (beyond < 0 || constrained.count(edge) || constrained.count(back)) continue;
      for (int j = 0; j < 3; ++j) {
        if (getEdge(beyond, j) != back) continue;
        // Corner j of the triangle beyond lies across from the shared edge. It must not be
        // strictly inside the circle; four points on one circle pass with either diagonal.
        if (inCircle(getCorner(triangle, 0), getCorner(triangle, 1), getCorner(triangle, 2), getCorner(beyond, j)) >
            0) {
          return false;
        }
      }
    }
    return true;
  }

 private:
  double const* getCorner(int t, int j) const { return m_points[m_triangles[t][j] - 1]; }
  // The one across from the corner.
  DirectedEdge getEdge(int t, int j) const {
    // For a triangle 1, 2, 3 corner 0 gives the edge from 1 to 2, counted from 0. With a
    // counter-clockwise triangle this direction keeps it on the left.
    return {m_triangles[t][(j + 1) % 3] - 1, m_triangles[t][(j + 2) % 3] - 1};
  }
  int findBeyond(DirectedEdge const& edge) const {
    auto const found = m_triangleOfEdge.find({edge.second, edge.first});
    return found == m_triangleOfEdge.end() ? -1 : found->second;
  }

  Arr<double[2]> const& m_points;
  Arr<int[3]> const& m_triangles;
  std::map<DirectedEdge, int> m_triangleOfEdge;
  std::string m_problem;
};
