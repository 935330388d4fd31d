#include "VHLR/quadtree/run/SymbolOutputs.h"

#include "VHLR/quadtree/run/ApplyHiddenLineResults.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "VHLR/shared/ViewTrfs.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/NodeTools.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

void registerSymbol(GSymbolVHLR* symbol) {
  VHLRRunState const& state = getVHLRRunState();
  A_REQUIRE(state.m_symbols && state.m_symbolMap);
  state.m_symbols->append(symbol);
  state.m_symbolMap->emplace(symbol->m_symbolId, symbol);
}

GSymbolVHLR* findSymbol(AuxDataVHLR const& view, ElementId symbolId, Trf const& trf, SymbolStageData const& placement) {
  auto const* const symbols = getVHLRRunState().m_symbolMap;
  A_REQUIRE(symbols, nullptr);
  if (symbolId == -1) return A_FAIL(nullptr, 8, "Symbol with invalidElementId was found.");
  auto const [first, last] = symbols->equal_range(symbolId);
  for (auto entry = first; entry != last; ++entry) {
    GSymbolVHLR* const symbol = entry->second;
    if (symbol->m_view != &view || !haveSameViewDirection(trf, symbol->getTrf())) continue;
    if (symbol->m_symbolId != symbolId) return A_FAIL(nullptr, 8, "Symbol map is broken.");
    SymbolStageData const& data = symbol->m_stageData;
    if (matchesEdgeRecord(placement, data.m_suppressedEdges, data.m_extraCurves, data.m_curveIds, data.m_nodeIds))
      return symbol;
  }
  return nullptr;
}

// A copy of the representation with the results of the record, in the view's array.
static GRep* writeResultsToNewSymbol(GRep const* rep, ElementId symbolId, ViewRegistryVHLR& registry,
                                     GInstanceVHLR& record, OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces,
                                     int* index, NodePathMap const& paths) {
  AuxDataVHLR& view = *record.m_view;
  GRep* const copy = copyObject(rep, {});
  *index = view.getSymbols()->size();
  view.getSymbols()->append(copy);
  view.getSymbolIds()->append(symbolId);
  applyHiddenLineResults(registry, copy, rep, record, view, lines, faces);
  applyWorkGeometriesToCopy(record, copy, paths);
  return copy;
}

// The filling of a face through which something runs is cut line by line, for its place alone.
static bool hasFillingOfItsOwn(OwnerArr<FaceVHLR> const& faces) {
  for (int i = 0; i < faces.size(); ++i)
    if (faces[i]->hasFlag(FaceVHLR::FILL_CROSSED)) return true;
  return false;
}

static SymbolOutputVHLR const* findOutput(GSymbolVHLR const& symbol, SymbolOutputVHLR const& wanted) {
  for (int i = symbol.m_outputs.size() - 1; i >= 0; --i) {
    SymbolOutputVHLR const& known = *symbol.m_outputs[i];
    if (std::equal(known.m_faces.begin(), known.m_faces.end(), wanted.m_faces.begin(), wanted.m_faces.end()) &&
        matchesSymbolRecord(known, wanted.m_lines, wanted.m_polylineEdges, wanted.m_ids))
      return &known;
  }
  return nullptr;
}

GRep* findOrCreateSymbolOutput(GSymbolVHLR& symbol, ViewRegistryVHLR& registry, GInstanceVHLR& record,
                               OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces, int* index,
                               NodePathMap const& paths) {
  A_REQUIRE(record.m_instanceNode && record.m_instanceNode->getSymbolId() == symbol.m_symbolId, nullptr);
  Owner<SymbolOutputVHLR> output(new SymbolOutputVHLR);
  collectLineSignatures(lines, output->m_lines);
  collectPolylineEdges(faces, output->m_polylineEdges);
  output->m_ids = record.m_outputIndices;
  collectFaceSignatures(faces, output->m_faces);
  SymbolOutputVHLR const* const known = hasFillingOfItsOwn(faces) ? nullptr : findOutput(symbol, *output);
  if (known) {
    record.m_sharesOutput = true;
    *index = known->m_index;
    return known->m_rep;
  }
  A_REQUIRE(symbol.m_rep, nullptr);
  output->m_rep =
      writeResultsToNewSymbol(symbol.m_rep, symbol.m_symbolId, registry, record, lines, faces, &output->m_index, paths);
  *index = output->m_index;
  symbol.m_outputs.append(std::move(output));
  return symbol.m_outputs[symbol.m_outputs.size() - 1]->m_rep;
}

static Trf getOutputTrf(GInstanceVHLR const& record) {
  if (record.hasFlag(GInstanceVHLR::ARRAY_COPY)) {
    if (record.m_arrayTrf) return *record.m_arrayTrf;
    A_WARN(8, "Invalid Array trf.");
  }
  return record.m_instanceNode->getTrf();
}

void emitSymbolInstance(GInstanceVHLR& record, ViewRegistryVHLR& registry, OwnerArr<LineVHLR>& lines,
                        OwnerArr<FaceVHLR>& faces, NodePathMap const& paths) {
  A_REQUIRE(!record.m_outputInstance && !record.m_rep && record.m_parent);
  AuxDataVHLR const& view = *record.m_view;
  int index = -1;
  if (GSymbolVHLR* const symbol = record.getSymbol()) {
    (void)findOrCreateSymbolOutput(*symbol, registry, record, lines, faces, &index, paths);
  } else {
    GNode* const rep = record.m_instanceNode->getSymbolGRep(view.getDBView());
    if (!rep || !rep->isKindOf(GRep::s_GetARunTimeClass())) {
      A_WARN(8, "Null GRep.");
      return;
    }
    (void)writeResultsToNewSymbol(static_cast<GRep*>(rep), record.m_instanceNode->getSymbolId(), registry, record,
                                  lines, faces, &index, paths);
  }
  RefPtr<InstInfoBase> const info = view.getSampleInstInfo().makeNew();
  info->m_repIndex = index;
  info->m_trf = getOutputTrf(record);
  record.m_outputInstance.reset(new GInstance(info));
  record.m_outputInstance->assignGInfo(*record.m_instanceNode);
  record.m_parent->m_outputIndices.append(index);
  lines.clear();
  faces.clear();
}
