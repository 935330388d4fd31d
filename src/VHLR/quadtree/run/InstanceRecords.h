// Makes the records of representations and of the instances nested in them.
#pragma once

#include "VHLR/quadtree/objects/GInstanceVHLR.h"

// One record a representation: first those whose edges the host edits, each part in the order of the view.
void createInstanceRecords(AuxDataVHLR& view, Trf const& viewTrf, Trf const& underlayTrf,
                           OwnerArr<GInstanceVHLR>& records);
// Spreads the representations of the detail layers over their bands of depth.
void countLayerInstances(AuxDataVHLR const& view);

Owner<GInstanceVHLR> createInstanceForGRep(AuxDataVHLR& view, Trf const& viewTrf, GRep* rep, SiftLayer layer,
                                           ElementId elementId);
Owner<GInstanceVHLR> createNestedInstance(AuxDataVHLR& view, GInstance* node, GInstanceVHLR* parent, Trf const& trf,
                                          bool retouched, Pick const& pick);
// On a detail layer: moves a nested instance towards the viewer, in front of what was placed before it, and keeps room for
// what is in it. On other layers nothing happens.
void moveInDrawingOrder(Trf& trf, GInstance const& node, SiftLayer layer, double const viewDir[3]);

bool compareRecordsByDepth(GInstanceVHLR const* a, GInstanceVHLR const* b);  // the less nested first
