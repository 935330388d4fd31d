// Compressing, copying and clearing a geometry table, its markers and its dump.
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"
#include "pictor/nodes/brep/GFace.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomTable";

// From here on the ids behind the blocks go to the big array.
constexpr int BIG_REMAINDER = 150001;
constexpr int MAX_DUMPED_IDS = 10000;

A_CLASS(GeomFaceTypeMarker,
        ADDTable{4, 1, {A_FIELD(GeomFaceTypeMarker, m_geomTag), A_FIELD(GeomFaceTypeMarker, m_faceType)}})
A_CLASS(GeomMaterialMarker,
        ADDTable{4, 1, {A_FIELD(GeomMaterialMarker, m_geomTag), A_FIELD(GeomMaterialMarker, m_materialId)}})

// Compression

void GeomTable::compress(int count) {
  // A negative count drops the blocks and the start index with them, so that ids begin at 0 again.
  if (count < 0) {
    m_table.clear();
    m_bigTableOwner.reset();
  } else {
    // Only the ids behind the blocks can go. With blocks up to id 8 and two newer ids, a count of
    // 5 removes ids 9 and 10, and the next id is 9 again.
    Arr<GeomTabEntry>& entries = uncompressed();
    entries.resize(std::max(entries.size() - count, 0));
  }
}

// With ten ids, a block size of 3 and the flags false, true, false, ids 0 to 2 and 6 to 8 are
// copied into blocks, 3 to 5 leave an empty slot, and id 9 goes on as the only uncompressed one.
// The new form is built beside the old one, which stays readable until the end.
bool GeomTable::compressPerSequence(int blockSize, Arr<bool> const& isDropped) {
  int const maxId = getMaxId();
  // The product is taken in 64 bits, since a large block size could overflow an int and pass the
  // check. Once it has passed, the int product for the start index fits as well.
  if (blockSize < 2 || static_cast<int64_t>(blockSize) * isDropped.size() > maxId + 1)
    return A_FAIL(false, 8, "Invalid input for GeomTable::compressPerSequence");
  // Reads through getEntry, thus by id and not by position in an array, so it also works when the
  // table already has blocks.
  auto const copyRange = [this](int first, int count, Arr<GeomTabEntry>& to) {
    to.reserve(count);
    for (int id = first; id < first + count; ++id) to.append(getEntry(id));
  };

  Owner<BigArrOrSparseLargeTable> large(new BigArrOrSparseLargeTable);
  large->m_filledBase = blockSize;
  large->m_startIndex = blockSize * isDropped.size();
  large->m_filledTables.resize(isDropped.size());
  for (int block = 0; block < isDropped.size(); ++block) {
    if (isDropped[block]) continue;
    // A dropped block keeps its slot as null, because the position of a block tells its ids: block
    // i begins at i * blockSize.
    large->m_filledTables.set(block, new FilledGeomTable);
    copyRange(block * blockSize, blockSize, large->m_filledTables[block]->m_table);
  }

  // May be 0, when the blocks take up the whole table. Both arrays are then empty and the next id
  // is the start index.
  int const remainder = maxId + 1 - large->m_startIndex;
  Arr<GeomTabEntry> newest;
  copyRange(large->m_startIndex, remainder, remainder > BIG_REMAINDER ? large->m_bigTable : newest);
  // Only now may the old form go, as copyRange was reading from it. If the remainder went to the
  // big array, `newest` is empty and m_table becomes so too, as uncompressed() expects.
  m_table.swap(newest);
  m_bigTableOwner = std::move(large);
  return true;
}

// Copies

GeomTable* GeomTable::copy() const {
  Owner<GeomTable> table(new GeomTable(m_cacheIsCurrent));
  table->copyEntryRecords(*this);
  for (int i = 0; i < m_materialMarkers.size(); ++i)
    table->m_materialMarkers.append(new GeomMaterialMarker(*m_materialMarkers[i]));
  for (int i = 0; i < m_faceTypeMarkers.size(); ++i)
    table->m_faceTypeMarkers.append(new GeomFaceTypeMarker(*m_faceTypeMarkers[i]));
  table->m_refPntMirrored = m_refPntMirrored;
  return table.release();
}

