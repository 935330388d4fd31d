/*
 * Repairs a face whose boundary has collapsed in places: it cleans the boundary, relinks the
 * remaining edges into loops if anything changed, and can then give each loop a face of its own.
 * Requests for older versions are passed on to the earlier repair, so the version chosen decides
 * which faces result. The helpers find a key for a loop from its tags and take edges without
 * length off their faces.
 */
#include "faceops/repair/FaceDegeneracies.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/FaceRepairSteps.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

namespace {

enum : int { VERSION_SIMPLE = 0, VERSION_OLD = 1, VERSION_CURRENT = 2 };

Err repairFace(Geometry* geom, Face* face, bool keepUniformLoops, bool splitIntoFaces, bool* faceRemoved,
               bool* orientationFlipped, bool* changed, Arr<Edge*>* newEdges) {
  if (face->numLoops() == 0) return A_FAIL(ERR_FAILURE, 5, "Face has no EdgeLoops.");
  // Counted before the cleaning, which can change the number of loops.
  bool const hadManyLoops = face->numLoops() > 1;
  bool splitAny;
  if (cleanBoundary(geom, face, &splitAny, changed, newEdges)) return ERR_FAILURE;

  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  // The whole boundary has collapsed, so the face is made inactive and there is nothing to relink
  // or split.
  if (edges.empty()) {
    geom->removeFace(face, /*makeInactive=*/true);
    if (faceRemoved) *faceRemoved = true;
    *changed = true;
    return ERR_SUCCESS;
  }
  Arr<EdgeLoop*> loops;
  // Cleaning leaves links that no longer form the right loops, so they are rebuilt by position. An
  // unchanged face skips this, and loops stays empty.
  if (*changed &&
      relinkEdgesOnFaceGeometrically(face, edges, geom->getTessEpsCntrl(), /*allowUnlinked=*/false, &loops)) {
    return ERR_FAILURE;
  }
  if (!splitIntoFaces) return ERR_SUCCESS;
  // An unchanged face with several loops keeps them all, holes included, and only its envelope is
  // renewed.
  if (!*changed && hadManyLoops) {
    face->updateEnvelope(/*updateLoops=*/true);
    return ERR_SUCCESS;
  }
  // An unchanged face with a single loop still goes on, because the loop may run the wrong way for
  // the normal.
  if (!*changed) loops.append(face->getFirstLoop());
  for (EdgeLoop const* loop : loops) {
    if (loop->isOpen()) return A_FAIL(ERR_FAILURE, 5, "There is at least one open edge loop in pFace.");
  }
  return giveLoopsTheirFaces(geom, face, loops, keepUniformLoops, orientationFlipped, changed);
}

}

Err fixFaceDegeneracies(Geometry* geom, Face* face, int version, bool keepUniformLoops, bool splitIntoFaces,
                        bool* faceRemoved, bool* orientationFlipped, bool* changed, Arr<Edge*>* newEdges) {
  if (faceRemoved) *faceRemoved = false;
  if (orientationFlipped) *orientationFlipped = false;
  if (changed) *changed = false;
  if (newEdges) newEdges->clear();
  if (!geom || !face || version < VERSION_SIMPLE || version > VERSION_CURRENT) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for fixFaceDegeneracies.");
  }
  if (version != VERSION_CURRENT) {
    return fixFaceDegeneracies_OLD(geom, face, /*simpleOnly=*/version == VERSION_SIMPLE, keepUniformLoops, faceRemoved,
                                   orientationFlipped, changed, newEdges);
  }
  // A local flag, since the caller may pass null while repairFace reads and sets it without a
  // check. It is copied out after a failure too.
  bool hasChanged = false;
  Err const err =
      repairFace(geom, face, keepUniformLoops, splitIntoFaces, faceRemoved, orientationFlipped, &hasChanged, newEdges);
  if (changed) *changed = hasChanged;
  return err;
}

int getKeyForEdgeLoop(EdgeLoop* loop, int fallback) {
  // A negative fallback would look like the key of an edge that runs against its loop.
  if (!loop || fallback < 0) return A_FAIL(-1, 8, "Bad input to getKeyForEdgeLoop.");
  Edge const* lowest = nullptr;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    int const tag = it.data()->getTag();
    // With tags 12, 7 and -1 the edge with 7 is chosen, as -1 means no tag. If it runs against the
    // loop, the key is -7.
    if (tag != -1 && (!lowest || tag < lowest->getTag())) lowest = it.data();
  }
  if (!lowest) return fallback;
  return lowest->runsWithLoop(lowest->getSide(loop->getFace())) ? lowest->getTag() : -lowest->getTag();
}

Err removeDegenerateEdges(Face* face, TessEpsCntrl const& tolerances, crs::Set<Face*>* protectedFaces,
                          bool* removedAny) {
  if (removedAny) *removedAny = false;
  // The edges are listed beforehand, since taking one out changes the ring that a walk would
  // follow.
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  for (Edge* const edge : edges) {
    if (!edgeIsDegenerate(edge, tolerances)) continue;
    // One protected face on either side is enough to keep the edge.
    if (protectedFaces && (protectedFaces->contains(edge->getFace(0)) || protectedFaces->contains(edge->getFace(1)))) {
      continue;
    }
    // The edge leaves the face across from it as well, so that neighbour's loop also changes. It
    // comes out of the loop while it still knows the face, and setFace follows.
    for (int side : {0, 1}) {
      Face* const faceOfSide = edge->getFace(side);
      if (!faceOfSide) continue;
      edge->removeFromLoop(faceOfSide, /*updateFaceEnvelope=*/false);
      edge->setFace(side, nullptr);
    }
    if (removedAny) *removedAny = true;
  }
  return ERR_SUCCESS;
}
