#include "solids/revolve/CapEdges.h"

#include "curves/loops/CurveLoop.h"
#include "solids/revolve/RevolvedProfile.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

// By place: curves without tags of their own would share one entry in a map.
bool pairCapEdges(OwnerArr<CurveLoop> const& loops, Face* startCap, Face* endCap, Arr<Arr<CapEdges>>* pairs) {
  EdgeLoop* startLoop = startCap->getFirstLoop();
  EdgeLoop* endLoop = endCap->getFirstLoop();
  for (int i = 0; i < loops.size(); ++i) {
    if (!startLoop || !endLoop) return false;
    Arr<CapEdges>& pairsOfLoop = pairs->extend();
    EdgeLoopIter start(startLoop), end(endLoop);
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      if (start.isDone() || end.isDone()) return false;
      pairsOfLoop.append({curve.get(), start.data(), end.data()});
      start.increment();
      end.increment();
    }
    startLoop = startLoop->nextLoop();
    endLoop = endLoop->nextLoop();
  }
  return true;
}

void joinCapEdgesOnAxis(Geometry* geom, Edge* startEdge, Face* endCap, Edge* endEdge) {
  Arr<EdgePnt> pnts;
  startEdge->getEdgePnts(&pnts);
  for (EdgePnt& pnt : pnts) pnt.set(1, pnt[0]);
  joinCapEdgesOnAxis(geom, startEdge, endCap, endEdge, pnts);
}

void joinCapEdgesOnAxis(Geometry* geom, Edge* startEdge, Face* endCap, Edge* endEdge, Arr<EdgePnt> const& pnts) {
  replaceEdgePnts(*startEdge, pnts);
  startEdge->setFace(1, endCap);
  startEdge->insertAfter(endEdge->prev(endCap), endCap, /*updateEnvelopes=*/true);
  endEdge->removeFromLoop(endCap, /*updateFaceEnvelope=*/false);
  geom->removeEdge(endEdge);
}

bool writeImage(Edge* edge, int side, Arr<UV> const& image) {
  if (image.size() != edge->numPnts()) return false;
  edge->notifyWatcherBeforeChange();
  for (int i = 0; i < image.size(); ++i) edge->getPnt(i).set(side, image[i]);
  return true;
}
