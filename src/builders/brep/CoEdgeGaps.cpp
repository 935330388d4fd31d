// Where a gap between two consecutive co-edges comes from: the caller's curves, or only the builder's points.
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BRepBuilder";

// Where the edge's own curve starts (end 0) or ends (end 1) as the loop runs.
static XYZ getCurveEndAlongLoop(GCurve const& curve, Edge const* edge, int side, int end) {
  XYZ ends[2];
  curve.getEnds(ends[0], ends[1]);
  return ends[edgeRunsWithLoop(edge, side) ? end : 1 - end];
}

void BRepBuilder::dbgCheckEdgeGap(Edge const* prevEdge, Edge const* edge, Face const* face) const {
  if (!prevEdge || !edge || !face) return A_WARN(8, "Invalid input for BRepBuilder::dbgCheckEdgeGap.");
  BRepBuilderGeometryId const prevId = m_idCorrespondence.find(prevEdge), id = m_idCorrespondence.find(edge);
  if (prevId == BRepBuilderGeometryId() || id == BRepBuilderGeometryId())
    return A_WARN(8, "BRepBuilder::dbgCheckEdgeGap could not find an edge's id in its internal map.");
  BRepBuilderEdgeGeometry const* const prevGeom = getBRepBuilderEdgeGeom_(prevId);
  BRepBuilderEdgeGeometry const* const geom = getBRepBuilderEdgeGeom_(id);
  if (!prevGeom || !geom || !prevGeom->getGCurve() || !geom->getGCurve())
    return A_WARN(8, "Null BRepBuilderEdgeGeometry in BRepBuilder::dbgCheckEdgeGap.");
  int const prevSide = getSideOfFace(prevEdge, face), side = getSideOfFace(edge, face);
  if (prevSide < 0 || side < 0) return A_WARN(8, "Invalid input for BRepBuilder::dbgCheckEdgeGap.");

  double const tol = m_tessEpsCntrl.getVertexEps();
  XYZ const prevEnd = getCurveEndAlongLoop(*prevGeom->getGCurve(), prevEdge, prevSide, /*end=*/1);
  XYZ const start = getCurveEndAlongLoop(*geom->getGCurve(), edge, side, /*end=*/0);
  if ((prevEnd - start).length() <= tol)
    A_WARN(8, "Gap between two consecutive edges, but not between their input edge-curves.");
  else
    A_WARN(8, "Gap between input edge-curves for two consecutive edges.");

  auto const prevCurve = m_coEdgeUVCurveMap.find({prevEdge, prevSide}), curve = m_coEdgeUVCurveMap.find({edge, side});
  if (prevCurve == m_coEdgeUVCurveMap.end() || curve == m_coEdgeUVCurveMap.end() || !prevCurve->second ||
      !curve->second)
    return;
  UV prevUV, uv;
  prevCurve->second->evaluate(/*normalized=*/true, 1.0, &prevUV);
  curve->second->evaluate(/*normalized=*/true, 0.0, &uv);
  XYZ prevPnt, pnt;
  face->evaluate(prevUV, prevPnt);
  face->evaluate(uv, pnt);
  if ((prevPnt - pnt).length() <= tol)
    A_WARN(
        8,
        "Gap between two consecutive edges, but not between their input co-edge-curves when evaluated in 3D. This may "
        "be because twoEdgesMeetOnFace also considers the uv-distance.");
  else
    A_WARN(8, "Gap between input co-edge-curves for two consecutive edges.");
}
