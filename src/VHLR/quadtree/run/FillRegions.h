// Cuts filled faces down to what is seen of them.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"

class VHLRProgressIndicator;

// scale: by which the view transform scales lengths. box: that of the scene.
void computeFillRegions(Arr<HolderVHLR*> const& holders, double scale, Outline const& box, bool perspective,
                        VHLRProgressIndicator* progress);

// Whether an inner point of the face lies in the scene and is hidden by nothing.
bool isFaceRegionVisible(FaceVHLR const& face, Outline const& box, Arr<HolderVHLR*> const& holders, bool perspective);
bool isPointVisibleInHolders(double const viewPnt[3], FaceVHLR const& face, Arr<HolderVHLR*> const& holders,
                             bool perspective);
