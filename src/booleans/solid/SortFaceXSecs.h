// The order of faces around an edge.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class FaceXSecForCyclicSort;
class Plane;

// By the angle at which they leave the edge, from the x axis of the plane towards its y axis, beginning after a gap. Where
// angles agree the curvatures count, then compareCoincidentFaces. Two faces or fewer keep their order.
//
// isAmbiguous: only the tags of two faces decided. areCoincident: two faces agree in angle and curvature.
Err sortFaceXSecs(Arr<FaceXSecForCyclicSort>& xsecs, Plane const& plane, Arr<int>* order, bool* isAmbiguous,
                  bool* areCoincident);
