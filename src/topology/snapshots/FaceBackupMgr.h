// Faces of a geometry as they were, by tag.
#pragma once

#include "topology/snapshots/NodeGeometry.h"

class GeomTable;

// The first backup of a tag stays.
class FaceBackupMgr {
  A_RUNTIME_PLAIN(FaceBackupMgr)

  int size() const { return int(m_faceBackup.size()); }
  bool hasFace(int tag) const { return m_faceBackup.count(tag) > 0; }
  void clear() { m_faceBackup.clear(); }

  void saveFace(Face const& face);
  void saveFace(int tag, FaceGeometry const& geometry);
  void clearUnnecessaryBackups(GeomTable const& table);
  Face* restoreFace(GeomTable const& table, int tag, Geometry* geom) const;

 private:
  crs::Map<int, FaceGeometry> m_faceBackup;
};
