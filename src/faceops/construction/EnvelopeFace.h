// Faces that cover a box of a surface's parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class EdgeHist;
class Envelope;
class Face;
class FaceHist;
class Geometry;
class Plane;
class Surface;
class TessEpsCntrl;

// A face with one loop along the isolines of the box, counter-clockwise about its normal from (umin, vmax). Sides that have
// collapsed to a point are left out. Null envelope: the surface's own.
//
// The face takes the surface over; when it can't be made, the answer is null and the surface stays. edgeHists names the
// sides at umin, vmin, umax and vmax.
Face* makeFaceForEnvelope(Owner<Surface>& surface, Geometry* geom, Envelope const* envelope = nullptr,
                          FaceHist const* faceHist = nullptr, Arr<EdgeHist const*> const* edgeHists = nullptr,
                          bool flipOrientation = false, bool allowRuledBeyondRange = false);

// The isoline on which parameter d (0: u, 1: v) has the value, over that range of the other parameter.
Err isSurfIsoparametricCurveDegenerate(Surface const* surface, int d, double value, double const range[2],
                                       TessEpsCntrl const& tolerances, bool* degenerate);
Err isSurfIsoparametricCurveAnArc(Surface const* surface, int d, double value, bool* isArc);

// The same plane in space with its parameter axes turned by these angles. Lengths along the axes are kept.
Err getReparamSurfaceForPlane(Plane const* plane, double angleU, double angleV, Owner<Surface>& result);
