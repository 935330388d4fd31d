/*
 * Takes two mitre faces out of a solid by sewing the faces around them together. mergeMiterFaces
 * lists the edges of both faces, pairs them in opposite order and lets joinEdges put an edge of
 * face1 in the place of its partner from face2. The other functions change no topology: they test
 * whether such a pairing is possible, or gather the neighbours. As merging takes the mitre faces'
 * loops apart, these questions have to be asked before it.
 */
#include "solids/sweeps/MergeMiterFaces.h"

#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

Arr<Arr<Edge*>> getEdgesOfLoops(Face* face) {
  Arr<Arr<Edge*>> edges;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Arr<Edge*>& ofLoop = edges.extend();
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) ofLoop.append(it.data());
  }
  return edges;
}

// Equal sizes are what makes the index numEdges - 1 - k valid for the second face in both callers.
bool haveSameSizes(Arr<Arr<Edge*>> const& edges1, Arr<Arr<Edge*>> const& edges2) {
  if (edges1.size() != edges2.size()) return false;
  for (int i = 0; i < edges1.size(); ++i)
    if (edges1[i].size() != edges2[i].size()) return false;
  return true;
}

// Lets edge1 of face1 take the place of edge2 of face2 in the side face that lies behind edge2.
Err joinEdges(Face* face1, Edge* edge1, Face* face2, Edge* edge2) {
  int const side1 = edge1->getSide(face1), side2 = edge2->getSide(face2);
  if (side1 < 0 || side2 < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
  Face* const sideFace = edge2->getFace(1 - side2);
  // An edge may lie between the two mitre faces themselves. Then face1 is what lies behind edge2,
  // and there is no side face to sew on.
  bool const isShared = edge1 == edge2;
  if (!sideFace || isShared != (sideFace == face1)) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
  // The predecessor marks the gap that edge2 leaves in the side face's loop, so it must be fetched
  // while edge2 is still linked.
  Edge* const before = edge2->prev(sideFace);
  if (!before) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");

  edge2->removeFromLoop(face2, /*updateFaceEnvelope=*/false);
  edge2->removeFromLoop(sideFace, /*updateFaceEnvelope=*/false);
  edge2->setFace(1 - side2, nullptr);
  // A shared edge has now left both loops and needs no replacement.
  if (isShared) return ERR_SUCCESS;

  edge1->removeFromLoop(face1, /*updateFaceEnvelope=*/false);
  edge1->setFace(side1, sideFace);
  edge1->insertAfter(before, sideFace, /*updateEnvelopes=*/false);
  // The points that edge1 keeps for this side belonged to the surface of face1 and must be found
  // anew on that of the side face.
  return edge1->recomputePntsForFace(side1, /*reverseParam=*/false, /*curve=*/nullptr) ? ERR_FAILURE : ERR_SUCCESS;
}

}

Err mergeMiterFaces(Face* face1, Face* face2, Geometry*) {
  face1->setInactive();
  face2->setInactive();
  // The edges are copied into arrays first, because joinEdges unlinks them from the loops that an
  // iterator would follow.
  Arr<Arr<Edge*>> const edges1 = getEdgesOfLoops(face1), edges2 = getEdgesOfLoops(face2);
  if (!haveSameSizes(edges1, edges2)) return ERR_FAILURE;
  for (int i = 0; i < edges1.size(); ++i) {
    int const numEdges = edges1[i].size();
    // With 4 edges the pairs are 0-3, 1-2, 2-1 and 3-0, which takes for granted that both loops
    // start at the same vertex.
    for (int k = 0; k < numEdges; ++k)
      if (Err const err = joinEdges(face1, edges1[i][k], face2, edges2[i][numEdges - 1 - k])) return err;
  }
  face1->removeAllLoops();
  face2->removeAllLoops();
  return ERR_SUCCESS;
}

bool miterCornersCoincide(Face* face1, Face* face2, double tol) {
  Arr<Arr<Edge*>> const edges1 = getEdgesOfLoops(face1), edges2 = getEdgesOfLoops(face2);
  if (!haveSameSizes(edges1, edges2)) return false;
  for (int i = 0; i < edges1.size(); ++i) {
    int const numEdges = edges1[i].size();
    for (int k = 0; k < numEdges; ++k) {
      XYZ start, end;
      // In opposite order the start of one edge meets the end of its partner. This covers every
      // corner, since an edge's other end is the start of the next. A failed evaluation counts as
      // a mismatch.
      if (edges1[i][k]->evalxyz(0, face1, start, nullptr, nullptr) ||
          edges2[i][numEdges - 1 - k]->evalxyz(1, face2, end, nullptr, nullptr) || vecDist(start, end) > tol)
        return false;
    }
  }
  return true;
}

Err facesShareAnEdge(Face const* face1, Face const* face2, bool* pShared) {
  if (pShared) *pShared = false;
  if (!face1 || !face2 || !pShared) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for facesShareAnEdge.");
  for (ConstEdgeLoopIter it(face1); !it.isDone() && !*pShared; it.increment())
    *pShared = it.data()->getOtherFace(face1) == face2;
  return ERR_SUCCESS;
}

Err edgeCountsMatch(Face const* face1, Face const* face2, bool* pMatch) {
  if (pMatch) *pMatch = false;
  if (!face1 || !face2 || !pMatch) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for edgeCountsMatch.");
  EdgeLoop const *loop1 = face1->getFirstLoop(), *loop2 = face2->getFirstLoop();
  for (; loop1 && loop2; loop1 = loop1->nextLoop(), loop2 = loop2->nextLoop()) {
    ConstEdgeLoopIter it1(loop1), it2(loop2);
    for (; !it1.isDone() && !it2.isDone(); it1.increment()) it2.increment();
    // One loop has edges left over. That is an answer and no error, so pMatch stays false and the
    // call succeeds.
    if (!it1.isDone() || !it2.isDone()) return ERR_SUCCESS;
  }
  *pMatch = !loop1 && !loop2;
  return ERR_SUCCESS;
}

Err addAdjacentFaces(Face* face1, Face* face2, std::set<Face*>* pSet) {
  if (!face1 || !face2 || !pSet) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for addAdjacentFaces.");
  for (Face* face : {face1, face2}) {
    // Merged mitre faces are inactive and would add nothing, so this has to run before
    // mergeMiterFaces.
    if (!face->isActive()) continue;
    Face const* const opposite = face == face1 ? face2 : face1;
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      Face* const neighbor = it.data()->getOtherFace(face);
      if (neighbor && neighbor->isActive() && neighbor != opposite) pSet->insert(neighbor);
    }
  }
  return ERR_SUCCESS;
}
