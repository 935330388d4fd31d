// The history of a geometry step.
#pragma once

#include <tuple>
#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/system/ElementId.h"
#include "history/FaceHist.h"

class Edge;
class Face;
class GBRep;
class GCurve;
class GEdge;
class GFace;
class GNode;
class GPoint;
class GPolyMesh;
class GeomHistUpgraderAccess;
class GeomStepList;
class GeomTable;
class Geometry;
enum FaceHistType : int;
enum EdgeHistType : int;
enum CurveHistType : int;

// Gives the faces, edges and curves that a step makes their persistent tags.
//
// The step names each element by a history key. A new key gets a fresh tag from the geometry table; a key met again, in a
// later regeneration, gets its old tag, which then leads to the new node. The table belongs to the derived class. A table
// and its generators are used by one thread at a time.
class GeomGenerator : public AObject {
  A_RUNTIME(GeomGenerator, AObject)

  GeomGenerator() = default;
  GeomGenerator(GeomGenerator const&) = default;  // and no move: the source always keeps its history
  GeomGenerator& operator=(GeomGenerator const&) = default;

  // The order of the virtual operations is fixed.
  virtual GeomTable const& getGeomTable() const = 0;
  virtual GeomTable* getGeomTableForWrite() = 0;  // null: there is none

  // How operations treat the history of this step.
  virtual bool booleansHandleNonManifoldConditions() const { return true; }
  virtual bool getParentNodes(CurveHist const& hist, Arr<ElementIdIntPair>& parents) const;
  virtual bool getParentNodes(EdgeHist const& hist, Arr<ElementIdIntPair>& parents) const;
  virtual bool getParentNodes(FaceHist const& hist, Arr<ElementIdIntPair>& parents) const;
  virtual bool oldCutWithPlaneHistoryKeys() const { return false; }
  virtual bool flipEdgeHistoriesForMirror() const { return false; }

 protected:
  // Whether edges are also kept in the order of their tags.
  virtual bool usesReverseEdgeLookup() const { return false; }
  virtual void onDegenerateEdgesDetected() {}

 public:
  // --- Tags

  // The tag of the key, which now leads to the node. Without a node a known key keeps the one that it has. A new key gets
  // -1 when there is no geometry table.
  int updateForFace(GFace* face, FaceHist const& hist);
  int updateForEdge(GEdge* edge, EdgeHist const& hist);
  int updateForCurve(GCurve* curve, CurveHist const& hist);
  int updateForPoint(GPoint* point, CurveHist const& hist);
  int updateForPolyMesh(GPolyMesh* mesh, CurveHist const& hist);

  // Record a key under a known tag. A key that has another one keeps it.
  void appendFaceHist(int tag, FaceHist const& hist);
  void appendEdgeHist(int tag, EdgeHist const& hist);
  void appendCurveHist(int tag, CurveHist const& hist);

  // --- From keys to tags and back. An unknown key has the tag -1.

  int getFaceId(FaceHist const& hist) const;
  int getEdgeId(EdgeHist const& hist) const;
  int getCurveId(CurveHist const& hist) const;

  // The first key of the tag. ERR_FAILURE: it has none.
  Err getFaceHistForId(int tag, FaceHist* hist) const;
  Err getEdgeHistForId(int tag, EdgeHist* hist) const;
  Err getCurveHistForId(int tag, CurveHist* hist) const;
  // The first one of that type. The output may be null.
  Err getFaceHistForIdAndType(int tag, FaceHistType type, FaceHist* hist) const;
  Err getEdgeHistForIdAndType(int tag, EdgeHistType type, EdgeHist* hist) const;
  Err getCurveHistForIdAndType(int tag, CurveHistType type, CurveHist* hist) const;

  int getFaceTableSize() const { return m_faceHistTable.size(); }
  int getEdgeTableSize() const { return m_edgeHistTable.size(); }
  int getCurveTableSize() const { return m_curveHistTableSet.size(); }
  // Whether there are more edges or faces than a step should make: in the bodies, or in this history without any.
  bool tableOverflowCheck(Arr<GBRep const*> const* bodies = nullptr, bool* edgeOverflow = nullptr,
                          bool* faceOverflow = nullptr) const;

  // --- To nodes. Null when there is none.

  Face const* getFaceForHist(FaceHist const& hist) const;
  Face* getFaceForHistForWrite(FaceHist const& hist);
  Edge const* getEdgeForHist(EdgeHist const& hist) const;
  Edge* getEdgeForHistForWrite(EdgeHist const& hist);
  GNode const* getGNodeForHist(CurveHist const& hist) const;
  GNode* getGNodeForHistForWrite(CurveHist const& hist);
  GNode const* getGeomFromId(int tag) const;
  GNode* getGeomFromIdForWrite(int tag);

