/*
 * Gives lasting tags to the faces, edges and curves that a geometry step makes. Three history
 * tables lead from a key to a tag, and the GeomTable leads from the tag to the node. The updateFor
 * methods reuse the tag of a known key or draw a new one, the append methods record a given tag,
 * and the getters follow the chain in either direction. New keys pass through insert, which also
 * keeps the reverse edge table and the range of free tags in step. Changes to nodes need a
 * writable GeomTable, and its absence is handled in each place.
 */
#include "history/GeomGenerator.h"

#include <algorithm>
#include <climits>
#include <optional>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomGenerator";

constexpr int FULL_TABLE = 48000;         // no sound step makes so many elements
constexpr int MAX_MISSING_IDS = 1 << 24;  // a tag that lies farther beyond the table is damaged

// The answer given here is that no parents are known; the list is left untouched.
bool GeomGenerator::getParentNodes(CurveHist const&, Arr<ElementIdIntPair>&) const { return false; }
bool GeomGenerator::getParentNodes(EdgeHist const&, Arr<ElementIdIntPair>&) const { return false; }
bool GeomGenerator::getParentNodes(FaceHist const&, Arr<ElementIdIntPair>&) const { return false; }

// How the reports speak of the three tables.
namespace {
struct Wording {
  char const* m_kind;
  char const* m_table;
  char const* m_badId;
  int m_severity;
};
// Only the specialisations below hold texts. Another entry type would hand null strings to the
// reports.
template <class Entry>
constexpr Wording WORDING{};
template <>
constexpr Wording WORDING<FaceHistEntry>{"Face", "m_faceHistTable", "Invalid id. Must be non-negative", 5};
template <>
constexpr Wording WORDING<EdgeHistEntry>{"Edge", "m_edgeHistTable", "Invalid id Must be non-negative", 5};
template <>
constexpr Wording WORDING<CurveHistEntry>{"Curve", "m_curveHistTableSet", "Invalid id. Must be non-negative", 8};
}

// Tags for new nodes

template <class Entry>
int GeomGenerator::updateFor(GNode* node, typename Entry::Hist const& hist) {
  GeomTable* const geomTable = getGeomTableForWrite();
  // Entries are ordered by key alone, so -1 serves as the tag of the search entry.
  Entry const* const known = getTable<Entry>().find(Entry(-1, hist));
  int tag = known ? known->getId() : -1;
  // Without a writable table nothing is recorded; the caller gets the known tag or -1.
  if (!geomTable) return tag;
  if (known) {
    // The table may have been cut back below this tag, so its place must exist again before the
    // node is put there.
    if (node) bringBackId(*geomTable, tag);
    // Without a new node the record is updated with the one it already has.
    geomTable->updateGNodeRecord(this, tag, node ? node : geomTable->getGNodeNonConst(tag));
  } else {
    // Must come before newEntry, which could otherwise hand out a tag that a recorded key already
    // names.
    passOverNamedIds(*geomTable);
    tag = geomTable->newEntry(node, m_id);
    insert(Entry(tag, hist));
  }
  // Only a warning: the element has its tag by now, and each further update of a table this full
  // warns again.
  if (getTable<Entry>().size() >= FULL_TABLE) A_WARN(5, "%s is getting full", WORDING<Entry>.m_table);
  return tag;
}

int GeomGenerator::updateForFace(GFace* face, FaceHist const& hist) { return updateFor<FaceHistEntry>(face, hist); }
int GeomGenerator::updateForEdge(GEdge* edge, EdgeHist const& hist) { return updateFor<EdgeHistEntry>(edge, hist); }
int GeomGenerator::updateForCurve(GCurve* curve, CurveHist const& hist) {
  return updateFor<CurveHistEntry>(curve, hist);
}
// Points and meshes share the curve table, so a point and a curve with the same key get the same
// tag.
int GeomGenerator::updateForPoint(GPoint* point, CurveHist const& hist) {
  return updateFor<CurveHistEntry>(point, hist);
}
int GeomGenerator::updateForPolyMesh(GPolyMesh* mesh, CurveHist const& hist) {
  return updateFor<CurveHistEntry>(mesh, hist);
}

template <class Visit>
void GeomGenerator::visitTags(Visit visit) const {
  // The three kinds draw their tags from one GeomTable, so a search for used tags has to cover all
  // of them.
  for (FaceHistTableIter it(*this); !it.isDone(); ++it) visit(it.getId());
  for (EdgeHistTableIter it(*this); !it.isDone(); ++it) visit(it.getId());
  for (CurveHistTableIter it(*this); !it.isDone(); ++it) visit(it.getId());
}