// A deep copy, as each table owns its blocks. Null slots are copied too, or the later blocks would
// stand for the wrong ids.
static Owner<BigArrOrSparseLargeTable> copyLargeForm(BigArrOrSparseLargeTable const& from) {
  Owner<BigArrOrSparseLargeTable> large(new BigArrOrSparseLargeTable);
  large->m_startIndex = from.m_startIndex;
  large->m_filledBase = from.m_filledBase;
  large->m_bigTable = from.m_bigTable;
  for (int i = 0; i < from.m_filledTables.size(); ++i) {
    FilledGeomTable const* const block = from.m_filledTables[i];
    large->m_filledTables.append(block ? new FilledGeomTable(*block) : nullptr);
  }
  return large;
}

void GeomTable::copyEntryRecords(GeomTable const& other) {
  // If this table ends at id 11 and the other at 9, the entries of 10 and 11 are saved here and
  // appended behind the copied ones, where they get the same ids again. They must be read before
  // the arrays are replaced.
  Arr<GeomTabEntry> newer;  // ids that only this table has stay, so that none is given twice
  for (int id = other.getMaxId() + 1; id <= getMaxId(); ++id) newer.append(getEntry(id));

  Owner<BigArrOrSparseLargeTable> large;
  if (other.m_bigTableOwner) large = copyLargeForm(*other.m_bigTableOwner);
  m_table = other.m_table;
  m_bigTableOwner = std::move(large);
  // Called after the large form is in place, because that decides which of the two arrays is the
  // uncompressed one.
  uncompressed().appendAll(newer);
}

void GeomTable::copyEntryRecords(int maxId, crs::Map<int, GNode const*> const& nodes) {
  // On an empty table this gives the ids 0 to maxId: a maxId of 4 reserves five. Ids that the map
  // doesn't name stay without a node, and those outside the range are passed over.
  reserveId(maxId + 1, true);
  for (auto const& [id, node] : nodes)
    if (id >= 0 && id <= maxId) resetGNode(id, const_cast<GNode*>(node));
}

// Forgetting nodes

template <class Visit>
void GeomTable::visitBlocks(Visit visit) {
  if (!m_bigTableOwner) return;
  OwnerArr<FilledGeomTable>& blocks = m_bigTableOwner->m_filledTables;
  for (int i = 0; i < blocks.size(); ++i)
    if (blocks[i])
      for (GeomTabEntry& entry : blocks[i]->m_table) visit(entry);
}

// Sets the pointers to null without calling the watchers of the nodes, unlike
// clearGeomPointerForId.
void GeomTable::clearAllGeomPointers() {
  auto const clear = [](GeomTabEntry& entry) { entry.m_pGNode = nullptr; };
  visitBlocks(clear);
  for (GeomTabEntry& entry : uncompressed()) clear(entry);
}

// Keeps the nodes of the given generators; an empty set clears every node. Watchers aren't called
// here either.
void GeomTable::clearGeomPointersExceptStepIdSet(crs::Set<int> const& generatorIds) {
  auto const clear = [&generatorIds](GeomTabEntry& entry) {
    if (entry.m_pGNode && !generatorIds.contains(entry.m_geomGeneratorId)) entry.m_pGNode = nullptr;
  };
  visitBlocks(clear);
  for (GeomTabEntry& entry : uncompressed()) clear(entry);
}

// The host is told about the newest ids alone.
void GeomTable::clearGeomPointersForGeneratorId(int generatorId) {
  visitBlocks([generatorId](GeomTabEntry& entry) {
    if (entry.m_geomGeneratorId == generatorId) entry.m_pGNode = nullptr;
  });
  // Goes by id, since clearGeomPointerForId needs one to call the watcher of the node.
  for (int id = startTableIndex(); id <= getMaxId(); ++id)
    if (getEntry(id).m_geomGeneratorId == generatorId) clearGeomPointerForId(id);
}

void GeomTable::clearGeomPointerForId(int id) {
  // Null for an id outside the table too, so a bad id ends here and doesn't reach resetGNode,
  // which needs one that is in the table.
  GNode const* const node = getGNode(id);
  if (!node) return;
  // Must come before the reset, while the table still leads to the node.
  node->notifyWatcherBeforeChange();
  resetGNode(id, nullptr);
}

void GeomTable::clearGeomPointers(Geometry const* geometry) {
  if (geometry) geometry->clearGeomTableOfMembers(this);
}

// Markers

