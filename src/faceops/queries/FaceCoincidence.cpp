/*
 * Answers questions about a face and its surroundings from surfaces, edges and loop directions.
 * Surface comparison is handed to surfacesAreCoincident, after which only the faces' own normal
 * flips are added; the other two functions walk the boundary edges and never look at the surface.
 * No state is kept between calls.
 */
#include "faceops/queries/FaceCoincidence.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

bool facesAreCoincident(Face const* first, Face const* second, bool* orientationsAgree, bool* foundTrf,
                        TrfUV* second2first, TessEpsCntrl const* tol, Trf const* trf, bool* exact,
                        PlaneDataCache* cache1, PlaneDataCache* cache2) {
  if (foundTrf) *foundTrf = false;
  if (exact) *exact = false;
  if (!first || !second) return A_FAIL(false, 5, "Invalid input for facesAreCoincident");
  Surface const *const surface1 = first->getSurface(), *const surface2 = second->getSurface();
  if (!surface1 || !surface2) return A_FAIL(false, 5, "Missing surface.");

  bool surfacesAgree = false;
  // When this fails, orientationsAgree keeps the caller's value, whereas foundTrf and exact were
  // already reset above.
  if (!surfacesAreCoincident(surface1, surface2, trf, foundTrf, second2first,
                             orientationsAgree ? &surfacesAgree : nullptr, tol, exact, cache1, cache2)) {
    return false;
  }
  // Two flips cancel out, and a single one reverses the answer. Surfaces with opposite normals and
  // one flipped face give false == false, so the faces agree.
  if (orientationsAgree) {
    *orientationsAgree = surfacesAgree == (first->isNormalFlipped() == second->isNormalFlipped());
  }
  return true;
}

bool faceIsDegenerate(Face const* face, TessEpsCntrl const& tol) {
  if (!face) return A_FAIL(false, 5, "Invalid input for faceIsDegenerate.");
  if (face->numLoops() > 1) return false;

  Edge const* edges[2];
  int numEdges = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    // Edges shrunk to a point don't count, so a sliver with two long sides and a tiny end still
    // qualifies.
    if (edgeIsDegenerate(it.data(), tol)) continue;
    if (numEdges == 2) return false;
    edges[numEdges++] = it.data();
  }
  if (numEdges < 2) return A_FAIL(false, 5, "Inconsistency in faceIsDegenerate.");

  bool sameDirection = false;
  if (!areEdgesCoincident(edges[0], edges[1], tol.getVertexEps(), &sameDirection)) return false;
  bool const sameSense =
      edges[0]->runsWithLoop(edges[0]->getSide(face)) == edges[1]->runsWithLoop(edges[1]->getSide(face));
  // Out and back means opposite travel around the loop. If both edges run with the loop, they must
  // point in opposite directions; if only one does, they must point the same way.
  return sameDirection != sameSense;
}

Err faceIsOnInnerLoopOfAnAdjacentFace(Face const* face, bool* isOnInnerLoop) {
  if (isOnInnerLoop) *isOnInnerLoop = false;
  if (!face || !isOnInnerLoop) return ERR_BAD_ARGUMENTS;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Face const* const neighbour = it.data()->getOtherFace(face);
    if (!neighbour) continue;
    EdgeLoop const* const loop = it.data()->getLoop(neighbour);
    if (!loop) return A_FAIL(ERR_FAILURE, 5, "Null EdgeLoop");
    // A loop that isn't counter-clockwise bounds a hole, so this face fills at least part of a
    // hole in the neighbour. One such edge is enough.
    if (!loop->isCCW()) {
      *isOnInnerLoop = true;
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}
