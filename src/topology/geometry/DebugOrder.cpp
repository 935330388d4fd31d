#include "topology/geometry/DebugOrder.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Geometry";

static int compareNumbers(double const* a, double const* b, int count, double tolerance) {
  for (int i = 0; i < count; ++i) {
    if (b[i] - tolerance > a[i]) return -1;
    if (a[i] > b[i] + tolerance) return 1;
  }
  return 0;
}

int DBG_Vec3dCompare(double const a[3], double const b[3], double tolerance) {
  if (!a || !b) return A_FAIL(0, 8, "Abused by bad arguments");
  return compareNumbers(a, b, 3, tolerance);
}

int DBG_CompareEnvelopesByLocationAndSize::compare(Envelope const& a, Envelope const& b, double tolerance) {
  if (int const order = compareNumbers(a[0], b[0], 2, tolerance)) return order;
  return compareNumbers(UV(a[1]) - UV(a[0]), UV(b[1]) - UV(b[0]), 2, tolerance);
}

int DBG_CompareOutlinesByLocationAndSize::compare(Outline const& a, Outline const& b, double tolerance) {
  if (int const order = compareNumbers(a.m_min, b.m_min, 3, tolerance)) return order;
  return compareNumbers(a.getMaximumPoint() - a.getMinimumPoint(), b.getMaximumPoint() - b.getMinimumPoint(), 3,
                        tolerance);
}

DBG_ConstEdgeLoopIterShiftedByEnvelope::DBG_ConstEdgeLoopIterShiftedByEnvelope(Face const* face, double tolerance) {
  if (!face) {
    A_WARN(8, "Abused by bad arguments");
    return;
  }
  Envelope greatest;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Envelope envelope;
    (void)it.data()->calculateEnvelope(it.data()->getSide(face), &envelope);
    if (m_edges.empty() || DBG_CompareEnvelopesByLocationAndSize::compare(envelope, greatest, tolerance) == 1) {
      m_start = m_edges.size();
      greatest = envelope;
    }
    m_edges.append(it.data());
  }
  m_current = m_start;
}

void DBG_ConstEdgeLoopIterShiftedByEnvelope::increment() {
  if (isDone()) return;
  m_current = (m_current + 1) % m_edges.size();
  if (m_current == m_start) m_current = -1;
}
