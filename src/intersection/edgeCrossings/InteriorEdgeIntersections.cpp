#include "intersection/edgeCrossings/InteriorEdgeIntersections.h"

#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "pictor/curves/Tolerances.h"
#include "topology/DebugDraw.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "EdgeUtils";

Err findInteriorEdgeIntersections(Arr<Edge const*> const* edges, TessEpsCntrl const& tols, PntsOnConstEdges* pnts,
                                  crs::Map<Edge const*, Envelope>* envelopes, bool oldRules) {
  if (pnts) pnts->clear();
  if (!edges || !pnts) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findInteriorEdgeIntersections.");

  int const numEdges = edges->size();
  std::vector<Envelope const*> boxes;
  for (int i = 0; envelopes && i < numEdges; ++i) boxes.push_back(&(*envelopes)[(*edges)[i]]);
  std::vector<EdgeDataCache> caches(numEdges);
  Arr<ConstEdgeIntPnt> crossings;
  Arr<EdgeOverlap> overlaps;
  for (int i = 0; i < numEdges; ++i) {
    for (int j = i + 1; j < numEdges; ++j) {
      if (envelopes && !boxes[i]->intersect(*boxes[j], DOUBLE_EPS, false)) continue;
      Edge const *const edge1 = (*edges)[i], *const edge2 = (*edges)[j];
      if (intersectEdges(edge1, edge2, tols, &crossings, &overlaps, oldRules, &caches[i], &caches[j]) ||
          appendEdgeIntPoints(edge1, edge2, &crossings, &overlaps, &tols, pnts)) {
        return ERR_FAILURE;
      }
    }
  }
  return cleanEdgeIntPntList(&tols, pnts) ? ERR_FAILURE : ERR_SUCCESS;
}

Err appendEdgeIntPoints(Edge const* edge1, Edge const* edge2, Arr<ConstEdgeIntPnt> const* crossings,
                        Arr<EdgeOverlap> const* overlaps, TessEpsCntrl const* tols, PntsOnConstEdges* pnts) {
  if (!edge1 || !edge2 || !crossings || !overlaps || !tols || !pnts)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for appendEdgeIntPoints.");
  double const tol = tols->getVertexEps();
  Edge const* const edges[2] = {edge1, edge2};
  auto const appendIfInside = [&](PntOnConstEdge const& pnt) {
    if (isEndpointOfEdge(pnt.m_edgeParam, pnt.m_pEdge, tol) == NOT_AN_ENDPOINT) (*pnts)[pnt.m_pEdge].append(pnt);
  };
  for (ConstEdgeIntPnt const& crossing : *crossings) {
    if (crossing.m_pnts[0].m_pEdge != edge1 || crossing.m_pnts[1].m_pEdge != edge2) return ERR_FAILURE;
    for (PntOnConstEdge const& pnt : crossing.m_pnts) appendIfInside(pnt);
  }
  for (EdgeOverlap const& overlap : *overlaps)
    for (int edge : {0, 1})
      for (int end : {0, 1})
        appendIfInside({edges[edge], overlap.m_edgeParams[edge][end], overlap.m_edgePnts[edge][end]});
  return ERR_SUCCESS;
}

namespace {

// Of sorted points that follow each other within the tolerance, the first stays.
Err removeRepeatedPnts(double tol, Arr<PntOnConstEdge>* pnts) {
  int numKept = 0;
  XYZ last;
  for (PntOnConstEdge const& pnt : *pnts) {
    XYZ xyz;
    if (pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr)) return ERR_FAILURE;
    if (numKept > 0 && vecDist(xyz, last) <= tol) continue;
    (*pnts)[numKept++] = pnt;
    last = xyz;
  }
  pnts->resize(numKept);
  return ERR_SUCCESS;
}

}

Err cleanEdgeIntPntList(TessEpsCntrl const* tols, PntsOnConstEdges* pnts) {
  if (!tols || !pnts) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for cleanEdgeIntPntList.");
  for (auto& [edge, pntsOnEdge] : *pnts) {
    if (!edge) return ERR_FAILURE;
    if (pntsOnEdge.empty()) A_WARN(5, "Unexpectedly empty PntOnEdge array.");
    std::stable_sort(pntsOnEdge.begin(), pntsOnEdge.end());
    if (pntsOnEdge.size() > 1 && removeRepeatedPnts(tols->getVertexEps(), &pntsOnEdge)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

void dbgDrawPntOnEdge(PntOnEdge const& pnt) {
  XYZ xyz;
  if (pnt.m_pEdge && !pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr)) dbgDrawPoint(xyz);
}
