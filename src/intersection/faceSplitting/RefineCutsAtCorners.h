// Cuts that pass corners of the face closely.
#pragma once

#include "basalt/Containers.h"

class Face;
class FaceSurfXSeg;
class Surface;
class TessEpsCntrl;

// Gives a curved cut more points where a chord between two of them would leave a corner of the face on the wrong side. The
// surface must tell its sides: else the cuts stay as they are.
void refineCutsAtCorners(Face const& face, Surface const& surface, TessEpsCntrl const& tols, Arr<FaceSurfXSeg>* cuts);