int GeomGenerator::findHighestTag() const {
  // Stays -1 when all three tables are empty.
  int highest = -1;
  visitTags([&](int tag) { highest = std::max(highest, tag); });
  return highest;
}

// A known element must be found in a table that was cut back too.
void GeomGenerator::bringBackId(GeomTable& geomTable, int tag) {
  // Taken in 64 bits because a large tag less a negative maximum would overflow an int. With tag
  // 120 and maximum 100, 20 places are reserved; a tag within the table gives 0 or less and
  // reserves none.
  int64_t const missing = static_cast<int64_t>(tag) - geomTable.getMaxId();
  if (missing > 0 && missing <= MAX_MISSING_IDS) geomTable.reserveId(static_cast<int>(missing), true);
}

// A table that was cut back must not give the tags of known elements to new ones.
void GeomGenerator::passOverNamedIds(GeomTable& geomTable) {
  int const next = geomTable.getMaxId() + 1;
  // The range includes its first tag and excludes its second. While the next tag lies inside it,
  // the tables need not be scanned.
  if (m_freeIds.first <= next && next < m_freeIds.second) return;
  findFreeIds(next);
  // Reserving the named tags moves the table past them, so that the next new entry starts at the
  // first free one.
  if (m_freeIds.first > next) geomTable.reserveId(m_freeIds.first - next, true);
}

void GeomGenerator::findFreeIds(int from) {
  std::vector<int> tags;
  visitTags([&](int tag) {
    if (tag >= from) tags.push_back(tag);
  });
  std::sort(tags.begin(), tags.end());
  // With from 10 and known tags 10, 11 and 15, the start moves to 11 and then 12, and 15 closes
  // the range: 12 to 14 are free. Without any tags the range stays open up to INT_MAX. A tag that
  // occurs twice does no harm.
  m_freeIds = {from, INT_MAX};
  for (int const tag : tags) {
    if (tag > m_freeIds.first) {
      m_freeIds.second = tag;
      return;
    }
    m_freeIds.first = tag + 1;
  }
}

// Recording keys

template <class Entry>
bool GeomGenerator::insert(Entry const& entry, Entry const** present) {
  constexpr bool IS_EDGE = std::is_same_v<Entry, EdgeHistEntry>;
  bool const isMirrored = IS_EDGE && canUseEdgeByTagLookup();  // asked first: then an empty table counts as complete
  // A known key is left as it is, tag included; the caller can look at the old entry through
  // present.
  if (!getTable<Entry>().insert(entry, present)) return false;
  if constexpr (IS_EDGE) {
    if (isMirrored) m_edgeHistTableReverse.insert(entry);
  }
  // The range shrinks from below. If 12 to 14 are free and 13 is recorded, only 14 remains; 12 is
  // given up, but no used tag is left inside.
  if (m_freeIds.first <= entry.getId() && entry.getId() < m_freeIds.second) m_freeIds.first = entry.getId() + 1;
  return true;
}
// The template is defined in this source file, so callers elsewhere depend on these
// instantiations.
template bool GeomGenerator::insert(FaceHistEntry const&, FaceHistEntry const**);
template bool GeomGenerator::insert(EdgeHistEntry const&, EdgeHistEntry const**);
template bool GeomGenerator::insert(CurveHistEntry const&, CurveHistEntry const**);

template <class Entry>
void GeomGenerator::append(int tag, typename Entry::Hist const& hist) {
  // Unlike a search entry, a recorded one needs a real tag, so -1 is refused here too.
  if (tag < 0) {
    A_WARN(8, "%s", WORDING<Entry>.m_badId);
    return;
  }
  Entry const* present = nullptr;
  // Recording the same pair again is silent. Only a different tag for a known key is reported, and
  // the old one stays.
  if (!insert(Entry(tag, hist), &present) && present->getId() != tag) {
    A_WARN(WORDING<Entry>.m_severity,
           "append%sHist was called on an existing entry with different tag. Change request was ignored.",
           WORDING<Entry>.m_kind);
  }
  if (GeomTable* const geomTable = getGeomTableForWrite()) geomTable->setGeomGeneratorIdForTag(tag, m_id);
}

void GeomGenerator::appendFaceHist(int tag, FaceHist const& hist) { append<FaceHistEntry>(tag, hist); }
void GeomGenerator::appendEdgeHist(int tag, EdgeHist const& hist) { append<EdgeHistEntry>(tag, hist); }
void GeomGenerator::appendCurveHist(int tag, CurveHist const& hist) { append<CurveHistEntry>(tag, hist); }

// From keys to tags

