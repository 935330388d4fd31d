/*
 * Tests points, segments and boxes against the near plane of a perspective view. Points and
 * segments use the last two rows of the view's crop planes, which findNearPlane looks up at each
 * call; when it gives null they pass unchanged. Boxes take their plane from getNearClipPlane of
 * the object's view record instead.
 */
#include "VHLR/quadtree/lines/NearPlane.h"

#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// Null: nothing is clipped. Otherwise the plane's point, with the normal behind it.
static double const (*findNearPlane(AuxDataVHLR const& view))[3] {
  if (!view.isPerspective()) return nullptr;
  Arr<double[3]> const& planes = view.getComputedCropPlanes();
  // Callers take this null as they take that of a parallel view: they clip nothing.
  if (planes.size() < 2) return A_FAIL(nullptr, 8, "Invalid znear clipping plane.");
  return planes.end() - 2;
}

bool clipSegmentToNearPlane(AuxDataVHLR const& view, double p0[3], double p1[3]) {
  auto const plane = findNearPlane(view);
  return !plane || GNodeClipper::clipLine(p0, p1, plane[0], plane[1]) != NodeClipOutside;
}

bool isPointInsideNearPlane(AuxDataVHLR const& view, double const pnt[3]) {
  auto const plane = findNearPlane(view);
  return !plane || GNodeClipper::clipPoint(pnt, plane[0], plane[1]) != NodeClipOutside;
}

bool isBoxInFrontOfNearPlane(ObjectBaseVHLR const& object, Outline& viewBox) {
  if (viewBox.m_max[0] < viewBox.m_min[0]) return false;
  AuxDataVHLR const* const view = object.getViewRecord();
  XYZ pnt, normal;
  if (!view || !view->getNearClipPlane(pnt, normal)) return true;
  double box[6];
  std::copy_n(viewBox.m_min, 3, box);
  std::copy_n(viewBox.m_max, 3, box + 3);
  bool const isInFront = projectBoxInFrontOfPlane(box, pnt, normal);
  // Written back whatever the result is, so the caller's box may have changed even when this
  // returns false.
  std::copy_n(box, 3, viewBox.m_min);
  std::copy_n(box + 3, 3, viewBox.m_max);
  return isInFront;
}
