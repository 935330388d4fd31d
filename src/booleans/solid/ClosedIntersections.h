// Intersections that tracing can't find, since no edge leads to them.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Face;
class Outline;
class TessEpsCntrl;

// Whether the faces pass through each other inside both, away from the intersection edges that were found: a sphere that
// dents a plate, two cylinders that graze. A grid of points on one face is compared with the other, so a dent much smaller than
// a cell of it, beside a deeper one, can be missed. The boxes are those of the faces.
bool facesMeetAwayFromEdges(Face const* face0, Outline const& box0, Face const* face1, Outline const& box1,
                            Arr<Edge const*> const& foundEdges, TessEpsCntrl const& tols);
