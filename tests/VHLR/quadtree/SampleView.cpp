/*
 * Sets up a small view record for the engine, and instance records that refer to it. The
 * constructor enters the record as the current view of the run state, where objects without an
 * instance find it, and the destructor takes it out again. SampleInstInfo looks up the results of
 * symbols by index in an array that the view owns.
 */
#include "VHLR/quadtree/SampleView.h"

#include "VHLR/quadtree/run/VHLRRunState.h"

namespace {

// Results of symbols stand in the array of the view.
class SampleInstInfo : public InstInfoBase {
 public:
  explicit SampleInstInfo(OwnerArr<GRep> const* symbols) : m_symbols(symbols) {}
  RefPtr<InstInfoBase> makeNew() const override { return new SampleInstInfo(m_symbols); }
  // A negative index stands for no result and must not reach the array.
  GNode* getSymbolGRep(DBView const*) const override { return m_repIndex < 0 ? nullptr : (*m_symbols)[m_repIndex]; }
  ElementId getSymbolId() const override { return ElementId(); }

 private:
  OwnerArr<GRep> const* m_symbols;
};

}

SampleView::SampleView(bool perspective, Arr<DrawFilter const*> const& filters) {
  XYZ const dir(0, 0, 1), origin;
  auto* const filterData = new GFilterTestData(ViewTypePlain, /*detailLevel=*/2, dir, origin, nullptr, nullptr);
  m_record.reset(new AuxDataVHLR(/*document=*/nullptr, ViewTypePlain, /*scale=*/1, filterData, perspective,
                                 /*underlayReflected=*/false, &m_dbView, filters, /*styles=*/nullptr, &m_symbols,
                                 &m_symbolIds, new SampleInstInfo(&m_symbols), &m_retouchTable,
                                 /*initFilterDataForGRep=*/nullptr, /*localSilhouetteId=*/ElementId()));
  getVHLRRunState().m_currentView = m_record.get();
}

// Clears the entry instead of restoring an earlier one, so the lifetimes of two views must not
// overlap.
SampleView::~SampleView() { getVHLRRunState().m_currentView = nullptr; }

Owner<GInstanceVHLR> makeSampleInstance(SampleView const& view, GRep& rep, SiftLayer layer, Trf const& trf) {
  AuxDataVHLR& record = view.getRecord();
  return Owner<GInstanceVHLR>(new GInstanceVHLR(&record, &rep, /*depthNumber=*/0, layer, ElementId(1), trf,
                                                record.getDir(), record.getCutPlaneOrigin(), /*retouched=*/false,
                                                Pick(ElementId(1))));
}
