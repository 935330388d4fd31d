// A generator with a geometry table of its own, for bodies that no document knows.
#pragma once

#include "history/GeomGenerator.h"
#include "history/GeomTable.h"

class LocalGeomGenerator : public GeomGenerator {
 public:
  // Many lookups of edge keys by tag are faster with the edges also in the order of their tags.
  explicit LocalGeomGenerator(bool usesReverseEdgeLookup = false) : m_usesReverseEdgeLookup(usesReverseEdgeLookup) {}

  GeomTable const& getGeomTable() const override { return m_geomTable; }
  GeomTable* getGeomTableForWrite() override { return &m_geomTable; }

  void copyGeomTable(GeomTable const& other);

  // Fill the empty table with the faces and edges that bodies have, under the tags that they carry.
  //
  // allEdges: also those that are in no loop of these faces. Elements without a tag are left out or, without
  // skipUntagged, an error; then the table stays empty.
  Err addFacesAndEdgesToGeomTable(Geometry const* geometry, bool inactiveFaces, bool allEdges, bool skipUntagged);
  Err addFacesAndEdgesToGeomTable(Arr<Geometry const*> const& geometries, bool inactiveFaces, bool allEdges,
                                  bool skipUntagged);

 protected:
  bool usesReverseEdgeLookup() const override { return m_usesReverseEdgeLookup; }

 private:
  GeomTable m_geomTable;
  bool m_usesReverseEdgeLookup;
};
