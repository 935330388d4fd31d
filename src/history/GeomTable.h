// The table of persistent tags.
#pragma once

#include "basalt/Containers.h"
#include "history/GeomTabEntry.h"
#include "history/GeomTagMarkers.h"

class ADumpContext;
class GeomGenerator;
class Geometry;

// From each id, the tag of a face, edge, curve or other node, to the node that carries it now and to the generator that
// gave it. Ids run from 0 without gaps.
//
// The table owns no node. Who deletes one clears its entry first.
class GeomTable {
  A_RUNTIME_PLAIN(GeomTable)

  explicit GeomTable(bool cacheIsCurrent = false) : m_cacheIsCurrent(cacheIsCurrent) {}
  GeomTable* copy() const;  // the caller's; no generator is working on it
  // Stands for the table of generators without one.
  static GeomTable const& getNone();

  // --- Ids

  // -1 for an empty table.
  int getMaxId() const { return startTableIndex() + uncompressed().size() - 1; }
  // Null outside the table.
  GNode const* getGNode(int id) const;
  GNode* getGNodeNonConst(int id);
  // -1 outside the table, -2 for an id whose block was dropped.
  int getGeomGeneratorId(int id) const;

  // Appends ids without a node; the answer is the last of them. Bulk reservations skip the check that a third of all ids
  // is in use.
  int reserveId(int count, bool skipUsageCheck = false);
  // Points an id to another node and gives it to the generator, if there is one.
  void updateGNodeRecord(GeomGenerator const* generator, int id, GNode* node);

  // --- Compression

  static int sizeOfConsideringCompression() { return 1000; }
  int uncompressedSize() const { return uncompressed().size(); }
  // Drops the last ids; a negative count drops all. They will be given again, but for those that the generator's history names:
  // they stay with their keys. Markers stay, for them.
  void compress(int count);
  // Cuts the ids from 0 on into blocks, one for each flag, and drops those whose flag is true. False, and nothing changes:
  // the blocks are too small or go beyond the table.
  bool compressPerSequence(int blockSize, Arr<bool> const& isDropped);

  // --- Forgetting nodes. The ids keep their generators.

  void clearAllGeomPointers();
  void clearGeomPointerForId(int id);
  void clearGeomPointers(Geometry const* geometry);
  void clearGeomPointersExceptStepIdSet(crs::Set<int> const& generatorIds);
  void clearGeomPointersForGeneratorId(int generatorId);

  // --- Markers. The setters answer whether they changed anything.

  bool setFaceTypeForTag(int tag, FaceType type);
  FaceType getFaceTypeForTag(int tag) const;
  bool setMaterialForTag(int tag, ElementId material);  // -1 takes the material off the face as well
  OwnerArr<GeomMaterialMarker> const& getMaterialMarkers() const { return m_materialMarkers; }
  OwnerArr<GeomFaceTypeMarker> const& getFaceTypeMarkers() const { return m_faceTypeMarkers; }

  // --- Kept for the host

  int getMaxSafeTag() const { return m_maxSafeTag; }
  void setMaxSafeTag() { m_maxSafeTag = getMaxId(); }
  bool cacheIsCurrent() const { return m_cacheIsCurrent; }
  void setCacheCurrent(bool isCurrent) { m_cacheIsCurrent = isCurrent; }
  bool refPntIsMirrored() const { return m_refPntMirrored; }
  void setRefPntIsMirrored(bool isMirrored) { m_refPntMirrored = isMirrored; }
  int getLastCheckedVardoUserModificationDate() const { return m_lastCheckedVardoUserModificationDate; }
  void setLastCheckedVardoUserModificationDate(int date) { m_lastCheckedVardoUserModificationDate = date; }

  // The generator that is working on the table now, -1 none.
  int getCurrentGeomGeneratorId() const { return m_currentGeomGeneratorId; }
  int& getCurrentGeomGeneratorId(FriendOf<GeomGenerator>) const { return m_currentGeomGeneratorId; }

  void dump(ADumpContext& context) const;
  static void dumpGeom(ADumpContext& context, int id, AObject const* node, int generatorId);

 private:
  friend GeomGenerator;
  friend class IncompleteGeomTableSetters;

  static bool isSound(void const* table);

  int startTableIndex() const { return m_bigTableOwner ? m_bigTableOwner->m_startIndex : 0; }
  bool hasBigTable() const { return m_bigTableOwner && !m_bigTableOwner->m_bigTable.empty(); }
  Arr<GeomTabEntry> const& uncompressed() const { return hasBigTable() ? m_bigTableOwner->m_bigTable : m_table; }
  Arr<GeomTabEntry>& uncompressed() { return const_cast<Arr<GeomTabEntry>&>(std::as_const(*this).uncompressed()); }
  bool hasId(int id) const { return id >= 0 && id <= getMaxId(); }

  // The id must be in the table.
  GeomTabEntry const& getEntry(int id) const;
  GeomTabEntry& getEntryForWrite(int id);
  int newEntry(GNode* node, int generatorId);
  void resetGNode(int id, GNode* node) { getEntryForWrite(id).m_pGNode = node; }
  void setGeomGeneratorIdForTag(int id, int generatorId);

  // Both are meant for an empty table.
  void copyEntryRecords(GeomTable const& other);
  void copyEntryRecords(int maxId, crs::Map<int, GNode const*> const& nodes);

  void reserveInBigTable(int count);
  void checkUsage(int lastBefore, int last) const;
  void warnOfWrongGenerator(int generatorId) const;
  template <class Visit>
  void visitBlocks(Visit visit);

  int m_maxSafeTag = -1;
  int m_lastCheckedVardoUserModificationDate = -1;
  bool m_refPntMirrored = false;
  bool m_cacheIsCurrent;
  Arr<GeomTabEntry> m_table;  // empty while the big array is in use
  Owner<BigArrOrSparseLargeTable> m_bigTableOwner;
  OwnerArr<GeomMaterialMarker> m_materialMarkers;  // one a tag
  OwnerArr<GeomFaceTypeMarker> m_faceTypeMarkers;
  mutable int m_currentGeomGeneratorId = -1;
};

class GeomTableIterator {
 public:
  GeomTableIterator(GeomTable const& table, int id) : m_table(&table), m_id(id < 0 ? 0 : id) {}
  bool isDone() const { return m_id < 0 || m_id > m_table->getMaxId(); }
  void increment() { ++m_id; }
  void decrement() { --m_id; }
  int getId() const { return m_id; }
  GNode const* getGNode() const { return m_table->getGNode(m_id); }
  int getGeomGeneratorId() const { return m_table->getGeomGeneratorId(m_id); }

 private:
  GeomTable const* m_table;
  int m_id;
};

// What fills a table from outside, for those who may.
class IncompleteGeomTableSetters {
 public:
  explicit IncompleteGeomTableSetters(GeomTable& table) : m_table(table) {}

 private:
  friend class LocalGeomGenerator;

  void copyEntryRecords(GeomTable const& other) { m_table.copyEntryRecords(other); }
  void copyEntryRecords(int maxId, crs::Map<int, GNode const*> const& nodes) { m_table.copyEntryRecords(maxId, nodes); }
  void resetGNode(int id, GNode* node) { m_table.resetGNode(id, node); }
  void setGeomGeneratorIdForTag(int id, int generatorId) { m_table.setGeomGeneratorIdForTag(id, generatorId); }

  GeomTable& m_table;
};
