#include "faceops/construction/FaceProjections.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

Err projectCrvToUvsOnFace(Face const* face, GCurve const* curve, double const dir[3], TessEpsCntrl const& tolerances,
                          Arr<double[2]>* uvs, Arr<double>* curveParams, bool* isArc) {
  if (!face || !curve) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCrvToUvsOnFace.");
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Face has no surface!");
  return surface->projectCurve(curve, /*range=*/nullptr, dir, tolerances, uvs, curveParams, isArc);
}

namespace {

// Brings parameters from one face to another in the same place: by a map between the surfaces, if there is one, else
// through space.
class ParamTransfer {
 public:
  ParamTransfer(Face const* source, Face const* target, bool sameParametrisation)
      : m_source(source), m_target(target), m_hasMap(sameParametrisation) {
    if (sameParametrisation) return;
    surfacesAreCoincident(target->getSurface(), source->getSurface(), /*pTrf=*/nullptr, &m_hasMap, &m_map);
  }

  Err apply(double const* uv, UV& out) const {
    if (m_hasMap) {
      out = UV(uv);
      return m_map.transformPoint(out);
    }
    XYZ pnt;
    m_source->evaluate(uv, pnt);
    return m_target->projectPntToSurf(pnt, out);
  }

 private:
  Face const *m_source, *m_target;
  bool m_hasMap;
  TrfUV m_map;
};

// In the order in which the edge runs around the source.
Err getPntsForTarget(Edge const& edge, Face const* source, ParamTransfer const& transfer, Arr<EdgePnt>& pnts) {
  int const side = edge.getSide(source);
  pnts.clear();
  for (int i = 0; i < edge.numPnts(); ++i) {
    UV uv;
    if (Err const err = transfer.apply(edge.getEdgePntAlongFaceLoop(source, i)[side], uv)) return err;
    pnts.append(EdgePnt(uv, UV()));
  }
  return ERR_SUCCESS;
}

}

Err projectEdgeLoopsToFace(Face const* source, Face* target, Geometry* geom, bool sameParametrisation,
                           bool takeNeighbourTags, bool copyGraphicsAttribute) {
  ParamTransfer const transfer(source, target, sameParametrisation);
  Arr<EdgePnt> pnts;
  for (EdgeLoop const* loop = source->getFirstLoop(); loop; loop = loop->nextLoop()) {
    EdgeLoop* const newLoop = target->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge const& edge = *it.data();
      if (Err const err = getPntsForTarget(edge, source, transfer, pnts)) return err;

      EdgeHist const hist(CurveProjection, edge.getTag(), -1, -1);
      auto* const newEdge = new Edge(geom, &hist, target, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
      newEdge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
      newEdge->set3DArc(edge.is3DArc());
      if (takeNeighbourTags) takeOverTag(*geom, newEdge, edge.getOtherFaceTag(source));
      if (copyGraphicsAttribute) newEdge->setGStyleId(edge.getGStyleId());
      newLoop->append(newEdge, /*updateEnvelopes=*/true);
    }
  }
  return ERR_SUCCESS;
}
