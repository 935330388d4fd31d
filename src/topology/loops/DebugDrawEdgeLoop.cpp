// Draws a loop for debugging. The host finds the entry by its name.

#include "basalt/diagnostics/Reports.h"
#include "topology/DebugDraw.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "Edge";

static bool drawVertex(Edge const& edge, double t) {
  XYZ pnt;
  if (edge.evalxyz(t, pnt, nullptr, nullptr)) {
    return A_FAIL(false, 8, "Edge::evalxyz failed in dbgDrawEdgeLoopInternal.");
  }
  dbgDrawPoint(pnt);
  return true;
}

extern "C" void dbgDrawEdgeLoopInternal(GEdgeLoop const* gLoop) {
  if (!gLoop) return A_WARN(8, "Invalid input for dbgDrawEdgeLoopInternal.");
  GFace const* const face = gLoop->m_pFace;
  if (!face) return A_WARN(8, "Invalid input for dbgDrawEdgeLoopInternal: GEdgeLoop has no face.");
  auto const* loop = static_cast<EdgeLoop const*>(gLoop);
  while (loop && !loop->first()) loop = loop->nextLoop();
  if (!loop) return;
  for (GEdgeBase const* node = loop->first(); node && !node->isLoop();) {
    auto const* const edge = static_cast<Edge const*>(node);
    int const side = edge->getSide(face);
    A_REQUIRE(side >= 0);
    if (dbgDrawGNode(edge)) return;
    double const end = edge->runsWithLoop(side) ? 1 : 0;
    // An edge starts where the one before it ends, but for the first of an open loop.
    if (edge == loop->first() && loop->isOpen() && !drawVertex(*edge, 1 - end)) return;
    if (!drawVertex(*edge, end)) return;
    node = edge->m_next[side];
  }
}
