// The parts of a curve inside and outside a solid.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Geometry;

// Splits a bound curve where it passes through the faces. The pieces are new curves, and both lists run along the curve.
// Outputs may be null. isCut: something was left out, or the curve came apart.
Err cutGCurveWithGeometry(GCurve const* curve, Geometry const* geom, OwnerArr<GCurve>* pieces, Arr<double[2]>* ranges,
                          bool* isCut, bool keepOutside, bool outwardNormals);
