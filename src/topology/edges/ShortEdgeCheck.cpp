#include "topology/edges/ShortEdgeCheck.h"

#include "basalt/diagnostics/DebugMode.h"
#include "intersection/edgeCrossings/EdgeEnds.h"

static DebugModes::DebugMode const s_checkForShortEdges(
    "CheckForShortEdges", 5, "Check for unacceptably short edges created by various geometry utilities.");

void checkForShortEdge(Edge const* edge, TessEpsCntrl const& tols) {
  if (!s_checkForShortEdges.isSet()) return;
  bool isTooShort;
  (void)isEdgeTooShort(edge, &tols, /*warn=*/true, &isTooShort);
}
