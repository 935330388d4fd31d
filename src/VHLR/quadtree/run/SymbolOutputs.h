// Lets the instances of a symbol share what was found for one of them.
#pragma once

#include "VHLR/quadtree/objects/GSymbolVHLR.h"
#include "VHLR/quadtree/run/NodePaths.h"

void registerSymbol(GSymbolVHLR* symbol);  // the run takes it
// One that was processed in the same view, seen from the same side and with the same edits. Null: none.
GSymbolVHLR* findSymbol(AuxDataVHLR const& view, ElementId symbolId, Trf const& trf, SymbolStageData const& placement);

// Gives the record an output instance. Lines and faces are used up.
void emitSymbolInstance(GInstanceVHLR& record, ViewRegistryVHLR& registry, OwnerArr<LineVHLR>& lines,
                        OwnerArr<FaceVHLR>& faces, NodePathMap const& paths);
// The representation for these results, with its index in the view's array.
GRep* findOrCreateSymbolOutput(GSymbolVHLR& symbol, ViewRegistryVHLR& registry, GInstanceVHLR& record,
                               OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces, int* index,
                               NodePathMap const& paths);
