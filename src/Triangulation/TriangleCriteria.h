// Which triangles a refinement must divide.
#pragma once

#include "Triangulation/PlanarMesh.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

class TriangleCriteria {
 public:
  struct Verdict {
    bool isBad;
    double sharpness;  // the squared cosine of the smallest angle, 0 when that angle lies between two segments
  };

  TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester);

  Verdict judge(PlanarMesh const& mesh, int e) const;

 private:
  double m_maxExtent[2];
  double m_maxArea;
  double m_maxSharpness;
  double m_minSizeSqr;
  FaceFacetingTriangleTester const* m_tester;
};
