// The faces into which a planar graph cuts the plane.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "regions/polygons/PolygonGraphEdgeData.h"

// Edge i has two halves: 2 i runs from its start to its end, 2 i + 1 back. Each has a face to its left.
class PlanarFaces {
 public:
  PlanarFaces() = default;
  // The edges meet at their ends only, and otherwise stay clear of each other's ends. Their colours say where areas
  // begin and end.
  PlanarFaces(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges, double clearance);

  static int getOtherHalf(int half) { return half ^ 1; }
  // The next half along the boundary of the face to the left.
  int getNext(int half) const { return m_next[half]; }
  int getNumHalves() const { return static_cast<int>(m_next.size()); }
  int getFace(int half) const { return m_faces[half]; }
  int getNumFaces() const { return static_cast<int>(m_areas.size()); }
  // The colours of the areas that hold the face, as redLeft and blueLeft.
  unsigned getArea(int face) const { return m_areas[face]; }
  void changeArea(int face, unsigned colours) { m_areas[face] ^= colours; }

 private:
  friend class PlanarFacesBuilder;

  std::vector<int> m_next, m_faces;
  std::vector<unsigned> m_areas;
};
