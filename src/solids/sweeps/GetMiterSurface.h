// The surface on which the pieces of a swept solid meet where its path turns.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/Tolerances.h"

class GCurve;
class Surface;

// Makes the mitre surface between two path curves, one of which may be null at the ends of an open path. Its normal looks
// along the path.
//
// The profile reaches as far as radius1 to the side of normVec x path, and as far as radius2 to the other. normVec is the
// unit normal of the plane of both curves; null: it is found here, if the radii are equal. The surface reaches halfHeight to
// both sides of that plane. planeOnly: the mitre is a plane, and pAccurate can't be had.
//
// The last three may be null: whether all points of the surface are equally far from both curves, and the raw parameters up
// to which and from which the mitre needs the curves. ERR_SINGULAR: the profile reaches over a curve's centre of curvature.
Err getMiterSurface(GCurve const* pPrevPath, GCurve const* pPath, Owner<Surface>* pMiterSurf, bool planeOnly,
                    double radius1, double radius2, double const* const normVec, double halfHeight,
                    TessEpsCntrl const* pTol, bool* pAccurate, double* pPrevPathParam, double* pPathParam);
