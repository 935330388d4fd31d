// The bodies of an element at one moment, to be rebuilt later.
#pragma once

#include "pictor/nodes/GRep.h"
#include "topology/snapshots/GeometryTopology.h"

class GeometryExtractor;

// Keeps the topology by tags, and of faces and edges only those that changed since: the others are found in the table.
class SnapshotData {
  A_RUNTIME_PLAIN(SnapshotData)

  enum Type : int {
    TopologyOnly = 0,         // faces and edges are backed up when the host announces a change
    TopologyWithBackups = 1,  // all are backed up from the start
    CopiedGeometry = 2,       // whole copies
  };

  SnapshotData() = default;
  SnapshotData(bool parseForGeometry, Type type) : m_type(type), m_parseForGeometry(parseForGeometry) {}

  // Setting another value clears the snapshot.
  Type getSnapshotType() const { return m_type; }
  void setSnapshotType(Type type);
  bool parsedForGeometry() const { return m_parseForGeometry; }
  void setParseForGeometry(bool parse);
  bool isValid() const { return m_valid && m_snapshotGRep; }
  void clear();
  void clearCachedGRep() const;
  void gatherStatistics(int& geoms, int& faces, int& edgeEntries, int& backedFaces, int& backedEdges) const;
  void dump(ADumpContext& context) const;

  // --- Taking

  static bool geomIsSuitableForSnapshot(GeomTable const& table, Geometry const& geom);
  // A failure leaves the snapshot empty. Nodes whose tags are keys of `excluded` are left out.
  Err takeSnapshot(GRep const& grep, GeometryExtractor const& extractor, GeomTable const& table,
                   crs::Map<int, NodeGeometry const*> const* excluded);
  // Sets the flag when a stored edge changes under a changingId other than -1.
  void notifyBeforeGNodeChange(GNode const* node, int changingId, bool* edgeOfStoredGeometryChanges);
  void clearUnnecessaryBackups(GeomTable const& table);
  void addDeletionParents(DeletionParentsArgs* args, crs::Set<ElementId>* parents) const;
  void updateForDeletion(UpdateForDeletionArgs* args, crs::Closure1<ElementId, bool> const& isDeleted);

  // --- Steps that change the edges of others. The order has each changed step before the one that changes it.

  void markAsOtherEdgesChanged(int changingId, int changedId);
  crs::Set<int> const* getChangingGIds() const;  // null: none
  Arr<int> const* getResortOrder() const;        // null: none
  int idxChangeEdgesOfOthers(int id) const { return m_resortOrder.find(id); }
  bool isIdsChangingEdgesOfOthersEmpty() const { return m_resortOrder.empty() && m_changingIds.empty(); }
  void clearIdsChangingEdgesOfOthers();

  // --- Rebuilding

  // The result belongs to `owner`, if there is one, else to the snapshot, which keeps it for the next call.
  Err reconstructGRep(int id, GeomTable const& table, NormalizeGeometryPredicate const* normalize, GRep const** ppGRep,
                      Owner<GRep>* owner) const;
  // The first body.
  Err reconstructBRepGeometry(GeomTable const& table, NormalizeGeometryPredicate const& normalize,
                              Owner<Geometry>& out) const;

 private:
  static void forgetElement(void* snapshot);
  static void validateIfTaken(void* snapshot);
  Err storeGeometry(Geometry const& geom, GeomTable const& table, crs::Map<int, NodeGeometry const*> const* excluded);

  OwnerArr<GeometryTopology> m_geomTops;
  Owner<GRep> m_snapshotGRep;
  mutable Owner<GRep> m_cachedGRep;
  Arr<int> m_resortOrder;
  crs::Set<int> m_changingIds;
  Type m_type = TopologyOnly;
  bool m_parseForGeometry = false;
  bool m_valid = false;
};
