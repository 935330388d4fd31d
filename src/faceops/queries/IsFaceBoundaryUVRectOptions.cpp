/*
 * Accepts a face whose single closed loop follows isolines and changes between the two parameter
 * directions four times, so that a side may consist of several edges. The options set the
 * tolerance, may demand exactly four edges, and choose the iterator that feeds the shared test.
 */
#include "faceops/queries/IsFaceBoundaryUVRectOptions.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "topology/faces/Face.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// Whether the edges follow isolines and change between the two directions four times, all the way round.
template <class Iter>
bool hasFourSides(Iter& edges, Face const* face, double uvTol) {
  int numTurns = 0, firstDir = -1, lastDir = -1;
  for (; !edges.isDone() && numTurns <= 4; edges.increment()) {
    Edge const* const edge = edges.data();
    if (!edge) return A_FAIL(false, 8, "Null edge in isFaceBoundaryUVRect.");
    int const side = edge->getSide(face);
    if (side < 0) {
      return A_FAIL(false, 8, "Corrupt topology in isFaceBoundaryUVRect; function needs error return");
    }
    int dir;
    if (!edgeIsIsoparametric(edge, side, &dir, nullptr, uvTol)) return false;
    if (firstDir < 0) firstDir = lastDir = dir;
    numTurns += dir != lastDir;
    lastDir = dir;
  }
  // The last edge meets the first, so a change there counts too. Directions 0, 1, 0, 1 give 3
  // turns plus that one; a loop that starts within a side, 0, 1, 0, 1, 0, has all 4 already.
  return numTurns + (firstDir != lastDir) == 4;
}

}

bool isFaceBoundaryUVRect(Face const* face, IsFaceBoundaryUVRectOptions const* givenOptions) {
  if (!face) return A_FAIL(false, 5, "Invalid input for isFaceBoundaryUVRect.");
  IsFaceBoundaryUVRectOptions const options(givenOptions);
  EdgeLoop const* const loop = face->getFirstLoop();
  if (!loop || loop->nextLoop() || loop->isOpen()) return false;

  ConstEdgeLoopIter edges(loop);
  if (options.getOnlyAllowFourEdges()) {
    int numEdges = 0;
    // Counted with the plain iterator, whichever one walks the loop below.
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) ++numEdges;
    if (numEdges != 4) return false;
  }
  if (!options.getAllowSingularties()) return hasFourSides(edges, face, options.getUVTol());
  VirtualEdgeLoopIter closedEdges;
  closedEdges.init(loop);
  return hasFourSides(closedEdges, face, options.getUVTol());
}
