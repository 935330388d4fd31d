#include "VHLR/quadtree/run/CollectObjects.h"

#include "VHLR/quadtree/lines/CropClipping.h"
#include "VHLR/quadtree/lines/LinesOfEdges.h"
#include "VHLR/quadtree/run/GRepCollectorVHLR.h"
#include "VHLR/quadtree/run/HideBetweenHolders.h"
#include "VHLR/quadtree/run/HideByFaces.h"
#include "VHLR/quadtree/run/HostEdits.h"
#include "VHLR/quadtree/run/InstanceRecords.h"
#include "VHLR/quadtree/run/NearPlaneSections.h"
#include "VHLR/quadtree/run/SymbolOutputs.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

void collectObjects(ViewRegistryVHLR& registry, AuxDataVHLR& view, OwnerArr<HolderVHLR>& holders, Trf const& viewTrf,
                    Trf const& underlayTrf, VHLRProgressIndicator* progress) {
  OwnerArr<GInstanceVHLR> records;
  createInstanceRecords(view, viewTrf, underlayTrf, records);
  if (progress) progress->beginPhase(VHLRProgressIndicator::PHASE_COLLECT, records.size());
  for (int i = 0; i < records.size() && (!progress || progress->step()); ++i)
    collectRecord(registry, std::move(records.slot(i)), holders, /*isLinked=*/false, progress);
}

void collectRecord(ViewRegistryVHLR& registry, Owner<GInstanceVHLR> record, OwnerArr<HolderVHLR>& holders,
                   bool isLinked, VHLRProgressIndicator* progress) {
  GInstanceVHLR& instance = *record;
  AuxDataVHLR& view = *instance.m_view;
  XYZ dir, origin;
  view.store(dir, origin);
  XYZ ownDir = dir, ownOrigin = origin;
  AuxDataVHLR::InitFilterData const getOwnDir = view.getInitGFilterTestDataForGRep();
  bool const isConfirmed = getOwnDir && getOwnDir(view.getDBView(), instance.m_rep, ownDir, ownOrigin);
  bool const isReplaced = isConfirmed || (isLinked && getOwnDir);
  if (isReplaced) {
    view.restore(ownDir, ownOrigin);
    // Filters must let the same nodes through when the results are written.
    instance.m_viewDir = ownDir;
    instance.m_cutPlaneOrigin = ownOrigin;
  }

  Owner<HolderVHLR> holder(new HolderVHLR(instance.m_rep, instance.m_layer, &view));
  view.getGFilterTestData()->resetDetailLevel(instance.m_rep);
  holder->m_instances.append(std::move(record));
  (void)collectRepresentation(registry, instance.m_rep, *holder, holders, instance.hasFlag(GInstanceVHLR::RETOUCHED),
                              instance.m_pick, instance.getTrf(), instance, /*extra=*/nullptr, progress);
  if (isReplaced) view.restore(dir, origin);
  holders.append(std::move(holder));
}

