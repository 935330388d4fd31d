// A stored generator that has history and a counter of tags, and no geometry table.
#pragma once

#include "history/GeomGenerator.h"

class GeomGeneratorData : public GeomGenerator {
  A_RUNTIME(GeomGeneratorData, GeomGenerator)

  // Reported: nobody should ask. The table is empty, and there is none for writing.
  GeomTable const& getGeomTable() const override;
  GeomTable* getGeomTableForWrite() override;

  int getNextTag() const { return m_nNextTag; }  // the host's
  void setNextTag(int tag) { m_nNextTag = tag; }

 private:
  int m_nNextTag = 1;
};
