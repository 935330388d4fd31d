// The planar graph in which polygons are combined.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "regions/PlanarFaces.h"
#include "regions/PolygonGraphEdge.h"
#include "regions/VertexTable.h"

// Holds red and blue polygons. A point belongs to a colour when an odd number of its polygons surround it, whatever
// their sense; so holes are polygons like others. Blue may also have open lines, which cut the red area.
//
// First comes splitAtIntersections(), then classifyEdges(), then the question for regions.
class PolygonGraph {
 public:
  PolygonGraph() = default;
  // A polygon is closed when it ends where it begins, within 1e-9. Open red ones are left out, with a warning.
  PolygonGraph(Arr<Arr<double[2]>> const& red, Arr<Arr<double[2]>> const& blue);

  // Vertices and edges that come closer than this touch.
  static constexpr double getPointTolerance() { return 1e-8; }

  // Afterwards edges meet at their ends only.
  void splitAtIntersections();
  // Finds the areas on both sides of each edge. Where open lines cut the red area, the parts are blue and not blue by
  // turns, beginning with blue to the left of the first line. Lines that end inside or run outside cut nothing.
  void classifyEdges();
  // Drops edges whose ends are one vertex.
  void removeTrivialEdges();

  // The area that holds what isWanted says of its colours: one region for each connected part, an outer polygon,
  // counter-clockwise, followed by its holes, clockwise. Polygons are closed, meet each other and themselves in
  // vertices at most, and no two regions have a side in common.
  using IsWanted = bool (*)(bool red, bool blue);
  Arr<Arr<Arr<double[2]>>> getRegions(IsWanted isWanted) const;

  // Takes the next polygon around the area of both colours out of the graph. Returns the number of its points, 0 when
  // none is left.
  int extractNextPolygon(Arr<double[2]>* out);

  friend void debugGraph(PolygonGraph* graph);

 private:
  void addPolygon(Arr<double[2]> const& polygon, bool isRed);
  void mergeEdges();
  void cutAlongOpenEdges();

  VertexTable m_vertices{1.5 * getPointTolerance()};
  std::vector<PolygonGraphEdge> m_edges;
  PlanarFaces m_faces;
  Arr<Arr<double[2]>> m_extracted;
};

// Prints the neighbours of each vertex and the areas beside the edges.
void debugGraph(PolygonGraph* graph);
