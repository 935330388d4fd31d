// Which triangles a refinement must divide.
#pragma once

#include "Triangulation/delaunay/PlanarMesh.h"

class CornerWatch;
class FaceFacetingTriangleTester;
struct MeshGenSwitches;

class TriangleCriteria {
 public:
  // All stay with the caller.
  TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester, CornerWatch const& watch);

  // Whether there is more to ask for than that segments be clear of vertices.
  bool judgesTriangles() const;
  // The sharpness is the squared cosine of the smallest angle; 0 when that angle lies between two segments, which can't
  // be mended.
  bool isBad(PlanarMesh const& mesh, int e, double* sharpness) const;

 private:
  MeshGenSwitches const& m_switches;
  FaceFacetingTriangleTester const* m_tester;
  CornerWatch const& m_watch;
  double m_minAngle;      // degrees
  double m_maxSharpness;  // the good-angle bound
};
