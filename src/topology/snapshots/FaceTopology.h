// How the edges of a face hang together, by their tags.
#pragma once

#include "topology/snapshots/EdgeBackupMgr.h"
#include "topology/snapshots/FaceBackupMgr.h"

class EdgeLoop;

// The loops of one face. Recording answers ERR_FAILURE for nodes whose tags don't lead back to them in the table.
class FaceTopology {
  A_RUNTIME_PLAIN(FaceTopology)

  Arr<int> const& getArr() const { return m_edges; }
  bool isConsistent(bool warn) const;
  void addStoredTags(crs::Set<int>& tags) const;

  // Without a backup manager edges aren't backed up. Edges whose tags are keys of `excluded` are left out.
  Err storeTopology(Face const& face, GeomTable const& table, EdgeBackupMgr* edgeBackups,
                    crs::Map<int, NodeGeometry const*> const* excluded);
  // made: the nodes rebuilt so far in this geometry, by tag.
  Err reconstructFace(GeomTable const& table, FaceBackupMgr const& faceBackups, EdgeBackupMgr const& edgeBackups,
                      Geometry* geom, crs::Map<int, GNode*>& made) const;

 private:
  static bool isSound(void const* face);
  Err storeLoopTopology(Face const& face, EdgeLoop const& loop, GeomTable const& table, EdgeBackupMgr* edgeBackups,
                        crs::Map<int, NodeGeometry const*> const* excluded);
  Err storeEdgeTopology(Face const& face, int countIndex, Edge const& edge, GeomTable const& table,
                        EdgeBackupMgr* edgeBackups);

  int32_t m_id = -1;  // the face's tag
  // For each loop the number of its edges, then their codes: tag + 1 where the face is on side 0, -(tag + 1) where it is on
  // side 1.
  Arr<int> m_edges;
};
