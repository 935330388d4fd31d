// Hiding must grow little faster than the number of faces while as many lie over one another.
#include "VHLR/quadtree/run/ApplyVHLR.h"

#include <benchmark/benchmark.h>

#include <cmath>

#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GView.h"
#include "pictor/draw/RetouchTable.h"
#include "pictor/nodes/GRep.h"
#include "topology/geometry/Geometry.h"

namespace {

constexpr int NUM_FLOORS = 3;

// Answers each symbol query with a null node or a default id, as the scene has no symbols.
class NoSymbols : public InstInfoBase {
 public:
  RefPtr<InstInfoBase> makeNew() const override { return new NoSymbols; }
  GNode* getSymbolGRep(DBView const*) const override { return nullptr; }
  ElementId getSymbolId() const override { return ElementId(); }
};

// Never reports a cancellation, so that each run goes to its end.
class NoProgress : public VHLRProgressIndicator {
 public:
  void beginPhase(int, int) override {}
  bool step() override { return true; }
  bool isCancelled() override { return false; }
};

Owner<Geometry> makeBox(XYZ const& low, double size, GeomGenerator* generator) {
  XYZ const corners[4] = {low, low + XYZ(size, 0, 0), low + XYZ(size, size, 0), low + XYZ(0, size, 0)};
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (int i = 0; i < 4; ++i) loop->append(new GLine(corners[i], corners[(i + 1) % 4], i + 1));
  OwnerArr<CurveLoop> loops;
  loops.append(loop.release());
  Owner<Geometry> box(new Geometry(TessEpsCntrl()));
  // The generator is set for the extrusion only and cleared before the box is handed out. If the
  // extrusion fails, the box is freed here and the caller gets null.
  box->setCurGeomGenerator(generator);
  if (box->extrudeCurveLoops(loops, XYZ(0, 0, 1), size, -1, -1, 1, 1, ElementId(), ElementId())) return nullptr;
  box->setCurGeomGenerator(nullptr);
  return box;
}

// A lattice of boxes seen from a corner: in one representation, or in one each.
void hideLattice(benchmark::State& state, bool inOne) {
  // The two are perpendicular, as 1 - 1 + 0 = 0, and their cross product is (2, 2, 2). The view
  // therefore runs along a diagonal of the boxes.
  XYZ right(-1, 1, 0), up(-1, -1, 2);
  (void)right.unit();
  (void)up.unit();
  double const page[2] = {0, 0};
  GView const view = GView::makeParallel(right, up, XYZ(), 1, page);
  // Here all six faces of a box count. For 1000 the root of 55.6 is cut to 7, which makes 147
  // boxes with 882 faces.
  int const side = std::max(1, int(std::sqrt(state.range(0) / 6.0 / NUM_FLOORS)));
  RetouchTable const retouch;
  NoProgress progress;
  for (auto _ : state) {
    // The whole scene is built anew for each pass with the clock stopped, so that hiding always
    // starts from fresh representations.
    state.PauseTiming();
    LocalGeomGenerator generator;
    OwnerArr<GRep> reps, symbols;
    Arr<ElementId> symbolIds;
    XYZ dir;
    view.getViewDir(dir);
    auto* const filterData = new GFilterTestData(view.getViewType(), /*detailLevel=*/1, dir, XYZ(), nullptr, nullptr);
    // The record is given the addresses of symbols, symbolIds and retouch, so these must live
    // until applyVHLR has returned.
    auto* const record = new AuxDataVHLR(
        /*document=*/nullptr, view.getViewType(), /*scale=*/1, filterData, /*perspective=*/false,
        /*underlayReflected=*/false, /*view=*/nullptr, /*filters=*/{}, /*styles=*/nullptr, &symbols, &symbolIds,
        new NoSymbols, &retouch, /*initFilterDataForGRep=*/nullptr, /*localSilhouetteId=*/ElementId());
    for (int i = 0; i < side * side * NUM_FLOORS; ++i) {
      // With inOne only the first box opens a representation and the others join it; otherwise
      // each box opens its own. The record gets one node and one layer for each representation,
      // which keeps its two arrays in step. The reps array remains the owner of the nodes.
      if (!inOne || i == 0) {
        reps.append(new GRep);
        record->getGRepsFW().append(reps[reps.size() - 1]);
        record->getSiftLayersFW().append(SiftModelDefault);
      }
      XYZ const place(i % side, i / side % side, i / side / side);
      reps[reps.size() - 1]->attachSubNode(makeBox(place, 0.7, &generator).release());
    }
    state.ResumeTiming();
    applyVHLR(record, view.getModelToView(), /*callbacks=*/nullptr, &progress);
    state.PauseTiming();
    // Freeing the representations is kept out of the measured time. The clock must run again
    // before the loop body ends, since the library stops it itself after the last pass.
    reps.clear();
    state.ResumeTiming();
  }
  // Uses the faces really made rather than the number asked for, so that rounding in side does not
  // distort the fitted complexity.
  state.SetComplexityN(side * side * NUM_FLOORS * 6);
}

void hideRepresentations(benchmark::State& state) { hideLattice(state, /*inOne=*/false); }
void hideOneRepresentation(benchmark::State& state) { hideLattice(state, /*inOne=*/true); }

BENCHMARK(hideRepresentations)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMillisecond)->Complexity();
BENCHMARK(hideOneRepresentation)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMillisecond)->Complexity();

}
