#include "solids/helix/HelixMotion.h"

#include <algorithm>

#include "curves/loops/CurveLoop.h"

Err HelixMotion::findPlacement(double angle, Trf* placement) const {
  if (Err const err = placement->setToRotationAtPoint(angle, m_frame.m_z, m_frame.m_origin)) return err;
  vecAdd(placement->t, m_rise * angle * m_frame.m_z, placement->t);
  return ERR_SUCCESS;
}

double getHelixRadiusAtStartOrEndOfCurve(GCurve const& curve, HelixMotion const& motion, int end) {
  XYZ pnt;
  curve.getEnd(end, pnt);
  return motion.getRadius(pnt);
}

double getMaxHelixProfileRadius(OwnerArr<CurveLoop> const& loops, HelixMotion const& motion) {
  double radius = 0;
  for (int i = 0; i < loops.size(); ++i) {
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      if (curve->curveType() != GCT_LINE) continue;
      for (int end : {0, 1}) radius = std::max(radius, getHelixRadiusAtStartOrEndOfCurve(*curve, motion, end));
    }
  }
  return radius;
}
