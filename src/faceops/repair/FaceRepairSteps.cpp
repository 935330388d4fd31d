/*
 * Two separate repair steps for a face. cleanBoundary works on the edges: it takes out the
 * degenerate ones, splits the rest where they cross, and then merges or removes coincident pairs,
 * which comes last because the split can produce pieces that coincide. giveLoopsTheirFaces works
 * on finished loops: it spreads them over new faces and turns a face over where its loop runs
 * clockwise. Neither undoes its earlier edits when a later one fails.
 */
#include "faceops/repair/FaceRepairSteps.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/CoincidentEdgePairs.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/InteriorEdgeIntersections.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceUtil";

static Err splitCrossedEdges(Geometry* geom, Face* face, bool* splitAny) {
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  Arr<Edge const*> constEdges;
  for (Edge const* edge : edges) constEdges.append(edge);
  PntsOnConstEdges pnts;
  if (findInteriorEdgeIntersections(&constEdges, geom->getTessEpsCntrl(), &pnts, /*envelopes=*/nullptr,
                                    geom->useOldIntersectors())) {
    return ERR_FAILURE;
  }
  // The pieces get their tags in this order.
  std::stable_sort(edges.begin(), edges.end(), [](Edge const* a, Edge const* b) { return a->getTag() < b->getTag(); });
  for (Edge* const edge : edges) {
    auto const found = pnts.find(edge);
    if (found == pnts.end()) continue;
    *splitAny = true;
    Arr<Edge*> pieces;
    if (splitEdgeManyTimes(edge, found->second, geom, &pieces)) return ERR_FAILURE;
    // With a current generator the pieces keep the tags that the split left them. Otherwise each
    // takes over its edge's tag, so all pieces of an edge tagged 7 are tagged 7.
    if (geom->getCurGeomGenerator()) continue;
    for (Edge* piece : pieces) piece->setTag(edge->getTag());  // nobody gives them tags of their own
  }
  return ERR_SUCCESS;
}

Err cleanBoundary(Geometry* geom, Face* face, bool* splitAny, bool* changed, Arr<Edge*>* newEdges) {
  TessEpsCntrl const& tolerances = geom->getTessEpsCntrl();
  *splitAny = false;
  if (removeDegenerateEdges(face, tolerances, /*protectedFaces=*/nullptr, changed)) return ERR_FAILURE;
  // The error is held back until changed has taken in splitAny, because a split that fails at the
  // third edge has already altered the two before it.
  Err const err = splitCrossedEdges(geom, face, splitAny);
  *changed |= *splitAny;
  bool mergedAny;
  if (err || mergeOrRemoveCoincidentEdges(geom, face, tolerances, &mergedAny, newEdges)) return ERR_FAILURE;
  *changed |= mergedAny;
  return ERR_SUCCESS;
}

// Looks for two neighbours that differ. {true, true, false} has such a pair and isn't uniform; a
// list of one entry or none is.
static bool areUniform(std::vector<bool> const& areCCW) {
  return std::adjacent_find(areCCW.begin(), areCCW.end(), std::not_equal_to<>()) == areCCW.end();
}

// The new face looks to the same side as the old one, on which the loop's direction was judged.
static Face* moveLoopToNewFace(Geometry* geom, Face const* face, bool isNormalFlipped, EdgeLoop* loop, int index) {
  Owner<Surface> surface = face->getSurface()->copy(/*copyEnvelope=*/true);
  if (!surface) return A_FAIL(nullptr, 5, "Cannot copy a face.");
  FaceHist const hist(FixedDegenFace, face->getTag(), getKeyForEdgeLoop(loop, index));
  auto* const newFace = new Face(&hist, surface.release(), geom, isNormalFlipped);
  return loop->remapTo(newFace, /*keepPoints=*/true) ? nullptr : newFace;
}

Err giveLoopsTheirFaces(Geometry* geom, Face* face, Arr<EdgeLoop*> const& loops, bool keepUniformLoops,
                        bool* orientationFlipped, bool* changed) {
  std::vector<bool> areCCW;
  for (EdgeLoop const* loop : loops) areCCW.push_back(loop->isCCW());
  int const numFaces = keepUniformLoops && areUniform(areCCW) ? 1 : loops.size();
  // Read before the loop, because its first round may turn the face itself over. With a clockwise
  // first loop and a counterclockwise second one, the new face must still start from the old flag.
  bool const isNormalFlipped = face->isNormalFlipped();
  for (int i = 0; i < numFaces; ++i) {
    Face* const faceOfLoop = i == 0 ? face : moveLoopToNewFace(geom, face, isNormalFlipped, loops[i], i);
    if (!faceOfLoop) return ERR_FAILURE;
    // Where one face keeps all the loops, they run the same way, so the first entry speaks for
    // them all.
    if (!areCCW[i]) {
      faceOfLoop->flipNormal();
      if (changed) *changed = true;
      if (orientationFlipped) *orientationFlipped = true;
    }
    if (i > 0) faceOfLoop->updateEnvelope(/*updateLoops=*/true);
  }
  face->updateEnvelope(/*updateLoops=*/true);  // without the loops that left it
  return ERR_SUCCESS;
}
