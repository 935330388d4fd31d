// Where a surface parts a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FaceSurfXSeg;
class Surface;
class TessEpsCntrl;
struct IntersectFaceWithSurfaceOptions;

// The pieces of the intersection. ERR_FAILURE also when they can't part the face: its boundary passes from one side of the
// surface to the other where none of them starts or ends.
Err findCutsAlongSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                         IntersectFaceWithSurfaceOptions const& options, Arr<FaceSurfXSeg>* cuts);
