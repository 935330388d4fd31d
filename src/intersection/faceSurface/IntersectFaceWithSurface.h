// Where a surface cuts a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/faceSurface/IntersectFaceWithSurfaceOptions.h"

class Face;
class GCurve;
class Surface;
class TessEpsCntrl;
struct BoundaryContact;

// The pieces of the intersection, each from where it enters the face to where it leaves. Seen with the normals of face and
// surface up and to the right, they run ahead: along their cross product. A curve that never meets the boundary of the face
// gives no piece. No options: all are off. contacts: where the boundary meets the surface.
Err intersectFaceWithSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                             Arr<FaceSurfXSeg>* xSegs, IntersectFaceWithSurfaceOptions const* options = nullptr,
                             Arr<BoundaryContact>* contacts = nullptr);
Err intersectFaceWithSurface_DEBUG(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                   Arr<FaceSurfXSeg>* xSegs, IntersectFaceWithSurfaceOptions const* options = nullptr);

// The same, but ERR_FAILURE when pieces begin at the boundary and none of them could be followed.
Err intersectFaceWithSurfaceOrFail(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                   Arr<FaceSurfXSeg>* xSegs);

// The same pieces as curves in space, which are appended. After a failure those made so far stay.
Err intersectFaceWithSurfaceToCurves(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                     OwnerArr<GCurve>& curves);