namespace {

struct ProviderSettings {
  bool m_keepsHiddenLines = false;  // those that the representation hides of itself
  bool m_keepsEdgesBetweenBackFaces = false;
  bool m_keepsLinesWhenFaceAsks = false;
};

ProviderSettings getProviderSettings(AuxDataVHLR const& view, GRep const* rep) {
  ProviderSettings settings;
  GDrawProvider const* const provider = view.getDrawProvider();
  if (!provider) return settings;
  int const mode = provider->getHiddenLineMode(view.getDBView(), GRepHolder(rep));
  settings.m_keepsHiddenLines = mode == 1 || mode == 2;
  bool flag = false;
  bool const answer = provider->wantsInvisibleLinePass(flag);
  settings.m_keepsLinesWhenFaceAsks = answer && flag;
  settings.m_keepsEdgesBetweenBackFaces =
      flag ? provider->keepsEdgesBetweenBackFaces(view.getDBView(), rep) : settings.m_keepsHiddenLines;
  return settings;
}

void applySilhouettes(HolderVHLR& holder, bool perspective) {
  OwnerArr<FaceVHLR> newFaces;
  LinesOfEdges linesOfEdges(holder.m_lines);
  for (int i = holder.m_faces.size() - 1; i >= 0; --i) {
    FaceVHLR& face = *holder.m_faces[i];
    if (face.isBackFacing(perspective, /*planarOnly=*/true, /*ignoreNodeFlags=*/false) ||
        face.applySilhouettes(holder.m_lines, newFaces, perspective, &linesOfEdges))
      face.setFlag(FaceVHLR::DONE);
  }
  holder.m_faces.appendAll(std::move(newFaces));
}

bool mayHaveLocalSilhouettes(LineVHLR const& line) {
  GInstanceVHLR const* const instance = line.m_instance;
  return instance && !instance->hasFlag(GInstanceVHLR::NO_LOCAL_SILHOUETTES) &&
         instance->m_view->getLocalSilhouetteManager().m_styleId != -1;
}

// Takes out what the view doesn't show at all, and cuts where the style of silhouettes begins and ends.
void selectDrawnLines(OwnerArr<LineVHLR>& lines, bool perspective, bool keepBetweenBackFaces) {
  OwnerArr<LineVHLR> before;
  before.swap(lines);
  crs::Map<int, OwnerArr<LineVHLR>> piecesOf;
  for (int i = before.size() - 1; i >= 0; --i) {
    LineVHLR& line = *before[i];
    if (line.isDrawnInView(perspective, keepBetweenBackFaces)) {
      OwnerArr<LineVHLR> pieces;
      if (!mayHaveLocalSilhouettes(line) || !line.splitAtLocalSilhouettes(pieces)) continue;
      piecesOf[i].swap(pieces);
    }
    line.release();
    before.set(i, nullptr);
  }
  for (int i = 0; i < before.size(); ++i) {
    if (before[i]) {
      lines.append(std::move(before.slot(i)));
    } else if (auto const found = piecesOf.find(i); found != piecesOf.end()) {
      lines.appendAll(std::move(found->second));
    }
  }
}

void hideByItself(HolderVHLR& holder, bool perspective, ProviderSettings const& settings) {
  if (!holder.m_lines.empty()) {
    splitLinesAtCrossings(holder, holder, perspective, /*lines=*/nullptr);
    hideLinesByHolderFaces(holder, holder, perspective, settings.m_keepsHiddenLines, settings.m_keepsLinesWhenFaceAsks,
                           /*lines=*/nullptr);
  }
  if (!settings.m_keepsHiddenLines) return;
  for (int i = 0; i < holder.m_lines.size(); ++i)
    if (holder.m_lines[i]->hasFlag(LineVHLR::KEPT_HIDDEN)) holder.m_lines[i]->setFlag(LineVHLR::NOT_CUT_BY_FACES);
}

// What the symbols in a representation have in common.
struct SymbolContext {
  ViewRegistryVHLR& m_registry;
  OwnerArr<HolderVHLR>& m_holders;
  bool m_isRetouched;
  bool m_hasFillPattern;  // the view fills the representation with a pattern of its own
  VHLRProgressIndicator* m_progress;
};

bool hasFillPattern(GInstanceVHLR const& instance, GRep const* rep) {
  GDrawProvider const* const provider = instance.m_view->getDrawProvider();
  if (!provider) return false;
  GStyleStackOverrider style;
  provider->fillInstanceStyle(instance.m_view->getDBView(), GRepHolder(rep), style, instance.m_layer);
  return style.getFillPatternId(1) != -1 || style.getFillPatternId(2) != -1;
}

// True: crop planes have changed something.
bool collectSymbol(SymbolContext const& context, GInstanceVHLR& nested, HolderVHLR& holder) {
  AuxDataVHLR& view = *nested.m_view;
  GNode* const symbolNode = nested.m_instanceNode->getSymbolGRep(view.getDBView());
  if (!symbolNode || !symbolNode->isKindOf(GRep::s_GetARunTimeClass())) return A_FAIL(false, 8, "Could not get GRep.");
  GRep* const rep = static_cast<GRep*>(symbolNode);

  SymbolStageData wanted = askForHostEdits(nested, *rep);
  GRepCollectorVHLR(&context.m_registry, rep, /*holders=*/nullptr, /*viewTrf=*/nullptr, /*owner=*/nullptr,
                    /*context=*/nullptr, /*retouched=*/false, Pick(ElementId()), /*lines=*/nullptr, /*faces=*/nullptr,
                    /*nested=*/nullptr, &wanted.m_nodeIds, &view, GRepCollectorVHLR::MODE_IDS, /*pending=*/nullptr,
                    /*progress=*/nullptr);
  ElementId const symbolId = nested.m_instanceNode->getSymbolId();
  bool const canBeShared = !nested.m_instanceNode->hasOverrides() && !context.m_hasFillPattern;
  if (GSymbolVHLR* const symbol = canBeShared ? findSymbol(view, symbolId, nested.getTrf(), wanted) : nullptr) {
    symbol->copyProcessedContents(holder.m_lines, holder.m_faces, holder.m_instances, nested);
    nested.setSymbol(symbol);
    return false;
  }

  SymbolStageData extra;
  bool const isClipped =
      collectRepresentation(context.m_registry, rep, holder, context.m_holders, context.m_isRetouched, nested.m_pick,
                            nested.getTrf(), nested, &extra, context.m_progress);
  if (canBeShared && !view.isPerspective() && !context.m_isRetouched && !isClipped &&
      (rep->m_repFlags & GRep::RF_EXTENSIBLE)) {
    extra.m_nodeIds = wanted.m_nodeIds;
    nested.setSymbol(new GSymbolVHLR(&view, rep, nested.m_layer, symbolId, nested.getTrf(), nested, holder.m_lines,
                                     holder.m_faces, holder.m_instances, extra));  // the run owns it
  }
  return isClipped;
}

bool clipHolder(HolderVHLR& holder) {
  return clipByCropPlanes(*holder.m_view, isDetailLayer(holder.m_layer), holder.m_box, holder.m_lines, &holder.m_faces);
}

// trf: that of the representation around the instance.
bool collectNested(SymbolContext const& context, GInstanceVHLR& nested, Trf const& trf, HolderVHLR& holder) {
  AuxDataVHLR& view = *nested.m_view;
  XYZ dir, origin;
  view.store(dir, origin);
  view.transformViewDir(nested.getInverseTrf());
  nested.m_viewDir = view.getDir();
  nested.m_cutPlaneOrigin = view.getCutPlaneOrigin();
  Trf whole;
  Trf::concatTrf(trf, nested.getTrf(), &whole);
  nested.setTrf(whole);

  bool isClipped = collectSymbol(context, nested, holder);
  computeHolderBox(holder);
  if (!isClipped) isClipped = clipHolder(holder);
  view.restore(dir, origin);
  return isClipped;
}

// The nested holders go into the one around them.
void hideAndMerge(HolderVHLR& holder, OwnerArr<HolderVHLR>& nested, AuxDataVHLR& view) {
  Arr<HolderVHLR*> all;
  for (int i = 0; i < nested.size(); ++i) all.append(nested[i]);
  all.append(&holder);
  sortHoldersByDepth(all);
  hideLinesBetweenHolders(all, view, /*progress=*/nullptr);
  for (int i = 0; i < nested.size(); ++i) holder.absorb(*nested[i]);
}

}

