#include "booleans/solid/FacePairCandidates.h"

#include "basalt/Vectors.h"
#include "booleans/solid/EdgeEnd.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "booleans/solid/VertexInfo.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static bool touchesFace(VertexInfo const& vertex, int operand, Face const* face, VertexOnFace* place) {
  *place = VertexOnFace();
  if (vertex.m_interiorFaces[operand].m_pFace == face) {
    place->m_isInside = true;
    return true;
  }
  Arr<PntOnEdge> const& entries = vertex.m_pntsOnEdges[operand];
  for (int i = 0; i < entries.size(); ++i) {
    int const side = entries[i].m_pEdge->getSide(face);
    if (side < 0) continue;
    place->m_idx = i;
    place->m_side = side;
    return true;
  }
  return false;
}

Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs,
                           Arr<EdgeEnd>* edgeEnds) {
  candidates->clear();
  vertexIdxs->clear();
  edgeEnds->clear();
  for (int i = 0; i < vertices.size(); ++i) {
    VertexOnFace places[2];
    if (!touchesFace(vertices[i], 0, face0, &places[0]) || !touchesFace(vertices[i], 1, face1, &places[1])) continue;
    Err const err = findFaceIntDirs(vertices[i], places, onOneSurface, /*append=*/true, tols, candidates, edgeEnds);
    if (err == ERR_NOT_APPLICABLE) continue;
    if (err) return ERR_FAILURE;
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
