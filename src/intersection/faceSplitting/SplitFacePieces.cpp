/*
 * Helpers that tell the pieces of a split face apart and find the loop around a hole. The tag
 * functions boil the edges of a loop down to one number, starting the minimum from NO_EDGE_TAG,
 * which is what remains if no edge counts.
 */
#include "intersection/faceSplitting/SplitFacePieces.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSplitting/TracedLoop.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

// One point stands for the whole loop, so the answer holds only if the loop crosses none of the
// candidates. A point on a candidate's edge counts as not inside.
int getContainingLoop(EdgeLoop const* loop, Arr<EdgeLoop*> const& candidates, double tol) {
  if (!loop) return A_FAIL(-1, 5, "Bad input to getContainingLoop.");
  UV uv;
  if (loop->getFirstPnt(uv)) return -1;
  int innermost = -1;
  for (int i = 0; i < candidates.size(); ++i) {
    if (candidates[i]->pntWithin(uv, tol, /*edge=*/nullptr, /*box=*/nullptr, /*metric=*/nullptr, /*cache=*/nullptr) !=
        PNT_INSIDE) {
      continue;
    }
    bool isNested = innermost < 0;
    // The first hit is taken as it is, a later one only if it lies in the current one. With A
    // around B around C, the order B, A, C takes B, passes over A and ends at C.
    if (!isNested) (void)candidates[innermost]->containsLoop(candidates[i], DOUBLE_EPS, &isNested);
    if (isNested) innermost = i;
  }
  return innermost;
}

int getMinEdgeTag(EdgeLoop const* loop) {
  if (!loop) return A_FAIL(-1, 5, "Bad input to getMinEdgeTag.");
  int minTag = NO_EDGE_TAG;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) minTag = std::min(minTag, it.data()->getTag());
  return minTag;
}

// Tags

int getTagForSplitFace(TracedLoop const* loop) {
  if (!loop) return A_FAIL(-1, 5, "Bad input to getTagForSplitFace.");
  int minTag = NO_EDGE_TAG;
  for (int i = 0; i < loop->numEdges(); ++i) {
    Edge* edge = nullptr;
    bool isChainEdge = false, reversed = false;
    if (loop->getEdge(i, &edge, &isChainEdge, &reversed) || !isChainEdge) continue;
    // The sign goes in before the comparison: edges 7 forwards and 9 reversed give -9, and the
    // other side of the same cut gives -7.
    minTag = std::min(minTag, reversed ? -edge->getTag() : edge->getTag());
  }
  return minTag;
}

int getTagForSplitFaceNew(TracedLoop const* loop, bool negate) {
  if (!loop) return A_FAIL(-1, 5, "Bad input to getTagForSplitFaceNew.");
  int minTag = NO_EDGE_TAG, minChainTag = NO_EDGE_TAG;
  bool runsBackwards = false;
  for (int i = 0; i < loop->numEdges(); ++i) {
    Edge* edge = nullptr;
    bool isChainEdge = false, reversed = false;
    if (loop->getEdge(i, &edge, &isChainEdge, &reversed)) continue;
    minTag = std::min(minTag, edge->getTag());
    if (!isChainEdge || edge->getTag() >= minChainTag) continue;
    minChainTag = edge->getTag();
    runsBackwards = reversed;
  }
  if (minChainTag == NO_EDGE_TAG) return minTag;
  // Here the smallest tag is picked first and signed afterwards: 7 forwards and 9 reversed give 7,
  // the other side gives -7, and negate exchanges the two.
  return runsBackwards != negate ? -minChainTag : minChainTag;
}

void removeFacesFromGeometry(Arr<Face*> const& faces, Geometry* geom) {
  if (!geom) return;
  for (Face* face : faces) geom->removeFace(face, /*makeInactive=*/true);
}
