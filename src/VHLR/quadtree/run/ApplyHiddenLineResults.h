// Writes the results of one instance into a representation.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/quadtree/run/ViewRegistryVHLR.h"

// `copy` is the representation from which the objects were made, or an exact copy of it. Lines and faces are used up.
void applyHiddenLineResults(ViewRegistryVHLR& registry, GRep* copy, GRep const* source, GInstanceVHLR& instance,
                            AuxDataVHLR& view, OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces);

// Splits the line of the copy so that exactly the pieces are visible. isOutline: a mesh edge that the mesh hides is shown.
void showVisibleParts(LineVHLR& copyLine, OwnerArr<LineVHLR> const& pieces, bool isOutline, bool perspective);
// Adds the pieces in the style of hidden lines.
void showInvisibleParts(AuxDataVHLR& view, LineVHLR& copyLine, GInstanceVHLR& instance,
                        OwnerArr<LineVHLR> const& pieces);
