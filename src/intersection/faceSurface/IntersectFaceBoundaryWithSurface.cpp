#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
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

// Beside a pole that the surface passes within the tolerance the intersection turns round it at once. There it is taken to
// lead through the pole itself.
Err moveToPole(Edge const& edge, Face const& face, Surface const& surface, double vertexEps, int i,
               BoundaryPntArrays& pnts) {
  bool const isAtStart = pnts.m_edgeParams[i] < 0.5;
  EdgePnt const& pole = isAtStart ? edge.m_first : edge.m_last;
  int const side = edge.getSide(&face);
  Surface const* const faceSurface = face.getSurface();
  if (!faceSurface->isSingularPoint(pole[side]) || faceSurface->isSingularPoint(pnts.m_edgePnts[i][side]) ||
      isEndpointOfEdge(pnts.m_edgeParams[i], &edge, vertexEps) == NOT_AN_ENDPOINT)
    return ERR_SUCCESS;
  XYZ xyz;
  face.evaluate(pole[side], xyz);
  pnts.m_edgeParams[i] = isAtStart ? 0 : 1;
  pnts.m_edgePnts[i] = pole;
  Err const err = surface.projectPntToSurf(xyz, pnts.m_surfUVs[i]);
  return err == ERR_SINGULAR ? ERR_SUCCESS : err;  // a pole of both surfaces
}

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
    if (moveToPole(*edge, face, surface, tols.getVertexEps(), pnts.size(), pnts)) return ERR_FAILURE;
    if (edge->evalxyz(pnts.m_edgeParams[pnts.size()], xyz, nullptr, nullptr)) return ERR_FAILURE;
    pnts.m_edges.append(edge);
    pnts.m_xyzPnts.append(xyz);
  }
  return ERR_SUCCESS;
}

// Whether the boundary comes to a vertex with the first edge and leaves it with the other, and both points lie there.
bool meetAtVertex(Edge const* edge, Edge const* other, Face const& face, XYZ const& pnt, XYZ const& otherPnt,
                  double vertexEps) {
  bool const areAtOnePlace = vecDist(pnt, otherPnt) <= vertexEps;
  Edge const* const first = edge;
  do {
    XYZ end;
    if (edge->evalxyz(1, &face, end, nullptr, nullptr) || vecDist(end, pnt) > vertexEps) return false;
    if (!areAtOnePlace && vecDist(end, otherPnt) > vertexEps) return false;
    edge = edge->next(&face);
    if (edge == other) return true;
  } while (edge && edge != first);
  return false;
}

// A vertex is found on both of its edges, a little before and behind it where the surface passes beside it. Loops that touch,
// and a loop that touches itself, have several corners at one place. Each opens to another part of the face.
bool isRepeated(BoundaryPntArrays const& pnts, int i, int j, Face const& face, double vertexEps) {
  Edge const *const a = pnts.m_edges[i], *const b = pnts.m_edges[j];
  XYZ const pntA = pnts.m_xyzPnts[i], pntB = pnts.m_xyzPnts[j];
  auto const isSeam = [](Edge const* edge) { return edge->getFace(0) == edge->getFace(1); };
  double const dist = vecDist(pntA, pntB);
  if (dist > 2 * vertexEps) return false;
  if (a == b || isSeam(a) || isSeam(b)) return dist <= vertexEps;
  return meetAtVertex(a, b, face, pntA, pntB, vertexEps) || meetAtVertex(b, a, face, pntA, pntB, vertexEps);
}

// The first one stays.
void removeRepeatedPnts(Face const& face, BoundaryPntArrays& pnts, double vertexEps) {
  for (int i = 1; i < pnts.size(); ++i) {
    for (int j = 0; j < i; ++j) {
      if (!isRepeated(pnts, i, j, face, vertexEps)) continue;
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
