/*
 * Collects what the host wants changed about an element's lines, then carries it out on the
 * holder. askForHostEdits only fills a SymbolStageData; applyHostEdits later flags the suppressed
 * edges and makes a node and a line of each further curve.
 */
#include "VHLR/quadtree/run/HostEdits.h"

#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/OutputNodes.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "VHLR/shared/CurvePoints.h"

SymbolStageData askForHostEdits(GInstanceVHLR const& instance, GRep const& rep) {
  AuxDataVHLR const& view = *instance.m_view;
  VHLRRunState const& host = getVHLRRunState();
  SymbolStageData edits;
  if (isDetailLayer(instance.m_layer) || view.getVt() == ViewTypeHostEditsOff) return edits;
  // When the callback returns false, whatever it has put in the list is dropped.
  if (instance.m_hostEditsEdges && host.m_suppressedEdgeIds &&
      !host.m_suppressedEdgeIds(view.getADoc(), instance.m_elementId, edits.m_suppressedEdges,
                                view.getHavingInstancesSet()))
    edits.m_suppressedEdges.clear();
  if ((rep.m_repFlags & GRep::RF_EXTENSIBLE) && host.m_extraCurves &&
      !host.m_extraCurves(view.getADoc(), instance.m_elementId, edits.m_extraCurves, edits.m_curveIds,
                          view.getHostIdToGRepMap())) {
    // Both lists go together, since applyHostEdits reads them with the same index.
    edits.m_extraCurves.clear();
    edits.m_curveIds.clear();
  }
  return edits;
}

static void suppressEdges(crs::MultiSet<int> const& tags, OwnerArr<LineVHLR>& lines) {
  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i]->getTypeCode() != LineVHLR::TYPE_EDGE) continue;
    int const tag = lines[i]->getNodeTag();
    // An edge tagged -1 is never suppressed, even if the host's set contains -1.
    if (tag != -1 && tags.count(tag)) lines[i]->setFlag(LineVHLR::DONE | LineVHLR::OUTLINE);
  }
}

void applyHostEdits(SymbolStageData const& edits, GInstanceVHLR& instance, HolderVHLR& holder) {
  // Runs before further curves are appended, so their tags, which are the host's curve ids, aren't
  // compared with those of suppressed edges.
  if (!edits.m_suppressedEdges.empty()) suppressEdges(edits.m_suppressedEdges, holder.m_lines);
  if (edits.m_extraCurves.empty()) return;

  // The host gives them where the instance stands.
  Trf toSymbol;
  // The inverse takes the curves back into the symbol's own coordinates.
  if (instance.m_instanceNode) (void)instance.m_instanceNode->getTrf().getInverse(&toSymbol);
  for (int i = edits.m_extraCurves.size() - 1; i >= 0; --i) {
    GNode* const node = makeTransformedCurveFromEdgePoints(*edits.m_extraCurves[i], toSymbol);
    node->setTag(edits.m_curveIds[i]);
    addOutputNode(instance, node);
    Owner<LineVHLR> line = createFromGCurveOrGPoly(&instance, /*ownerFace=*/nullptr, node, instance.getOutputGroup());
    line->setFlag(LineVHLR::ENGINE_MADE);
    if (instance.hasFlag(GInstanceVHLR::MARKED)) line->setFlag(LineVHLR::MARKED);
    holder.m_lines.append(std::move(line));
  }
}
