// The view as an object sees it.
#pragma once

#include "VHLR/quadtree/objects/ObjectBaseVHLR.h"
#include "pictor/draw/SilhouetteViewInfo.h"

// For silhouettes of the object's node, in model coordinates.
SilhouetteViewInfo getSilhouetteViewInfo(ObjectBaseVHLR const& object, bool perspective, bool convexOnly = false);
