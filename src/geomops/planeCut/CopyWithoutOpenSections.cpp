#include "geomops/planeCut/CopyWithoutOpenSections.h"

#include "surfaces/analytic/Plane.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/faces/Face.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static bool comesToPlane(EdgeLoop const* loop, Plane const& plane, TessEpsCntrl const& tols) {
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    double range[2];
    if (it.data()->findExtremaInDirection(plane.getNorm(), tols, range, plane.getOrigin()) ||
        range[0] < tols.getVertexEps()) {
      return true;
    }
  }
  return false;
}

// Its edges stay with their other faces, on side 0.
static Err removeLoop(EdgeLoop* loop, Geometry& geom) {
  Arr<Edge*> shared;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Face const* const other = it.data()->getOtherFace(loop->getFace());
    if (other && other != loop->getFace()) shared.append(it.data());
  }
  if (Err const err = removeLoopFromFace(loop, &geom)) return err;
  for (Edge* edge : shared)
    if (!edge->getFace(0)) edge->swapSides();
  return ERR_SUCCESS;
}

Owner<Geometry> copyWithoutOpenSections(Geometry const& body, Plane const& plane,
                                        crs::Map<Face const*, Face const*>* copyToBody) {
  GeomCopyData::FaceMap copies;
  Owner<Geometry> rest(body.copy(GeomCopyData(/*generator=*/nullptr).setSrc2CopyMaps(&copies, /*edges=*/nullptr)));
  if (!rest) return nullptr;
  for (auto const& [face, copy] : copies) (*copyToBody)[copy] = face;

  Arr<EdgeLoop*> loops;
  for (ActiveFaceIter it(rest.get()); !it.isDone(); it.increment())
    for (EdgeLoop* loop = it.data()->getFirstLoop(); loop; loop = loop->nextLoop())
      if (loop->isOpen() && comesToPlane(loop, plane, body.getTessEpsCntrl())) loops.append(loop);
  if (loops.empty()) return nullptr;
  for (EdgeLoop* loop : loops) {
    Face* const face = loop->getFace();
    if (removeLoop(loop, *rest)) return nullptr;
    if (!face->getFirstLoop()) rest->removeFace(face, /*makeInactive=*/false);
  }

  double range[2];
  bool const isAllKept = rest->findExtremaInDirection(plane.getNorm(), range, plane.getOrigin()) == ERR_SUCCESS &&
                         range[0] >= -body.getVertexTol();
  if (isAllKept) return nullptr;
  rest->setCurGeomGenerator(body.getCurGeomGenerator());
  return rest;
}
