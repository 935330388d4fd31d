#include "geomops/offset/SurfaceAlongEdge.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SurfaceMaker";

SurfaceMakerAlongEdgeOptions::SurfaceMakerAlongEdgeOptions(SurfaceMakerType type, double bottomOffset, double topOffset)
    : m_type(type), m_bottomOffset(bottomOffset), m_topOffset(topOffset) {}

SurfaceMakerAlongEdgeOptions& SurfaceMakerAlongEdgeOptions::setPlaneNormal(XYZ const& normal) {
  m_planeNormal = normal;
  return *this;
}

SurfaceMakerAlongEdgeOptions& SurfaceMakerAlongEdgeOptions::setProjNormalTolerance(double tol) {
  if (tol > 0) {
    m_projNormalTolerance = tol;
  } else {
    A_WARN(8, "Invalid tolerance.");
  }
  return *this;
}

Owner<SMAlongEdge> SurfaceMakerAlongEdgeOptions::getSurfaceMakerForEdge(Edge const& edge, Face const& face) const {
  if (!(std::fabs(m_topOffset - m_bottomOffset) > DOUBLE_EPS)) {
    return A_FAIL(nullptr, 8, "Zero offset is not supported");
  }
  int const faceIdx = edge.getSide(&face);
  if (faceIdx < 0) return A_FAIL(nullptr, 8, "Invalid arguments");
  switch (m_type) {
    case SM_ProjNormal:
      if (m_planeNormal.isZero()) return A_FAIL(nullptr, 8, "Must provide planeNormal for SM_ProjNormal type");
      return Owner<SMAlongEdge>(
          new SMAlongEdgeProjNormal(edge, faceIdx, m_planeNormal, m_bottomOffset, m_topOffset, m_projNormalTolerance));
    case SM_Normal:
      return Owner<SMAlongEdge>(new SMAlongEdgeNormal(edge, faceIdx, m_bottomOffset, m_topOffset));
  }
  return A_FAIL(nullptr, 8, "Not implemented SurfaceMaker type");
}

Owner<Surface> makeSurfaceAlongEdge(Edge const& edge, Face const& face, SurfaceMakerAlongEdgeOptions const& options,
                                    UV (*corners)[2]) {
  Owner<SMAlongEdge> const maker = options.getSurfaceMakerForEdge(edge, face);
  return maker ? maker->makeSurface(corners) : A_FAIL(nullptr, 8, "Failed to create SurfaceMaker");
}

Owner<Surface> SMAlongEdge::makeSurface(UV (*corners)[2]) {
  Owner<GCurve> const edgeCurve =
      m_pEdge->convertToCrv(m_pEdge->getFace(m_faceIdx), /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                            /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
  if (!edgeCurve) return nullptr;
  XYZ ends[2][2];
  Owner<GCurve> const bottom = makeBottomCurve(edgeCurve.get(), ends[0]);
  Owner<GCurve> const top = bottom ? makeTopCurve(edgeCurve.get(), ends[1]) : nullptr;
  if (!top) return nullptr;

  Owner<Surface> surface = createRuledSurf_DEPRECATED(bottom.get(), top.get(), /*point1=*/nullptr, /*point2=*/nullptr,
                                                      /*envelope=*/false);
  if (!surface || !corners) return surface;
  // The ends of an arc may come out a period apart, but lie in one period with its middle.
  XYZ middle;
  UV middleUV;
  bottom->evaluate(/*normalized=*/true, 0.5, middle);
  bool const hasMiddle = !surface->projectPntToSurf(middle, middleUV);
  for (int row : {0, 1}) {
    for (int end : {0, 1}) {
      if (surface->projectPntToSurf(ends[row][end], corners[row][end])) return nullptr;
      if (hasMiddle) moveUVBeside(*surface, middleUV, corners[row][end]);
    }
  }
  return surface;
}
