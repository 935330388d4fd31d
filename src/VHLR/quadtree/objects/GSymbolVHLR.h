// A symbol that has been hidden once, for the use of its other instances.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/LineVHLR.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/run/SymbolMatching.h"

class GSymbolVHLR : public GInstanceVHLR {
 public:
  ElementId const m_symbolId;
  OwnerArr<LineVHLR> m_lines;
  OwnerArr<FaceVHLR> m_faces;
  SymbolStageData m_stageData;
  OwnerArr<SymbolOutputVHLR> m_outputs;  // one for each distinct result
  OwnerArr<GInstanceVHLR> m_instances;   // nested ones

  // Copies the contents that were processed for the source, and enters itself into the list of the run, which owns it.
  GSymbolVHLR(AuxDataVHLR* view, GRep* rep, SiftLayer layer, ElementId symbolId, Trf const& trf,
              GInstanceVHLR const& source, OwnerArr<LineVHLR> const& lines, OwnerArr<FaceVHLR> const& faces,
              OwnerArr<GInstanceVHLR> const& instances, SymbolStageData const& stageData);
  ~GSymbolVHLR() override;

  // Appends copies for another instance of the symbol.
  void copyProcessedContents(OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces, OwnerArr<GInstanceVHLR>& instances,
                             GInstanceVHLR& record) const;
  void releaseSymbolData();  // once everything is hidden; the outputs stay
  void stripExcludedNodesOfCachedOutputs(ViewRegistryVHLR& registry);
};
