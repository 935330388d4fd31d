// Solids of revolution about the z axis.
#pragma once

#include <vector>

#include "basalt/Geometry.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "topology/geometry/Geometry.h"

// Profiles are given in x and z, counter-clockwise with x to the right and z up. Every curve has its own id.

Owner<CurveLoop> makeProfile(std::vector<UV> const& corners, int firstId = 11);
// From the angle `start` to `end`, counter-clockwise about the centre.
GArc makeProfileArc(UV const& centre, double radius, double start, double end, int id);
// Two half circles.
Owner<CurveLoop> makeRoundProfile(UV const& centre, double radius, int firstId = 11);

// The tags come from a generator that is gone afterwards.
Owner<Geometry> makeRevolvedSolid(Owner<CurveLoop> profile, double startAngle, double endAngle);

// Whole ones. The sphere lies around the origin, the cone stands on z = 0 with its apex up.
Owner<Geometry> makeSphere(double radius = 1);
Owner<Geometry> makeCone(double radius = 1, double height = 1);
Owner<Geometry> makeTorus(double radius = 2, double tubeRadius = 1);
