/*
 * Reduces a view to an eye point or a unit direction and measures from there what a viewer sees.
 * Only one of the two vectors is filled, so both measuring methods ask projectionMethod first
 * which one to read. The scale stays 1 unless the constructor that takes a GView sets it.
 */
#include "pictor/draw/SilhouetteViewInfo.h"

#include "pictor/draw/GView.h"

SilhouetteViewInfo::SilhouetteViewInfo(double const vec[3], ProjectionMethodType method, bool convexOnly,
                                       bool viewDependentDetail, bool cachePushedSilhouettes, double minDisplayDistance)
    : projectionMethod(method),
      convexOnly(convexOnly),
      viewDependentDetail(viewDependentDetail),
      cachePushedSilhouettes(cachePushedSilhouettes),
      minDisplayDistance(minDisplayDistance) {
  if (method == ProjectionPerspective) {
    eyePoint = vec;
  } else {
    viewDir = vec;
    (void)viewDir.unit();  // a null vector stays one
  }
}

static XYZ getViewVector(GView const& view) {
  XYZ vec;
  if (view.getProjectionMethod() == ProjectionPerspective)
    view.getEyePoint(vec);
  else
    view.getViewDir(vec);
  return vec;
}

SilhouetteViewInfo::SilhouetteViewInfo(GView const& view, bool convexOnly)
    : SilhouetteViewInfo(getViewVector(view), view.getProjectionMethod(), convexOnly, /*viewDependentDetail=*/true,
                         /*cachePushedSilhouettes=*/false, /*minDisplayDistance=*/2) {
  localToPageScale = view.getFocalScale();
}

double SilhouetteViewInfo::getDisplayDistance(double const p[3], double const q[3]) const {
  XYZ dist;
  if (projectionMethod == ProjectionPerspective) {
    // The gap between the two unit vectors is the chord of the angle between the sight lines, so
    // depth drops out: a right angle gives about 1.414 before scaling.
    XYZ toP = XYZ(p) - eyePoint, toQ = XYZ(q) - eyePoint;
    (void)toP.unit();
    (void)toQ.unit();
    dist = toP - toQ;
  } else {
    dist = XYZ(q) - XYZ(p);
    // Drops the part along the view, which only works with a unit viewDir.
    dist = dist - viewDir * vecDot(dist, viewDir);
  }
  return dist.length() * localToPageScale;
}

void SilhouetteViewInfo::getViewDirThroughPoint(double const p[3], double dir[3]) const {
  XYZ towards = projectionMethod == ProjectionPerspective ? eyePoint - XYZ(p) : viewDir;
  // At the eye itself, or with a null viewDir, there is no direction; the x axis keeps the result
  // a unit vector.
  if (towards.unit()) towards = {1, 0, 0};
  std::copy_n(&towards.x, 3, dir);
}
