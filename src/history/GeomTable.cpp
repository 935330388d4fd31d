#include "history/GeomTable.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "pictor/nodes/GNode.h"

static char const A_SOURCE[] = "GeomTable";

// Beyond this id a table should have nodes for a third of its ids. It is looked at again each time so many are added.
constexpr int FIRST_USAGE_CHECK = 150001;
constexpr int USAGE_CHECK_STEP = 50000;

A_CLASS(GeomTable,
        ADDTable{8,
                 3,
                 {A_FIELD(GeomTable, m_maxSafeTag), A_FIELD(GeomTable, m_lastCheckedVardoUserModificationDate),
                  A_FIELD(GeomTable, m_refPntMirrored), A_FIELD(GeomTable, m_cacheIsCurrent),
                  A_FIELD(GeomTable, m_table), A_FIELD(GeomTable, m_bigTableOwner),
                  A_FIELD(GeomTable, m_materialMarkers), A_FIELD(GeomTable, m_faceTypeMarkers)},
                 {},
                 nullptr,
                 isSound})

// What a stored table says about its ids must be countable, and older ones must find their blocks.
bool GeomTable::isSound(void const* table) {
  auto const& self = *static_cast<GeomTable const*>(table);
  for (int i = 0; i < self.m_materialMarkers.size(); ++i)
    if (!self.m_materialMarkers[i]) return false;
  for (int i = 0; i < self.m_faceTypeMarkers.size(); ++i)
    if (!self.m_faceTypeMarkers[i]) return false;

  BigArrOrSparseLargeTable const* const large = self.m_bigTableOwner.get();
  if (!large) return true;
  int64_t const blockEnd = static_cast<int64_t>(large->m_filledTables.size()) * large->m_filledBase;
  return large->m_startIndex >= 0 && large->m_startIndex <= INT_MAX - self.uncompressedSize() && blockEnd <= INT_MAX &&
         (large->m_startIndex == 0 || large->m_filledBase >= 1);
}

GeomTable const& GeomTable::getNone() {
  static GeomTable const none;
  return none;
}

// Entries

GeomTabEntry const& GeomTable::getEntry(int id) const {
  int const start = startTableIndex();
  return id < start ? m_bigTableOwner->getFromBlock(id) : uncompressed()[id - start];
}

GeomTabEntry& GeomTable::getEntryForWrite(int id) {
  int const start = startTableIndex();
  return id < start ? m_bigTableOwner->getFromBlockForWrite(id) : uncompressed()[id - start];
}

GNode const* GeomTable::getGNode(int id) const { return hasId(id) ? getEntry(id).m_pGNode : nullptr; }
GNode* GeomTable::getGNodeNonConst(int id) { return hasId(id) ? getEntryForWrite(id).m_pGNode : nullptr; }
int GeomTable::getGeomGeneratorId(int id) const { return hasId(id) ? getEntry(id).m_geomGeneratorId : -1; }

void GeomTable::setGeomGeneratorIdForTag(int id, int generatorId) {
  if (hasId(id)) getEntryForWrite(id).m_geomGeneratorId = generatorId;
}

// New ids

int GeomTable::reserveId(int count, bool skipUsageCheck) {
  if (count < 1) {
    A_WARN(8, "Invalid input for GeomTable::reserveId; reserving one id.");
    count = 1;
  }
  if (hasBigTable() || m_table.size() > ArrImpl::max_size(sizeof(GeomTabEntry)) - count) {
    reserveInBigTable(count);
    return getMaxId();
  }
  m_table.resize(m_table.size() + count);
  int const last = getMaxId();
  if (!skipUsageCheck) checkUsage(last - count, last);
  return last;
}

void GeomTable::reserveInBigTable(int count) {
  if (!m_bigTableOwner) m_bigTableOwner.reset(new BigArrOrSparseLargeTable);
  Arr<GeomTabEntry>& bigTable = m_bigTableOwner->m_bigTable;
  if (bigTable.empty()) bigTable.swap(m_table);
  bigTable.resize(bigTable.size() + count);
}

void GeomTable::checkUsage(int lastBefore, int last) const {
  auto const countChecks = [](int id) {
    return id < FIRST_USAGE_CHECK ? 0 : (id - FIRST_USAGE_CHECK) / USAGE_CHECK_STEP + 1;
  };
  if (countChecks(lastBefore) == countChecks(last)) return;
  int used = 0;
  for (int id = 0; id < last; ++id) used += getEntry(id).m_pGNode != nullptr;
  if (static_cast<float>(used) / last > 0.333f) return;
  A_WARN(8, "Fewer than 1/3 of the ids in this GeomTable are used (%d out of %d), something should be wrong.", used,
         last);
}

int GeomTable::newEntry(GNode* node, int generatorId) {
  warnOfWrongGenerator(generatorId);
  int const id = reserveId(1);
  uncompressed().back() = {node, generatorId};
  return id;
}

void GeomTable::warnOfWrongGenerator(int generatorId) const {
  if (m_currentGeomGeneratorId < 0 || generatorId < 0 || generatorId == m_currentGeomGeneratorId) return;
  A_WARN(8, "File a bug. GeomTable entry is created by the wrong GeomGenerator %d. It should be %d", generatorId,
         m_currentGeomGeneratorId);
}

void GeomTable::updateGNodeRecord(GeomGenerator const* generator, int id, GNode* node) {
  if (!hasId(id) || (!node && !generator && !getEntry(id).m_pGNode)) return;
  GeomTabEntry& entry = getEntryForWrite(id);
  int const generatorId = generator ? generator->id() : -1;
  warnOfWrongGenerator(generatorId);

  GNode const* const old = entry.m_pGNode;
  if (old && old != node) old->notifyWatcherBeforeChange();
  entry.m_pGNode = node;
  if (generatorId < 0) return;
  if (node && old && entry.m_geomGeneratorId != generatorId) {
    A_WARN(5, "GTErr-I - GeomGenerator %d is modifying GeomTable entry (id %d) that was created by GeomGenerator %d.",
           generatorId, id, entry.m_geomGeneratorId);
  }
  entry.m_geomGeneratorId = generatorId;
}
