// What changed between two states of a body.
#pragma once

#include "basalt/Codes.h"

class Geometry;
class RegionOfChange;
class TessEpsCntrl;
struct ChangedGeomIdInfo;

// Faces and edges with the same tag are the same ones; all need tags. The region, if wanted, covers the places that differ,
// with boxes that have some extent in every direction: it may be empty though something changed. Without region and ids the
// first difference ends the search.
//
// After a failure all counts as changed, and the region is infinite.
Err compareGeometries(Geometry const* first, Geometry const* second, TessEpsCntrl const& tol, bool* changed,
                      RegionOfChange* region, ChangedGeomIdInfo* changedIds);
