// Makes a graph planar.
#pragma once

#include <vector>

#include "regions/polygons/PolygonGraphEdgeData.h"
#include "regions/polygons/SegmentTree.h"

class VertexTable;

// Splits edges where they cross or touch others, until they meet at their ends only. Edges that come to lie on each
// other are still there twice.
class EdgeSplitter {
 public:
  // A vertex this close to an edge lies on it. It has to be less than the distance between vertices by a factor of
  // sqrt(2): then the two parts of a split edge are shorter than the edge, and the splitting comes to an end.
  // The numbers of the vertices go on with those of the crossings.
  EdgeSplitter(VertexTable& vertices, double tol, std::vector<PolygonGraphEdgeData>& edges, std::vector<int>& numbers)
      : m_vertices(vertices), m_tol(tol), m_edges(edges), m_numbers(numbers) {}

  void split();

 private:
  struct Cut {
    int edge;
    double position;  // distance from the edge's start
    int vertex;
  };

  void findCuts();
  std::vector<int> findEdgesAroundNewOnes() const;
  void cutWhereTheyMeet(int i, int j);
  bool cutAt(int vertex, int edge);
  void addCut(int vertex, int edge);
  void numberCrossings();
  void applyCuts();

  VertexTable& m_vertices;
  double m_tol;
  std::vector<PolygonGraphEdgeData>& m_edges;
  std::vector<int>& m_numbers;
  int m_firstNew = 0;                 // the edges before it are known to meet each other at their ends only
  std::vector<Segment2d> m_segments;  // where the edges lie
  std::vector<Cut> m_cuts;
};
