#include "solids/blends/CapFace.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/GeomGeneratorUtil.h"
#include "solids/blends/CappingShell.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "CappingShell";

namespace {

Err makeCapSurface(CurveLoop const& loop, TessEpsCntrl const& tols, Owner<Surface>* surface) {
  // Of whole sides, so that a ruled surface doesn't end at the joint of two pieces.
  Owner<CurveLoop> const merged = loop.copy(/*keepTags=*/true);
  if (merged->aggregateAdjacentCurves(tols))
    return A_FAIL(ERR_FAILURE, 5, "Failure in aggregating the curves in the curve loop");
  if (merged->makeSurface(surface, /*tols=*/nullptr, /*useStrata=*/true))
    return A_FAIL(ERR_FAILURE, 5, "Failure in making a surface for the curve loop");
  return *surface ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Failed to create a surface");
}

XYZ getCapNormal(Surface const& surface) {
  if (auto const* const plane = dynamic_cast<Plane const*>(&surface)) return plane->getNorm();
  XYZ point, normal;
  surface.evaluate(UV(0.5, 0.5), point, /*D1=*/nullptr, /*D2=*/nullptr, normal);
  return normal;
}

// A tag can still lead into the geometry of an earlier regeneration. The face must not share edges with that.
void forgetEdgesElsewhere(OwnerArr<CurveLoop> const& loops, Geometry const& geometry) {
  GeomGenerator& generator = *geometry.getCurGeomGenerator();
  for (int i = 0; i < loops.size(); ++i) {
    for (int tag : loops[i]->getTags())
      if (tag != -1 && generator.getGeomFromId(tag) && !findCapEdge(tag, geometry)) generator.clearGeomTableEntry(tag);
  }
}

// A face whose points along a curve don't fit the edge that is there gets one of its own, which leaves a gap in the shell.
bool sharesEdges(Face const* face, OwnerArr<CurveLoop> const& loops, GeomGenerator const& generator) {
  for (int i = 0; i < loops.size(); ++i) {
    for (int tag : loops[i]->getTags()) {
      auto const* const edge = tag == -1 ? nullptr : dynamic_cast<Edge const*>(generator.getGeomFromId(tag));
      if (edge && edge->getSide(face) < 0) return false;
    }
  }
  return true;
}

void discardFace(Face* face, Geometry& geometry) {
  GeomGenerator const& generator = *geometry.getCurGeomGenerator();
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      // The tag still leads to the edge that wasn't shared.
      if (generator.getGeomFromId(it.data()->getTag()) != it.data()) it.data()->setTag(-1);
    }
  }
  geometry.removeFace(face, /*makeInactive=*/false);
}

}

int reserveCapEdgeTag(GeomGenerator& generator, CappingHistInfo const& histInfo, int curveTag) {
  return reserveTag(generator,
                    EdgeHist(histInfo.m_edgeHistType, curveTag, histInfo.m_capIndex, histInfo.m_edgeHistKey));
}

Edge* findCapEdge(int tag, Geometry const& geometry) {
  auto* const edge = dynamic_cast<Edge*>(geometry.getCurGeomGenerator()->getGeomFromIdForWrite(tag));
  return geometry.ownsEdge(edge) ? edge : nullptr;
}

Err makeCapFace(OwnerArr<CurveLoop> const& loops, CappingHistInfo const& histInfo, int faceSubKey, Geometry* geometry,
                Face** capFace) {
  if (capFace) *capFace = nullptr;
  if (loops.empty() || !loops[0]) return A_FAIL(ERR_FAILURE, 8, "Invalid curve loops");
  if (!geometry) return A_FAIL(ERR_FAILURE, 8, "NULL Geometry");
  TessEpsCntrl const& tols = geometry->getTessEpsCntrl();
  Owner<Surface> surface;
  if (Err const err = makeCapSurface(*loops[0], tols, &surface)) return err;
  bool const isFlipped = !loops[0]->isCCW(getCapNormal(*surface), tols);

  forgetEdgesElsewhere(loops, *geometry);
  // The geometry gets a finished face: one that fails half-way would keep the edges of the side faces to itself.
  FaceHist const hist(histInfo.m_faceHistType, histInfo.m_faceHistKey, faceSubKey);
  Face* const face = geometry->addFace(
      loops, *surface, &hist, histInfo.m_capIndex, histInfo.m_edgeHistKey, /*twoSided=*/false, /*edgeCurves=*/nullptr,
      /*projectionDir=*/nullptr, /*edgesById=*/nullptr, /*normalFlipped=*/false, /*useCurveIdsAsTags=*/true,
      /*bAttachFaceToGeom=*/false);
  if (!face) return A_FAIL(ERR_FAILURE, 5, "Could not add face");
  face->setNormalFlipped(isFlipped);
  geometry->acquireFace(face);
  if (!sharesEdges(face, loops, *geometry->getCurGeomGenerator())) {
    discardFace(face, *geometry);
    return A_FAIL(ERR_FAILURE, 5, "Could not add face");
  }
  if (capFace) *capFace = face;
  return ERR_SUCCESS;
}
