/*
 * Numbers graph points and orders graph edges and segments by their numbers, so sets and maps of
 * them are walked in order of creation, not of addresses.
 */
#include "booleans/faceBooleans/FbGraphPoint.h"

#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"

static char const A_SOURCE[] = "FaceBooleanOps";

template <class T>
static bool isBefore(T const* a, T const* b) {
  if (!a || !b) return A_FAIL(false, 8, "Trying to insert element with NULL key in container");
  if (a->m_id < 0 || b->m_id < 0) return A_FAIL(false, 8, "Trying to insert element with invalid tag in container");
  return a->m_id < b->m_id;
}

bool CompareFbGraphEdgesById::operator()(FbGraphEdge const* a, FbGraphEdge const* b) const { return isBefore(a, b); }
bool CompareFbEdgeSegmentsById::operator()(FbEdgeSegment const* a, FbEdgeSegment const* b) const {
  return isBefore(a, b);
}

FbGraphPoint::FbGraphPoint(XYZ const& pnt)
    : m_pnt(pnt), m_id(getThreadLocalDataForFaceBooleanOps()->m_nextGraphPointId++) {}

bool FbGraphPoint::isPointFrom(unsigned flags) const {
  if (!flags) return A_FAIL(false, 5, "Nonsense call to FbGraphPoint::isPointFrom()");
  // One common bit is enough: flags 6, an end in operand 0 that is also an intersection, match 2,
  // 4 and 5.
  return (m_flags & flags) != 0;
}
