/*
 * Finds pairs of coincident edges that a face's boundary runs along in opposite directions, and
 * takes them out. For a whole face all pairs are collected before anything changes, put in order,
 * closed one by one, and the loops left empty are removed last. For one pair the faces beyond it
 * decide: if both edges border the same other face, the slit is closed there too; if the faces
 * differ, a clone of the first edge takes over the second one's place; if there are none, both
 * edges just drop out. Loops and links are changed without updating the envelopes.
 */
#include "faceops/repair/CoincidentEdgePairs.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/RebuildEdgeLoops.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceUtil";

namespace {

struct EdgePair {
  Edge* first;
  Edge* second;

  bool isTagged() const { return first->getTag() != -1 && second->getTag() != -1; }
  std::pair<int, int> getTags() const { return {first->getTag(), second->getTag()}; }
};

// Where an edge starts and ends, to pass over most pairs quickly.
struct EdgeEnds {
  XYZ start, end;

  explicit EdgeEnds(Edge const* edge) { (void)edge->getEndsXyz(start, end); }  // without points it coincides with none
  // Testing one end is enough, since the start of an edge must lie near one end of any edge it
  // coincides with. With a vertexTol of 0.01, a start that is 0.03 from both ends of the other
  // edge exceeds the limit of 0.02 and rules the pair out.
  bool isNear(EdgeEnds const& o, double dist) const {
    return vecDist(start, o.start) <= dist || vecDist(start, o.end) <= dist;
  }
};

Err findSlits(Face* face, double vertexTol, std::vector<EdgePair>* slits) {
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  std::vector<EdgeEnds> const ends(edges.begin(), edges.end());
  for (int i = 0; i < edges.size(); ++i) {
    for (int j = i + 1; j < edges.size(); ++j) {
      bool sameDirection;
      if (!ends[i].isNear(ends[j], 2 * vertexTol)) continue;
      if (!areEdgesCoincident(edges[i], edges[j], vertexTol, &sameDirection)) continue;
      // One pair that runs the same way fails the whole search. Nothing has been changed by then,
      // so the face is as it was.
      if (!runOppositeWays(edges[i], edges[j], face, sameDirection)) {
        return A_FAIL(ERR_FAILURE, 5, "Coincident edges with same topological orientation.");
      }
      slits->push_back({edges[i], edges[j]});
    }
  }
  return ERR_SUCCESS;
}

Err removeEmptyLoops(Face* face, Geometry* geom) {
  for (EdgeLoop *loop = face->getFirstLoop(), *next; loop; loop = next) {
    // Read before the removal, after which the loop can no longer be asked for its successor.
    next = loop->nextLoop();
    if (loop->first()) continue;
    if (removeLoopFromFace(loop, geom)) {
      return A_FAIL(
          ERR_FAILURE, 8,
          "mergeOrRemoveCoincidentEdges cannot remove an EdgeLoop from the face - the geometry is now probably "
          "corrupt.");
    }
  }
  return ERR_SUCCESS;
}

}

bool runOppositeWays(Edge const* first, Edge const* second, Face const* face, bool sameDirection) {
  // Two edges stored alike run opposite ways if just one of them goes with its loop: runAlike is
  // false, sameDirection true, so the result is true. Stored in opposite directions, they do so if
  // both go with the loop or both against it.
  bool const runAlike =
      edgeRunsWithLoop(first, first->getSide(face)) == edgeRunsWithLoop(second, second->getSide(face));
  return runAlike != sameDirection;
}

