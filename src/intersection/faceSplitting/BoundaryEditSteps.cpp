/*
 * Offers the separate steps by which a face boundary is redrawn from chains of new edges and
 * traced loops: finding the component concerned, choosing the regions that stay, passing on
 * graphics styles and clearing away old loops. The style steps work through ChainEditMaps:
 * determineGStyles files a style per chain and direction, and setGStylesForNewEdges later reads it
 * from the edges in the face. Old loops are collected while they still belong to the face, and
 * removeOldLoops then destroys them.
 */
#include "intersection/faceSplitting/BoundaryEditSteps.h"

#include <algorithm>
#include <unordered_map>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComponents.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "intersection/faceSplitting/TraceOneBoundaryLoop.h"
#include "intersection/faceSplitting/TracedLoop.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

template <class Loop, class FaceType>
static std::unordered_map<Edge const*, Loop*> mapEdgesToLoops(FaceType* face) {
  // One pass over the face replaces a search through the loops for each edge. An edge met in two
  // loops is filed under the later one.
  std::unordered_map<Edge const*, Loop*> loopOfEdge;
  for (Loop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) loopOfEdge[it.data()] = loop;
  return loopOfEdge;
}

// The component

static Err findOuterLoop(EdgeLoop const* loop, FaceComponents const& components, EdgeLoop const** outerLoop) {
  // A counterclockwise loop is its own outer loop. A clockwise one is a hole, and its position in
  // that list is the index by which the containing loop is asked for.
  if (components.getCCWLoops().find(loop) >= 0) {
    *outerLoop = loop;
    return ERR_SUCCESS;
  }
  int const holeIdx = components.getCWLoops().find(loop);
  if (holeIdx < 0 || components.getContainingCCWLoop(holeIdx, outerLoop)) return ERR_FAILURE;
  return *outerLoop ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "pCcwLoop is null.");
}

Err findComponentToModify(OwnerArr<PreEdgeChain> const* chains, Face const* face, FaceComponents const* components,
                          EdgeLoop const** outerLoop) {
  if (outerLoop) *outerLoop = nullptr;
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findComponentToModify.");
  // Having no chains, or a chain whose ends aren't set, means that the question can't be put yet.
  // That is told apart from chains that contradict one another, which is a failure.
  if (chains->empty()) return ERR_NOT_APPLICABLE;
  for (int i = 0; i < chains->size(); ++i) {
    if (!(*chains)[i]->m_endsSet) return ERR_NOT_APPLICABLE;
  }
  auto const loopOfEdge = mapEdgesToLoops<EdgeLoop const>(face);
  EdgeLoop const* component = nullptr;
  for (int i = 0; i < chains->size(); ++i) {
    for (PntOnEdge const& end : (*chains)[i]->m_pntsOnEdge) {
      if (!end.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      auto const it = loopOfEdge.find(end.m_pEdge);
      EdgeLoop const* found = nullptr;
      if (it == loopOfEdge.end() || findOuterLoop(it->second, *components, &found)) return ERR_FAILURE;
      // Loops are compared by their outer loop, so a chain from the outer boundary to a hole in it
      // stays within one component, while a chain between two separate islands fails.
      if (component && found != component) return ERR_FAILURE;
      component = found;
    }
  }
  if (outerLoop) *outerLoop = component;
  return ERR_SUCCESS;
}

// Which faces stay

Err decideWhichFacesToRetain(int orientedFace, Arr<Face*> const& faces, crs::Map<Face*, int>* marks) {
  if (!marks) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to decideWhichFacesToRetain.");
  marks->clear();
  if (orientedFace < 0 || orientedFace >= faces.size()) return ERR_BAD_ARGUMENTS;
  Face* const faceToKeep = faces[orientedFace];
  // With at most two faces no adjacency is needed: the other face gets 2 even if it doesn't touch
  // the one to keep.
  if (faces.size() <= 2) {
    for (Face* face : faces) (*marks)[face] = face == faceToKeep ? 1 : 2;
    return ERR_SUCCESS;
  }

  std::unordered_map<Face const*, int> order;
  // Zero means undecided. Being in the map also makes a face eligible: markAdjacentFaces ignores
  // neighbours that it doesn't find there.
  for (int i = 0; i < faces.size(); ++i) {
    (*marks)[faces[i]] = 0;
    order[faces[i]] = i;
  }
  if (!faceToKeep) return A_FAIL(ERR_FAILURE, 5, "pFaceToKeep is null.");
  (*marks)[faceToKeep] = 1;
  int numUndecided = faces.size() - 1;
  crs::Set<Face*> frontier = {faceToKeep};
  // In a row A, B, C with A oriented, A has 1, B gets 2 and C gets 1. The walk ends once no face
  // is undecided. If A, B and C all touch one another, B and C both get 2 and the walk ends before
  // they are compared, which would be a failure.
  while (!frontier.empty() && numUndecided > 0) {
    // Where three regions meet one another the order decides: it mustn't come from addresses, as that of the set does.
    Face* const face =
        *std::min_element(frontier.begin(), frontier.end(), [&order](Face* a, Face* b) { return order[a] < order[b]; });
    int numMarked = 0;
    if (markAdjacentFaces(face, (*marks)[face] == 1 ? 2 : 1, marks, &frontier, &numMarked)) return ERR_FAILURE;
    numUndecided -= numMarked;
    // A face enters the frontier only when its mark changes from 0, so it can't come back after
    // this and the loop ends.
    frontier.erase(face);
  }
  return ERR_SUCCESS;
}

Err markAdjacentFaces(Face const* face, int mark, crs::Map<Face*, int>* marks, crs::Set<Face*>* frontier,
                      int* newlyMarked) {
  if (!face || !marks || !frontier) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to markAdjacentFaces.");
  int numMarked = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    int const side = it.data()->getSide(face);
    if (side < 0) return ERR_FAILURE;
    Face* const neighbour = it.data()->getFace(1 - side);
    auto const found = neighbour ? marks->find(neighbour) : marks->end();
    // A neighbour that already has the wanted mark is not counted again, though several edges may
    // lead to it. Counting it twice would make the caller's number of undecided faces too low and
    // end its walk early.
    if (found == marks->end() || found->second == mark) continue;
    if (found->second != 0) return ERR_FAILURE;
    found->second = mark;
    frontier->insert(neighbour);
    ++numMarked;
  }
  // Written on success only. After a failure, marks given so far and the additions to the frontier
  // remain.
  if (newlyMarked) *newlyMarked = numMarked;
  return ERR_SUCCESS;
}

