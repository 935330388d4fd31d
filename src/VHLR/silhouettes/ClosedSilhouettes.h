// Where silhouettes of a spline surface meet no edge of its face.
#pragma once

#include "basalt/Containers.h"

class Face;
class GPolyLine;
class SilhouetteViewInfo;

// Appends the outline of each part of the face that is turned to the viewer while all around it is turned away, or the other
// way round, as the far side of a hill. Only a HermiteSurf is looked at. The arrays hold the other silhouettes, with the (u, v)
// of their points.
void addClosedSilhouettes(Face const* face, SilhouetteViewInfo const& view, OwnerArr<GPolyLine>& polylines,
                          Arr<Arr<double[2]>>& uvLoops);
