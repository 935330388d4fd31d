// Solids and open shells cut into watertight meshes.
#pragma once

#include "basalt/Codes.h"

class FacetCntrl;
class Geometry;
class TriangulatedSolidOrShell;

// Gives each connected piece a mesh of its own. The control may bring neither silhouettes nor additional points.
// ERR_SINGULAR: a face reaches an apex or a pole. After a failure the result is of no use.
Err facetSolidOrShell(Geometry const* geometry, FacetCntrl const& facetCntrl, TriangulatedSolidOrShell& result);
