// Keeps the triangles of a face from reaching all the way around an apex or a pole.
#pragma once

#include "basalt/Codes.h"
#include "pictor/curves/FacetCntrl.h"

class Surface;

// Refuses triangles that span the whole range of a parameter. The surface must outlive the tester. One that isn't valid
// accepts everything.
class TriangleTesterToAvoidSpanningTriangles : public FaceFacetingTriangleTester {
 public:
  TriangleTesterToAvoidSpanningTriangles(Surface const* surface, bool const avoidSpanning[2], Err* err);

  Owner<FaceFacetingTriangleTester> copy() const override;
  bool triangleIsAcceptable(UV const points[3]) const override;

 private:
  Surface const* m_pSurface = nullptr;
  double m_envCorners[2][2] = {};
  bool m_avoidSpanning[2] = {false, false};
  bool m_isValid = false;
};
