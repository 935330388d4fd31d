// What an instance shows: a node at a place of its own.
#pragma once

#include "pictor/nodes/GInstance.h"

class SampleSymbol : public InstInfoBase {
 public:
  SampleSymbol(GNode* symbol, XYZ const& shift) : m_symbol(symbol) { m_trf.setToTranslation(shift); }  // not owned
  RefPtr<InstInfoBase> makeNew() const override { return new SampleSymbol(m_symbol, XYZ()); }
  GNode* getSymbolGRep(DBView const*) const override { return m_symbol; }
  ElementId getSymbolId() const override { return ElementId(7); }

 private:
  GNode* m_symbol;
};
