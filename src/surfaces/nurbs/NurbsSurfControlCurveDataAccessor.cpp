/*
 * Presents one row or column of a surface's control points as the data of a curve. The getters
 * read the surface's arrays on each call, using the direction and index set last, so one accessor
 * can serve many curves in turn. The inherited constructCurve makes a curve of its own from the
 * current choice.
 */
#include "surfaces/nurbs/NurbsSurfControlCurveDataAccessor.h"

#include "basalt/diagnostics/Reports.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "TempImportNurbsSurf";

Err NurbsSurfControlCurveDataAccessor::setControlCurve(int direction, int index) {
  // Curves in one direction are counted by the control points in the other: with 4 points in u and
  // 6 in v, direction 0 allows indices 0 to 5. After a failure the earlier choice stays in force.
  if ((direction != 0 && direction != 1) || index < 0 || index >= m_surface->getNumControlPoints(1 - direction))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for NurbsSurfControlCurveDataAccessor::setControlCurve.");
  m_direction = direction;
  m_index = index;
  return ERR_SUCCESS;
}

bool NurbsSurfControlCurveDataAccessor::isRational() const { return m_surface->m_isRational; }
int NurbsSurfControlCurveDataAccessor::getDegree() const { return m_surface->m_degrees[m_direction]; }
int NurbsSurfControlCurveDataAccessor::getNumKnots() const { return m_surface->m_knots[m_direction].size(); }
int NurbsSurfControlCurveDataAccessor::getNumControlPoints() const {
  return m_surface->getNumControlPoints(m_direction);
}

// The reference points into the surface's own array. An index out of range warns and yields the
// first point of the curve.
WPoint const& NurbsSurfControlCurveDataAccessor::getCtrlPoint(int i) const {
  if (i < 0 || i >= getNumControlPoints()) {
    A_WARN(8, "Invalid input for NurbsSurfControlCurveDataAccessor::getCtrlPoint.");
    i = 0;
  }
  int const u = m_direction == 0 ? i : m_index, v = m_direction == 0 ? m_index : i;
  // Points are stored with v fastest: with 6 points in v, u = 2 and v = 3 give element 15.
  return m_surface->m_controlPoints[u * m_surface->getNumControlPoints(1) + v];
}

double NurbsSurfControlCurveDataAccessor::getKnot(int i) const {
  if (i < 0 || i >= getNumKnots()) {
    A_WARN(8, "Invalid input for NurbsSurfControlCurveDataAccessor::getKnot.");
    i = 0;
  }
  return m_surface->m_knots[m_direction][i];
}

Owner<NurbsSurfControlCurveDataAccessor> TempImportNurbsSurf::createControlCurveAccessor(int direction,
                                                                                         int index) const {
  if ((direction != 0 && direction != 1) || index < 0 || index >= getNumControlPoints(1 - direction))
    return A_FAIL(nullptr, 8, "Invalid input for TempImportNurbsSurf::createControlCurveAccessor.");
  // The arguments have passed the same test that setControlCurve makes, so its result can be
  // ignored.
  Owner<NurbsSurfControlCurveDataAccessor> accessor(new NurbsSurfControlCurveDataAccessor(*this));
  (void)accessor->setControlCurve(direction, index);
  return accessor;
}

Err TempImportNurbsSurf::debugDrawControlCurves() const {
  if (isEmpty()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TempImportNurbsSurf::debugDrawControlCurves.");
  NurbsSurfControlCurveDataAccessor accessor(*this);
  // Direction 0 draws the curves that run in u, one for each place in v, then direction 1 those in
  // v. A curve that can't be made only warns, and the rest are still drawn.
  for (int direction = 0; direction < 2; ++direction)
    for (int i = 0; i < getNumControlPoints(1 - direction); ++i) {
      (void)accessor.setControlCurve(direction, i);
      if (Owner<GNurbSpline> const curve = accessor.constructCurve())
        dbgDrawGNode(curve.get());
      else
        A_WARN(8, "Failed to create a control curve.");
    }
  return ERR_SUCCESS;
}
