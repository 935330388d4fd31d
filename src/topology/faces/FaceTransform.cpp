#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/SurfacePoles.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

Err Face::transformIsolatedFace(Trf const& trf) {
  if (!m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::transformIsolatedFace.");
  notifyWatcherBeforeChange();
  if (usesSharedSurface())
    return A_FAIL(ERR_FAILURE, 5, "Face::transformIsolatedFace is not implemented for faces that use shared surfaces.");
  bool mirror = false;
  double scale = 1;
  bool const conformal = trf.isConformal(&mirror, &scale);
  return transform(trf, conformal, mirror, scale, /*edgesHandledByCaller=*/false) ? ERR_FAILURE : ERR_SUCCESS;
}

Err Face::transformIsolatedFace(Trf const& trf, bool conformal, bool mirror, double scale) {
  notifyWatcherBeforeChange();
  return transform(trf, conformal, mirror, scale, /*edgesHandledByCaller=*/false) ? ERR_FAILURE : ERR_SUCCESS;
}

namespace {

bool hasNeighbors(Face const* face) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
    if (it.data()->getOtherFace(face)) return true;
  return false;
}

// Carries the points of the edges over into the parameters that the surface has now. The scaled arcs are arcs still.
Err transformEdgePnts(Face* face, TrfUV const& trfUV) {
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    int const side = edge->getSide(face);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
    uint8_t const arcBit = edge->m_edgeFlags & EF_ARC;
    Err const err = edge->transformEdgePnts(side, trfUV);
    edge->m_edgeFlags |= arcBit;
    if (err) return A_FAIL(ERR_FAILURE, 5, "GEdge::transformEdgePnts failed.");
  }
  return ERR_SUCCESS;
}

// The map to the offset of a cone takes edges off the apex, along the rulings. They are to end at the new one.
void returnToApex(Face* face, TrfUV const& map) {
  UV apex;
  if (face->surfaceType() != SURF_TYPE_CONESURF || map.transformPoint(apex)) return;
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    int const side = edge->getSide(face);
    for (int end : {0, 1}) {
      EdgePnt const& pnt = end == 0 ? edge->m_first : edge->m_last;
      if (almostEqual(pnt[side][1], apex.v)) shiftEdgePntsToPole(edge, side, end, /*v=*/0);
    }
  }
}

Err refineEdges(Face* face, double scale) {
  for (EdgeLoopIter it(face); !it.isDone(); it.increment())
    if (it.data()->refineTessellationForScaling(scale))
      return A_FAIL(ERR_FAILURE, 5, "Edge::refineTessellationForScaling failed.");
  return ERR_SUCCESS;
}

}

Err Face::transform(Trf const& trf, bool conformal, bool mirror, double scale, bool edgesHandledByCaller) {
  if (!m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::transform.");
  if (!conformal) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face transforms must be conformal.");
  bool const isScaled = !almostEqual(scale, 1.0);
  if (scale <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Negative scale for transform?");
  if (isScaled && numFaceRegions() > 0) return A_FAIL(ERR_FAILURE, 5, "Cannot scale a face with FaceRegions.");
  if (!edgesHandledByCaller && isActive() && hasNeighbors(this))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Non-isolated face passed to transformIsolatedFace.");

  notifyWatcherBeforeChange();
  m_info.clearBBoxInControlId();
  bool const hasOwnSurface = !usesSharedSurface();
  TrfUV trfUV;
  if (hasOwnSurface) {
    if (m_pSurf->transformWithHints(trf, conformal, mirror, scale, isScaled ? &trfUV : nullptr)) return ERR_FAILURE;
    if (mirror) {
      // The surface turned its orientation flag to keep its side. That is for the flag of the face to do.
      m_pSurf->reverseOrientation();
      flipNormal();
    }
  }
  if (mirror && isActive())
    for (EdgeLoop* loop = getFirstLoop(); loop; loop = loop->nextLoop()) loop->flipDir(/*pairwise=*/true);

  if (isScaled && isActive()) {
    // How a master surface changed its parameters is not known here.
    if (!hasOwnSurface) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in Face::transform.");
    if (transformEdgePnts(this, trfUV) || (!edgesHandledByCaller && refineEdges(this, scale))) return ERR_FAILURE;
    updateEnvelope(/*updateLoops=*/true);
  }

  for (GFaceRegionIter it(this); !it.isDone(); it.increment()) {
    auto* const region = static_cast<Face*>(it.current());
    if (!region || !region->isKindOf(Face::s_GetARunTimeClass()))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency in Face::transform");
    if (region->transform(trf, conformal, mirror, scale, /*edgesHandledByCaller=*/true))
      return A_FAIL(ERR_FAILURE, 5, "Face was successfully transformed but one of its regions was not.");
  }
  freeViewSpecificData();
  return ERR_SUCCESS;
}

Err Face::offsetIsolatedFace(double distance, SurfaceOffsetOptions const* options) {
  notifyWatcherBeforeChange();
  if (isActive() && hasNeighbors(this))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Non-isolated face passed to offsetIsolatedFace.");
  if (!m_pSurf) return ERR_FAILURE;
  bool hasMap;
  TrfUV map;
  Owner<Surface> surface =
      m_pSurf->offset(isNormalFlipped() ? -distance : distance, options, /*err=*/nullptr, &hasMap, &map);
  if (!surface || (options && refinePoles(this, surface.get())) || transformEdgePnts(this, map)) return ERR_FAILURE;
  returnToApex(this, map);
  m_pSurf = std::move(surface);
  updateEnvelopeOptimizeLoopChains(nullptr);
  freeViewSpecificData();
  return ERR_SUCCESS;
}
