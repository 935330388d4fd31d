// Pieces of face-surface intersections that run along the boundary of the face.
#pragma once

#include "basalt/Containers.h"

class Face;
class FaceSurfXSeg;

// A piece that can't be tested counts as one that doesn't.
bool xSegIsCoincWithEdges(FaceSurfXSeg const& xSeg, Face const* face, double tol);
void findXSegsNotCoincWithEdges(Arr<FaceSurfXSeg> const& xSegs, Face const* face, double tol,
                                Arr<FaceSurfXSeg>* others);
