/*
 * Stores the processed lines, faces and nested records of a symbol and hands out copies of them to
 * further instances. The constructor copies them in from the source record, and
 * copyProcessedContents copies them out with the same function in the other direction. Outputs are
 * kept apart from these contents, so they survive releaseSymbolData.
 */
#include "VHLR/quadtree/objects/GSymbolVHLR.h"

#include "VHLR/quadtree/run/SymbolCopies.h"
#include "VHLR/quadtree/run/SymbolOutputs.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

GSymbolVHLR::GSymbolVHLR(AuxDataVHLR* view, GRep* rep, SiftLayer layer, ElementId symbolId, Trf const& trf,
                         GInstanceVHLR const& source, OwnerArr<LineVHLR> const& lines, OwnerArr<FaceVHLR> const& faces,
                         OwnerArr<GInstanceVHLR> const& instances, SymbolStageData const& stageData)
    : GInstanceVHLR(view, rep, /*depthNumber=*/0, layer, ElementId(), trf, source.m_viewDir, source.m_cutPlaneOrigin,
                    /*retouched=*/false, Pick(ElementId())),
      m_symbolId(symbolId),
      m_stageData(stageData) {
  copyObjectsIntoInstance(source, *this, lines, faces, instances, m_lines, m_faces, m_instances);
  registerSymbol(this);
  A_REQUIRE(symbolId != -1);
}

GSymbolVHLR::~GSymbolVHLR() = default;

void GSymbolVHLR::copyProcessedContents(OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces,
                                        OwnerArr<GInstanceVHLR>& instances, GInstanceVHLR& record) const {
  copyObjectsIntoInstance(*this, record, m_lines, m_faces, m_instances, lines, faces, instances);
}

// Lines and faces are gone after this, so copyProcessedContents must not be needed any more.
void GSymbolVHLR::releaseSymbolData() {
  m_lines.clear();
  m_faces.clear();
  m_stageData = {};
  clearWorkData();
}

void GSymbolVHLR::stripExcludedNodesOfCachedOutputs(ViewRegistryVHLR& registry) {
  // All outputs are stripped with the symbol's own view direction and cut origin.
  for (int i = m_outputs.size() - 1; i >= 0; --i) stripExcludedNodesOfGRep(m_outputs[i]->m_rep, registry);
}
