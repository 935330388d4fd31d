// The spacing of points along the intersection of two surfaces, or along a curve on one.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Surface;
struct EdgePnt;

// Spaces the points evenly by length; the ends stay as they are. s2 null: the points lie on s1 alone. adjustCount: as many
// points as the curve's shape needs, else as many as before. noRefine: what lies between two points counts as being on both
// surfaces already, else new points are refined onto them.
Err uniformizeSurfPnts(Surface const* s1, Surface const* s2, Arr<EdgePnt> const& in, Arr<EdgePnt>* out,
                       bool adjustCount, bool noRefine);
// Any failure gives ERR_FAILURE.
Err uniformizeSurfIntPnts(Surface const* s1, Surface const* s2, Arr<EdgePnt> const& in, Arr<EdgePnt>* out,
                          bool adjustCount, bool noRefine);
// True on failure.
bool uniformizeIsolinePnts(Surface const* s, Arr<EdgePnt> const& in, Arr<EdgePnt>* out, bool adjustCount,
                           bool noRefine);
