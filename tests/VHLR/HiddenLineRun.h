// A small host for the quad-tree engine: shows it representations and reads what is left of their lines.
#pragma once

#include <functional>
#include <set>

#include "VHLR/quadtree/run/ApplyVHLR.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "pictor/draw/GDrawProvider.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GTreeDrawer.h"
#include "pictor/draw/GView.h"
#include "pictor/draw/MeshSilhouettes.h"
#include "pictor/draw/RetouchTable.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/GRep.h"

// One run at a time in a process.
class HiddenLineRun {
 public:
  // Keeps its own copy of the view; the caller's may go.
  explicit HiddenLineRun(GView const& view) : m_view(view) {}

  void add(GRep* rep, SiftLayer layer = SiftModelDefault, ElementId id = ElementId());  // not owned; edited in place
  void addCropPlane(double const pnt[3], double const inwardNormal[3]);                 // of the model

  // What is set from here on is read by run(), so it has to be set before. The three functions may
  // stay empty, which counts as the answer false.
  RefPtr<GDrawProvider> provider;
  RetouchTable retouch;
  Arr<DrawFilter const*> filters;
  ElementId localSilhouetteId;
  bool isReflected = false, isUnderlayReflected = false;
  AuxDataVHLR::InitFilterData initFilterData = nullptr;
  std::function<bool(ElementId)> edgeTest;
  std::function<bool(ElementId, std::multiset<int>&)> suppressedEdges;
  std::function<bool(ElementId, Arr<GEdge*>&, Arr<int>&)> extraCurves;

  // Without a progress indicator it runs silently and to its end.
  void run(VHLRProgressIndicator* progress = nullptr);

  // Filled by the engine during a run and owned here, so they go with this object.
  OwnerArr<GRep>& symbols() { return m_symbols; }
  Arr<ElementId>& symbolIds() { return m_symbolIds; }
  // Of the nodes that are still visible, also in symbols.
  void getDrawnLines(GRep const* rep, Arr<Arr<double[3]>>& out) const;

 private:
  struct Element {
    GRep* rep;
    SiftLayer layer;
    ElementId id;
  };

  GView m_view;
  Arr<Element> m_elements;
  // Pairs of a point and its inward normal, one after the other.
  Arr<double[3]> m_cropPlanes;
  OwnerArr<GRep> m_symbols;
  Arr<ElementId> m_symbolIds;
};

namespace SmallHost {

// Finds the symbols that a run has made by their places in the host's array.
class SymbolInfo : public InstInfoBase {
 public:
  // Takes the address of the array and not its content, because symbols are added while the engine
  // runs.
  explicit SymbolInfo(OwnerArr<GRep>* symbols) : m_symbols(symbols) {}
  RefPtr<InstInfoBase> makeNew() const override { return new SymbolInfo(m_symbols); }
  // A negative index stands for no symbol.
  GNode* getSymbolGRep(DBView const*) const override { return m_repIndex < 0 ? nullptr : (*m_symbols)[m_repIndex]; }
  ElementId getSymbolId() const override { return ElementId(); }

 private:
  OwnerArr<GRep>* m_symbols;
};

// Never cancels and always lets the engine go on.
class SilentProgress : public VHLRProgressIndicator {
 public:
  void beginPhase(int, int) override {}
  bool step() override { return true; }
  bool isCancelled() override { return false; }
};

// The engine keeps the callbacks for the life of the process: they ask whichever run is under way, if any.
inline HiddenLineRun* s_run = nullptr;

// Without a run or without a function to ask, the answer is false, and the engine gets no edges
// from here. The next two do likewise.
inline bool testEdges(ADocument*, ElementId id) { return s_run && s_run->edgeTest && s_run->edgeTest(id); }
inline bool suppressEdges(ADocument*, ElementId id, std::multiset<int>& tags, crs::Set<ElementId> const&) {
  return s_run && s_run->suppressedEdges && s_run->suppressedEdges(id, tags);
}
inline bool addCurves(ADocument*, ElementId id, Arr<GEdge*>& edges, Arr<int>& tags, crs::Map<ElementId, GRep*> const&) {
  return s_run && s_run->extraCurves && s_run->extraCurves(id, edges, tags);
}

class Callbacks : public StaticExportedFunctionTable {
 public:
  // The inner casts make the compiler compare each function with the type for its index. The outer
  // cast alone would take a function with the wrong parameters and fail when it is called. From 2
  // on, each index gets addCurves.
  Function getCrossDllFunc(int i) const override {
    if (i == 0) return reinterpret_cast<Function>(static_cast<ElementEdgeTestFunc>(testEdges));
    if (i == 1) return reinterpret_cast<Function>(static_cast<SuppressedEdgeIdsFunc>(suppressEdges));
    return reinterpret_cast<Function>(static_cast<ExtraCurvesFunc>(addCurves));
  }
};

// Takes lines only. The visibility bytes of a mesh say which of its edges are left.
class LineRecorder : public GRecordingContext {
 public:
  // Meshes are turned into lines here and not stored themselves. Kinds that are neither meshes nor
  // lines are reported as drawn, though nothing is recorded.
  GRenderResults drawGeomNode(GGeomRenderNode const& node) override {
    if (node.getKind() == RK_POLYMESH) drawMeshEdges(*static_cast<GPolyMesh const*>(node.object));
    bool const isStored = node.getKind() == RK_FACE_EDGE || node.getKind() == RK_CURVE ||
                          node.getKind() == RK_POLYLINE || node.getKind() == RK_POLYCURVE;
    return isStored ? GRecordingContext::drawGeomNode(node) : GRenderOk;
  }

