/*
 * Copies a face into a geometry, makes the copy visible and two-sided, and then gives its edges
 * fresh tags through the geometry's current generator. The geometry takes over the copy before the
 * edges are tagged.
 */
#include "faceops/construction/AddFaceToGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

static void tagEdges(Face* face, GeomGenerator* generator, ElementId elementId) {
  crs::Map<int, int> timesMet;
  // Edges with the tags 7, 7 and 9, met in this order, are registered as (7, 0), (7, 1) and (9,
  // 0). The count depends on the order of the loops, so a changed order gives edges other
  // identities.
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    edge->setGStyleId(elementId);
    int const tag = edge->getTag();
    edge->setTag(generator->updateForEdge(edge, EdgeHist(BooleanEdge, tag, timesMet[tag]++, -1)));
  }
}

Err addFaceToGeometry(Face* face, FaceHist const* hist, ElementId elementId, Geometry** geom) {
  if (!face || !geom || !*geom || !(*geom)->getCurGeomGenerator()) return ERR_FAILURE;
  face->updateEnvelope(/*updateLoops=*/true);
  (*geom)->setGStyleId(elementId);
  Face* const copy = face->standAloneCopy(*geom, hist, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/true,
                                          /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                          /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  // By now the source face's envelope and the geometry's style id have been updated; a failed copy
  // doesn't undo that.
  if (!copy) return A_FAIL(ERR_FAILURE, 8, "face copy failed.");

  copy->setVisibleType(VT_VISIBLE);
  copy->setFlag(GF_SHOWN | GF_CARRIED_9 | GF_TWO_SIDED, true);
  copy->setGStyleId(elementId);
  (*geom)->acquireFace(copy);
  tagEdges(copy, (*geom)->getCurGeomGenerator(), elementId);
  return ERR_SUCCESS;
}
