// What upright surfaces look like from above.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Envelope;
class GCurve;
class Plane;
class Surface;

// The curve in the plane above which a bounded piece of a surface stands that is swept along the plane's normal. pEnvelope
// null: the surface's own. ERR_BAD_ARGUMENTS without a warning: the surface isn't swept that way.
Err projectSurfEnvToCurve(Surface const* pSurf, Plane const* pPlane, Owner<GCurve>* pCurve,
                          Envelope const* pEnvelope = nullptr);
