// What the silhouettes of faces depend on in a view.
#pragma once

#include "pictor/draw/DrawTypes.h"

class SilhouetteViewInfo {
 public:
  // vec: towards the viewer in a parallel view, of any length; the eye point in a perspective one.
  SilhouetteViewInfo(double const vec[3], ProjectionMethodType method, bool convexOnly, bool viewDependentDetail,
                     bool cachePushedSilhouettes, double minDisplayDistance);
  SilhouetteViewInfo(GView const& view, bool convexOnly);

  XYZ viewDir;   // parallel views: a unit vector towards the viewer; otherwise zero
  XYZ eyePoint;  // perspective views; otherwise zero
  ProjectionMethodType projectionMethod;
  double localToPageScale = 1;  // dots for a model unit; in perspective, at unit distance from the eye
  bool convexOnly, viewDependentDetail, cachePushedSilhouettes;
  bool capToTessTol = false, lodBit26 = false;
  double minDisplayDistance;  // dots
  int lodLevel = 0;

  double getDisplayDistance(double const p[3], double const q[3]) const;  // dots
  void getViewDirThroughPoint(double const p[3], double dir[3]) const;    // unit, towards the viewer
};
