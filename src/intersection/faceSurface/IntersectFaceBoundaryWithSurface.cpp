#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/faceSurface/BoundaryPntArrays.h"
#include "intersection/faceSurface/FindBoundaryEPVs.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "IntersectFaceWithSurface";

namespace {

Err intersectBoundaryEdge(Edge* edge, Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                          bool omitTouchingPnts, BoundaryPntArrays& pnts, crs::Set<Edge const*>& coincEdges) {
  CompareSetResult const result = intersectEdgeWithSurface(edge, &surface, &tols, &pnts.m_edgeParams, &pnts.m_edgePnts,
                                                           &pnts.m_surfUVs, /*append=*/true, omitTouchingPnts);
  if (result == CSR_DISJOINT) return ERR_SUCCESS;
  if (result == CSR_WHOLE_A) {
    coincEdges.insert(edge);
    if (findIsolatedTangenciesInsideCoincEdge(edge, &face, &surface, tols, &pnts.m_edgeParams, &pnts.m_edgePnts,
                                              &pnts.m_surfUVs, /*append=*/true)) {
      return ERR_FAILURE;
    }
  } else if (result != CSR_POINTS) {
    return A_FAIL(ERR_FAILURE, 5, "Error or unexpected result from intersectEdgeWithSurface.");
  } else if (pnts.m_edgeParams.size() == pnts.size()) {
    return A_FAIL(ERR_FAILURE, 5, "intersectEdgeWithSurface returned CS_OVERLAP but no points were added to output.");
  }
  if (getSideOfFace(edge, &face) < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency: edge is not on input face.");

  while (pnts.size() < pnts.m_edgeParams.size()) {
    XYZ xyz;
    if (edge->evalxyz(pnts.m_edgeParams[pnts.size()], xyz, nullptr, nullptr)) return ERR_FAILURE;
    pnts.m_edges.append(edge);
    pnts.m_xyzPnts.append(xyz);
  }
  return ERR_SUCCESS;
}

// Whether the boundary leads from the end of one edge to the start of the other without leaving the point.
bool endsWhereOtherStarts(Edge const* edge, Edge const* other, Face const& face, XYZ const& pnt, double vertexEps) {
  Edge const* const first = edge;
  do {
    XYZ end;
    if (edge->evalxyz(1, &face, end, nullptr, nullptr) || vecDist(end, pnt) > vertexEps) return false;
    edge = edge->next(&face);
    if (edge == other) return true;
  } while (edge && edge != first);
  return false;
}

// Loops that touch, and a loop that touches itself, have several corners at one point. Each opens to another part of the face.
bool areAtOneCorner(Edge const* a, Edge const* b, Face const& face, XYZ const& pnt, double vertexEps) {
  auto const isSeam = [](Edge const* edge) { return edge->getFace(0) == edge->getFace(1); };
  return a == b || isSeam(a) || isSeam(b) || endsWhereOtherStarts(a, b, face, pnt, vertexEps) ||
         endsWhereOtherStarts(b, a, face, pnt, vertexEps);
}

// A vertex is found on both of its edges. The first one stays.
void removeRepeatedPnts(Face const& face, BoundaryPntArrays& pnts, double vertexEps) {
  for (int i = 1; i < pnts.size(); ++i) {
    for (int j = 0; j < i; ++j) {
      XYZ const pnt = pnts.m_xyzPnts[i];
      if (vecDist(pnt, pnts.m_xyzPnts[j]) > vertexEps ||
          !areAtOneCorner(pnts.m_edges[i], pnts.m_edges[j], face, pnt, vertexEps))
        continue;
      pnts.remove(i--);
      break;
    }
  }
}

}

Err intersectFaceBoundaryWithSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                     Arr<Edge*>* edges, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                     Arr<double[2]>* surfUVs, Arr<double[3]>* xyzPnts,
                                     crs::Set<Edge const*>* coincEdges, bool omitTouchingPnts, Arr<EdgePntVec>* dirs) {
  if (!edges || !edgeParams || !edgePnts || !surfUVs || !xyzPnts || !coincEdges)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input pointers");
  BoundaryPntArrays pnts{*edges, *edgeParams, *edgePnts, *surfUVs, *xyzPnts};
  pnts.clear();
  coincEdges->clear();
  for (EdgeLoopIter it(&face); !it.isDone(); it.increment())
    if (Err const err = intersectBoundaryEdge(it.data(), face, surface, tols, omitTouchingPnts, pnts, *coincEdges))
      return err;
  if (!pnts.haveOneSize())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistent array sizes; duplicate intersection check will be omitted.");
  if (pnts.size() == 0) return ERR_SUCCESS;
  removeRepeatedPnts(face, pnts, tols.getVertexEps());
  if (!dirs) return ERR_SUCCESS;

  Arr<double[3]> spaceDirs;
  Arr<int> entryKinds;
  bool noDirection;
  return findBoundaryEPVs(face, surface, tols, /*options=*/nullptr, edges, edgeParams, edgePnts, surfUVs, xyzPnts,
                          *coincEdges, dirs, &spaceDirs, &entryKinds, &noDirection)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
