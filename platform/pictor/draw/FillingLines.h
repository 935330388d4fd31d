// The lines of hatchings.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/GFilling.h"

// The lines of a filling in the coordinates of its face, cut to the face: one array for each family of its pattern.
// paperToModel orients and scales drafting patterns; the others lie in the model. Fails when the face has no surface or
// the pattern no families.
Err convertModelFillingToLines(GFilling const& filling, double tessTol, Trf const& paperToModel,
                               Arr<OwnerArr<GNode>>& families);

// Appends what a straight line of the parameter plane is on the face: a line on a plane, else a polyline.
void appendLineOnFace(GFace const& face, double const uvStart[2], double const uvEnd[2], double tessTol,
                      OwnerArr<GNode>& lines);

// Whether patterns show on surfaces that are neither planes nor cylinders. They don't, unless a test says so.
bool fillPatternsOnAllSurfaces();
void setFillPatternsOnAllSurfaces(bool on);

// Lines in the parameter plane at right angles to the step, one through each whole number of steps from the origin, cut to
// the face. Pairs of points are segments: by rising steps, then along the line. Pieces up to tol are dropped.
bool trimLineSystem(double const origin[2], double const step[2], GFace const* face, Arr<double[2]>* out, bool,
                    Arr<double[2]>*, double tol);
