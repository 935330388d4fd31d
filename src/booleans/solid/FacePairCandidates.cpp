#include "booleans/solid/FacePairCandidates.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "booleans/solid/EdgeEnd.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "booleans/solid/VertexInfo.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

void VerticesOfFaces::update(Arr<VertexInfo> const& vertices) {
  for (; m_numRead < vertices.size(); ++m_numRead) {
    VertexInfo const& vertex = vertices[m_numRead];
    for (int s : {0, 1}) {
      auto const add = [&](Face const* face) {
        if (!face) return;
        Arr<int>& places = m_placesOfFaces[s][face];
        if (places.empty() || places.back() != m_numRead) places.append(m_numRead);
      };
      add(vertex.m_interiorFaces[s].m_pFace);
      for (PntOnEdge const& pnt : vertex.m_pntsOnEdges[s])
        for (int side : {0, 1}) add(pnt.m_pEdge->getFace(side));
    }
  }
}

Arr<int> VerticesOfFaces::findCommon(Face const* face0, Face const* face1) const {
  Arr<int> common;
  auto const entry0 = m_placesOfFaces[0].find(face0), entry1 = m_placesOfFaces[1].find(face1);
  if (entry0 == m_placesOfFaces[0].end() || entry1 == m_placesOfFaces[1].end()) return common;
  Arr<int> const *few = &entry0->second, *many = &entry1->second;
  if (few->size() > many->size()) std::swap(few, many);
  for (int place : *few) {
    if (std::binary_search(many->begin(), many->end(), place)) common.append(place);
  }
  return common;
}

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

// Where loops touch, a corner doesn't know what the others take away. The one with the edge nearest to a direction tells
// whether this enters the face: the first of those that are equally near, or the direction would count twice.
static Err isInCharge(VertexInfo const& vertex, int operand, Face const* face, VertexOnFace const& corner,
                      XYZ const& dir, bool* isInCharge) {
  Arr<PntOnEdge> const& entries = vertex.m_pntsOnEdges[operand];
  Edge const* const leaving = entries[corner.m_idx].m_pEdge;
  double nearest = -2;  // the cosine of the angle
  for (PntOnEdge const& entry : entries) {
    Edge const* const edge = entry.m_pEdge;
    if (edge->getSide(face) < 0) continue;
    XYZ along;
    if (edge->evalxyz(entry.m_edgeParam, nullptr, along, nullptr) || along.unit()) return ERR_FAILURE;
    double const cosine = vecDot(along, dir) * (entry.m_edgeParam > 0.5 ? -1 : 1);
    if (cosine <= nearest + DOUBLE_EPS) continue;
    nearest = cosine;
    *isInCharge = coEdgeStartsAtPntOnEdge(entry, face) ? edge == leaving : edge->next(face) == leaving;
  }
  return ERR_SUCCESS;
}

// Takes out the candidates from that index on that another corner decides.
static Err removeForeignDirs(VertexInfo const& vertex, int operand, Face const* face, VertexOnFace const& corner,
                             int first, Arr<EdgePntVec>* candidates) {
  for (int i = candidates->size(); i-- > first;) {
    EdgePntVec const& candidate = (*candidates)[i];
    double derivs[2][3];
    face->getSurface()->evaluate(candidate.m_pnt[operand], nullptr, derivs);
    XYZ dir = XYZ(derivs[0]) * candidate.m_dir[operand][0] + XYZ(derivs[1]) * candidate.m_dir[operand][1];
    bool stays = true;
    if (dir.unit() || isInCharge(vertex, operand, face, corner, dir, &stays)) return ERR_FAILURE;
    if (!stays) candidates->remove(i);
  }
  return ERR_SUCCESS;
}

Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs,
                           Arr<EdgeEnd>* edgeEnds) {
  VerticesOfFaces verticesOfFaces;
  verticesOfFaces.update(vertices);
  return collectEPVsForFacePair(face0, face1, onOneSurface, vertices, verticesOfFaces.findCommon(face0, face1), tols,
                                candidates, vertexIdxs, edgeEnds);
}

Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           Arr<int> const& commonVertices, TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates,
                           Arr<int>* vertexIdxs, Arr<EdgeEnd>* edgeEnds) {
  candidates->clear();
  vertexIdxs->clear();
  edgeEnds->clear();
  for (int i : commonVertices) {
    Arr<VertexOnFace> corners[2];
    for (int s : {0, 1}) {
      corners[s] = findCorners(vertices[i], s, s == 0 ? face0 : face1);
      // Edges in a common surface are found for all corners at once.
      if (onOneSurface && corners[s].size() > 1) corners[s].resize(1);
    }
    for (VertexOnFace const& corner0 : corners[0])
      for (VertexOnFace const& corner1 : corners[1]) {
        int const first = candidates->size();
        Err const err =
            findFaceIntDirs(vertices[i], {corner0, corner1}, onOneSurface, /*append=*/true, tols, candidates, edgeEnds);
        if (err && err != ERR_NOT_APPLICABLE) return ERR_FAILURE;
        for (int s : {0, 1}) {
          if (corners[s].size() > 1 &&
              removeForeignDirs(vertices[i], s, s == 0 ? face0 : face1, s == 0 ? corner0 : corner1, first, candidates))
            return ERR_FAILURE;
        }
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
