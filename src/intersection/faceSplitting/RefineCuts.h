// Cuts whose chords follow the surface closely enough.
#pragma once

#include "basalt/Containers.h"

class Face;
class FaceSurfXSeg;
class Surface;
class TessEpsCntrl;

// Adds points where a chord of a cut strays too far from it: where a corner of the face beside the surface lies between the
// chord and the cut, and would fall to the other part, and where the cut leaps round a pole of the face or has no points
// between its ends.
void refineCuts(Face const& face, Surface const& surface, TessEpsCntrl const& tols, Arr<FaceSurfXSeg>* cuts);
