#include "VHLR/quadtree/faces/PointVisibility.h"

#include <algorithm>
#include <cmath>

#include "VHLR/quadtree/faces/SurfaceHits.h"
#include "VHLR/quadtree/lines/NearPlane.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"

bool isFacePointDrawn(FaceVHLR const& face, double const viewPnt[3]) {
  AuxDataVHLR const* const view = face.getViewRecord();
  return !view || isPointInsideNearPlane(*view, viewPnt);
}

bool isPointVisibleAlongRay(FaceFaceVHLR const& face, double const origin[3], Surface const* surface,
                            double const dir[3], MyPntWithinTest const& pointTest, double length,
                            bool* touchesOutline) {
  Trf const toView = face.getViewTrf();
  XYZ dirInView(dir);
  toView.transformVector(dirInView);
  double const scale = dirInView.length();  // of an instance
  double const tol = getDefaultVertexEps() / scale;
  GLine ray(/*bounded=*/false, origin, dir);
  ray.boundCurve(0, 2 * length / scale);
  thread_local SurfaceHits hits;
  if (!hits.find(surface, ray, /*bounded=*/true, /*normalized=*/false)) return true;
  for (int i = hits.size() - 1; i >= 0; --i) {
    if (hits.m_params[i] < tol) continue;  // the face runs through the point itself
    bool touches = false;
    bool const isInside = pointTest.contains(hits.m_uvs[i], DOUBLE_EPS, touchesOutline != nullptr, &touches);
    if (touchesOutline && touches) *touchesOutline = true;
    if (!isInside) continue;
    XYZ hit(hits.m_pnts[i]);
    if (vecDist(hit, origin) < tol) return true;
    toView.transformPoint(hit);
    if (isFacePointDrawn(face, hit)) return false;
  }
  return true;
}

// At least as far as from the point to the far end of the box.
static double getRayLength(Outline const& box, XYZ const& pnt) {
  double sum = DOUBLE_EPS;
  for (int c = 0; c < 3; ++c) {
    double const size = box.m_max[c] - box.m_min[c];
    double const reach = std::max(std::fabs(box.m_min[c] - pnt[c]), std::fabs(box.m_max[c] - pnt[c]));
    sum += size * size + reach * reach;
  }
  return guardedSqrt(sum);
}

bool FaceFaceVHLR::isPointVisible(double const viewPnt[3], bool perspective, bool isOwnFace, bool* touchesOutline) {
  XYZ pnt(viewPnt), dir(0, 0, 1);
  if (perspective) {
    dir = -pnt;
  } else {
    // From farther behind, the ray would only get longer.
    double const low = m_viewBox.m_min[2], high = m_viewBox.m_max[2];
    pnt.z = std::max(pnt.z, low - (high - low) * 0.5);
  }
  double const length = getRayLength(m_viewBox, pnt);
  Trf const toModel = getInverseViewTrf();
  toModel.transformPoint(pnt);
  toModel.transformVector(dir);
  (void)dir.unit();

  Surface const* const surface = m_face->getSurface();
  if (isOwnFace)
    return isPointVisibleAlongRay(*this, pnt, surface, dir, PntWithinFaceTest(*this), length, touchesOutline);
  PntWithinFaceTest2 const pointTest(*this, perspective);
  return isPointVisibleAlongRay(*this, pnt, surface, dir, pointTest, length, touchesOutline);
}
