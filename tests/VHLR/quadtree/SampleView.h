// A view for the quad-tree engine.
#pragma once

#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "pictor/draw/RetouchTable.h"

// Owns the view record and what the host keeps for it. Nothing is cropped or filtered, and there is no draw provider. While
// it lives it also serves objects without an instance.
class SampleView {
 public:
  DBView m_dbView;
  RetouchTable m_retouchTable;
  OwnerArr<GRep> m_symbols;
  Arr<ElementId> m_symbolIds;

  explicit SampleView(bool perspective = false, Arr<DrawFilter const*> const& filters = {});
  ~SampleView();
  AuxDataVHLR& getRecord() const { return *m_record; }
  AuxDataVHLR* relinquishRecord() { return m_record.release(); }

 private:
  Owner<AuxDataVHLR> m_record;
};

// The record of a representation, which must outlive it.
Owner<GInstanceVHLR> makeSampleInstance(SampleView const& view, GRep& rep, SiftLayer layer = SiftModelDefault,
                                        Trf const& trf = {});