  // Whether any face or edge of this history is there, or is there and active.
  bool hasNonZeroFaces() const;
  bool hasNonZeroEdges() const;
  bool hasActiveFaces() const;
  bool hasActiveEdges() const;

  // Forget nodes that go away. The keys keep their tags.
  void clearGeomTable(Geometry const* geometry);
  void clearGeomTableEntry(int tag);

  // --- Editing. The tags stay, the keys that lead to them change. False: there was nothing to change.

  // A new key that is already recorded keeps its tag; that of the old one is then no longer recorded.
  bool replaceFaceHist(FaceHist const& oldHist, FaceHist const& newHist);
  bool replaceEdgeHist(EdgeHist const& oldHist, EdgeHist const& newHist);
  bool replaceCurveHist(CurveHist const& oldHist, CurveHist const& newHist);
  bool swapCurveHists(CurveHist const& first, CurveHist const& second);

  // Takes over the faces and edges of a generator with the same geometry table.
  void appendHistory(GeomGenerator const& other);
  // Takes over everything; this generator and its table must be empty. The table gets the tags, without nodes.
  void copyHistory(GeomGenerator const& other);
  void swapHistory(GeomGenerator& other);

  // --- Upkeep

  int id() const { return m_id; }  // of the geometry step
  void setId(FriendOf<GeomStepList>, int id) { m_id = id; }

  // The rules by which the keys were made. Not stored.
  unsigned getVersion() const { return m_version; }
  void setVersion(FriendOf<GeomHistUpgraderAccess>, unsigned version) { m_version = version; }
  // Exchange whole tables. Lookups of edges by tag no longer use their order.
  void swapFaceHists(FriendOf<GeomHistUpgraderAccess>, crs::SlowCompactSet<FaceHistEntry>& entries);
  void swapEdgeHists(FriendOf<GeomHistUpgraderAccess>, crs::SlowCompactSet<EdgeHistEntry>& entries);

  // Clears the flag of each block of tags in which this history has one. Level i has blocks of divisors[i] tags, flagged in
  // flags[i]. What is left may be dropped from the table.
  void markCompressedTagsArrayFromHistTables(Arr<int> const& divisors, Arr<Arr<bool>>& flags) const;
  // Writes the entries of a tag to the debug output; -1: all.
  void dumpHistTable(int tag, bool hidePointers) const;

 protected:
  void setVersion(unsigned const& version) { m_version = version; }
  // Makes this generator the one that is working on its table, until the answer goes.
  TemporaryValueSetter<int> temporarilySetCurrentGeomGeneratorId() const;

  // Whether the edges in the order of their tags are complete.
  bool canUseEdgeByTagLookup() const;
  void createEdgeByTagLookup();

 private:
  friend class EdgeHistUpgrader;
  friend class FaceHistUpgrader;
  friend class Geometry;
  template <class Entry, class Node>
  friend class HistTableIterBase;

  static ADetached const* getLegacyFields();
  template <class Entry>
  crs::SlowCompactSet<Entry> const& getTable() const {
    return std::get<crs::SlowCompactSet<Entry> const&>(std::tie(m_faceHistTable, m_edgeHistTable, m_curveHistTableSet));
  }
  template <class Entry>
  crs::SlowCompactSet<Entry>& getTable() {
    return const_cast<crs::SlowCompactSet<Entry>&>(std::as_const(*this).template getTable<Entry>());
  }
  template <class Entry>
  int updateFor(GNode* node, typename Entry::Hist const& hist);
  template <class Entry>
  void append(int tag, typename Entry::Hist const& hist);
  template <class Entry>
  int getId(typename Entry::Hist const& hist) const;

  // Into the table, and for edges into both. An entry with the same key stays and is handed out.
  template <class Entry>
  bool insert(Entry const& entry, Entry const** present = nullptr);

  template <class Visit>
  void visitTags(Visit visit) const;
  int findHighestTag() const;
  void bringBackId(GeomTable& geomTable, int tag);
  void passOverNamedIds(GeomTable& geomTable);
  void findFreeIds(int from);

  crs::SlowCompactSet<FaceHistEntry> m_faceHistTable;
  crs::SlowCompactSet<CurveHistEntry> m_curveHistTableSet;
  crs::SlowCompactSet<EdgeHistEntry> m_edgeHistTable;
  crs::SlowCompactSet<EdgeHistEntry, EdgeHistEntryReverseComparator> m_edgeHistTableReverse;  // empty if not used
  int m_id = -1;
  unsigned m_version = 0;
  std::pair<int, int> m_freeIds;  // from the first up to the second, no key has them as its tag; (0, 0): not known
};
