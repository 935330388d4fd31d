// Extreme points inside faces on surfaces of revolution.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Face;

// The step of Face::findInteriorExtremaInDirections for such faces. The lists must have one entry a direction already.
Err findInteriorExtremaInDirectionForSurfRev(Face const* face, Arr<double[3]> const* dirs, Arr<Arr<UV>>* minPnts,
                                             Arr<Arr<UV>>* maxPnts);
