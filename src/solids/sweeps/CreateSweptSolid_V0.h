// The first generation of swept solids, which hosts still regenerate: planar paths of lines and arcs, planes as mitres, and
// pieces that touch without being joined.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Face;
class GCurve;
class Geometry;
class Plane;

// Adds a solid for each curve of the path.
//
// The profile stands at profileOrigin and looks along profileNormal; it is carried from there to the path, whose plane has
// the normal pathNormal. ERR_BAD_ARGUMENTS: the geometry has no generator, or the profile crosses the axis of an arc. The
// radius of an arc that the profile just touches grows by a hair. ERR_TOPOLOGY: mitres meet within the profile, or the first
// or last curve is an arc that meets a neighbour at an angle. After a failure the faces made so far stay.
Err createSweptSolid_V0(Geometry* geometry, double const* pathNormal, double const* profileNormal,
                        double const* profileOrigin, OwnerArr<CurveLoop>& profileLoops, CurveLoop const& path);

// Sets the plane that halves the corner between two path curves and contains the normal of their plane. One of the curves
// may be null: then it stands across the other's end.
Err getMiterPlane_V0(GCurve const* before, GCurve const* after, double const* pathNormal, Plane* plane);

// Moves a planar face without neighbours onto the plane, axes on axes.
Err placeFaceOnMiterPlane_V0(Plane const& miterPlane, Face* face);