template <class Marker>
static int findMarker(OwnerArr<Marker> const& markers, int tag) {
  for (int i = 0; i < markers.size(); ++i)
    if (markers[i]->m_geomTag == tag) return i;
  return -1;
}

bool GeomTable::setFaceTypeForTag(int tag, FaceType type) {
  int const i = findMarker(m_faceTypeMarkers, tag);
  if (i < 0)
    m_faceTypeMarkers.append(new GeomFaceTypeMarker{tag, type});
  else if (std::exchange(m_faceTypeMarkers[i]->m_faceType, type) == type)
    return false;
  return true;
}

FaceType GeomTable::getFaceTypeForTag(int tag) const {
  int const i = findMarker(m_faceTypeMarkers, tag);
  return i < 0 ? FaceType(-1) : m_faceTypeMarkers[i]->m_faceType;
}

bool GeomTable::setMaterialForTag(int tag, ElementId material) {
  int const i = findMarker(m_materialMarkers, tag);
  bool const isNone = material == ElementId();
  if (i < 0) {
    // Taking off a material that was never noted adds no marker and leaves the face as it is.
    if (!isNone) m_materialMarkers.append(new GeomMaterialMarker{tag, material});
    return !isNone;
  }
  if (!isNone) return std::exchange(m_materialMarkers[i]->m_materialId, material) != material;

  m_materialMarkers.remove(i);
  // Markers outlive their ids when the table is compressed, so the tag may lie behind the last id,
  // where getEntry must not be called.
  GNode* const node = hasId(tag) ? getEntry(tag).m_pGNode : nullptr;
  // A tag can lead to an edge or a curve as well; only a face has a render style to reset.
  if (node && node->isKindOf(GFace::s_GetARunTimeClass())) static_cast<GFace*>(node)->setRenderStyleId(ElementId());
  return true;
}

// Dump

void GeomTable::dumpGeom(ADumpContext& context, int id, AObject const* node, int generatorId) {
  context.printf("Id: %d, Geom Pointer: %p (%s), GeomStep Id: %d\n", id, static_cast<void const*>(node),
                 node ? node->getRuntimeClass()->getName() : "<null>", generatorId);
}

void GeomTable::dump(ADumpContext& context) const {
  auto const dumpEntries = [&context](Arr<GeomTabEntry> const& entries, int firstId, int count) {
    for (int i = 0; i < count; ++i) dumpGeom(context, firstId + i, entries[i].m_pGNode, entries[i].m_geomGeneratorId);
  };
  auto const dumpDropped = [&context](int first, int last) {
    context.printf(" no pointers for stretch from %d to %d\n", first, last);
  };

  context.printf("Geom Table:\n");
  // A start above 0 means that there is a large form, so m_bigTableOwner can be used without a
  // check below.
  int const start = startTableIndex();
  if (start > 0) {
    int const blockSize = m_bigTableOwner->m_filledBase;
    OwnerArr<FilledGeomTable> const& blocks = m_bigTableOwner->m_filledTables;
    for (int i = 0; i < blocks.size(); ++i) {
      if (blocks[i])
        dumpEntries(blocks[i]->m_table, i * blockSize, blocks[i]->m_table.size());
      else
        dumpDropped(i * blockSize, (i + 1) * blockSize - 1);
    }
    // For a start index behind the last block. compressPerSequence sets the two equal, so its
    // tables print nothing here.
    if (blocks.size() * blockSize < start) dumpDropped(blocks.size() * blockSize, start - 1);
  }

  int count = uncompressed().size();
  // Only the big array is cut short. Both messages spell the limit out, so they must change with
  // MAX_DUMPED_IDS.
  if (hasBigTable() && count > MAX_DUMPED_IDS) {
    A_WARN(8, "Too many ids, something should be wrong. Will do first 10000.");
    context.printf("using BigArr. Wait for at least 0.5 mil of strings!! Ok, will do first 10000 only.\n");
    count = MAX_DUMPED_IDS;
  }
  dumpEntries(uncompressed(), start, count);

  context.printf("\n   %d material markers\n", m_materialMarkers.size());
  for (int i = m_materialMarkers.size() - 1; i >= 0; --i) {
    GeomMaterialMarker const& marker = *m_materialMarkers[i];
    context.printf("   GeomMaterialMarker :  geomTag=%d material=%d\n", marker.m_geomTag, int(marker.m_materialId));
  }
}
