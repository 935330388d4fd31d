// How the faces and edges of a geometry hang together, by their tags.
#pragma once

#include "topology/geometry/Geometry.h"
#include "topology/snapshots/NodeGeometry.h"

class EdgeLoop;
struct DeletionParentsArgs;
struct UpdateForDeletionArgs;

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
  Err storeLoopTopology(Face const& face, EdgeLoop const& loop, GeomTable const& table, EdgeBackupMgr* edgeBackups,
                        crs::Map<int, NodeGeometry const*> const* excluded);
  Err storeEdgeTopology(Face const& face, int countIndex, Edge const& edge, GeomTable const& table,
                        EdgeBackupMgr* edgeBackups);

  int32_t m_id = -1;  // the face's tag
  // For each loop the number of its edges, then their codes: tag + 1 where the face is on side 0, -(tag + 1) where it is on
  // side 1.
  Arr<int> m_edges;
};

class GeometryTopology {
  A_RUNTIME_PLAIN(GeometryTopology)

  GeometryTopology() = default;
  explicit GeometryTopology(Geometry const& geom);
  GeometryTopology(GeometryTopology const& other) = default;
  GeometryTopology(GeometryTopology&& other) = default;

  bool isComplete() const { return m_complete; }
  void gatherStatistics(int& faces, int& edgeEntries, int& backedFaces, int& backedEdges) const;

  Err storeTopology(Geometry const& geom, GeomTable const& table, bool withBackups,
                    crs::Map<int, NodeGeometry const*> const* excluded);
  // Backs the node up before it changes. True: this record holds it.
  bool notifyBeforeGNodeChange(GNode const* node, int changingId, bool* edgeOfStoredGeometryChanges);
  void clearUnnecessaryBackups(GeomTable const& table);
  void addDeletionParents(DeletionParentsArgs* args, crs::Set<ElementId>* parents) const;
  void updateForDeletion(UpdateForDeletionArgs* args, crs::Closure1<ElementId, bool> const& isDeleted);
  Err reconstructGeometry(GeomTable const& table, NormalizeGeometryPredicate const* normalize,
                          Owner<Geometry>* out) const;

 private:
  void rebuildStoredTags() const;

  Geometry m_geom;  // without faces and edges
  Arr<FaceTopology> m_faces;
  FaceBackupMgr m_faceBackupMgr;
  EdgeBackupMgr m_edgeBackupMgr;
  bool m_complete = true;              // false: faces may have been left out
  mutable crs::Set<int> m_storedTags;  // of the records, while it isn't empty
};
