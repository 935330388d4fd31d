/*
 * Copies a face whose surface is a reference into its geometry's table of shared surfaces, and
 * makes the copy refer to the target's table instead. The caller's map carries source indices to
 * target indices from one call to the next, so faces that shared a surface still share one after
 * copying. It therefore has to be the same map for all faces going to one target, and a fresh one
 * for another target.
 */
#include "basalt/diagnostics/Reports.h"
#include "surfaces/SharedSurface.h"
#include "surfaces/SurfaceCast.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

// -1: there is none.
static int findSharedSurfaceIdx(Face const& face, Geometry const* geom) {
  auto const* const wrapper = surfaceCast<SharedSurface>(face.getOwnSurface());
  if (!wrapper || wrapper->getGeometry() != geom) return A_FAIL(-1, 5, "Null or invalid SharedSurface.");
  return wrapper->getSharedSurfInfo() ? wrapper->getSharedSurfInfoIdx() : -1;
}

Face* Geometry::copyFaceWithSharedSurface(Face const* face, Geometry* target, crs::Map<int, int>& sharedSurfIdxMap,
                                          FaceHist const* hist, bool copyEnvelope, bool acquire) const {
  if (!face || !target) return A_FAIL(nullptr, 5, "Invalid input for Geometry::copyFaceWithSharedSurface.");
  int const sourceIdx = findSharedSurfaceIdx(*face, this);
  // A wrapper without a shared record ends here too, with null but no report.
  if (sourceIdx < 0) return nullptr;

  auto found = sharedSurfIdxMap.find(sourceIdx);
  if (found == sharedSurfIdxMap.end()) {
    // Within one geometry the existing record is reused, so the index maps to itself.
    int targetIdx = sourceIdx;
    if (target != this) {
      // The record joins the table with its master: one without would make every later transform fail.
      Surface const* const master = m_sharedSurfInfo[sourceIdx]->m_oSurf.get();
      if (!master) return A_FAIL(nullptr, 5, "SharedSurface has a null master surface.");
      Owner<SharedSurfInfo> info(new SharedSurfInfo);
      info->m_oSurf = master->copy(/*copyEnvelope=*/true);
      if (!info->m_oSurf) return A_FAIL(nullptr, 5, "Cannot copy surface.");
      // The size before appending is the index of the new record. If the target holds 2 records,
      // source index 4 maps to 2, and the next face with index 4 finds that entry and copies no
      // surface.
      targetIdx = target->m_sharedSurfInfo.size();
      target->m_sharedSurfInfo.append(std::move(info));
    }
    // Entered only once the record is in place, so a failed surface copy leaves no entry behind.
    found = sharedSurfIdxMap.emplace(sourceIdx, targetIdx).first;
  }
  if (found->second < 0) return A_FAIL(nullptr, 5, "newSharedSurfInfoIdx is invalid.");

  Owner<SharedSurface> wrapper(new SharedSurface(target, found->second));
  if (wrapper->surfaceType() != SURF_TYPE_SHAREDSURFACE) return A_FAIL(nullptr, 5, "Null or invalid SharedSurface.");
  Face* const copy = face->copyWithSharedSurface(wrapper, target, hist, copyEnvelope, acquire);
  if (!copy) return A_FAIL(nullptr, 5, "Cannot copy face.");
  Envelope envelope;
  if (face->getEnvelope(&envelope) == ERR_SUCCESS) copy->updateEnvelopeForEnv(envelope, /*force=*/false);
  return copy;
}
