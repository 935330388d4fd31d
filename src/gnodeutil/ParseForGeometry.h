// Finds the bodies in trees of nodes.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/NodeTypes.h"

// Appends the bodies below the root, with their transforms into its space (followed by rootTrf) and their depths. Any
// output may be null, and so may the view data. The test answers as for parseForGNodes; null: all bodies, also those in
// instances.
void parseForGeometry(GNode const* root, Arr<GBRep const*>* geoms, GFilterTestData const* view, Arr<Trf>* trfs,
                      Arr<int>* depths, Trf const* rootTrf = nullptr,
                      crs::Closure1<GNode const*, int> const* test = nullptr);

// Only bodies of the root itself: not those of sub-nodes with a tag, nor those of instances.
void parseForLocalGeometry(GNode const* root, Arr<GBRep const*>* geoms, GFilterTestData const* view);
