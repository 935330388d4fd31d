// The face that a curve sweeps when it moves along a vector.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

namespace {

// Null, without a warning, for a line that moves along itself.
Owner<Surface> makeSweptPlane(GLine const& line, double const* extrusionVec) {
  XYZ across;
  vecDecompose(extrusionVec, line.getVec(), /*along=*/nullptr, across);
  if (across.unit()) return nullptr;
  XYZ start;
  line.getEnd(0, start);
  return Owner<Surface>(new Plane(line.getVec(), across, start));
}

// Along the curve that it came from, on side 0; the edge at the far end of the sweep runs back.
Err setPntsFromCurve(Edge& edge, GCurve const& curve, bool isReversed, TessEpsCntrl const& tolerances) {
  Arr<double[2]> uvs;
  bool isArc = false;
  if (edge.getFace(0)->getSurface()->projectCurve(&curve, /*range=*/nullptr, /*dir=*/nullptr, tolerances, &uvs,
                                                  /*params=*/nullptr, &isArc)) {
    return A_FAIL(ERR_FAILURE, 5, "projectCurve failed in addExtrudedFace.");
  }
  int const numPnts = uvs.size();
  if (numPnts < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
  Arr<EdgePnt> pnts(numPnts);
  for (int i = 0; i < numPnts; ++i) pnts[isReversed ? numPnts - 1 - i : i].set(0, uvs[i]);
  edge.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge.set3DArc(isArc);
  return ERR_SUCCESS;
}

}

Face* Geometry::addExtrudedFace(GCurve const* profile, double const* extrusionVec, FaceHist const* hist, int edgeKey,
                                bool twoSided) {
  if (!profile || !profile->isBound() || profile->isDegenerate(DOUBLE_EPS) || !extrusionVec ||
      vecIsNull(extrusionVec)) {
    return A_FAIL(nullptr, 5, "Invalid input for addExtrudedFace.");
  }
  Owner<GCurve> const moved = profile->copy();
  if (moved->move(extrusionVec)) return A_FAIL(nullptr, 5, "addExtrudedFace did not create a surface.");

  Owner<Surface> surface;
  bool isFlipped = false;
  if (profile->curveType() == GCT_LINE) {
    auto const* const line = dynamic_cast<GLine const*>(profile);
    if (!line) return A_FAIL(nullptr, 5, "Inconsistency between curveType and downcast.");
    surface = makeSweptPlane(*line, extrusionVec);
    if (!surface) return nullptr;
  } else {
    surface = createRuledSurf_DEPRECATED(profile, moved.get(), /*point1=*/nullptr, /*point2=*/nullptr,
                                         /*envelope=*/false, /*err=*/nullptr, /*type=*/nullptr, &isFlipped);
    if (!surface) return A_FAIL(nullptr, 5, "addExtrudedFace did not create a surface.");
  }

  ElementId const gStyleId = profile->getGStyleId();
  auto* const face = new Face(hist, surface.release(), this, isFlipped);
  face->setGStyleId(gStyleId);
  face->setFlag(GF_TWO_SIDED, twoSided);
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  loop->setGStyleId(gStyleId);

  // Along the profile, over to its moved copy, back along that, and to the start.
  Edge* edges[4];
  for (int i = 0; i < 4; ++i) {
    EdgeHist const edgeHist(CurveProjection, i, edgeKey, -1);
    edges[i] = new Edge(this, edgeKey == -1 ? nullptr : &edgeHist, face, /*face1=*/nullptr, /*flip=*/false,
                        /*is3DArc=*/false);
    edges[i]->setGStyleId(gStyleId);
    loop->append(edges[i], /*updateEnvelopes=*/true);
  }
  if (setPntsFromCurve(*edges[0], *profile, /*isReversed=*/false, m_tessEpsCntrl)) return nullptr;
  if (setPntsFromCurve(*edges[2], *moved, /*isReversed=*/true, m_tessEpsCntrl)) return nullptr;
  for (int i : {1, 3}) {
    if (setTwoEdgePntsFromNeighborsOnFace(edges[i], face, /*swap=*/false, /*add=*/false)) {
      return A_FAIL(nullptr, 5, "setTwoEdgePntsFromNeighborsOnFace failed in addExtrudedFace.");
    }
  }
  face->updateEnvelope(/*updateLoops=*/true);
  return face;
}
