#include "intersection/faceSurface/XSegIsCoincWithEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SplitFaceWithSurface";

namespace {

// The edge of the face's loop that meets the boundary point's edge at a vertex; *atVertex is false for a point inside its
// edge.
Edge const* findNeighbourAtVertex(PntOnEdge const& pnt, Face const* face, double tol, bool* atVertex) {
  *atVertex = false;
  if (!pnt.m_pEdge) return nullptr;
  WhichEnd const end = isEndpointOfEdge(pnt.m_edgeParam, pnt.m_pEdge, tol);
  if (end == NOT_AN_ENDPOINT) return nullptr;
  *atVertex = true;
  return getNeighbourAtEnd(pnt.m_pEdge, end, face).m_pEdge;
}

// How many stretches of the edge the piece shares; -1 after a failure.
int countOverlaps(Edge const& xSegEdge, Edge const* edge, double tol) {
  Arr<EdgeOverlap> overlaps;
  if (findEdgeOverlaps(&xSegEdge, edge, tol, &overlaps))
    return A_FAIL(-1, 5, "findEdgeOverlaps failed in xSegIsCoincWithEdges.");
  return overlaps.size();
}

bool runsAlongEdgeOfAnEnd(Edge const& xSegEdge, FaceSurfXSeg const& xSeg, double tol) {
  for (PntOnEdge const& pnt : xSeg.m_pntsOnEdge) {
    if (!pnt.m_pEdge) {
      A_WARN(5, "Null edge for xSeg.");
      continue;
    }
    int const count = countOverlaps(xSegEdge, pnt.m_pEdge, tol);
    if (count < 0) return false;
    if (count == 1) return true;
  }
  return false;
}

bool runsAlongEdgesBetweenVertices(Edge const& xSegEdge, FaceSurfXSeg const& xSeg, Face const* face,
                                   Edge const* const (&neighbours)[2], double tol) {
  if (neighbours[0] == neighbours[1]) return areEdgesCoincident(&xSegEdge, neighbours[0], tol);
  if (neighbours[0]->next(face) == neighbours[1] || neighbours[1]->next(face) == neighbours[0]) {
    return countOverlaps(xSegEdge, neighbours[0], tol) == 1 && countOverlaps(xSegEdge, neighbours[1], tol) == 1;
  }
  int const count = countOverlaps(xSegEdge, xSeg.m_pntsOnEdge[0].m_pEdge, tol);
  return count > 0 || (count == 0 && countOverlaps(xSegEdge, neighbours[0], tol) > 0);
}

}

bool xSegIsCoincWithEdges(FaceSurfXSeg const& xSeg, Face const* face, double tol) {
  Edge const* neighbours[2];
  bool atVertex[2];
  for (int i = 0; i < 2; ++i) neighbours[i] = findNeighbourAtVertex(xSeg.m_pntsOnEdge[i], face, tol, &atVertex[i]);
  bool const joinsVertices = atVertex[0] && atVertex[1];
  if (joinsVertices) {
    if (!neighbours[0] || !neighbours[1]) return false;
    if (neighbours[0] == neighbours[1] && neighbours[0]->numPnts() == 2 && xSeg.m_edgePnts.size() == 2) return true;
  }

  if (xSeg.m_edgePnts.size() < 2) return A_FAIL(false, 5, "xSegIsCoincWithEdges cannot create a temporary edge.");
  Edge xSegEdge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(face), /*face1=*/nullptr, /*flip=*/false,
                xSeg.is3DArc());
  xSegEdge.setEdgePnts(xSeg.m_edgePnts, /*updateEnvelopes=*/false);
  xSegEdge.set3DArc(xSeg.is3DArc());
  return joinsVertices ? runsAlongEdgesBetweenVertices(xSegEdge, xSeg, face, neighbours, tol)
                       : runsAlongEdgeOfAnEnd(xSegEdge, xSeg, tol);
}

void findXSegsNotCoincWithEdges(Arr<FaceSurfXSeg> const& xSegs, Face const* face, double tol,
                                Arr<FaceSurfXSeg>* others) {
  if (others) others->clear();
  if (!face || !others) return A_WARN(8, "Bad input to findXSegsNotCoincWithEdges.");
  for (FaceSurfXSeg const& xSeg : xSegs)
    if (!xSegIsCoincWithEdges(xSeg, face, tol)) others->append(xSeg);
}
