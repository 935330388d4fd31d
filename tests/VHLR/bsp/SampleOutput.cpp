/*
 * Measures painted polygons on the page with the shoelace formula.
 */
#include "VHLR/bsp/SampleOutput.h"

#include "VHLR/bsp/FacesVhlr.h"

// Signed: clockwise polygons count as negative and would lower a sum. No points give 0.
double getArea(GPolygonVhlr const& polygon) {
  double doubled = 0;
  for (int i = 0, n = polygon.getNumPoints(); i < n; ++i) {
    double const *p = polygon.getPoint(i), *q = polygon.getPoint((i + 1) % n);
    doubled += p[0] * q[1] - p[1] * q[0];
  }
  return doubled / 2;
}

double RecordingOutput::getVisibleArea(GBspTreeObjVhlr const* face) const {
  double sum = 0;
  for (int i = 0; i < m_polygons.size(); ++i)
    if (!face || m_polygons[i]->getFace() == face) sum += getArea(*m_polygons[i]);
  return sum;
}
