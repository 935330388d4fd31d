/*
 * Fills the boxes of a face from points that the face adds through virtual calls: each box is
 * emptied, spanned, then grown by the vertex tolerance.
 */
#include "VHLR/quadtree/faces/FaceVHLR.h"

#include "VHLR/quadtree/lines/NearPlane.h"
#include "VHLR/shared/CurvePoints.h"

FaceVHLR::FaceVHLR(GInstanceVHLR* instance, int index) : ObjectBaseVHLR(instance, index) {}
FaceVHLR::~FaceVHLR() = default;

bool updateFaceViewBox(FaceVHLR& face) {
  face.m_viewBox.makeEmpty();
  face.addViewPointsToOutline(face.m_viewBox);
  face.m_viewBox.addMargin(getDefaultVertexEps());
  return isBoxInFrontOfNearPlane(face, face.m_viewBox);
}

bool getGrownProjectedBox(FaceVHLR const& face, Outline& box) {
  box.makeEmpty();
  face.addProjectedPointsToOutline(box);
  box.addMargin(getDefaultVertexEps());
  // Without points the minimum stays above the maximum.
  return !(box.m_max[0] < box.m_min[0]);
}
