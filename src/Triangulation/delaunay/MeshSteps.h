// Bounds for the parameter steps of a face's mesh.
#pragma once

#include "basalt/Codes.h"

class FacetCntrl;
class GFace;

// The largest ratio of two triangle sides that still allows the angle (in radians), between 1 and 1000.
Err getAspectRatioForMinAngle(double minAngle, double* ratio);

// Shortens the steps until the surface, judged at the centre of the face's envelope, turns by no more than the control's
// largest angle within one of them.
Err limitDeltaUVByCurvature(GFace const* face, FacetCntrl const* control, double* maxDeltaU, double* maxDeltaV);

// Gives the lengths of the steps in the model (1e30 when unknown), and shortens a step that is too long beside the
// other one for the control's smallest triangle angle, but for strips. The two lengths may be null.
Err getWorldSizesOfDeltaUV(GFace const* face, FacetCntrl const* control, double* maxDeltaU, double* maxDeltaV,
                           double* worldSizeU, double* worldSizeV);