// Graphics styles

// That of the old boundary along the loop; where it has several, the default.
static Err findStyleOfLoop(TracedLoop const& loop, ElementId defaultStyle, ElementId* style) {
  *style = ElementId(-1);
  // Chain edges are passed over, since they have no old style to hand on. A loop made of nothing
  // else leaves the style at -1; the second differing style settles for the default at once.
  bool hasStyle = false;
  for (int i = 0; i < loop.numEdges(); ++i) {
    Edge* edge = nullptr;
    bool isChainEdge = false;
    if (loop.getEdge(i, &edge, &isChainEdge, /*reversed=*/nullptr)) return ERR_FAILURE;
    if (isChainEdge) continue;
    if (hasStyle && edge->getGStyleId() != *style) {
      *style = defaultStyle;
      return ERR_SUCCESS;
    }
    *style = edge->getGStyleId();
    hasStyle = true;
  }
  return ERR_SUCCESS;
}

Err determineGStyles(OwnerArr<TracedLoop> const* loops, ElementId gStyleId, bool useGStyleForAll, ChainEditMaps* maps) {
  for (int i = 0; i < loops->size(); ++i) {
    if (!maps) return A_FAIL(ERR_FAILURE, 5, "Bad input to determineGStyles.");
    TracedLoop const& loop = *(*loops)[i];
    ElementId style = gStyleId;
    if (!useGStyleForAll && findStyleOfLoop(loop, gStyleId, &style)) return ERR_FAILURE;
    for (int k = 0; k < loop.numEdges(); ++k) {
      Edge* edge = nullptr;
      bool isChainEdge = false, reversed = false;
      if (loop.getEdge(k, &edge, &isChainEdge, &reversed)) return ERR_FAILURE;
      // A chain walked forwards files its style under 1, one walked in reverse under 0, so the
      // loops on its two sides don't overwrite each other. The result is dropped on purpose: a
      // chain edge without a known chain just gets no style.
      if (isChainEdge) (void)setChainGStyle(maps, getAssociatedChain(maps, edge), reversed ? 0 : 1, style);
    }
  }
  return ERR_SUCCESS;
}

