// The planar graph in which polygons are combined.
#pragma once

#include <vector>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "regions/polygons/PlanarFaces.h"
#include "regions/polygons/PolygonGraphEdgeData.h"
#include "regions/polygons/TraceRegions.h"
#include "regions/polygons/VertexTable.h"

// Holds red and blue polygons. A point belongs to a colour when an odd number of its polygons surround it, whatever
// their sense; so holes are polygons like others. Blue may also have open lines, which cut the red area.
//
// First comes splitAtIntersections(), then classifyEdges(), then the question for regions.
class PolygonGraph {
 public:
  PolygonGraph() = default;
  // Open red polygons are left out, with a warning. Where a point isn't set, the whole graph is refused and stays empty.
  PolygonGraph(Arr<Arr<double[2]>> const& red, Arr<Arr<double[2]>> const& blue);

  // For those who ask for the area of both colours only. Comes first, and saves time where one colour reaches far beyond
  // the other.
  void joinEdgesOutside();
  // Afterwards edges meet at their ends only. Vertices and edges that come very close touch.
  void splitAtIntersections();
  // Finds the areas on both sides of each edge. Where open lines cut the red area, the parts are blue and not blue by
  // turns; a single line has blue to its left when it is followed to the vertex with the higher number. Lines that end
  // inside or run outside cut nothing.
  void classifyEdges();
  // Drops edges whose ends are one vertex.
  void removeTrivialEdges();

  // The area that holds what isWanted says of its colours: one region for each connected part, an outer polygon,
  // counter-clockwise, followed by its holes, clockwise. Polygons are closed, meet each other and themselves in
  // vertices at most, and no two regions have a side in common.
  //
  // They are ordered by the lowest numbers of their vertices. Each begins there, or one vertex before when that one has
  // the lower number of the two beside it; startsAtLowest: always there.
  //
  // ERR_BAD_ARGUMENTS for a graph that was refused; then the array stays as it is.
  using IsWanted = bool (*)(bool red, bool blue);
  Err getRegions(IsWanted isWanted, Arr<Arr<Arr<double[2]>>>& regions, bool startsAtLowest = false) const;

  // Takes the next polygon around the area of both colours out of the graph. Returns the number of its points, 0 when
  // none is left.
  int extractNextPolygon(Arr<double[2]>* out);

  friend void debugGraph(PolygonGraph* graph);

 private:
  void addPolygon(Arr<double[2]> const& polygon, PolygonGraphEdgeData::Flag flag, int firstNumber);
  int addVertex(double const* pnt, int number);
  Outline2d findCommonBox() const;
  void mergeEdges();
  void orderHalves();
  void cutAlongOpenEdges();
  std::vector<TracedPolygon> trace(IsWanted isWanted, bool startsAtLowest) const;

  bool m_isRefused = false;
  double m_tol = 0;  // a vertex this close to an edge lies on it
  VertexTable m_vertices{0};
  // By vertex: first come the given points in their order, then the crossings. Results depend on them, the order of the
  // vertices themselves serves speed.
  std::vector<int> m_numbers;
  std::vector<PolygonGraphEdgeData> m_edges;
  PlanarFaces m_faces;
  std::vector<int> m_halves;        // of each edge the one that runs to the higher number, ordered by both numbers
  Arr<Arr<double[2]>> m_extracted;  // the next one is the last
};

// Prints the neighbours of each vertex and the areas beside the edges.
void debugGraph(PolygonGraph* graph);
