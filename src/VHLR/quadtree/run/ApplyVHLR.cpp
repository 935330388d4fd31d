// The stages of the quad-tree engine. docs/how-it-works.md tells it from the engine of prints.
#include "VHLR/quadtree/run/ApplyVHLR.h"

#include "VHLR/quadtree/objects/GSymbolVHLR.h"
#include "VHLR/quadtree/run/CollectObjects.h"
#include "VHLR/quadtree/run/EmitVisibleObjects.h"
#include "VHLR/quadtree/run/FillRegions.h"
#include "VHLR/quadtree/run/HalloedLines.h"
#include "VHLR/quadtree/run/HideBetweenHolders.h"
#include "VHLR/quadtree/run/InvisibleLinePass.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "VHLR/shared/ViewTrfs.h"

namespace {

// What a run keeps. The shared state points here, and must not do so any longer when it goes.
class Run {
 public:
  Run(AuxDataVHLR* view, Trf const& viewTrf, VHLRProgressIndicator& progress)
      : m_view(*view), m_viewTrf(viewTrf), m_progress(progress) {
    m_registry.add(/*link=*/nullptr, view);
    VHLRRunState& state = getVHLRRunState();
    // The counters outlive a run in the shared state, so each run starts them again at 0.
    state.m_foreground.m_next = state.m_background.m_next = 0;
    state.m_driverView = view;
    state.m_symbols = &m_symbols;
    state.m_symbolMap = &m_symbolMap;
  }
  ~Run() {
    VHLRRunState& state = getVHLRRunState();
    state.m_driverView = nullptr;
    state.m_symbols = nullptr;
    state.m_symbolMap = nullptr;
  }
  Run(Run const&) = delete;
  Run& operator=(Run const&) = delete;

  void execute() {
    hideAndEmit();
    // hideAndEmit() has several early returns, and this step follows each of them.
    computeOutputBoxes(m_registry);  // also after a cancellation
  }

 private:
  void hideAndEmit();
  void collect();
  Outline getSceneBox() const;
  void releaseStageData() {
    for (int i = m_sorted.size() - 1; i >= 0; --i) m_sorted[i]->releaseStageData();
  }

  OwnerArr<GSymbolVHLR> m_symbols;
  crs::MultiMap<ElementId, GSymbolVHLR*> m_symbolMap;
  ViewRegistryVHLR m_registry;
  OwnerArr<HolderVHLR> m_holders;
  // Points into m_holders, which owns the holders. Sorting moves only these pointers.
  Arr<HolderVHLR*> m_sorted;  // by depth
  AuxDataVHLR& m_view;
  Trf const& m_viewTrf;
  double m_scale = 1;  // by which the view transform scales lengths
  VHLRProgressIndicator& m_progress;
};

void Run::collect() {
  Trf trf = m_viewTrf;
  // A reflected view is seen from behind: half a turn about the y axis, applied after the view
  // transform, takes (1, 2, 3) to (-1, 2, -3).
  if (m_view.getReflected()) {
    Trf turn;
    (void)turn.setToRotation(PI, XYZ(0, 1, 0));
    Trf::concatTrf(turn, trf, &trf);
  }
  (void)trf.isConformal(/*mirrors=*/nullptr, &m_scale);
  // Takes the scale out, so that lengths in the view equal those of the model: with a scale of 2
  // the transform is multiplied by 0.5. The stages that need the scale get m_scale separately.
  if (m_scale != 1.0) scaleTrf(trf, 1 / m_scale, /*withOrigin=*/true);
  // The crop planes must go through the same final transform as the objects, so this waits until
  // the turn and the scale are settled.
  m_view.computeClipDists(trf);
  collectObjects(m_registry, m_view, m_holders, trf, getUnderlayTrf(m_view, trf), &m_progress);
  for (int i = 0; i < m_holders.size(); ++i) m_sorted.append(m_holders[i]);
}

// Joins the boxes of lines and faces over all holders that have a representation. It stays empty
// if there is nothing to draw, and then hiding between holders is skipped.
Outline Run::getSceneBox() const {
  Outline box;
  for (HolderVHLR* holder : m_sorted) {
    if (!holder->m_rep) continue;
    Outline lineBox, facesBox;
    computeHolderBox(*holder, &lineBox);
    computeFacesBox(*holder, facesBox);
    box.add(lineBox);
    box.add(facesBox);
  }
  return box;
}

// Runs the stages in their fixed order: collect, sort, hide, fill regions, then the optional halos
// and invisible lines, then output. A cancellation noticed between stages returns before anything
// is emitted.
void Run::hideAndEmit() {
  GDrawProvider const* const provider = m_view.getDrawProvider();
  bool const wantsHalos = provider && provider->wantsHalloedLines();
  collect();
  if (m_progress.isCancelled()) return;

  sortHoldersByDepth(m_sorted);
  Outline const box = getSceneBox();
  if (!box.isEmpty()) hideLinesBetweenHolders(m_sorted, m_view, &m_progress);
  if (m_progress.isCancelled()) return;

  computeFillRegions(m_sorted, m_scale, box, m_view.isPerspective(), &m_progress);
  for (int i = m_symbols.size() - 1; i >= 0; --i) m_symbols[i]->releaseSymbolData();
  // Data of the stages so far is dropped here, and again after the halos, before the next stage
  // starts.
  releaseStageData();
  if (m_progress.isCancelled()) return;

  bool flag = false;
  // The call fills in the flag, which is read only afterwards. The pass runs only if both the
  // answer and the flag are true.
  bool const wantsInvisibleLines = provider && provider->wantsInvisibleLinePass(flag) && flag;
  if (wantsHalos) {
    computeHalloedLines(m_sorted, m_view, box, &m_progress);
    releaseStageData();
  }
  if (wantsInvisibleLines) runInvisibleLinePass(m_sorted, m_scale, /*context=*/nullptr);
  // The halo stage may have been cancelled too, so this is asked once more before output.
  if (!m_progress.isCancelled()) emitVisibleObjects(m_registry, m_sorted, m_symbols, &m_progress);
}

void fetchCallbacks(StaticExportedFunctionTable const* callbacks) {
  VHLRRunState& state = getVHLRRunState();
  // The first pointer doubles as the mark that the table was read. If the host gives null for
  // entry 0, the next call reads the table again.
  if (state.m_elementEdgeTest || !callbacks) return;
  state.m_elementEdgeTest = reinterpret_cast<ElementEdgeTestFunc>(callbacks->getCrossDllFunc(0));
  state.m_suppressedEdgeIds = reinterpret_cast<SuppressedEdgeIdsFunc>(callbacks->getCrossDllFunc(1));
  state.m_extraCurves = reinterpret_cast<ExtraCurvesFunc>(callbacks->getCrossDllFunc(2));
}

}

// The callbacks are put in place before the run starts. The run is a temporary that ends with the
// statement, which also clears the pointers to it in the shared state.
void applyVHLR(AuxDataVHLR* view, Trf const& viewTrf, StaticExportedFunctionTable const* callbacks,
               VHLRProgressIndicator* progress) {
  fetchCallbacks(callbacks);
  Run(view, viewTrf, *progress).execute();
}
