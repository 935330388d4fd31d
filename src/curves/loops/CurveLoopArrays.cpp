#include "curves/loops/CurveLoopArrays.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "CurveLoopUtils";

OwnerArr<CurveLoop> copyCurveLoops(OwnerArr<CurveLoop> const& loops, bool keepTags) {
  OwnerArr<CurveLoop> copies;
  copies.reserve(loops.size());
  for (int i = 0; i < loops.size(); ++i) {
    if (loops[i])
      copies.append(loops[i]->copy(keepTags));
    else
      A_WARN(8, "Invalid input for copyCurveLoops() method. NULL curve loop passed in array to copy.");
  }
  return copies;
}

Err transformCurveLoops(Trf const& trf, OwnerArr<CurveLoop>* loops) {
  for (int i = 0; i < loops->size(); ++i)
    if ((*loops)[i] && (*loops)[i]->transformImpl(trf)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err convertEdgeLoopToCurveLoop(EdgeLoop const* edgeLoop, CurveLoop* out) {
  if (!edgeLoop || !out || out->numCurves()) return ERR_FAILURE;
  for (GEdge const* edge : LoopEdges(*edgeLoop)) {
    Owner<GCurve> curve = static_cast<Edge const*>(edge)->convertToCrv(edgeLoop->getFace(), /*simpleCurvesOnly=*/false,
                                                                       /*tightFitTol=*/true, /*orientAlongEdge=*/false,
                                                                       /*noLineOrArcFit=*/false);
    if (!curve) return ERR_FAILURE;
    curve->setTag(edge->getTag());
    out->appendOwned(std::move(curve));
  }
  return out->flipCurvesToMakeContinuous(false) ? ERR_FAILURE : ERR_SUCCESS;
}
