/*
 * Brings the points, tag and arc flag of an edge, or of a curve projected onto a face, into one
 * common form, and builds edges of a geometry from that form. Both sources fill the same struct,
 * so the building step needn't know where the points came from. Linking a new edge is a separate
 * step, done with setAllLinks.
 */
#include "intersection/faceSplitting/PreEdge.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/FaceProjections.h"
#include "history/FaceHist.h"
#include "pictor/curves/GCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

void PreEdge::setEdgePnts(Edge const* edge) {
  if (!edge) return A_WARN(8, "Bad input to PreEdge::setEdgePnts.");
  edge->getEdgePnts(&m_edgePnts);
}

void PreEdgeFromEdge(Edge const* edge, PreEdge* out) {
  if (!edge || !out) return A_WARN(8, "Bad input to PreEdgeFromEdge.");
  out->m_is3DArc = edge->is3DArc();
  out->m_tag = edge->getTag();
  out->setEdgePnts(edge);
}

Err makePreEdgeFromCurve(GCurve const* curve, Face const* face, TessEpsCntrl const& tols, PreEdge* out) {
  if (!curve || !face || !out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to makePreEdgeFromCurve.");
  Arr<double[2]> uvs;
  bool isArc = false;
  // Nothing is written to out before the projection has succeeded, so a failure leaves its former
  // contents.
  if (projectCrvToUvsOnFace(face, curve, /*dir=*/nullptr, tols, &uvs, /*curveParams=*/nullptr, &isArc)) {
    return ERR_FAILURE;
  }
  out->m_is3DArc = isArc;
  out->m_tag = curve->getTag();
  out->m_edgePnts.clear();
  out->m_edgePnts.reserve(uvs.size());
  for (auto const& uv : uvs) out->m_edgePnts.append(EdgePnt(uv, nullptr));
  return ERR_SUCCESS;
}

Edge* makeEdgeFromPreEdge(PreEdge const* preEdge, Face* face, bool oneSided, bool reversed, Geometry* geom,
                          EdgeHist const* hist) {
  if (!face) return A_FAIL(nullptr, 5, "Bad input to makeEdgeFromPreEdge.");
  auto* const edge = new Edge(geom, hist, face, oneSided ? nullptr : face, reversed, /*is3DArc=*/false);
  for (EdgePnt pnt : preEdge->m_edgePnts) {
    // The loop works on a copy, so the pre-edge keeps its own side 1. The edge gets the parameters
    // of side 0 twice because the same face is on both sides.
    if (!oneSided) pnt.set(1, pnt[0]);
    if (edge->addEdgePnt(pnt, /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false)) return nullptr;
  }
  edge->set3DArc(preEdge->m_is3DArc);
  return edge;
}

void setAllLinks(Edge* edge, Edge* node) {
  for (int side : {0, 1}) {
    edge->setPrev(node, side);
    edge->setNext(node, side);
  }
}