template <class Entry>
int GeomGenerator::getId(typename Entry::Hist const& hist) const {
  // An unknown key gives -1 without a report; a stored entry with a negative tag is reported and
  // its tag returned.
  Entry const* const entry = getTable<Entry>().find(Entry(-1, hist));
  if (entry && entry->getId() < 0) A_WARN(8, "Unexpected. Invalid tag for a valid %sHist.", WORDING<Entry>.m_kind);
  return entry ? entry->getId() : -1;
}

int GeomGenerator::getFaceId(FaceHist const& hist) const { return getId<FaceHistEntry>(hist); }
int GeomGenerator::getEdgeId(EdgeHist const& hist) const { return getId<EdgeHistEntry>(hist); }
int GeomGenerator::getCurveId(CurveHist const& hist) const { return getId<CurveHistEntry>(hist); }

// From tags to keys

template <class Iter, class Hist>
static Err findTag(Iter it, int tag, Hist* hist, std::optional<int> type = {}) {
  // Walks the entries one by one, as the tables are ordered by key and not by tag. The first match
  // wins, and hist is written only on success.
  for (; !it.isDone(); ++it) {
    if (it.getId() != tag || (type && it.getHist().getKeys()[0] != *type)) continue;
    if (hist) *hist = it.getHist();
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

Err GeomGenerator::getFaceHistForId(int tag, FaceHist* hist) const {
  return findTag(FaceHistTableIter(*this), tag, hist);
}
Err GeomGenerator::getCurveHistForId(int tag, CurveHist* hist) const {
  return findTag(CurveHistTableIter(*this), tag, hist);
}
Err GeomGenerator::getFaceHistForIdAndType(int tag, FaceHistType type, FaceHist* hist) const {
  // The type is passed to findTag too, so a key of another type is not returned whatever the
  // iterator yields.
  return findTag(MatchingFaceHistTableIter(*this, FaceHist(type, -1, -1), false), tag, hist, type);
}
Err GeomGenerator::getCurveHistForIdAndType(int tag, CurveHistType type, CurveHist* hist) const {
  return findTag(MatchingCurveHistTableIter(*this, CurveHist(type, -1, -1, -1, -1), false), tag, hist, type);
}

Err GeomGenerator::getEdgeHistForId(int tag, EdgeHist* hist) const {
  // EdgeHistEntry would turn a lower tag into -1, and the search below would then run for the
  // wrong tag.
  A_REQUIRE(tag >= -1, ERR_FAILURE);
  if (!canUseEdgeByTagLookup()) return findTag(EdgeHistTableIter(*this), tag, hist);
  EdgeHistEntry const* const entry = m_edgeHistTableReverse.find(EdgeHistEntry(tag, EdgeHist()));
  if (entry && hist) *hist = entry->getEdgeHist();
  return entry ? ERR_SUCCESS : ERR_FAILURE;
}

Err GeomGenerator::getEdgeHistForIdAndType(int tag, EdgeHistType type, EdgeHist* hist) const {
  if (!canUseEdgeByTagLookup())
    return findTag(MatchingEdgeHistTableIter(*this, EdgeHist(type, -1, -1, -1), false), tag, hist, type);
  // The lookup goes by tag alone, so the type is checked afterwards. The local copy keeps hist
  // untouched when the type does not fit.
  EdgeHist found;
  if (getEdgeHistForId(tag, &found) || found.getKeys()[0] != type) return ERR_FAILURE;
  if (hist) *hist = found;
  return ERR_SUCCESS;
}

bool GeomGenerator::canUseEdgeByTagLookup() const {
  // An empty reverse table beside a filled one has simply not been built, so callers scan without
  // a report. Two empty tables pass on to the size test and count as complete.
  if (!usesReverseEdgeLookup() || (m_edgeHistTableReverse.empty() && !m_edgeHistTable.empty())) return false;
  // Equal sizes are the only sign of completeness, so each edge added to one table must be added
  // to the other.
  if (m_edgeHistTableReverse.size() == m_edgeHistTable.size()) return true;
  return A_FAIL(false, 8, "GeomGenerator::canUseEdgeByTagLookup -- corrupt reverse edge lookup");
}

void GeomGenerator::createEdgeByTagLookup() {
  if (!usesReverseEdgeLookup()) return;
  // Needed for a table that already has edges; insert keeps the two in step only once the reverse
  // one is complete.
  for (EdgeHistTableIter it(*this); !it.isDone(); ++it) m_edgeHistTableReverse.insert(it.getEdgeHistEntry());
}

// To nodes

GNode const* GeomGenerator::getGeomFromId(int tag) const { return getGeomTable().getGNode(tag); }
GNode* GeomGenerator::getGeomFromIdForWrite(int tag) {
  GeomTable* const geomTable = getGeomTableForWrite();
  // Null also stands for a table that cannot be written, not just for a tag without a node.
  return geomTable ? geomTable->getGNodeNonConst(tag) : nullptr;
}

template <class Node, class From>
static Node* asKind(From* node, char const* message) {
  Node* const found = dynamic_cast<Node*>(node);
  // A missing node passes quietly as null; only a node of the wrong kind is reported, and it too
  // comes back as null.
  if (node && !found) A_WARN(8, "%s", message);
  return found;
}

static char const NOT_A_FACE[] = "Unexpected. Not a face GNode with a FaceHist history.";
static char const NOT_AN_EDGE[] = "Unexpected. Not a edge GNode with a EdgeHist history.";

Face const* GeomGenerator::getFaceForHist(FaceHist const& hist) const {
  return asKind<Face const>(getGeomFromId(getFaceId(hist)), NOT_A_FACE);
}
Face* GeomGenerator::getFaceForHistForWrite(FaceHist const& hist) {
  // The key is turned into a tag first and the tag into a node, so an unknown key goes on as tag
  // -1.
  return asKind<Face>(getGeomFromIdForWrite(getFaceId(hist)), NOT_A_FACE);
}
Edge const* GeomGenerator::getEdgeForHist(EdgeHist const& hist) const {
  return asKind<Edge const>(getGeomFromId(getEdgeId(hist)), NOT_AN_EDGE);
}
Edge* GeomGenerator::getEdgeForHistForWrite(EdgeHist const& hist) {
  return asKind<Edge>(getGeomFromIdForWrite(getEdgeId(hist)), NOT_AN_EDGE);
}
GNode const* GeomGenerator::getGNodeForHist(CurveHist const& hist) const { return getGeomFromId(getCurveId(hist)); }
// No cast to one kind here, since the node may be a curve, a point or a polygon mesh.
GNode* GeomGenerator::getGNodeForHistForWrite(CurveHist const& hist) { return getGeomFromIdForWrite(getCurveId(hist)); }

// A fresh iterator that is not done already stands on a match, so no count is needed.
bool GeomGenerator::hasNonZeroFaces() const { return !FaceTableIter(*this).isDone(); }
bool GeomGenerator::hasNonZeroEdges() const { return !EdgeTableIter(*this).isDone(); }
bool GeomGenerator::hasActiveFaces() const { return !ActiveFaceTableIter(*this).isDone(); }
bool GeomGenerator::hasActiveEdges() const { return !ActiveEdgeTableIter(*this).isDone(); }

void GeomGenerator::clearGeomTable(Geometry const* geometry) {
  // Only the GeomTable is touched. The keys keep their tags, so a later update finds them again.
  if (GeomTable* const geomTable = getGeomTableForWrite()) geomTable->clearGeomPointers(geometry);
}
void GeomGenerator::clearGeomTableEntry(int tag) {
  if (GeomTable* const geomTable = getGeomTableForWrite()) geomTable->clearGeomPointerForId(tag);
}

// Upkeep

bool GeomGenerator::tableOverflowCheck(Arr<GBRep const*> const* bodies, bool* edgeOverflow, bool* faceOverflow) const {
  // With a list of bodies their own elements are counted, and the history tables are left out of
  // it.
  int edges = bodies ? 0 : m_edgeHistTable.size();
  int faces = bodies ? 0 : m_faceHistTable.size();
  for (int i = 0; bodies && i < bodies->size(); ++i) {
    auto const* const geometry = dynamic_cast<Geometry const*>((*bodies)[i]);
    // For bodies, a kind whose output pointer is null is not counted and cannot make the result
    // true. Entries that are not a Geometry add nothing.
    if (geometry && edgeOverflow) edges += geometry->allEdgeCount();
    if (geometry && faceOverflow) faces += geometry->numSubNodes();
  }
  if (edgeOverflow) *edgeOverflow = edges > FULL_TABLE;
  if (faceOverflow) *faceOverflow = faces > FULL_TABLE;
  // Exactly 48000 is no overflow here, although updateFor already warns at that size.
  return edges > FULL_TABLE || faces > FULL_TABLE;
}

TemporaryValueSetter<int> GeomGenerator::temporarilySetCurrentGeomGeneratorId() const {
  // The table's current generator is this one only while the returned object lives, so the caller
  // must hold on to it; dropped at once, it puts the former id back at once.
  return {getGeomTable().getCurrentGeomGeneratorId(FriendOf<GeomGenerator>()), m_id};
}
