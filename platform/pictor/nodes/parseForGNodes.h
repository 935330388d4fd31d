// Finds nodes in a tree.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/NodeTypes.h"

// Asks the test about the root and then, depth first, about what is below it: 0 takes the node without entering it, 1
// enters it, -1 passes it by. Filters that the view fails are passed by; without view data all are entered.
//
// The lists are appended to and stay parallel: the nodes, their transforms into the space of the root (followed by
// rootTrf), their depths below the root. All but the test may be null.
void parseForGNodes(GNode const* root, Arr<GNode const*>* out, crs::Closure1<GNode const*, int> const& test,
                    GFilterTestData const* view, Arr<Trf>* trfs, Arr<int>* depths, Trf const* rootTrf);
