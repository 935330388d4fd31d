// The table of master surfaces that faces of a geometry share, and what moves from one geometry to another.
//
// A face on a master surface owns a wrapper that holds the master's place in the table. The wrappers follow when a record
// leaves the table or moves to another one.
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GVisitor.h"
#include "surfaces/SharedSurface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

// Sharing

Err Geometry::shareSurface(Face* face) {
  if (face) face->notifyWatcherBeforeChange();
  if (!face || !face->m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::shareSurface.");
  if (!surfaceSharingIsAllowed())
    return A_FAIL(ERR_FAILURE, 5, "Geometry::shareSurface called while surface sharing is disabled.");
  if (face->usesSharedSurface()) return ERR_SUCCESS;
  int i = 0;
  while (i < m_faces.size() && m_faces[i] != face) ++i;
  if (i == m_faces.size()) return A_FAIL(ERR_FAILURE, 5, "Input face was not found in Geometry.");

  // The face gives its surface away when nothing can fail any more.
  m_sharedSurfInfo.append(new SharedSurfInfo);
  int const last = m_sharedSurfInfo.size() - 1;
  Owner<Surface> wrapper(new SharedSurface(this, last));
  Envelope envelope;
  if (!face->m_pSurf->getEnvelope(&envelope)) wrapper->updateEnvelopeForEnv(envelope);
  m_sharedSurfInfo[last]->m_oSurf = std::exchange(face->m_pSurf, std::move(wrapper));
  return ERR_SUCCESS;
}

Err Geometry::unShareSurface(Face* face) {
  if (face) face->notifyWatcherBeforeChange();
  if (!face || !face->m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::unshareSurface.");
  if (!face->usesSharedSurface()) return ERR_SUCCESS;
  auto* const wrapper = dynamic_cast<SharedSurface*>(face->m_pSurf.get());
  if (!wrapper) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between Face::usesSharedSurface() and downcast().");
  if (wrapper->m_pGeom != this)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input: shared surface has wrong Geometry.");
  int const idx = wrapper->m_sharedSurfInfoIdx;
  if (idx < 0 || idx >= m_sharedSurfInfo.size()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid shared surface index.");

  Surface const* const master = wrapper->getMasterSurface();
  if (!master) return ERR_FAILURE;
  Owner<Surface> copy = master->copy(/*copyEnvelope=*/false);
  if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy surface.");
  Envelope envelope;
  if (!wrapper->getEnvelope(&envelope)) copy->updateEnvelopeForEnv(envelope);

  wrapper->m_bConstructedOk = false;  // its reference is released here, whatever the table allows a wrapper that goes
  face->m_pSurf = std::move(copy);
  releaseSharedSurface(idx);
  return ERR_SUCCESS;
}

SharedSurfInfo const* Geometry::getSharedSurfaceInfo(int sharedSurfInfoIdx) const {
  if (sharedSurfInfoIdx < 0) return A_FAIL(nullptr, 5, "Invalid input for Geometry::getSharedSurfaceInfo.");
  if (sharedSurfInfoIdx >= m_sharedSurfInfo.size())
    return A_FAIL(nullptr, 5, "Input sharedSurfInfoIdx is out of range.");
  return m_sharedSurfInfo[sharedSurfInfoIdx];
}

Err Geometry::registerSharedSurfaceDeletion(int sharedSurfInfoIdx) {
  if (destructorCalled()) return ERR_SUCCESS;
  if (sharedSurfInfoIdx < 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::registerSharedSurfaceDeletion.");
  if (sharedSurfInfoIdx >= m_sharedSurfInfo.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input sharedSurfInfoIdx is out of range.");
  releaseSharedSurface(sharedSurfInfoIdx);
  return ERR_SUCCESS;
}

template <class Visit>
void Geometry::visitSharedSurfaces(GFace const* face, Visit visit) {
  if (auto* const own = dynamic_cast<Face const*>(face))
    if (auto* const shared = dynamic_cast<SharedSurface*>(own->m_pSurf.get())) visit(*shared);
  for (GFaceRegionIter it(face); !it.isDone(); it.increment()) visitSharedSurfaces(it.current(), visit);
}

// The last reference takes the record along, and the records behind it move down.
void Geometry::releaseSharedSurface(int sharedSurfInfoIdx) {
  SharedSurfInfo* const info = m_sharedSurfInfo[sharedSurfInfoIdx];
  if (!info || info->m_refCount == 0 || --info->m_refCount > 0) return;
  m_sharedSurfInfo.remove(sharedSurfInfoIdx);
  for (int i = 0; i < m_faces.size(); ++i)
    visitSharedSurfaces(m_faces[i], [&](SharedSurface& shared) {
      if (shared.m_pGeom == this && shared.m_sharedSurfInfoIdx > sharedSurfInfoIdx) --shared.m_sharedSurfInfoIdx;
    });
}

// Moving to another geometry

void Geometry::transferContent(Geometry* source) {
  if (!source || source == this)
    return A_WARN(8, "Invalid input for Geometry::transferContent; geometry corruption is likely.");
  int const firstFace = m_faces.size(), firstSurface = m_sharedSurfInfo.size();
  m_faces.appendAll(std::move(source->m_faces));
  m_pEdges.appendAll(std::move(source->m_pEdges));
  ModelGNodeSetter(nullptr).traverse(*this);
  if (source->m_sharedSurfInfo.empty()) return;

  m_sharedSurfInfo.appendAll(std::move(source->m_sharedSurfInfo));
  for (int i = firstFace; i < m_faces.size(); ++i) {
    auto const* const face = dynamic_cast<Face const*>(m_faces[i]);
    if (!face || !face->m_pSurf) A_WARN(8, "Null face or surface in Geometry!");
    visitSharedSurfaces(m_faces[i], [&](SharedSurface& shared) {
      if (shared.m_pGeom != source) return;
      shared.m_pGeom = this;
      shared.m_sharedSurfInfoIdx += firstSurface;
    });
  }
}
