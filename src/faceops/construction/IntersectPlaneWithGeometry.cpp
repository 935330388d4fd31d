#include "faceops/construction/IntersectPlaneWithGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceUtil";

static void tagEdgesByCutFaces(Face* section, Geometry const& geom, GeomGenerator const* generator) {
  for (EdgeLoopIter it(section); !it.isDone(); it.increment()) {
    int const cutFaceTag = it.data()->getOtherFaceTag(section);
    if (cutFaceTag == -1) {
      A_WARN(8, "Untagged edge from cutWithPlane?");
      continue;
    }
    FaceHist hist;
    bool const isKnown = generator && !generator->getFaceHistForId(cutFaceTag, &hist);
    takeOverTag(geom, it.data(), isKnown ? hist.getKeys()[1] : -1);
  }
}

Err intersectPlaneWithGeometry(Geometry* geom, Geometry* target, GeomGenerator const* generator, Plane& plane,
                               int faceTag, Face** section, CutWithPlaneOptions const& options) {
  if (!geom || !target || !section) return ERR_FAILURE;
  *section = nullptr;
  Face* cutFace = nullptr;
  geom->cutWithPlaneInPlace(plane, options, /*fullyInside=*/nullptr, &cutFace);
  if (!cutFace) return ERR_SUCCESS;

  tagEdgesByCutFaces(cutFace, *geom, generator);
  Face* const copy =
      cutFace->standAloneCopy(target, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/true,
                              /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                              /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return ERR_FAILURE;
  takeOverTag(*target, copy, faceTag);
  target->acquireFace(copy);
  *section = copy;
  return ERR_SUCCESS;
}
