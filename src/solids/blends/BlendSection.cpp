/*
 * Turns a caller's loop, or a lone point, into a profile with an origin and, if it is planar, a
 * frame, and can reverse a closed one to a wanted sense. The constructor gathers the curves,
 * derives plane and centroid, and copies the loop last, so after a failure m_pLoop is null and the
 * loop counts are 0. m_curves points into the caller's loop until orientBlendSection flips the
 * copy and refills the array from it.
 */
#include "solids/blends/BlendSection.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/nodes/TagOf.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// The points of the loop span less than a plane. An arc among its curves still tells in which one they lie.
void takePlaneOfFirstArc(Arr<GCurve const*> const& curves, Plane* plane) {
  A_WARN(
      5,
      "CurveLoop has a non-unique plane in BlendSection constructor; the loop may be nearly degenerate. We'll attempt "
      "to work around this flaw.");
  auto const* const found =
      std::find_if(curves.begin(), curves.end(), [](GCurve const* curve) { return curve->curveType() == GCT_ARC; });
  if (found == curves.end()) {
    A_WARN(5, "BlendSection constructor could not reset plane for CurveLoop with a non-unique plane.");
    return;
  }
  XYZ x, y;
  static_cast<GArc const*>(*found)->getVecs(x, y, /*normal=*/nullptr, /*centre=*/nullptr);
  // The arc gives just the two directions. No origin is passed, and initPlane reads the origin
  // from this plane afterwards.
  plane->setVecs(x, y, /*normal=*/nullptr, /*origin=*/nullptr);
}

}

BlendSection::BlendSection(CurveLoop const* loop, Trf const* trf) {
  if (!loop) {
    A_WARN(8, "BlendSection::BlendSection: Invalid construction.");
    return;
  }
  loop->getCurveArray(&m_curves);
  m_numCurves = m_curves.size();
  if (m_curves.empty() || m_curves.find(nullptr) >= 0) {
    A_WARN(5, "BlendSection::BlendSection: invalid curve loop.");
    return;
  }
  if (!initPlane(*loop)) return;
  m_pLoop = loop->copy(/*keepTags=*/true);
  if (trf) m_pTrf.reset(new Trf(*trf));
}

// False: the loop can't be used. One that isn't planar can, but gets no plane.
bool BlendSection::initPlane(CurveLoop const& loop) {
  Plane plane;
  bool isNonUnique = false;
  Err const err = loop.getPlane(&plane, /*tols=*/nullptr, &isNonUnique, /*useStrata=*/false);
  // A loop without a plane is still accepted if it has a centroid: m_origin is set and m_pPlane
  // stays null.
  if (err == ERR_NOT_APPLICABLE)
    return !loop.getCentroid(m_origin) || A_FAIL(false, 8, "BlendSection::BlendSection: invalid curve loop.");
  if (err) return A_FAIL(false, 5, "BlendSection::BlendSection: invalid curve loop.");
  if (isNonUnique) takePlaneOfFirstArc(m_curves, &plane);

  XYZ x, y, z;
  plane.getVecs(/*x=*/nullptr, /*y=*/nullptr, z, m_origin);
  m_curves[0]->evaluate(/*normalized=*/true, 0, nullptr, nullptr, nullptr, x);
  if (x.unit()) return A_FAIL(false, 8, "BlendSection::BlendSection: Tangent to curve has length zero.");
  // z is the plane's normal and x the unit tangent at the start of curve 0, so z cross x completes
  // a right-handed frame. It has length zero if the tangent is parallel to the normal.
  vecCross(z, x, y);
  if (y.unit()) return A_FAIL(false, 8, "BlendSection::BlendSection: Vector unexpectedly has length zero.");
  m_pPlane.reset(new Plane(x, y, z, m_origin));
  return true;
}

// The pointer is kept and not the coordinates behind it, while m_origin is a copy. With m_pLoop
// null the section has no curves but one vertex.
BlendSection BlendSection::createPoint(double const* point) {
  BlendSection section;
  section.m_pPoint = point;
  section.m_origin = XYZ(point);
  return section;
}

GCurve const* BlendSection::getCurve(int curve) const {
  return curve >= 0 && curve < m_curves.size() ? m_curves[curve] : nullptr;
}

int BlendSection::getCurveTag(int curve) const { return tagOf(getCurve(curve)); }

Err BlendSection::getVertex(int vertex, double* point) const {
  if (m_pPoint) {
    std::copy_n(m_pPoint, 3, point);
    return ERR_SUCCESS;
  }
  // An open loop of 3 curves has the vertices 0 to 3, and vertex 3 is read as end 1 of curve 2. A
  // closed one stops at 2. Without curves the highest is -1, so no index passes.
  int const numCurves = m_curves.size(), highest = isOpen() ? numCurves : numCurves - 1;
  if (vertex < 0 || vertex > highest) return ERR_BAD_ARGUMENTS;
  bool const isLastEnd = vertex == numCurves;
  GCurve const* const curve = getCurve(isLastEnd ? vertex - 1 : vertex);
  if (!curve) return A_FAIL(ERR_FAILURE, 5, "Null curve");
  curve->getEnd(isLastEnd ? 1 : 0, point);
  return ERR_SUCCESS;
}

Err orientBlendSection(BlendSection* section, double const* direction, bool* flipped) {
  if (flipped) *flipped = false;
  if (section->m_pPoint || !section->m_pLoop || section->isOpen()) return ERR_SUCCESS;
  if (section->m_pLoop->isCCW(direction, TessEpsCntrl(/*type=*/0))) return ERR_SUCCESS;
  if (flipped) *flipped = true;
  section->m_pLoop->flip();
  // The array still holds the curves in their former order, so it must be filled again for
  // getVertex and getCurve to follow the flipped loop.
  section->m_pLoop->getCurveArray(&section->m_curves);
  return ERR_SUCCESS;
}