bool collectRepresentation(ViewRegistryVHLR& registry, GRep* rep, HolderVHLR& holder, OwnerArr<HolderVHLR>& holders,
                           bool retouched, Pick const& pick, Trf const& trf, GInstanceVHLR& instance,
                           SymbolStageData* extra, VHLRProgressIndicator* progress) {
  AuxDataVHLR& view = *instance.m_view;
  bool const perspective = view.isPerspective();
  Arr<GInstanceVHLR*> pending;
  GRepCollectorVHLR(&registry, rep, &holders, &trf, &instance, &instance, retouched, pick, &holder.m_lines,
                    &holder.m_faces, &holder.m_instances, /*ids=*/nullptr, &view, GRepCollectorVHLR::MODE_BUILD,
                    &pending, progress);
  SymbolStageData const edits = askForHostEdits(instance, *rep);
  applyHostEdits(edits, instance, holder);
  if (extra) *extra = edits;

  ProviderSettings const settings = getProviderSettings(view, rep);
  applySilhouettes(holder, perspective);
  selectDrawnLines(holder.m_lines, perspective, settings.m_keepsEdgesBetweenBackFaces);
  computeHolderBox(holder);
  bool isClipped = clipHolder(holder);
  addNearPlaneSections(holder);
  hideByItself(holder, perspective, settings);

  if (pending.empty()) return isClipped;
  SymbolContext const context = {registry, holders, retouched, hasFillPattern(instance, rep), progress};
  OwnerArr<HolderVHLR> nestedHolders;
  for (GInstanceVHLR* nested : pending) {
    nestedHolders.append(new HolderVHLR(holder.m_rep, holder.m_layer, nested->m_view));
    if (collectNested(context, *nested, trf, *nestedHolders[nestedHolders.size() - 1])) isClipped = true;
  }
  hideAndMerge(holder, nestedHolders, view);
  return isClipped;
}

Trf getUnderlayTrf(AuxDataVHLR const& view, Trf const& viewTrf) {
  if (!view.getUnderlayIsReflectedInView()) return viewTrf;
  Trf mirrored;
  mirrored.setMirrorTrf(viewTrf.t, XYZ(0, 0, 1));
  Trf::concatTrf(mirrored, viewTrf, &mirrored);
  return mirrored;
}
