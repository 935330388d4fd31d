// How the faces and edges of a geometry hang together, by their tags.
#pragma once

#include "topology/geometry/Geometry.h"
#include "topology/snapshots/FaceTopology.h"

struct DeletionParentsArgs;
struct UpdateForDeletionArgs;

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
