/*
 * Keeps the shapes of faces by tag and makes new faces from them for a geometry. A face found in
 * the table is copied first and then reshaped by its backup if there is one; otherwise the backup
 * must supply the node. FaceTopology adds the loops to the result.
 */
#include "topology/snapshots/FaceBackupMgr.h"

#include "basalt/diagnostics/Journal.h"
#include "topology/faces/Face.h"
#include "topology/snapshots/ClearUnnecessaryBackups.h"

A_CLASS(FaceBackupMgr, ADDTable{8, 1, {A_FIELD(FaceBackupMgr, m_faceBackup)}})

void FaceBackupMgr::saveFace(Face const& face) {
  int const tag = face.getTag();
  if (hasFace(tag)) {
    FYI::fyiComment(AString::format("Snapshot - Already stored backup of this face (tag %d)", tag));
  } else {
    m_faceBackup.emplace(tag, FaceGeometry(face));
  }
}

void FaceBackupMgr::saveFace(int tag, FaceGeometry const& geometry) { m_faceBackup.emplace(tag, geometry); }

void FaceBackupMgr::clearUnnecessaryBackups(GeomTable const& table) { ::clearUnnecessaryBackups(m_faceBackup, table); }

Face* FaceBackupMgr::restoreFace(GeomTable const& table, int tag, Geometry* geom) const {
  GNode* face = nullptr;
  if (auto const* const live = dynamic_cast<Face const*>(table.getGNode(tag))) {
    // A face that carries another tag than the one it was found under is not copied, and its
    // backup isn't tried either.
    if (live->getTag() != tag) {
      FYI::fyiComment(AString::format("Snapshot - GeomTable has face with wrong id for %d", tag));
      return nullptr;
    }
    face = live->copy(/*hist=*/nullptr, geom, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
  }
  if (auto const backup = m_faceBackup.find(tag); backup != m_faceBackup.end())
    face = backup->second.restoreNode(face, geom);
  if (face) {
    // The caller finds the new face under the old tag, whichever way it was made.
    face->setTag(tag);
  } else {
    FYI::fyiComment(AString::format("Snapshot - Null face had no backup copy (tag %d)", tag));
  }
  return static_cast<Face*>(face);
}
