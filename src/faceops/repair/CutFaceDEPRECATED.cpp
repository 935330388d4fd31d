/*
 * Cuts a face by laying two new edges, one there and one back, into the rings of its boundary. All
 * checks and all reading of neighbours come first, then the old loops are dissolved, the links are
 * set, and loops are put on the resulting rings. Whether this splits a loop, joins two or adds a
 * slit follows from which of the given edges exist and whether they share a loop.
 */
#include "faceops/repair/CutFaceDEPRECATED.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceUtil";

static void link(Edge* before, Edge* after, Face* face) {
  before->setNext(after, face);
  after->setPrev(before, face);
}

static void setPoints(Edge* edge, Arr<double[2]> const& uvs, bool is3DArc) {
  Arr<EdgePnt> pnts;
  // Only the first side gets parameters, since the new edges have the face on side 0 and none on
  // side 1.
  for (double const* uv : uvs) pnts.append(EdgePnt(uv, nullptr));
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(is3DArc);
}

Err cutFaceDEPRECATED(Face* face, Geometry* geom, Edge* edgeFrom, Edge* edgeTo, bool reversed, bool is3DArc,
                      Arr<double[2]>* uvPnts, EdgeHist const* cutHist, EdgeHist const* returnHist, Edge** cutEdge,
                      Edge** returnEdge) {
  if (!face || !geom || (uvPnts && uvPnts->size() < 2)) return ERR_BAD_ARGUMENTS;
  for (Edge const* edge : {edgeFrom, edgeTo})
    if (edge && edge->getSide(face) < 0) return ERR_BAD_ARGUMENTS;
  // The end of edgeFrom is then already the start of edgeTo, so the cut would lead from a point to
  // itself.
  if (edgeFrom && edgeTo && edgeFrom->next(face) == edgeTo) return ERR_BAD_ARGUMENTS;

  EdgeLoop* const loopFrom = edgeFrom ? edgeFrom->getLoop(face) : nullptr;
  EdgeLoop* const loopTo = edgeTo ? edgeTo->getLoop(face) : nullptr;
  Edge* const afterFrom = edgeFrom ? edgeFrom->next(face) : nullptr;
  Edge* const beforeTo = edgeTo ? edgeTo->prev(face) : nullptr;
  if ((edgeFrom && !(loopFrom && afterFrom)) || (edgeTo && !(loopTo && beforeTo)))
    return A_FAIL(ERR_FAILURE, 5, "cutFaceDEPRECATED does not handle open loops.");

  auto* const cut = new Edge(geom, cutHist, face, /*face1=*/nullptr, reversed, is3DArc);
  auto* const back = new Edge(geom, returnHist, face, /*face1=*/nullptr, !reversed, is3DArc);
  if (uvPnts)
    for (Edge* edge : {cut, back}) setPoints(edge, *uvPnts, is3DArc);

  if (loopFrom) loopFrom->removeFromLoop();
  if (loopTo && loopTo != loopFrom) {
    // Joining two loops leaves one ring, so loopTo is deleted. If there is no loopFrom, it is kept
    // and used again below.
    loopTo->removeFromLoop();
    if (loopFrom) face->deleteLoop(loopTo);
  }
  // In a ring A, B, C, D with edgeFrom A and edgeTo D, the links become A, cut, D and B, C, back:
  // two rings. Where a given edge is missing, cut and back are linked to each other at that end.
  link(edgeFrom ? edgeFrom : back, cut, face);
  if (edgeFrom) link(back, afterFrom, face);
  link(cut, edgeTo ? edgeTo : back, face);
  if (edgeTo) link(beforeTo, back, face);

  auto const addLoop = [face] { return face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false); };
  if (cut->insertLoop(loopFrom ? loopFrom : loopTo ? loopTo : addLoop())) return ERR_FAILURE;
  // Only a cut within one loop leaves back in a ring of its own. Otherwise it stands in the ring
  // of cut, which has its loop already.
  if (loopFrom && loopFrom == loopTo && back->insertLoop(addLoop())) return ERR_FAILURE;
  if (cutEdge) *cutEdge = cut;
  if (returnEdge) *returnEdge = back;
  return ERR_SUCCESS;
}
