/*
 * Prepares the trapezoid table for an attempt and ends that attempt with TriangulationFailed on a
 * bad size or index.
 */
#include "Triangulation/trapezoids/TrapTable.h"

#include "Triangulation/trapezoids/TriangulationFailed.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Triangulation\\SeidelTriangulation";

void TrapTable::resize(int capacity) {
  if (capacity < 0) {
    A_WARN(5, "Invalid input for TrapTable::resize.");
    throw TriangulationFailed();
  }
  m_traps.clear();
  m_traps.reserve(capacity);
  // Takes up index 0, which names no trapezoid.
  m_traps.extend();
}

void TrapTable::stopForIndex() {
  A_WARN(5, "Invalid array index for TrapTable.");
  throw TriangulationFailed();
}
