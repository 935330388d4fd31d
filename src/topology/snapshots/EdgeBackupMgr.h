// Edges of a geometry as they were, by tag.
#pragma once

#include "topology/snapshots/NodeGeometry.h"

class GeomGenerator;
class GeomTable;

// The first backup of a tag stays.
class EdgeBackupMgr {
  A_RUNTIME_PLAIN(EdgeBackupMgr)

  int size() const { return int(m_edgeBackup.size()); }
  bool hasEdge(int tag) const { return m_edgeBackup.count(tag) > 0; }
  void clear() { m_edgeBackup.clear(); }

  void saveEdge(Edge const& edge);
  void saveEdge(int tag, EdgeGeometry const& geometry);
  void clearUnnecessaryBackups(GeomTable const& table);  // those that the nodes in the table still equal
  // A new edge of the geometry, from the one in the table or its backup; null when there is neither.
  Edge* restoreEdge(GeomTable const& table, int tag, Geometry* geom) const;
  // Puts edges in their former shape back under their tags; the changed ones get new tags.
  void remakeOriginalEdges(GeomGenerator& generator, Arr<Geometry*> const& geoms) const;

 private:
  crs::Map<int, EdgeGeometry> m_edgeBackup;
};
