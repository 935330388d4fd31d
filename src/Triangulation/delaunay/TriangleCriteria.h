// Which triangles a refinement must divide.
#pragma once

#include "Triangulation/delaunay/PlanarMesh.h"
#include "basalt/geometry/UV.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

// What the criteria look at.
struct TriangleShape {
  TriangleShape(PlanarMesh const& mesh, int e);

  UV corners[3];
  double extent[2];  // along each axis
  double area;
  int shortestSide;
  double shortestLengthSqr;
  double sharpness;  // the squared cosine of the smallest angle, 0 when that angle lies between two segments
};

class TriangleCriteria {
 public:
  TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester);

  bool isTooSmallToDivide(TriangleShape const& shape) const { return shape.shortestLengthSqr < m_minSizeSqr; }
  bool isTooLarge(TriangleShape const& shape) const {
    return shape.extent[0] > m_maxExtent[0] || shape.extent[1] > m_maxExtent[1] || shape.area > m_maxArea;
  }
  bool isTooSharp(TriangleShape const& shape) const { return shape.sharpness > m_maxSharpness; }
  bool isRefused(TriangleShape const& shape) const;

 private:
  double m_maxExtent[2];
  double m_maxArea;
  double m_maxSharpness;
  double m_minSizeSqr;
  FaceFacetingTriangleTester const* m_tester;
};
