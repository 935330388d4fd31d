// Cusps of silhouettes.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Solvers.h"

class SilhouetteGenerator;
class Surface;

// Finds where along one step on a silhouette the surface's normal curvature in the line of sight changes its sign. There a
// silhouette passes from the visible side of a bulge to the hidden one.
class HLRFindSplit final : public BracketedRoot {
 public:
  // The step from a point, in the parameters and in space.
  HLRFindSplit(SilhouetteGenerator* generator, UV const& uv, XYZ const& xyz, UV const& duv, XYZ const& dxyz);

  // The point of the silhouette at a share of the step, or that of the step itself where the silhouette isn't found. Always
  // true.
  bool pointAt(double t, double uvOut[2]);
  Err f(double t, double* value) override;

 private:
  SilhouetteGenerator* m_pGen;
  Surface const* m_pSurface;
  UV m_uv0;
  XYZ m_xyz0;
  UV m_duv;
  XYZ m_dxyz;
};
