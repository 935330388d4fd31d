// The boundary of a face as polylines above it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/GPolyLine.h"

class Face;

// A polyline for each loop of the face, through the points of its edges, lifted along the face's normal.
Err offsetEdgeLoopsIntoPolyLines(Face const* face, double distance, OwnerArr<GPolyLine>* polylines);
