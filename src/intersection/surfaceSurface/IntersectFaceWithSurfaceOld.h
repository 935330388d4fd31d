// The older algorithm for the intersection of a face with a surface, to compare the present one with.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/faceSurface/IntersectFaceWithSurfaceOptions.h"

class Face;
class FaceSurfXSeg;
class Surface;
class TessEpsCntrl;

// The pieces of the intersection from boundary to boundary, along the cross product of the normals of face and surface.
Err intersectFaceWithSurface_V0(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                Arr<FaceSurfXSeg>* xSegs, bool flipSurfaceNormal);

// The only way in for others: comparisons of the two algorithms.
class IntersectFaceWithSurface_OLD_CALLER {
 public:
  IntersectFaceWithSurface_OLD_CALLER(IntersectFaceWithSurface_OLD_CALLER const&) = default;
  IntersectFaceWithSurface_OLD_CALLER& operator=(IntersectFaceWithSurface_OLD_CALLER const&) = default;
  IntersectFaceWithSurface_OLD_CALLER& operator=(IntersectFaceWithSurface_OLD_CALLER&&) = default;

 private:
  friend Err intersectFaceWithSurface_DEBUG(Face const&, Surface const&, TessEpsCntrl const&, Arr<FaceSurfXSeg>*,
                                            IntersectFaceWithSurfaceOptions const*);

  IntersectFaceWithSurface_OLD_CALLER() = default;

  // There is one version, 0.
  Err execute(int version, Face const& face, Surface const& surface, TessEpsCntrl const& tols, Arr<FaceSurfXSeg>* xSegs,
              bool flipSurfaceNormal) const;
};
