// Intersections that are straight lines or circles: their pieces follow from the order of the ends alone.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Surface;
class TessEpsCntrl;
struct EdgePntVec;

// Where a piece starts and where it ends, as places in the list of directions.
struct XSegEnds {
  int m_start, m_end;
};

// Pairs the directions that lead from the boundary into the face. noDirection: somewhere the intersection only touches the
// boundary. Any error means that the curves have to be traced instead.
Err quickMatchSegmentEnds(Surface const& faceSurface, Surface const& surface, Arr<EdgePntVec> const& dirs,
                          Arr<int> const& entryKinds, TessEpsCntrl const& tols, bool noDirection, Arr<XSegEnds>* pairs);
