// Straight intersections in the older algorithm for faces and surfaces: their pieces follow from the order of the ends.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"

class Face;
class FaceSurfXSeg;
class Surface;
class TessEpsCntrl;

// A place where the boundary of a face passes through a surface.
struct BoundaryCrossing {
  PntOnEdge m_pntOnEdge;
  EdgePntVec m_along;         // on face and surface, with the direction of the intersection curve on both
  bool m_isEntering = false;  // the curve enters the face here
};

// The surface in whose parameters the intersection runs along parallel straight lines; null: there is none.
Surface const* getQuickMatchSurfaceOLD(Surface const& faceSurface, Surface const& surface);

// The matches are places in the list of crossings, in pairs: where a piece enters the face and where it leaves. Crossings
// without a partner are left out. ERR_NOT_APPLICABLE: the curves have to be traced instead.
Err quickMatchSegmentEndsOLD(Face const& face, Surface const& surface, Arr<BoundaryCrossing> const& crossings,
                             double tol, Arr<int>* matches);

// Two planes give pieces of two points. Other pieces are traced, and left out where that fails.
void buildMatchedSegmentsOLD(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                             Arr<int> const& matches, Arr<BoundaryCrossing> const& crossings, bool bothPlanes,
                             Arr<FaceSurfXSeg>* xSegs);
