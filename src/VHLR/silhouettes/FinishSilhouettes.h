// What is done with silhouettes once they are traced.
#pragma once

#include "basalt/Containers.h"

class Face;
class GPolyLine;
class SilhouetteViewInfo;

// Takes out the polylines that are no longer than a point, with their (u, v) lists.
void removeDegenerateSilhouettes(OwnerArr<GPolyLine>& polylines, Arr<Arr<double[2]>>* uvLoops);

// If the view asks for it: a copy of each polyline, moved a little towards the viewer so that the face doesn't hide it.
void addPushedSilhouettes(SilhouetteViewInfo const& view, Face const* face, OwnerArr<GPolyLine> const& polylines,
                          Arr<Arr<double[2]>> const* uvLoops, OwnerArr<GPolyLine>* pushed);
