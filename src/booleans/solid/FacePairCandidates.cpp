#include "booleans/solid/FacePairCandidates.h"

#include "basalt/Vectors.h"
#include "booleans/solid/EdgeEnd.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "booleans/solid/VertexInfo.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

// The corners that the face has at the vertex; none: it doesn't touch it. One boundary edge stands for each corner.
static Arr<VertexOnFace> findCorners(VertexInfo const& vertex, int operand, Face const* face) {
  Arr<VertexOnFace> places;
  if (vertex.m_interiorFaces[operand].m_pFace == face) {
    places.extend().m_isInside = true;
    return places;
  }
  Arr<PntOnEdge> const& entries = vertex.m_pntsOnEdges[operand];
  for (int i = 0; i < entries.size(); ++i) {
    int const side = entries[i].m_pEdge->getSide(face);
    if (side >= 0) places.append({/*isInside=*/false, i, side});
  }
  if (places.size() <= 2) {
    if (places.size() == 2) places.resize(1);
    return places;
  }
  // Loops of the face touch here. In each corner one edge leaves the vertex.
  Arr<VertexOnFace> corners;
  for (VertexOnFace const& place : places)
    if (coEdgeStartsAtPntOnEdge(entries[place.m_idx], face)) corners.append(place);
  return corners;
}

Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs,
                           Arr<EdgeEnd>* edgeEnds) {
  candidates->clear();
  vertexIdxs->clear();
  edgeEnds->clear();
  for (int i = 0; i < vertices.size(); ++i) {
    Arr<VertexOnFace> corners[2];
    for (int s : {0, 1}) {
      corners[s] = findCorners(vertices[i], s, s == 0 ? face0 : face1);
      // Edges in a common surface are found for all corners at once.
      if (onOneSurface && corners[s].size() > 1) corners[s].resize(1);
    }
    for (VertexOnFace const& corner0 : corners[0])
      for (VertexOnFace const& corner1 : corners[1]) {
        Err const err =
            findFaceIntDirs(vertices[i], {corner0, corner1}, onOneSurface, /*append=*/true, tols, candidates, edgeEnds);
        if (err && err != ERR_NOT_APPLICABLE) return ERR_FAILURE;
      }
    while (vertexIdxs->size() < candidates->size()) vertexIdxs->append(i);
  }

  // Both ways out of one point lead nowhere else: the faces only touch there.
  if (!onOneSurface && candidates->size() == 2) {
    XYZ pnts[2];
    for (int i : {0, 1}) face0->evaluate((*candidates)[i].m_pnt[0], pnts[i]);
    if (vecDist(pnts[0], pnts[1]) <= tols.getVertexEps()) {
      candidates->clear();
      vertexIdxs->clear();
      edgeEnds->clear();
    }
  }
  return ERR_SUCCESS;
}
