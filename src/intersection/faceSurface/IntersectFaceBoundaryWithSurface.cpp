/*
 * Collects the points where the edges of a face meet a surface, in parallel arrays that belong to
 * the caller. Each edge first adds its parameters and its points on face and surface; edges and
 * points in space are then filled in up to the same length, so the arrays differ in size only
 * while one edge is handled. Points closer together than the vertex tolerance are merged once the
 * whole boundary is done. If directions are asked for, findBoundaryEPVs finally rewrites the
 * arrays to one entry a direction.
 */
#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeSides.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/faceSurface/BoundaryPntArrays.h"
#include "intersection/faceSurface/FindBoundaryEPVs.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// Those that the intersection keeps between the ends of an edge.
void removeTouches(Edge const& edge, Surface const& surface, TessEpsCntrl const& tols, int first,
                   BoundaryPntArrays& pnts) {
  // Points are matched with touches by exactly equal parameters, so one that differs in the last
  // digit stays.
  EdgeSides const sides =
      findEdgeSides(edge, surface, tols, tols.getVertexEps(), /*usesVertex=*/{false, false}, /*keepsBelow=*/false);
  for (SurfaceContact const& contact : sides.contacts)
    for (int i = pnts.size() - 1; i >= first; --i)
      if (contact.isTouch() && pnts.m_edgeParams[i] == contact.param) pnts.remove(i);
}

Err intersectBoundaryEdge(Edge* edge, Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                          bool omitTouchingPnts, BoundaryPntArrays& pnts, crs::Set<Edge const*>& coincEdges) {
  CompareSetResult const result = intersectEdgeWithSurface(edge, &surface, &tols, &pnts.m_edgeParams, &pnts.m_edgePnts,
                                                           &pnts.m_surfUVs, /*append=*/true, omitTouchingPnts);
  if (result == CSR_DISJOINT) return ERR_SUCCESS;
  // An edge that lies in the surface has no separate crossings. The only point it can add itself
  // is a tangency inside it, and finding none is no error.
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

  // The size counts complete entries, while the parameters already include the new ones. With 3
  // complete entries and 5 parameters, `first` is 3 and the loop completes entries 3 and 4.
  int const first = pnts.size();
  while (pnts.size() < pnts.m_edgeParams.size()) {
    XYZ xyz;
    if (edge->evalxyz(pnts.m_edgeParams[pnts.size()], xyz, nullptr, nullptr)) return ERR_FAILURE;
    pnts.m_edges.append(edge);
    pnts.m_xyzPnts.append(xyz);
  }
  if (omitTouchingPnts) removeTouches(*edge, surface, tols, first, pnts);
  return ERR_SUCCESS;
}

// The first one stays.
void removeRepeatedPnts(BoundaryPntArrays& pnts, double vertexEps) {
  // A vertex is found once from each edge that ends there, hence the comparison in space and not
  // by edge and parameter. Only points that stayed count: of three in a row at 0, 0.8 and 1.6
  // tolerances the second goes, but the third stays, being 1.6 from the first.
  for (int i = 1; i < pnts.size(); ++i) {
    for (int j = 0; j < i; ++j) {
      if (vecDist(pnts.m_xyzPnts[i], pnts.m_xyzPnts[j]) > vertexEps) continue;
      // The next entry moves into place i, so i steps back for the loop to look at it too.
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
  // Must come before the merging, which removes entry i from all five arrays at once.
  if (!pnts.haveOneSize())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistent array sizes; duplicate intersection check will be omitted.");
  if (pnts.size() == 0) return ERR_SUCCESS;
  removeRepeatedPnts(pnts, tols.getVertexEps());
  if (!dirs) return ERR_SUCCESS;

  // findBoundaryEPVs needs these as outputs; here they are dropped.
  Arr<double[3]> spaceDirs;
  Arr<int> entryKinds;
  bool noDirection;
  return findBoundaryEPVs(face, surface, tols, /*options=*/nullptr, edges, edgeParams, edgePnts, surfUVs, xyzPnts,
                          *coincEdges, dirs, &spaceDirs, &entryKinds, &noDirection)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
