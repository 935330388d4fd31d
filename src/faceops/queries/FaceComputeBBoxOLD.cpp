/*
 * Measures boxes around a face, its loops and its edges in one walk over the boundary. Each edge's
 * box is widened and handed on to its loop as it is, while the face's box collects the boxes
 * without margin, adds the interior and is widened once at the end.
 */
#include "faceops/queries/FaceComputeBBoxOLD.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GOutliner.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceComputeBBoxOLD";

static Outline computeEdgeOutline(Edge const* edge) {
  Outline outline;
  for (int i = 0; i < edge->numPnts(); ++i) {
    XYZ pnt;
    if (!edge->getEdgePntXyz(i, pnt)) outline.addPoint(pnt);
  }
  return outline;
}

// The outline before it got its margin. Rounding must not turn a flat one inside out.
static Outline withoutMargin(Outline const& widened, double margin) {
  // Boxes that are already widened are all that is at hand, so the margin is taken off again here.
  // If rounding turns a flat side into 1.0000001..0.9999999, both ends are held at the middle, 1.
  Outline raw;
  for (int i = 0; i < 3; ++i) {
    double const middle = (widened.m_min[i] + widened.m_max[i]) / 2;
    raw.m_min[i] = std::min(widened.m_min[i] + margin, middle);
    raw.m_max[i] = std::max(widened.m_max[i] - margin, middle);
  }
  return raw;
}

Err Face_computeBBoxOLD(Face const* face, double margin, Outline* outline, crs::Map<Edge const*, Outline>* edgeOutlines,
                        crs::Map<EdgeLoop const*, Outline>* loopOutlines, bool keepCachedOutlines) {
  if (outline) outline->makeEmpty();
  if (edgeOutlines && !keepCachedOutlines) edgeOutlines->clear();
  if (loopOutlines && !keepCachedOutlines) loopOutlines->clear();
  if (!face || (!outline && !edgeOutlines && !loopOutlines))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face_computeBBoxOLD.");

  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Outline ownOutline;
      Outline& widened = edgeOutlines ? (*edgeOutlines)[it.data()] : ownOutline;
      // An outline that isn't empty was kept from an earlier call and is taken as already widened,
      // so it must have been made with the same margin.
      if (widened.isEmpty()) {
        widened = computeEdgeOutline(it.data());
        if (margin < 0) return ERR_FAILURE;
        widened.addMargin(margin);
      }
      if (outline && !widened.isEmpty()) outline->add(withoutMargin(widened, margin));
      if (loopOutlines) (*loopOutlines)[loop].add(widened);
    }
  }
  if (!outline) return ERR_SUCCESS;

  // A curved face can bulge beyond its edges, so their boxes alone don't bound it.
  GOutliner outliner;
  outliner.addGFaceInterior(*face);
  outline->add(outliner.getOutline());
  if (margin < 0) return ERR_FAILURE;
  outline->addMargin(margin);
  return ERR_SUCCESS;
}
