// Which triangles a refinement must divide.
#pragma once

#include "Triangulation/delaunay/PlanarMesh.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

// Twice the area of triangles that only a refinement without end gets to.
static constexpr double SMALLEST_DETERMINANT = 1e-14;

class TriangleCriteria {
 public:
  // Both stay with the caller.
  TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester);

  // The tangent of the smallest angle.
  double getSmallestSlope() const { return m_smallestSlope; }
  // Whether there is more to ask for than that segments be clear of vertices.
  bool judgesTriangles() const;
  // The sharpness is the squared cosine of the smallest angle; 0 when that angle lies between two segments, which can't
  // be mended.
  // Without `asksForShape` only the size counts.
  bool isBad(PlanarMesh const& mesh, int e, bool asksForShape, double* sharpness) const;

 private:
  MeshGenSwitches const& m_switches;
  FaceFacetingTriangleTester const* m_tester;
  double m_minAngle;  // degrees
  double m_smallestSlope;
  double m_maxSharpness;  // the good-angle bound
  double m_leastSideSqr;  // triangles with a shorter one stay as sharp as they are
};
