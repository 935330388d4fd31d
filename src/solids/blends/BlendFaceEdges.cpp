/*
 * Gives a blend's face an edge along a row of uv points, by joining the neighbour's edge or by
 * making a new one. Either way the points are gathered in a local array and stored in the edge at
 * the end.
 */
#include "solids/blends/BlendFaceEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "CreateBlend";

static Err shareEdge(Edge& edge, Face* face, Arr<UV> const& uvs, Arr<EdgePnt>* pnts) {
  // Each point of a shared edge carries a uv for both faces, so the counts must agree.
  if (edge.numPnts() != uvs.size()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent EdgePnt counts.");
  if (!edge.getFace(0) && !edge.getFace(1)) return A_FAIL(ERR_FAILURE, 5, "Input edge has no faces.");
  int const side = edge.getFace(0) ? 1 : 0;
  edge.setFace(side, face);
  edge.getEdgePnts(pnts);
  // Fills in this face's side; the neighbour's uvs stay as they were read.
  for (int i = 0; i < uvs.size(); ++i) (*pnts)[i].set(side, uvs[i]);
  return ERR_SUCCESS;
}

Err provideBlendFaceEdge(Geometry* geom, Face* face, Arr<UV> const& uvs, EdgeHist const* hist, bool flip, bool isArc,
                         Edge** edge) {
  if (uvs.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few uv parameters.");
  Arr<EdgePnt> pnts;
  if (*edge) {
    if (Err const err = shareEdge(**edge, face, uvs, &pnts)) return err;
  } else {
    *edge = new Edge(geom, hist, face, /*face1=*/nullptr, flip, isArc);
    for (UV const& uv : uvs) pnts.append(EdgePnt(uv, /*uv1=*/nullptr));
  }
  (*edge)->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  (*edge)->set3DArc(isArc);
  return ERR_SUCCESS;
}