Err mergeOrRemoveCoincidentEdges(Geometry* geom, Face* face, TessEpsCntrl const& tolerances, bool* changed,
                                 Arr<Edge*>* newEdges) {
  if (changed) *changed = false;
  if (newEdges) newEdges->clear();
  if (!geom || !face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for mergeOrRemoveCoincidentEdges.");
  std::vector<EdgePair> slits;
  if (Err const err = findSlits(face, tolerances.getVertexEps(), &slits)) return err;
  if (slits.empty()) return ERR_SUCCESS;
  // Set before the first merge, so a failure further on still reports a change.
  if (changed) *changed = true;

  // Tags make the order independent of where the edges stand in the loops: the pair (3, 9) comes
  // before (5, 2). If a single tag is missing, the pairs stay in the order in which they were
  // found.
  if (std::all_of(slits.begin(), slits.end(), [](EdgePair const& slit) { return slit.isTagged(); })) {
    std::stable_sort(slits.begin(), slits.end(),
                     [](EdgePair const& a, EdgePair const& b) { return a.getTags() < b.getTags(); });
  }
  for (EdgePair const& slit : slits) {
    Edge* remaining;
    // The pair's own changed is not needed, as this function has already set its own. No edge is
    // handed back when neither edge has a face beyond it.
    if (mergeOrRemoveCoincidentEdgePair(geom, slit.first, slit.second, /*changed=*/nullptr, &remaining)) {
      return ERR_FAILURE;
    }
    if (remaining && newEdges) newEdges->append(remaining);
  }
  // Merging into two different faces leaves an emptied loop on this face, so the sweep has to
  // follow the last pair.
  return removeEmptyLoops(face, geom);
}

// --- One pair

namespace {

// Links what stands before one edge of the pair to what stands behind the other.
Err bridgePair(Edge* first, Edge* second, Face* face) {
  // All four neighbours are read before any link is set. In a ring P, first, Q, R, second, S this
  // gives P to S and R to Q, so one ring becomes two. If second follows first directly, their
  // outer neighbours are joined.
  Edge *const nextA = first->next(face), *const prevA = first->prev(face);
  Edge *const nextB = second->next(face), *const prevB = second->prev(face);
  if (nextA) nextA->setPrev(prevB, face);
  if (nextB) nextB->setPrev(prevA, face);
  if (prevA) prevA->setNext(nextB, face);
  if (prevB) prevB->setNext(nextA, face);
  // In closed rings all four neighbours exist. If only some do, a ring was open, and the failure
  // comes after the links have been changed.
  if (!nextA != !prevA || !nextA != !nextB || !nextA != !prevB) {
    return A_FAIL(ERR_FAILURE, 5, "Confusion in mergeOrRemoveCoincidentEdgePair.");
  }
  return ERR_SUCCESS;
}

// The pair is a slit in its other face as well.
Err closeSlit(Edge* first, Edge* second, Face* face) {
  // The edges are listed while the loops still exist, since they are found through the face.
  // Dropping the loops leaves the links between the edges, which bridgePair then reads and
  // rebuildEdgeLoops turns into new loops.
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
  face->removeAllLoops();
  if (Err const err = bridgePair(first, second, face)) return err;
  for (Edge* const edge : {first, second}) {
    detachEdgeFromFace(edge, face);
    // The pair must leave the list, or the rebuild would look for loops through edges that are no
    // longer on the face.
    if (int const i = edges.find(edge); i >= 0) edges.remove(i);
  }
  return rebuildEdgeLoops(face, edges, /*keepDegenerateLoops=*/false) ? ERR_FAILURE : ERR_SUCCESS;
}

// The first edge takes the place of the second one beside that one's other face.
Err replaceInOtherFace(Edge* first, int freeSide, Edge* second, int secondSide) {
  Face* const otherFace = second->getFace(1 - secondSide);
  // The side is free because the caller has already taken the edge out of the shared face. If
  // there is no face beyond the second edge, the first one ends up with nothing on this side.
  first->setFace(freeSide, otherFace);
  if (!otherFace) return ERR_SUCCESS;
  // An edge that still has a face keeps its points and only needs parameters for the new side. One
  // without a face takes over the points of the second edge.
  if (first->getFace(1 - freeSide)) {
    if (first->recomputePntsForFace(freeSide, /*reverseParam=*/false, /*curve=*/nullptr)) return ERR_FAILURE;
  } else {
    Arr<EdgePnt> pnts;
    second->getEdgePnts(&pnts);
    // The second edge keeps the parameters for the other face on side 1 - secondSide. With both
    // sides 0 they stand on side 1 but are needed on side 0, so they are swapped; with freeSide 1
    // and secondSide 0 they already fit.
    if (freeSide == secondSide) {
      for (EdgePnt& pnt : pnts) pnt.swapSides();
    }
    first->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    // The points now run as those of the second edge do, so the first must also go with or against
    // the loop as that one did.
    if (first->runsWithLoop(freeSide) != second->runsWithLoop(1 - secondSide)) {
      first->notifyWatcherBeforeChange();
      first->m_edgeFlags ^= EF_FLIPPED;
    }
  }
  // The second edge marks the place in the ring, so it may leave only after the first is in.
  first->insertAfter(second, otherFace, /*updateEnvelopes=*/false);
  second->removeFromLoop(otherFace, /*updateFaceEnvelope=*/false);
  return ERR_SUCCESS;
}

}

Err mergeOrRemoveCoincidentEdgePair(Geometry* geom, Edge* first, Edge* second, bool* changed, Edge** result) {
  if (changed) *changed = false;
  if (result) *result = nullptr;
  if (!geom || !first || !second || first == second) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for mergeOrRemoveCoincidentEdgePair.");
  }
  Face* const face = first->commonFace(second);
  if (!face) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for mergeOrRemoveCoincidentEdgePair: input edges do not share a face.");
  }
  int const firstSide = first->getSide(face), secondSide = second->getSide(face);
  Face *const firstOther = first->getFace(1 - firstSide), *const secondOther = second->getFace(1 - secondSide);
  bool const haveSameOther = firstOther && firstOther == secondOther;
  if (!haveSameOther) {
    // The clone's history names the tags of both edges. From here on first means the clone, while
    // the edge passed in is left unlinked.
    EdgeHist const hist(MergedCoincEdge, first->getTag(), second->getTag(), 0);
    if (replaceEdgeByClone(geom, first, hist, &first)) return ERR_FAILURE;
  }
  first->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  second->removeFromLoop(face, /*updateFaceEnvelope=*/false);

  if (haveSameOther) {
    // Either of the two faces may be the caller's: neither keeps a loop that was nothing but the pair.
    if (closeSlit(first, second, firstOther) || removeEmptyLoops(face, geom)) return ERR_FAILURE;
    if (changed) *changed = true;
  } else if (!firstOther && !secondOther) {
    return ERR_SUCCESS;
  } else if (replaceInOtherFace(first, firstSide, second, secondSide)) {
    return ERR_FAILURE;
  }
  if (result) *result = first;
  return ERR_SUCCESS;
}

Err replaceEdgeByClone(Geometry* geom, Edge* edge, EdgeHist const& hist, Edge** clone) {
  if (clone) *clone = nullptr;
  // A history whose first key is -1 is refused, as -1 stands for an edge without a tag.
  if (!geom || !edge || !clone || hist.getKeys()[0] == -1) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for replaceEdgeByClone.");
  }
  *clone = edge->copy(geom, &hist, /*copyLinks=*/false, /*keepTag=*/false);
  // On each side the clone goes in behind the edge before the edge comes out, since the edge marks
  // the place.
  for (int side : {0, 1}) {
    Face* const face = edge->getFace(side);
    if (!face || edge->getSide(face) != side) continue;  // a seam stands in one ring
    (*clone)->insertAfter(edge, face, /*updateEnvelopes=*/false);
    edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  }
  return ERR_SUCCESS;
}

void detachEdgeFromFace(Edge* edge, Face* face) {
  // The side is looked up first and used throughout, because the edge no longer knows the face
  // once setFace has cleared it.
  int const side = edge->getSide(face);
  A_REQUIRE(side >= 0);
  edge->setNext(nullptr, side);
  edge->setPrev(nullptr, side);
  edge->setFace(side, nullptr);
}
