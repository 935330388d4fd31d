#include "history/GeomTabEntry.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/SecondClassName.h"
#include "pictor/nodes/GNode.h"

static char const A_SOURCE[] = "GeomTable";

A_CLASS(GeomTabEntry, ADDTable{8, 2, {A_FIELD(GeomTabEntry, m_pGNode), A_FIELD(GeomTabEntry, m_geomGeneratorId)}})
A_CLASS(FilledGeomTable, ADDTable{8, 0, {A_FIELD(FilledGeomTable, m_table)}})
A_CLASS(BigArrOrSparseLargeTable,
        ADDTable{8,
                 1,
                 {A_FIELD(BigArrOrSparseLargeTable, m_startIndex), A_FIELD(BigArrOrSparseLargeTable, m_filledBase),
                  A_FIELD(BigArrOrSparseLargeTable, m_bigTable), A_FIELD(BigArrOrSparseLargeTable, m_filledTables)}})

static SecondClassName const s_secondName(BigArrOrSparseLargeTable::s_GetARunTimeClass, "BigArrGeomTabEntryWrapper");

constinit GeomTabEntry const BigArrOrSparseLargeTable::DROPPED{nullptr, -2};

GeomTabEntry const& BigArrOrSparseLargeTable::getFromBlock(int id) const {
  A_REQUIRE(id >= 0 && m_filledBase >= 1, DROPPED);
  int const slot = id / m_filledBase, at = id % m_filledBase;
  FilledGeomTable const* const block = slot < m_filledTables.size() ? m_filledTables[slot] : nullptr;
  return block && at < block->m_table.size() ? block->m_table[at] : DROPPED;
}

GeomTabEntry& BigArrOrSparseLargeTable::getFromBlockForWrite(int id) {
  if (id < 0 || m_filledBase < 1) dbgStop("Geometry table: id %d in blocks of %d", id, m_filledBase);
  int const slot = id / m_filledBase, at = id % m_filledBase;
  if (slot >= m_filledTables.size()) m_filledTables.resize(slot + 1);
  if (!m_filledTables[slot]) {
    A_WARN(8, "has to insert sparsed out id  for write, should not happen");
    m_filledTables.set(slot, new FilledGeomTable);
  }
  Arr<GeomTabEntry>& block = m_filledTables[slot]->m_table;
  while (block.size() < m_filledBase) block.append(DROPPED);
  return block[at];
}
