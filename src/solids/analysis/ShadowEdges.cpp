#include "solids/analysis/ShadowEdges.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/edges/ShortEdgeCheck.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

Edge* addShadowEdge(Arr<double[2]> const& uvs, bool isArc, Face* shadowFace, Geometry* geom, EdgeHist const& hist) {
  Arr<EdgePnt> pnts;
  pnts.reserve(uvs.size());
  for (auto const& uv : uvs) pnts.append(EdgePnt(uv, nullptr));
  auto* const edge = new Edge(geom, &hist, shadowFace, /*face1=*/nullptr, /*flip=*/false, isArc);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(isArc);
  checkForShortEdge(edge, geom->getTessEpsCntrl());
  return edge;
}

// The segment that a curve covers when it is seen edge-on, from a direction in its plane.
static Err findEdgeOnView(GCurve const& curve, AffineSpan const& span, XYZ const& direction, GLine* segment) {
  XYZ along;
  vecCross(direction, span[2], along);
  if (along.unit()) return A_FAIL(ERR_FAILURE, 5, "Unexpected degeneracy in computeShadowOfCurve.");
  segment->setOrigin(span.origin());
  double range[2];
  if (segment->changeVec(along) || projectCurveOnLine(&curve, segment, &range[0], &range[1])) return ERR_FAILURE;
  segment->boundCurve(range);
  return ERR_SUCCESS;
}

Err appendShadowOfCurve(GCurve const& curve, XYZ const& direction, Face* shadowFace, Geometry* geom,
                        EdgeHist const& hist, Edge** edge) {
  *edge = nullptr;
  if (curve.curveType() == GCT_LINE) {
    XYZ tangent;
    curve.evaluate(/*normalized=*/true, 0, nullptr, tangent);
    if (vecsAreParallel(tangent, direction)) return ERR_NOT_APPLICABLE;
  }

  AffineSpan span;
  if (curve.findAffineSpan(&span)) return ERR_FAILURE;
  bool isOrthogonal = false, isTangent = false;
  if (span.dimension() < 3 && span.isVecOrthogonalOrTangentToSpan(direction, &isOrthogonal, &isTangent))
    return ERR_FAILURE;
  if (span.dimension() == 0 || (span.dimension() == 1 && isTangent)) return ERR_NOT_APPLICABLE;

  GLine edgeOnView;
  bool const isSeenEdgeOn = span.dimension() == 2 && isTangent;
  if (isSeenEdgeOn && findEdgeOnView(curve, span, direction, &edgeOnView)) return ERR_FAILURE;

  Arr<double[2]> uvs;
  bool isArc = false;
  if (shadowFace->getSurface()->projectCurve(isSeenEdgeOn ? &edgeOnView : &curve, /*range=*/nullptr, direction,
                                             geom->getTessEpsCntrl(), &uvs, /*params=*/nullptr, &isArc))
    return ERR_FAILURE;
  if (uvs.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few edge projection points.");
  *edge = addShadowEdge(uvs, isArc, shadowFace, geom, hist);
  return ERR_SUCCESS;
}
