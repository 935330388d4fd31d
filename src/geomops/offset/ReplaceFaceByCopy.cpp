#include "geomops/offset/ReplaceFaceByCopy.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/EdgeOnFace.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryUtil";

// The copy takes the place of the edge in the neighbour's loop.
static Edge* copyEdgeToFace(Geometry* geom, Edge* edge, int side, Face* newFace) {
  EdgeHist const hist(CopiedEdge, edge->getTag(), -1, -1);
  Edge* const copy = edge->copy(geom, &hist, /*copyLinks=*/true, /*keepTag=*/false);
  copy->setGStyleId(edge->getGStyleId());
  copy->setFace(side, newFace);
  if (Face* const neighbour = edge->getFace(1 - side)) {
    copy->insertAfter(edge, neighbour, /*updateEnvelopes=*/false);
    edge->removeFromLoop(neighbour, /*updateFaceEnvelope=*/false);
    edge->setFace(1 - side, nullptr);  // so that it goes with the old face
  }
  return copy;
}

// Faces with the same tag count as one face in a boundary: next to such a neighbour it isn't that of the face alone.
static bool isBoundaryOfFace(Arr<Arr<EdgeOnFace>> const& loops, Face const* face) {
  int numMissing = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
    numMissing += it.data()->getFace(0) != it.data()->getFace(1);
  for (Arr<EdgeOnFace> const& chain : loops) {
    for (EdgeOnFace const& place : chain) {
      if (place.m_pEdge->getSide(face) < 0) return false;
      --numMissing;
    }
  }
  return numMissing == 0;
}

Err replaceFaceByCopy(Geometry* pGeom, Face* pFace, FaceHist const* pFaceHist, Face** ppNewFace) {
  if (ppNewFace) *ppNewFace = nullptr;
  if (!pGeom || !pFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for replaceFaceByCopy.");
  bool const hasGenerator = pGeom->getCurGeomGenerator() != nullptr;
  if (pFaceHist && !hasGenerator) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "pFaceHist is provided but pGeom has no current GeomGenerator.");
  }
  Surface const* const surface = pFace->getSurface();
  Owner<Surface> newSurface = surface ? surface->copy(/*copyEnvelope=*/false) : nullptr;
  if (!newSurface) return A_FAIL(ERR_FAILURE, 5, "Cannot copy surface.");
  Arr<Arr<EdgeOnFace>> loops;
  crs::Set<Face*, std::less<Face*>> const faces = {pFace};
  if (getFaceSetBoundary(&faces, &loops, /*backwards=*/false)) return ERR_FAILURE;
  if (!isBoundaryOfFace(loops, pFace)) return A_FAIL(ERR_FAILURE, 5, "Invalid face index.");

  FaceHist const copiedFace(CopiedFace, pFace->getTag(), -1);
  FaceHist const* const hist = pFaceHist ? pFaceHist : hasGenerator ? &copiedFace : nullptr;
  auto* const newFace = new Face(hist, newSurface.release(), pGeom, pFace->isNormalFlipped());
  newFace->setFlag(GF_CARRIED_10, pFace->isFlagSet(GF_CARRIED_10));
  for (Arr<EdgeOnFace> const& chain : loops) {
    auto* const loop = new EdgeLoop(newFace, /*isOpen=*/false);
    newFace->appendLoop(loop);
    for (EdgeOnFace const& place : chain) {
      Edge* const edge = place.m_pEdge;
      loop->append(copyEdgeToFace(pGeom, edge, edge->getSide(pFace), newFace), /*updateEnvelopes=*/true);
    }
  }
  pGeom->removeFace(pFace, /*makeInactive=*/true);
  newFace->updateEnvelope(/*updateLoops=*/true);
  if (ppNewFace) *ppNewFace = newFace;
  return ERR_SUCCESS;
}
