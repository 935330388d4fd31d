/*
 * Lists the edges of a face in the order in which the loop iterator visits them. The edgesToArray
 * functions append, so the edges of several faces can be gathered in one array.
 */
#include "faceops/queries/FaceEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

void edgesToArray(Face* face, Arr<Edge*>* edges) {
  if (!face || !edges) return A_WARN(8, "Bad argument(s) to edgesToArray");
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) edges->append(it.data());
}

void edgesToArray(Face const* face, Arr<Edge const*>* edges) {
  if (!face || !edges) return A_WARN(8, "Bad argument(s) to edgesToArray");
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) edges->append(it.data());
}

void getFaceEdges(Face* face, Arr<Edge*>* edges) {
  // Starts afresh, so a null face leaves an empty array.
  edges->clear();
  edgesToArray(face, edges);
}
