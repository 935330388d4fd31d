// How the geometry table stores its ids.
#pragma once

#include "basalt/Objects.h"

class GNode;

// Who carries an id.
struct GeomTabEntry {
  A_RUNTIME_PLAIN(GeomTabEntry)

  GNode* m_pGNode = nullptr;   // not owned
  int m_geomGeneratorId = -1;  // of the generator that created the entry or claimed it last
};

// A block of ids that were compressed and kept.
struct FilledGeomTable {
  A_RUNTIME_PLAIN(FilledGeomTable)

  Arr<GeomTabEntry> m_table;
};

// What a table has besides its plain array once it was compressed or grew too large for that.
//
// Older ids lie in blocks of equal size, of which those that no history names were dropped: their ids read {null, -2}. A
// stored table may lack the last blocks or have them in another length; ids without an entry count as dropped.
struct BigArrOrSparseLargeTable {
  A_RUNTIME_PLAIN(BigArrOrSparseLargeTable)

  static GeomTabEntry const DROPPED;

  int m_startIndex = 0;                      // the first id that is in no block
  int m_filledBase = -1;                     // ids in a block
  BigArr<GeomTabEntry> m_bigTable;           // the ids from the start index on, unless the plain array has them
  OwnerArr<FilledGeomTable> m_filledTables;  // null: dropped

  GeomTabEntry const& getFromBlock(int id) const;
  GeomTabEntry& getFromBlockForWrite(int id);  // brings a dropped block back
};
