// Edges of loops that lie on each other.

#include "topology/edges/EdgesAreDegen.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

// Between the same two faces, and straight on one of them.
static bool areDegenPair(Edge const* a, Edge const* b, TessEpsCntrl const& tol, bool noScale) {
  for (int side : {0, 1}) {
    Face const* const face = a->getFace(side);
    if (face != b->getFace(0) && face != b->getFace(1)) return false;
  }
  bool const sidesAgree = a->getFace(0) == b->getFace(0);
  for (int side : {0, 1}) {
    if (!a->getFace(side)) continue;  // every edge is straight where there is no face
    if (!a->lineOnFace(side) || !b->lineOnFace(sidesAgree ? side : 1 - side)) continue;
    return edgesAreDegen(a, b, a->getFace(side), tol, /*signTest=*/true, /*oppositeOnly=*/true, noScale);
  }
  return false;
}

bool EdgeLoop::foundDegenEdges(TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options, Edge** edge1,
                               Edge** edge2) {
  for (EdgeLoopIter it(this); !it.isDone(); it.increment()) {
    EdgeLoopIter later = it;
    for (later.increment(); !later.isDone(); later.increment()) {
      if (!areDegenPair(it.data(), later.data(), tol, options.degenTestNoScale)) continue;
      *edge1 = it.data();
      *edge2 = later.data();
      return true;
    }
  }
  return false;
}

bool EdgeLoop::foundDegenEdges(EdgeLoop* other, TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options,
                               Edge** edge1, Edge** edge2) {
  for (EdgeLoopIter it(this); !it.isDone(); it.increment()) {
    for (EdgeLoopIter others(other); !others.isDone(); others.increment()) {
      if (!areDegenPair(it.data(), others.data(), tol, options.degenTestNoScale)) continue;
      *edge1 = it.data();
      *edge2 = others.data();
      return true;
    }
  }
  return false;
}
