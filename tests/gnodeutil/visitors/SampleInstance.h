// Symbols at places of their own.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/draw/GArray.h"

// Holds the symbol and the view by bare pointers, so both must outlive the instances that use
// this. The symbol is the same for any view asked for, and copies made by makeNew() share it.
class SampleInstanceInfo : public InstInfoBase {
 public:
  explicit SampleInstanceInfo(GNode* symbol, Trf const& trf = {}, DBView const* view = nullptr)
      : m_symbol(symbol), m_view(view) {
    m_trf = trf;
  }
  RefPtr<InstInfoBase> makeNew() const override { return new SampleInstanceInfo(m_symbol, m_trf, m_view); }
  GNode* getSymbolGRep(DBView const*) const override { return m_symbol; }
  ElementId getSymbolId() const override { return ElementId(); }
  DBView const* getDBView(int) const override { return m_view; }

 private:
  GNode* m_symbol;
  DBView const* m_view;
};

inline Trf makeTranslation(XYZ const& v) {
  Trf trf;
  trf.setToTranslation(v);
  return trf;
}

// Scales evenly about the origin, so a cube from 0 to 1 reaches from 0 to factor.
inline Trf makeScaling(double factor) {
  Trf trf;
  trf.scaleLeft(factor);
  return trf;
}
