#include "intersection/faceSurface/CheckIfCurveOverlapsFace.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

Err checkIfCurveOverlapsFace(GCurve const* curve, Face const* face, bool* overlaps) {
  if (overlaps) *overlaps = false;
  if (!curve || !face) return ERR_BAD_ARGUMENTS;
  Geometry scratch{TessEpsCntrl()};
  Arr<Edge*> edges;
  // The face is left as it is: the new edge refers to it, but isn't linked into its loops.
  if (const_cast<Face*>(face)->projectCurveOnto(curve, /*dir=*/nullptr, &scratch, &edges, /*trimToFace=*/false,
                                                /*reversed=*/false, /*histComputer=*/nullptr)) {
    return ERR_FAILURE;
  }
  if (edges.size() != 1) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in checkIfCurveOverlapsFace.");

  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    if (!edgesIntersect(it.data(), edges[0], face, /*paramA=*/nullptr, /*paramB=*/nullptr, /*ignoreEnds=*/false,
                        /*simpleTest=*/false, /*ignoreSharedVertices=*/false, /*crossesInsideA=*/nullptr,
                        /*crossesInsideB=*/nullptr, /*whereOnA=*/nullptr, /*whereOnB=*/nullptr, /*version=*/nullptr)) {
      continue;
    }
    if (overlaps) *overlaps = true;
    return ERR_SUCCESS;
  }

  XYZ middle;
  PntWithinState state;
  curve->evaluate(/*normalized=*/true, 0.5, middle);
  if (face->pntxyzWithinFace(middle, TessEpsCntrl(), &state)) return ERR_FAILURE;
  if (overlaps) *overlaps = state != PNT_OUTSIDE;
  return ERR_SUCCESS;
}
