/*
 * Gets rid of loops in steps: out of the caller's list and off their edges first, and only then
 * deleted by the face that holds them.
 */
#include "topology/building/RemoveBadLoops.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Geometry";

void removeBadLoops(Arr<EdgeLoop*>& loops, Arr<EdgeLoop*>* outList) {
  for (EdgeLoop* loop : loops) {
    if (int const i = outList ? outList->find(loop) : -1; i >= 0) outList->remove(i);
    Face* const face = loop->getFace();
    loop->removeFromLoop();
    if (face) {
      face->deleteLoop(loop);
    } else {
      A_WARN(8, "Null face for EdgeLoop in removeBadLoops.");
    }
  }
  loops.clear();
}
