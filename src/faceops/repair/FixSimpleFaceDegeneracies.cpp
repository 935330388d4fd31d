/*
 * Removes a face that has collapsed to a slit: at most one loop and, apart from degenerate edges,
 * just two edges that coincide and run opposite ways. The degenerate edges leave their loops
 * first, then the two sides are merged, and the face goes last. A face of another shape is left
 * alone, which counts as success.
 */
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/CoincidentEdgePairs.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceUtil";

static void takeOutOfLoops(Edge* edge) {
  for (int side : {0, 1}) {
    if (Face* const face = edge->getFace(side)) edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  }
}

Err fixSimpleFaceDegeneracies(Geometry* geom, Face* face, bool* faceRemoved, bool* changed) {
  if (faceRemoved) *faceRemoved = false;
  if (changed) *changed = false;
  if (!geom || !face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for fixSimpleFaceDegeneracies.");
  if (face->numLoops() > 1) return ERR_SUCCESS;

  TessEpsCntrl const& tolerances = geom->getTessEpsCntrl();
  Arr<Edge*> edges, degenerateEdges, sides;
  getFaceEdges(face, &edges);
  for (Edge* const edge : edges) (edgeIsDegenerate(edge, tolerances) ? degenerateEdges : sides).append(edge);
  bool sameDirection;
  // The order of the tests matters: sides[0] and sides[1] exist only if the count is two, and
  // sameDirection has a value only after areEdgesCoincident.
  if (sides.size() != 2 || !areEdgesCoincident(sides[0], sides[1], tolerances.getVertexEps(), &sameDirection) ||
      !runOppositeWays(sides[0], sides[1], face, sameDirection)) {
    return ERR_SUCCESS;
  }
  for (Edge* const edge : degenerateEdges) takeOutOfLoops(edge);
  // Set before the merge, since the loops may have lost edges by now even if the face stays.
  if (changed) *changed = true;
  if (mergeOrRemoveCoincidentEdgePair(geom, sides[0], sides[1])) return ERR_SUCCESS;
  geom->removeFace(face, /*makeInactive=*/true);
  if (faceRemoved) *faceRemoved = true;
  return ERR_SUCCESS;
}