Err setChainGStyle(ChainEditMaps* maps, PreEdgeChain const* chain, int index, ElementId style) {
  if (!chain || (index != 0 && index != 1)) return ERR_BAD_ARGUMENTS;
  maps->m_gStyles[index][chain] = style;
  return ERR_SUCCESS;
}

// Reads what determineGStyles has filed, with the index turned round: an edge that runs with its
// loop takes the style under 0, left by a walk in reverse. Edges without a chain, or whose chain
// has no style for that direction, keep their own.
Err setGStylesForNewEdges(Face* face, ChainEditMaps* maps) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to setGStylesForNewEdges.");
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    PreEdgeChain const* const chain = getAssociatedChain(maps, edge);
    if (!chain) continue;
    // The loop on the other side of the chain ran the other way.
    auto const& styles = maps->m_gStyles[edgeRunsWithLoop(edge, edge->getSide(face)) ? 0 : 1];
    if (auto const found = styles.find(chain); found != styles.end()) edge->setGStyleId(ElementId(found->second));
  }
  return ERR_SUCCESS;
}

// What is left of the old boundary

void setOneSideOfSplittingEdgesToNull(TracedLoop const* loop) {
  if (!loop) return A_WARN(8, "Bad input to setOneSideOfSplittingEdgesToNull.");
  for (int i = 0; i < loop->numEdges(); ++i) {
    Edge* edge = nullptr;
    bool isChainEdge = false;
    if (loop->getEdge(i, &edge, &isChainEdge, /*reversed=*/nullptr) || !isChainEdge) continue;
    // An edge between two different faces keeps both.
    if (edge->getFace(0) == edge->getFace(1)) edge->setFace(1, nullptr);
  }
}

Err collectOldLoopsToRemove(Face* face, OwnerArr<TracedLoop> const* loops, crs::Set<EdgeLoop*>* oldLoops) {
  if (!face || !oldLoops) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to collectOldLoopsToRemove.");
  auto const loopOfEdge = mapEdgesToLoops<EdgeLoop>(face);
  for (int i = 0; i < loops->size(); ++i) {
    TracedLoop const& loop = *(*loops)[i];
    for (int k = 0; k < loop.numEdges(); ++k) {
      Edge* edge = nullptr;
      bool isChainEdge = false;
      if (loop.getEdge(k, &edge, &isChainEdge, /*reversed=*/nullptr)) return ERR_FAILURE;
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      // Chain edges are new and stand in none of the old loops, so looking them up would fail. For
      // the other edges a missing loop means that the walk used an edge from outside this face.
      if (isChainEdge) continue;
      auto const found = loopOfEdge.find(edge);
      if (found == loopOfEdge.end()) return ERR_FAILURE;
      oldLoops->insert(found->second);
    }
  }
  return ERR_SUCCESS;
}

void removeOldLoops(Face* face, crs::Set<EdgeLoop*>* oldLoops) {
  if (!face) return A_WARN(8, "Bad input to removeOldLoops.");
  for (EdgeLoop* loop : *oldLoops) {
    if (!loop) return A_WARN(8, "Bad EdgeLoop iterator.");
    // The loop is unhooked from the face before it is destroyed, so the face never holds a dead
    // loop. The set isn't emptied: its pointers must not be used afterwards.
    face->removeLoop(loop);
    EdgeLoop::deleteThis(loop);
  }
}

void addEdgesToSet(Face* face, crs::Set<Edge*>* set) {
  if (!face || !set) return A_WARN(8, "Bad input to addEdgesToSet.");
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) set->insert(it.data());
}

void removeEdgesFromSet(Face* face, crs::Set<Edge*>* set, bool onlyFree) {
  if (!face || !set) return A_WARN(8, "Bad input to removeEdgesFromSet.");
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    if (!onlyFree || !edge->getFace(0) || !edge->getFace(1)) set->erase(edge);
  }
}

Err edgesOverlapBoundary(Arr<Edge*> const* edges, Face* face, double tol, bool* overlaps) {
  *overlaps = false;
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to edgesOverlapBoundary.");
  // No edges means no overlap, and that is a success. Otherwise boundary edges are paired with the
  // given ones until the first overlap is found.
  if (!edges || edges->empty()) return ERR_SUCCESS;
  Arr<EdgeOverlap> found;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    for (Edge const* edge : *edges) {
      if (findEdgeOverlaps(it.data(), edge, tol, &found)) return ERR_FAILURE;
      if (found.empty()) continue;
      *overlaps = true;
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}