 private:
  void drawMeshEdges(GPolyMesh const& mesh) {
    XYZ const noView;
    FacetedTopolSilhouettesCalculator const edges(mesh.getTopology(), ProjectionParallel, noView, 3e-5f);
    // Inner edges are asked for as well; without them an edge between two facets would be missing
    // although it is still visible.
    for (FacetedTopolBoundaryOrSilhouetteEdgeIterator it(edges, /*alsoVisibleInner=*/true); !it.isDone();
         it.increment()) {
      XYZ p0, p1;
      if (!it.isVisible() || !it.getData(p0, p1)) continue;
      // The points are in the coordinates of the mesh. Inside a moved node they have to be moved
      // along, or its lines would not fit the others in the log.
      if (Trf const* trf = getGeomContext()->localTrf) trf->transformPoint(p0), trf->transformPoint(p1);
      output()->drawLine(p0, p1, GOutput::g_params);
    }
  }
};

}

// Without an id of its own the element takes that of the representation, which therefore has to be
// set before this call.
inline void HiddenLineRun::add(GRep* rep, SiftLayer layer, ElementId id) {
  m_elements.append({rep, layer, id == ElementId() ? rep->getElementId() : id});
}

// The order counts: run() passes the array on as it is.
inline void HiddenLineRun::addCropPlane(double const pnt[3], double const inwardNormal[3]) {
  m_cropPlanes.append(pnt);
  m_cropPlanes.append(inwardNormal);
}

inline void HiddenLineRun::run(VHLRProgressIndicator* progress) {
  XYZ dir, origin;
  m_view.getViewDir(dir);
  m_view.getEyePoint(origin);
  bool const isPerspective = m_view.getProjectionMethod() == ProjectionPerspective;
  auto* filterData = new GFilterTestData(m_view.getViewType(), /*detailLevel=*/1, dir, origin, nullptr, nullptr);
  filterData->setReflected(isReflected);
  // The engine destroys the record, and the record what it is given here.
  auto* aux =
      new AuxDataVHLR(/*document=*/nullptr, m_view.getViewType(), m_view.getScale(), filterData, isPerspective,
                      isUnderlayReflected, /*view=*/nullptr, filters, /*styles=*/nullptr, &m_symbols, &m_symbolIds,
                      new SmallHost::SymbolInfo(&m_symbols), &retouch, initFilterData, localSilhouetteId);
  aux->setDrawProvider(provider.get());
  // The representation and its layer are added together, so that both have the same place in their
  // arrays.
  for (Element const& element : m_elements) {
    aux->getGRepsFW().append(element.rep);
    aux->getSiftLayersFW().append(element.layer);
    aux->getHostIdToGRepMapFW().emplace(element.id, element.rep);
  }
  // An assignment replaces what is there, so it has to come before the near plane is added.
  aux->getCropPlanesFW() = m_cropPlanes;
  if (isPerspective) {
    XYZ pnt, normal;
    m_view.getBoundedSpace().getPlane(2, 0, pnt, normal);
    aux->getCropPlanesFW().append(pnt);  // the engine takes the last pair for the near plane
    aux->getCropPlanesFW().append(normal);
  }

  // Static because the engine holds on to it after this call, when a local object would be gone.
  static SmallHost::Callbacks const callbacks;
  SmallHost::SilentProgress silent;
  // Lets the callbacks find this run and puts the old value back at the end, also when the engine
  // throws.
  TemporaryValueSetter<HiddenLineRun*> const current(SmallHost::s_run, this);
  // aux belongs to the engine from here on and must not be used afterwards.
  applyVHLR(aux, m_view.getModelToView(), &callbacks, progress ? progress : &silent);
}

// Draws the representation once more through a recorder, in the same view, and collects its lines.
// Since the engine has edited it in place, this has to come after run() to show what is left.
// Earlier content of out is dropped.
inline void HiddenLineRun::getDrawnLines(GRep const* rep, Arr<Arr<double[3]>>& out) const {
  SmallHost::LineRecorder recorder;
  Arr<GContextViewportInfo> viewports(1);
  // Points to the view of this object, which outlives the drawing.
  viewports[0].view = &m_view;
  Arr<GDrawnElement> elements(1);
  elements[0].rep = rep;
  GTreeDrawer().draw(recorder, viewports, {}, elements);
  out.clear();
  for (GRecordingContext::Entry const& entry : recorder.log())
    if (entry.type == GRecordingContext::LINE || entry.type == GRecordingContext::POLYLINE) out.append(entry.pnts);
}
