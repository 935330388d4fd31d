/*
 * Cuts a curve with a solid and hands out the resulting pieces, each with its parameter range on
 * the whole curve. The pieces and their ranges lie in two arrays, where equal indices belong
 * together. The enumerator holds only a raw pointer to the intersection and an index that starts
 * before the first piece, so moveNext must come before getCurrent_.
 */
#include "solids/analysis/SolidCurveIntersection.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "solids/SolidUtils.h"
#include "topology/geometry/CutCurveWithGeometry.h"

static char const A_SOURCE[] = "SolidUtils";

Owner<SolidCurveIntersection> SolidUtils::intersectSolidWithCurve_(Geometry const* solid, GCurve const* curve,
                                                                   SolidCurveIntersectionOptions const* options) {
  // Null options mean the defaults, which ask for the segments inside.
  SolidCurveIntersectionMode::Enum const resultType =
      (options ? *options : SolidCurveIntersectionOptions()).getResultType();
  OwnerArr<GCurve> pieces;
  Arr<double[2]> ranges;
  bool isCut = false;
  if (cutGCurveWithGeometry(curve, solid, &pieces, &ranges, &isCut,
                            /*keepOutside=*/resultType != SolidCurveIntersectionMode::CurveSegmentsInside,
                            /*outwardNormals=*/true))
    throw InternalException(getImplementationId(A_SOURCE), "Error from cutGCurveWithGeometry");

  Arr<CurveExtents> extents;
  extents.reserve(ranges.size());
  for (double const(&range)[2] : ranges) {
    CurveExtents& added = extents.extend();
    added.setStartParameter(range[0]);
    added.setEndParameter(range[1]);
  }
  return Owner<SolidCurveIntersection>(new SolidCurveIntersection(resultType, pieces, extents));
}

void SolidCurveIntersection::constructor_(OwnerArr<GCurve>& curves, Arr<CurveExtents>& curveExtents) {
  if (curves.size() != curveExtents.size())
    A_WARN(8, "SolidCurveIntersection must have matching size for curves and curveExtents");
  // Swapping takes the content over without copying a curve; the caller's arrays get what the
  // members held before.
  m_curveSegments.swap(curves);
  m_curveSegmentExtents.swap(curveExtents);
  // The creator's own. Without it the last RefPtr would delete an object that an Owner still holds.
  addRef();
}

SolidCurveIntersection::~SolidCurveIntersection() = default;

bool SolidCurveIntersectionEnumerator::moveNext() {
  // With two pieces the index goes from -1 to 0, 1 and then 2, where isDone() ends the walk. With
  // none, the first call already gives false.
  ++m_index;
  return !isDone();
}

bool SolidCurveIntersectionEnumerator::isDone() const {
  return m_index >= m_pSolidCurveIntersection->getSegmentCount();
}

Owner<GCurve> SolidCurveIntersectionEnumerator::getCurrent_() const {
  // setIndex() takes any number, so both ends are checked before the index is used.
  if (isDone())
    throw InvalidOperationException(getImplementationId(A_SOURCE), "There are no more curves in the iterator.");
  if (m_index < 0) throw InvalidOperationException(getImplementationId(A_SOURCE), "Iteration has not started.");
  return m_pSolidCurveIntersection->getCurveSegment(m_index);
}

RefPtr<SolidCurveIntersection> SolidCurveIntersectionEnumerator::getSolidCurveIntersection() const {
  return m_pSolidCurveIntersection;
}
