// Points against a region, by the polygons of its loops.
#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveJoint.h"
#include "regions/loops/LoopRegion.h"

static char const A_SOURCE[] = "LoopRegion";

void LoopRegion::projectPointToUV(XYZ const& pnt, UV& uv) const { (void)m_plane.projectPntToSurf(pnt, uv); }

static Err appendStretch(Plane const& plane, GCurve const& curve, double const* range, Arr<UV>& polygon) {
  static TessEpsCntrl const FINE_TOLS(1);
  thread_local Arr<double[2]> uvs;
  if (plane.projectCurve(&curve, range, /*dir=*/nullptr, FINE_TOLS, &uvs)) return ERR_FAILURE;
  // The last point is the next stretch's first one.
  for (int i = 0; i < uvs.size() - 1; ++i) polygon.append(UV(uvs[i]));
  return ERR_SUCCESS;
}

// Points at equal steps would cut corners off: they start anew behind each.
static Err appendCurve(Plane const& plane, GCurve const& curve, Arr<UV>& polygon) {
  if (curve.isC3Continuous()) return appendStretch(plane, curve, /*range=*/nullptr, polygon);
  double stretch[2];
  curve.getEndParams(stretch);
  double const end = stretch[1];
  for (double knot = stretch[0]; knot < end;) {
    knot = std::min(curve.getNextKnot(knot), end);
    if (knot < end && !CurveJoint(curve, knot).isCorner()) continue;
    stretch[1] = knot;
    if (Err const err = appendStretch(plane, curve, stretch, polygon)) return err;
    stretch[0] = knot;
  }
  return ERR_SUCCESS;
}

Err LoopRegion::reComputePolygonRegion() const {
  m_polygonRegions.clear();
  if (!isValid()) return ERR_FAILURE;
  m_polygonRegions.resize(m_loops.size());
  int numFilled = 0;
  for (int i = 0; i < m_loops.size(); ++i) {
    CurveLoop const& loop = *m_loops[i];
    if (loop.numCurves() == 0) {
      A_WARN(8, "Empty CurveLoop??");
      continue;
    }
    if (loop.isOpen()) {
      A_WARN(8, "Open CurveLoop in LoopRegion");
      continue;
    }
    Arr<UV>& polygon = m_polygonRegions[numFilled++];
    polygon.reserve(loop.numCurves());
    for (Owner<GCurve> const& curve : loop.getCurves()) {
      if (!curve || curve->isDegenerate(DOUBLE_EPS)) continue;
      if (appendCurve(m_plane, *curve, polygon)) return A_FAIL(ERR_FAILURE, 8, "Failed to project curve");
    }
  }
  return ERR_SUCCESS;
}

Err LoopRegion::pntxyzWithinRegion(XYZ const& pnt, double tol, PntWithinState& state) const {
  state = PNT_OUTSIDE;
  if (!m_polygonRegions.empty() && !isValid()) return ERR_NOT_APPLICABLE;
  if (m_polygonRegions.empty())
    if (Err const err = reComputePolygonRegion()) return err;
  if (m_polygonRegions.empty()) return ERR_FAILURE;

  UV uv;
  projectPointToUV(pnt, uv);
  for (int i = 0; i < m_polygonRegions.size(); ++i) {
    Poly2d const polygon(m_polygonRegions[i]);
    if (pntOnPolygon(uv, polygon, tol)) {
      state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    bool const isHole = i > 0;
    if (pntInsidePolygon(uv, polygon) == isHole) return ERR_SUCCESS;
  }
  state = PNT_INSIDE;
  return ERR_SUCCESS;
}
