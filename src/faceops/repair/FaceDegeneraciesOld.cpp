// The repair by which documents of earlier releases get the same faces again.

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "faceops/repair/FaceRepairSteps.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FixFaceDegeneracies_OLD";

namespace {

// Beyond the first check a face always counts as changed.
Err repairFace(Geometry* geom, Face* face, bool keepUniformLoops, bool* faceRemoved, bool* orientationFlipped,
               bool* changed, Arr<Edge*>* newEdges) {
  // Counted before the cleaning, to choose the path below and to notice if the number of loops has
  // changed. The caller lets through only faces with one or two loops.
  int const numLoops = face->numLoops();
  bool splitAny;
  if (cleanBoundary(geom, face, &splitAny, changed, newEdges)) return ERR_FAILURE;
  *changed = true;

  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  // Nothing is left of the boundary, so the face is made inactive and reported as removed, which
  // is a success.
  if (edges.empty()) {
    geom->removeFace(face, /*makeInactive=*/true);
    if (faceRemoved) *faceRemoved = true;
    return ERR_SUCCESS;
  }
  Arr<EdgeLoop*> loops;
  // Only split edges lead to new loops here. A face that merely lost edges or slits keeps the
  // loops that the cleaning left.
  if (splitAny) {
    if (relinkEdgesOnFaceGeometrically(face, edges, geom->getTessEpsCntrl(), /*allowUnlinked=*/false, &loops))
      return ERR_FAILURE;
  } else if (numLoops == 1) {
    // A single loop that fell apart into several, or vanished while edges remain, is a failure
    // here, as nothing has relinked it.
    if (face->numLoops() != 1) return ERR_FAILURE;
    loops.append(face->getFirstLoop());
  } else {
    // A face that began with two loops must still have at least two. It keeps them on one face and
    // does not reach giveLoopsTheirFaces.
    if (face->numLoops() < 2) return ERR_FAILURE;
    face->updateEnvelope(/*updateLoops=*/true);
    return ERR_SUCCESS;
  }
  return giveLoopsTheirFaces(geom, face, loops, keepUniformLoops, orientationFlipped, changed);
}

}

Err fixFaceDegeneracies_OLD(Geometry* geom, Face* face, bool simpleOnly, bool keepUniformLoops, bool* faceRemoved,
                            bool* orientationFlipped, bool* changed, Arr<Edge*>* newEdges) {
  if (faceRemoved) *faceRemoved = false;
  if (orientationFlipped) *orientationFlipped = false;
  if (changed) *changed = false;
  if (newEdges) newEdges->clear();
  if (!geom || !face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for fixFaceDegeneracies.");
  // The simple repair takes neither orientationFlipped nor newEdges, so they stay as cleared
  // above. Whatever error it returns becomes ERR_FAILURE.
  if (simpleOnly) return fixSimpleFaceDegeneracies(geom, face, faceRemoved, changed) ? ERR_FAILURE : ERR_SUCCESS;
  EdgeLoop const* const first = face->getFirstLoop();
  if (!first) return A_FAIL(ERR_FAILURE, 5, "Face has no EdgeLoops.");
  EdgeLoop const* const second = first->nextLoop();
  // A face with an open loop or with three or more loops is left alone, and this counts as success
  // with changed false.
  if (first->isOpen() || (second && (second->isOpen() || second->nextLoop()))) return ERR_SUCCESS;

  // repairFace sets the flag without a check for null, so it gets a local one, which is passed on
  // even after a failure.
  bool hasChanged = false;
  Err const err = repairFace(geom, face, keepUniformLoops, faceRemoved, orientationFlipped, &hasChanged, newEdges);
  if (changed) *changed = hasChanged;
  return err;
}
