#include "geomops/offset/ResetGraphics.h"

#include "intersection/edgeCrossings/EdgePredicates.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

void resetGraphicsAndHideTangentEdges(Geometry* geom, double angleTol) {
  if (!geom) return;
  for (ActiveFaceIter face(geom); !face.isDone(); face.increment()) {
    face.data()->resetGInfo();
    face.data()->setRenderStyleId(ElementId());
    for (EdgeLoopIter it(face.data()); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      if (!edge->isPreferredFace(face.data())) continue;
      edge->resetGInfo();
      if (edgeFacesAreTangent(edge, angleTol, /*ignoreOrientation=*/false)) edge->setVisibleType(VT_HIDDEN);
    }
  }
}
